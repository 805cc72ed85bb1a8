/*
 * Checks masks and text against slower drawings of the same thing: a mask against single-pixel
 * fills, and a text against its glyphs drawn one by one. A third test feeds random and extreme
 * numbers to the text methods and looks for pixels changed outside the clip. The pictures start as
 * MakePaper's evenly coloured one, and PixelsOf makes whole pictures comparable.
 */
#include "gui/draw/drawer_proxy.h"
#include "gui/draw/text/testing/test_fonts.h"
#include "gui/raster/drawer_to_bitmap.h"
#include <gtest/gtest.h>
#include <random>

static constexpr ZColor Paper = ZColor::Rgb(200, 150, 100, 77);
static constexpr ZColor Ink = ZColor::Rgb(20, 40, 220, 230);

static ZBitmap MakePaper(const ZRect& clip)
{
    ZBitmap bitmap(60, 40);
    bitmap.Fill(Paper);
    bitmap.SetClipRect(clip);
    return bitmap;
}

static std::vector<ZColor> PixelsOf(const ZBitmap& bitmap)
{
    return {bitmap.GetPixels(), bitmap.GetPixels() + bitmap.GetWidth() * bitmap.GetHeight()};
}

TEST(Masks, OfEveryWidthAreDrawnAsPixelByPixel)
{
    std::mt19937 random(2);
    for (int32_t width = 1; width <= 58; ++width) {
        // One column more than is drawn, since the origin {1, 0} skips the first; mask column x
        // therefore lands on target column x.
        ZAlphaMask mask(width + 1, 3);
        for (int32_t i = 0; i < 3 * mask.GetWidth(); ++i)
            mask.GetRow(0)[i] = uint8_t(random() % 2 ? random() : random() % 2 * 255);
        for (const ZColor color : {Ink, ZColor::Rgb(1, 2, 3)}) {
            ZBitmap drawn = MakePaper({0, 0, 59, 39}), expected = drawn;
            ZDrawerToZBitmap(&drawn).AlphaMask({1, 1, width, 3}, mask, {1, 0}, color, ZBlendMode::AlphaBlend);
            for (int32_t y = 0; y < 3; ++y)
                for (int32_t x = 1; x <= width; ++x)
                    ZBlendRowsSse2[0].fill(expected.GetRow(y + 1) + x, 1, color, mask.GetRow(y)[x]);
            ASSERT_EQ(PixelsOf(drawn), PixelsOf(expected)) << width;
        }
    }
}

TEST(Text, IsItsGlyphsOneAfterTheOtherInEveryMode)
{
    ZFont font;
    LoadFont(font, RobotoFolder + "Roboto-Regular.ttf", 20);
    // The glyphs overlap, so that their order counts.
    font.spacing = -4 * 64;
    const ZRect clip{4, 8, 24, 39};
    // Starts below zero and ends above ZBlendModeCount, so numbers that are no mode are tried as
    // well.
    for (int32_t number = -1; number <= ZBlendModeCount + 1; ++number) {
        SCOPED_TRACE(number);
        const auto mode = ZBlendMode(number);
        ZBitmap text = MakePaper(clip), glyphs = MakePaper(clip);
        ZDrawerToZBitmap(&text).AlignedTextOut(font, {2, 3, 5, 4}, u"WΩж", ZText_SingleLine, Ink, mode);
        int32_t x = 2;
        for (const char16_t character : {u'W', u'Ω', u'ж'}) {
            const ZGlyph& glyph = font.GetGlyph(character);
            // The baseline lies the font's ascent below the rectangle's top, and glyph.top counts
            // upwards from it. The corner 99, 99 is beyond the 60 by 40 picture and so cuts
            // nothing off.
            const ZRect from{x + glyph.left, 3 + font.GetAscent() - glyph.top, 99, 99};
            ZDrawerToZBitmap(&glyphs).AlphaMask(from, glyph.mask, {}, Ink, mode);
            x += font.GetGlyphWidth(glyph);
        }
        EXPECT_EQ(PixelsOf(text), PixelsOf(glyphs));
        // Two untouched pictures would be equal too. So AlphaBlend must have changed the paper,
        // and a number without blend rows must not have.
        if (mode == ZBlendMode::AlphaBlend || !ZBlendRows::Find(mode)) {
            EXPECT_EQ(PixelsOf(text) != PixelsOf(MakePaper(clip)), mode == ZBlendMode::AlphaBlend);
        }
    }
}

TEST(Text, StaysInsideTheClipWhateverTheNumbers)
{
    std::mt19937 random(5);
    const auto number = [&] {
        const int32_t wild[] = {INT32_MIN, INT32_MIN + 1, INT32_MAX, 1 << 30, -(1 << 30), int32_t(random())};
        // About four in five numbers lie from -30 to 69, near the picture; the others are extremes
        // or any 32 bits.
        return random() % 5 ? int32_t(random() % 100) - 30 : wild[random() % std::size(wild)];
    };
    ZFont font;
    LoadFont(font, RobotoFolder + "Roboto-Regular.ttf", 13);
    const ZRect clip{10, 10, 49, 29};
    int visible = 0;
    for (int i = 0; i < 5000; ++i) {
        for (int32_t* setting : {&font.spacing, &font.verticalShift, &font.verticalSpace})
            *setting = random() % 3 ? 0 : number();
        ZString text;
        for (size_t length = random() % 200; length > 0; --length)
            text += u"aWж  \t\n\r日\xD800"[random() % 10];
        ZBitmap target = MakePaper(clip);
        ZDrawerToZBitmap drawer(&target);
        ZDrawerProxy proxy(drawer, {number(), number()});
        proxy.textShadowStrength = uint8_t(random());
        const ZRect rect{number(), number(), number(), number()};
        proxy.AlignedTextOut(font, rect, text, uint8_t(random()), Ink, ZBlendMode(random() % 28));
        ZStringTextSource(text, font).MeasureWidthForHeight(number(), 0);
        font.FitWords(text, number());

        visible += PixelsOf(target) != PixelsOf(MakePaper(clip));
        // Paints over all that may have been changed, so a difference that remains lies outside
        // the clip.
        target.FillRect(clip, Paper);
        ASSERT_EQ(PixelsOf(target), PixelsOf(MakePaper(clip))) << "round " << i;
    }
    // Guards against rounds that all draw nothing and pass for that reason.
    EXPECT_GT(visible, 20);
}
