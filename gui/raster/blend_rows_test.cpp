/*
 * Checks the blend rows in two ways: single pixels against results written out by hand, and long
 * random rows against the same pixels drawn one at a time. The first test goes through Find and so
 * sees the variant chosen for this processor. The second takes the tables directly, with single
 * pixels from the SSE2 table as the measure for every variant. A wrong formula thus shows in the
 * first test, a fault in block handling in the second.
 */
#include "gui/raster/blend_rows.h"
#include "foundation/cpu_level.h"
#include <cstring>
#include <gtest/gtest.h>
#include <random>

using enum ZBlendMode;

// Found by GoogleTest through the argument's type when a comparison fails. The casts are needed
// because a stream would print uint8_t as characters.
static void PrintTo(ZColor color, std::ostream* out)
{
    *out << "{" << int(color.blue) << ", " << int(color.green) << ", " << int(color.red) << ", " << int(color.alpha)
         << "}";
}

// Each case runs through fill, fillMask and draw, which must agree, because coverage, mask value
// and opacity all weaken the colour's alpha by the same rule. A row of one pixel mostly takes the
// pixel-by-pixel loop; only AlphaBlend's fillMask with AVX2 has a block routine for it.
TEST(BlendRows, OnePixel)
{
    // Blue, green, red, alpha.
    const struct {
        ZBlendMode mode;
        ZColor pixel, color;
        // Serves as coverage for fill, as the one mask value for fillMask and as opacity for draw.
        // With alpha 255, a value of 85 gives an effective alpha of 85, which Copy then writes
        // into the pixel.
        uint8_t coverage;
        // Includes the rounding of integer arithmetic: white at alpha 128 over white gives 254,
        // not 255. The target's alpha is expected back unchanged except in Copy, Overlay and, on a
        // transparent pixel, Average.
        ZColor expected;
    } cases[] = {
        {AlphaBlend, {1, 2, 3, 7}, {10, 20, 30, 255}, 255, {10, 20, 30, 7}},
        {AlphaBlend, {255, 255, 255, 7}, {255, 255, 255, 128}, 255, {254, 254, 254, 7}},
        {AlphaBlend, {1, 2, 3, 7}, {10, 20, 30, 0}, 255, {1, 2, 3, 7}},
        {AlphaBlend, {100, 100, 100, 0}, {200, 0, 100, 255}, 128, {149, 49, 99, 0}},
        {Combine, {64, 127, 200, 9}, {128, 128, 128, 255}, 255, {64, 128, 200, 9}},
        {Combine, {128, 255, 0, 9}, {33, 0, 255, 255}, 255, {33, 254, 0, 9}},
        {Modulate, {0, 100, 255, 9}, {255, 255, 255, 255}, 255, {0, 100, 255, 9}},
        {Modulate, {255, 0, 128, 9}, {255, 255, 128, 255}, 255, {255, 0, 64, 9}},
        {Screen, {0, 100, 255, 9}, {0, 0, 0, 255}, 255, {0, 100, 255, 9}},
        {ModulateScreen, {0, 255, 100, 9}, {100, 100, 100, 255}, 255, {0, 255, 86, 9}},
        {ScreenModulate, {0, 255, 100, 9}, {100, 100, 100, 255}, 255, {100, 100, 112, 9}},
        {Color, {30, 100, 50, 9}, {0, 0, 255, 255}, 255, {30, 30, 100, 9}},
        {Color, {77, 77, 77, 9}, {0, 0, 255, 255}, 255, {77, 77, 77, 9}},
        {ColorWithSaturation, {30, 100, 50, 9}, {0, 0, 255, 255}, 255, {0, 0, 100, 9}},
        {ColorMulSaturation, {30, 100, 50, 9}, {0, 0, 255, 255}, 255, {30, 30, 100, 9}},
        {CopyS, {128, 128, 128, 9}, {255, 0, 0, 255}, 255, {0, 0, 128, 9}},
        {CopyS, {128, 128, 128, 9}, {255, 0, 0, 255}, 128, {63, 63, 127, 9}},
        {CopyS, {50, 100, 200, 9}, {50, 100, 200, 255}, 255, {50, 99, 200, 9}},
        {CopyV, {0, 0, 200, 9}, {255, 255, 255, 255}, 255, {0, 0, 255, 9}},
        {CopyV, {0, 0, 0, 9}, {255, 255, 255, 255}, 128, {127, 127, 127, 9}},
        {CopyV, {40, 50, 60, 9}, {0, 0, 0, 255}, 255, {0, 0, 0, 9}},
        {Copy, {1, 2, 3, 4}, {10, 20, 30, 255}, 85, {10, 20, 30, 85}},
        {Copy, {1, 2, 3, 4}, {10, 20, 30, 255}, 0, {10, 20, 30, 0}},
        {Overlay, {200, 200, 200, 200}, {10, 20, 30, 100}, 255, {125, 128, 132, 255}},
        {Overlay, {200, 200, 200, 50}, {10, 20, 30, 100}, 255, {125, 128, 132, 150}},
        {Overlay, {200, 200, 200, 0}, {10, 20, 30, 255}, 88, {10, 20, 30, 88}},
        {Overlay, {200, 200, 200, 0}, {10, 20, 30, 0}, 255, {10, 20, 30, 0}},
        {Invert, {0, 100, 255, 9}, {1, 2, 3, 255}, 255, {255, 155, 0, 9}},
        {Invert, {0, 0, 255, 9}, {1, 2, 3, 254}, 255, {253, 253, 0, 9}},
        {Add, {100, 200, 30, 9}, {100, 100, 0, 255}, 255, {200, 255, 30, 9}},
        {Subtract, {100, 200, 30, 9}, {110, 100, 0, 255}, 255, {0, 100, 30, 9}},
        {Average, {100, 200, 30, 9}, {110, 100, 0, 255}, 255, {105, 150, 15, 9}},
        {Average, {100, 200, 30, 0}, {110, 100, 0, 255}, 88, {110, 100, 0, 88}},
        {Min, {100, 200, 30, 9}, {110, 100, 30, 255}, 255, {100, 100, 30, 9}},
        {Min, {100, 0, 30, 9}, {110, 100, 30, 255}, 128, {99, 0, 29, 9}},
        {Max, {100, 200, 30, 9}, {110, 100, 30, 255}, 255, {110, 200, 30, 9}},
        {Lighten, {100, 50, 0, 9}, {255, 255, 255, 255}, 255, {255, 127, 0, 9}},
        {Lighten, {0, 100, 200, 9}, {255, 255, 255, 255}, 255, {0, 127, 255, 9}},
        {Lighten, {0, 0, 0, 9}, {64, 10, 0, 255}, 255, {64, 64, 64, 9}},
        {Lighten, {5, 6, 7, 9}, {0, 0, 0, 255}, 255, {5, 6, 7, 9}},
        {Darken, {100, 50, 0, 9}, {0, 0, 0, 255}, 255, {0, 0, 0, 9}},
        {Darken, {100, 50, 0, 9}, {255, 0, 0, 255}, 255, {100, 50, 0, 9}},
        {Difference, {200, 200, 200, 9}, {10, 10, 10, 255}, 255, {0, 0, 0, 9}},
        {Difference, {50, 150, 0, 9}, {200, 100, 0, 255}, 255, {150, 0, 0, 9}},
        {IncContrast, {119, 120, 127, 9}, {0, 0, 0, 255}, 255, {0, 8, 127, 9}},
        {IncContrast, {134, 135, 50, 9}, {0, 0, 255, 255}, 255, {246, 255, 50, 9}},
        {DecContrast, {0, 126, 128, 9}, {128, 128, 128, 255}, 255, {64, 127, 127, 9}},
        {DecContrast, {255, 7, 7, 9}, {128, 0, 255, 255}, 255, {191, 127, 7, 9}},
        {LightenByContrast, {100, 128, 7, 9}, {127, 127, 255, 255}, 255, {199, 255, 255, 9}},
        {DarkenByContrast, {127, 128, 200, 9}, {128, 128, 128, 255}, 255, {0, 1, 145, 9}},
        {DarkenByContrast, {255, 77, 200, 9}, {128, 255, 0, 255}, 255, {255, 77, 0, 9}},
    };
    for (const auto& c : cases) {
        // The names are indexed by the enum's value, while the tables start one later; the second
        // test therefore adds 1.
        SCOPED_TRACE(ZBlendModeNames[int32_t(c.mode)]);
        const ZBlendRows& rows = *ZBlendRows::Find(c.mode);
        // Drawing changes the pixel in place, so it is set afresh before each of the three calls.
        ZColor pixel = c.pixel;
        rows.fill(&pixel, 1, c.color, c.coverage);
        EXPECT_EQ(pixel, c.expected);
        pixel = c.pixel;
        // With a single row the steps are never used to get anywhere, so 0 will do.
        rows.fillMask(&pixel, 0, &c.coverage, 0, {1, 1}, c.color);
        EXPECT_EQ(pixel, c.expected);
        pixel = c.pixel;
        rows.draw(&pixel, &c.color, 1, c.coverage);
        EXPECT_EQ(pixel, c.expected);
    }
    EXPECT_EQ(ZBlendRows::Find(None), nullptr);
    // One past the last mode; together with None and -1 this checks both ends of the range.
    EXPECT_EQ(ZBlendRows::Find(ZBlendMode(27)), nullptr);
    EXPECT_EQ(ZBlendRows::Find(ZBlendMode(-1)), nullptr);
}

// Long rows are worked on in blocks, and in larger ones with AVX2: each pixel must come out as if drawn alone.
TEST(BlendRows, LongRowsAndAllProcessorsGiveTheSamePixels)
{
    // 325 pixels are 40 AVX2 blocks and 5 pixels, or 81 SSE2 blocks and 1 pixel, so both variants
    // also have a rest to draw. It is also more than the 48 pixels up to which AlphaBlend's
    // fillMask uses its narrow loops with AVX2.
    constexpr int32_t Width = 8 * 40 + 5;
    // The fixed seed gives the same pixels in every run, so a failure can be repeated.
    std::mt19937 random(1);
    // The limits are as frequent as all that lies between.
    const auto byte = [&] { return uint8_t(random() % 4 == 0 ? 0 : random() % 3 == 0 ? 255 : random()); };
    std::vector<ZColor> old(Width), source(Width);
    std::vector<uint8_t> mask(Width);
    for (int32_t i = 0; i < Width; ++i) {
        old[size_t(i)] = {byte(), byte(), byte(), byte()};
        source[size_t(i)] = {byte(), byte(), byte(), byte()};
        mask[size_t(i)] = byte();
    }
    // Random values seldom hide a whole block. This stretch of the mask, and the next one in the
    // source's alpha, make sure that skipped blocks occur in both variants. It has to come after
    // the loop, which would overwrite it.
    std::fill_n(mask.begin() + 32, 32, 0);
    for (int32_t i = 64; i < 96; ++i)
        source[size_t(i)].alpha = 0;

    // SSE2 is compared with itself too: its blocks against its single pixels.
    std::vector<const ZBlendRows*> variants{ZBlendRowsSse2.data()};
    // Without this check the AVX2 instructions would stop the test on a processor that lacks them.
    if (GetInstructionSetLevel() >= ZInstructionSet::Avx2)
        variants.push_back(ZBlendRowsAvx2.data());
    for (int32_t mode = 0; mode < ZBlendModeCount; ++mode)
        for (const uint8_t strength : {0, 1, 100, 254, 255}) {
            // The strength is the colour's alpha for fill and fillMask, and the opacity for draw.
            // The limits and their neighbours are where rounding and shortcuts differ most easily.
            const ZColor color{200, 30, 0, strength};
            // One row each for fill, fillMask and draw, all starting from the same old pixels;
            // drawn below has the same order.
            std::vector<ZColor> expected[3] = {old, old, old};
            for (size_t i = 0; i < Width; ++i) {
                // A count of 1 is less than a block, so the SSE2 variant draws it with the plain
                // loop over Apply.
                ZBlendRowsSse2[mode].fill(&expected[0][i], 1, color, mask[7]);
                ZBlendRowsSse2[mode].fillMask(&expected[1][i], 0, &mask[i], 0, {1, 1}, color);
                ZBlendRowsSse2[mode].draw(&expected[2][i], &source[i], 1, strength);
            }
            for (const ZBlendRows* variant : variants) {
                SCOPED_TRACE(testing::Message() << ZBlendModeNames[mode + 1] << " " << int(strength)
                                                << (variant == ZBlendRowsAvx2.data() ? " AVX2" : " SSE2"));
                std::vector<ZColor> drawn[3] = {old, old, old};
                variant[mode].fill(drawn[0].data(), Width, color, mask[7]);
                variant[mode].fillMask(drawn[1].data(), 0, mask.data(), 0, {Width, 1}, color);
                variant[mode].draw(drawn[2].data(), source.data(), Width, strength);
                for (int i = 0; i < 3; ++i)
                    EXPECT_EQ(drawn[i], expected[i]);
            }
        }
}
