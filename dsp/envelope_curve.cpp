#include "dsp/envelope_curve.h"
#include <algorithm>
#include <cmath>
#include <numbers>
#include <span>

namespace {

constexpr double Tolerance = ZEnvelopeData::Tolerance;
using Points = std::span<const ZEnvelopePoint>;

ZQuarticCurve MakeQuartic(ZCurvePoint from, ZCurvePoint to, double curvature)
{
    // From the straight line towards t^4, or towards 1 - (1 - t)^4.
    const double c = curvature;
    return ZQuarticSegment::Fit(c >= 0 ? ZQuarticCurve{.c4 = c, .c1 = 1 - c}
                                       : ZQuarticCurve{.c4 = c, .c3 = -4 * c, .c2 = 6 * c, .c1 = 1 - 3 * c},
        from, to);
}

ZPowerShapeCurve MakePowerShape(ZCurvePoint from, ZCurvePoint to, double exponent)
{
    return {-from.x, 1 / (to.x - from.x), from.y, to.y - from.y, exponent, 1 / exponent};
}

// The exponent that takes the base to 1/2.
double GetHalvingExponent(double base)
{
    return std::numbers::ln2 / std::max(std::log(1 / std::max(base, 1e-10)), 1e-10);
}

// The cubic from 0 to the width with these four Bézier control values; it stays between the least and the greatest.
ZCubicCurve MakeCubic(double width, double y0, double y1, double y2, double y3)
{
    return {(y3 - 3 * y2 + 3 * y1 - y0) / (width * width * width), 3 * (y2 - 2 * y1 + y0) / (width * width),
        3 * (y1 - y0) / width, y0};
}

// The slope from the point before to the point after, limited so that a cubic overshoots on neither side.
double GetSlopeThrough(Points points, size_t index)
{
    const auto slopeOf = [&](size_t from, size_t to) {
        const double width = points[to].x - points[from].x;
        return width > Tolerance ? (points[to].y - points[from].y) / width : 0;
    };
    if (index == 0 || index + 1 == points.size())
        return index == 0 ? slopeOf(0, 1) : slopeOf(index - 1, index);
    const double left = slopeOf(index - 1, index), right = slopeOf(index, index + 1);
    if (left * right <= 0)
        return 0;
    const double limit = 3 * std::min(std::abs(left), std::abs(right));
    return std::clamp(slopeOf(index - 1, index + 1), -limit, limit);
}

// From a point to the next, with the point at x = 0.
ZCurveFunction MakeConnection(Points points, size_t index)
{
    const ZEnvelopePoint& point = points[index];
    const double dx = points[index + 1].x - point.x;
    const double y0 = point.y, y1 = points[index + 1].y, dy = y1 - y0;
    if (dx <= Tolerance)
        return ZConstantCurve{y1};
    const ZCurvePoint from{0, y0}, middle{dx / 2, (y0 + y1) / 2}, to{dx, y1};
    const double curvature = point.curvature;

    double items = 64 * curvature * curvature;
    items
        = point.flags & ZEnvelopePoint::WholeItemCount ? std::max(std::floor(items + 0.5), 1.0) : std::max(items, 0.5);
    // A negative curvature turns the repeating curves upside down.
    const double base = curvature + 1e-10 >= 0 ? y0 : y1;
    const double amplitude = curvature + 1e-10 >= 0 ? dy : -dy;

    using enum ZEnvelopeCurveType;
    switch (point.type) {
    case Quadratic: return ZQuadraticCurve{curvature * dy / (dx * dx), (1 - curvature) * dy / dx, y0};
    case Quartic: break;
    case Power: return MakePowerShape(from, to, std::exp(3 * curvature));
    case Free: return ZQuadraticSegment::Fit(from, {dx * (1 + point.setting) / 2, y0 + dy * (1 - curvature) / 2}, to);
    case DoubleQuartic:
        return ZSplitQuarticCurve{MakeQuartic(from, middle, curvature), MakeQuartic(middle, to, -curvature), middle.x};
    case DoublePower:
        return ZSplitPowerShapeCurve{MakePowerShape(from, middle, GetHalvingExponent(0.5 + curvature / 2)),
            MakePowerShape(middle, to, GetHalvingExponent(0.5 - curvature / 2)), middle.x};
    case SmoothFlat: return MakeCubic(dx, y0, y0, y1, y1);
    case SmoothThrough:
        return MakeCubic(
            dx, y0, y0 + GetSlopeThrough(points, index) * dx / 3, y1 - GetSlopeThrough(points, index + 1) * dx / 3, y1);
    case Stairs: return items > 1 ? ZCurveFunction(ZStairsCurve{0, items / dx, y0, dy / items}) : ZConstantCurve{y0};
    case Pulses:
        return curvature > 1e-10 ? ZSquareCurve{0, 2 * items / dx, y1, y0} : ZSquareCurve{0, 2 * items / dx, y0, y1};
    case Saw: return ZSawtoothCurve{0, items / dx, base, amplitude};
    case Triangles: return ZTriangleCurve{0, (items - 0.5) / dx, base, amplitude};
    case Sines: return ZSineCurve{0, (2 * items - 1) * std::numbers::pi / dx, base + amplitude / 2, amplitude / 2};
    }
    return MakeQuartic(from, to, curvature);
}

// Where a rounded corner leaves or meets the plain curve.
struct Joint {
    double x, y, slope;
};

// With its left joint at x = 0.
ZCurveFunction MakeCorner(const Joint& left, const ZEnvelopePoint& point, const Joint& right)
{
    const double width = right.x - left.x;
    if (point.smoothingType == ZEnvelopeSmoothingType::TowardsPoint)
        return ZQuadraticSegment::Fit({0, left.y}, {point.x - left.x, point.y}, {width, right.y});
    const auto [low, high] = std::minmax({left.y, point.y, right.y});
    return MakeCubic(width, left.y, std::clamp(left.y + left.slope * width / 3, low, high),
        std::clamp(right.y - right.slope * width / 3, low, high), right.y);
}

} // namespace

ZEnvelopeCurve::ZEnvelopeCurve(const ZEnvelopeData& data)
{
    const Points points = data.points;
    m_segments.push_back({-HUGE_VAL, 0, ZConstantCurve{points.empty() ? 0 : points.front().y}});
    if (points.size() < 2)
        return;
    m_extent = {points.front().x, std::max(points.front().x, points.back().x)};
    if (data.mode == ZEnvelopeMode::Bells)
        AddBells(data);
    else
        AddSegments(data);
    Add(points.back().x, 0, ZConstantCurve{points.back().y});
}

void ZEnvelopeCurve::AddBells(const ZEnvelopeData& data)
{
    const ZEnvelopePoint& first = data.points.front();
    const double width = std::max(m_extent.GetWidth(), Tolerance);
    Add(first.x, first.x, ZLinearCurve{first.y, (data.points.back().y - first.y) / width});
    for (const ZEnvelopePoint& point : Points(data.points).subspan(1, data.points.size() - 2))
        m_bells.push_back({-point.x, std::exp2(8 * (1 - point.setting)) / width, point.y - first.y});
}

void ZEnvelopeCurve::AddSegments(const ZEnvelopeData& data)
{
    const Points points = data.points;
    for (size_t i = 0; i + 1 < points.size(); ++i) {
        const ZEnvelopePoint& point = points[i];
        const ZCurveFunction connection = MakeConnection(points, i);
        const ZEnvelopeRange span = data.GetPointSpan(int32_t(i));
        const double before = point.smoothing * (point.x - span.minimum);
        const double after = point.smoothing * (span.maximum - point.x);
        // Neither an end nor a jump is rounded.
        if (i == 0 || std::min(before, after) <= Tolerance) {
            Add(point.x, point.x, connection);
            continue;
        }
        const Segment previous = m_segments.back();
        const double start = point.x - before;
        const double inPrevious = std::max(start - previous.origin, 0.0);
        const Joint left{start, previous.function.Evaluate(inPrevious), previous.function.GetLeftSlope(inPrevious)};
        const Joint right{point.x + after, connection.Evaluate(after), connection.GetRightSlope(after)};
        Add(left.x, left.x, MakeCorner(left, point, right));
        Add(right.x, point.x, connection);
    }
}

// A segment begins a little early. A position that rounding has left just before a point would otherwise find the
// teeth of a saw already wrapped around.
void ZEnvelopeCurve::Add(double start, double origin, const ZCurveFunction& function)
{
    m_segments.push_back({std::max(start - Tolerance, m_segments.back().start), origin, function});
}

void ZEnvelopeCurve::Transform(double* values, int32_t count) const
{
    double inExtent[ChunkSize];
    if (!m_bells.empty())
        for (int32_t i = 0; i < count; ++i)
            inExtent[i] = std::max(m_extent.minimum, std::min(values[i], m_extent.maximum));

    // Neighbouring positions mostly lie in one segment, and go to its kernel together. NaN finds the last segment.
    for (int32_t first = 0, end = 0; first < count; first = end) {
        const auto next = std::ranges::upper_bound(m_segments, values[first], {}, &Segment::start);
        const Segment& segment = next[-1];
        const double limit = next == m_segments.end() ? HUGE_VAL : next->start;
        do
            values[end] = std::max(values[end] - segment.origin, 0.0);
        while (++end < count && values[end] >= segment.start && values[end] < limit);
        segment.function.Transform(values + first, values + first, end - first);
    }

    if (m_bells.empty() || count == 0)
        return;
    // Most bells are narrow. So far from its top a bell has fallen to 1e-21 of its height.
    constexpr double Reach = 7;
    const auto [lowest, highest] = std::ranges::minmax(std::span(inExtent, size_t(count)));
    for (const ZGaussianCurve& bell : m_bells)
        if ((lowest + bell.shift) * bell.scale < Reach && (highest + bell.shift) * bell.scale > -Reach)
            TransformCurve(bell, values, inExtent, count);
}
