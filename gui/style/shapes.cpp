/*
 * Draws filled and outlined round rectangles and arcs, from alpha masks for the curves and plain
 * rectangles for the straight parts. Fill and Outline limit their lengths, leave the corners to
 * DrawCorners and cover the rest with strips that don't overlap, so that a translucent colour is
 * blended once on each pixel. Corner masks are kept in m_rings, while Arc makes a new mask on each
 * call. Rectangles include their right and bottom pixels, hence the many additions and
 * subtractions of 1.
 */
#include "gui/style/shapes.h"
#include <algorithm>
#include <cmath>

// The coverage of a pixel whose middle lies that far inside an edge.
static double Coverage(double depth)
{
    return std::clamp(depth + 0.5, 0.0, 1.0);
}

// The function gives the coverage of a point, counted from the middle of the mask.
static ZAlphaMask MakeMask(int32_t size, auto getCoverage)
{
    ZAlphaMask mask(size, size);
    const double middle = (size - 1) / 2.0;
    for (int32_t y = 0; y < size; ++y)
        for (int32_t x = 0; x < size; ++x)
            mask.GetRow(y)[x] = uint8_t(getCoverage(x - middle, y - middle) * 255 + 0.5);
    return mask;
}

static void FillIfAny(ZDrawer& drawer, const ZRect& rect, ZColor color)
{
    if (!rect.IsEmpty())
        drawer.FillRectangle(rect, color, ZBlendMode::AlphaBlend);
}

static int32_t LimitToHalf(int32_t length, const ZRect& rect)
{
    return std::min({length, rect.Width() / 2, rect.Height() / 2});
}

void ZRoundShapes::Fill(ZDrawer& drawer, const ZRect& rect, int32_t radius, ZColor color)
{
    if (rect.IsEmpty() || !color.alpha)
        return;
    radius = LimitToHalf(radius, rect);
    DrawCorners(drawer, rect, radius, radius, color);
    FillIfAny(drawer, {rect.left + radius, rect.top, rect.right - radius, rect.top + radius - 1}, color);
    FillIfAny(drawer, {rect.left, rect.top + radius, rect.right, rect.bottom - radius}, color);
    FillIfAny(drawer, {rect.left + radius, rect.bottom - radius + 1, rect.right - radius, rect.bottom}, color);
}

void ZRoundShapes::Outline(ZDrawer& drawer, const ZRect& rect, int32_t radius, int32_t width, ZColor color)
{
    if (rect.IsEmpty() || !color.alpha)
        return;
    width = LimitToHalf(width, rect);
    radius = LimitToHalf(radius, rect);
    // Corners smaller than the stroke is wide would not meet the side strips, so a radius above 0
    // grows to the width. It stays within half the rectangle, as the width is already limited.
    if (radius > 0)
        radius = std::max(radius, width);
    DrawCorners(drawer, rect, radius, width, color);
    // With square corners the side strips must start below the top one: radius 0 and width 2 put
    // them at top + 2.
    const int32_t corner = std::max(radius, width);
    FillIfAny(drawer, {rect.left + radius, rect.top, rect.right - radius, rect.top + width - 1}, color);
    FillIfAny(drawer, {rect.left + radius, rect.bottom - width + 1, rect.right - radius, rect.bottom}, color);
    FillIfAny(drawer, {rect.left, rect.top + corner, rect.left + width - 1, rect.bottom - corner}, color);
    FillIfAny(drawer, {rect.right - width + 1, rect.top + corner, rect.right, rect.bottom - corner}, color);
}

void ZRoundShapes::DrawCorners(ZDrawer& drawer, const ZRect& rect, int32_t radius, int32_t width, ZColor color)
{
    if (radius <= 0)
        return;
    ZAlphaMask& ring = m_rings[{radius, width}];
    // The lookup adds an empty mask for a new pair, which marks it as still to be made.
    if (ring.IsEmpty())
        ring = MakeMask(2 * radius, [&](double x, double y) {
            // Fill passes the radius as the width. The pixel middles nearest the centre are about
            // 0.71 away from it, where the second coverage is 0, so the disc has no hole.
            const double depth = radius - std::sqrt(x * x + y * y);
            return Coverage(depth) - Coverage(depth - width);
        });
    for (const bool isBottom : {false, true})
        for (const bool isRight : {false, true}) {
            const ZPoint corner
                = {isRight ? rect.right - radius + 1 : rect.left, isBottom ? rect.bottom - radius + 1 : rect.top};
            drawer.AlphaMask(ZRect::OfSize(radius, radius) + corner, ring, {isRight * radius, isBottom * radius}, color,
                ZBlendMode::AlphaBlend);
        }
}

void ZRoundShapes::Arc(
    ZDrawer& drawer, const ZRect& square, double radius, double width, double from, double to, ZColor color)
{
    if (square.IsEmpty())
        return;
    const auto getPoint = [&](double angle) { return ZPointF{radius * std::sin(angle), -radius * std::cos(angle)}; };
    const ZPointF start = getPoint(from), end = getPoint(to);
    const ZAlphaMask mask = MakeMask(square.Width(), [&](double x, double y) {
        const auto getDistance = [&](ZPointF p) { return std::sqrt((x - p.x) * (x - p.x) + (y - p.y) * (y - p.y)); };
        const double onCircle = Coverage(width / 2 - std::abs(getDistance({}) - radius));
        if (onCircle == 0)
            return 0.0;
        // The order of the angles doesn't matter: from 1 to -1, an angle of 0 fails both
        // comparisons and so counts as inside.
        if (from != to)
            if (const double angle = std::atan2(x, -y); (angle >= from) == (angle <= to))
                return onCircle;
        return Coverage(width / 2 - std::min(getDistance(start), getDistance(end)));
    });
    drawer.AlphaMask(square, mask, {}, color, ZBlendMode::AlphaBlend);
}
