/*
 * Reads sample arrays at fractional places, along straight lines or cubic curves, and steps phases
 * in fixed point. A reader splits a place into a whole index and a fraction, gives LoadNeighbours
 * a function that finds the first of four samples, and passes them to Interpolate. RenderWavetable
 * counts phases in 32 bits, InterpolateAtPositions positions in 64. The latter checks no bounds,
 * so ResampleCubic has to limit the count first.
 */
#pragma once
#include "dsp/kernels/variant/arrays.h"
#include "dsp/kernels/wavetable.h"

// Reading between samples: wavetables and the resampler.

namespace {

// Four samples in a row; the place that is read lies between "from" and "to".
template <class V> struct Neighbours {
    V before, from, to, after;
};

// `find` gives for a lane the address of its first neighbour. One load for each lane and a transposition are quicker
// than four gathers.
template <class V> Neighbours<V> LoadNeighbours(auto find)
{
    if constexpr (IsVector<V>) {
        // Row n holds the samples of lane n in its lowest 16 bytes, those of lane n + 4 in the
        // next. Unpacking stays within 16 bytes, so the lanes come out in order: a0 c0 a1 c1 and
        // b0 d0 b1 d1 give a0 b0 c0 d0.
        const auto row = [&](int32_t lane) {
            const auto four = [&](int32_t group) { return _mm_loadu_ps(find(4 * group + lane)); };
#if defined(__AVX512F__)
            const __m512 low = _mm512_insertf32x4(_mm512_castps128_ps512(four(0)), four(1), 1);
            return _mm512_insertf32x4(_mm512_insertf32x4(low, four(2), 2), four(3), 3);
#elif defined(__AVX2__)
            return _mm256_set_m128(four(1), four(0));
#else
            return four(0);
#endif
        };
        const V a = row(0), b = row(1), c = row(2), d = row(3);
        const V lowAc = SIMD(unpacklo_ps)(a, c), lowBd = SIMD(unpacklo_ps)(b, d);
        const V highAc = SIMD(unpackhi_ps)(a, c), highBd = SIMD(unpackhi_ps)(b, d);
        return {SIMD(unpacklo_ps)(lowAc, lowBd), SIMD(unpackhi_ps)(lowAc, lowBd), SIMD(unpacklo_ps)(highAc, highBd),
            SIMD(unpackhi_ps)(highAc, highBd)};
    } else {
        const float* samples = find(0);
        return {samples[0], samples[1], samples[2], samples[3]};
    }
}

// A straight line, or the Catmull-Rom spline.
template <bool Cubic, class V> V Interpolate(const Neighbours<V>& samples, V t)
{
    const auto [before, from, to, after] = samples;
    if constexpr (!Cubic)
        return MulAddIfSingle(t, to - from, from);
    // The curve gives `from` at t = 0 and `to` at t = 1. For samples 0, 0, 1, 1 and t = 0.5 it is
    // 0.25 + 0.375 - 0.125 = 0.5.
    const V c1 = (to - before) * 0.5f;
    const V c2 = MulAddIfSingle(MulAddIfSingle(from, 5.0f, after), -0.5f, to + to + before);
    const V c3 = (MulAddIfSingle(from - to, 3.0f, -before) + after) * 0.5f;
    return MulAddIfSingle(t, c1, MulAddIfSingle(t, t * t * c3, t * t * c2)) + from;
}

// The entry is the index of `before`, so the place lies between guarded[entry + 1] and
// guarded[entry + 2]. Four samples are loaded even for a straight line: three past the highest
// entry must be readable.
template <bool Cubic, class V> V ReadEntry(const ZWavetable& wavetable, auto entry, V fraction)
{
    const auto find = [&](int32_t lane) {
        if constexpr (IsVector<V>)
            return wavetable.guarded + uint32_t(entry[lane]);
        else
            return wavetable.guarded + entry;
    };
    return Interpolate<Cubic>(LoadNeighbours<V>(find), fraction);
}

template <bool Cubic> void ReadWavetable(const ZWavetable& wavetable, float* out, const float* phase, int32_t count)
{
    const auto read = [&](auto x) {
        const auto position = x * float(ZWavetable::Size);
        const auto entry = ToInt(position);
        // The mask wraps phases past one period, for which Size must be a power of two. NaN
        // becomes entry 0 with a fraction of NaN.
        return ReadEntry<Cubic>(wavetable, entry & (ZWavetable::Size - 1), position - ToFloat(entry));
    };
    Map(out, count, read, phase);
}

// A phase accumulator wraps around after one period. Its upper bits are an entry of the wavetable.
constexpr double AccumulatorPeriod = 4294967295.0;
constexpr int32_t FractionBits = 19;

uint32_t ToAccumulator(double phase)
{
    // The signed 64-bit step lets negative phases wrap: -0.25 becomes -1073741823, then
    // 3221225473, about 0.75. Casting a negative number straight to unsigned would be undefined.
    return uint32_t(_mm_cvttsd_si64(_mm_set_sd((phase - __builtin_trunc(phase)) * AccumulatorPeriod)));
}

double ToPhase(uint32_t accumulator)
{
    return accumulator * (1 / AccumulatorPeriod);
}

double FillPhaseRamp(float* out, double start, double increment, int32_t count)
{
    uint32_t accumulator = ToAccumulator(start);
    const uint32_t step = ToAccumulator(increment);
    for (int32_t i = 0; i < count; ++i, accumulator += step)
        out[i] = float(ToPhase(accumulator));
    return float(accumulator) * 0x1p-32f;
}

// Here all that doesn't fill a whole vector is single.
template <bool Cubic>
[[gnu::flatten]] double RenderWavetable(
    const ZWavetable& wavetable, float* out, double start, double increment, int32_t count)
{
    constexpr int32_t fractionMask = (1 << FractionBits) - 1;
    constexpr float fractionUnit = 1.0f / (1 << FractionBits);
    uint32_t accumulator = ToAccumulator(start);
    const uint32_t step = ToAccumulator(increment);
    int32_t i = 0;
    for (; i < count / FloatLanes * FloatLanes; i += FloatLanes, accumulator += FloatLanes * step) {
        const Words lanes = accumulator + LaneNumbers() * step;
        // An accumulator of 0xC0000 is entry 1 with a fraction of 0.5.
        const Floats fraction = ToFloat(Ints(lanes & fractionMask)) * fractionUnit;
        Store(out + i, ReadEntry<Cubic>(wavetable, lanes >> FractionBits, fraction));
    }
    for (; i < count; ++i, accumulator += step)
        out[i] = ReadEntry<Cubic>(
            wavetable, accumulator >> FractionBits, float(accumulator & fractionMask) * fractionUnit);
    return ToPhase(accumulator);
}

// Positions and steps have 32 bits of fraction, so that a long block doesn't drift. All positions lie in the source.
[[gnu::flatten]] void InterpolateAtPositions(
    float* out, int32_t count, const float* source, uint64_t start, uint64_t step)
{
    // The whole part is the index of `from`. Positions below 1 therefore read source[-1], and the
    // last sample read is two past the whole part.
    const auto find = [=](int32_t i) { return source + ((start + i * step) >> 32) - 1; };
    // Lanes beyond the given number read what the first lane reads.
    const auto interpolateVector = [=](int32_t i, int32_t lanes) {
        const Words bits = uint32_t(start + i * step) + LaneNumbers() * uint32_t(step);
        // The conversion is for signed numbers, so the top bit is added separately: 0xC0000000
        // gives 2^30 + 2^31, a fraction of 0.75.
        const Floats fraction = ToFloat(Ints(bits << 1 >> 1)) + (Ints(bits) < 0 ? 0x1p31f : 0.0f);
        const auto neighbours = LoadNeighbours<Floats>([=](int32_t lane) { return find(lane < lanes ? i + lane : i); });
        return Interpolate<true>(neighbours, fraction * 0x1p-32f);
    };
    const int32_t end = EndOfVectors<float>(count);
    int32_t i = 0;
    for (; i <= end - FloatLanes; i += FloatLanes)
        Store(out + i, interpolateVector(i, FloatLanes));
#ifdef __AVX2__
    if (i < end)
        StorePart(out + i, interpolateVector(i, end - i), (end - i) * sizeof(float));
#endif
    for (i = end; i < count; ++i) {
        const auto neighbours = LoadNeighbours<float>([=](int32_t) { return find(i); });
        out[i] = Interpolate<true>(neighbours, float(uint32_t(start + i * step)) * 0x1p-32f);
    }
}

void ResampleCubic(float* out, int32_t count, const float* source, int32_t lastIndex, double position, double step)
{
    int32_t usable = 0;
    // NaN fails these comparisons and gives zeros. The limits also keep both products within 64
    // bits.
    if (count > 0 && position >= 0 && position < lastIndex && step >= 0 && step < 0x1p31) {
        const auto start = uint64_t(position * 0x1p32);
        const auto increment = uint64_t(step * 0x1p32);
        const uint64_t room = (uint64_t(lastIndex) << 32) - start;
        // A sample is read only if the position one step further is still at most lastIndex. With
        // lastIndex 10, position 0 and step 4, those at 0 and 4 are read and the rest are 0. Steps
        // below 2^-32 become 0 and must not reach the division.
        usable = increment == 0 ? count : int32_t(Min(uint64_t(count), room / increment));
        InterpolateAtPositions(out, usable, source, start, increment);
    }
    for (int32_t i = usable; i < count; ++i)
        out[i] = 0;
}

} // namespace
