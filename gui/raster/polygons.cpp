/*
 * Fills triangles, polygons and the areas of graphs by turning them into horizontal spans, which
 * FillSpans paints. The area graphs build an outline and pass it on until it reaches FillPolygonF,
 * so Draw is entered again inside their own callbacks. SetPixel goes round all this and, unless
 * the bitmap is palettised, writes the colour directly.
 */
#include "gui/draw/polygon_spans.h"
#include "gui/raster/drawer_to_bitmap.h"

template <class Points>
static void FillSpans(ZBitmap& target, const ZBlendRows& rows, const Points& points, ZPoint origin, ZColor color)
{
    // Both ends belong to the span: 2 to 5 are 5 - 2 + 1 = 4 pixels. Nothing is cut here, as
    // ForEachPolygonSpan gets the clip.
    const auto fill = [&](int32_t left, int32_t right, int32_t y) {
        rows.fill(target.GetRow(y) + left, right - left + 1, color, 255);
    };
    ForEachPolygonSpan(points, origin, target.GetClipRect(), std::cref(fill));
}

void ZDrawerToZBitmap::FillTriangle(ZPoint a, ZPoint b, ZPoint c, ZColor color, ZBlendMode mode)
{
    Draw("ZDrawerToZBitmap::FillTriangle", mode, [&](ZBitmap& target, const ZBlendRows& rows) {
        const ZPoint corners[] = {a, b, c};
        FillSpans(target, rows, corners, {}, color);
    });
}

void ZDrawerToZBitmap::FillPolygon(const ZPointArray& points, ZColor color, ZBlendMode mode, ZPoint origin)
{
    Draw("ZDrawerToZBitmap::FillPolygon", mode,
        [&](ZBitmap& target, const ZBlendRows& rows) { FillSpans(target, rows, points, origin, color); });
}

void ZDrawerToZBitmap::FillPolygonF(const ZPointFArray& points, ZColor color, ZBlendMode mode, ZPoint origin)
{
    Draw("ZDrawerToZBitmap::FillPolygon", mode,
        [&](ZBitmap& target, const ZBlendRows& rows) { FillSpans(target, rows, points, origin, color); });
}

void ZDrawerToZBitmap::PaintHorizontalPolyLine(const ZPointFArray& points, const ZPen& pen, ZPoint origin)
{
    PolyLineF(points, pen, origin);
}

void ZDrawerToZBitmap::PaintHorizontalGraph(
    const ZPointFArray& points, int32_t baseline, const ZGraphColors& colors, ZBlendMode mode, ZPoint origin)
{
    Draw("ZDrawerToZBitmap::PaintHorizontalGraph", mode, [&](ZBitmap&, const ZBlendRows&) {
        // Guards front and back, which an empty array doesn't have.
        if (points.size() >= 2)
            PaintHorizontalIntervalGraph(points,
                {{points.front().x, double(baseline)}, {points.back().x, double(baseline)}}, colors.GetSecondColor(0),
                mode, origin);
    });
}

void ZDrawerToZBitmap::PaintHorizontalIntervalGraph(
    const ZPointFArray& lower, const ZPointFArray& upper, ZColor color, ZBlendMode mode, ZPoint origin)
{
    Draw("ZDrawerToZBitmap::PaintHorizontalIntervalGraph", mode, [&](ZBitmap&, const ZBlendRows&) {
        if (lower.size() < 2)
            return;
        // Goes along lower and then back along upper, so the two edges join end to end: {0, 0},
        // {10, 0} with {0, 10}, {10, 10} gives the corners of a square in turn.
        ZPointFArray outline = lower;
        outline.insert(outline.end(), upper.rbegin(), upper.rend());
        FillPolygonF(outline, color, mode, origin);
    });
}

void ZDrawerToZBitmap::SetPixel(ZPoint point, ZColor color)
{
    if (!m_target || !m_target->GetClipRect().Contains(point))
        return;
    if (m_target->IsPalettised())
        return FillRectangle({point.x, point.y, point.x, point.y}, color, ZBlendMode::Copy);
    // Replaces the pixel together with its alpha, without blending. Since Draw isn't involved, the
    // target and the clip are checked above.
    m_target->GetRow(point.y)[point.x] = color;
    m_target->Touch();
}
