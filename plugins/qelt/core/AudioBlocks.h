#pragma once
#include "qelt/dsp/Lanes.h"
#include <juce_audio_basics/juce_audio_basics.h>
#include <algorithm>

namespace qelt
{

/** Copies block.count samples of the buffer's first channel, from `start` on, into the block. */
inline void loadBlock (Block<double>& block, const juce::AudioBuffer<double>& buffer, int start)
{
    std::copy_n (buffer.getReadPointer (0, start), block.count, block.samples);

    // A NaN would spoil the filters for good, so the block is silenced. So it is for a value too large to square.
    if (! std::all_of (block.begin(), block.end(),
                       [] (double x) { return std::abs (x) <= std::numeric_limits<float>::max(); }))
        std::fill (block.begin(), block.end(), 0.0);
}

/** Copies block.count stereo samples into the block. A mono buffer fills both lanes. */
template <typename Sample>
void loadBlock (Block<S_Sample>& block, const juce::AudioBuffer<Sample>& buffer, int start)
{
    // A louder sample is a fault upstream, not sound.
    static constexpr double loudestSample = 100000.0;

    const auto* left = buffer.getReadPointer (0, start);
    const auto* right = buffer.getReadPointer (juce::jmin (1, buffer.getNumChannels() - 1), start);
    bool usable = true;

    for (int i = 0; i < block.count; ++i)
    {
        block[i] = { left[i], right[i] };
        usable = usable && std::abs (left[i]) < loudestSample && std::abs (right[i]) < loudestSample;
    }

    if (! usable)
        std::fill (block.begin(), block.end(), S_Sample (0.0));
}

inline void storeBlock (const Block<double>& block, juce::AudioBuffer<double>& buffer, int start)
{
    std::copy_n (block.samples, block.count, buffer.getWritePointer (0, start));
}

inline void storeBlock (const Block<S_Sample>& block, juce::AudioBuffer<double>& buffer, int start)
{
    for (int channel = 0; channel < 2; ++channel)
        for (int i = 0; i < block.count; ++i)
            buffer.getWritePointer (channel, start)[i] = block[i][size_t (channel)];
}

} // namespace qelt
