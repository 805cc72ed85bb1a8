/*
 * Checks the text form of colours, their conversion to and from HSV, tinting and the palette. Most
 * cases are table rows whose expected values include the rounding of the integer arithmetic, so a
 * change of a formula by one step shows up here.
 */
#include "foundation/color.h"
#include <gtest/gtest.h>

TEST(Color, ReadsAndWritesHexadecimal)
{
    EXPECT_EQ(ZColor::Rgb(0x12, 0xAB, 5).ToHexText(), "12AB05FF");
    // The leading # is no digit, so reading ends at once and gives opaque black. Five digits are
    // read as a number, which leaves red with a single one.
    const struct {
        const char16_t* text;
        ZColor expected;
    } cases[] = {
        {u"12AB05", ZColor::Rgb(0x12, 0xAB, 5)},
        {u"12ab05c0", ZColor::Rgb(0x12, 0xAB, 5, 0xC0)},
        {u"#12AB05", ZColor::Rgb(0, 0, 0)},
        {u"12AB0", ZColor::Rgb(1, 0x2A, 0xB0)},
        {u"-1", ZColor::Rgb(0, 0, 0)},
        {u"", ZColor::Rgb(0, 0, 0)},
    };
    for (auto& c : cases)
        EXPECT_EQ(ZColor::FromHexText(c.text).ToHexText(), c.expected.ToHexText());
}

TEST(Color, ConvertsToHueSaturationValue)
{
    const struct {
        ZColor color;
        ZHsv expected;
    } cases[] = {
        {ZColor::Rgb(255, 0, 0), {0, 255, 255}},
        {ZColor::Rgb(0, 255, 0), {85, 255, 255}},
        {ZColor::Rgb(0, 0, 255), {170, 255, 255}},
        {ZColor::Rgb(255, 0, 128), {235, 255, 255}},
        {ZColor::Rgb(90, 90, 90), {0, 0, 90}},
    };
    for (auto& c : cases)
        EXPECT_EQ(c.color.ToHsv(), c.expected) << c.color.ToHexText().ToUtf8();
    EXPECT_EQ(ZColor::FromHsv({0, 255, 255}), ZColor::Rgb(255, 0, 0));
    // A sixth of the circle is 42.67, so hue 43 lies just past yellow and red has dropped to 253.
    EXPECT_EQ(ZColor::FromHsv({43, 255, 255}, 7), ZColor::Rgb(253, 255, 0, 7));
}

TEST(Color, Colorizes)
{
    // The odd alpha must survive every case, since the tint's alpha only sets the strength.
    const ZColor gray = ZColor::Rgb(100, 100, 100, 9);
    // An empty mode is FullBrightness, which has no effect while the value is not adjusted. In the
    // last row the tinted colour is (100, 0, 0): red becomes (100 * 127 + 100 * 128) >> 8 = 99,
    // the others 100 * 127 >> 8 = 49.
    const struct {
        ZColor tint;
        bool saturation;
        bool value;
        ZColorizeMode mode;
        ZColor expected;
    } cases[] = {
        {ZColor::Rgb(255, 0, 0, 0), true, true, {}, gray},
        {ZColor::Rgb(255, 0, 0), true, false, {}, ZColor::Rgb(100, 0, 0, 9)},
        {ZColor::Rgb(255, 0, 0), false, false, {}, ZColor::Rgb(100, 100, 100, 9)},
        {ZColor::Rgb(255, 0, 0), true, true, ZColorizeMode::LinearBrightness, ZColor::Rgb(227, 0, 0, 9)},
        {ZColor::Rgb(255, 0, 0), true, true, ZColorizeMode::BrightnessOnlySaturated, ZColor::Rgb(100, 0, 0, 9)},
        {ZColor::Rgb(64, 0, 0), true, true, ZColorizeMode::FullBrightness, ZColor::Rgb(50, 0, 0, 9)},
        {ZColor::Rgb(255, 0, 0, 128), true, false, {}, ZColor::Rgb(99, 49, 49, 9)},
    };
    for (auto& c : cases) {
        ZColor color = gray;
        color.Colorize(c.tint, c.saturation, c.value, c.mode);
        EXPECT_EQ(color.ToHexText(), c.expected.ToHexText());
    }
    EXPECT_EQ(ZColorizeModeNames.Find(u"brightness only saturated"), int32_t(ZColorizeMode::BrightnessOnlySaturated));
}

TEST(Color, FillsThePalette)
{
    ZColor palette[256];
    FillWebSafePalette(palette);
    // The index is 123 in base 6, and each digit counts steps of 0x33.
    EXPECT_EQ(palette[1 * 36 + 2 * 6 + 3], ZColor::Rgb(0x33, 0x66, 0x99));
    EXPECT_EQ(palette[216], ZColor::Rgb(255, 255, 255));
}
