#pragma once
#include "corvel/dsp/Modulator.h"

namespace corvel
{

/** One of the two halves of the reverb: two tanks of a kind, arranged for a mono or a stereo input. */
template <typename Tank>
class ReverbAlgorithm
{
public:
    void prepare (double sampleRate, int longestBlock)
    {
        modulators.prepare (sampleRate, longestBlock);

        for (auto& t : tanks)
            t.prepare (sampleRate);

        for (auto* buffer : { &leftInput, &rightInput, &secondLeft, &secondRight })
            buffer->assign ((size_t) longestBlock, 0.0f);
    }

    void reset()
    {
        modulators.reset();

        for (auto& t : tanks)
            t.reset();
    }

    void setParameters (const EngineSettings& s)
    {
        mode = s.mode;
        stereoInput = s.stereoInput;

        std::array<int, 3> destinations {};

        for (size_t i = 0; i < destinations.size(); ++i)
            if (s.slotDestination[i] >= 2 && s.slotDestination[i] <= 6)
                destinations[i] = s.slotDestination[i] - 1;

        modulators.setRoutes (s.slots, destinations, s.slotDepth, {});

        for (int i = 0; i < 2; ++i)
            tanks[(size_t) i].setParameters ({ s.recordSet, mode == 1 ? 1 : mode >= 2 ? i : 0, s.decaySeconds, mode == 2,
                                               s.characterA, s.characterB, s.characterC });
    }

    /** In place. */
    void process (float* const* channels, int channelCount, int count)
    {
        modulators.beginBlock();
        modulators.render (0, channels[0], count);
        Modulation modulation {};

        for (int i = 1; i < (int) modulation.size(); ++i)
            modulation[(size_t) i] = modulators.get (i);

        const bool stereo = channelCount > 1;
        float* left = channels[0];
        float* right = stereo ? channels[1] : secondRight.data();
        std::copy (left, left + count, leftInput.begin());
        std::copy (right, right + count, rightInput.begin());

        if (stereo && stereoInput)
        {
            // Each side, less half of the other, goes through a tank of its own.
            for (int i = 0; i < count; ++i)
            {
                leftInput[(size_t) i] = left[i] - crossFeed * right[i];
                rightInput[(size_t) i] = right[i] - crossFeed * left[i];
            }
        }

        tanks[0].process (leftInput.data(), modulation, left, right, count);

        if ((stereo && (stereoInput || mode >= 2)) || mode >= 2)
        {
            // In mono and in mode 3 the tanks add up, otherwise each gives one side.
            const bool sum = ! stereo || mode == 3;
            tanks[1].process ((stereo ? rightInput : leftInput).data(), modulation, secondLeft.data(), secondRight.data(), count);

            for (int i = 0; i < count; ++i)
            {
                left[i] += sum ? secondLeft[(size_t) i] : 0.0f;
                right[i] = sum ? right[i] + secondRight[(size_t) i] : secondRight[(size_t) i];
            }
        }

        if (stereo && stereoInput)
            for (int i = 0; i < count; ++i)
            {
                left[i] *= crossFedGain;
                right[i] *= crossFedGain;
            }
    }

private:
    static constexpr float crossFeed = 0.5f, crossFedGain = 1.5f;

    std::array<Tank, 2> tanks;
    ModulationMatrix modulators;
    std::vector<float> leftInput, rightInput, secondLeft, secondRight;
    int mode = 0;
    bool stereoInput = false;
};

} // namespace corvel
