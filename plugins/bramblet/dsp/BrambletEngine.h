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
    void reset()
    {
        channels = {};
        drift = {};
    }

    /** The longest piece of audio for one call of process(). */
    static constexpr int maxSamples = 64;
    using Samples = std::array<double, maxSamples>;

    /** One or two channels, in place. Two channels share their detectors. The gain ratios are the compressor's output
        level by its input level, for each sample.

        Each part runs over all samples before the next one starts: within a sample every stage waits for the one
        before, and a processor that sees only that chain idles most of the time. */
    template <size_t numChannels>
    void process (std::array<Samples, numChannels>& audio, Samples& gainRatios, int numSamples)
    {
        for (int i = 0; i < numSamples; ++i)
            for (size_t c = 0; c < numChannels; ++c)
                audio[c][i] = channels[c].colourInput (audio[c][i]);

        for (int i = 0; i < numSamples; ++i)
            gainRatios[i] = compress (audio, i);

        for (int i = 0; i < numSamples; ++i)
            for (size_t c = 0; c < numChannels; ++c)
                audio[c][i] = channels[c].colourOutput (audio[c][i]);
    }

private:
    static constexpr double outputGain = 1.0641430182243148; // +0.54 dB

    void setupTiming (double sampleRate, Mode);

    struct Channel
    {
        sorrelton::BiquadSection peakingEq;
        InputStage inputStage;
        sorrelton::LowShelf lowShelf;
        TransformerStage transformer;
        GainCell cell[4];
        double feedback[4] = {};
        sorrelton::HighPass feedbackHighPass[2]; // of the first and the third cell
        OutputSaturator outputSaturator;
        sorrelton::HighShelf highShelf;
        sorrelton::HighPass dcBlock;

        double colourInput (double x)
        {
            return transformer.process (lowShelf.process (inputStage.process (peakingEq.process (x))));
        }

        double colourOutput (double x)
        {
            return dcBlock.process (highShelf.process (outputSaturator.process (x))) * outputGain;
        }
    };

    template <size_t numChannels>
    using Frame = std::array<double, numChannels>;

    /** Compresses sample i of each channel, and returns the gain ratio. */
    template <size_t numChannels>
    double compress (std::array<Samples, numChannels>& audio, int i)
    {
        Frame<numChannels> input;
        for (size_t c = 0; c < numChannels; ++c)
            input[c] = audio[c][i];

        auto pathA = runCell (0, input);
        const auto drifting = 1.0 + drift.next() * driftDepth;
        for (size_t c = 0; c < numChannels; ++c)
            channels[c].feedback[0] *= drifting;

        pathA = runCell (1, pathA);
        const auto pathB = runCell (3, runCell (2, input));

        auto levelIn = 0.0, levelOut = 0.0;
        for (size_t c = 0; c < numChannels; ++c)
        {
            audio[c][i] = 0.7 * pathA[c] + 0.3 * pathB[c];
            levelIn += std::abs (input[c]);
            levelOut += std::abs (audio[c][i]);
        }
        return levelIn > 1.0e-9 ? levelOut / levelIn : 1.0;
    }

    /** Runs one gain cell, a feedback compressor whose detector gets the cell's previous output sample. */
    template <size_t numChannels>
    Frame<numChannels> runCell (int cell, Frame<numChannels> samples)
    {
        auto heard = 0.0;
        for (size_t c = 0; c < numChannels; ++c)
        {
            auto& channel = channels[c];
            heard += cell % 2 == 0 ? channel.feedbackHighPass[cell / 2].process (channel.feedback[cell])
                                   : channel.feedback[cell];
        }

        const auto drive = channels[0].cell[cell].detect (heard / numChannels, timing[cell / 2]);

        for (size_t c = 0; c < numChannels; ++c)
        {
            auto& channel = channels[c];
            channel.feedback[cell] = channel.cell[cell].apply (samples[c] * stageInGain[cell], drive);
            samples[c] = channel.feedback[cell] * stageOutGain[cell];
        }
        return samples;
    }

    std::array<Channel, 2> channels;
    TimingCurves timing[2]; // of the first two cells and of the last two
    double timingRate = 0.0;
    Mode timingMode {};
    DriftGenerator drift;
    double driftDepth = 0.0;
    double stageInGain[4] = {}, stageOutGain[4] = {};
};

} // namespace bramblet
