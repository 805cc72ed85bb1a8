/*
 * Gives a font its face and measures text with it, in whole pixels. Set asks ZSystemFonts for the
 * file and takes a face that is shared between equal requests, while the two loaders make a face
 * for this font alone. GetTextWidth and the two Fit methods add up GetGlyphWidth over GetGlyph, so
 * upperCase and spacing take effect at once, without a new face. The sums run in 64 bits and are
 * clamped at the end.
 */
#include "gui/draw/text/font.h"
#include "foundation/text/fold.h"
#include "gui/draw/text/font_face.h"
#include "gui/draw/text/font_scan.h"
#include "gui/draw/text/text_layout.h"
#include <cmath>

static bool IsSame(const ZFontRequest& a, const ZFontRequest& b)
{
    return a.bold == b.bold && a.italic == b.italic && a.anyStyle == b.anyStyle && std::abs(a.size - b.size) < 1e-10
        && std::abs(a.width - b.width) < 1e-10 && EqualNoCaseFolded(a.family, b.family);
}

void ZFont::Set(const ZFontRequest& request)
{
    // Clear keeps the request, so the face has to be checked too: otherwise the same request after
    // a Clear would load nothing.
    if (m_face && IsSame(request, m_request))
        return;
    const ZFontDescriptor font
        = ZSystemFonts::Get().GetSystemFontDescriptor(request.family, request.bold, request.italic, request.anyStyle);
    // This can throw as well as the search. The members change only after both have succeeded.
    m_face = ZFontFace::GetShared(font.path, request.bold, request.italic, request.size, request.width);
    m_request = request;
}

void ZFont::LoadFromStream(ZStream& stream, bool bold, bool italic, double size, double width)
{
    Clear();
    // Otherwise a later Set with the former request would take the stream's face for the one it
    // wants.
    m_request = {};
    m_face = std::make_shared<ZFontFace>(stream, bold, italic, size, width);
}

void ZFont::LoadFromMemory(std::string_view file, bool bold, bool italic, double size, double width)
{
    Clear();
    m_request = {};
    m_face = std::make_shared<ZFontFace>(file, bold, italic, size, width);
}

int32_t ZFont::GetAscent() const
{
    return m_face ? m_face->GetAscent() : 0;
}
int32_t ZFont::GetDescent() const
{
    return m_face ? m_face->GetDescent() : 0;
}
int32_t ZFont::GetLineHeight() const
{
    return m_face ? m_face->GetLineHeight() : 0;
}

const ZGlyph& ZFont::GetGlyph(char16_t character) const
{
    if (!m_face) {
        static const ZGlyph& nothing = *new ZGlyph;
        return nothing;
    }
    return m_face->GetGlyph(upperCase && character >= 'a' && character <= 'z' ? char16_t(character - 32) : character);
}

int32_t ZFont::GetTextWidth(std::u16string_view text) const
{
    int64_t width = 0;
    if (m_face)
        for (const char16_t character : text)
            width += GetGlyphWidth(GetGlyph(character));
    return ZClampCoordinate(width);
}

int32_t ZFont::FitWords(std::u16string_view text, int32_t maxWidth, int32_t* width) const
{
    int64_t used = 0;
    // Behind the last character at which the line may end, and the width before it.
    size_t lineBreak = 0;
    int64_t widthAtBreak = 0;
    size_t i = 0;
    for (; i < text.size(); ++i) {
        const char16_t character = text[i];
        if (character <= ' ') {
            // The blank belongs to the line but not to its width: "abc def" with room for 5
            // characters gives 4 characters and the width of 3.
            lineBreak = i + 1;
            widthAtBreak = used;
            if (character == '\n')
                break;
            // Other control characters take no room, yet the line may end behind them.
            if (character != ' ' && character != '\t')
                continue;
        }
        const int32_t glyphWidth = m_face ? GetGlyphWidth(GetGlyph(character)) : 0;
        if (used + glyphWidth > maxWidth)
            break;
        used += glyphWidth;
    }
    // Text that fits is taken to its end. A word longer than the line is cut: "abcdefg" with room
    // for 4 gives 4.
    const bool breaks = i < text.size() && lineBreak;
    if (width)
        *width = ZClampCoordinate(breaks ? widthAtBreak : used);
    return int32_t(breaks ? lineBreak : i);
}

int32_t ZFont::FitChars(std::u16string_view text, int32_t maxWidth, int32_t* width) const
{
    int64_t used = 0;
    size_t i = 0;
    // The line feed is left to the caller, where FitWords counts it: "ab\ncd" gives 2 here and 3
    // there.
    for (; i < text.size() && text[i] != '\n'; ++i) {
        if (!m_face || (text[i] < ' ' && text[i] != '\t'))
            continue;
        const int32_t glyphWidth = GetGlyphWidth(GetGlyph(text[i]));
        if (used + glyphWidth > maxWidth)
            break;
        used += glyphWidth;
    }
    if (width)
        *width = ZClampCoordinate(used);
    return int32_t(i);
}

ZSize ZFont::MeasureText(const ZString& text) const
{
    ZStringTextSource source(text, *this);
    ZSize size;
    size.height = source.MeasureHeight(INT32_MAX, &size.width);
    return size;
}

void ZFont::RenderTextToAlphaMask(const ZString& text, ZAlphaMask& mask, bool counterClockwise) const
{
    const ZSize size = MeasureText(text);
    ZAlphaMask upright(size.width, size.height);
    upright.DrawText(upright.GetClipRect(), text, *this, ZText_SingleLine | ZText_VCenter | ZText_HCenter);
    if (counterClockwise)
        upright.RotateCounterClockwiseInto(mask);
    else
        upright.RotateClockwiseInto(mask);
}
