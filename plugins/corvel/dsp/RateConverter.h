#pragma once
#include "corvel/dsp/HalfBandFilter.h"
#include "corvel/dsp/SteepFilter.h"

namespace corvel
{

/** Converts blocks down to the host's rate divided by a whole number, and back. Both directions share a sample grid
    that runs on from block to block, so the block sizes don't matter. */
class RateConverter
{
public:
    /** With halfBand a factor of 2 uses half-band filters, which are faster and less steep. Without high attenuation
        the filter before decimation has fewer sections, and leaves a thousandth of what it should keep off. */
    explicit RateConverter (bool halfBand, bool useHighAttenuation = true)
        : halfBandAllowed (halfBand), highAttenuation (useHighAttenuation)
    {
    }

    void prepare (double sampleRate, int factor, int longestBlock);
    void reset();

    /** Filters the block in place and fills the inner channels. Returns how many samples they have, maybe none. */
    int decimate (float* const* block, int channelCount, int count);

    float* const* getInnerChannels()    { return innerChannels.data(); }

    /** Converts the inner channels back up into the block that was last decimated. */
    void interpolate (float* const* block, int channelCount, int count);

private:
    const bool halfBandAllowed, highAttenuation;
    int factor = 1, phase = 0;
    std::array<std::vector<float>, 2> inner;
    std::array<float*, 2> innerChannels {};
    SteepFilter decimation, interpolation;
    HalfBandFilter halfDecimation { 8, false }, halfInterpolation { 8, false };
};

} // namespace corvel
