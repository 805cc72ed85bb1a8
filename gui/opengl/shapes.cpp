/*
 * Breaks the drawer's basic shapes into what a batch takes: rectangles, one quad for a gradient,
 * and alpha masks for small rounded shapes. The work runs inside Draw, which is where the batch
 * for the blend mode is fetched. Outlines and large rounded fills go through RectPainter, which
 * cuts each rectangle to m_clip, and polygons become spans one pixel high. Corner and circle masks
 * up to MaxMaskRadius are painted at first use and kept in the drawer for later calls.
 */
#include "gui/draw/polygon_spans.h"
#include "gui/draw/round_shapes.h"
#include "gui/opengl/drawer_opengl.h"

namespace {

// Turns the pixels of a shape into rectangles. Outlines go this way too: what drivers make of a smoothed line differs,
// and fits no filled shape.
struct RectPainter {
    const ZRect& GetClip() const { return clip; }
    void Pixel(int64_t x, int64_t y, uint8_t coverage = 255) const { Fill(x, y, x, y, coverage); }
    void Row(int64_t left, int64_t right, int64_t y) const { Fill(left, y, right, y); }
    void Column(int64_t x, int64_t top, int64_t bottom) const { Fill(x, top, x, bottom); }

    // Both corners belong to the rectangle. Coordinates come in 64 bits, so callers can add to
    // 32-bit values without overflow; they are clamped before the clip is applied.
    void Fill(int64_t left, int64_t top, int64_t right, int64_t bottom, uint8_t coverage = 255) const
    {
        const ZRect rect = clip.Intersected(
            {ZClampCoordinate(left), ZClampCoordinate(top), ZClampCoordinate(right), ZClampCoordinate(bottom)});
        // Adding 1 to the coverage makes 255 keep the alpha exactly: 200 * 256 >> 8 is 200, while
        // a coverage of 128 gives 200 * 129 >> 8, which is 100.
        if (!rect.IsEmpty() && coverage > 0)
            batch.AddRect(rect, {color.blue, color.green, color.red, uint8_t(color.alpha * (coverage + 1) >> 8)});
    }

    ZOpenGLBatch& batch;
    ZRect clip;
    ZColor color;
};

}

void ZDrawerOpenGL::SetPixel(ZPoint point, ZColor color)
{
    FillRectangle(ZRect::OfCorners(point, point), color, ZBlendMode::AlphaBlend);
}

void ZDrawerOpenGL::Rectangle(const ZRect& rect, ZColor color, ZBlendMode mode)
{
    Draw("ZDrawerOpenGL::Rectangle", [&] {
        const RectPainter painter{GetBatch({mode}), m_clip, color};
        const auto [left, top, right, bottom] = WithOrderedCorners(rect);
        painter.Row(left, right, top);
        painter.Row(left, right, bottom);
        // The columns leave out the corner pixels, which the rows have painted and a translucent
        // color would blend twice. For a top of 10 and a bottom of 13 they run from 11 to 12.
        painter.Column(left, int64_t(top) + 1, int64_t(bottom) - 1);
        painter.Column(right, int64_t(top) + 1, int64_t(bottom) - 1);
    });
}

void ZDrawerOpenGL::FillRectangle(const ZRect& rect, ZColor color, ZBlendMode mode)
{
    Draw("ZDrawerOpenGL::FillRectangle", [&] {
        if (const ZRect area = WithOrderedCorners(rect).Intersected(m_clip); !area.IsEmpty())
            GetBatch({mode}).AddRect(area, color);
    });
}

void ZDrawerOpenGL::FillRectangleGradient(
    const ZRect& rect, ZColor first, ZColor second, Direction direction, ZBlendMode mode)
{
    Draw("ZDrawerOpenGL::FillRectangleGradient", [&] {
        if (rect.IsEmpty())
            return;
        // The last pixel is part of the rectangle, but a quad ends at its edge, hence the 1:
        // pixels 0 to 9 span 0.0 to 10.0.
        const double left = rect.left, top = rect.top, right = rect.right + 1.0, bottom = rect.bottom + 1.0;
        const bool isAcross = direction == Direction::LeftToRight;
        GetBatch({mode}).AddQuad({{left, top}, first}, {{right, top}, isAcross ? second : first},
            {{right, bottom}, second}, {{left, bottom}, isAcross ? first : second});
    });
}

void ZDrawerOpenGL::RoundRectangle(const ZRect& rect, int32_t radius, ZColor color, ZBlendMode mode)
{
    Draw("ZDrawerOpenGL::RoundRectangle",
        [&] { round_shapes::RoundRectangle(RectPainter{GetBatch({mode}), m_clip, color}, rect, radius); });
}

void ZDrawerOpenGL::Circle(ZPoint center, int32_t radius, ZColor color, ZBlendMode mode)
{
    if (radius < 1)
        return SetPixel(center, color);
    Draw("ZDrawerOpenGL::Circle",
        [&] { round_shapes::Circle(RectPainter{GetBatch({mode}), m_clip, color}, center, radius); });
}

void ZDrawerOpenGL::FillRoundRectangle(const ZRect& rect, int32_t radius, ZColor color, ZBlendMode mode)
{
    Draw("ZDrawerOpenGL::FillRoundRectangle", [&] {
        const auto [left, top, right, bottom] = WithOrderedCorners(rect);
        // Half of each side is the limit, so that opposite corners don't overlap: with left 0 and
        // right 9, a radius of 10 becomes 4. The 64 bits keep the differences from overflowing.
        const auto r = int32_t(std::min({int64_t(radius), (int64_t(right) - left) / 2, (int64_t(bottom) - top) / 2}));
        if (r < 1)
            return FillRectangle(rect, color, mode);
        if (r > MaxMaskRadius)
            return round_shapes::FillRoundRectangle(RectPainter{GetBatch({mode}), m_clip, color}, rect, r);

        ZAlphaMask& mask = m_cornerMasks[size_t(r - 1)];
        if (mask.IsEmpty()) {
            // The mask is a whole round rectangle with one spare column and row between its
            // corners. For r = 3 it has 7 columns, of which 0 to 2 and 4 to 6 belong to the
            // corners, so the calls below read from r + 1. It holds no color and serves them all.
            mask.SetSize(2 * r + 1, 2 * r + 1);
            mask.FillRoundRectangle({0, 0, 2 * r, 2 * r}, r);
        }
        const ZRect corner = ZRect::OfSize(r, r);
        AlphaMask(corner + ZPoint{left, top}, mask, {0, 0}, color, mode);
        AlphaMask(corner + ZPoint{right - r + 1, top}, mask, {r + 1, 0}, color, mode);
        AlphaMask(corner + ZPoint{left, bottom - r + 1}, mask, {0, r + 1}, color, mode);
        AlphaMask(corner + ZPoint{right - r + 1, bottom - r + 1}, mask, {r + 1, r + 1}, color, mode);
        // Three strips fill the rest: between the upper corners, across the full width, and
        // between the lower corners. They overlap neither the corners nor each other, so a
        // translucent color stays even.
        FillRectangle({left + r, top, right - r, top + r - 1}, color, mode);
        FillRectangle({left, top + r, right, bottom - r}, color, mode);
        FillRectangle({left + r, bottom - r + 1, right - r, bottom}, color, mode);
    });
}

void ZDrawerOpenGL::FillCircle(ZPoint center, int32_t radius, ZColor color, ZBlendMode mode)
{
    if (radius < 1)
        return SetPixel(center, color);
    Draw("ZDrawerOpenGL::FillCircle", [&] {
        if (radius > MaxMaskRadius)
            return round_shapes::FillCircle(RectPainter{GetBatch({mode}), m_clip, color}, center, radius);
        ZAlphaMask& mask = m_circleMasks[size_t(radius - 1)];
        if (mask.IsEmpty()) {
            // An odd side gives the circle a middle pixel: radius 5 needs 11 pixels, with the
            // center at 5.
            mask.SetSize(2 * radius + 1, 2 * radius + 1);
            mask.FillCircle({radius, radius}, radius);
        }
        AlphaMask(ZRect{-radius, -radius, radius, radius} + center, mask, {}, color, mode);
    });
}

// Row by row: OpenGL's own polygons must be convex, and leave out their right and bottom edges.
template <class Points>
void ZDrawerOpenGL::FillSpans(const Points& points, ZPoint origin, ZColor color, ZBlendMode mode)
{
    Draw("ZDrawerOpenGL::FillPolygon", [&] {
        ZOpenGLBatch& batch = GetBatch({mode});
        ForEachPolygonSpan(points, origin, m_clip,
            [&](int32_t left, int32_t right, int32_t y) { batch.AddRect({left, y, right, y}, color); });
    });
}

void ZDrawerOpenGL::FillTriangle(ZPoint a, ZPoint b, ZPoint c, ZColor color, ZBlendMode mode)
{
    FillSpans(std::array{a, b, c}, {}, color, mode);
}

void ZDrawerOpenGL::FillPolygon(const ZPointArray& points, ZColor color, ZBlendMode mode, ZPoint origin)
{
    FillSpans(points, origin, color, mode);
}

void ZDrawerOpenGL::FillPolygonF(const ZPointFArray& points, ZColor color, ZBlendMode mode, ZPoint origin)
{
    FillSpans(points, origin, color, mode);
}
