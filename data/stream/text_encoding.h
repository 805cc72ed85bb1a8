#pragma once
#include "foundation/text/string.h"

class ZStream;

// An 8-bit encoding: its names, the first one its own, and the characters of the bytes from 0x80 on. U+FFFD stands for
// bytes without a character.
struct ZCodePage {
    const char* names[6];
    char16_t characters[128];
};
constexpr int CodePageCount = 28;
extern const ZCodePage CodePages[CodePageCount];

// Turns bytes of one encoding into text and back. UTF-8 alone is quicker had from ZString::FromUtf8 and ToUtf8.
class ZCodec {
public:
    // By the name that a document gives; an empty name means Latin-1. Throws for an unknown one.
    static ZCodec Find(std::u16string_view encoding);
    static ZCodec Latin1() { return ZCodec(Kind::Latin1); }
    static ZCodec Utf8() { return ZCodec(Kind::Utf8); }

    // "ascii" for Latin-1, "utf8", "utf16", or the code page's first name.
    ZString GetName() const;

    // Decodes up to the first 0 byte. Never throws, whatever the bytes.
    ZString Decode(std::string_view bytes) const;
    // What the encoding lacks is left out; in Latin-1 an accented letter becomes its base letter.
    std::string Encode(const ZString& text) const;

    // The byte-order mark at the start of a stream, which only UTF-16 has. Throws when it is missing.
    void ReadHeader(ZStream& stream) const;
    void WriteHeader(ZStream& stream) const;
    // The next line without its end, a line feed or a 0; nothing beyond that is read. Carriage returns are dropped.
    // False at the end of the stream.
    bool ReadLine(ZStream& stream, ZString& line) const;
    // As Encode, but Latin-1 just takes each character's low byte.
    void Write(ZStream& stream, const ZString& text) const;
    // Ends the line with a line feed alone.
    void WriteLine(ZStream& stream, const ZString& text) const { Write(stream, text + u'\n'); }

private:
    enum class Kind { Latin1, Utf8, Utf16, CodePage };

    explicit ZCodec(Kind kind, const ZCodePage* page = nullptr)
        : m_kind(kind)
        , m_page(page)
    {
    }

    Kind m_kind;
    const ZCodePage* m_page;
};
