/*
 * Checks the codecs by name, first on bytes and text in memory, then on a stream with header and
 * lines. Tables pair an encoding with the expected result, so a new case is one more row. The
 * stream test writes, compares the raw bytes and reads the same stream back, which for Latin-1
 * doesn't give the first text again. The last test covers what is special to UTF-16.
 */
#include "data/stream/text_encoding.h"
#include "data/stream/memory_stream.h"
#include <gtest/gtest.h>

TEST(Codec, Decodes)
{
    // The UTF-16 bytes end at the zero unit before "x", and their eleventh byte is half a unit.
    // The name "iso-8859-1" leads to a code page with the euro sign at 0x80, not to the Latin-1
    // codec of the empty name.
    const struct {
        const char16_t* encoding;
        std::string_view bytes;
        const char16_t* expected;
    } cases[] = {
        {u"", "a\xE9", u"a\u00E9"},
        {u"", {"a\0b", 3}, u"a"},
        {u"UTF-8", "\xC3\xA9", u"\u00E9"},
        {u"Utf16", {"A\0\xE9\0\x51\x01\0\0x\0z", 11}, u"A\u00E9\u0151"},
        {u"latin2", "A\xF5", u"A\u0151"},
        {u"iso-8859-1", "\x80", u"\u20AC"},
        {u"ISO-8859-7", "\xA4\xE1", u"\uFFFD\u03B1"},
        {u"hebrew", "\xAF", u"\u203E"},
        {u"apple roman", "\xDB", u"\u20AC"},
        {u"cp874", "\x80", u"\u20AC"},
        {u"roman8", "\x80\xA1", u"\uFFFD\u00C0"},
        {u"koi8-r", "\xC1", u"\u0430"},
    };
    for (auto& c : cases)
        EXPECT_EQ(ZCodec::Find(c.encoding).Decode(c.bytes), c.expected) << ZString(c.encoding).ToUtf8();
    // Find refuses "ascii" although GetName gives it for the empty name.
    for (const char16_t* unknown : {u"ascii", u"latin1", u"utf-7"})
        EXPECT_THROW(ZCodec::Find(unknown), ZException);
}

TEST(Codec, Encodes)
{
    // For Latin-1, U+0151 falls back to "o". The code page has no byte for U+4E00 and leaves it
    // out, like U+FFFD.
    const struct {
        const char16_t* encoding;
        const char16_t* text;
        std::string_view expected;
    } cases[] = {
        {u"", u"\u00E9\u0151", "\xE9o"},
        {u"utf8", u"\u00E9", "\xC3\xA9"},
        {u"utf-16", u"A\u0151", {"A\0\x51\x01", 4}},
        {u"windows-1252", u"a\u20AC\u4E00\uFFFD", "a\x80"},
    };
    for (auto& c : cases)
        EXPECT_EQ(ZCodec::Find(c.encoding).Encode(c.text), c.expected) << ZString(c.encoding).ToUtf8();
}

TEST(Codec, WritesAndReadsLinesBehindItsHeader)
{
    using namespace std::string_view_literals;
    const struct {
        const char16_t* encoding;
        const char* name;
        // The UTF-16 bytes contain zeros and need the "sv" suffix, which keeps the literal's full
        // length.
        std::string_view bytes;
        const char16_t* firstLine;
    } cases[] = {
        {u"", "ascii", "\x0B\xE9\r\n\nz", u"\x0B\u00E9"},
        {u"UTF-8", "utf8", "\xC4\x8B\xC3\xA9\r\n\nz", u"\u010B\u00E9"},
        {u"UTF-16", "utf16", "\xFF\xFE\x0B\x01\xE9\0\r\0\n\0\n\0z\0"sv, u"\u010B\u00E9"},
        {u"latin3", "ISO-8859-3", "\xE5\xE9\r\n\nz", u"\u010B\u00E9"},
    };
    for (auto& c : cases) {
        SCOPED_TRACE(c.name);
        const ZCodec codec = ZCodec::Find(c.encoding);
        EXPECT_EQ(codec.GetName(), c.name);
        ZMemoryStream stream;
        codec.WriteHeader(stream);
        // Latin-1 keeps just the low byte 0x0B of U+010B, so that line can't come back as it was.
        // The carriage return is written but dropped in reading.
        codec.WriteLine(stream, u"\u010B\u00E9\r");
        codec.WriteLine(stream, "");
        codec.Write(stream, "z");
        EXPECT_EQ(stream.GetBytes(), c.bytes);

        // The writes have left the position at the end.
        stream.Seek(0);
        codec.ReadHeader(stream);
        ZStringArray lines;
        for (ZString line; codec.ReadLine(stream, line);)
            lines.push_back(line);
        EXPECT_EQ(lines, (ZStringArray{c.firstLine, "", "z"}));
    }
}

TEST(Codec, Utf16GoesByWholeUnitsAndNeedsItsHeader)
{
    const ZCodec codec = ZCodec::Find(u"utf16");
    // Halves of these characters look like line ends, and the last one is cut.
    ZMemoryStream stream("\n\x01\0\x01\r\nx", 7);
    ZString line;
    // The units are 0A 01, 00 01 and 0D 0A; the single "x" ends the reading. No line end was met,
    // but there is text, so the result is true.
    EXPECT_TRUE(codec.ReadLine(stream, line));
    EXPECT_EQ(line, u"\u010A\u0100\u0A0D");

    for (auto [bytes, message] : {std::pair{"\xFE\xFF", "Invalid UTF8 header."},
             std::pair{"\xFF", "Could not read the required data from stream."}}) {
        // The first case has the mark's bytes in the wrong order. The second is one byte short, so
        // the read fails before anything is compared.
        stream.Attach(bytes, int64_t(std::strlen(bytes)));
        try {
            codec.ReadHeader(stream);
            ADD_FAILURE() << message;
        } catch (const ZException& exception) {
            EXPECT_EQ(exception.GetMessage(), message);
        }
    }
}
