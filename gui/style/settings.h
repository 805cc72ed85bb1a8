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

// All colours of the look: the main colours of the settings, and those that come with the scheme. Only the control
// colour is translucent.
struct ZPalette {
    explicit ZPalette(const ZStyleSettings& settings);

    ZColor accent, text, panel, control, window;
    // Icons; errors; notices; the inside of edits and lists; outlines.
    ZColor shape, red, blue, field, edge;
};
