#pragma once
#include "corvel/dsp/HalfBandFilter.h"
#include "corvel/dsp/SteepFilter.h"

namespace corvel
{

/** Takes blocks to a whole fraction of the host's rate and back. Both ways use one grid that runs on from block to
    block, so it doesn't matter how the host cuts them. */
class RateConverter
{
public:
    /** Half-band filters, which are quicker and gentler, serve for a factor of 2 where they are allowed. */
    explicit RateConverter (bool halfBand) : halfBandAllowed (halfBand) {}

    void prepare (double sampleRate, int factor, int longestBlock);
    void reset();

    /** Filters the block in place and fills the inner channels. Returns how many samples they have, maybe none. */
    int decimate (float* const* block, int channelCount, int count);

    float* const* getInnerChannels()    { return innerChannels.data(); }

    /** Writes the block that belongs to the last one decimated, from what the inner channels hold now. */
    void interpolate (float* const* block, int channelCount, int count);

private:
    const bool halfBandAllowed;
    int factor = 1, phase = 0;
    std::array<std::vector<float>, 2> inner;
    std::array<float*, 2> innerChannels {};
    SteepFilter decimation, interpolation;
    HalfBandFilter halfDecimation { 8, false }, halfInterpolation { 8, false };
};

} // namespace corvel
