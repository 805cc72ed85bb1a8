/*
 * Checks lines, polygons, rectangles, round shapes and gradients, mostly by drawing them on a
 * small picture. Sheet is both the drawer and the picture; its Row turns coverage into text and
 * its CountDrawn tells how often pixels were drawn. The two large tables draw each case on a fresh
 * Sheet, so no case depends on another. ClipLine is also tested by itself, and the last test
 * compares shapes drawn at once with the same shapes drawn through four clips.
 */
#include "gui/raster/drawer_to_bitmap.h"
#include "gui/raster/lines.h"
#include <cmath>
#include <functional>
#include <gtest/gtest.h>
#include <random>

using enum ZBlendMode;

// Blue is 1, which tells a drawn pixel from the empty 0 and adds up by one for each drawing in the
// mode Add. The full alpha lets coverage be read without loss.
static constexpr ZColor Ink{1, 1, 1, 255};

// A drawer on an empty picture of its own.
struct Sheet : ZDrawerToZBitmap {
    // The base is built before bitmap and may only keep its address, so the picture is filled in
    // the body.
    explicit Sheet(int32_t width = 24, int32_t height = 24)
        : ZDrawerToZBitmap(&bitmap)
        , bitmap(width, height)
    {
        bitmap.Fill({});
    }

    // In the mode Copy a pixel's alpha is the coverage it was drawn with; a dot is a pixel that wasn't drawn.
    std::string Row(int32_t y) const
    {
        // Blue decides whether a pixel was drawn, so one drawn with coverage 0 shows as 0 and not
        // as a dot.
        std::string text;
        for (int32_t x = 0; x < bitmap.GetWidth(); ++x)
            text += (x ? " " : "") + (bitmap.GetPixel(x, y).blue ? std::to_string(bitmap.GetPixel(x, y).alpha) : ".");
        while (text.ends_with(" ."))
            text.resize(text.size() - 2);
        return text;
    }
    // In the mode Add Ink counts how often a pixel was drawn.
    int32_t CountDrawn(int32_t times) const
    {
        // In the mode Copy blue stays 1 however often a pixel is drawn, so there CountDrawn(1)
        // counts the pixels touched and shows no repeats.
        int32_t count = 0;
        for (int32_t i = 0; i < bitmap.GetWidth() * bitmap.GetHeight(); ++i)
            count += bitmap.GetPixels()[i].blue == times;
        return count;
    }

    ZBitmap bitmap;
};

// The line from {1, 1} to {10, 4} goes down a third of a row per column. At x = 2 it lies at 1.33,
// so row 1 gets two thirds of 255, which is 170, and row 2 the other 85. At exact halves the
// shares are 128 and 127, again 255 together. Steep lines share between columns in the same way.
TEST(Shapes, Coverage)
{
    const ZPen pen{Ink, 1, Copy};
    // Rows that aren't listed aren't checked. The radius 100 in the rectangle {0, 0, 10, 6} gives
    // the same corners as the circle of radius 3, so it was cut to half the height.
    const struct {
        const char* name;
        std::function<void(Sheet&)> draw;
        std::vector<std::pair<int32_t, std::string>> rows;
    } cases[] = {
        {"line", [&](Sheet& s) { s.Line({1, 1}, {10, 4}, pen); },
            {{1, ". 255 170 85"}, {2, ". . 85 170 255 170 85"}, {3, ". . . . . 85 170 255 170 85"},
                {4, ". . . . . . . . 85 170 255"}, {5, "."}}},
        {"line backwards", [&](Sheet& s) { s.Line({10, 4}, {1, 1}, pen); },
            {{1, ". 255 170 85"}, {2, ". . 85 170 255 170 85"}, {4, ". . . . . . . . 85 170 255"}}},
        {"line half way between rows", [&](Sheet& s) { s.Line({0, 0}, {4, 2}, pen); },
            {{0, "255 128"}, {1, ". 127 255 128"}, {2, ". . . 127 255"}}},
        {"line up", [&](Sheet& s) { s.Line({2, 0}, {0, 4}, pen); },
            {{0, ". . 255"}, {1, ". 128 127"}, {2, ". 255"}, {3, "128 127"}, {4, "255"}}},
        {"line of one pixel", [&](Sheet& s) { s.Line({2, 3}, {2, 3}, pen); }, {{3, ". . 255"}}},
        {"clipped line",
            [&](Sheet& s) {
                // The picture goes on to column 23, so pixels drawn past the clip's column 9 would
                // show up in the row.
                s.SetClipRect({0, 0, 9, 9});
                s.Line({-5, 5}, {15, 5}, pen);
            },
            {{5, "255 255 255 255 255 255 255 255 255 255"}}},
        {"smooth line on a row", [&](Sheet& s) { s.LineF({1, 5}, {4, 5}, pen); }, {{5, ". 255 255 255 255"}, {6, "."}}},
        {"smooth line between rows", [&](Sheet& s) { s.LineF({1, 5.5}, {4, 5.5}, pen); },
            {{5, ". 128 128 128 128"}, {6, ". 127 127 127 127"}}},
        {"smooth vertical line", [&](Sheet& s) { s.LineF({3, 7.5}, {3, 5}, pen); },
            {{5, ". . . 255"}, {7, ". . . 255"}, {8, "."}}},
        {"smooth line at the clip's edge",
            [&](Sheet& s) {
                s.SetClipRect({0, 0, 4, 4});
                s.LineF({3, 4}, {9, 4}, pen);
            },
            {{4, ". . . 255 255"}}},
        {"triangle", [&](Sheet& s) { s.FillTriangle({0, 0}, {3, 0}, {0, 3}, Ink, Copy); },
            {{0, "255 255 255 255"}, {1, "255 255 255"}, {2, "255 255"}, {3, "255"}, {4, "."}}},
        {"triangle without width", [&](Sheet& s) { s.FillTriangle({0, 0}, {3, 2}, {0, 0}, Ink, Copy); },
            {{0, "255"}, {1, ". . 255"}, {2, ". . . 255"}}},
        {"sliver", [&](Sheet& s) { s.FillPolygon({{5, 0}, {6, 0}, {5, 4}}, Ink, Copy); },
            {{0, ". . . . . 255 255"}, {2, ". . . . . 255"}}},
        {"rounded rectangle", [&](Sheet& s) { s.RoundRectangle({0, 0, 10, 10}, 4, Ink, Copy); },
            {{0, ". . 118 222 255 255 255 222 118"}, {1, ". 164 137 33 . . . 33 137 164"},
                {2, "118 137 . . . . . . . 137 118"}, {9, ". 164 137 33 . . . 33 137 164"},
                {10, ". . 118 222 255 255 255 222 118"}}},
        {"rounded rectangle with too large a radius",
            [&](Sheet& s) { s.RoundRectangle({0, 0, 10, 6}, 100, Ink, Copy); },
            {{0, ". 60 211 255 255 255 255 255 211 60"}, {1, "60 195 44 . . . . . 44 195 60"}}},
        {"rounded rectangle with radius 1", [&](Sheet& s) { s.RoundRectangle({0, 0, 3, 3}, 1, Ink, Copy); },
            {{0, "0 255 255 0"}, {1, "255 . . 255"}, {3, "0 255 255 0"}}},
        {"filled rounded rectangle, radius 1", [&](Sheet& s) { s.FillRoundRectangle({3, 2, 0, 0}, 1, Ink, Copy); },
            {{0, "149 255 255 149"}, {1, "255 255 255 255"}, {2, "149 255 255 149"}}},
        {"filled rounded rectangle, radius 2", [&](Sheet& s) { s.FillRoundRectangle({0, 0, 9, 8}, 2, Ink, Copy); },
            {{0, "44 195 255 255 255 255 255 255 195 44"}, {1, "195 255 255 255 255 255 255 255 255 195"},
                {6, "255 255 255 255 255 255 255 255 255 255"}, {7, "195 255 255 255 255 255 255 255 255 195"},
                {8, "44 195 255 255 255 255 255 255 195 44"}}},
        {"filled rounded rectangle, radius 3", [&](Sheet& s) { s.FillRoundRectangle({0, 0, 11, 10}, 3, Ink, Copy); },
            {{0, ". 101 214 255 255 255 255 255 255 214 101"}, {1, "101 255 255 255 255 255 255 255 255 255 255 101"},
                {2, "214 255 255 255 255 255 255 255 255 255 255 214"},
                {3, "255 255 255 255 255 255 255 255 255 255 255 255"}}},
        {"filled rounded rectangle, radius 4", [&](Sheet& s) { s.FillRoundRectangle({0, 0, 13, 12}, 4, Ink, Copy); },
            {{1, "0 255 255 255 255 255 255 255 255 255 255 255 255 0"}}},
        {"filled rounded rectangle of one row", [&](Sheet& s) { s.FillRoundRectangle({1, 1, 4, 1}, 9, Ink, Copy); },
            {{0, "."}, {1, ". 255 255 255 255"}, {2, "."}}},
        {"circle, radius 2", [&](Sheet& s) { s.Circle({2, 2}, 2, Ink, Copy); },
            {{0, ". 186 255 186"}, {1, "186 69 . 69 186"}, {2, "255 . . . 255"}, {4, ". 186 255 186"}}},
        {"circle, radius 3", [&](Sheet& s) { s.Circle({3, 3}, 3, Ink, Copy); },
            {{0, ". 60 211 255 211 60"}, {1, "60 195 44 . 44 195 60"}, {2, "211 44 . . . 44 211"},
                {3, "255 . . . . . 255"}}},
        {"circle, radius 5", [&](Sheet& s) { s.Circle({5, 5}, 5, Ink, Copy); },
            {{0, ". . 0 148 229 255 229 148 0"}, {1, ". 0 255 107 26 . 26 107 255 0"}}},
        {"circle outside the clip", [&](Sheet& s) { s.Circle({-6, 5}, 5, Ink, Copy); }, {{5, "."}}},
        {"circle that touches the clip", [&](Sheet& s) { s.Circle({-5, 5}, 5, Ink, Copy); }, {{5, "255"}}},
        {"filled circle, radius 0", [&](Sheet& s) { s.FillCircle({5, 5}, 0, Ink, Copy); }, {{5, "."}}},
        {"filled circle, radius 1", [&](Sheet& s) { s.FillCircle({1, 1}, 1, Ink, Copy); },
            {{0, "149 255 149"}, {1, "255 255 255"}, {2, "149 255 149"}}},
        {"filled circle, radius 2", [&](Sheet& s) { s.FillCircle({2, 2}, 2, Ink, Copy); },
            {{0, ". 195 255 195"}, {1, "195 255 255 255 195"}, {2, "255 255 255 255 255"}, {4, ". 195 255 195"}}},
        {"filled circle, radius 5", [&](Sheet& s) { s.FillCircle({5, 5}, 5, Ink, Copy); },
            {{0, ". . . 157 230 255 230 157"}, {1, ". 88 255 255 255 255 255 255 255 88"},
                {2, ". 255 255 255 255 255 255 255 255 255"}, {3, "157 255 255 255 255 255 255 255 255 255 157"},
                {4, "230 255 255 255 255 255 255 255 255 255 230"}}},
        {"filled circle, radius 10", [&](Sheet& s) { s.FillCircle({10, 10}, 10, Ink, Copy); },
            {{0, ". . . . . . . 143 205 242 255 242 205 143"},
                {1, ". . . . . 180 255 255 255 255 255 255 255 255 255 180"}}},
        {"pixel",
            [&](Sheet& s) {
                // SetPixel stores the colour as it is, with alpha 7; column 24 is the first
                // outside the picture.
                s.SetPixel({2, 0}, {1, 1, 1, 7});
                s.SetPixel({24, 0}, Ink);
            },
            {{0, ". . 7"}, {1, "."}}},
        {"no mode",
            [&](Sheet& s) {
                s.FillRectangle({0, 0, 9, 9}, Ink, None);
                s.Line({0, 0}, {9, 9}, {Ink, 1, ZBlendMode(27)});
            },
            {{0, "."}}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        Sheet sheet;
        c.draw(sheet);
        for (const auto& [row, expected] : c.rows)
            EXPECT_EQ(sheet.Row(row), expected) << "row " << row;
    }
}

// The edges belong to a shape: a square from 0 to 10 has 11 * 11 = 121 pixels, and the triangle
// that is its half has 11 + 10 + ... + 1 = 66. Frames draw a pixel twice where their sides
// coincide: a rectangle of one row draws its 5 pixels once as the top and once as the bottom.
TEST(Shapes, EachPixelIsDrawnOnce)
{
    const ZPointArray star{{10, 0}, {16, 19}, {0, 7}, {20, 7}, {4, 19}};
    // Fractions are cut towards zero: the truncated corners become {0, 3}, {4, 3}, {4, 5} and {0,
    // 5}, which hold 5 * 3 = 15 pixels. In the strip two sides of 11 pixels share {10, 0}, which
    // is drawn twice; the repeated first point adds nothing, and the pen's 5 doesn't widen the
    // line.
    const struct {
        const char* name;
        std::function<void(Sheet&)> draw;
        int32_t once, twice;
    } cases[] = {
        {"square", [&](Sheet& s) { s.FillPolygon({{0, 0}, {10, 0}, {10, 10}, {0, 10}}, Ink, Add); }, 121, 0},
        {"triangle", [&](Sheet& s) { s.FillTriangle({0, 10}, {0, 0}, {10, 0}, Ink, Add); }, 66, 0},
        {"square wound twice",
            [&](Sheet& s) {
                // Goes round twice and is still filled once. A fill by even and odd crossings
                // would leave it empty.
                s.FillPolygon({{0, 0}, {4, 0}, {4, 4}, {0, 4}, {0, 0}, {4, 0}, {4, 4}, {0, 4}}, Ink, Add);
            },
            25, 0},
        {"star with its middle",
            [&](Sheet& s) {
                s.FillPolygon(star, Ink, Add, {1, 2});
                // This is the star's {10, 10} after the shift by {1, 2}: its middle must be
                // filled, not left as a hole.
                EXPECT_EQ(s.bitmap.GetPixel(11, 12).blue, 1);
            },
            137, 0},
        {"truncated corners",
            [&](Sheet& s) { s.FillPolygonF({{-0.5, 3.9}, {4.9, 3.1}, {4.2, 5.5}, {0.9, 5}}, Ink, Add); }, 15, 0},
        {"rectangle", [&](Sheet& s) { s.Rectangle({4, 3, 0, 0}, Ink, Add); }, 14, 0},
        {"rectangle of one row", [&](Sheet& s) { s.Rectangle({0, 0, 4, 0}, Ink, Add); }, 0, 5},
        {"rectangle of one column", [&](Sheet& s) { s.Rectangle({0, 0, 0, 4}, Ink, Add); }, 2, 3},
        {"filled rectangle", [&](Sheet& s) { s.FillRectangle({-3, -3, 4, 3}, Ink, Add); }, 20, 0},
        {"rounded rectangle", [&](Sheet& s) { s.RoundRectangle({0, 0, 10, 10}, 4, Ink, Copy); }, 48, 0},
        {"sharp rounded rectangle", [&](Sheet& s) { s.RoundRectangle({0, 0, 4, 3}, 0, Ink, Add); }, 10, 4},
        {"filled circle", [&](Sheet& s) { s.FillCircle({10, 10}, 6, Ink, Copy); }, 137, 0},
        {"corner of a strip", [&](Sheet& s) { s.PolyLine({{0, 0}, {0, 0}, {10, 0}, {10, 10}}, {Ink, 5, Add}); }, 20, 1},
        {"graph", [&](Sheet& s) { s.PaintHorizontalIntervalGraph({{0, 0}, {10, 0}}, {{0, 10}, {10, 10}}, Ink, Add); },
            121, 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        Sheet sheet;
        c.draw(sheet);
        EXPECT_EQ(sheet.CountDrawn(1), c.once);
        EXPECT_EQ(sheet.CountDrawn(2), c.twice);
    }
}

TEST(Shapes, Gradients)
{
    Sheet sheet;
    const ZColor black{0, 0, 0, 255};
    const ZColor white{255, 255, 255, 255};
    // The clip doesn't move the ends.
    sheet.SetClipRect({4, 0, 23, 0});
    sheet.FillRectangleGradient({13, 9, 3, 0}, black, white, ZDrawer::Direction::LeftToRight, AlphaBlend);
    EXPECT_EQ(sheet.bitmap.GetPixel(3, 0), ZColor{});
    // Opaque at the ends, which replaces the target's alpha as every opaque rectangle does.
    EXPECT_EQ(sheet.bitmap.GetPixel(13, 0), white);
    // The weight 5 * 255 / 10 = 127 mixes 0 and 255 to 126 and the two full alphas to 254. Blended
    // over the empty picture that leaves 125, and the target's alpha stays 0.
    EXPECT_EQ(sheet.bitmap.GetPixel(8, 0), (ZColor{125, 125, 125, 0}));
    sheet.bitmap.ResetClipRect();
    sheet.FillRectangleGradient({3, 2, 3, 12}, black, white, ZDrawer::Direction::TopToBottom, Copy);
    EXPECT_EQ(sheet.bitmap.GetPixel(3, 2), black);
    EXPECT_EQ(sheet.bitmap.GetPixel(3, 7), (ZColor{126, 126, 126, 254}));
    EXPECT_EQ(sheet.bitmap.GetPixel(3, 12), white);
}

TEST(Shapes, OnlyOpaqueFillsReplaceAlpha)
{
    for (const uint8_t alpha : {254, 255}) {
        Sheet sheet;
        sheet.FillRectangle({0, 0, 0, 0}, {9, 9, 9, alpha}, AlphaBlend);
        EXPECT_EQ(sheet.bitmap.GetPixel(0, 0).alpha, alpha == 255 ? 255 : 0);
    }
}

TEST(Shapes, StripsGoOnWhereTheyEnded)
{
    Sheet sheet;
    const ZPen pen{Ink, 1, Copy};
    // The first point only starts the strip; a line needs a second.
    sheet.LineTo({1, 0}, pen);
    // A line in the mode None doesn't move the strip's end either: the next one starts from {1, 0}
    // and so fills row 0. From {1, 3} it would touch that row at column 3 only.
    sheet.LineTo({1, 3}, {Ink, 1, None});
    sheet.LineTo({3, 0}, pen);
    EXPECT_EQ(sheet.Row(0), ". 255 255 255");
    sheet.EndLine();
    sheet.LineTo({0, 3}, pen);
    EXPECT_EQ(sheet.Row(3), ".");
    sheet.LineTo({1, 3}, pen);
    EXPECT_EQ(sheet.Row(3), "255 255");
    sheet.EndLine();
    sheet.LineToF({0, 5}, pen);
    sheet.LineToF({2, 5}, pen);
    EXPECT_EQ(sheet.Row(5), "255 255 255");
    // Somebody else's strip.
    sheet.PolyLineF({{4, 7}, {6, 7}}, pen, {1, 1});
    EXPECT_EQ(sheet.Row(8), ". . . . . 255 255 255");
    // The position includes the origin: {6, 7} moved by {1, 1}. It has taken the place of {2, 5},
    // where the strip before ended.
    EXPECT_EQ(sheet.bitmap.linePositionF, (ZPointF{7, 8}));
}

TEST(Shapes, ClippedLines)
{
    // A cut end is rounded to the nearest pixel: from {-3, 0} to {4, 10} column 0 is reached at 3
    // * 10 / 7 = 4.29, so 4; the mirrored line gets 5.71, so 6. A vertical line has no left end
    // and keeps its order. The ends of the last case are further apart than 32 signed bits can
    // hold.
    const struct {
        ZRect rect;
        ZPoint from, to;
        bool isVisible;
        ZPoint first, last;
    } cases[] = {
        {{0, 0, 9, 9}, {15, 5}, {-5, 5}, true, {0, 5}, {9, 5}},
        {{0, 0, 9, 9}, {5, 20}, {5, -5}, true, {5, 9}, {5, 0}},
        {{0, 0, -1, -1}, {0, 0}, {5, 5}, false, {}, {}},
        {{3, 3, 3, 3}, {0, 0}, {6, 6}, true, {3, 3}, {3, 3}},
        {{0, 0, 9, 9}, {-10, 1}, {1, -10}, false, {}, {}},
        {{0, 0, 100, 100}, {-3, 0}, {4, 10}, true, {0, 4}, {4, 10}},
        {{0, 0, 100, 100}, {-3, 10}, {4, 0}, true, {0, 6}, {4, 0}},
        {{0, 0, 9, 9}, {20, -5}, {-5, 20}, true, {6, 9}, {9, 6}},
        {{0, 0, 9, 9}, {INT32_MIN, INT32_MIN}, {INT32_MAX, INT32_MAX}, true, {0, 0}, {9, 9}},
    };
    // A copy, since ClipLine changes the ends it is given. The fractional ends are taken from it
    // before the whole ones are cut.
    for (auto c : cases) {
        SCOPED_TRACE(testing::Message() << c.from.x << ", " << c.from.y);
        ZPointF from{double(c.from.x), double(c.from.y)};
        ZPointF to{double(c.to.x), double(c.to.y)};
        const ZRectF rect{double(c.rect.left), double(c.rect.top), double(c.rect.right), double(c.rect.bottom)};
        // The rectangle of the single pixel {3, 3} is visible in whole coordinates, but has no
        // width in fractional ones.
        EXPECT_EQ(ClipLine(rect, from, to), c.isVisible && c.rect.left < c.rect.right);
        ASSERT_EQ(ClipLine(c.rect, c.from, c.to), c.isVisible);
        if (!c.isVisible)
            continue;
        EXPECT_EQ(c.from, c.first);
        EXPECT_EQ(c.to, c.last);
        // The whole ends are rounded, so the fractional ones may differ from them, by 1 at most
        // over both axes together.
        if (c.rect.left < c.rect.right) {
            EXPECT_LE(std::abs(from.x - c.first.x) + std::abs(from.y - c.first.y), 1.0);
        }
    }
}

TEST(Shapes, AVeryFarEndKeepsItsDirection)
{
    for (const ZPointF far : {ZPointF{2e30, 1e30}, ZPointF{-2e30, -1e30}, ZPointF{1e30, -2e30}}) {
        ZPointF from{4, 4};
        ZPointF to = far;
        ASSERT_TRUE(ClipLine(ZRectF{0, 0, 8, 8}, from, to));
        const ZPointF cut = far.x < 0 ? from : to;
        // From {4, 4} towards {2e30, 1e30} the edge x = 8 is met after a share of 2e-30 of the
        // way, at y = 6.
        EXPECT_NEAR(cut.x, 4 + far.x * 2e-30, 1e-9);
        EXPECT_NEAR(cut.y, 4 + far.y * 2e-30, 1e-9);
    }
}

TEST(Shapes, EndsThatRoundingExchangesStayOneLine)
{
    // The line starts on the clip's upper edge and leaves it there. Drawn from right to left it would never end.
    ZPointF from{6.8, 0}, to{13.6, -3.8};
    // Only the start lies in the rectangle, since edges belong to it. Both ends are cut to nearly
    // the same point, where rounding could swap their x.
    ASSERT_TRUE(ClipLine(ZRectF{0, 0, 48, 31}, from, to));
    EXPECT_LE(from.x, to.x);
}

TEST(Shapes, AnEmptyClipKeepsAFarPolygonOut)
{
    Sheet sheet(8, 8);
    // The right side is far to the left of the left one, so the clip is empty, and their
    // difference doesn't fit into 32 bits.
    sheet.SetClipRect({7, 0, INT32_MIN, 7});
    sheet.FillPolygon({{INT32_MIN, -100}, {INT32_MIN, 100}, {INT32_MAX, 7}}, {99, 7, 3, 100}, AlphaBlend);
    EXPECT_EQ(sheet.bitmap.GetPixel(7, 7), Sheet(8, 8).bitmap.GetPixel(7, 7));
}

// What repaints a part of a window must fit what is there already.
TEST(Shapes, AClipCutsAndChangesNothing)
{
    std::mt19937 random(5);
    const auto coordinate = [&] { return int32_t(random() % 120) - 40; };
    for (int i = 0; i < 1000; ++i) {
        const ZRect rect{coordinate(), coordinate(), coordinate(), coordinate()};
        const int32_t radius = int32_t(random() % 40);
        ZPointArray points;
        for (int k = 0; k < 6; ++k)
            points.push_back({coordinate(), coordinate()});
        // An alpha of 100 makes a pixel drawn twice differ from one drawn once, so overlaps at the
        // clips' borders show.
        const std::function<void(Sheet&)> shapes[] = {
            [&](Sheet& s) { s.Rectangle(rect, {99, 7, 3, 100}, AlphaBlend); },
            [&](Sheet& s) { s.RoundRectangle(rect, radius, {99, 7, 3, 100}, AlphaBlend); },
            [&](Sheet& s) { s.FillRoundRectangle(rect, radius, {99, 7, 3, 100}, AlphaBlend); },
            [&](Sheet& s) { s.Circle({rect.left, rect.top}, radius, {99, 7, 3, 100}, AlphaBlend); },
            [&](Sheet& s) { s.FillPolygon(points, {99, 7, 3, 100}, AlphaBlend); },
        };
        for (const auto& draw : shapes) {
            Sheet whole(50, 50);
            Sheet parts(50, 50);
            draw(whole);
            // The four clips cover each of the 50 * 50 = 2500 pixels exactly once; one of them is
            // a single row.
            for (const ZRect& clip :
                {ZRect{0, 0, 20, 30}, ZRect{21, 0, 49, 30}, ZRect{0, 31, 49, 31}, ZRect{0, 32, 49, 49}}) {
                parts.SetClipRect(clip);
                draw(parts);
            }
            ASSERT_TRUE(std::equal(whole.bitmap.GetPixels(), whole.bitmap.GetPixels() + 2500, parts.bitmap.GetPixels()))
                << "round " << i << ", shape " << &draw - shapes;
        }
    }
}
