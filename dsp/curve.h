#pragma once
#include "dsp/kernels/kernels.h"
#include <variant>

// A function y = f(x) of any kind in curve_records.h, held by value.
//
//     const ZCurveFunction line = ZLinearCurve{.offset = 1, .slope = 2};
class ZCurveFunction {
public:
    using Record = ZWithAllCurves<std::variant>;

    template <class Curve>
    ZCurveFunction(const Curve& curve)
        : m_record(curve)
    {
    }

    const Record& GetRecord() const { return m_record; }

    double Evaluate(double x) const;

    // For floats or doubles; see FillCurve and TransformCurve. A Gaussian adds to the output.
    template <class Value> void Fill(Value* out, double start, double step, int32_t count) const
    {
        std::visit([=](const auto& curve) { FillCurve(curve, out, start, step, count); }, m_record);
    }
    template <class Value> void Transform(Value* out, const Value* in, int32_t count) const
    {
        std::visit([=](const auto& curve) { TransformCurve(curve, out, in, count); }, m_record);
    }

    // Exact for polynomials, 0 for stairs and squares, else the difference quotient over 1e-10.
    double GetLeftSlope(double x) const { return GetSlope(x, x - 1e-10, x); }
    double GetRightSlope(double x) const { return GetSlope(x, x, x + 1e-10); }

private:
    double GetSlope(double x, double from, double to) const;

    Record m_record;
};

struct ZCurvePoint {
    double x, y;
};

struct ZQuadraticSegment {
    // The quadratic Bézier curve of three control points in the order of x. A plain quadratic when the middle one lies
    // halfway.
    static ZCurveFunction Fit(ZCurvePoint p0, ZCurvePoint p1, ZCurvePoint p2);
};

struct ZQuarticSegment {
    // Stretches a shape over 0..1 in x and y to the span between two points, taken as at least 1e-5 wide.
    static ZQuarticCurve Fit(const ZQuarticCurve& unitShape, ZCurvePoint p0, ZCurvePoint p1);
};
