#pragma once
#include "dsp/kernels/wavetable.h"
#include <array>
#include <span>

// One period of a wave.
using ZCycle = std::span<float, ZWavetable::Size>;
using ZConstCycle = std::span<const float, ZWavetable::Size>;

// The generator's base shapes, between which it morphs. FormatSignalShape names them.
enum class ZSignalShape : int32_t {
    Exponential,
    Triangle,
    SinePower8,
    SinePower4,
    SineSquare,
    Sine,
    Harmonics,
    MoreHarmonics,
    Disharmonics,
    SineSquareRoot,
    Sine4Root,
    Rectangle,
    RectSaw,
    Saw,
    Noise,
    Mess,
};
constexpr int32_t ZSignalShapeCount = int32_t(ZSignalShape::Mess) + 1;

// With a peak of 1.
ZConstCycle GetSignalShape(ZSignalShape shape);

// The course of one step of the step sequencer, from 0 to 1. Type 0 is 1 throughout.
struct ZStepShape {
    static constexpr int32_t TypeCount = 37;
    static constexpr int32_t Size = 1024;

    // Some names occur twice.
    const char* name;
    std::array<float, Size> values;
};

// A type that doesn't exist gives type 0.
const ZStepShape& GetStepShape(int32_t type);

// Scales values whose peak is above the limit to a peak of 1.
void ScaleToPeak(std::span<float> values, float limit = 0);
