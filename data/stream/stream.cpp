/*
 * Implements what streams have in common. The basic operations throw by default, so a derived
 * class overrides just those it supports, and Seek makes do with reading forward. The text,
 * hexadecimal and Base64 functions are built on Read and Write alone: ReadPieces gathers the input
 * into full pieces for the encoders, while the decoders collect all bytes and write them at once.
 * They start at the current position and read to the end.
 */
#include "data/stream/stream.h"
#include "data/stream/text_encoding.h"
#include "foundation/text/hex.h"
#include <algorithm>
#include <memory>

namespace {

constexpr int64_t PieceSize = 65536;

// The digit for 63 is "-" where common Base64 has "/". Base64Value has to match this order.
const char Base64Digits[] = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+-";
const char HexDigits[] = "0123456789ABCDEF";

// Being noreturn, it lets the defaults below do without a return value.
[[noreturn]] void ThrowNotImplemented(const char* service)
{
    throw ZException(ZString("Service \"") + service + "\" is not implemented.", ZErrorCode::NotImplemented);
}

int Base64Value(char16_t c)
{
    if (c >= 'A' && c <= 'Z')
        return c - 'A';
    if (c >= 'a' && c <= 'z')
        return c - 'a' + 26;
    if (c >= '0' && c <= '9')
        return c - '0' + 52;
    // Anything else, the padding "=" included, gives -1, which ends decoding.
    return c == '+' ? 62 : c == '-' ? 63 : -1;
}

// Reads what is left in pieces of the size, each full but the last.
template <class Take> void ReadPieces(ZStream& stream, int64_t pieceSize, Take&& take)
{
    auto piece = std::make_unique<uint8_t[]>(pieceSize);
    int64_t fill = 0;
    while (int64_t count = stream.Read(piece.get() + fill, pieceSize - fill)) {
        fill += count;
        if (fill == pieceSize) {
            take(piece.get(), fill);
            // Starting over also keeps the next request above 0 bytes; a request for none would
            // deliver none and end the loop early.
            fill = 0;
        }
    }
    if (fill)
        take(piece.get(), fill);
}

}

void ZStream::Write(const void*, int64_t)
{
    ThrowNotImplemented("write to stream");
}
int64_t ZStream::Read(void*, int64_t)
{
    ThrowNotImplemented("read from stream");
}
int64_t ZStream::GetPosition()
{
    ThrowNotImplemented("get stream position");
}
int64_t ZStream::GetSize()
{
    ThrowNotImplemented("stream size detection");
}
bool ZStream::IsEnd()
{
    ThrowNotImplemented("end of stream test");
}
void ZStream::Flush()
{
    ThrowNotImplemented("flush stream");
}
void ZStream::Truncate()
{
    ThrowNotImplemented("truncate stream");
}
ZStream& ZStream::GetSubStream()
{
    ThrowNotImplemented("return substream");
}

// Skips forward by reading and throwing the bytes away. At position 30 of 100, an offset of -10
// from the end means reading 60 bytes. A seek from the current position needs neither GetPosition
// nor GetSize.
void ZStream::Seek(int64_t offset, ZSeekOrigin origin)
{
    int64_t distance = offset;
    if (origin == ZSeekOrigin::Start)
        distance = offset - GetPosition();
    else if (origin == ZSeekOrigin::End)
        distance = GetSize() + offset - GetPosition();
    if (distance < 0)
        ThrowNotImplemented("backward seek in a stream");
    char skipped[4096];
    while (distance > 0) {
        int64_t count = Read(skipped, std::min<int64_t>(distance, sizeof(skipped)));
        // Seeking beyond the end stops there without an error.
        if (!count)
            break;
        distance -= count;
    }
}

void ZStream::ReadExactly(void* buffer, int64_t count)
{
    char* bytes = static_cast<char*>(buffer);
    while (count > 0) {
        // A single Read may deliver only part, so it is repeated until the count is reached; an
        // end before that throws.
        int64_t delivered = Read(bytes, count);
        if (delivered <= 0)
            ThrowReadError();
        bytes += delivered;
        count -= delivered;
    }
}

bool ZStream::ReadLineUtf8(ZString& line, bool isUtf8)
{
    return (isUtf8 ? ZCodec::Utf8() : ZCodec::Latin1()).ReadLine(*this, line);
}

ZString ZStream::ReadLineText(bool isUtf8)
{
    ZString line;
    if (!ReadLineUtf8(line, isUtf8))
        throw ZException("Could not load a line from stream.", ZErrorCode::CorruptContent);
    return line;
}

ZString ZStream::ReadAllText()
{
    ZString text;
    ReadPieces(*this, PieceSize, [&](uint8_t* piece, int64_t count) {
        // Zero bytes become line breaks before the control characters are removed. Each byte is
        // one Latin-1 character, so a piece can't end inside one.
        std::replace(piece, piece + count, uint8_t(0), uint8_t('\n'));
        text.AppendLatin1({reinterpret_cast<char*>(piece), size_t(count)});
    });
    text.RemoveControlChars();
    return text;
}

void ZStream::WriteText(const ZString& text)
{
    ZCodec::Utf8().Write(*this, text);
}

void ZStream::WriteLine(const ZString& text, bool lfOnly)
{
    WriteText(text + (lfOnly ? "\n" : "\r\n"));
}

ZString ZStream::ToHexText()
{
    ZString text;
    std::string digits;
    ReadPieces(*this, PieceSize, [&](const uint8_t* piece, int64_t count) {
        digits.clear();
        for (int64_t i = 0; i < count; ++i) {
            digits += HexDigits[piece[i] >> 4];
            digits += HexDigits[piece[i] & 15];
        }
        text.AppendLatin1(digits);
    });
    return text;
}

int64_t ZStream::WriteHexText(const ZString& digits)
{
    std::string bytes;
    // A single digit left at the end is ignored.
    for (int32_t i = 0; i + 1 < digits.Length(); i += 2)
        bytes += char(HexDigitValue(digits[i]) * 16 + HexDigitValue(digits[i + 1]));
    Write(bytes.data(), int64_t(bytes.size()));
    return int64_t(bytes.size());
}

ZString ZStream::ToBase64Text(bool dollarPrefix)
{
    ZString text(dollarPrefix ? "$" : "");
    std::string digits;
    // Only the last piece may need padding.
    ReadPieces(*this, PieceSize / 3 * 3, [&](const uint8_t* piece, int64_t count) {
        digits.clear();
        for (int64_t i = 0; i < count; i += 3) {
            int64_t left = count - i;
            // Three bytes form 24 bits, read as four digits of six; missing bytes count as zero.
            // The bytes 4D 61 give 0x4D6100 and become "TWE=".
            uint32_t bits = piece[i] << 16 | (left > 1 ? piece[i + 1] << 8 : 0) | (left > 2 ? piece[i + 2] : 0);
            digits += Base64Digits[bits >> 18];
            digits += Base64Digits[bits >> 12 & 63];
            digits += left > 1 ? Base64Digits[bits >> 6 & 63] : '=';
            digits += left > 2 ? Base64Digits[bits & 63] : '=';
        }
        text.AppendLatin1(digits);
    });
    return text;
}

int64_t ZStream::WriteDecodedText(const ZString& text, bool hexAllowed)
{
    bool hasPrefix = text.StartsWith(u"$");
    // Where hexadecimal is allowed, a leading "$" is what tells Base64 from it.
    if (hexAllowed && !hasPrefix)
        return WriteHexText(text);
    std::string bytes;
    uint32_t bits = 0;
    int count = 0;
    // The flag serves as the start index: when it is set, the prefix is known to be there and is
    // skipped.
    for (int32_t i = hexAllowed; i < text.Length(); ++i) {
        if (text[i] == '\n')
            continue;
        int value = Base64Value(text[i]);
        if (value < 0)
            break;
        bits = bits << 6 | uint32_t(value);
        // Older bits may stay above the lowest 24; the casts to char cut them off.
        if (++count % 4 == 0) {
            bytes += char(bits >> 16);
            bytes += char(bits >> 8);
            bytes += char(bits);
        }
    }
    // Two digits left over hold one byte and three hold two; a single one can't hold a byte and is
    // dropped. "TWE=" stops with 0x13584 after three digits, which shifted by 6 gives 0x4D6100 and
    // the bytes 4D 61.
    if (count % 4 >= 2) {
        bits <<= 6 * (4 - count % 4);
        bytes += char(bits >> 16);
        if (count % 4 == 3)
            bytes += char(bits >> 8);
    }
    Write(bytes.data(), int64_t(bytes.size()));
    return int64_t(bytes.size());
}

int64_t ZStream::CopyTo(ZStream& target, int64_t count)
{
    auto piece = std::make_unique<char[]>(PieceSize);
    int64_t total = 0;
    while (total < count) {
        // Never reads beyond the count, so the source stays right after the copied part. The
        // result is smaller than the count if the source ends first.
        int64_t delivered = Read(piece.get(), std::min(count - total, PieceSize));
        if (!delivered)
            break;
        target.Write(piece.get(), delivered);
        total += delivered;
    }
    return total;
}

int32_t ZStream::Compare(ZStream& other)
{
    auto pieces = std::make_unique<char[]>(2 * PieceSize);
    char* ours = pieces.get();
    char* theirs = ours + PieceSize;
    int32_t result = 0;
    // Stops at the first difference or when this stream delivers less than a full piece.
    for (int64_t count = PieceSize; !result && count == PieceSize;) {
        count = Read(ours, PieceSize);
        int64_t otherCount = other.Read(theirs, PieceSize);
        result = std::memcmp(ours, theirs, size_t(std::min(count, otherCount)));
        // Where the common bytes agree, the longer side is the greater: 10 bytes against 7 give 3.
        // The difference is at most one piece, so it fits the result.
        if (!result)
            result = int32_t(count - otherCount);
    }
    // Both streams are left at their start, wherever they were before, so both must be able to
    // seek back.
    Seek(0);
    other.Seek(0);
    return result;
}

void ThrowReadError()
{
    throw ZException("Could not read the required data from stream.", ZErrorCode::CorruptContent);
}
