#pragma once
#include "gui/draw/image.h"

class ZFontFace;
class ZStream;

// One character of a face, rendered once.
struct ZGlyph {
    // 0: the font has no such character.
    int32_t index = 0;
    // To the next character, in 1/64 pixel.
    int32_t advance = 0;
    int32_t verticalAdvance = 0;
    // From the pen position to the mask's left column, and from the baseline up to its top row.
    int32_t left = 0;
    int32_t top = 0;
    // Empty when nothing is to be drawn.
    ZAlphaMask mask;
};

// What a style asks for. A positive size is in points at 72 dpi, a negative one in pixels; a width of 0 follows it.
struct ZFontRequest {
    // Neither case nor accents count.
    ZString family;
    bool bold = false;
    bool italic = false;
    // Another style of the family will do when the wanted one is not installed.
    bool anyStyle = false;
    double size = 0;
    double width = 0;
};

// A font as controls measure and draw with it. Fonts that ask for the same share their face and its rendered glyphs.
// Measuring and drawing work on any thread; a font itself is changed by its owner only.
class ZFont {
public:
    ZFont() = default;
    ZFont(const ZFont&) = delete;
    ZFont& operator=(const ZFont&) = delete;

    // Throws when no such font is installed; the font then stays as it was.
    void Set(const ZFontRequest& request);
    // A face of its own from a font file's content. When this throws, the font has no face.
    void LoadFromStream(ZStream& stream, bool bold, bool italic, double size, double width = 0);
    // The same without a copy: the file's bytes must outlive the font, as those linked into the program do.
    void LoadFromMemory(std::string_view file, bool bold, bool italic, double size, double width = 0);
    void Clear() { m_face = nullptr; }
    // Without a face a font measures 0 and draws nothing.
    bool HasFace() const { return m_face != nullptr; }

    // In pixels; 0 without a face.
    int32_t GetAscent() const;
    int32_t GetDescent() const;
    int32_t GetLineHeight() const;

    // Upper-case mode is applied here. Valid as long as the font has its face.
    const ZGlyph& GetGlyph(char16_t character) const;
    // What the glyph takes on the line, with the spacing.
    int32_t GetGlyphWidth(const ZGlyph& glyph) const { return int32_t((int64_t(glyph.advance) + spacing) / 64); }

    int32_t GetTextWidth(std::u16string_view text) const;
    // The number of characters that fit, broken after words or anywhere, and their width.
    int32_t FitWords(std::u16string_view text, int32_t maxWidth, int32_t* width = nullptr) const;
    int32_t FitChars(std::u16string_view text, int32_t maxWidth, int32_t* width = nullptr) const;
    // Lines break at line feeds only.
    ZSize MeasureText(const ZString& text) const;
    // The text turned by a quarter.
    void RenderTextToAlphaMask(const ZString& text, ZAlphaMask& mask, bool counterClockwise) const;

    // 1/64 pixel, added to every advance.
    int32_t spacing = 0;
    // Pixels that raise every glyph, and that are added between lines.
    int32_t verticalShift = 0;
    int32_t verticalSpace = 0;
    bool upperCase = false;

private:
    std::shared_ptr<ZFontFace> m_face;
    ZFontRequest m_request;
};
