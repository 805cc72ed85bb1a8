// Compiled once for each instruction set.
#include "dsp/kernels/variant/curves.h"
#include "dsp/kernels/variant/fft.h"
#include "dsp/kernels/variant/oscillators.h"

// Gathers the kernels of one instruction set into a constant table of function pointers, through
// which callers such as ZRealFft reach them. FOR_THIS_SET must name the table differently in each
// compilation, as in ZKernelsSse2, so that all sets link into one program. A const object would be
// local to its file without extern, and constinit has the table filled before any constructor of a
// static object runs. Several entries are instances of one template, picked by type or by a flag.
extern constinit const ZKernelTable FOR_THIS_SET(ZKernels) = {
    .negateFloats = NegateFloats,
    .fillRamp = FillRamp<float>,
    .fillRampDouble = FillRamp<double>,
    .clampFloats = ClampFloats,
    .deinterleaveStereo = DeinterleaveStereo,
    .addScaled = AddScaled,
    .offsetThenScale = OffsetThenScale,
    .scaleThenOffset = ScaleThenOffset<float>,
    .scaleThenOffsetDouble = ScaleThenOffset<double>,
    .scaleToBoth = ScaleToBoth<false>,
    .addScaledToBoth = ScaleToBoth<true>,
    .multiplyToBoth = MultiplyToBoth<false>,
    .addProductToBoth = MultiplyToBoth<true>,
    .weightedSum = WeightedSum,
    .multiplyConjugate = MultiplyConjugate,
    .fourthPower = FourthPower<float>,
    .fourthPowerDouble = FourthPower<double>,
    .mixStereoPanWidth = MixStereoPanWidth,
    .normalizePlaneVectors = NormalizePlaneVectors,
    .perpendicularPlaneVectors = PerpendicularPlaneVectors,
    .resampleCubic = ResampleCubic,
    .fillPhaseRamp = FillPhaseRamp,
    .renderWavetableLinear = RenderWavetable<false>,
    .renderWavetableCubic = RenderWavetable<true>,
    .readWavetableLinear = ReadWavetable<false>,
    .readWavetableCubic = ReadWavetable<true>,
    .runOscillatorType = RunOscillatorType,
    .forwardRealFft = ForwardRealFft,
    .inverseRealFft = InverseRealFft,
    .curves = ZWithAllCurves<AllCurveKernels>::set,
};
