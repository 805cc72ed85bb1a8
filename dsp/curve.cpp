/*
 * Evaluates curves and their slopes, and fits curves to points. A slope request visits the record
 * and picks the FindSlope overload for its type; a type without its own falls to the generic one,
 * whose empty result sends GetSlope to a difference of two evaluations. The fits turn points into
 * coefficients in x, so that evaluating needs no curve parameter.
 */
#include "dsp/curve.h"
#include <algorithm>
#include <cmath>
#include <optional>

namespace {

// The slope at x, where it is known exactly; `near` lies on the side that is asked for.
std::optional<double> FindSlope(const auto&, double, double)
{
    return {};
}
std::optional<double> FindSlope(const ZStairsCurve&, double, double)
{
    return 0;
}
std::optional<double> FindSlope(const ZSquareCurve&, double, double)
{
    return 0;
}
std::optional<double> FindSlope(const ZLinearCurve& curve, double, double)
{
    return curve.slope;
}
std::optional<double> FindSlope(const ZQuadraticCurve& curve, double x, double)
{
    return 2 * curve.c2 * x + curve.c1;
}

std::optional<double> FindSlope(const ZCubicCurve& curve, double x, double)
{
    return (3 * curve.c3 * x + 2 * curve.c2) * x + curve.c1;
}

std::optional<double> FindSlope(const ZQuarticCurve& curve, double x, double)
{
    // For shift 1, c4 to c1 of 1, 2, 3, 4 and x = 2, u is 3 and the slope ((12 + 6) * 3 + 6) * 3 +
    // 4 = 184.
    const double u = x + curve.shift;
    return ((4 * curve.c4 * u + 3 * curve.c3) * u + 2 * curve.c2) * u + curve.c1;
}

std::optional<double> FindSlope(const ZSplitQuarticCurve& curve, double x, double near)
{
    // At the split x cannot tell the halves apart, but `near` can: it is x - 1e-10 for the left
    // slope and x for the right.
    return FindSlope(near < curve.split ? curve.first : curve.second, x, near);
}

} // namespace

double ZCurveFunction::Evaluate(double x) const
{
    double y = 0;
    Transform(&y, &x, 1);
    return y;
}

double ZCurveFunction::GetSlope(double x, double from, double to) const
{
    const auto exact = std::visit([=](const auto& curve) { return FindSlope(curve, x, from); }, m_record);
    return exact ? *exact : (Evaluate(to) - Evaluate(from)) * 1e10;
}

ZCurveFunction ZQuadraticSegment::Fit(ZCurvePoint p0, ZCurvePoint p1, ZCurvePoint p2)
{
    // y and x as functions of the curve's parameter t; x is linear in t when its bend is 0.
    const ZQuadraticCurve y{p0.y - 2 * p1.y + p2.y, 2 * (p1.y - p0.y), p0.y};
    const double bend = p0.x - 2 * p1.x + p2.x;
    if (std::abs(bend) >= 1e-10)
        return ZRootQuadraticCurve{
            .quadratic = y,
            .rootOffset = (p0.x - p1.x) / bend,
            .rootScale = 1 / bend,
            .radicandOffset = p1.x * p1.x - p0.x * p2.x,
            .radicandSlope = bend,
        };
    // Here t = (x - p0.x) * scale, which is put into y and sorted by powers of x. The ends must
    // differ in x.
    const double scale = 1 / (p2.x - p0.x);
    const double a = y.c2 * scale * scale;
    const double b = y.c1 * scale;
    return ZQuadraticCurve{a, b - 2 * a * p0.x, y.c0 + a * p0.x * p0.x - b * p0.x};
}

ZQuarticCurve ZQuarticSegment::Fit(const ZQuarticCurve& unitShape, ZCurvePoint p0, ZCurvePoint p1)
{
    // The least width keeps k at 1e5 or below, even for two points at one x.
    const double k = 1 / std::max(p1.x - p0.x, 1e-5);
    const double dy = p1.y - p0.y;
    return {
        .shift = -p0.x,
        .c4 = unitShape.c4 * dy * k * k * k * k,
        .c3 = unitShape.c3 * dy * k * k * k,
        .c2 = unitShape.c2 * dy * k * k,
        .c1 = unitShape.c1 * dy * k,
        .c0 = unitShape.c0 * dy + p0.y,
    };
}
