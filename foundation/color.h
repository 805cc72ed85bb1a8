#pragma once
#include "foundation/text/keyword_table.h"

// Hue 0 is red, 85 green, 170 blue, and 256 red again.
struct ZHsv {
    uint8_t hue;
    uint8_t saturation;
    uint8_t value;

    bool operator==(const ZHsv&) const = default;
};

// How the value of a tinting colour changes what it tints.
enum class ZColorizeMode { FullBrightness, LinearBrightness, BrightnessOnlySaturated };
extern const ZKeywordTable ZColorizeModeNames;

// A pixel as bitmaps hold it. Alpha 255 is opaque; the colours are not multiplied by it.
struct ZColor {
    uint8_t blue = 0;
    uint8_t green = 0;
    uint8_t red = 0;
    uint8_t alpha = 0;

    static constexpr ZColor Rgb(uint8_t red, uint8_t green, uint8_t blue, uint8_t alpha = 255)
    {
        return {blue, green, red, alpha};
    }
    bool operator==(const ZColor&) const = default;

    // "RRGGBBAA"
    ZString ToHexText() const;
    // "RRGGBBAA"; a text of any other length is an opaque "RRGGBB". Reading ends at the first other character.
    static ZColor FromHexText(std::u16string_view text);
    // Whether the text is "RRGGBB" or "RRGGBBAA", and nothing else.
    static bool IsHexText(std::u16string_view text);

    ZHsv ToHsv() const;
    static ZColor FromHsv(ZHsv hsv, uint8_t alpha = 255);

    // Takes on the hue of the tint, as far as the tint is opaque. Alpha stays.
    void Colorize(ZColor tint, bool useTintSaturation, bool adjustValue, ZColorizeMode mode);
};

// 6 × 6 × 6 colours, blue changing fastest, then white.
void FillWebSafePalette(ZColor (&palette)[256]);
