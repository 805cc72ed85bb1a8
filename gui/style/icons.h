#pragma once
#include "gui/draw/style_names.h"
#include "gui/draw/text/font.h"
#include <map>

// The standard icons and message pictures in one size, as square masks. Each is rendered from the icon font when it is
// first asked for.
class ZIconSet {
public:
    explicit ZIconSet(int32_t size);

    const ZAlphaMask& Get(ZStdIcon icon);
    const ZAlphaMask& Get(ZStdBitmap bitmap);
    // Any character of the icon font.
    ZAlphaMask Render(char16_t code);

private:
    const int32_t m_size;
    ZFont m_font;
    std::map<ZStdIcon, ZAlphaMask> m_icons;
    std::map<ZStdBitmap, ZAlphaMask> m_bitmaps;
};
