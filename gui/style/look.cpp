/*
 * Turns one set of settings and one scale into the lengths, fonts, colours and tinted pictures
 * that painting needs. Lengths go through one of three roundings, which differ in direction and
 * lower limit. Fonts and pictures are handed out by reference from stores that the first request
 * fills.
 */
#include "gui/style/look.h"
#include "foundation/text/number.h"
#include "gui/draw/text/default_fonts.h"
#include <algorithm>

// The icon sets are sized through Scale, which reads the member scale, so that must stay declared
// before them.
ZLook::ZLook(const ZStyleSettings& settings, double scale)
    : colors(settings)
    , scale(std::abs(scale - 1) < 0.01 ? 1 : scale)
    , m_icons(Scale(IconSize))
    , m_bitmapMasks(Scale(BitmapSize))
{
}

void ZLook::SetColors(const ZStyleSettings& settings)
{
    colors = ZPalette(settings);
    // The old colours are baked into these pictures; references handed out by GetBitmap end here.
    m_bitmaps.clear();
}

int32_t ZLook::Scale(int32_t length) const
{
    return RoundToInt(length * scale);
}

int32_t ZLook::ScaleLine(int32_t width) const
{
    // Rounded down, so that an outline stays thinner than a focus ring at a scale of 1.5.
    return std::max(int32_t(width * scale + 0.25), 1);
}

// Halved before rounding: 14 at a scale of 1.25 gives 8.75, then 9, so 18.
int32_t ZLook::ScaleEven(int32_t length) const
{
    return 2 * std::max(RoundToInt(length * scale / 2), 1);
}

ZFont& ZLook::GetFont(ZStdFont kind, bool isUpperCase)
{
    // A kind outside the range gets the nearest font, not an index beyond the array.
    kind = std::clamp(kind, ZStdFont::Normal, ZStdFont::Large4);
    ZFont& font = m_fonts[isUpperCase][size_t(kind)];
    if (!font.HasFace()) {
        LoadDefaultFont(font, kind, scale);
        font.upperCase = isUpperCase;
    }
    return font;
}

ZColor ZLook::GetColor(ZStdColor color) const
{
    switch (color) {
    case ZStdColor::Shape: return colors.shape;
    case ZStdColor::Red: return colors.red;
    case ZStdColor::Green: return colors.accent;
    case ZStdColor::Blue: return colors.blue;
    default: return colors.text;
    }
}

const ZBitmap& ZLook::GetBitmap(ZStdBitmap kind)
{
    ZBitmap& bitmap = m_bitmaps[kind];
    if (bitmap.IsEmpty()) {
        const bool isWarning = kind == ZStdBitmap::No || kind == ZStdBitmap::Exclamation;
        const ZColor color = isWarning ? colors.red : kind == ZStdBitmap::Notice ? colors.blue : colors.accent;
        bitmap = m_bitmapMasks.Get(kind).GetColoredBitmap(color);
        bitmap.scalable = false;
    }
    return bitmap;
}
