/*
 * Converts colours to and from hexadecimal text and HSV, tints them and fills a palette. Colorize
 * goes through HSV: it combines the hue of the tint with a value derived from the colour's own,
 * converts back, and mixes the result with the old colour by the tint's alpha.
 */
#include "foundation/color.h"
#include "foundation/hsv.h"
#include "foundation/text/format.h"
#include "foundation/text/number.h"
#include <algorithm>

// In the order of ZColorizeMode, because the index of a name serves as the mode.
static constexpr const char* colorizeModeNames[]
    = {"Full brightness", "Linear brightness", "Brightness only saturated"};
constexpr ZKeywordTable ZColorizeModeNames(colorizeModeNames);

ZString ZColor::ToHexText() const
{
    return ZFormat("{0x;02}{1x;02}{2x;02}{3x;02}", red, green, blue, alpha);
}

ZColor ZColor::FromHexText(std::u16string_view text)
{
    // A sign would be no digit.
    uint64_t digits = text.starts_with(u'-') ? 0 : uint64_t(ParseInt(text, 16));
    // Moves the digits up to make room for an opaque alpha: "12AB0" becomes 0x012AB0FF, so red is
    // 1.
    if (text.size() != 8)
        digits = digits << 8 | 255;
    return Rgb(uint8_t(digits >> 24), uint8_t(digits >> 16), uint8_t(digits >> 8), uint8_t(digits));
}

bool ZColor::IsHexText(std::u16string_view text)
{
    return (text.size() == 6 || text.size() == 8)
        && text.find_first_not_of(u"0123456789abcdefABCDEF") == std::u16string_view::npos;
}

ZHsv ZColor::ToHsv() const
{
    int32_t hue, saturation, value;
    ConvertToHsv<int32_t>(red, green, blue, hue, saturation, value);
    return {uint8_t(hue), uint8_t(saturation), uint8_t(value)};
}

ZColor ZColor::FromHsv(ZHsv hsv, uint8_t alpha)
{
    int32_t red, green, blue;
    ConvertFromHsv<int32_t>(hsv.hue, hsv.saturation, hsv.value, red, green, blue);
    return Rgb(uint8_t(red), uint8_t(green), uint8_t(blue), alpha);
}

void ZColor::Colorize(ZColor tint, bool useTintSaturation, bool adjustValue, ZColorizeMode mode)
{
    // Mixing with alpha 0 would still darken the colour, as 100 * 255 >> 8 is 99.
    if (tint.alpha == 0)
        return;
    const ZHsv own = ToHsv();
    ZHsv result = tint.ToHsv();
    const int brightness = result.value;
    int value = own.value;
    if (adjustValue) {
        switch (mode) {
        case ZColorizeMode::FullBrightness:
            // A brightness near 128 keeps the value, a lower one pulls it towards 0 and a higher
            // one towards 255. Value 100 with brightness 64 gives 101 * 129 >> 8 = 50.
            value = brightness < 128 ? (value + 1) * (2 * brightness + 1) >> 8
                                     : 255 - ((256 - value) * (511 - 2 * brightness) >> 8);
            break;
        case ZColorizeMode::LinearBrightness: value += brightness - 128; break;
        case ZColorizeMode::BrightnessOnlySaturated:
            value += (brightness - 128) * own.saturation * own.saturation / 32768;
            break;
        }
    }
    // The last two modes can leave the range: 200 + 255 - 128 is 327.
    result.value = uint8_t(std::clamp(value, 0, 255));
    // With the + 1, a fully saturated colour takes the tint's saturation unchanged, while a gray
    // one stays gray.
    if (!useTintSaturation)
        result.saturation = uint8_t((own.saturation + 1) * result.saturation >> 8);

    const ZColor tinted = FromHsv(result);
    // The shift divides by 256, not 255, so a full alpha has to skip it: 255 would come out as
    // 254.
    const auto mix = [a = tint.alpha](uint8_t from, uint8_t to) {
        return a == 255 ? to : uint8_t((from * (255 - a) + to * a) >> 8);
    };
    *this = Rgb(mix(red, tinted.red), mix(green, tinted.green), mix(blue, tinted.blue), alpha);
}

void FillWebSafePalette(ZColor (&palette)[256])
{
    for (int i = 0; i < 256; ++i)
        palette[i] = i < 216 ? ZColor::Rgb(uint8_t(i / 36 * 0x33), uint8_t(i / 6 % 6 * 0x33), uint8_t(i % 6 * 0x33))
                             : ZColor::Rgb(255, 255, 255);
}
