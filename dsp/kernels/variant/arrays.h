/*
 * Provides the array loops behind the kernels, in two forms. ForEach runs a scalar round per index
 * and leaves the vectors to the compiler; MapPairs applies a vector formula where neighbouring
 * numbers belong together, as in complex numbers or plane vectors, and handles the leftover pairs
 * itself. The kernels below are thin formulas over one of the two, except for the ramp, which
 * carries its position from one element to the next. Put chooses at compile time between adding to
 * an output and replacing it.
 */
#pragma once
#include "dsp/kernels/variant/lanes.h"

// All elements of a call follow the same formula, so a loop may be cut anywhere.

namespace {

// A plain loop that writes out[i], for the compiler to turn into vectors. Arrays are the same or apart, so no round
// depends on another. A vector that straddles two cache lines costs twice, so long loops first go up to a boundary.
[[gnu::always_inline]] inline void ForEach(const auto* out, int32_t count, auto round)
{
    // The negated address modulo the vector size is the distance to the next boundary. With
    // 32-byte vectors and floats at an address 20 bytes past one, that is 12 bytes, or 3 single
    // rounds.
    const int32_t head = count >= 256 ? -uintptr_t(out) % VectorBytes / sizeof *out : 0;
    for (int64_t i = 0; i < head; ++i)
        round(i);
#pragma GCC ivdep
#pragma GCC unroll 4
    for (int64_t i = head; i < count; ++i)
        round(i);
}

// out = formula(inputs...) for vectors that hold whole pairs of numbers.
template <class Value> [[gnu::flatten]] void MapPairs(Value* out, int32_t pairs, auto formula, const auto*... inputs)
{
    constexpr int32_t lanes = VectorBytes / sizeof(Value);
    // Widened before doubling, so a large number of pairs can't overflow.
    const int64_t count = 2 * int64_t(pairs);
    int64_t i = 0;
#pragma GCC unroll 4
    for (; i <= count - lanes; i += lanes)
        Store(out + i, formula(Load(inputs + i)...));
    // The leftover pairs go through the same formula in the two lowest lanes, with the others
    // zero. Five pairs in vectors of eight floats make one full vector and one round here.
    for (; i < count; i += 2) {
        const Vector<Value> last = formula(Vector<Value>{inputs[i], inputs[i + 1]}...);
        out[i] = last[0];
        out[i + 1] = last[1];
    }
}

void NegateFloats(float* values, int32_t count)
{
    ForEach(values, count, [=](int64_t i) { values[i] = -values[i]; });
}

// Returns the position after the last element, so a caller can continue the ramp in another call.
// The sum stays in double; rounding to Value touches just the stored number.
template <class Value> double FillRamp(Value* out, int32_t count, double start, double step)
{
#pragma GCC unroll 4
    for (int32_t i = 0; i < count; ++i, start += step)
        out[i] = Value(start);
    return start;
}

void ClampFloats(float* out, const float* in, int32_t count, float low, float high)
{
    ForEach(out, count, [=](int64_t i) { out[i] = Clamp(in[i], low, high); });
}

void DeinterleaveStereo(float* left, float* right, const float* interleaved, int32_t count)
{
    // count is the number of interleaved samples, not of frames: 6 gives 3 rounds, and an odd last
    // sample is ignored.
    ForEach(left, count / 2, [=](int64_t i) {
        left[i] = interleaved[2 * i];
        right[i] = interleaved[2 * i + 1];
    });
}

void AddScaled(float* sum, const float* in, int32_t count, float gain)
{
    ForEach(sum, count, [=](int64_t i) { sum[i] = MulAdd(in[i], gain, sum[i]); });
}

void OffsetThenScale(float* out, const float* in, int32_t count, float offset, float scale)
{
    ForEach(out, count, [=](int64_t i) { out[i] = (in[i] + offset) * scale; });
}

template <class Value> void ScaleThenOffset(Value* out, const Value* in, int32_t count, Value scale, Value offset)
{
    ForEach(out, count, [=](int64_t i) { out[i] = MulAdd(in[i], scale, offset); });
}

template <bool Accumulate> void Put(float& out, float value)
{
    out = Accumulate ? out + value : value;
}

template <bool Accumulate> void ScaleToBoth(float* left, float* right, const float* in, int32_t count, float gain)
{
    ForEach(left, count, [=](int64_t i) {
        // Computed before either write, so the input may be the same array as one of the outputs.
        const float value = in[i] * gain;
        Put<Accumulate>(right[i], value);
        Put<Accumulate>(left[i], value);
    });
}

template <bool Accumulate> void MultiplyToBoth(float* left, float* right, const float* a, const float* b, int32_t count)
{
    ForEach(left, count, [=](int64_t i) {
        const float value = a[i] * b[i];
        Put<Accumulate>(right[i], value);
        Put<Accumulate>(left[i], value);
    });
}

void WeightedSum(float* out, const float* a, const float* b, int32_t count, float gainA, float gainB)
{
    ForEach(out, count, [=](int64_t i) { out[i] = MulAdd(a[i], gainA, b[i] * gainB); });
}

// Multiplies a by the conjugate of b, with the real part in even lanes and the imaginary part in
// odd ones. For a = 1 + 2i and b = 3 + 4i the result is (3 + 8) + (6 - 4)i = 11 + 2i.
void MultiplyConjugate(float* out, const float* a, const float* b, int32_t count)
{
    const auto multiply = [](Floats a, Floats b) {
        const Words lane = LaneNumbers();
        const Floats real = __builtin_shuffle(a, lane & ~1u), imaginary = __builtin_shuffle(a, lane | 1);
        // Shifting the lane number by 31 leaves a sign bit in odd lanes, which negates the
        // imaginary part of b.
        return MulAdd(real, Floats(Words(b) ^ lane << 31), imaginary * __builtin_shuffle(b, lane ^ 1));
    };
    MapPairs(out, count, multiply, a, b);
}

template <class Value> void FourthPower(Value* out, const Value* in, int32_t count)
{
    ForEach(out, count, [=](int64_t i) { out[i] = in[i] * in[i] * in[i] * in[i]; });
}

// How much of each input goes into one output.
struct StereoWeights {
    float left, right;
};

void MixStereoPanWidth(float* outLeft, float* outRight, const float* inLeft, const float* inRight, int32_t count,
    float gain, float pan, float width, bool accumulate, const float* envelope)
{
    // Makes same² + other² equal 1, up to rounding, for every finite width of moderate size. Width
    // 1 gives 1 and 0, which leaves the channels apart; width 0 gives 0.707 for both, which is
    // mono.
    const float scale = 0.5f / __builtin_sqrtf(MulAdd(width * width, 0.5f, 0.5f));
    const float same = (width + 1) * scale;
    const float other = (1 - width) * scale;
    const auto afterWidth = [=](float left, float right) {
        return StereoWeights{MulAdd(same, left, other * right), MulAdd(other, left, same * right)};
    };
    // Pan moves one channel towards the other side and leaves the other channel in place. At -1
    // the left output gets both channels and the right one nothing; at 0.25 the left channel
    // splits into 0.75 and 0.25. Values beyond -1..1 would make a weight negative.
    const StereoWeights toLeft = pan < 0 ? afterWidth(gain, -pan * gain) : afterWidth((1 - pan) * gain, 0);
    const StereoWeights toRight = pan < 0 ? afterWidth(0, (1 + pan) * gain) : afterWidth(pan * gain, gain);

    // Both choices are template arguments, so the loop holds no branch, and a null envelope is
    // never read.
    const auto mix = [=]<bool Accumulate, bool HasEnvelope>() {
        ForEach(outLeft, count, [=](int64_t i) {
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
    ForEach(out, count, [=](int64_t i) {
        const double x = in[2 * i], y = in[2 * i + 1];
        // The lower limit prevents division by zero, so a zero vector stays zero. Vectors shorter
        // than 1e-5 don't reach unit length: (3e-6, 4e-6) becomes (0.3, 0.4).
        const double scale = 1 / __builtin_sqrt(Max(MulAdd(x, x, y * y), 1e-10));
        out[2 * i] = x * scale;
        out[2 * i + 1] = y * scale;
    });
}

void PerpendicularPlaneVectors(double* out, const double* in, int32_t count)
{
    const auto turn = [](Doubles pairs) {
        // Seen as 32-bit words, a double spans two lanes, so flipping bit 1 of the lane number
        // swaps the two doubles of a pair.
        const Words swapped = __builtin_shuffle(Words(pairs), LaneNumbers() ^ 2);
        // Word 1 of each four holds the sign of the first double. The comparison gives all ones
        // there, and the shift keeps the top bit: (3, 4) becomes (-4, 3).
        return Doubles(swapped ^ Words(LaneNumbers() % 4 == 1) << 31);
    };
    MapPairs(out, count, turn, in);
}

} // namespace
