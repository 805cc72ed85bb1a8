/*
 * Checks the behaviour that streams share, then what memory, window and hex streams add to it. The
 * shared part runs on a minimal stream that can only read forward, so that the base class has to
 * do the work, and on memory streams where writing or rewinding is needed. Reading, comparing and
 * encoding start at the current position, which is why many tests seek before the next step.
 * Several steps build on the position that the step before has left.
 */
#include "data/stream/compressed_stream.h"
#include "data/stream/memory_stream.h"
#include <gtest/gtest.h>

namespace {

// Copies the whole content, wherever the position is.
std::string Text(ZMemoryStream& stream)
{
    return std::string(stream.GetBytes());
}

// Has nothing but its bytes, each call giving what is there.
class PlainStream : public ZStream {
public:
    explicit PlainStream(std::string bytes)
        : m_bytes(std::move(bytes))
    {
    }
    int64_t Read(void* buffer, int64_t count) override
    {
        // The copy is cut at the end of the bytes, so the position can't pass their size. There it
        // gives 0, which tells the caller that nothing is left.
        const size_t read = m_bytes.copy(static_cast<char*>(buffer), size_t(count), m_position);
        m_position += read;
        return int64_t(read);
    }
    int64_t GetPosition() override { return int64_t(m_position); }

private:
    std::string m_bytes;
    size_t m_position = 0;
};

}

TEST(Stream, ReadsLines)
{
    // A last line without an end counts as a line, but the line feed behind the last "cd" opens no
    // further one. The text with a zero byte needs its length, or the literal would end at that
    // byte.
    struct {
        std::string bytes;
        ZStringArray lines;
    } cases[] = {
        {"ab\r\ncd", {"ab", "cd"}},
        {"ab\n\ncd\n", {"ab", "", "cd"}},
        {std::string("a\0b", 3), {"a", "b"}},
        {"", {}},
        {std::string(600, 'x') + "\n", {ZString(std::string_view(std::string(600, 'x')))}},
    };
    for (auto& c : cases) {
        SCOPED_TRACE(c.bytes);
        PlainStream stream(c.bytes);
        ZStringArray lines;
        for (ZString line; stream.ReadLineUtf8(line);)
            lines.push_back(line);
        EXPECT_EQ(lines, c.lines);
        // The loop has used up the stream. Here that is an error, not an empty line.
        EXPECT_THROW(stream.ReadLineText(), ZException);
    }
    // The same two bytes are one character as UTF-8 and two when each byte stands for itself.
    EXPECT_EQ(PlainStream("\xC3\xA9").ReadLineText(true), u"é");
    EXPECT_EQ(PlainStream("\xC3\xA9").ReadLineText(), u"\u00C3\u00A9");
    // The zero becomes a line feed, the carriage return goes, and the line feed and the tab stay.
    EXPECT_EQ(PlainStream(std::string("a\0b\r\n\tc", 7)).ReadAllText(), u"a\nb\n\tc");
}

TEST(Stream, SkipsForwardOnly)
{
    PlainStream stream(std::string(10000, 'a') + "b");
    // PlainStream has no Seek of its own, so the base class must pass over 10000 bytes to reach
    // the "b".
    stream.Seek(10000);
    char byte = 0;
    EXPECT_EQ(stream.Read(&byte, 1), 1);
    EXPECT_EQ(byte, 'b');
    try {
        // The read has moved the position to 10001, so this asks for 10000, one byte back.
        stream.Seek(-1, ZSeekOrigin::Current);
        FAIL();
    } catch (const ZException& e) {
        EXPECT_EQ(e.GetMessage(), "Service \"backward seek in a stream\" is not implemented.");
        EXPECT_EQ(e.GetCode(), ZErrorCode::NotImplemented);
    }
}

TEST(Stream, LayersLeadToTheStreamBelow)
{
    // Declared from the bottom up, so that each layer is destroyed before the stream it refers to.
    ZMemoryStream bottom;
    ZSizeStream window(bottom, 0);
    ZZlibStream top(window, ZCompression::Decompress);
    // One step leads from the decompressor to the window, the next to the memory stream, which
    // stands on nothing and throws.
    EXPECT_EQ(&top.GetSubStream().GetSubStream(), &bottom);
    EXPECT_THROW(bottom.GetSubStream(), ZException);
}

TEST(Stream, TextFormsOfBytes)
{
    // The last two digits of the alphabet are "+-".
    struct {
        // FB FF splits into the six-bit groups 62, 63 and, filled up with zero bits, 60: the
        // digits "+", "-" and "8", then one "=" for the missing byte.
        std::string bytes;
        const char* base64;
        const char* hex;
    } cases[] = {
        {"", "$", ""},
        {"abc", "$YWJj", "616263"},
        {"\xFB\xFF", "$+-8=", "FBFF"},
        {"\xFF", "$-w==", "FF"},
    };
    for (auto& c : cases) {
        SCOPED_TRACE(c.base64);
        ZMemoryStream source(c.bytes.data(), int64_t(c.bytes.size()));
        EXPECT_EQ(source.ToBase64Text(true), c.base64);
        // The Base64 text has read to the end; without this the hexadecimal text would be empty.
        source.Seek(0);
        EXPECT_EQ(source.ToHexText(), c.hex);
        // The leading "$" alone decides how each form is decoded. An empty text counts as
        // hexadecimal, and both empty forms give 0 bytes.
        for (const char* text : {c.base64, c.hex}) {
            ZMemoryStream decoded;
            EXPECT_EQ(decoded.WriteDecodedText(text, true), int64_t(c.bytes.size()));
            EXPECT_EQ(Text(decoded), c.bytes);
        }
    }
    // Padding comes only at the very end, however long the text is.
    std::string bytes;
    // 200000 is 3 * 66666 + 2, so the text ends in one "=". As 7 is odd, the low byte takes all
    // 256 values before it repeats.
    for (int i = 0; i < 200000; ++i)
        bytes += char(i * 7);
    ZMemoryStream source(bytes.data(), int64_t(bytes.size())), decoded;
    decoded.WriteDecodedText(source.ToBase64Text(), false);
    EXPECT_EQ(Text(decoded), bytes);

    ZMemoryStream partial;
    // "YWJj" gives three bytes and the line feed is passed over. "YW" holds one more whole byte
    // before the foreign "/" ends the decoding: 4 in all.
    EXPECT_EQ(partial.WriteDecodedText("YWJj\nYW/j", false), 4);
    EXPECT_THROW(partial.WriteHexText("4g"), ZException);
}

TEST(Stream, CopiesAndCompares)
{
    const std::string bytes(100000, 'x');
    ZMemoryStream source(bytes.data(), int64_t(bytes.size())), target;
    EXPECT_EQ(source.CopyTo(target, 70000), 70000);
    EXPECT_EQ(source.GetPosition(), 70000);
    // Without a count the rest is copied: 100000 - 70000. It lands behind the first part, where
    // the target's position was left.
    EXPECT_EQ(source.CopyTo(target), 30000);
    source.Seek(0);
    target.Seek(0);
    EXPECT_EQ(source.Compare(target), 0);
    EXPECT_EQ(source.GetPosition(), 0);

    // Only the last byte differs now, "x" against "y", so the source is less.
    target.Seek(99999);
    target.Write("y", 1);
    target.Seek(0);
    EXPECT_LT(source.Compare(target), 0);
    // This cuts off the "y". The target is now the beginning of the source, and the longer stream
    // is the greater one.
    target.SetSize(99999);
    EXPECT_GT(source.Compare(target), 0);
}

TEST(MemoryStream, GrowsAndClamps)
{
    ZMemoryStream stream;
    stream.Write("hello", 5);
    stream.Seek(100);
    EXPECT_EQ(stream.GetPosition(), 5);
    stream.Write("!", 1);
    // Two before the end of 6 is position 4, the "o" of "hello". The write replaces it and leaves
    // the position at 5.
    stream.Seek(-2, ZSeekOrigin::End);
    stream.Write("O", 1);
    EXPECT_EQ(Text(stream), "hellO!");
    // 5 plus the largest offset doesn't fit into 64 bits; the position must still end at the size
    // and not wrap to a negative number.
    stream.Seek(std::numeric_limits<int64_t>::max(), ZSeekOrigin::Current);
    EXPECT_EQ(stream.GetPosition(), 6);
    stream.Seek(std::numeric_limits<int64_t>::min(), ZSeekOrigin::Current);
    EXPECT_EQ(stream.GetPosition(), 0);
    EXPECT_THROW(stream.Read(nullptr, -1), ZException);
}

TEST(MemoryStream, NeverChangesABorrowedBlock)
{
    const char block[] = "abcd";
    ZMemoryStream stream(block, 4);
    // Until the first write the stream reads the caller's block in place. The write must then go
    // to a copy that also holds the untouched "cd".
    EXPECT_EQ(static_cast<const void*>(stream.GetData()), block);
    stream.Write("XY", 2);
    EXPECT_EQ(Text(stream), "XYcd");
    EXPECT_STREQ(block, "abcd");
}

TEST(SizeStream, StaysInItsWindow)
{
    ZMemoryStream inner("0123456789", 10);
    inner.Seek(2);
    // The window begins at the inner position 2 and is four bytes long: "2345".
    ZSizeStream window(inner, 4, true);
    char buffer[10];
    EXPECT_EQ(window.Read(buffer, 10), 4);
    EXPECT_EQ(std::string(buffer, 4), "2345");
    // Positions count from the window's start, so 1 is the inner position 3.
    window.Seek(1);
    EXPECT_EQ(window.Read(buffer, 1), 1);
    EXPECT_EQ(buffer[0], '3');
    // The window's position is 2, with room for two bytes. Those are written before the exception
    // comes, so "ab" does reach the inner stream.
    EXPECT_THROW(window.Write("abcd", 4), ZException);
    EXPECT_EQ(Text(inner), "0123ab6789");

    // One that can't seek stays where it is, even when that is asked for in another way than by the position.
    ZSizeStream forward(inner, 4, false);
    forward.Read(buffer, 4);
    // The four bytes read have led to the window's end, and going further ahead leaves it there.
    // Position 1 would mean going back.
    EXPECT_NO_THROW(forward.Seek(4, ZSeekOrigin::Current));
    EXPECT_THROW(forward.Seek(1), ZException);
}

TEST(HexStream, KeepsDigits)
{
    ZMemoryStream inner;
    ZHexStream stream(inner);
    std::string bytes;
    // 300 bytes take in every byte value and need 600 digits below, while the size and the read
    // count are given in bytes.
    for (int i = 0; i < 300; ++i)
        bytes += char(i);
    stream.Write(bytes.data(), 300);
    EXPECT_EQ(Text(inner).substr(0, 6), "000102");
    EXPECT_EQ(stream.GetSize(), 300);
    stream.Seek(0);
    std::string read(400, '\0');
    EXPECT_EQ(stream.Read(read.data(), 400), 300);
    EXPECT_EQ(read.substr(0, 300), bytes);
    // Spoils the first pair of digits directly in the inner stream. The layer must go back to the
    // start to meet it.
    inner.Seek(0);
    inner.Write("0g", 2);
    stream.Seek(0);
    EXPECT_THROW(stream.Read(read.data(), 1), ZException);
}

TEST(MemoryStream, WritesIntoAnAttachedBlockButNeverBeyondIt)
{
    char block[] = "abcd";
    ZMemoryStream stream;
    // Only three of the characters are handed over; the "d" behind them shows whether a write goes
    // too far.
    stream.Attach(block, 3);
    stream.Write("123", 3);
    EXPECT_STREQ(block, "123d");
    // The fourth byte doesn't fit. The stream goes on with all four bytes in other memory, and the
    // block keeps its "123d".
    stream.Write("4", 1);
    EXPECT_STREQ(block, "123d");
    EXPECT_EQ(stream.GetBytes(), "1234");
}
