#pragma once
#include "dsp/kernels/curve_records.h"
#include "dsp/kernels/wavetable.h"

template <class Curve, class Value> struct ZCurveKernels {
    void (*fill)(const Curve&, Value* out, double start, double step, int32_t count);
    void (*transform)(const Curve&, Value* out, const Value* in, int32_t count);
};

template <class... Curves>
struct ZCurveKernelSet : ZCurveKernels<Curves, float>..., ZCurveKernels<Curves, double>... { };

// The roots of unity for a real Fourier transform whose size is a power of two, from 2 on. ZRealFft makes them.
struct ZFftRoots {
    int32_t size;
    // For each pass of the complex transform six rows: real and imaginary parts of the roots, their squares and cubes.
    const float* ofPasses;
    // exp(-2 pi i k / size) for k below size / 2: the real parts, then the imaginary ones.
    const float* ofBins;
};

// All kernels as compiled for one instruction set. Callers use the names of kernels.h, which also says what each kernel
// does; tests and benchmarks take a table.
struct ZKernelTable {
    void (*negateFloats)(float* values, int32_t count);
    double (*fillRamp)(float* out, int32_t count, double start, double step);
    double (*fillRampDouble)(double* out, int32_t count, double start, double step);
    void (*clampFloats)(float* out, const float* in, int32_t count, float low, float high);
    void (*deinterleaveStereo)(float* left, float* right, const float* interleaved, int32_t count);
    void (*addScaled)(float* sum, const float* in, int32_t count, float gain);
    void (*offsetThenScale)(float* out, const float* in, int32_t count, float offset, float scale);
    void (*scaleThenOffset)(float* out, const float* in, int32_t count, float scale, float offset);
    void (*scaleThenOffsetDouble)(double* out, const double* in, int32_t count, double scale, double offset);
    void (*scaleToBoth)(float* left, float* right, const float* in, int32_t count, float gain);
    void (*addScaledToBoth)(float* left, float* right, const float* in, int32_t count, float gain);
    void (*multiplyToBoth)(float* left, float* right, const float* a, const float* b, int32_t count);
    void (*addProductToBoth)(float* left, float* right, const float* a, const float* b, int32_t count);
    void (*weightedSum)(float* out, const float* a, const float* b, int32_t count, float gainA, float gainB);
    void (*multiplyConjugate)(float* out, const float* a, const float* b, int32_t count);
    void (*fourthPower)(float* out, const float* in, int32_t count);
    void (*fourthPowerDouble)(double* out, const double* in, int32_t count);
    void (*mixStereoPanWidth)(float* outLeft, float* outRight, const float* inLeft, const float* inRight, int32_t count,
        float gain, float pan, float width, bool accumulate, const float* envelope);
    void (*normalizePlaneVectors)(double* out, const double* in, int32_t count);
    void (*perpendicularPlaneVectors)(double* out, const double* in, int32_t count);

    void (*resampleCubic)(
        float* out, int32_t count, const float* source, int32_t lastIndex, double position, double step);

    double (*fillPhaseRamp)(float* out, double start, double increment, int32_t count);
    double (*renderWavetableLinear)(const ZWavetable&, float* out, double start, double increment, int32_t count);
    double (*renderWavetableCubic)(const ZWavetable&, float* out, double start, double increment, int32_t count);
    void (*readWavetableLinear)(const ZWavetable&, float* out, const float* phase, int32_t count);
    void (*readWavetableCubic)(const ZWavetable&, float* out, const float* phase, int32_t count);
    void (*runOscillatorType)(const ZWavetable&, ZOscillatorType, float* out, const float* phase, const float* param,
        int32_t shift, int32_t count, bool cubic);

    // For ZRealFft. The work buffer holds twice the size.
    void (*forwardRealFft)(const ZFftRoots&, float* values, float* work);
    void (*inverseRealFft)(const ZFftRoots&, float* spectrum, float* work, float scale);

    ZWithAllCurves<ZCurveKernelSet> curves;

    template <class Curve, class Value>
    void FillCurve(const Curve& curve, Value* out, double start, double step, int32_t count) const
    {
        static_cast<const ZCurveKernels<Curve, Value>&>(curves).fill(curve, out, start, step, count);
    }

    template <class Curve, class Value>
    void TransformCurve(const Curve& curve, Value* out, const Value* in, int32_t count) const
    {
        static_cast<const ZCurveKernels<Curve, Value>&>(curves).transform(curve, out, in, count);
    }
};

extern const ZKernelTable ZKernelsSse2;
extern const ZKernelTable ZKernelsAvx2;
extern const ZKernelTable ZKernelsAvx512;
