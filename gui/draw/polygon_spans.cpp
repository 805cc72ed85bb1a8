#include "gui/draw/polygon_spans.h"
#include <cmath>
#include <tuple>

namespace {

struct Point {
    int64_t x;
    int64_t y;
};

// One side of an outline, and where it crosses the row that is being filled.
class Edge {
public:
    Edge(Point upper, Point lower, int direction)
        : top(upper.y)
        , bottom(lower.y)
        , direction(direction)
        , topX(upper.x)
        , bottomX(lower.x)
        , crossing(upper.x * One)
        , m_sign(lower.x < upper.x ? -1 : 1)
        , m_width(std::abs(lower.x - upper.x) * One)
        , m_height(lower.y - upper.y)
        , m_step(m_width / m_height)
        , m_stepRest(m_width % m_height)
    {
    }

    int64_t GetFirstColumn() const { return (crossing + One - 1) >> 16; }
    int64_t GetLastColumn() const { return crossing >> 16; }

    // The two sides that meet in a corner count as one there when the outline goes on, and as none where it turns back.
    int GetWeight(int64_t row) const { return row > top && row < bottom ? 2 * direction : direction; }

    void GoToRow(int64_t row)
    {
        const __int128 way = __int128(m_width) * (row - top);
        m_offset = int64_t(way / m_height);
        m_rest = int64_t(way % m_height);
        crossing = topX * One + m_sign * m_offset;
    }
    // Exactly as GoToRow would, without its division.
    void GoToNextRow()
    {
        m_offset += m_step;
        m_rest += m_stepRest;
        if (m_rest >= m_height) {
            m_rest -= m_height;
            ++m_offset;
        }
        crossing = topX * One + m_sign * m_offset;
    }

    int64_t top;
    int64_t bottom;
    int direction;
    int64_t topX;
    int64_t bottomX;
    // In 65536ths of a pixel.
    int64_t crossing;

private:
    static constexpr int64_t One = 65536;

    int m_sign;
    int64_t m_width;
    int64_t m_height;
    // The way from topX so far: whole 65536ths, and the rest in parts of m_height.
    int64_t m_offset = 0;
    int64_t m_rest = 0;
    int64_t m_step;
    int64_t m_stepRest;
};

}

static void SortByCrossing(std::vector<Edge*>& edges)
{
    const auto isLeft = [](const Edge* a, const Edge* b) { return a->crossing < b->crossing; };
    if (!std::is_sorted(edges.begin(), edges.end(), isLeft))
        std::stable_sort(edges.begin(), edges.end(), isLeft);
}

// Whatever the outline winds around belongs to the shape, and every pixel is drawn once.
static void FillSpans(const ZRect& clip, const ZSpanFunction& span, const std::vector<Edge*>& edges, int64_t row)
{
    int64_t free = INT64_MIN;
    for (size_t i = 0; i < edges.size(); ++i) {
        const int64_t first = std::max(edges[i]->GetFirstColumn(), free);
        if (first > clip.right)
            return;
        int winding = edges[i]->GetWeight(row);
        while (winding != 0 && i + 1 < edges.size())
            winding += edges[++i]->GetWeight(row);
        // At least one pixel.
        const int64_t last = std::max(edges[i]->GetLastColumn(), first);
        if (last >= clip.left)
            span(int32_t(std::max<int64_t>(first, clip.left)), int32_t(std::min<int64_t>(last, clip.right)),
                int32_t(row));
        free = last + 1;
    }
}

// pointAt(i) gives a corner.
template <class PointAt>
static void FillOutline(const ZRect& clip, const ZSpanFunction& span, size_t count, PointAt pointAt)
{
    std::vector<Edge> edges;
    edges.reserve(count);
    for (size_t i = 0; i < count; ++i) {
        const Point from = pointAt(i == 0 ? count - 1 : i - 1);
        const Point to = pointAt(i);
        if (from.y < to.y)
            edges.emplace_back(from, to, 1);
        else if (from.y > to.y)
            edges.emplace_back(to, from, -1);
    }
    if (edges.empty())
        return;
    std::stable_sort(edges.begin(), edges.end(), [](const Edge& a, const Edge& b) {
        return std::tie(a.top, a.topX, a.bottomX) < std::tie(b.top, b.topX, b.bottomX);
    });

    int64_t row = std::max<int64_t>(edges[0].top, clip.top);
    std::vector<Edge*> crossed;
    auto next = edges.begin();
    // Edges with the same crossing keep their order from the row above, also where that isn't drawn.
    for (; next != edges.end() && next->top < row; ++next)
        if (next->bottom >= row) {
            next->GoToRow(row - 1);
            crossed.push_back(&*next);
        }
    SortByCrossing(crossed);
    for (Edge* edge : crossed)
        edge->GoToNextRow();

    for (; row <= clip.bottom; ++row) {
        for (; next != edges.end() && next->top == row; ++next)
            crossed.push_back(&*next);
        if (crossed.empty())
            return;
        SortByCrossing(crossed);
        FillSpans(clip, span, crossed, row);
        std::erase_if(crossed, [row](const Edge* edge) { return edge->bottom == row; });
        for (Edge* edge : crossed)
            edge->GoToNextRow();
    }
}

void ForEachPolygonSpan(std::span<const ZPoint> points, ZPoint origin, const ZRect& clip, const ZSpanFunction& span)
{
    FillOutline(clip, span, points.size(),
        [&](size_t i) { return Point{int64_t(points[i].x) + origin.x, int64_t(points[i].y) + origin.y}; });
}

void ForEachPolygonSpan(std::span<const ZPointF> points, ZPoint origin, const ZRect& clip, const ZSpanFunction& span)
{
    for (const ZPointF& point : points)
        if (!std::isfinite(point.x) || !std::isfinite(point.y))
            return;
    // Far outside it makes no difference how far.
    const auto truncate = [](double value) { return int64_t(std::clamp(value, -0x1p30, 0x1p30)); };
    FillOutline(clip, span, points.size(),
        [&](size_t i) { return Point{truncate(points[i].x + origin.x), truncate(points[i].y + origin.y)}; });
}
