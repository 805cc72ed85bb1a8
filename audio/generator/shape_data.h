#pragma once
#include "audio/generator/shapes.h"
#include "dsp/envelope.h"

class ZAudioSample;

// What a signal generator's normal mode is made of.

// The settings that knobs turn. Depths run from 0 to 1. Values out of range render like the nearest one within.
struct ZShapeSettings {
    static constexpr int32_t MaxSteps = 32;
    // Harmonics 2 to 8.
    static constexpr int32_t AddedHarmonicCount = 7;
    using StepValues = std::array<double, MaxSteps>;

    // 1, -1, 1 and so on.
    static constexpr StepValues DefaultStepValues = [] {
        StepValues values;
        for (size_t i = 0; i < values.size(); ++i)
            values[i] = i % 2 ? -1 : 1;
        return values;
    }();

    bool operator==(const ZShapeSettings&) const = default;

    // A ZSignalShape, or a mix of two neighbours.
    double shape = double(ZSignalShape::Sine);
    double envelopeDepth = 0;
    double stepDepth = 0;
    double smoothness = 0;
    double sampleDepth = 0;

    // From -1 to 1. The phase delays the wave by periods. Skew moves its middle, full skew bends all of its time. Halve
    // squeezes it into as little as the first half, or below 0 the second.
    double phase = 0, skew = 0, fullSkew = 0, halve = 0;

    // Copies of the wave at multiples of its frequency: levels from -1 to 1, phases from 0 to 1.
    std::array<double, AddedHarmonicCount> harmonicLevels = {}, harmonicPhases = {};
    // From -1 to 1.
    StepValues stepValues = DefaultStepValues;

    // What lies outside -1..1 after scale (0 to 10) and offset (-1 to 1) is wrapped around or cut off.
    bool postEnable = false, postWrap = false;
    double postScale = 1, postAdd = 0;
};

struct ZStepData {
    static constexpr int32_t MaxQuantization = 100;

    bool operator==(const ZStepData&) const = default;

    int32_t count = 8;
    // See GetStepShape.
    std::array<int32_t, ZShapeSettings::MaxSteps> types = {};
    // A step's shape rises from -1 instead of 0.
    bool baseLowest = true;
    // For the editor: the number of levels that values snap to; 1 is off.
    int32_t quantization = 1;
};

// The rest: curves, the custom sample and the form of the steps.
struct ZShapeData {
    ZShapeData() { Reset(); }

    void Reset();
    // Stretches the sample's first channel to one period, with a peak of at most 1. Throws when it is empty.
    void SetCustomSample(const ZAudioSample& sample);

    // The custom shape.
    ZEnvelope envelope;
    ZStepData steps;

    bool hasCustomSample;
    std::array<float, ZWavetable::Size> customCycle;

    // The level of the wave itself beside its added harmonics, from -1 to 1.
    double fundamental;

    // Both map 0..1 to 0..1: the first the time, the second the value.
    bool transformEnable, amplitudeTransformEnable;
    ZEnvelope transform, amplitudeTransform;
};
