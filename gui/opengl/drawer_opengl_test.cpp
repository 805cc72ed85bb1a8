/*
 * Checks the OpenGL drawer by drawing the same scenes with it and with the software drawer, which
 * serves as the reference, and counting the pixels that differ. The fixture opens a window on a
 * virtual display; Render takes a screenshot inside a frame, RenderInSoftware paints a bitmap with
 * the same ground, and ExpectAsInSoftware compares the two in both directions. Other tests measure
 * line widths, read colours at chosen pixels, or look at the virtual display to see what reaches
 * the screen. Textures have tests of their own, in which images are changed, dropped or kept
 * beyond their context.
 */
#include "gui/opengl/drawer_opengl.h"
#include "gui/draw/text/default_fonts.h"
#include "gui/opengl/texture.h"
#include "gui/raster/drawer_to_bitmap.h"
#include "platform/window/testing/virtual_display.h"
#include <cmath>
#include <gtest/gtest.h>
#include <thread>

using platform::window::Point;
using platform::window::Window;
using Mode = ZBlendMode;
using Scene = std::function<void(ZDrawer&)>;

namespace {

constexpr ZSize Size{200, 160};
// Right and bottom are inclusive, so this ends at 199, 159.
constexpr ZRect All{0, 0, Size.width - 1, Size.height - 1};
// Wash is translucent, so a pixel that is blended twice by mistake comes out in another colour
// than one blended once.
constexpr ZColor Ground = ZColor::Rgb(40, 60, 90), Ink = ZColor::Rgb(250, 200, 30),
                 Wash = ZColor::Rgb(250, 90, 200, 150);

// No two rows or columns alike, and smooth enough to be scaled.
ZBitmap MakePicture(int32_t width, int32_t height)
{
    ZBitmap picture(width, height);
    // At the fixture's 30 by 21, red ends at 203, green at 180 and alpha at 195, so no value
    // wraps. In a wider picture red would: 37 * 7 is 259, which becomes 3.
    for (int32_t y = 0; y < height; ++y)
        for (int32_t x = 0; x < width; ++x)
            picture.GetRow(y)[x] = ZColor::Rgb(uint8_t(x * 7), uint8_t(y * 9), 200, uint8_t(255 - y * 3));
    return picture;
}

ZPointFArray MakeWave(double middle, double height, double step = 1)
{
    // The default step of 1 gives 180 points, one for each column of pixels from 10 to 189; a step
    // of 4 gives 45.
    ZPointFArray points;
    for (double x = 10; x < 190; x += step)
        points.push_back({x, middle + height * std::sin(x / 20)});
    return points;
}

struct GraphColors : ZGraphColors {
    bool IsUniform() const override { return first == second; }
    ZColor GetFirstColor(double) const override { return first; }
    ZColor GetSecondColor(double) const override { return second; }
    void ScaleAlpha(double) override { }
    // Uniform unless a test sets the two apart.
    ZColor first = Wash, second = Wash;
};

int GetDistance(ZColor a, ZColor b)
{
    // Alpha isn't compared. Ground and Ink are 210 apart: 210 in red, 140 in green, 60 in blue.
    return std::max({std::abs(a.red - b.red), std::abs(a.green - b.green), std::abs(a.blue - b.blue)});
}

// The pixels of one picture that the other doesn't have within the reach, at about the same colour.
int CountDifferent(const ZBitmap& a, const ZBitmap& b, int levels, int32_t reach = 0)
{
    int count = 0;
    for (int32_t y = 0; y < Size.height; ++y)
        for (int32_t x = 0; x < Size.width; ++x) {
            // With a reach of 0 this is the pixel itself, with 1 a square of 3 by 3, cut off at
            // the borders so that GetPixel stays inside.
            const ZRect near = All.Intersected({x - reach, y - reach, x + reach, y + reach});
            bool isFound = false;
            for (int32_t j = near.top; j <= near.bottom; ++j)
                for (int32_t i = near.left; i <= near.right; ++i)
                    isFound |= GetDistance(a.GetPixel(x, y), b.GetPixel(i, j)) <= levels;
            count += !isFound;
        }
    return count;
}

class OpenGL : public testing::Test {
protected:
    static std::unique_ptr<Window> OpenWindow()
    {
        auto window = Window::open({.area = {0, 0, Size.width, Size.height}, .wantsOpenGl = true});
        window->show();
        return window;
    }

    ZBitmap Render(const Scene& scene)
    {
        ZBitmap picture;
        drawer->BeginPaint(Size);
        // Copy replaces whatever the frame began with, which may be the picture of the frame
        // before.
        drawer->FillRectangle(All, Ground, Mode::Copy);
        scene(*drawer);
        drawer->GetScreenShot(picture);
        drawer->EndPaint();
        return picture;
    }

    static ZBitmap RenderInSoftware(const Scene& scene)
    {
        ZBitmap picture(Size.width, Size.height);
        picture.Fill(Ground);
        ZDrawerToZBitmap software(&picture);
        scene(software);
        // A screenshot is opaque, whereas blending may leave other alpha values in the bitmap.
        picture.SetAlpha(255);
        return picture;
    }

    void ExpectAsInSoftware(const char* name, const Scene& scene, int levels = 5, int32_t reach = 0)
    {
        // The scene runs twice, so whatever it does besides drawing happens twice as well.
        const ZBitmap ours = Render(scene), theirs = RenderInSoftware(scene);
        // Where edges may differ, a sharp tip may reach a little further still.
        const int strays = 2 * reach;
        // With a reach, one direction isn't enough: if a thin line is missing from ours, its
        // ground is still found beside the line in theirs, and only the second count notices.
        EXPECT_LE(CountDifferent(ours, theirs, levels, reach), strays) << name;
        EXPECT_LE(CountDifferent(theirs, ours, levels, reach), strays) << name;
    }

    // The order of these members matters: the display has to exist before a window opens, and
    // destruction runs from the last to the first, so the drawer goes before its window and the
    // window before the display.
    platform::window::testing::VirtualDisplay display;
    std::unique_ptr<Window> window = OpenWindow();
    std::optional<ZDrawerOpenGL> drawer{*window};
    ZBitmap picture = MakePicture(30, 21);
};

}

TEST_F(OpenGL, CoversTheSamePixelsAsSoftware)
{
    ZFont font;
    LoadDefaultFont(font, ZStdFont(0), 1.5);
    const std::pair<const char*, Scene> scenes[] = {
        {"rectangles",
            [](ZDrawer& d) {
                // Left and top lie beyond right and bottom here; both drawers must make the same
                // of it.
                d.FillRectangle({50, 40, 10, 10}, Wash, Mode::AlphaBlend);
                d.Rectangle({30, 30, 90, 70}, Wash, Mode::AlphaBlend);
                // This width, 2 to the power of 32, doesn't fit into an int32_t, so the rectangle
                // has to be clipped before its edges are subtracted in that type.
                d.FillRectangle({INT32_MIN, 100, INT32_MAX, 102}, Ink, Mode::AlphaBlend);
                d.SetPixel({150, 20}, Ink);
                // Both gradients stick out of the window. If only one drawer spread the colours
                // over the visible part, column 0 would get the first colour there and one a sixth
                // of the way along in the other.
                d.FillRectangleGradient(
                    {-50, 110, 250, 120}, Ink, Wash, ZDrawer::Direction::LeftToRight, Mode::AlphaBlend);
                d.FillRectangleGradient(
                    {180, -10, 190, 300}, Ink, Wash, ZDrawer::Direction::TopToBottom, Mode::AlphaBlend);
            }},
        {"modes",
            [](ZDrawer& d) {
                // The squares overlap, so the later modes also work on what the earlier ones left:
                // Add on the Modulate square from 30 to 50, Copy on the Add square from 80 to 90.
                d.FillRectangle({10, 10, 50, 50}, Ink, Mode::Modulate);
                d.FillRectangle({30, 30, 90, 90}, Wash, Mode::Add);
                d.FillRectangle({80, 80, 120, 120}, Ink, Mode::Copy);
            }},
        {"polygons",
            [](ZDrawer& d) {
                d.FillTriangle({10, 10}, {60, 20}, {20, 50}, Wash, Mode::AlphaBlend);
                // The corner at 40, 20 makes this polygon concave, so a simple fan of triangles
                // could cover the notch.
                d.FillPolygon({{0, 0}, {80, 0}, {40, 20}, {80, 60}, {0, 60}}, Wash, Mode::AlphaBlend, {100, 10});
                d.FillPolygonF({{10.5, 100}, {300, 110}, {50, 150.5}}, Ink, Mode::AlphaBlend);
            }},
        {"straight lines",
            [](ZDrawer& d) {
                d.Line({10, 10}, {100, 10}, {Wash});
                d.Line({10, 60}, {10, 20}, {Wash});
                d.PolyLine({{0, 0}, {40, 0}}, {Ink}, {50, 50});
                for (ZPoint point : {ZPoint{20, 100}, {80, 100}, {80, 140}})
                    d.LineTo(point, {Ink});
                // Without this the strip would stay open, and a later LineTo would draw a segment
                // from 80, 140.
                d.EndLine();
            }},
        {"copies",
            [&](ZDrawer& d) {
                d.BitBlt({10, 10, 100, 100}, picture, {3, 2}, 200, Mode::AlphaBlend);
                d.BitBlt({60, 10, 100, 100}, picture, {-5, -5}, 255, Mode::AlphaBlend);
                d.BitBlt(All, ZBitmap(), {}, 255, Mode::AlphaBlend);
                // Floats near this left edge are 64 apart, so an edge rounded to one would shift
                // the pattern within its tile of 30 columns.
                d.PatBlt({-1000000001, 50, 120, 100}, picture, {0, 0, 29, 20}, 255, Mode::AlphaBlend);
                d.PatBlt({10, 110, 120, 150}, picture, {5, 5, 17, 11}, 255, Mode::AlphaBlend);
                // At an angle of 0 and the picture's own size of 30 by 21, the result has to match
                // like a plain copy.
                d.RotatedBlt({150, 10, 179, 30}, picture, {0, 0, 29, 20}, 0, 255, Mode::AlphaBlend);
            }},
        {"clipped text",
            [&](ZDrawer& d) {
                d.AlignedTextOut(font, All, u"Grüße, quick fox", 0, Ink, Mode::AlphaBlend);
                // Smaller than the text's rectangle on all four sides, so that glyphs can be cut
                // at each of them.
                const ZClipScope clip(d, {20, 58, 90, 68});
                d.AlignedTextOut(font, {5, 50, 190, 90}, "Cut on all sides", 0, Wash, Mode::AlphaBlend);
            }},
    };
    for (const auto& [name, scene] : scenes)
        ExpectAsInSoftware(name, scene);
    // 64 is MaxMaskRadius, the largest radius with a mask of its own, and 65 the first beyond it.
    // At 1000 the circles are larger than the whole window.
    for (int32_t radius : {1, 4, 64, 65, 1000}) {
        SCOPED_TRACE(radius);
        ExpectAsInSoftware("round rectangles", [&](ZDrawer& d) {
            d.FillRoundRectangle({190, 5, 5, 150}, radius, Wash, Mode::AlphaBlend);
            d.RoundRectangle({20, 12, 171, 145}, radius, Ink, Mode::AlphaBlend);
        });
        ExpectAsInSoftware("circles", [&](ZDrawer& d) {
            d.FillCircle({70, 80}, radius, Wash, Mode::AlphaBlend);
            d.Circle({150, 80}, radius, Ink, Mode::AlphaBlend);
        });
    }
}

TEST_F(OpenGL, DiffersFromSoftwareOnlyAtEdges)
{
    const ZRect whole{0, 0, 29, 20};
    const std::pair<const char*, Scene> scenes[] = {
        {"stretched",
            [&](ZDrawer& d) {
                d.StretchBlt({-10, 10, 90, 70}, picture, whole, 255, Mode::AlphaBlend);
                d.StretchBltH({100, 10, 190, 70}, picture, {2, 3, 20, 15}, 255, Mode::AlphaBlend);
                d.StretchBltV({10, 80, 120, 150}, picture, {2, 3, 20, 15}, 255, Mode::AlphaBlend);
            }},
        {"turned",
            [&](ZDrawer& d) {
                // About a quarter turn, in radians.
                d.RotatedBlt({10, 10, 69, 69}, picture, {0, 0, 20, 20}, 1.5708f, 255, Mode::AlphaBlend);
                // The three arcs have their angles in rising order, in falling order and equal.
                d.StretchBltArc({80, 10, 139, 69}, picture, whole, 0.5, 4, 255, Mode::AlphaBlend);
                d.StretchBltArc({10, 80, 69, 139}, picture, whole, 7, 0, 255, Mode::AlphaBlend);
                d.StretchBltArc({80, 80, 139, 139}, picture, whole, 2, 2, 255, Mode::AlphaBlend);
            }},
        {"graphs",
            [&](ZDrawer& d) {
                // The wave swings 30 to either side of its baseline at 40, so the band between
                // them has to cross over several times.
                d.PaintHorizontalGraph(MakeWave(40, 30, 4), 40, GraphColors(), Mode::AlphaBlend, {3, 2});
                // These curves never meet: one stays between 120 and 140, the other between 85 and
                // 115.
                d.PaintHorizontalIntervalGraph(MakeWave(130, 10), MakeWave(100, 15), Wash, Mode::AlphaBlend);
                d.PaintHorizontalGraph({{10, 150}, {100, 155}}, 158, GraphColors(), Mode::AlphaBlend);
            }},
    };
    // Besides the reach of one pixel, this allows two strays in each direction.
    for (const auto& [name, scene] : scenes)
        ExpectAsInSoftware(name, scene, 20, 1);
}

TEST_F(OpenGL, LinesHaveThePensWidth)
{
    const ZColor white = ZColor::Rgb(255, 255, 255);
    // Through the middle of a line that rises by 1 in 10.
    const auto measure = [&](const Scene& scene) {
        const ZBitmap drawn = Render(scene);
        double sum = 0, moment = 0;
        for (int32_t y = 0; y < Size.height; ++y) {
            // From 0 for the ground's red of 40 to 1 for white's 255.
            const double coverage = (drawn.GetPixel(100, y).red - Ground.red) / double(255 - Ground.red);
            // Added up over a column, coverage gives the vertical thickness. On a slope of 1 in 10
            // that is only half a percent more than the pen's width, 5.025 for a pen of 5.
            sum += coverage;
            moment += coverage * y;
        }
        // The mean row, weighted by coverage. The lines all pass through 80 at column 100.
        EXPECT_NEAR(moment / sum, 80, 0.25);
        return sum;
    };
    ZPointFArray columns;
    for (int x = 50; x <= 150; ++x)
        columns.push_back({double(x), 70 + x / 10.0});
    for (int32_t width : {1, 2, 5}) {
        SCOPED_TRACE(width);
        const ZPen pen{white, width};
        EXPECT_NEAR(measure([&](ZDrawer& d) { d.Line({50, 75}, {150, 85}, pen); }), width, 0.3);
        // Moved by 10, 5 this is the same line from 50, 75 to 150, 85.
        EXPECT_NEAR(measure([&](ZDrawer& d) { d.PolyLineF({{40, 70}, {140, 80}}, pen, {10, 5}); }), width, 0.3);
        // Each of the width - 1 passes that stretch a column to its neighbour adds the 0.1 by
        // which they differ, so a pen of 5 measures 5.4.
        EXPECT_NEAR(
            measure([&](ZDrawer& d) { d.PaintHorizontalPolyLine(columns, pen); }), width + (width - 1) * 0.1, 0.3);
    }
}

TEST_F(OpenGL, AGraphFadesToItsSecondColor)
{
    GraphColors colors;
    colors.first = Ink;
    colors.second = ZColor::Rgb(0, 0, 255);
    const ZBitmap drawn
        = Render([&](ZDrawer& d) { d.PaintHorizontalGraph({{0, 10}, {199, 10}}, 150, colors, Mode::Copy); });
    // The band runs from 10.5 to 150.5. The middle of row 11 is 1 pixel of 140 into the fade,
    // where red has changed by 250 / 140, about 2 levels; row 149 is as close to the other end.
    EXPECT_LE(GetDistance(drawn.GetPixel(100, 11), colors.first), 4);
    EXPECT_LE(GetDistance(drawn.GetPixel(100, 149), colors.second), 4);
}

TEST_F(OpenGL, AGradientOverAReversedRectangleDrawsNothing)
{
    const ZBitmap drawn = Render([](ZDrawer& d) {
        // Right is only one less than left. The comparison allows 0 levels, so a single changed
        // pixel would fail.
        d.FillRectangleGradient({50, 10, 49, 90}, Ink, Wash, ZDrawer::Direction::TopToBottom, Mode::Copy);
    });
    EXPECT_EQ(CountDifferent(drawn, RenderInSoftware([](ZDrawer&) { }), 0), 0);
}

TEST_F(OpenGL, TexturesFollowTheirImages)
{
    ExpectAsInSoftware("changed within a frame", [&](ZDrawer& d) {
        ZBitmap changing = picture;
        d.BitBlt({0, 0, 50, 50}, changing, {}, 255, Mode::AlphaBlend);
        // Taken before the change, so it has to show the old pixels, while the changed bitmap must
        // not be drawn with the texture of the first blit.
        const ZBitmap copy = changing;
        changing.FillRect({0, 0, 9, 9}, Ink);
        d.BitBlt({50, 0, 100, 50}, changing, {}, 255, Mode::AlphaBlend);
        d.BitBlt({100, 0, 150, 50}, copy, {}, 255, Mode::AlphaBlend);
    });

    ZBitmap palettised;
    palettised.SetSizePalettised(30, 21);
    palettised.Fill(Ink);
    palettised.GetPalette()[0] = Wash;
    // 100 indices are more than a row of 30, so the run goes on past the end of row 10.
    std::fill_n(palettised.GetIndexRow(10), 100, uint8_t(1));
    ExpectAsInSoftware(
        "with a palette", [&](ZDrawer& d) { d.BitBlt({0, 0, 50, 50}, palettised, {}, 255, Mode::AlphaBlend); });

    const auto other = OpenWindow();
    ZDrawerOpenGL otherDrawer(*other);
    ExpectAsInSoftware("gone before another window's frame interrupts this one", [&](ZDrawer& d) {
        // The temporary bitmap is gone after this statement, yet what was drawn from it has to be
        // in the picture after the other window's frame.
        d.BitBlt({0, 0, 50, 50}, ZBitmap(picture), {}, 255, Mode::AlphaBlend);
        otherDrawer.BeginPaint({20, 20});
        otherDrawer.EndPaint();
    });

    const auto gl = platform::window::Gl::get();
    ZBitmap wide(gl->maxTextureSize + 100, 21);
    wide.CopyRect({gl->maxTextureSize, 0, INT32_MAX, 20}, picture, {});
    // The picture begins at column maxTextureSize and appears from column 10 of the window, so the
    // place where one texture would end is in view.
    ExpectAsInSoftware("too large for one texture",
        [&](ZDrawer& d) { d.BitBlt(All, wide, {gl->maxTextureSize - 10, 0}, 255, Mode::AlphaBlend); });

    ZRect part{0, 0, 29, 20};
    const GLuint name = ZOpenGLTexture::Get(picture, part, false)->GetName();
    EXPECT_EQ(ZOpenGLTexture::Get(picture, part, true)->GetName(), name);
    // A context is current for one thread only, and this thread has none, so the texture can't be
    // deleted here. Its name stays valid until the next BeginPaint.
    std::thread([this] { picture.GetAttachment() = nullptr; }).join();
    EXPECT_TRUE(gl->IsTexture(name));
    drawer->BeginPaint(Size);
    EXPECT_FALSE(gl->IsTexture(name));
}

TEST_F(OpenGL, ImagesOutliveTheContext)
{
    const Scene scene = [&](ZDrawer& d) { d.BitBlt(All, picture, {}, 255, Mode::AlphaBlend); };
    // Gives the picture a texture in the old context, which must not be used in the new one.
    Render(scene);
    // The window must outlive its drawer, so the drawer goes first, and the display is closed
    // last.
    drawer.reset();
    window = nullptr;
    platform::window::closeDisplay();
    window = OpenWindow();
    drawer.emplace(*window);
    ExpectAsInSoftware("in a new context", scene);
}

TEST_F(OpenGL, DrawsWithPowersOfTwoOnly)
{
    // The setting is static and has to be put back at the end, or later tests in the same process
    // would run with it.
    ZOpenGLTexture::anySizeAllowed = false;
    ExpectAsInSoftware("padded", [&](ZDrawer& d) { d.BitBlt(All, picture, {}, 255, Mode::AlphaBlend); });
    const Scene tiles = [&](ZDrawer& d) { d.PatBlt(All, picture, {0, 0, 29, 20}, 255, Mode::AlphaBlend); };
    // Resampled: only the seams may differ.
    EXPECT_LT(CountDifferent(Render(tiles), RenderInSoftware(tiles), 12), Size.width * Size.height / 5);
    // Sides go up to the next power of two, but not below the second argument: 100 becomes 128,
    // and 30 becomes 64 rather than 32.
    EXPECT_EQ(ZOpenGLTexture::GetSizeFor({100, 30}, 64), (ZSize{128, 64}));
    EXPECT_EQ(ZOpenGLTexture::GetSizeFor({2, 2}, 64), (ZSize{64, 64}));
    ZOpenGLTexture::anySizeAllowed = true;
}

TEST_F(OpenGL, AScaledFrameFillsItsPartOfTheWindow)
{
    for (bool useOffscreenBuffer : {true, false}) {
        SCOPED_TRACE(useOffscreenBuffer);
        drawer.emplace(*window, useOffscreenBuffer);
        ZBitmap shot;
        for (const double scale : {2.0, 0.5, 1.0}) {
            // The size on the screen stays 200 by 160: a scale of 2 needs a frame of 100 by 80, a
            // scale of 0.5 one of 400 by 320.
            const ZSize size{int32_t(Size.width / scale), int32_t(Size.height / scale)};
            drawer->BeginPaint(size, {scale, scale});
            EXPECT_EQ((ZSize{drawer->GetWidth(), drawer->GetHeight()}), Size);
            drawer->FillRectangle({0, 0, INT32_MAX, INT32_MAX}, Ground, Mode::Copy);
            // With the clip on the left half and the fill from the middle row down, only the lower
            // left quarter turns to Ink.
            const ZClipScope clip(*drawer, {0, 0, size.width / 2 - 1, size.height - 1});
            drawer->FillRectangle({0, size.height / 2, INT32_MAX, INT32_MAX}, Ink, Mode::Copy);
            drawer->GetScreenShot(shot);
            drawer->EndPaint();
            // On both sides of the edges, past the pixels that the scaling mixes, and in the far corners.
            const std::pair<Point, ZColor> places[]
                = {{{97, 82}, Ink}, {{97, 77}, Ground}, {{102, 82}, Ground}, {{2, 157}, Ink}, {{197, 157}, Ground}};
            for (const auto& [place, color] : places) {
                // Packed as alpha, red, green, blue from the top byte down; Ink becomes
                // 0xFFFAC81E.
                const uint32_t expected = 0xFF000000 | color.red << 16 | color.green << 8 | color.blue;
                EXPECT_TRUE(display.waitFor([&] {
                    return display.screenshot({place.x, place.y, 1, 1}).at({}) == expected;
                })) << scale
                    << " at " << place.x << ',' << place.y;
                EXPECT_LE(GetDistance(shot.GetPixel(place.x, place.y), color), 3);
            }
        }
    }
}

TEST_F(OpenGL, FramesReachTheScreenAndKeepTheirPicture)
{
    for (bool useOffscreenBuffer : {true, false}) {
        SCOPED_TRACE(useOffscreenBuffer);
        drawer.emplace(*window, useOffscreenBuffer);
        EXPECT_FALSE(drawer->BeginPaint(Size));
        drawer->FillRectangle({0, 0, 9, 9}, ZColor::Rgb(255, 0, 0), Mode::Copy);
        // The opaque shade hides the red square on the screen only; with the buffer, the next
        // frame still finds it.
        drawer->EndPaint(ZColor::Rgb(255, 255, 255));
        EXPECT_TRUE(display.waitFor([&] { return display.screenshot({0, 0, 1, 1}).at({}) == 0xFFFFFFFF; }));

        // Only the off-screen buffer can bring back the frame before.
        EXPECT_EQ(drawer->BeginPaint(Size), useOffscreenBuffer);
        // Another window's frame in the midst of this one.
        const auto other = OpenWindow();
        other->hide();
        ZDrawerOpenGL otherDrawer(*other);
        otherDrawer.BeginPaint({20, 20});
        otherDrawer.EndPaint();

        drawer->FillRectangle({10, 0, 19, 9}, ZColor::Rgb(0, 255, 0), Mode::Copy);
        drawer->EndPaint();
        // Row by row from 9, 9: the first frame's square, the new green one, and two pixels below
        // both that nothing has painted.
        const std::vector<uint32_t> expected{
            useOffscreenBuffer ? 0xFFFF0000 : 0xFF000000, 0xFF00FF00, 0xFF000000, 0xFF000000};
        EXPECT_TRUE(display.waitFor([&] { return display.screenshot({9, 9, 2, 2}).pixels == expected; }));
        // A frame of another size doesn't begin with the old picture, even if it is just one row
        // shorter.
        EXPECT_FALSE(drawer->BeginPaint({Size.width, Size.height - 1}));
        drawer->EndPaint();
    }
}
