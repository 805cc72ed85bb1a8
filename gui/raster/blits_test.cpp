/*
 * Checks where pictures, masks and shapes land when ZDrawerToZBitmap draws them into a ZBitmap,
 * and that nothing outside the clip changes. MakeSource builds pictures whose colours encode their
 * own coordinates, so a drawn colour tells which source pixel it came from. The tests go from
 * short rows written out as strings, through a comparison with the mapping computed afresh in
 * floating point, to random calls with extreme arguments. Rectangles include their right and
 * bottom edges: {0, 0, 9, 9} is ten by ten pixels. The random tests have fixed seeds, so a failure
 * can be repeated.
 */
#include "gui/raster/drawer_to_bitmap.h"
#include <functional>
#include <gtest/gtest.h>
#include <limits>
#include <numbers>
#include <random>

using enum ZBlendMode;

// Blue tells the column in steps of 10, green the row.
static ZBitmap MakeSource(int32_t width, int32_t height)
{
    // Neither side may exceed 26 if the colours are to stay distinct: 10 * 25 = 250 still fits a
    // byte, 10 * 26 wraps to 4.
    ZBitmap bitmap(width, height);
    for (int32_t y = 0; y < height; ++y)
        for (int32_t x = 0; x < width; ++x)
            bitmap.GetRow(y)[x] = {uint8_t(10 * x), uint8_t(10 * y), 99, 255};
    return bitmap;
}

// Each case draws on a fresh sheet of 12 × 12 pixels and compares one row or column of it, written
// as text, with the expected string.
TEST(Blits, Mapping)
{
    // The base is constructed before the bitmap, which works because its constructor only stores
    // the pointer.
    struct Sheet : ZDrawerToZBitmap {
        Sheet()
            : ZDrawerToZBitmap(&bitmap)
            , bitmap(12, 12)
        {
            // Red 0 marks a pixel as not drawn, so the sheet has to start out with all channels
            // zero.
            bitmap.Fill({});
        }
        // The base points at this member, so a copied Sheet would go on drawing into the bitmap of
        // the original.
        ZBitmap bitmap;
    };
    const ZBitmap source = MakeSource(10, 10);
    const ZBitmap narrow = MakeSource(4, 10);
    const ZBitmap line = MakeSource(3, 1);
    const ZBitmap column = MakeSource(1, 3);
    constexpr float QuarterTurn = std::numbers::pi_v<float> / 2;
    const double pi = std::numbers::pi;
    // Expected is the blue channel of a row or the green one of a column; dots are pixels that weren't drawn.
    const struct {
        const char* name;
        // Takes the whole Sheet, so that a case can also set a clip first or use the sheet's own
        // bitmap as the source.
        std::function<void(Sheet&)> draw;
        // True reads down the column at position, false along the row there.
        bool isColumn;
        int32_t position;
        // Twelve entries, one for each pixel. Stretching maps ends to ends: "shrunk" puts columns
        // 0 to 9 on pixels 0 to 3, so pixel 1 takes column 1 * 9 / 3 = 3, blue 30. In "part beyond
        // the source" pixel 4 lies at column 4 * 19 / 9 = 8.44, blue 84, while pixel 5 at 10.56 is
        // past the last column and stays a dot.
        std::string expected;
    } cases[] = {
        {"pattern", [&](Sheet& s) { s.PatBlt({0, 0, 9, 9}, source, {2, 3, 5, 6}, 255, Copy); }, false, 0,
            "20 30 40 50 20 30 40 50 20 30 . ."},
        {"pattern down", [&](Sheet& s) { s.PatBlt({0, 0, 9, 9}, source, {2, 3, 5, 6}, 255, Copy); }, true, 0,
            "30 40 50 60 30 40 50 60 30 40 . ."},
        {"clipped pattern",
            [&](Sheet& s) {
                // The clip must not shift the pattern, whose tiles are counted from the
                // destination's left edge: pixel 3 takes tile column 3 % 2 = 1, blue 10.
                s.SetClipRect({3, 0, 99, 99});
                s.PatBlt({0, 0, 9, 9}, source, {0, 0, 1, 1}, 255, Copy);
            },
            false, 0, ". . . 10 0 10 0 10 0 10 . ."},
        {"tile larger than its picture", [&](Sheet& s) { s.PatBlt({0, 0, 9, 9}, source, {8, 8, 99, 99}, 255, Copy); },
            false, 0, "80 90 80 90 80 90 80 90 80 90 . ."},
        {"picture from before its left edge", [&](Sheet& s) { s.BitBlt({1, 0, 11, 0}, source, {-3, 0}, 255, Add); },
            false, 0, ". . . . 0 10 20 30 40 50 60 70"},
        {"picture that ends", [&](Sheet& s) { s.BitBlt({1, 0, 11, 0}, source, {7, 0}, 255, Copy); }, false, 0,
            ". 70 80 90 . . . . . . . ."},
        {"same size", [&](Sheet& s) { s.StretchBlt({1, 0, 10, 9}, source, {0, 0, 9, 9}, 255, Copy); }, false, 5,
            ". 0 10 20 30 40 50 60 70 80 90 ."},
        {"shrunk", [&](Sheet& s) { s.StretchBlt({0, 0, 3, 9}, source, {0, 0, 9, 9}, 255, Copy); }, false, 5,
            "0 30 60 90 . . . . . . . ."},
        {"enlarged", [&](Sheet& s) { s.StretchBlt({0, 0, 4, 9}, source, {0, 0, 2, 9}, 255, Copy); }, false, 5,
            "0 5 10 14 20 . . . . . . ."},
        {"enlarged by the nearest pixel",
            [&](Sheet& s) { s.StretchBlt({0, 0, 4, 9}, source, {0, 0, 2, 9}, 255, Add, ZSampling::Nearest); }, false, 5,
            "0 0 10 20 20 . . . . . . ."},
        {"enlarged bicubically",
            [&](Sheet& s) { s.StretchBlt({0, 0, 4, 9}, source, {0, 0, 2, 9}, 255, Add, ZSampling::Bicubic); }, false, 5,
            "0 4 10 15 20 . . . . . . ."},
        {"nearest, halves to even", [&](Sheet& s) { s.StretchBlt({0, 0, 4, 0}, line, {0, 0, 2, 0}, 255, Copy); }, false,
            0, "0 0 10 20 20 . . . . . . ."},
        {"part from before the source", [&](Sheet& s) { s.StretchBlt({0, 0, 9, 9}, source, {-4, 0, 5, 9}, 255, Copy); },
            false, 0, ". . . . 0 10 20 30 40 50 . ."},
        {"part beyond the source", [&](Sheet& s) { s.StretchBlt({0, 0, 9, 9}, source, {0, 0, 19, 9}, 255, Copy); },
            false, 0, "0 21 42 63 84 . . . . . . ."},
        {"rows stretched", [&](Sheet& s) { s.StretchBltH({0, 0, 9, 9}, line, {0, 0, 2, 0}, 255, Copy); }, true, 0,
            "0 0 0 0 0 0 0 0 0 0 . ."},
        {"rows repeated",
            [&](Sheet& s) {
                // The repeated rows are counted from the destination's top too: row 4 takes row 2
                // + 4 % 3 = 3 of the source, green 30.
                s.SetClipRect({0, 4, 99, 99});
                s.StretchBltH({0, 0, 9, 9}, source, {0, 2, 9, 4}, 255, Copy);
            },
            true, 0, ". . . . 30 40 20 30 40 20 . ."},
        {"rows beyond the last column",
            [&](Sheet& s) { s.StretchBltH({0, 0, 9, 9}, source, {10, 0, 20, 9}, 255, Copy); }, false, 0,
            ". . . . . . . . . . . ."},
        {"last column alone",
            [&](Sheet& s) {
                // Pixel 11 is 21 steps into a destination of 22 pixels, so it maps to column 21 *
                // 3 / 21 = 3, the last one of narrow. There is no further column to its right to
                // blend with.
                s.SetClipRect({11, 0, 99, 99});
                s.StretchBltH({-10, 0, 11, 9}, narrow, {0, 0, 3, 9}, 255, Copy);
            },
            false, 0, ". . . . . . . . . . . 30"},
        {"columns repeated",
            [&](Sheet& s) {
                // Columns 4 and 5 take turns from the destination's left edge, so the first
                // visible pixel shows 4 + 3 % 2 = 5, blue 50.
                s.SetClipRect({3, 0, 99, 99});
                s.StretchBltV({0, 0, 9, 9}, source, {4, 0, 5, 9}, 255, Copy);
            },
            false, 0, ". . . 50 40 50 40 50 40 50 . ."},
        {"columns stretched", [&](Sheet& s) { s.StretchBltV({0, 0, 9, 7}, source, {0, -2, 9, 3}, 255, Copy); }, true, 0,
            ". . 0 7 14 21 28 35 . . . ."},
        {"column of nearest rows", [&](Sheet& s) { s.StretchBltV({0, 0, 2, 4}, column, {0, 0, 0, 2}, 255, Copy); },
            true, 1, "0 0 10 20 20 . . . . . . ."},
        {"not turned", [&](Sheet& s) { s.RotatedBlt({1, 0, 10, 9}, source, {0, 0, 9, 9}, 0, 255, Copy); }, false, 0,
            ". 0 10 20 30 40 50 60 70 80 90 ."},
        {"turned, cut by the clip",
            [&](Sheet& s) {
                // The cut must leave the mapping alone: pixel 3 is two steps from the
                // destination's left edge and shows column 2, blue 20.
                s.SetClipRect({3, 0, 99, 99});
                s.RotatedBlt({1, 0, 10, 9}, source, {0, 0, 9, 9}, 0, 255, Copy);
            },
            false, 0, ". . . 20 30 40 50 60 70 80 90 ."},
        {"turned to one column", [&](Sheet& s) { s.RotatedBlt({1, 0, 1, 9}, source, {0, 0, 9, 9}, 0, 255, Copy); },
            false, 0, ". . . . . . . . . . . ."},
        {"whole sector", [&](Sheet& s) { s.StretchBltArc({0, 0, 9, 9}, source, {0, 0, 9, 9}, 0, 2 * pi, 255, Copy); },
            false, 9, "0 10 20 30 40 50 60 70 80 90 . ."},
        {"left half", [&](Sheet& s) { s.StretchBltArc({0, 0, 8, 8}, source, {0, 0, 8, 8}, pi, 0, 255, Copy); }, false,
            0, "0 10 20 30 40 . . . . . . ."},
        {"left half, below", [&](Sheet& s) { s.StretchBltArc({0, 0, 8, 8}, source, {0, 0, 8, 8}, pi, 0, 255, Copy); },
            false, 8, "0 10 20 30 . . . . . . . ."},
        {"no such sector", [&](Sheet& s) { s.StretchBltArc({0, 0, 8, 8}, source, {0, 0, 8, 8}, 7, 8, 255, Copy); },
            false, 8, ". . . . . . . . . . . ."},
        {"no mode", [&](Sheet& s) { s.BitBlt({0, 0, 9, 9}, source, {}, 255, None); }, false, 0,
            ". . . . . . . . . . . ."},
        {"empty source", [&](Sheet& s) { s.StretchBlt({0, 0, 9, 9}, {}, {0, 0, 9, 9}, 255, Copy); }, false, 0,
            ". . . . . . . . . . . ."},
        {"onto itself",
            [&](Sheet& s) {
                s.BitBlt({0, 0, 9, 9}, source, {}, 255, Copy);
                // Source and target overlap, shifted by one pixel. Copying from left to right
                // without a buffer would read pixels already overwritten and spread the 0 of the
                // first column over the row.
                s.BitBlt({1, 0, 9, 9}, s.bitmap, {}, 255, AlphaBlend);
            },
            false, 0, "0 0 10 20 30 40 50 60 70 80 . ."},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        // A new sheet for each case keeps the clip and the pixels of one from reaching the next.
        Sheet sheet;
        c.draw(sheet);
        std::string drawn;
        for (int32_t i = 0; i < 12; ++i) {
            const ZColor pixel
                = c.isColumn ? sheet.bitmap.GetPixel(c.position, i) : sheet.bitmap.GetPixel(i, c.position);
            // Red is 99 throughout the sources, so it tells a drawn pixel whose blue or green is 0
            // from one left alone.
            drawn += (i ? " " : "") + (pixel.red ? std::to_string(c.isColumn ? pixel.green : pixel.blue) : ".");
        }
        // EXPECT rather than ASSERT, so that one failing case doesn't hide the others.
        EXPECT_EQ(drawn, c.expected);
    }

    // Counter-clockwise: what was at the top is on the left, and no edge is lost.
    ZBitmap large = MakeSource(25, 25);
    ZBitmap turned(25, 25);
    // Target pixel (x, y) takes source column 24 - y and row x. With 25 pixels a side the centre
    // falls on pixel (12, 12), and the largest row value, 240, still fits a byte.
    ZDrawerToZBitmap(&turned).RotatedBlt({0, 0, 24, 24}, large, {0, 0, 24, 24}, QuarterTurn, 255, Copy);
    for (int32_t i = 0; i < 25; ++i)
        EXPECT_NEAR(turned.GetPixel(0, i).green, 0, 1) << i;
    // Column 24 shows the last source row, 10 * 24 = 240. The tolerance of one level is for the
    // rounding of the float angle and its sine and cosine.
    EXPECT_NEAR(turned.GetPixel(24, 3).green, 240, 1);
}

// Recomputes for each target pixel where it comes from and compares that with what was drawn,
// leaving out pixels so close to an edge that rounding decides about them.
TEST(Blits, EveryPixelOfATurnedPictureAndOfASector)
{
    std::mt19937 random(2);
    ZBitmap source(40, 30);
    for (int32_t i = 0; i < 40 * 30; ++i)
        source.GetPixels()[i] = {uint8_t(random()), uint8_t(random()), uint8_t(random()), 255};
    // 35 × 27 pixels around (20, 15), with source pixels left over on all sides, so that reading
    // past the part would find colours instead of nothing.
    const ZRect part{3, 2, 37, 28};
    for (int i = 0; i < 50; ++i) {
        // Runs up to 0.37 * 49 = 18.13, almost three full turns, so angles beyond one turn are
        // covered as well.
        const double angle = 0.37 * i;
        // Odd sizes put the centre exactly on pixel (30, 23).
        ZBitmap turned(61, 47), sector(61, 47);
        turned.Fill({});
        sector.Fill({});
        ZDrawerToZBitmap(&turned).RotatedBlt(ZRect::OfSize(61, 47), source, part, float(angle), 255, Copy);
        // From i = 41 on, angle / 3 is greater than 5, so the two angles also arrive in descending
        // order.
        ZDrawerToZBitmap(&sector).StretchBltArc(ZRect::OfSize(61, 47), source, part, angle / 3, 5, 255, Copy);
        for (int32_t y = 0; y < 47; ++y)
            for (int32_t x = 0; x < 61; ++x) {
                // Both centres lie on each other.
                const double u = (x - 30) * 34.0 / 60;
                // Ends map to ends: 60 steps across cover the 34 from column 3 to 37, and 46 down
                // cover the 26 from row 2 to 28. At angle 0, x = 60 gives u = 17 and column 37.
                const double v = (y - 23) * 26.0 / 46;
                // Goes from the target back to the source, so the offset from the centre is turned
                // within the source.
                const double column = 20 + u * std::cos(angle) - v * std::sin(angle);
                const double line = 15 + u * std::sin(angle) + v * std::cos(angle);
                // Positive inside the part, negative outside; its size is the distance to the
                // nearest edge when inside. The centre gives min(17, 17, 13, 13) = 13.
                const double inside = std::min({column - 3, 37 - column, line - 2, 28 - line});
                if (std::abs(inside) > 0.01) {
                    // Outside the part the target has to keep the zeros it was filled with.
                    const ZColor expected = inside > 0 ? source.GetPixelBilinear(float(column), float(line)) : ZColor{};
                    ASSERT_NEAR(turned.GetPixel(x, y).green, expected.green, 3) << x << ", " << y << " at " << angle;
                }
                // The angle counts clockwise from straight down: left is pi / 2, up is pi, right
                // is 3 * pi / 2. Two places are fixed by hand: straight down counts as a full
                // turn, not as 0, and the centre, which has no direction, as 1.5 * pi.
                const double direction = x == 30 && y == 23 ? 1.5 * std::numbers::pi
                    : x == 30 && y > 23                     ? 2 * std::numbers::pi
                                                            : std::atan2(30 - x, y - 23);
                // atan2 is negative for the right half, so a full turn is added: at x = 31, y = 23
                // it gives -pi / 2, which becomes 3 * pi / 2.
                const double clockwise = direction < 0 ? direction + 2 * std::numbers::pi : direction;
                // The sector lies between the smaller and the larger angle, whichever was passed
                // first.
                const double low = std::min(angle / 3, 5.0);
                const double high = std::max(angle / 3, 5.0);
                if (std::abs(clockwise - low) > 1e-6 && std::abs(clockwise - high) > 1e-6) {
                    // Alpha alone shows what was drawn, as the source is opaque and the sector
                    // started out at zero. The unturned part covers the whole target, so only the
                    // direction decides.
                    ASSERT_EQ(sector.GetPixel(x, y).alpha != 0, clockwise > low && clockwise < high)
                        << x << ", " << y << " at " << angle;
                }
            }
    }
}

// Drawing with a palettised source on a palettised target must give the same pixels as doing it
// all in true colour.
TEST(Blits, PalettePictures)
{
    ZBitmap source, palettised;
    source.SetSizePalettised(9, 7);
    for (int i = 0; i < 63; ++i) {
        // Each of the 63 pixels has its own palette entry, so a wrong index shows as a wrong
        // colour. Alpha alternates between 100 and 255 to make blending matter; the largest blue
        // is 62 * 4 = 248.
        source.GetPalette()[i] = {uint8_t(i * 4), uint8_t(255 - i), 99, uint8_t(i % 2 ? 255 : 100)};
        // Writes all seven rows through the pointer to the first, which needs index rows that
        // follow each other without padding.
        source.GetIndexRow(0)[i] = uint8_t(i);
    }
    const std::function<void(ZDrawer&, const ZBitmap&)> draws[] = {
        [](ZDrawer& d, const ZBitmap& s) { d.BitBlt({1, 1, 20, 20}, s, {2, 1}, 255, Copy); },
        [](ZDrawer& d, const ZBitmap& s) { d.BitBlt({1, 1, 20, 20}, s, {2, 1}, 200, AlphaBlend); },
        [](ZDrawer& d, const ZBitmap& s) { d.StretchBlt({1, 1, 20, 20}, s, {0, 0, 8, 6}, 255, AlphaBlend); },
        [](ZDrawer& d, const ZBitmap&) { d.FillCircle({9, 9}, 5, {1, 2, 3, 200}, AlphaBlend); },
        [](ZDrawer& d, const ZBitmap&) { d.SetPixel({23, 19}, {1, 2, 3, 4}); },
    };
    for (const auto& draw : draws) {
        // Has to be repeated in each round, because Draw converts its target to true colour.
        palettised.SetSizePalettised(24, 20);
        // The comparison below includes pixels that no call reaches, so both targets have to start
        // out with equal colours.
        ZBitmap target(24, 20);
        ZDrawerToZBitmap toPalettised(&palettised), drawer(&target);
        draw(toPalettised, source);
        draw(drawer, source.InTrueColor());
        // ASSERT, because comparing the pixels only makes sense once the target holds true colour.
        ASSERT_FALSE(palettised.IsPalettised());
        EXPECT_TRUE(std::equal(target.GetPixels(), target.GetPixels() + 24 * 20, palettised.GetPixels()));
    }
}

TEST(Blits, Masks)
{
    ZAlphaMask mask(4, 3);
    mask.Fill(255);
    // One differing value in the first row shows where the mask's column 2 ends up.
    mask.GetRow(0)[2] = 128;
    ZBitmap target(12, 4);
    ZDrawerToZBitmap drawer(&target);
    // Clears the target, draws the mask and returns the alpha of row 0 as text. Copy with an
    // opaque colour leaves the mask's own values there.
    const auto draw = [&](const ZRect& destination, ZPoint origin) {
        target.Fill({});
        drawer.AlphaMask(destination, mask, origin, {1, 1, 1, 255}, Copy);
        std::string row;
        for (int32_t x = 0; x < 12; ++x)
            row += (x ? " " : "") + std::to_string(target.GetPixel(x, 0).alpha);
        return row;
    };
    // The mask isn't repeated: its four columns fill pixels 2 to 5 and the rest of the destination
    // stays empty.
    EXPECT_EQ(draw({2, 0, 11, 9}, {}), "0 0 255 255 128 255 0 0 0 0 0 0");
    // Two mask columns fall off the left edge, so pixel 0 shows column 2, which is 128.
    EXPECT_EQ(draw({-2, 0, 5, 0}, {}), "128 255 0 0 0 0 0 0 0 0 0 0");
    // An origin of -3 lies before the mask, whose first column therefore appears at pixel 2 + 3 =
    // 5.
    EXPECT_EQ(draw({2, 0, 11, 9}, {-3, 0}), "0 0 0 0 0 255 255 128 255 0 0 0");
    // Column 4 is already past the last one, so nothing is drawn.
    EXPECT_EQ(draw({2, 0, 11, 9}, {4, 0}), "0 0 0 0 0 0 0 0 0 0 0 0");
}

// Every operation with every kind of nonsense: nothing outside the clip may change, and nothing may take long.
TEST(Blits, AnyCoordinateIsSafe)
{
    // The seed repeats a run with the same build. Another compiler may draw other coordinates,
    // since the order in which the arguments of a call are evaluated is unspecified.
    std::mt19937 random(3);
    // All values are computed before one is chosen, so a random() or number() among them advances
    // the generator even when it isn't picked.
    const auto pick = [&](auto... values) {
        const std::common_type_t<decltype(values)...> all[] = {values...};
        return all[random() % sizeof...(values)];
    };
    const auto number = [&] {
        // Three of four numbers are from -30 to 69, on or near the target; the rest are meant to
        // overflow sums, differences and products. The square of 46341, for one, is just above
        // INT32_MAX.
        return random() % 4
            ? int32_t(random() % 100) - 30
            : pick(INT32_MIN, INT32_MAX, INT32_MIN + 1, -32769, 40000, 46341, 1 << 30, -(1 << 30), int32_t(random()));
    };
    const auto real = [&] {
        constexpr double Infinity = std::numeric_limits<double>::infinity();
        // Mostly -30 to 69.9 in steps of a tenth, otherwise values that don't fit an int32_t, have
        // squares that overflow to infinity, or aren't numbers at all.
        return random() % 4
            ? double(random() % 1000) / 10 - 30
            : pick(Infinity, -Infinity, std::nan(""), 1e300, -1e300, 1e20, -1e10, 3e9, 1e-300, double(number()));
    };
    const auto point = [&] { return ZPoint{number(), number()}; };
    const auto pointF = [&] { return ZPointF{real(), real()}; };
    // The four edges are independent, so right may be less than left and bottom less than top.
    const auto rect = [&] { return ZRect{number(), number(), number(), number()}; };
    const auto byte = [&] { return uint8_t(random()); };

    struct Colors : ZGraphColors {
        bool IsUniform() const override { return true; }
        ZColor GetFirstColor(double) const override { return {1, 2, 3, 4}; }
        ZColor GetSecondColor(double) const override { return {1, 2, 3, 4}; }
        void ScaleAlpha(double) override { }
    } colors;

    // Besides an ordinary picture there is one of a single column, one of a single row and an
    // empty one, where there are no neighbours to sample or no pixels at all.
    const ZBitmap sources[] = {MakeSource(17, 9), MakeSource(1, 5), MakeSource(6, 1), {}};
    ZAlphaMask mask(13, 11);
    mask.Fill(99);
    ZBitmap target(60, 50);
    // One drawer serves all rounds and EndLine isn't called, so after the first LineTo or LineToF
    // the strip stays open: later ones continue from the position kept in the target.
    ZDrawerToZBitmap drawer(&target);
    for (int i = 0; i < 30000; ++i) {
        // In one of eight rounds the target is its own source.
        const ZBitmap& source = random() % 8 ? sources[random() % 4] : target;
        const auto mode = ZBlendMode(random() % 28);
        const ZColor color{byte(), byte(), byte(), byte()};
        const ZPen pen{color, number(), mode};
        // Zero to eight points, so empty lists and single points occur too.
        ZPointArray points(random() % 9);
        std::generate(points.begin(), points.end(), point);
        ZPointFArray pointsF(random() % 9);
        std::generate(pointsF.begin(), pointsF.end(), pointF);

        // The clip of the round before goes first, so that neither the fill nor the new clip can
        // depend on it.
        target.ResetClipRect();
        target.Fill({5, 5, 5, 5});
        // The usual clip leaves a margin of ten pixels on all sides, where stray writes show up.
        // One of four clips is arbitrary and may be empty or lie far outside.
        const ZRect clip = random() % 4 ? ZRect{10, 10, 49, 39} : rect();
        target.SetClipRect(clip);
        // Arguments are drawn inside the lambdas, so only the call that is chosen uses up random
        // numbers for them.
        const std::function<void()> calls[] = {
            [&] { drawer.PatBlt(rect(), source, rect(), byte(), mode); },
            [&] { drawer.BitBlt(rect(), source, point(), byte(), mode); },
            [&] { drawer.AlphaMask(rect(), mask, point(), color, mode); },
            [&] { drawer.StretchBlt(rect(), source, rect(), byte(), mode); },
            [&] { drawer.StretchBltH(rect(), source, rect(), byte(), mode); },
            [&] { drawer.StretchBltV(rect(), source, rect(), byte(), mode); },
            [&] { drawer.RotatedBlt(rect(), source, rect(), float(real()), byte(), mode); },
            [&] { drawer.StretchBltArc(rect(), source, rect(), real(), real(), byte(), mode); },
            [&] { drawer.LineTo(point(), pen); },
            [&] { drawer.LineToF(pointF(), pen); },
            [&] { drawer.Line(point(), point(), pen); },
            [&] { drawer.LineF(pointF(), pointF(), pen); },
            [&] { drawer.PolyLine(points, pen, point()); },
            [&] { drawer.PolyLineF(pointsF, pen, point()); },
            [&] { drawer.Rectangle(rect(), color, mode); },
            [&] { drawer.FillRectangle(rect(), color, mode); },
            [&] { drawer.FillRectangleGradient(rect(), color, {}, ZDrawer::Direction(random() % 3), mode); },
            [&] { drawer.RoundRectangle(rect(), number(), color, mode); },
            [&] { drawer.FillRoundRectangle(rect(), number(), color, mode); },
            [&] { drawer.Circle(point(), number(), color, mode); },
            [&] { drawer.FillCircle(point(), number(), color, mode); },
            [&] { drawer.FillTriangle(point(), point(), point(), color, mode); },
            [&] { drawer.FillPolygon(points, color, mode, point()); },
            [&] { drawer.FillPolygonF(pointsF, color, mode, point()); },
            [&] { drawer.PaintHorizontalGraph(pointsF, number(), colors, mode, point()); },
            [&] { drawer.PaintHorizontalIntervalGraph(pointsF, pointsF, color, mode, point()); },
            [&] { drawer.SetPixel(point(), color); },
            [&] { drawer.BlitNineSlice(rect(), source, rect(), {number(), number()}, {}, byte(), mode, real()); },
            [&] { drawer.BlitFitted(rect(), source, rect(), byte(), byte(), mode, {number(), number()}); },
            [&] {
                drawer.PaintBox({rect(), mode, mode, number(), number(), color, color, {}, ZGradient::Vertical,
                    ZBoxStyle::Shape(random() % 11)});
            },
        };
        const size_t call = random() % std::size(calls);
        // The call is the index into calls, counted from 0.
        SCOPED_TRACE(testing::Message() << "round " << i << ", call " << call);
        calls[call]();
        // Asks the target for its clip instead of using the requested one. With an empty clip, no
        // pixel at all may change.
        for (int32_t y = 0; y < 50; ++y)
            for (int32_t x = 0; x < 60; ++x)
                if (!target.GetClipRect().Contains({x, y})) {
                    // ASSERT ends the test at the first stray pixel, which would otherwise be
                    // followed by thousands of messages.
                    ASSERT_EQ(target.GetPixel(x, y), (ZColor{5, 5, 5, 5})) << x << ", " << y;
                }
    }
}
