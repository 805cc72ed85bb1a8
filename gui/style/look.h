#pragma once
#include "gui/style/icons.h"
#include "gui/style/settings.h"
#include "gui/style/shapes.h"

// The colours, fonts and pictures for one set of settings at one scale. Fonts and pictures are made on first use.
class ZLook {
public:
    ZLook(const ZStyleSettings& settings, double scale);

    // Design pixels to pixels of the display.
    int32_t Scale(int32_t length) const;
    // At least 1, for lines.
    int32_t ScaleLine(int32_t width) const;
    // An even number, at least 2: such lengths can be centred on each other.
    int32_t ScaleEven(int32_t length) const;

    ZFont& GetFont(ZStdFont font, bool isUpperCase = false);
    ZColor GetColor(ZStdColor color) const;
    const ZAlphaMask& GetIcon(ZStdIcon icon) { return m_icons.Get(icon); }
    const ZBitmap& GetBitmap(ZStdBitmap bitmap);

    static constexpr int32_t IconSize = 16;
    static constexpr int32_t BitmapSize = 32;

    // Fonts and masks have no colour, so they stay.
    void SetColors(const ZStyleSettings& settings);

    ZPalette colors;
    const double scale;
    ZRoundShapes shapes;

private:
    ZFont m_fonts[2][size_t(ZStdFont::Large4) + 1];
    ZIconSet m_icons;
    ZIconSet m_bitmapMasks;
    std::map<ZStdBitmap, ZBitmap> m_bitmaps;
};
