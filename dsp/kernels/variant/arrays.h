#pragma once
#include "dsp/kernels/variant/lanes.h"

// Plain loops that the compiler turns into vectors. All elements of a call follow the same formula.

namespace {

// Arrays are the same or apart, so no round depends on another.
void ForEach(int32_t count, auto round)
{
#pragma GCC ivdep
#pragma GCC unroll 4
    for (int64_t i = 0; i < count; ++i)
        round(i);
}

void NegateFloats(float* values, int32_t count)
{
    ForEach(count, [=](int64_t i) { values[i] = -values[i]; });
}

template <class Value> double FillRamp(Value* out, int32_t count, double start, double step)
{
#pragma GCC unroll 4
    for (int32_t i = 0; i < count; ++i, start += step)
        out[i] = Value(start);
    return start;
}

void ClampFloats(float* out, const float* in, int32_t count, float low, float high)
{
    ForEach(count, [=](int64_t i) { out[i] = Clamp(in[i], low, high); });
}

void DeinterleaveStereo(float* left, float* right, const float* interleaved, int32_t count)
{
    ForEach(count / 2, [=](int64_t i) {
        left[i] = interleaved[2 * i];
        right[i] = interleaved[2 * i + 1];
    });
}

void AddScaled(float* sum, const float* in, int32_t count, float gain)
{
    ForEach(count, [=](int64_t i) { sum[i] = MulAdd(in[i], gain, sum[i]); });
}

void OffsetThenScale(float* out, const float* in, int32_t count, float offset, float scale)
{
    ForEach(count, [=](int64_t i) { out[i] = (in[i] + offset) * scale; });
}

template <class Value> void ScaleThenOffset(Value* out, const Value* in, int32_t count, Value scale, Value offset)
{
    ForEach(count, [=](int64_t i) { out[i] = MulAdd(in[i], scale, offset); });
}

template <bool Accumulate> void Put(float& out, float value)
{
    out = Accumulate ? out + value : value;
}

template <bool Accumulate> void ScaleToBoth(float* left, float* right, const float* in, int32_t count, float gain)
{
    ForEach(count, [=](int64_t i) {
        const float value = in[i] * gain;
        Put<Accumulate>(right[i], value);
        Put<Accumulate>(left[i], value);
    });
}

template <bool Accumulate> void MultiplyToBoth(float* left, float* right, const float* a, const float* b, int32_t count)
{
    ForEach(count, [=](int64_t i) {
        const float value = a[i] * b[i];
        Put<Accumulate>(right[i], value);
        Put<Accumulate>(left[i], value);
    });
}

void WeightedSum(float* out, const float* a, const float* b, int32_t count, float gainA, float gainB)
{
    ForEach(count, [=](int64_t i) { out[i] = MulAdd(a[i], gainA, b[i] * gainB); });
}

void MultiplyConjugate(float* out, const float* a, const float* b, int32_t count)
{
    ForEach(count, [=](int64_t i) {
        const float ar = a[2 * i], ai = a[2 * i + 1], br = b[2 * i], bi = b[2 * i + 1];
        out[2 * i] = MulAdd(ar, br, ai * bi);
        out[2 * i + 1] = MulAdd(-ar, bi, ai * br);
    });
}

template <class Value> void FourthPower(Value* out, const Value* in, int32_t count)
{
    ForEach(count, [=](int64_t i) { out[i] = in[i] * in[i] * in[i] * in[i]; });
}

// How much of each input goes into one output.
struct StereoWeights {
    float left, right;
};

void MixStereoPanWidth(float* outLeft, float* outRight, const float* inLeft, const float* inRight, int32_t count,
    float gain, float pan, float width, bool accumulate, const float* envelope)
{
    const float scale = 0.5f / __builtin_sqrtf(MulAdd(width * width, 0.5f, 0.5f));
    const float same = (width + 1) * scale;
    const float other = (1 - width) * scale;
    const auto afterWidth = [=](float left, float right) {
        return StereoWeights{MulAdd(same, left, other * right), MulAdd(other, left, same * right)};
    };
    const StereoWeights toLeft = pan < 0 ? afterWidth(gain, -pan * gain) : afterWidth((1 - pan) * gain, 0);
    const StereoWeights toRight = pan < 0 ? afterWidth(0, (1 + pan) * gain) : afterWidth(pan * gain, gain);

    const auto mix = [=]<bool Accumulate, bool HasEnvelope>() {
        ForEach(count, [=](int64_t i) {
            const float left = HasEnvelope ? inLeft[i] * envelope[i] : inLeft[i];
            const float right = HasEnvelope ? inRight[i] * envelope[i] : inRight[i];
            Put<Accumulate>(outLeft[i], MulAdd(left, toLeft.left, right * toLeft.right));
            Put<Accumulate>(outRight[i], MulAdd(left, toRight.left, right * toRight.right));
        });
    };
    if (accumulate)
        envelope ? mix.operator()<true, true>() : mix.operator()<true, false>();
    else
        envelope ? mix.operator()<false, true>() : mix.operator()<false, false>();
}

void NormalizePlaneVectors(double* out, const double* in, int32_t count)
{
    ForEach(count, [=](int64_t i) {
        const double x = in[2 * i], y = in[2 * i + 1];
        const double scale = 1 / __builtin_sqrt(Max(MulAdd(x, x, y * y), 1e-10));
        out[2 * i] = x * scale;
        out[2 * i + 1] = y * scale;
    });
}

void PerpendicularPlaneVectors(double* out, const double* in, int32_t count)
{
    ForEach(count, [=](int64_t i) {
        const double x = in[2 * i], y = in[2 * i + 1];
        out[2 * i] = -y;
        out[2 * i + 1] = x;
    });
}

} // namespace
