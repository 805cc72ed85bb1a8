/*
 * Evaluates the curve kinds over arrays, either at given inputs (TransformCurve) or at evenly
 * spaced positions (FillCurve). A curve supplies ValueAt, which computes in double, or FormulaOf,
 * which computes in the array's own precision; constant and linear curves need neither. The two
 * entry points pick the path at compile time by testing whether ValueAt accepts the curve. A fill
 * either steps a double position through ValueAt, or writes the positions into the output and
 * transforms them in place. The set at the end collects both entry points for float and double.
 */
#pragma once
#include "dsp/kernels/kernel_table.h"
#include "dsp/kernels/variant/arrays.h"
#include "dsp/kernels/variant/functions.h"

// Positions of a fill grow by one addition for each element, in double.

namespace {

template <class Type, class... Types> constexpr bool IsOneOf = (__is_same(Type, Types) || ...);

// Curves that are computed in double, whatever the array holds

double ValueAt(const ZRootQuadraticCurve& curve, double x)
{
    // A negative radicand counts as 0, so beyond the end of the root the curve stays constant
    // instead of turning into NaN.
    const double root = __builtin_sqrt(Max(MulAdd(x, curve.radicandSlope, curve.radicandOffset), 0.0));
    const double t = MulAdd(root, curve.rootScale, curve.rootOffset);
    return MulAdd(curve.quadratic.c2, t * t, curve.quadratic.c1 * t) + curve.quadratic.c0;
}

double ValueAt(const ZCubicCurve& curve, double x)
{
    return MulAdd(curve.c1, x, MulAdd(x, curve.c3 * x * x, curve.c2 * x * x)) + curve.c0;
}

double ValueAt(const ZQuarticCurve& curve, double x)
{
    const double u = x + curve.shift;
    return MulAdd(curve.c1, u, MulAdd(u, curve.c2 * u, MulAdd(u, curve.c4 * u * u * u, curve.c3 * u * u * u)))
        + curve.c0;
}

double ValueAt(const ZSplitQuarticCurve& curve, double x)
{
    const auto valueOf = [x](const ZQuarticCurve& piece) {
        const double u = x + piece.shift;
        const double u2 = u * u;
        // The products are grouped differently from those of the plain quartic, so the same piece
        // can differ in its last bits. A fill uses the plain version for its pieces, a transform
        // this one.
        return MulAdd(u, piece.c1, MulAdd(u2, piece.c2, MulAdd(u2, u2 * piece.c4, u2 * (u * piece.c3)))) + piece.c0;
    };
    // Both pieces have a value everywhere, so both are computed and one is selected, which spares
    // the loop a branch. At the split itself the second applies.
    const double first = valueOf(curve.first), second = valueOf(curve.second);
    return x < curve.split ? first : second;
}

double ValueAt(const ZGaussianCurve& curve, double x)
{
    const double u = (x + curve.shift) * curve.scale;
    return Exp(-u * u) * curve.amplitude;
}

// Curves that are computed in the precision T of the array. Each gives its formula for vectors and single numbers.

template <class T> auto FormulaOf(const ZQuadraticCurve& curve)
{
    return [=](auto x) { return MulAdd(T(curve.c2), x * x, T(curve.c1) * x) + T(curve.c0); };
}

template <class T> auto FormulaOf(const ZPowerShapeCurve& curve)
{
    return [=]<class V>(V x) {
        const V inner = Pow((x + T(curve.shift)) * T(curve.scale), Spread<V>(T(curve.innerExponent)));
        // Where inner exceeds 1 the difference would be negative and its power NaN, hence the
        // limit. With exponents 2 and 0.5, a scaled position of 0.6 gives 0.36, then 0.64^0.5 =
        // 0.8, and so 0.2 of the amplitude.
        const V outer = Pow(AtLeastZero(1 - inner), Spread<V>(T(curve.outerExponent)));
        return MulAddIfSingle(1 - outer, T(curve.amplitude), T(curve.offset));
    };
}

double ValueAt(const ZSplitPowerShapeCurve& curve, double x)
{
    // Chooses the piece before computing, since the other may have no value at x. The formula runs
    // in double even for float arrays.
    return FormulaOf<double>(x < curve.split ? curve.first : curve.second)(x);
}

template <class T> auto PeriodsAt(const auto& curve, auto x)
{
    return (x - T(curve.origin)) * T(curve.rate);
}

template <class T> auto FormulaOf(const ZStairsCurve& curve)
{
    return [=](auto x) { return MulAddIfSingle(Truncate(PeriodsAt<T>(curve, x)), T(curve.height), T(curve.base)); };
}

template <class T> auto FormulaOf(const ZSquareCurve& curve)
{
    return [=]<class V>(V x) {
        const V index = Truncate(PeriodsAt<T>(curve, x));
        // Tests whether the index is even without converting to integers: 4 halves to 2 and
        // doubles back to 4, while 3 gives 1.5, then 1, then 2.
        return Truncate(index * T(0.5)) * 2 == index ? Spread<V>(T(curve.evenLevel)) : Spread<V>(T(curve.oddLevel));
    };
}

template <class T> auto FormulaOf(const ZSawtoothCurve& curve)
{
    return [=](auto x) {
        const auto u = PeriodsAt<T>(curve, x);
        // Floor keeps the fraction in 0..1 before the origin too: u = -0.25 gives 0.75.
        return MulAdd(u - Floor(u), T(curve.amplitude), T(curve.base));
    };
}

template <class T> auto FormulaOf(const ZTriangleCurve& curve)
{
    return [=](auto x) {
        const auto u = PeriodsAt<T>(curve, x);
        // Rises from 0 to 1 over the first half of a period and falls back over the second:
        // fractions 0.25 and 0.75 both give 0.5.
        return MulAdd(1 - Abs((u - Floor(u)) * 2 - 1), T(curve.amplitude), T(curve.base));
    };
}

template <class T> auto FormulaOf(const ZSineCurve& curve)
{
    return [=](auto x) {
        // Taking off a quarter turn starts the wave at its lowest point, centre - amplitude for a
        // positive amplitude. The rate is in radians here, not whole periods.
        const auto sine = Sin(PeriodsAt<T>(curve, x) - T(1.5707963267948966));
        return MulAddIfSingle(sine, T(curve.amplitude), T(curve.centre));
    };
}

// Adding a ValueAt overload for a curve is enough to move it to the double path in both transforms
// and fills.
template <class Curve> constexpr bool IsComputedInDouble = requires(Curve curve) { ValueAt(curve, 0.0); };

template <class Curve, class Value> void PutValueAt(const Curve& curve, Value& out, double x)
{
    const auto value = Value(ValueAt(curve, x));
    // The Gaussian is added to what the array already holds, so its output must be initialized
    // beforehand; other curves overwrite.
    out = IsOneOf<Curve, ZGaussianCurve> ? out + value : value;
}

template <class Curve, class Value> void TransformCurve(const Curve& curve, Value* out, const Value* in, int32_t count)
{
    if constexpr (IsOneOf<Curve, ZConstantCurve>)
        ForEach(out, count, [=](int64_t i) { out[i] = Value(curve.value); });
    else if constexpr (IsOneOf<Curve, ZLinearCurve>)
        ScaleThenOffset(out, in, count, Value(curve.slope), Value(curve.offset));
    else if constexpr (IsComputedInDouble<Curve>)
        ForEach(out, count, [=](int64_t i) { PutValueAt(curve, out[i], in[i]); });
    else
        Map(out, count, FormulaOf<Value>(curve), in);
}

// How many positions of a fill the first piece takes: those up to the split.
int32_t CountBeforeSplit(double split, double start, double step, int32_t count)
{
    // The negated comparison also catches NaN, which leaves the whole fill to the second piece.
    if (!(start < split) || count <= 0)
        return 0;
    // With start 0, step 0.25 and split 1 this gives 4 + 1 = 5, so the position on the split goes
    // to the first piece, unlike in a transform. The limit applies before the conversion because a
    // tiny step can make the quotient too large for int32_t.
    return step > 0 ? int32_t(Min(Floor((split - start) / step) + 1, double(count))) : count;
}

template <class Curve, class Value>
void FillCurve(const Curve& curve, Value* out, double start, double step, int32_t count)
{
    if constexpr (IsOneOf<Curve, ZConstantCurve>) {
        TransformCurve(curve, out, out, count);
    } else if constexpr (IsOneOf<Curve, ZLinearCurve>) {
        // Equal steps in x are equal steps in value, so the ramp runs over the values themselves.
        FillRamp(out, count, MulAdd(curve.slope, start, curve.offset), curve.slope * step);
    } else if constexpr (IsOneOf<Curve, ZSplitQuarticCurve, ZSplitPowerShapeCurve>) {
        const int32_t first = CountBeforeSplit(curve.split, start, step, count);
        FillCurve(curve.first, out, start, step, first);
        // Rounding may leave the next position a hair below the split, where a power shape has no value.
        FillCurve(
            curve.second, out + first, first > 0 ? Max(curve.split, start + first * step) : start, step, count - first);
    } else if constexpr (IsComputedInDouble<Curve>) {
        Curve copy = curve;
        // Moving the shift into the start saves an addition per element; the copy's shift must
        // then be 0, or it would count twice.
        if constexpr (IsOneOf<Curve, ZQuarticCurve>) {
            start += copy.shift;
            copy.shift = 0;
        }
        for (int32_t i = 0; i < count; ++i, start += step)
            PutValueAt(copy, out[i], start);
    } else {
        // For these kinds a step below 1e-10 counts as none, and the whole fill takes the value at
        // start.
        const bool standsStill = IsOneOf<Curve, ZPowerShapeCurve, ZStairsCurve, ZSineCurve> && Abs(step) < 1e-10;
        // The positions are rounded to Value before the formula sees them, unlike in the double
        // loop above.
        FillRamp(out, count, start, standsStill ? 0 : step);
        TransformCurve(curve, out, out, count);
    }
}

template <class... Curves> struct AllCurveKernels {
    // The float kernels of all curves come first, then the double ones, in the order of Curves;
    // the set's layout has to match.
    static constexpr ZCurveKernelSet<Curves...> set = {
        ZCurveKernels<Curves, float>{FillCurve<Curves, float>, TransformCurve<Curves, float>}...,
        ZCurveKernels<Curves, double>{FillCurve<Curves, double>, TransformCurve<Curves, double>}...,
    };
};

} // namespace
