#include "gui/raster/lines.h"
#include "gui/raster/drawer_to_bitmap.h"
#include "gui/raster/shape_painter.h"
#include <cmath>

// Wide holds every difference of two coordinates, Product the product of two differences.
template <class Wide, class Product, class Rect, class Point>
static bool ClipToEdges(const Rect& rect, Point& from, Point& to)
{
    enum { Left = 1, Right = 2, Above = 4, Below = 8 };
    const auto sidesOf = [&rect](const Point& point) {
        return (point.x < rect.left ? Left : 0) | (point.x > rect.right ? Right : 0) | (point.y < rect.top ? Above : 0)
            | (point.y > rect.bottom ? Below : 0);
    };
    // How far the line moves along one axis, out of its whole length there, on a part of its way along the other.
    const auto share = [](Wide length, Wide part, Wide whole) { return Wide(Product(length) * part / whole); };
    // An end is moved from where it is, unless it lies so far out that the way back would round its place away.
    const auto startOf = [&](const Point& end) {
        const auto distanceOf
            = [](const Point& point) { return std::max(std::abs(Wide(point.x)), std::abs(Wide(point.y))); };
        const Point& other = &end == &from ? to : from;
        return distanceOf(end) > 0x1p32 && distanceOf(other) < distanceOf(end) ? other : end;
    };
    const auto moveToColumn = [&](Point& end, auto x) {
        const Point start = startOf(end);
        end.y = start.y + share(Wide(to.y) - from.y, Wide(x) - start.x, Wide(to.x) - from.x);
        end.x = x;
    };
    const auto moveToRow = [&](Point& end, auto y) {
        const Point start = startOf(end);
        end.x = start.x + share(Wide(to.x) - from.x, Wide(y) - start.y, Wide(to.y) - from.y);
        end.y = y;
    };

    if (from.x > to.x)
        std::swap(from, to);
    int first = sidesOf(from);
    int second = sidesOf(to);
    if (first & second)
        return false;
    if (first & Left)
        moveToColumn(from, rect.left);
    if (second & Right)
        moveToColumn(to, rect.right);

    first = sidesOf(from);
    second = sidesOf(to);
    if (first & second)
        return false;
    if ((first | second) & Above)
        moveToRow(first & Above ? from : to, rect.top);
    if ((first | second) & Below)
        moveToRow(first & Below ? from : to, rect.bottom);
    return true;
}

bool ClipLine(const ZRect& rect, ZPoint& from, ZPoint& to)
{
    return !rect.IsEmpty() && ClipToEdges<int64_t, __int128>(rect, from, to);
}

bool ClipLine(const ZRectF& rect, ZPointF& from, ZPointF& to)
{
    // Beyond this the products are no numbers; false for what is none already.
    const auto isUsable = [](const ZPointF& point) { return std::abs(point.x) < 1e100 && std::abs(point.y) < 1e100; };
    if (rect.left + 1e-10 >= rect.right || rect.top + 1e-10 >= rect.bottom || !isUsable(from) || !isUsable(to)
        || !ClipToEdges<double, double>(rect, from, to))
        return false;
    // Rounding may leave an end outside, far outside where it came from far away.
    for (ZPointF* point : {&from, &to})
        *point = {std::clamp(point->x, rect.left, rect.right), std::clamp(point->y, rect.top, rect.bottom)};
    // Rounding may also exchange two ends that fall together.
    to.x = std::max(to.x, from.x);
    return true;
}

// What doesn't fit ends at the limit.
static ZPoint MovedBy(ZPoint point, ZPoint offset)
{
    const auto add = [](int64_t a, int64_t b) { return int32_t(std::clamp<int64_t>(a + b, INT32_MIN, INT32_MAX)); };
    return {add(point.x, offset.x), add(point.y, offset.y)};
}

// Both ends belong to a line; their order doesn't matter.
static void DrawLine(ZBitmap& target, const ZBlendRows& rows, ZPoint from, ZPoint to, ZColor color)
{
    if (!ClipLine(target.GetClipRect(), from, to))
        return;
    const int32_t width = to.x - from.x;
    const int32_t height = std::abs(to.y - from.y);
    ZColor* pixel = target.GetRow(from.y) + from.x;
    if (height == 0) {
        rows.fill(pixel, width + 1, color, 255);
        return;
    }
    // Along the longer axis there is one pixel a step, with a neighbour on the side where the line passes.
    const ptrdiff_t down = to.y < from.y ? -ptrdiff_t(target.GetWidth()) : target.GetWidth();
    const bool alongX = width > height;
    const int32_t length = alongX ? width : height;
    const int32_t rise = alongX ? height : width;
    const ptrdiff_t ahead = alongX ? 1 : down;
    const ptrdiff_t aside = alongX ? down : 1;
    int32_t distance = 0;
    for (int32_t i = 0; i < length; ++i, pixel += ahead) {
        // The line's offset from the pixel's centre, in 256ths; distance counts it in steps of 1 / (2 * length).
        const auto offset = int32_t(distance * 128.0 / length);
        const auto share = uint8_t(std::abs(offset));
        rows.fill(pixel, 1, color, 255 - share);
        if (share != 0)
            rows.fill(offset > 0 ? pixel + aside : pixel - aside, 1, color, share);
        distance += 2 * rise;
        if (distance >= length) {
            distance -= 2 * length;
            pixel += aside;
        }
    }
    rows.fill(pixel, 1, color, 255);
}

// Smoothed: pixel (i, j) lies at (i, j). Needs a clip of at least 2 × 2 pixels.
static void DrawLineF(ZBitmap& target, const ZBlendRows& rows, ZPointF from, ZPointF to, ZColor color)
{
    const ShapePainter painter(target, rows, color);
    const ZRect& clip = painter.GetClip();
    if (!ClipLine(ZRectF{double(clip.left), double(clip.top), double(clip.right), double(clip.bottom)}, from, to))
        return;
    const double width = to.x - from.x;
    const double height = to.y - from.y;
    const double length = std::sqrt(width * width + height * height);
    const bool alongY = length != 0 && width / length < 0.001;
    ZPointF step = length == 0 ? ZPointF{1, 0} : ZPointF{width / length, height / length};
    if (alongY && height < 0) {
        std::swap(from, to);
        step = {-step.x, -step.y};
    }
    // Each sample, one pixel's length after the other, is shared out over the four pixels around it.
    double ZPointF::* const axis = alongY ? &ZPointF::y : &ZPointF::x;
    for (ZPointF at = from; at.*axis <= to.*axis; at = {at.x + step.x, at.y + step.y}) {
        const auto x = int32_t(at.x);
        const auto y = int32_t(at.y);
        const auto right = int32_t((at.x - x) * 255);
        const auto below = int32_t((at.y - y) * 255);
        const auto draw = [&](int32_t column, int32_t row, int32_t weight) {
            if (weight >= 256)
                painter.Pixel(column, row, uint8_t(weight >> 8));
        };
        draw(x + 1, y + 1, (right + 1) * below);
        draw(x + 1, y, (right + 1) * (255 - below));
        draw(x, y + 1, (256 - right) * below);
        draw(x, y, (256 - right) * (255 - below));
    }
}

void ZDrawerToZBitmap::Line(ZPoint from, ZPoint to, const ZPen& pen)
{
    Draw("ZDrawerToZBitmap::Line", pen.mode,
        [&](ZBitmap& target, const ZBlendRows& rows) { DrawLine(target, rows, from, to, pen.color); });
}

void ZDrawerToZBitmap::LineF(ZPointF from, ZPointF to, const ZPen& pen)
{
    Draw("ZDrawerToZBitmap::Line", pen.mode,
        [&](ZBitmap& target, const ZBlendRows& rows) { DrawLineF(target, rows, from, to, pen.color); });
}

static bool IsSamePoint(ZPointF a, ZPointF b)
{
    return std::abs(a.x - b.x) < 1e-10 && std::abs(a.y - b.y) < 1e-10;
}

static void ContinueLine(ZBitmap& target, const ZBlendRows& rows, ZPoint point, ZColor color)
{
    if (point == target.linePosition)
        return;
    DrawLine(target, rows, target.linePosition, point, color);
    target.linePosition = point;
}

static void ContinueLineF(ZBitmap& target, const ZBlendRows& rows, ZPointF point, ZColor color)
{
    if (IsSamePoint(point, target.linePositionF))
        return;
    DrawLineF(target, rows, target.linePositionF, point, color);
    target.linePositionF = point;
}

void ZDrawerToZBitmap::LineTo(ZPoint point, const ZPen& pen)
{
    if (m_isInLine)
        Draw("ZDrawerToZBitmap::LineTo", pen.mode,
            [&](ZBitmap& target, const ZBlendRows& rows) { ContinueLine(target, rows, point, pen.color); });
    else if (m_target)
        m_target->linePosition = point;
    m_isInLine = true;
}

void ZDrawerToZBitmap::LineToF(ZPointF point, const ZPen& pen)
{
    if (m_isInLine)
        Draw("ZDrawerToZBitmap::LineToF", pen.mode,
            [&](ZBitmap& target, const ZBlendRows& rows) { ContinueLineF(target, rows, point, pen.color); });
    else if (m_target)
        m_target->linePositionF = point;
    m_isInLine = true;
}

void ZDrawerToZBitmap::PolyLine(const ZPointArray& points, const ZPen& pen, ZPoint origin)
{
    if (points.size() < 2)
        return;
    Draw("ZDrawerToZBitmap::PolyLine", pen.mode, [&](ZBitmap& target, const ZBlendRows& rows) {
        target.linePosition = MovedBy(points[0], origin);
        for (const ZPoint& point : points)
            ContinueLine(target, rows, MovedBy(point, origin), pen.color);
    });
}

void ZDrawerToZBitmap::PolyLineF(const ZPointFArray& points, const ZPen& pen, ZPoint origin)
{
    if (points.size() < 2)
        return;
    Draw("ZDrawerToZBitmap::PolyLine", pen.mode, [&](ZBitmap& target, const ZBlendRows& rows) {
        target.linePositionF = points[0] + origin;
        for (const ZPointF& point : points)
            ContinueLineF(target, rows, point + origin, pen.color);
    });
}
