/*
 * Checks the helpers of ZDrawer, ZDrawerProxy and ZClipScope, and the reading of sizes from text,
 * without painting a pixel. RecordingDrawer turns the calls that reach it into lines of text. A
 * test calls a helper such as PaintBox and compares what Take returns with the lines it expects,
 * so the numbers and the order of the calls both count. Rectangles are written as left, top,
 * right, bottom with the last column and row included, and colours as eight hex digits that end in
 * the alpha.
 */
#include "gui/draw/drawer_proxy.h"
#include "gui/draw/size_value.h"
#include "gui/draw/text/testing/test_fonts.h"
#include <cmath>
#include <gtest/gtest.h>
#include <limits>
#include <sstream>

namespace {

// These operators have to stand before RecordingDrawer. Its template Add finds them by ordinary
// lookup at the place where it is defined, because lookup by argument type doesn't search an
// unnamed namespace.
std::ostream& operator<<(std::ostream& out, ZPoint point)
{
    return out << point.x << ',' << point.y;
}
std::ostream& operator<<(std::ostream& out, ZPointF point)
{
    return out << point.x << ',' << point.y;
}
std::ostream& operator<<(std::ostream& out, const ZRect& rect)
{
    return out << rect.TopLeft() << ',' << rect.BottomRight();
}
std::ostream& operator<<(std::ostream& out, ZColor color)
{
    return out << color.ToHexText().ToUtf8();
}

// Writes down what it is asked to draw.
class RecordingDrawer : public ZDrawer {
public:
    // The size agrees with the starting clip below, whose last column and row are 99 and 79. The
    // proxy and clip tests calculate with these numbers.
    int32_t GetWidth() const override { return 100; }
    int32_t GetHeight() const override { return 80; }
    ZRect GetClipRect() const override { return clip; }
    void SetClipRect(const ZRect& rect) override { clip = rect; }

    // Bitmap, opacity and blend mode are not written down, here or in the other blits, so the
    // expected lines hold places alone.
    void PatBlt(const ZRect& to, const ZBitmap&, const ZRect& part, uint8_t, ZBlendMode) override
    {
        Add("PatBlt", to, part);
    }
    void BitBlt(const ZRect& to, const ZBitmap&, ZPoint origin, uint8_t, ZBlendMode) override
    {
        Add("BitBlt", to, origin);
    }
    void AlphaMask(const ZRect& to, const ZAlphaMask&, ZPoint origin, ZColor, ZBlendMode) override
    {
        Add("AlphaMask", to, origin);
    }
    // StretchBltF has no override in this class. The one from ZDrawer runs instead, and its
    // rounded rectangle arrives here.
    void StretchBlt(const ZRect& to, const ZBitmap&, const ZRect& part, uint8_t, ZBlendMode) override
    {
        Add("StretchBlt", to, part);
    }
    void StretchBltH(const ZRect& to, const ZBitmap&, const ZRect& part, uint8_t, ZBlendMode) override
    {
        Add("StretchBltH", to, part);
    }
    void StretchBltV(const ZRect& to, const ZBitmap&, const ZRect& part, uint8_t, ZBlendMode) override
    {
        Add("StretchBltV", to, part);
    }
    void RotatedBlt(const ZRect& to, const ZBitmap&, const ZRect& part, float, uint8_t, ZBlendMode) override
    {
        Add("RotatedBlt", to, part);
    }
    void StretchBltArc(const ZRect& to, const ZBitmap&, const ZRect& part, double, double, uint8_t, ZBlendMode) override
    {
        Add("StretchBltArc", to, part);
    }
    void LineTo(ZPoint point, const ZPen&) override { Add("LineTo", point); }
    void LineToF(ZPointF point, const ZPen&) override { Add("LineToF", point); }
    void EndLine() override { Add("EndLine"); }
    void Line(ZPoint from, ZPoint to, const ZPen&) override { Add("Line", from, to); }
    void LineF(ZPointF from, ZPointF to, const ZPen&) override { Add("LineF", from, to); }
    // The count is noted besides the first point, so that the Boxes test can tell an outline of 9
    // points from a polygon of 8. The array needs at least one point, as points[0] is read without
    // a look at the size.
    void PolyLine(const ZPointArray& points, const ZPen&, ZPoint origin) override
    {
        Add("PolyLine", points.size(), points[0], origin);
    }
    void PolyLineF(const ZPointFArray& points, const ZPen&, ZPoint origin) override
    {
        Add("PolyLineF", points[0], origin);
    }
    void Rectangle(const ZRect& rect, ZColor, ZBlendMode) override { Add("Rectangle", rect); }
    void FillRectangle(const ZRect& rect, ZColor color, ZBlendMode) override { Add("FillRectangle", rect, color); }
    // The direction is written as its number; TopToBottom shows up as 2.
    void FillRectangleGradient(const ZRect& rect, ZColor first, ZColor second, Direction direction, ZBlendMode) override
    {
        Add("Gradient", rect, first, second, int(direction));
    }
    void RoundRectangle(const ZRect& rect, int32_t radius, ZColor, ZBlendMode) override
    {
        Add("RoundRectangle", rect, radius);
    }
    void FillRoundRectangle(const ZRect& rect, int32_t radius, ZColor, ZBlendMode) override
    {
        Add("FillRoundRectangle", rect, radius);
    }
    void Circle(ZPoint center, int32_t radius, ZColor, ZBlendMode) override { Add("Circle", center, radius); }
    // The clip is part of the record because PaintBox makes quarter circles by clipping whole
    // ones. Without it the expected lines couldn't show which quarter is visible.
    void FillCircle(ZPoint center, int32_t radius, ZColor, ZBlendMode) override
    {
        Add("FillCircle", center, radius, clip);
    }
    void FillTriangle(ZPoint a, ZPoint b, ZPoint c, ZColor, ZBlendMode) override { Add("FillTriangle", a, b, c); }
    void FillPolygon(const ZPointArray& points, ZColor, ZBlendMode, ZPoint origin) override
    {
        Add("FillPolygon", points.size(), points[0], origin);
    }
    void FillPolygonF(const ZPointFArray& points, ZColor, ZBlendMode, ZPoint origin) override
    {
        Add("FillPolygonF", points[0], origin);
    }
    void PaintHorizontalPolyLine(const ZPointFArray& points, const ZPen&, ZPoint origin) override
    {
        Add("HorizontalPolyLine", points[0], origin);
    }
    void PaintHorizontalGraph(
        const ZPointFArray& points, int32_t baseline, const ZGraphColors&, ZBlendMode, ZPoint origin) override
    {
        Add("HorizontalGraph", points[0], baseline, origin);
    }
    void PaintHorizontalIntervalGraph(
        const ZPointFArray& lower, const ZPointFArray& upper, ZColor, ZBlendMode, ZPoint origin) override
    {
        Add("IntervalGraph", lower[0], upper[0], origin);
    }
    void SetPixel(ZPoint point, ZColor) override { Add("SetPixel", point); }

    // Hands over the record and leaves it empty, so that the next check sees only the calls made
    // after this one.
    std::string Take() { return std::exchange(m_calls, {}); }

    // Public so that a test can set the clip behind the back of a proxy or a ZClipScope and look
    // at it directly.
    ZRect clip = {0, 0, 99, 79};

protected:
    // The flags are converted to int because a uint8_t would be streamed as a character.
    void TextOut(const ZFont&, const ZRect& rect, const ZString& text, uint8_t flags, ZColor color, ZBlendMode) override
    {
        Add("TextOut", rect, text.ToUtf8(), int(flags), color);
    }

private:
    // Builds one line from the name and the values, each value after a space. Doubles are streamed
    // in their short form, so 11.5 stays 11.5 and 22.0 is written as 22, which the expected texts
    // count on.
    template <class... Values> void Add(const char* name, const Values&... values)
    {
        std::ostringstream call;
        call << name;
        ((call << ' ' << values), ...);
        m_calls += call.str() + '\n';
    }

    std::string m_calls;
};

// The least a ZGraphColors needs to be created. The colours are never looked at, since
// RecordingDrawer leaves them out.
struct NoGraphColors : ZGraphColors {
    bool IsUniform() const override { return true; }
    ZColor GetFirstColor(double) const override { return {}; }
    ZColor GetSecondColor(double) const override { return {}; }
    void ScaleAlpha(double) override { }
};

// A style with empty pictures and an unloaded font, used for its address and its default metrics.
// The getters return references to its own members, so they hold for as long as the style lives.
class TestStyle : public ZDrawerStyle {
public:
    const ZAlphaMask& GetStdIcon(ZStdIcon) override { return m_icon; }
    const ZBitmap& GetStdBitmap(ZStdBitmap) override { return m_bitmap; }
    ZFont& GetStdFont(ZStdFont) override { return m_font; }
    ZColor GetStdColor(ZStdColor) override { return {}; }
    ZColor AdjustColor(ZColor color) override { return color; }
    int32_t GetStdMetric(ZStdMetric metric) override { return GetDefaultMetric(metric); }
    // Lengths come back unscaled, which keeps the numbers in a test independent of any screen
    // resolution.
    int32_t ScaleX(int32_t length) override { return length; }
    int32_t ScaleY(int32_t length) override { return length; }
    uint8_t GetDrawFlags() override { return ZDraw_Enabled; }
    void SetDrawFlags(uint8_t) override { }

private:
    ZAlphaMask m_icon;
    ZBitmap m_bitmap;
    ZFont m_font;
};

constexpr auto Mode = ZBlendMode::AlphaBlend;
constexpr ZColor Red = ZColor::Rgb(255, 0, 0);
constexpr ZColor Blue = ZColor::Rgb(0, 0, 255);

}

// The shadow is the same text moved one pixel to the right and down. It has to come first, so that
// the text lies on top of it.
TEST(Drawer, TextHasAShadow)
{
    // The font named none is never loaded, and text in it draws nothing at all. The one of size 7
    // is drawn without a shadow at full strength.
    ZFont font, small, none;
    LoadFont(font, MonospacedFont, 13);
    LoadFont(small, MonospacedFont, 7);
    const std::string text = "TextOut 1,2,30,40 a 16 ";
    const std::string shadow = "TextOut 2,3,31,41 a 16 ";
    // The shadow has the inverted colour, and its alpha is the text's times strength / 255. For
    // 1,2,3 with alpha 127 and strength 128 that is FE,FD,FC and 63.75, rounded to 64, or 40 in
    // hex. Alpha 1 at strength 127 comes to 0.498, which rounds to 0, so the shadow is left out.
    struct {
        const char* name;
        const ZFont& font;
        ZColor color;
        uint8_t strength;
        std::string expected;
    } cases[] = {
        {"full", font, Red, 255, shadow + "00FFFFFF\n" + text + "FF0000FF\n"},
        {"half", font, ZColor::Rgb(1, 2, 3, 127), 128, shadow + "FEFDFC40\n" + text + "0102037F\n"},
        {"too weak", font, ZColor::Rgb(1, 2, 3, 1), 127, text + "01020301\n"},
        {"none", font, Red, 0, text + "FF0000FF\n"},
        {"small text", small, Red, 255, text + "FF0000FF\n"},
        {"transparent", font, {}, 255, ""},
        {"no font", none, Red, 255, ""},
    };
    for (auto& c : cases) {
        RecordingDrawer drawer;
        drawer.textShadowStrength = c.strength;
        drawer.AlignedTextOut(c.font, {1, 2, 30, 40}, "a", ZText_SingleLine, c.color, Mode);
        EXPECT_EQ(drawer.Take(), c.expected) << c.name;
    }
}

TEST(Drawer, FractionalDestinationsAreRounded)
{
    constexpr double Infinity = std::numeric_limits<double>::infinity();
    // Halves go to the even neighbour: 10.5 becomes 10 and 21.5 becomes 22. Edges beyond the range
    // of int32_t are clamped to its limits, but one infinite or NaN edge drops the whole call.
    // Both need care, because converting such a double straight to an integer is undefined in C++.
    struct {
        ZRectF destination;
        const char* expected;
    } cases[] = {
        {{10.5, 2.4, 21.5, 8.6}, "StretchBlt 10,2,22,9 0,0,1,1\n"},
        {{-1e12, 0, 1e12, 5}, "StretchBlt -2147483648,0,2147483647,5 0,0,1,1\n"},
        {{0, 0, Infinity, 5}, ""},
        {{std::nan(""), 0, 5, 5}, ""},
    };
    for (auto& c : cases) {
        RecordingDrawer drawer;
        drawer.StretchBltF(c.destination, ZBitmap(2, 2), {0, 0, 1, 1}, 255, Mode);
        EXPECT_EQ(drawer.Take(), c.expected);
    }
}

TEST(Drawer, ProxyMovesEverything)
{
    RecordingDrawer inner;
    ZDrawerProxy proxy(inner, {10, 20});
    // Without a size the rest of the inner drawer counts: 100 - 10 columns and 80 - 20 rows. The
    // two proxies with a size of their own report that instead.
    EXPECT_EQ(proxy.GetWidth(), 90);
    EXPECT_EQ(proxy.GetHeight(), 60);
    EXPECT_EQ(ZDrawerProxy(inner, {10, 20}, {30, 40}).GetWidth(), 30);
    EXPECT_EQ(ZDrawerProxy(inner, {10, 20}, {30, 40}).GetHeight(), 40);
    inner.clip = {10, 20, 19, 29};
    EXPECT_EQ(proxy.GetClipRect(), (ZRect{0, 0, 9, 9}));
    // This clip stays set on the inner drawer for the rest of the test and turns up again in the
    // FillCircle line.
    proxy.SetClipRect({1, 1, 2, 2});
    EXPECT_EQ(inner.clip, (ZRect{11, 21, 12, 22}));

    // The part has numbers unlike those of the rectangle, so a proxy that moved it by mistake
    // would be noticed.
    const ZRect rect = {1, 2, 3, 4}, part = {5, 5, 6, 6};
    const ZBitmap bitmap(9, 9);
    const ZAlphaMask mask(9, 9);
    const ZPen pen;
    const ZPointArray points = {{1, 1}};
    const ZPointFArray pointsF = {{1.5, 1.5}};
    // Adds the line end itself and takes the whole record, so it also fails if the proxy made a
    // second call.
    const auto expect = [&](const char* expected) { EXPECT_EQ(inner.Take(), std::string(expected) + '\n'); };
    proxy.PatBlt(rect, bitmap, part, 255, Mode);
    expect("PatBlt 11,22,13,24 5,5,6,6");
    proxy.BitBlt(rect, bitmap, {5, 5}, 255, Mode);
    expect("BitBlt 11,22,13,24 5,5");
    proxy.AlphaMask(rect, mask, {5, 5}, Red, Mode);
    expect("AlphaMask 11,22,13,24 5,5");
    proxy.StretchBlt(rect, bitmap, part, 255, Mode);
    expect("StretchBlt 11,22,13,24 5,5,6,6");
    // The left edge is 1.5 + 10 = 11.5 when it is rounded, and the even neighbour is 12. The line
    // says StretchBlt because the rounding happens in the inner drawer.
    proxy.StretchBltF({1.5, 2, 3, 4}, bitmap, part, 255, Mode);
    expect("StretchBlt 12,22,13,24 5,5,6,6");
    proxy.StretchBltH(rect, bitmap, part, 255, Mode);
    expect("StretchBltH 11,22,13,24 5,5,6,6");
    proxy.StretchBltV(rect, bitmap, part, 255, Mode);
    expect("StretchBltV 11,22,13,24 5,5,6,6");
    proxy.RotatedBlt(rect, bitmap, part, 1, 255, Mode);
    expect("RotatedBlt 11,22,13,24 5,5,6,6");
    proxy.StretchBltArc(rect, bitmap, part, 1, 2, 255, Mode);
    expect("StretchBltArc 11,22,13,24 5,5,6,6");
    proxy.LineTo({1, 2}, pen);
    expect("LineTo 11,22");
    proxy.LineToF({1.5, 2}, pen);
    expect("LineToF 11.5,22");
    proxy.EndLine();
    expect("EndLine");
    proxy.Line({1, 2}, {3, 4}, pen);
    expect("Line 11,22 13,24");
    proxy.LineF({1.5, 2}, {3, 4}, pen);
    expect("LineF 11.5,22 13,24");
    proxy.PolyLine(points, pen, {1, 2});
    expect("PolyLine 1 1,1 11,22");
    proxy.PolyLineF(pointsF, pen, {1, 2});
    expect("PolyLineF 1.5,1.5 11,22");
    proxy.Rectangle(rect, Red, Mode);
    expect("Rectangle 11,22,13,24");
    // Moving a rectangle stops at the limits of int32_t. The left edge has room and goes up by 10
    // to -2147483638, while the right edge stays at 2147483647 instead of wrapping round to a
    // negative number.
    proxy.FillRectangle({INT32_MIN, 0, INT32_MAX, 9}, Red, Mode);
    expect("FillRectangle -2147483638,20,2147483647,29 FF0000FF");
    proxy.FillRectangleGradient(rect, Red, Blue, ZDrawer::Direction::TopToBottom, Mode);
    expect("Gradient 11,22,13,24 FF0000FF 0000FFFF 2");
    proxy.RoundRectangle(rect, 3, Red, Mode);
    expect("RoundRectangle 11,22,13,24 3");
    proxy.FillRoundRectangle(rect, 3, Red, Mode);
    expect("FillRoundRectangle 11,22,13,24 3");
    proxy.Circle({1, 2}, 3, Red, Mode);
    expect("Circle 11,22 3");
    proxy.FillCircle({1, 2}, 3, Red, Mode);
    expect("FillCircle 11,22 3 11,21,12,22");
    proxy.FillTriangle({1, 2}, {3, 4}, {5, 6}, Red, Mode);
    expect("FillTriangle 11,22 13,24 15,26");
    proxy.FillPolygon(points, Red, Mode, {1, 2});
    expect("FillPolygon 1 1,1 11,22");
    proxy.FillPolygonF(pointsF, Red, Mode, {1, 2});
    expect("FillPolygonF 1.5,1.5 11,22");
    proxy.PaintHorizontalPolyLine(pointsF, pen, {1, 2});
    expect("HorizontalPolyLine 1.5,1.5 11,22");
    // The 7 is the baseline, which arrives unmoved like the point; the shift is in the origin
    // 11,22.
    proxy.PaintHorizontalGraph(pointsF, 7, NoGraphColors(), Mode, {1, 2});
    expect("HorizontalGraph 1.5,1.5 7 11,22");
    proxy.PaintHorizontalIntervalGraph(pointsF, pointsF, Red, Mode, {1, 2});
    expect("IntervalGraph 1.5,1.5 1.5,1.5 11,22");
    proxy.SetPixel({1, 2}, Red);
    expect("SetPixel 11,22");

    ZFont font;
    LoadFont(font, MonospacedFont, 13);
    // TextOut is protected in the proxy, so it is reached through AlignedTextOut.
    proxy.AlignedTextOut(font, rect, "a", 0, Red, Mode);
    expect("TextOut 11,22,13,24 a 0 FF0000FF");
    // Two origins add up: 1 + 100 + 10 = 111 across and 2 + 100 + 20 = 122 down.
    ZDrawerProxy(proxy, {100, 100}).AlignedTextOut(font, rect, "a", 0, Red, Mode);
    expect("TextOut 111,122,113,124 a 0 FF0000FF");
}

TEST(Drawer, ProxiesBringAStyleOrPassItOn)
{
    TestStyle window, control;
    RecordingDrawer inner;
    // The empty origin and size make this proxy do nothing but bring a style.
    ZDrawerProxy styled(inner, {}, {}, &window);
    // RecordingDrawer doesn't override GetStyle, so without any style in the chain the answer is
    // null.
    EXPECT_EQ(ZDrawerProxy(inner, {}).GetStyle(), nullptr);
    EXPECT_EQ(ZDrawerProxy(styled, {}).GetStyle(), &window);
    EXPECT_EQ(ZDrawerProxy(styled, {}, {}, &control).GetStyle(), &control);
    // Two steps are joined here. The name gives the number of a metric, 7 according to the
    // SizeValue test, and the style then gives the value of that metric, 8.
    EXPECT_EQ(styled.GetStyle()->GetStdMetric(ZStdMetric(ParseSizeValue(u"LabelSpace").number)), 8);
}

TEST(Drawer, FillModes)
{
    // The index is the number of the fill mode. Modes 4 to 7 are accepted but draw nothing, and 8
    // is the first that throws.
    const char* expected[] = {"StretchBlt", "StretchBltV", "StretchBltH", "PatBlt", "", "", "", ""};
    RecordingDrawer drawer;
    for (uint8_t mode = 0; mode < std::size(expected); ++mode) {
        drawer.BlitByFillMode({0, 0, 9, 9}, ZBitmap(4, 4), {0, 0, 3, 3}, ZFillMode(mode), 255, Mode);
        // An empty entry stands for an empty record, so the coordinates are added only where a
        // call is expected.
        EXPECT_EQ(drawer.Take(), *expected[mode] ? expected[mode] + std::string(" 0,0,9,9 0,0,3,3\n") : "");
    }
    EXPECT_THROW(drawer.BlitByFillMode({0, 0, 9, 9}, ZBitmap(4, 4), {0, 0, 3, 3}, ZFillMode(8), 255, Mode), ZException);
    // An empty bitmap is no error, even in a mode that draws otherwise; the call is just left out.
    drawer.BlitByFillMode({0, 0, 9, 9}, ZBitmap(), {}, ZFillMode::Stretch, 255, Mode);
    EXPECT_EQ(drawer.Take(), "");
}

TEST(Drawer, NineSlices)
{
    RecordingDrawer drawer;
    // The source is always a picture of 9 x 9 pixels. The three modes are for the middle and the
    // two kinds of edges, and the result is the scale at which the corners were drawn.
    const auto draw = [&](const ZRect& destination, ZSize corner, double scale = 1) {
        return drawer.BlitNineSlice(destination, ZBitmap(9, 9), {0, 0, 8, 8}, corner,
            {ZFillMode::Pattern, ZFillMode::HPattern, ZFillMode::VPattern}, 255, Mode, scale);
    };
    // The target is as large as the picture, so one plain copy replaces the nine pieces.
    EXPECT_EQ(draw({10, 10, 18, 18}, {4, 4}), 1);
    EXPECT_EQ(drawer.Take(), "BitBlt 10,10,18,18 0,0\n");
    // With corners of size 0 there are no edges either, and the middle's mode fills the whole
    // target.
    EXPECT_EQ(draw({0, 0, 19, 29}, {0, 0}), 1);
    EXPECT_EQ(drawer.Take(), "PatBlt 0,0,19,29 0,0,8,8\n");

    // Corners of at most half the picture.
    EXPECT_EQ(draw({0, 0, 19, 29}, {10, 10}), 1);
    // Half of 9 is 4, so corners of 10 become 4. That leaves one source column and row, number 4,
    // for the middle. The target of 20 x 30 is cut into columns 0-3, 4-15 and 16-19 and rows 0-3,
    // 4-25 and 26-29, with no gap and no overlap between the pieces.
    EXPECT_EQ(drawer.Take(),
        "BitBlt 0,0,3,3 0,0\nStretchBltV 4,0,15,3 4,0,4,3\nBitBlt 16,0,19,3 5,0\n"
        "StretchBltH 0,4,3,25 0,4,3,4\nPatBlt 4,4,15,25 4,4,4,4\nStretchBltH 16,4,19,25 5,4,8,4\n"
        "BitBlt 0,26,3,29 0,5\nStretchBltV 4,26,15,29 4,5,4,8\nBitBlt 16,26,19,29 5,5\n");

    // Too narrow for them.
    EXPECT_EQ(draw({0, 0, 4, 29}, {4, 4}), 0.5);
    // Two corners of 4 need 8 columns where there are 5. Each gets 2 whole pixels, hence 0.5 and
    // not 5 / 8. A corner that changes its size is drawn with StretchBlt instead of BitBlt; the
    // beginning of the record is enough to show it.
    EXPECT_EQ(drawer.Take().substr(0, 31), "StretchBlt 0,0,1,1 0,0,3,3\nStre");
    // A scale of 2 turns corners of 4 into 8 pixels, columns 0 to 7, as the target has room for
    // them.
    EXPECT_EQ(draw({0, 0, 99, 99}, {4, 4}, 2), 2);
    EXPECT_EQ(drawer.Take().substr(0, 27), "StretchBlt 0,0,7,7 0,0,3,3\n");
    // A scale that isn't a number is reported as 0 and not handed back as NaN.
    EXPECT_EQ(draw({0, 0, 99, 99}, {4, 4}, std::nan("")), 0);
}

TEST(Drawer, FittedPictures)
{
    // The picture is 100 x 50, and a size of -1,-1 stands for that. In an area of 50 x 50 it
    // shrinks to 50 x 25; the 25 spare rows are split into 13 above and 12 below. With room to
    // spare it isn't enlarged unless a fill flag asks for it, and then in that direction alone. In
    // an area one column wide it would be half a row high, which comes out as nothing.
    struct {
        ZRect area;
        uint8_t flags;
        ZSize size;
        ZRect expected;
    } cases[] = {
        {{0, 0, 49, 49}, 0, {-1, -1}, {0, 13, 49, 37}},
        {{0, 0, 49, 49}, ZFit_FillHeight, {-1, -1}, {0, 0, 49, 49}},
        {{0, 0, 49, 49}, ZFit_Bottom, {-1, -1}, {0, 25, 49, 49}},
        {{0, 0, 199, 49}, ZFit_Right | ZFit_Top, {-1, -1}, {100, 0, 199, 49}},
        {{0, 0, 199, 99}, ZFit_Left, {20, 10}, {0, 45, 19, 54}},
        {{0, 0, 199, 99}, ZFit_FillWidth | ZFit_Right, {20, 10}, {0, 45, 199, 54}},
        {{0, 0, 0, 49}, 0, {-1, -1}, {}},
        {{0, 0, 49, 49}, 0, {0, 0}, {}},
    };
    const ZBitmap bitmap(100, 50);
    const ZAlphaMask mask(100, 50);
    const ZRect part = {0, 0, 99, 49};
    for (auto& c : cases) {
        RecordingDrawer drawer;
        // At its own size the picture is copied and not stretched, so another call is expected.
        // The case with ZFit_Right and ZFit_Top is the one that gets there.
        const bool isWhole = c.expected.Width() == 100 && c.expected.Height() == 50;
        std::ostringstream place;
        place << c.expected;
        SCOPED_TRACE(place.str());
        const auto expected = [&](const char* whole) {
            return c.expected.IsEmpty() ? ""
                : isWhole               ? whole + place.str() + " 0,0\n"
                                        : "StretchBlt " + place.str() + " 0,0,99,49\n";
        };
        EXPECT_EQ(drawer.BlitFitted(c.area, bitmap, part, c.flags, 255, Mode, c.size), c.expected);
        EXPECT_EQ(drawer.Take(), expected("BitBlt "));
        // The mask must land in the same place as the bitmap. When its size changes it too arrives
        // as a StretchBlt, which takes a bitmap, and not as an AlphaMask.
        EXPECT_EQ(drawer.BlitMaskFitted(c.area, mask, part, c.flags, Red, Mode, c.size), c.expected);
        EXPECT_EQ(drawer.Take(), expected("AlphaMask "));
    }
}

TEST(Drawer, Gradients)
{
    // The entries come in pairs, the second with the colours swapped. The mirrored ones cut the
    // ten rows or columns into 0-4 and 5-9 and turn the colours round in the second half, so that
    // the same colour is on both outer edges. The last entry is one past the known gradients and
    // draws nothing.
    const char* expected[] = {
        "Gradient 0,0,9,9 FF0000FF 0000FFFF 2\n",
        "Gradient 0,0,9,9 0000FFFF FF0000FF 2\n",
        "Gradient 0,0,9,4 FF0000FF 0000FFFF 2\nGradient 0,5,9,9 0000FFFF FF0000FF 2\n",
        "Gradient 0,0,9,4 0000FFFF FF0000FF 2\nGradient 0,5,9,9 FF0000FF 0000FFFF 2\n",
        "Gradient 0,0,9,9 FF0000FF 0000FFFF 1\n",
        "Gradient 0,0,9,9 0000FFFF FF0000FF 1\n",
        "Gradient 0,0,4,9 FF0000FF 0000FFFF 1\nGradient 5,0,9,9 0000FFFF FF0000FF 1\n",
        "Gradient 0,0,4,9 0000FFFF FF0000FF 1\nGradient 5,0,9,9 FF0000FF 0000FFFF 1\n",
        "",
    };
    RecordingDrawer drawer;
    for (int32_t i = 0; i < int32_t(std::size(expected)); ++i) {
        drawer.FillGradient({0, 0, 9, 9}, Red, Blue, ZGradient(i), Mode);
        EXPECT_EQ(drawer.Take(), expected[i]) << i;
    }
    // The row is the last one an int32_t can name, so a second half starting one below it would
    // overflow.
    drawer.FillMirroredGradient({0, INT32_MAX, 9, INT32_MAX}, Red, Blue, ZDrawer::Direction::TopToBottom, Mode);
    EXPECT_EQ(drawer.Take(), "Gradient 0,2147483647,9,2147483647 FF0000FF 0000FFFF 2\n")
        << "One row has no second half.";
}

TEST(Drawer, Boxes)
{
    using Shape = ZBoxStyle::Shape;
    // The box is 20 x 20. A frame of 3 takes 0-2 and 17-19 in both directions and leaves 3-16 for
    // the fill. Both fill colours are red, so a plain FillRectangle does instead of a gradient.
    const std::string fill = "FillRectangle 3,3,16,16 FF0000FF\n";
    // These strips leave out the corners, which suits the shapes that draw their corners
    // separately or not at all.
    const std::string sides = "FillRectangle 0,3,2,16 0000FFFF\nFillRectangle 17,3,19,16 0000FFFF\n";
    const std::string ends = "FillRectangle 3,0,16,2 0000FFFF\nFillRectangle 3,17,16,19 0000FFFF\n";
    // In the normal shape the sides run the full height and the ends fit between them, so no pixel
    // of the frame is blended twice. A frame of 1 becomes a single Rectangle. RoundExterior draws
    // whole circles of radius 3 around points such as 3,3 and clips each to its 3 x 3 corner. An
    // unknown shape such as 11 gets its fill and no frame.
    struct {
        Shape shape;
        int32_t frame, corner;
        std::string expected;
    } cases[] = {
        {Shape::Normal, 3, 0, fill + "FillRectangle 0,0,2,19 0000FFFF\nFillRectangle 17,0,19,19 0000FFFF\n" + ends},
        {Shape::Normal, 1, 0, "FillRectangle 1,1,18,18 FF0000FF\nRectangle 0,0,19,19\n"},
        {Shape::Round, 1, 4, "FillRoundRectangle 0,0,19,19 4\nRoundRectangle 0,0,19,19 4\n"},
        {Shape::Round, 1, 0, "FillRectangle 1,1,18,18 FF0000FF\nRectangle 0,0,19,19\n"},
        {Shape::RoundExterior, 3, 0,
            fill
                + "FillCircle 3,3 3 0,0,2,2\nFillCircle 3,16 3 0,17,2,19\nFillCircle 16,16 3 17,17,19,19\n"
                  "FillCircle 16,3 3 17,0,19,2\n"
                + sides + ends},
        {Shape::LeftAndRightLine, 3, 0, fill + sides},
        {Shape::TopAndBottomLine, 3, 0, fill + ends},
        {Shape::BottomLine, 1, 0, "FillRectangle 1,1,18,18 FF0000FF\nFillRectangle 1,19,18,19 0000FFFF\n"},
        {Shape::Triangle, 1, 4, "FillPolygon 8 0,4 0,0\nPolyLine 9 0,4 0,0\n"},
        {Shape::Triangle, 3, 4,
            "FillPolygon 8 3,4 0,0\nFillPolygon 4 0,4 0,0\nFillPolygon 4 0,14 0,0\nFillPolygon 4 19,14 0,0\n"
            "FillPolygon 4 19,4 0,0\nFillRectangle 0,5,2,14 0000FFFF\nFillRectangle 17,5,19,14 0000FFFF\n"
            "FillRectangle 5,0,14,2 0000FFFF\nFillRectangle 5,17,14,19 0000FFFF\n"},
        {Shape::Triangle, 6, 4, "FillRectangle 6,6,13,13 FF0000FF\n"},
        {Shape(11), 3, 0, fill},
        {Shape::TriangleExterior, 2, 0,
            "FillRectangle 2,2,17,17 FF0000FF\nFillRectangle 1,0,17,0 0000FFFF\nFillRectangle 1,19,17,19 0000FFFF\n"
            "FillRectangle 0,1,18,1 0000FFFF\nFillRectangle 0,18,18,18 0000FFFF\nFillRectangle 0,2,1,17 0000FFFF\n"
            "FillRectangle 18,2,19,17 0000FFFF\n"},
    };
    for (auto& c : cases) {
        SCOPED_TRACE(int32_t(c.shape));
        RecordingDrawer drawer;
        ZBoxStyle style = {{0, 0, 19, 19}, Mode, Mode, c.frame, c.corner, Blue, Red, Red, ZGradient::Vertical, c.shape};
        drawer.PaintBox(style);
        EXPECT_EQ(drawer.Take(), c.expected);
        // RoundExterior narrows the clip four times while painting, and the caller must find it as
        // it was.
        EXPECT_EQ(drawer.clip, (ZRect{0, 0, 99, 79}));

        // Transparent colours must not lead to any calls, whatever the shape.
        style.frameColor = style.fillColor = {};
        drawer.PaintBox(style);
        EXPECT_EQ(drawer.Take(), "");
    }
    // Nothing is left inside the frame, and corners in the wrong order would paint outside it.
    RecordingDrawer drawer;
    // Five columns are too few for two sides of 3: they cover 0-2 and 2-4 and meet in column 2. No
    // room is left for the fill or for the ends between them.
    drawer.PaintBox({{0, 0, 4, 4}, Mode, Mode, 3, 0, Blue, Red, Red});
    EXPECT_EQ(drawer.Take(), "FillRectangle 0,0,2,4 0000FFFF\nFillRectangle 2,0,4,4 0000FFFF\n");
    // The record isn't compared; the call just has to return. A rectangle over the whole range is
    // 4294967296 wide, more than an int32_t can hold, and frame and corner are at their largest
    // too.
    drawer.PaintBox({{INT32_MIN, INT32_MIN, INT32_MAX, INT32_MAX}, Mode, Mode, INT32_MAX, INT32_MAX, Blue, Red, Red, {},
        Shape::TriangleExterior});
}

TEST(Drawer, ClipScopes)
{
    RecordingDrawer drawer;
    const ZRect before = drawer.clip;
    {
        // The wanted rectangle is cut to the clip already in force, so a scope can't let a control
        // paint outside its parent's clip: -10 becomes 0.
        ZClipScope scope(drawer, {-10, 5, 9, 9});
        EXPECT_EQ(drawer.clip, (ZRect{0, 5, 9, 9}));
        // Set starts again from the clip found by the constructor and not from the current one.
        // Cut against 0,5,9,9 this rectangle would be empty; cut against the clip before, it is
        // 50,50,99,60.
        scope.Set({50, 50, 200, 60});
        EXPECT_EQ(drawer.clip, (ZRect{50, 50, 99, 60}));
    }
    EXPECT_EQ(drawer.clip, before);
    {
        // Nothing of this rectangle is inside the clip. The scope then leaves the drawer's clip
        // alone, so a caller has to ask IsEmpty and skip painting, or it would paint with the old
        // clip.
        ZClipScope scope(drawer, {200, 200, 300, 300});
        EXPECT_TRUE(scope.IsEmpty());
        EXPECT_EQ(drawer.clip, before);
        // Stands for other code that changes the clip while the scope is alive.
        drawer.clip = {1, 1, 2, 2};
    }
    EXPECT_EQ(drawer.clip, (ZRect{1, 1, 2, 2})) << "What the scope didn't change it doesn't put back.";
}

TEST(SizeValue, IsReadFromText)
{
    using Kind = ZSizeValue::Kind;
    // A text that starts with a digit is a number, in pixels unless a percent sign follows, with
    // or without a space. Other texts are looked up as names of style metrics, and case doesn't
    // matter. The minus in -5 makes it a name too. A name that isn't found gives metric 0 and no
    // error, while an empty text means 0 pixels.
    struct {
        const char16_t* text;
        ZSizeValue expected;
    } cases[] = {
        {u"", {Kind::Pixels, 0}},
        {u"12", {Kind::Pixels, 12}},
        {u"12px", {Kind::Pixels, 12}},
        {u"50%", {Kind::Percent, 50}},
        {u"7 %", {Kind::Percent, 7}},
        {u"labelspace", {Kind::StyleMetric, 7}},
        {u"UnitColorizeTracker", {Kind::StyleMetric, 49}},
        {u"-5", {Kind::StyleMetric, 0}},
        {u"no metric", {Kind::StyleMetric, 0}},
    };
    for (auto& c : cases)
        EXPECT_EQ(ParseSizeValue(c.text), c.expected) << ZString(c.text).ToUtf8();
}
