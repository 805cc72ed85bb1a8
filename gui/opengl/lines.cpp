/*
 * Turns lines, polylines and graphs into rectangles, smoothed lines and bands of triangles and
 * quads for the batch. Lines between whole pixels go through AddPixelSegment, which fills thin
 * straight ones as rectangles and leaves the others to AddSegment. Wide polylines become a solid
 * band along the normals of their points with a fading edge on either side, while graphs are plain
 * bands between two curves. LineTo and LineToF keep their last point in m_strip until EndLine. The
 * geometry is added inside Draw, so that nothing reaches the batch outside a frame.
 */
#include "dsp/kernels/kernels.h"
#include "gui/opengl/drawer_opengl.h"
#include <cmath>

namespace {

using Vertex = ZOpenGLBatch::Vertex;

// Where the batch has the middle of a pixel.
ZPointF Centered(ZPointF point, ZPoint origin = {})
{
    return {point.x + origin.x + 0.5, point.y + origin.y + 0.5};
}

ZPointF ToPointF(ZPoint point)
{
    return {double(point.x), double(point.y)};
}

ZPointF Moved(ZPointF point, ZPointF direction, double distance)
{
    return {point.x + direction.x * distance, point.y + direction.y * distance};
}

ZColor Transparent(ZColor color)
{
    // Red, green and blue stay, so a fade to this colour changes only the opacity and doesn't
    // darken on the way.
    color.alpha = 0;
    return color;
}

// Fills the band between two curves; edges(i) gives the vertices of both at a point.
template <class Edges> void AddBand(ZOpenGLBatch& batch, size_t count, Edges edges)
{
    // Fewer than two points give nothing. An inner point is asked for twice, as the end of one
    // piece and the start of the next, so edges(i) has to answer the same both times.
    for (size_t i = 1; i < count; ++i) {
        const std::array<Vertex, 2> from = edges(i - 1), to = edges(i);
        // Where the curves cross, a quad would fold over and cover what lies beside them.
        const float fromGap = from[1].y - from[0].y, toGap = to[1].y - to[0].y;
        // The gaps are measured in y, which tells of a crossing only where the curves have their
        // points at the same x. A gap of 0 doesn't count; the quad then shrinks to a triangle.
        if (from[0].x == from[1].x && to[0].x == to[1].x && fromGap * toGap < 0) {
            // Gaps of 6 and -2 close at 6 / 8, three quarters of the way.
            const float fraction = fromGap / (fromGap - toGap);
            Vertex crossing = from[1];
            crossing.x = std::lerp(from[1].x, to[1].x, fraction);
            crossing.y = std::lerp(from[1].y, to[1].y, fraction);
            batch.AddTriangle(from[0], from[1], crossing);
            batch.AddTriangle(to[0], to[1], crossing);
        } else {
            batch.AddQuad(from[0], to[0], to[1], from[1]);
        }
    }
}

// A solid band between two curves, which fades out over one pixel on each side. edges(i) gives the side against the
// normal first.
template <class Edges>
void AddFeatheredBand(ZOpenGLBatch& batch, const ZPointFArray& normals, ZColor color, Edges edges)
{
    AddBand(batch, normals.size(), [&](size_t i) {
        const std::array<ZPointF, 2> sides = edges(i);
        return std::array{Vertex(sides[0], color), Vertex(sides[1], color)};
    });
    // Side 0 fades against the normal and side 1 along it. Both start from the solid band's own
    // edge, so no gap opens between them.
    for (size_t side : {0, 1})
        AddBand(batch, normals.size(), [&](size_t i) {
            const ZPointF point = edges(i)[side];
            return std::array{
                Vertex(point, color), Vertex(Moved(point, normals[i], side ? 1 : -1), Transparent(color))};
        });
}

// Unit normals of at least two points. An inner point gets the bisector of its segments' normals, or the first of them
// where the line turns back.
ZPointFArray ComputeLineNormals(const ZPointFArray& points)
{
    const auto count = int32_t(points.size());
    ZPointFArray normals(points.size());
    for (size_t i = 1; i < points.size(); ++i)
        normals[i] = {points[i].x - points[i - 1].x, points[i].y - points[i - 1].y};
    // The first point has no segment before it and takes that of the second, hence the need for
    // two points.
    normals[0] = normals[1];
    // The kernels see the points as a row of doubles, x and y in turn, and write over their input.
    auto* values = reinterpret_cast<double*>(normals.data());
    // Unit length comes first, so that a long segment doesn't outweigh a short one in the
    // bisector.
    NormalizePlaneVectors(values, values, count);
    PerpendicularPlaneVectors(values, values, count);
    // The loop moves forward, so normals[i + 1] still belongs to its own segment alone. Opposite
    // normals add up to about 0 and fail the test.
    for (size_t i = 1; i + 1 < normals.size(); ++i)
        if (const ZPointF sum = Moved(normals[i], normals[i + 1], 1); std::abs(sum.x) + std::abs(sum.y) > 0.5)
            normals[i] = sum;
    // From the second point to the last but one; with two points none are left.
    NormalizePlaneVectors(values + 2, values + 2, count - 2);
    return normals;
}

}

void ZDrawerOpenGL::AddSegment(ZPointF from, ZColor fromColor, ZPointF to, const ZPen& pen)
{
    GetBatch({.mode = pen.mode, .lineWidth = std::max(pen.width, 1)})
        .AddLine({Centered(from), fromColor}, {Centered(to), pen.color});
}

// Smoothing would leave the end pixels of a thin straight line half covered.
void ZDrawerOpenGL::AddPixelSegment(ZPoint from, ZColor fromColor, ZPoint to, const ZPen& pen, bool withStart)
{
    // A rectangle has one colour and whole pixels, so a wide pen, a fade or a slope takes the
    // smoothed line instead.
    if (pen.width > 1 || fromColor != pen.color || (from.x != to.x && from.y != to.y))
        return AddSegment(ToPointF(from), fromColor, ToPointF(to), pen);
    const ZPoint step{(to.x > from.x) - (to.x < from.x), (to.y > from.y) - (to.y < from.y)};
    // Leaving out the start keeps a translucent corner from being blended twice. From 20, 100 over
    // 80, 100 to 80, 140, the second rectangle covers rows 101 to 140 only. A repeated point adds
    // nothing.
    if (withStart || from != to)
        FillRectangle(ZRect::OfCorners(withStart ? from : from + step, to), pen.color, pen.mode);
}

void ZDrawerOpenGL::ContinueStrip(ZPointF point, std::optional<ZPoint> pixel, const ZPen& pen)
{
    if (!m_strip) {
        m_strip = {pen, point, pixel};
        return;
    }
    const ZPen next{pen.color, m_strip->pen.width, m_strip->pen.mode};
    Draw("ZDrawerOpenGL::LineTo", [&] {
        if (m_strip->pixel && pixel)
            AddPixelSegment(*m_strip->pixel, m_strip->pen.color, *pixel, next, !m_strip->hasSegment);
        else
            AddSegment(m_strip->point, m_strip->pen.color, point, next);
    });
    // Done outside Draw, so the strip moves on even while the clip is empty and nothing is drawn.
    m_strip = {next, point, pixel, true};
}

void ZDrawerOpenGL::LineTo(ZPoint point, const ZPen& pen)
{
    ContinueStrip(ToPointF(point), point, pen);
}

void ZDrawerOpenGL::LineToF(ZPointF point, const ZPen& pen)
{
    ContinueStrip(point, {}, pen);
}

void ZDrawerOpenGL::Line(ZPoint from, ZPoint to, const ZPen& pen)
{
    Draw("ZDrawerOpenGL::Line", [&] { AddPixelSegment(from, pen.color, to, pen, true); });
}

void ZDrawerOpenGL::LineF(ZPointF from, ZPointF to, const ZPen& pen)
{
    Draw("ZDrawerOpenGL::LineToF", [&] { AddSegment(from, pen.color, to, pen); });
}

void ZDrawerOpenGL::PolyLine(const ZPointArray& points, const ZPen& pen, ZPoint origin)
{
    Draw("ZDrawerOpenGL::PolyLine", [&] {
        for (size_t i = 1; i < points.size(); ++i)
            AddPixelSegment(points[i - 1] + origin, pen.color, points[i] + origin, pen, i == 1);
    });
}

void ZDrawerOpenGL::PolyLineF(const ZPointFArray& points, const ZPen& pen, ZPoint origin)
{
    Draw("ZDrawerOpenGL::PolyLineF", [&] {
        if (pen.width <= 1 || points.size() < 2) {
            for (size_t i = 1; i < points.size(); ++i)
                AddSegment(points[i - 1] + origin, pen.color, points[i] + origin, pen);
            return;
        }
        // Each fading edge is one pixel wide and counts for half. A pen of 5 gets a core of 4,
        // from -2 to 2, and two halves.
        const double halfCore = pen.width / 2.0 - 0.5;
        const ZPointFArray normals = ComputeLineNormals(points);
        AddFeatheredBand(GetBatch({pen.mode}), normals, pen.color, [&](size_t i) {
            const ZPointF point = Centered(points[i], origin);
            return std::array{Moved(point, normals[i], -halfCore), Moved(point, normals[i], halfCore)};
        });
    });
}

void ZDrawerOpenGL::PaintHorizontalPolyLine(const ZPointFArray& points, const ZPen& pen, ZPoint origin)
{
    if (pen.width <= 1 || points.size() < 2)
        return PolyLineF(points, pen, origin);
    Draw("ZDrawerOpenGL::PaintHorizontalPolyLine", [&] {
        struct Column {
            double top, bottom;
            void Reach(Column other) { *this = {std::min(top, other.top), std::max(bottom, other.bottom)}; }
        };
        const double halfCore = pen.width / 2.0 - 0.5;
        std::vector<Column> columns;
        for (const ZPointF& point : points)
            columns.push_back({point.y - halfCore, point.y + halfCore});
        // With a point in each column of pixels, steep parts keep their thickness when each column reaches as far as
        // its neighbours, to the left and to the right in turn.
        const int32_t passes = points[1].x == points[0].x + 1 ? pen.width - 1 : 0;
        // Each pass goes against its reach and so reads a neighbour before changing it; a pass
        // carries values just one column far. With a pen of 3 and a jump from 0 to 10, two columns
        // span the jump.
        for (int32_t pass = 0; pass < passes; ++pass)
            for (size_t i = 1, last = columns.size() - 1; i <= last; ++i) {
                if (pass % 2 == 0)
                    columns[last - i + 1].Reach(columns[last - i]);
                else
                    columns[i - 1].Reach(columns[i]);
            }
        // The top comes first as the side against the normal, so the points have to run in the
        // direction whose normals point down.
        AddFeatheredBand(GetBatch({pen.mode}), ComputeLineNormals(points), pen.color, [&](size_t i) {
            return std::array{
                Centered({points[i].x, columns[i].top}, origin), Centered({points[i].x, columns[i].bottom}, origin)};
        });
    });
}

void ZDrawerOpenGL::PaintHorizontalGraph(
    const ZPointFArray& points, int32_t baseline, const ZGraphColors& colors, ZBlendMode mode, ZPoint origin)
{
    Draw("ZDrawerOpenGL::PaintHorizontalGraph", [&] {
        const bool isUniform = colors.IsUniform();
        const ZColor baseColor = colors.GetSecondColor(0);
        AddBand(GetBatch({mode}), points.size(), [&](size_t i) {
            // The position stays below 1: the last of 4 points gets 0.75.
            const ZColor color = colors.GetFirstColor(double(i) / double(points.size()));
            return std::array{Vertex(Centered(points[i], origin), color),
                Vertex(Centered({points[i].x, double(baseline)}, origin), isUniform ? color : baseColor)};
        });
    });
}

void ZDrawerOpenGL::PaintHorizontalIntervalGraph(
    const ZPointFArray& lower, const ZPointFArray& upper, ZColor color, ZBlendMode mode, ZPoint origin)
{
    if (lower.size() != upper.size()) {
        ZPointFArray outline = lower;
        // The second curve is added backwards, so that the outline runs round the area instead of
        // crossing it.
        outline.insert(outline.end(), upper.rbegin(), upper.rend());
        return FillPolygonF(outline, color, mode, origin);
    }
    Draw("ZDrawerOpenGL::PaintHorizontalIntervalGraph", [&] {
        AddBand(GetBatch({mode}), lower.size(), [&](size_t i) {
            return std::array{Vertex(Centered(lower[i], origin), color), Vertex(Centered(upper[i], origin), color)};
        });
    });
}
