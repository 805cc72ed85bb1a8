#pragma once
#include "dsp/kernels/variant/lanes.h"

// Exp, Log, Pow, Sin and Cos. Vectors of AVX2 and AVX-512 take the approximations below, after the Cephes library;
// single numbers and the lanes of SSE2 take the C library.

namespace {

template <class V> constexpr bool IsApproximated = HasFma && IsVector<V>;

inline float Exp(float x)
{
    return __builtin_expf(x);
}
inline double Exp(double x)
{
    return __builtin_exp(x);
}
inline float Log(float x)
{
    return __builtin_logf(x);
}
inline double Log(double x)
{
    return __builtin_log(x);
}
inline float Pow(float base, float exponent)
{
    return __builtin_powf(base, exponent);
}
inline double Pow(double base, double exponent)
{
    return __builtin_pow(base, exponent);
}
inline float Sin(float x)
{
    return __builtin_sinf(x);
}
inline double Sin(double x)
{
    return __builtin_sin(x);
}
inline float Cos(float x)
{
    return __builtin_cosf(x);
}

#ifndef __AVX2__

template <class V> V Exp(V x)
{
    return PerLane([](auto lane) { return Exp(lane); }, x);
}
template <class V> V Log(V x)
{
    return PerLane([](auto lane) { return Log(lane); }, x);
}
template <class V> V Sin(V x)
{
    return PerLane([](auto lane) { return Sin(lane); }, x);
}
template <class V> V Cos(V x)
{
    return PerLane([](auto lane) { return Cos(lane); }, x);
}

template <class V> V Pow(V base, V exponent)
{
    return PerLane([](auto b, auto e) { return Pow(b, e); }, base, exponent);
}

#else

constexpr float Infinity = __builtin_inff();

// From the limit on the exponential is infinite, and 0 from its negative down.
template <class V> V WithLimitsOfExp(V result, V x, auto limit)
{
    if (AllBelow(Abs(x), Spread<V>(limit))) [[likely]]
        return result;
    return Abs(x) < limit ? result : x > 0 ? V() + Infinity : x < 0 ? V() : x;
}

inline Floats Exp(Floats x)
{
    // x = n ln 2 + r, with ln 2 in two parts. Then the Taylor series of exp(r) - 1.
    const Floats n = Round<_MM_FROUND_NINT>(x * 1.442695f);
    const Floats r = MulAdd(n, 0.00021219444f, MulAdd(n, -0.693359375f, x));
    const Floats r2 = r * r;
    Floats series = MulAdd(MulAdd(r, 0.0001984127f, 0.0013888889f), r2 * r2, MulAdd(r, 0.16666667f, 0.5f));
    series = MulAdd(MulAdd(MulAdd(r, 0.008333334f, 0.041666668f), r2, series), r2, r);
    const auto twoToN = Floats(Words(n + (0x1p23f + 127)) << 23);
    return WithLimitsOfExp(MulAdd(series, twoToN, twoToN), x, 87.3f);
}

inline Doubles Exp(Doubles x)
{
    const Doubles n = Round<_MM_FROUND_NINT>(x * 1.4426950408889634);
    const Doubles r = MulAdd(n, -1.4286068203094173e-6, MulAdd(n, -0.693145751953125, x));
    const Doubles r2 = r * r;
    const Doubles r4 = r2 * r2;
    const Doubles high = MulAdd(MulAdd(r, 1.0 / 6227020800, 1.0 / 479001600), r4,
        MulAdd(MulAdd(r, 1.0 / 39916800, 1.0 / 3628800), r2, MulAdd(r, 1.0 / 362880, 1.0 / 40320)));
    const Doubles low = MulAdd(MulAdd(MulAdd(r, 1.0 / 5040, 1.0 / 720), r2, MulAdd(r, 1.0 / 120, 1.0 / 24)), r4,
        MulAdd(MulAdd(r, 1.0 / 6, 0.5), r2, r));
    const auto twoToN = Doubles(LongWords(n + (0x1p52 + 1023)) << 52);
    return WithLimitsOfExp(MulAdd(MulAdd(high, r4 * r4, low), twoToN, twoToN), x, 708.39);
}

// Denormal numbers count as 0.
template <class V> V WithLimitsOfLog(V result, V x, auto largestDenormal, auto notANumber)
{
    const V infinity = V() + Infinity;
    if (AllBelow(Spread<V>(largestDenormal), x) & AllBelow(x, infinity)) [[likely]]
        return result;
    return Abs(x) <= largestDenormal ? -infinity : x < 0 ? Spread<V>(notANumber) : x < infinity ? result : x;
}

inline Floats Log(Floats x)
{
    // x = 2^k (1 + z), with 1 + z above sqrt(1/2) and up to twice that.
    constexpr uint32_t lowestMantissa = 0x3F3504F4;
    const Words bits = Words(x) - lowestMantissa;
    const Floats k = ToFloat(Ints(bits) >> 23);
    const Floats z = Floats((bits & 0x7FFFFF) + lowestMantissa) - 1.0f;
    const Floats z2 = z * z;
    const Floats z4 = z2 * z2;
    Floats p = MulAdd(z, -0.24999994f, 0.3333333f) + z4 * z4 * 0.070376836f;
    p = MulAdd(MulAdd(z, -0.16668057f, 0.20000714f), z2, p);
    p = MulAdd(MulAdd(MulAdd(z, -0.1151461f, 0.116769984f), z2, MulAdd(z, -0.12420141f, 0.14249323f)), z4, p);
    const Floats small = MulAdd(z2, -0.5f, z) + MulAdd(k, -0.00021219444f, z * z2 * p);
    return WithLimitsOfLog(
        MulAdd(k, 0.693359375f, small), x, __FLT_MIN__ - __FLT_DENORM_MIN__, __builtin_nanf("0x101"));
}

inline Doubles Log(Doubles x)
{
    constexpr uint64_t lowestMantissa = 0x3FE6A09E667F3BCE;
    const LongWords bits = LongWords(x) + ((1023ul << 52) - lowestMantissa);
    // AVX2 can't convert 64-bit integers: the exponent is set into the low bits of 2^52.
    const Doubles k = Doubles(bits >> 52 | LongWords(Spread<Doubles>(0x1p52))) - (0x1p52 + 1023);
    const Doubles z = Doubles((bits & ((1ul << 52) - 1)) + lowestMantissa) - 1.0;
    const Doubles z2 = z * z;
    const Doubles z4 = z2 * z2;
    const Doubles p = MulAdd(MulAdd(z, 4.705791198788817, 14.498922534161093), z2,
        MulAdd(MulAdd(z, 0.00010187566380458093, 0.497494994976747), z4,
            MulAdd(z, 17.936867850781983, 7.708387337558854)));
    const Doubles q = MulAdd(MulAdd(z, 45.227914583753225, 82.98752669127767), z2,
        MulAdd(z + 11.287358718916746, z4, MulAdd(z, 71.15447506185639, 23.125162012676533)));
    const Doubles small = MulAdd(z2, -0.5, z) + MulAdd(k, -2.1219444005469057e-4, z2 * z * p / q);
    return WithLimitsOfLog(MulAdd(k, 0.693359375, small), x, __DBL_MIN__ - __DBL_DENORM_MIN__, __builtin_nan("0x101"));
}

// NaN for every negative base, and for 0 to the power of 0.
template <class V> V Pow(V base, V exponent)
{
    return Exp(exponent * Log(base));
}

// A sine is found from its angle as a whole number of quarter turns and a rest of at most pi/4. Even quarters take a
// series for the sine of the rest, odd ones a series for its cosine. The two series have the same form, so each lane
// picks its coefficients and only one is evaluated.

// `whole` is that number, and `bits` holds it in its lowest bits. pi/2 comes in three parts.
inline Floats SineOfQuarters(Floats angle, Floats whole, Words bits)
{
    const Floats r = MulAdd(
        whole, -2 * 3.77489506e-8f, MulAdd(whole, -2 * 2.41875648e-4f, MulAdd(whole, -2 * 0.78515625f, angle)));
    const Floats r2 = r * r;
    const auto pick = [=](float sine, float cosine) { return Pick(bits, sine, cosine, sine, cosine); };
    const Floats series = MulAdd(r2 * r2, pick(-1.95152956e-4f, 2.44331568e-5f),
        MulAdd(r2, pick(8.33216123e-3f, -1.38873165e-3f), pick(-0.166666552f, 4.16666456e-2f)));
    const auto isCosine = Ints(bits << 31) < 0;
    const Floats start = isCosine ? MulAdd(r2, -0.5f, 1.0f) : r;
    // Adding 0 keeps the sine of -0 negative.
    const Floats value = start + MulAdd(isCosine ? r2 : r, r2, 0.0f) * series;
    return Floats(Words(value) ^ Words(Pick(bits, 0.0f, 0.0f, -0.0f, -0.0f)));
}

inline Doubles SineOfQuarters(Doubles angle, Doubles whole, LongWords bits)
{
    const Doubles r = MulAdd(whole, -2 * 3.061616997868383e-17,
        MulAdd(whole, -2 * 7.946627356147928e-9, MulAdd(whole, -2 * 0.7853981554508209, angle)));
    const Doubles r2 = r * r;
    const Doubles r4 = r2 * r2;
    const auto pick = [=](double sine, double cosine) { return Pick(bits, sine, cosine); };
    const Doubles low = MulAdd(
        r2, pick(0.008333333333322118, -0.0013888888888873056), pick(-0.1666666666666663, 0.041666666666666595));
    const Doubles middle = MulAdd(
        r2, pick(2.7557313621385722e-6, -2.755731417929674e-7), pick(-1.984126982958954e-4, 2.4801587288851704e-5));
    const Doubles high = MulAdd(
        r2, pick(1.5896230157654656e-10, -1.1358536521387682e-11), pick(-2.5050747762857807e-8, 2.087570084197473e-9));
    const Doubles series = MulAdd(middle, r4, MulAdd(high, r4 * r4, low));
    const auto isCosine = Longs(bits << 63) < 0;
    const Doubles start = isCosine ? MulAdd(r2, -0.5, 1.0) : r;
    const Doubles value = MulAdd(MulAdd(isCosine ? r2 : r, r2, 0.0), series, start);
    return Doubles(LongWords(value) ^ (bits >> 1 << 63));
}

// The sine of the angle moved on by 0 or 1 quarter turns. Finite angles of 2^30 quarter turns and more count as 0; the
// others give NaN.
template <uint32_t Shift> Floats ShiftedSine(Floats angle)
{
    const Floats quarters = angle * (1.27323949f / 2);
    if (AllBelow(Abs(quarters), Spread<Floats>(0x1p22f))) [[likely]] {
        // The sum is rounded to a whole number, which it holds in its lowest bits. With the last bit of the
        // mantissa set beforehand, halves go away from zero.
        const Floats sum = Floats(Words(quarters) | 1) + 0x1.8p23f;
        return SineOfQuarters(angle, sum - 0x1.8p23f, Words(sum) + Shift);
    }
    // The same for angles too large for that sum.
    const Words magnitude = (Words(ToInt(Abs(quarters) * 2)) + 1) / 2;
    const Words bits = quarters < 0 ? -magnitude : magnitude;
    const Floats atZero = Shift ? 1 + (angle - angle) : angle * 0;
    return Abs(quarters) < 0x1p30f ? SineOfQuarters(angle, ToFloat(Ints(bits)), bits + Shift) : atZero;
}

inline Floats Sin(Floats x)
{
    return ShiftedSine<0>(x);
}

inline Floats Cos(Floats x)
{
    return ShiftedSine<1>(x);
}

inline Doubles Sin(Doubles angle)
{
    const Doubles quarters = angle * (1.2732395447351628 / 2);
    const Doubles sum = Doubles(LongWords(quarters) | 1) + 0x1.8p52;
    const Doubles sine = SineOfQuarters(angle, sum - 0x1.8p52, LongWords(sum));
    constexpr double limit = 0x1p30 - 0.5;
    if (AllBelow(Abs(quarters), Spread<Doubles>(limit))) [[likely]]
        return sine;
    return Abs(quarters) < limit ? sine : angle * 0;
}

#endif

} // namespace
