#pragma once
#include "foundation/color.h"
#include <array>

class ZXmlItem;

// What a user can change of the look.
struct ZStyleSettings {
    enum MainColor { Accent, Text, Panel, Control, Window, MainColorCount };

    // With the colours of the dark scheme, or of the inverted one.
    explicit ZStyleSettings(bool invert = false);
    // From the attributes of a settings file or preset. What is absent or damaged takes its default.
    explicit ZStyleSettings(const ZXmlItem& tree);
    void Write(ZXmlItem& tree) const;
    bool operator==(const ZStyleSettings&) const = default;

    static constexpr const char* StyleName = "Harbor";

    bool invert = false;
    bool upperCase = false;
    std::array<ZColor, MainColorCount> mainColors;
};

// Black on a bright colour and white on a dark one, with its alpha.
inline ZColor GetContrastingColor(ZColor color)
{
    const bool isBright = color.red * 19595 + color.green * 38469 + color.blue * 7471 >= 128 * 65536;
    const uint8_t level = isBright ? 0 : 255;
    return ZColor::Rgb(level, level, level, color.alpha);
}

// All colours of the look: the main colours of the settings, and those that come with the scheme. Only the control
// colour is translucent.
struct ZPalette {
    explicit ZPalette(const ZStyleSettings& settings);

    ZColor accent, text, panel, control, window;
    // What stands on the accent.
    ZColor onAccent;
    // Icons; errors; notices; the inside of edits and lists; outlines.
    ZColor shape, red, blue, field, edge;
};
