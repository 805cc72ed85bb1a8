/*
 * Turns bytes into text and back for Latin-1, UTF-8, UTF-16 and the code pages of a table, as a
 * whole or on a stream. A codec is just a kind and, for a code page, a pointer into that table;
 * the pointer is null for the other kinds, so they must be dealt with before it is used. On a
 * stream the header comes first, then lines or text from the current position.
 */
#include "data/stream/text_encoding.h"
#include "data/stream/stream.h"
#include "foundation/text/fold.h"
#include "foundation/text/format.h"
#include <algorithm>

// The mark U+FEFF with its low byte first, the order in which Decode and Encode handle each unit.
static constexpr std::string_view Utf16Header = "\xFF\xFE";

ZCodec ZCodec::Find(std::u16string_view encoding)
{
    // The check for null lets a code page have fewer names than its array has room for.
    const auto is = [encoding](const char* name) { return name && EqualNoCaseFolded(encoding, ZString(name)); };
    if (encoding.empty())
        return Latin1();
    if (is("utf8") || is("utf-8"))
        return Utf8();
    if (is("utf16") || is("utf-16"))
        return ZCodec(Kind::Utf16);
    for (const ZCodePage& page : CodePages)
        if (std::ranges::any_of(page.names, is))
            return ZCodec(Kind::CodePage, &page);
    throw ZException(ZFormat("No codec found for encoding {0}.", encoding));
}

// The "ascii" given for Latin-1 isn't a name that Find takes for it; there the empty name stands
// for Latin-1.
ZString ZCodec::GetName() const
{
    if (m_page)
        return m_page->names[0];
    return m_kind == Kind::Latin1 ? "ascii" : m_kind == Kind::Utf8 ? "utf8" : "utf16";
}

ZString ZCodec::Decode(std::string_view bytes) const
{
    if (m_kind == Kind::Utf8)
        return ZString::FromUtf8(bytes);
    ZString text;
    if (m_kind == Kind::Utf16) {
        // Halving drops an odd last byte, and the limit keeps the count within 32 bits.
        text.Resize(int32_t(std::min<size_t>(bytes.size() / 2, ZString::MaxLength)));
        char16_t* to = text.MutableData();
        // Without the casts to uint8_t a byte from 0x80 on could be negative and fill the upper
        // bits with ones.
        for (int32_t i = 0; i < text.Length(); ++i)
            to[i] = char16_t(uint8_t(bytes[size_t(i) * 2]) | uint8_t(bytes[size_t(i) * 2 + 1]) << 8);
        // The zero is sought among whole units, since a single zero byte is half of characters
        // such as "A".
        if (const int32_t end = text.Find(u'\0'); end >= 0)
            text.Resize(end);
        return text;
    }
    text.AppendLatin1(bytes.substr(0, bytes.find('\0')));
    // The characters still equal their bytes here, at most 0xFF, so the index stays below 128.
    // Byte 0xF5 takes entry 0x75.
    if (m_page) {
        char16_t* data = text.MutableData();
        std::transform(data, data + text.Length(), data,
            [this](char16_t c) { return c < 0x80 ? c : m_page->characters[c - 0x80]; });
    }
    return text;
}

std::string ZCodec::Encode(const ZString& text) const
{
    if (m_kind == Kind::Utf8)
        return text.ToUtf8();
    if (m_kind == Kind::Latin1)
        return text.ToLatin1();
    std::string bytes;
    bytes.reserve(size_t(text.Length()) * (m_kind == Kind::Utf16 ? 2 : 1));
    for (char16_t c : text) {
        if (m_kind == Kind::Utf16) {
            bytes += char(c);
            bytes += char(c >> 8);
        } else if (c < 0x80) {
            // The page's table covers only the bytes from 0x80 on; those below are the same in
            // each page.
            bytes += char(c);
        } else if (c != 0xFFFD) {
            // U+FFFD marks bytes without a character. Looking it up could find such an entry and
            // write a byte that means nothing.
            const auto found = std::ranges::find(m_page->characters, c);
            if (found != std::end(m_page->characters))
                bytes += char(0x80 + (found - m_page->characters));
        }
    }
    return bytes;
}

void ZCodec::ReadHeader(ZStream& stream) const
{
    if (m_kind != Kind::Utf16)
        return;
    char header[Utf16Header.size()];
    stream.ReadExactly(header, sizeof header);
    if (std::string_view(header, sizeof header) != Utf16Header)
        throw ZException("Invalid UTF8 header.");
}

void ZCodec::WriteHeader(ZStream& stream) const
{
    if (m_kind == Kind::Utf16)
        stream.Write(Utf16Header.data(), Utf16Header.size());
}

bool ZCodec::ReadLine(ZStream& stream, ZString& line) const
{
    const int64_t unitSize = m_kind == Kind::Utf16 ? 2 : 1;
    std::string bytes;
    bool ended = false;
    // Reads one unit at a time, so that the stream is left right behind the line's end. The second
    // byte stays 0 for 8-bit kinds, and half a unit at the end of a UTF-16 stream is dropped.
    for (char unit[2] = {}; !ended && stream.Read(unit, unitSize) == unitSize;) {
        const int code = uint8_t(unit[0]) | uint8_t(unit[1]) << 8;
        // Whole units are compared: the bytes 0A 01 are U+010A and end no line.
        ended = code == '\n' || code == 0;
        if (!ended && code != '\r')
            bytes.append(unit, size_t(unitSize));
    }
    line = Decode(bytes);
    // An empty line that has its end is still a line, as is a last one with text but no end.
    return ended || !bytes.empty();
}

void ZCodec::Write(ZStream& stream, const ZString& text) const
{
    // U+0151 becomes the byte 0x51 here, where Encode would give an "o".
    const std::string bytes = m_kind == Kind::Latin1 ? std::string(text.begin(), text.end()) : Encode(text);
    stream.Write(bytes.data(), int64_t(bytes.size()));
}
