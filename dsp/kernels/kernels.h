#pragma once
#include "dsp/kernels/kernel_table.h"

// Loops over arrays of numbers, each in the variant for this processor: SSE2, AVX2 or AVX-512.
//
//     ScaleThenOffset(values, values, count, maximum - minimum, minimum);
//
// A count of 0 or less does nothing. Arrays need no alignment. An output may be the very same array as an input, but
// may not overlap it otherwise. Kernels allocate nothing, keep nothing and run on any thread. The variants may differ
// in the last bits, and so may the last three elements of a call from those before them.

enum class ZInstructionSet : int32_t;
const ZKernelTable& GetKernelsFor(ZInstructionSet level);

// The table for this processor.
const ZKernelTable& GetKernels();

// Calls one entry of this processor's table.
template <auto Entry> struct ZKernel;
template <class Result, class... Arguments, Result (*ZKernelTable::*Entry)(Arguments...)> struct ZKernel<Entry> {
    Result operator()(Arguments... arguments) const { return (GetKernels().*Entry)(arguments...); }
};

// (values, count)
constexpr ZKernel<&ZKernelTable::negateFloats> NegateFloats;
// (out, count, start, step): a running sum in double. Gives the value after the last.
constexpr ZKernel<&ZKernelTable::fillRamp> FillRamp;
constexpr ZKernel<&ZKernelTable::fillRampDouble> FillRampDouble;
// (out, in, count, low, high): NaN stays NaN; low wins over high.
constexpr ZKernel<&ZKernelTable::clampFloats> ClampFloats;
// (left, right, interleaved, count): the count is that of the interleaved floats. Not in place.
constexpr ZKernel<&ZKernelTable::deinterleaveStereo> DeinterleaveStereo;
// (sum, in, count, gain)
constexpr ZKernel<&ZKernelTable::addScaled> AddScaled;
// (out, in, count, offset, scale)
constexpr ZKernel<&ZKernelTable::offsetThenScale> OffsetThenScale;
// (out, in, count, scale, offset)
constexpr ZKernel<&ZKernelTable::scaleThenOffset> ScaleThenOffset;
constexpr ZKernel<&ZKernelTable::scaleThenOffsetDouble> ScaleThenOffsetDouble;
// (left, right, in, count, gain): one signal into both channels.
constexpr ZKernel<&ZKernelTable::scaleToBoth> ScaleToBoth;
constexpr ZKernel<&ZKernelTable::addScaledToBoth> AddScaledToBoth;
// (left, right, a, b, count): the product of two signals into both channels.
constexpr ZKernel<&ZKernelTable::multiplyToBoth> MultiplyToBoth;
constexpr ZKernel<&ZKernelTable::addProductToBoth> AddProductToBoth;
// (out, a, b, count, gainA, gainB)
constexpr ZKernel<&ZKernelTable::weightedSum> WeightedSum;
// (out, a, b, count): a times the conjugate of b, for count pairs of real and imaginary part.
constexpr ZKernel<&ZKernelTable::multiplyConjugate> MultiplyConjugate;
// (out, in, count)
constexpr ZKernel<&ZKernelTable::fourthPower> FourthPower;
constexpr ZKernel<&ZKernelTable::fourthPowerDouble> FourthPowerDouble;
// (outLeft, outRight, inLeft, inRight, count, gain, pan, width, accumulate, envelope): width 1 keeps the channels, 0
// mixes them to mono at equal power, -1 swaps them; then pan -1..1 moves one side over to the other. The envelope holds
// a gain for each frame, or is null.
constexpr ZKernel<&ZKernelTable::mixStereoPanWidth> MixStereoPanWidth;

// (out, in, count) for count pairs (x, y): to length 1. A length below 1e-5 counts as 1e-5, so zero stays zero.
constexpr ZKernel<&ZKernelTable::normalizePlaneVectors> NormalizePlaneVectors;
// (out, in, count): each pair (x, y) becomes (-y, x).
constexpr ZKernel<&ZKernelTable::perpendicularPlaneVectors> PerpendicularPlaneVectors;

// (out, count, source, lastIndex, position, step): reads source[-1] to source[lastIndex + 1] at most, with cubic
// interpolation; lastIndex is the number of frames less 2. Writes zeros from the first position whose successor lies
// beyond lastIndex, and only zeros when position or step is negative, NaN or 2^31 and more. Not in place.
constexpr ZKernel<&ZKernelTable::resampleCubic> ResampleCubic;
// Writes the positions start, start + step and so on, which have 32 bits of fraction, until one's successor lies beyond
// the limit: that one is still written, but not counted in "used". Gives the position after the last one written.
int64_t FillPositionsToLimit(
    int64_t* positions, int32_t count, int64_t start, int64_t step, int64_t limit, int32_t& used);

// (out, start, increment, count): phases of 0..1, both included, from a 32-bit accumulator. Gives the next start.
constexpr ZKernel<&ZKernelTable::fillPhaseRamp> FillPhaseRamp;
// (wavetable, out, start, increment, count): the wave along such a ramp. Gives the next start.
constexpr ZKernel<&ZKernelTable::renderWavetableLinear> RenderWavetableLinear;
constexpr ZKernel<&ZKernelTable::renderWavetableCubic> RenderWavetableCubic;
// (wavetable, out, phase, count): the wave at phases from 0 on; whole periods don't count.
constexpr ZKernel<&ZKernelTable::readWavetableLinear> ReadWavetableLinear;
constexpr ZKernel<&ZKernelTable::readWavetableCubic> ReadWavetableCubic;
// (wavetable, type, out, phase, param, shift, count, cubic): the parameter of sample i is param[i >> shift], so shift
// 30 makes one serve all. Not in place. An unknown type writes nothing.
constexpr ZKernel<&ZKernelTable::runOscillatorType> RunOscillatorType;

// For any curve of curve_records.h, and floats or doubles: the values at start, start + step and so on. The two-piece
// curves take the step as not negative; stairs, sines and power shapes take one below 1e-10 as 0.
template <class Curve, class Value>
void FillCurve(const Curve& curve, Value* out, double start, double step, int32_t count)
{
    GetKernels().FillCurve(curve, out, start, step, count);
}

// The values at the given positions.
template <class Curve, class Value> void TransformCurve(const Curve& curve, Value* out, const Value* in, int32_t count)
{
    GetKernels().TransformCurve(curve, out, in, count);
}
