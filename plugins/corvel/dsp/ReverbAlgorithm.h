/*
 * Feeds one or two tanks from a block and combines their outputs in place. Both inputs are
 * computed before the first tank overwrites the channels. The second tank runs for the modes from
 * 2 on, or when a stereo input is to be kept apart, and its outputs are then added or blended into
 * the right side. The modulation signals are rendered before either tank runs, and both tanks read
 * the same ones.
 */
#pragma once
#include "corvel/dsp/Modulator.h"

namespace corvel
{

/** One of the two halves of the reverb: two tanks of a kind, arranged for a mono or a stereo input. */
template <typename TankType>
class ReverbAlgorithm
{
public:
    void prepare (double sampleRate, int longestBlock)
    {
        modulators.prepare (sampleRate, longestBlock);

        for (auto& t : tanks)
            t.prepare (sampleRate);

        for (auto* buffer : { &firstInput, &secondInput, &secondLeft, &secondRight, &unused })
            buffer->assign ((size_t) longestBlock, 0.0f);
    }

    void reset()
    {
        modulators.reset();

        for (auto& t : tanks)
            t.reset();

        // Both tanks are empty now, so the second can start without another reset.
        second = Second::silent;
    }

    void setParameters (const EngineSettings& s)
    {
        mode = s.mode;
        stereoInput = s.stereoInput;

        std::array<int, 3> destinations {};

        for (size_t i = 0; i < destinations.size(); ++i)
            if (s.slotDestination[i] >= 2 && s.slotDestination[i] <= 6)
                destinations[i] = s.slotDestination[i] - 1;

        // The empty steps put the slots in step 0, the one that process() renders.
        modulators.setRoutes (s.slots, destinations, s.slotDepth, {});

        for (int i = 0; i < 2; ++i)
            tanks[(size_t) i].setParameters ({ .recordSet = s.recordSet,
                                               .side = mode == 1 ? 1 : mode >= 2 ? i : 0,
                                               .decaySeconds = s.decaySeconds,
                                               .pairedOutputs = mode == 2,
                                               .characterA = s.characterA,
                                               .characterB = s.characterB,
                                               .characterC = s.characterC });
    }

    /** In place. */
    void process (float* const* channels, int channelCount, int count)
    {
        modulators.beginBlock();
        modulators.render (0, channels[0], count);
        Modulation modulation {};

        for (int i = 1; i < (int) modulation.size(); ++i)
            modulation[(size_t) i] = modulators.get (i);

        const bool stereo = channelCount == 2;
        const float crossFed = stereo ? stereoInput : 0.0f;
        const bool usesSecond = crossFed > 0.0f || mode >= 2;
        float* left = channels[0];
        // In mono the tanks still write a right output, which goes to this spare buffer.
        float* right = stereo ? channels[1] : unused.data();

        // Each side, less half of the other, goes through a tank of its own.
        const float other = crossFeed * crossFed;

        for (int i = 0; i < count; ++i)
        {
            const float l = left[i], r = stereo ? right[i] : l;
            firstInput[(size_t) i] = l - other * r;
            secondInput[(size_t) i] = r - other * l;
        }

        tanks[0].process (firstInput.data(), modulation, left, right, count);

        // Clearing waits until the tank is needed again, so that old sound can't come back. A tank
        // that hasn't played since the reset skips it.
        if (usesSecond && second == Second::stale)
            tanks[1].reset();

        if (usesSecond)
            second = Second::playing;
        else if (second == Second::playing)
            second = Second::stale;

        if (usesSecond)
        {
            tanks[1].process (secondInput.data(), modulation, secondLeft.data(), secondRight.data(), count);

            // In mono and in mode 3 the tanks add up, otherwise each gives one side.
            if (! stereo || mode == 3)
            {
                juce::FloatVectorOperations::add (left, secondLeft.data(), count);
                juce::FloatVectorOperations::add (right, secondRight.data(), count);
            }
            else
            {
                // Below mode 2 the right side moves over gradually: at 0.4 it has 0.6 of the first
                // tank and 0.4 of the second. The left side stays with the first.
                const float share = mode >= 2 ? 1.0f : crossFed;

                for (int i = 0; i < count; ++i)
                    right[i] = (1.0f - share) * right[i] + share * secondRight[(size_t) i];
            }
        }

        if (crossFed > 0.0f)
        {
            // With full cross-feed, a sound that is equal on both sides enters the tanks at half
            // its level. The gain of 1.5 brings that to 0.75.
            const float gain = 1.0f + (crossFedGain - 1.0f) * crossFed;
            juce::FloatVectorOperations::multiply (left, gain, count);
            juce::FloatVectorOperations::multiply (right, gain, count);
        }
    }

private:
    static constexpr float crossFeed = 0.5f, crossFedGain = 1.5f;

    std::array<TankType, 2> tanks;
    ModulationMatrix modulators;
    std::vector<float> firstInput, secondInput, secondLeft, secondRight, unused;
    int mode = 0;
    float stereoInput = 0.0f;

    /** The second tank doesn't run while it is unused, so its content becomes stale. */
    enum class Second { silent, playing, stale };
    Second second = Second::silent;
};

} // namespace corvel
