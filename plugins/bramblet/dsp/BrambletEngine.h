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

    /** The longest piece of audio for one call of process(). */
    static constexpr int maxSamples = 64;
    using Samples = std::array<double, maxSamples>;

    /** One or two channels, in place. Two channels share their detectors. The gain ratios are the compressor's output
        level by its input level, for each sample.

        Each stage runs over all samples before the next one starts: within a sample every stage waits for the one
        before, so that a processor would idle most of the time. */
    template <size_t numChannels>
    void process (std::array<Samples, numChannels>& audio, Samples& gainRatios, int numSamples)
    {
        forEach (audio, numSamples, [] (Channel& c, double x) { return c.transformer.process (c.lowShelf.process (c.inputStage.process (c.peakingEq.process (x)))); });

        compress (audio, gainRatios, numSamples);

        forEach (audio, numSamples, [] (Channel& c, double x) { return c.dcBlock.process (c.highShelf.process (c.outputSaturator.process (x))) * outputGain; });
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
    };

    template <size_t numChannels, typename Stage>
    void forEach (std::array<Samples, numChannels>& audio, int numSamples, Stage&& stage)
    {
        for (int i = 0; i < numSamples; ++i)
            for (size_t c = 0; c < numChannels; ++c)
                audio[c][i] = stage (channels[c], audio[c][i]);
    }

    template <size_t numChannels>
    void compress (std::array<Samples, numChannels>& audio, Samples& gainRatios, int numSamples)
    {
        auto pathA = audio, pathB = audio;

        for (int i = 0; i < numSamples; ++i)
        {
            runCell (0, pathA, i);
            const auto drifting = 1.0 + drift.next() * driftDepth;
            for (size_t c = 0; c < numChannels; ++c)
                channels[c].feedback[0] *= drifting;

            runCell (2, pathB, i);
            runCell (1, pathA, i);
            runCell (3, pathB, i);
        }

        for (int i = 0; i < numSamples; ++i)
        {
            auto levelIn = 0.0, levelOut = 0.0;
            for (size_t c = 0; c < numChannels; ++c)
            {
                levelIn += std::abs (audio[c][i]);
                audio[c][i] = 0.7 * pathA[c][i] + 0.3 * pathB[c][i];
                levelOut += std::abs (audio[c][i]);
            }
            gainRatios[i] = levelIn > 1.0e-9 ? levelOut / levelIn : 1.0;
        }
    }

    /** A feedback compressor: what it hears is its own output of the sample before. */
    template <size_t numChannels>
    void runCell (int cell, std::array<Samples, numChannels>& audio, int i)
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
            channel.feedback[cell] = channel.cell[cell].apply (audio[c][i] * cellInGain[cell], drive);
            audio[c][i] = channel.feedback[cell] * cellOutGain[cell];
        }
    }

    std::array<Channel, 2> channels;
    TimingCurves timing[2]; // of the first two cells and of the last two
    double timingRate = 0.0;
    Mode timingMode {};
    DriftGenerator drift;
    double driftDepth = 0.0;
    double cellInGain[4] = {}, cellOutGain[4] = {};
};

} // namespace bramblet
