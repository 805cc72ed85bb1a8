#pragma once
#include "bramblet/dsp/GainCell.h"

#include <array>

namespace bramblet
{

/** The compressor: four gain cells on two parallel paths, with colouring stages before and after them. */
class BrambletEngine
{
public:
    enum class Mode { fast = 1, slow = 2, automatic = 5 };

    /** Recomputes all coefficients and keeps the signal states. The amount is the "Compress" setting from 0 to 1. */
    void setup (double sampleRate, Mode mode, double amount);

    /** Clears the signal states. Call setup() afterwards. */
    void reset()    { stages = {}; }

    /** The longest piece of audio for one call of process(). */
    static constexpr int maxSamples = 64;

    template <typename Value>
    using Slice = std::array<Value, maxSamples>;

    /** Both channels in place; they share their detectors. Mono sound is the same on both. The gain ratios are the
        compressor's output level by its input level, for each sample.

        Each part runs over all samples before the next one starts: within a sample every stage waits for the one
        before, and a processor that sees only that chain idles most of the time. __restrict lets the compiler keep the
        stages' states in registers meanwhile. */
    void process (Slice<Stereo>& __restrict audio, Slice<double>& __restrict gainRatios, int numSamples)
    {
        auto& s = stages;

        for (int i = 0; i < numSamples; ++i)
            audio[i] = s.inputStage.process (s.peakingEq.process (audio[i]));

        for (int i = 0; i < numSamples; ++i)
            audio[i] = s.transformer.process (s.lowShelf.process (audio[i]));

        for (int i = 0; i < numSamples; ++i)
            gainRatios[i] = compress (audio[i]);

        for (int i = 0; i < numSamples; ++i)
            audio[i] = s.dcBlock.process (s.highShelf.process (s.outputSaturator.process (audio[i]))) * outputGain;
    }

private:
    static constexpr double outputGain = 1.0641430182243148; // +0.54 dB

    void setupTiming (double sampleRate, Mode);

    /** Compresses a sample, and returns the gain ratio. */
    double compress (Stereo& audio)
    {
        auto& [a1, a2, b1, b2] = stages.feedback;
        auto& highPass = stages.feedbackHighPass;
        const auto input = audio;

        auto a = input * stageInGain[0], b = input * stageInGain[2];
        stages.firstCells.process (a, b, highPass[0].process (a1), highPass[1].process (b1), timing);
        a1 = a * (1.0 + stages.drift.next() * driftDepth);
        b1 = b;

        a = a * stageOutGain[0] * stageInGain[1];
        b = b * stageOutGain[2] * stageInGain[3];
        stages.secondCells.process (a, b, a2, b2, timing);
        a2 = a;
        b2 = b;

        audio = 0.7 * (a * stageOutGain[1]) + 0.3 * (b * stageOutGain[3]);
        const auto levels = sumsOf (abs (input), abs (audio));
        return levels[0] > 1.0e-9 ? levels[1] / levels[0] : 1.0;
    }

    struct Stages
    {
        sorrelton::BiquadSection<Stereo> peakingEq;
        InputStage inputStage;
        sorrelton::StereoLowShelf lowShelf;
        TransformerStage transformer;

        // Path A has the first two gain cells, path B the other two.
        GainCells firstCells, secondCells;
        Stereo feedback[4] {};
        sorrelton::StereoHighPass feedbackHighPass[2];
        DriftGenerator drift;

        OutputSaturator outputSaturator;
        sorrelton::StereoHighShelf highShelf;
        sorrelton::StereoHighPass dcBlock;
    };

    Stages stages;
    TimingCurves timing[2]; // of path A and of path B
    double timingRate = 0.0;
    Mode timingMode {};
    double driftDepth = 0.0;
    double stageInGain[4] = {}, stageOutGain[4] = {};
};

} // namespace bramblet
