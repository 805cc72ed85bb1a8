/*
 * Lowers the rate by filtering and keeping one sample in `factor`, and raises it by putting zeros
 * between the samples and filtering again. The phase counts how far a block starts after a kept
 * sample. interpolate() alone moves it on, so each decimate() needs one interpolate() with the
 * same count after it.
 */
#include "corvel/dsp/RateConverter.h"

namespace corvel
{

void RateConverter::prepare (double sampleRate, int newFactor, int longestBlock)
{
    factor = newFactor;

    for (size_t i = 0; i < inner.size(); ++i)
    {
        inner[i].assign ((size_t) longestBlock, 0.0f);
        innerChannels[i] = inner[i].data();
    }

    if (factor > 1)
    {
        // At 48 kHz and a factor of 3 this is about 7528 Hz, below the 8000 Hz limit of the inner
        // rate.
        const float cutoff = (float) sampleRate / (float) factor * 0.47052154f;
        const float stopBandDb = highAttenuation ? -100.0f : -60.0f;
        decimation.setSections (makeSteepLowPass (SteepDesign::chebyshev1, cutoff, sampleRate, stopBandDb));
        interpolation.setSections (makeSteepLowPass (SteepDesign::elliptic, cutoff, sampleRate, -154.0f));
    }

    reset();
}

void RateConverter::reset()
{
    phase = 0;
    decimation.reset();
    interpolation.reset();
    halfDecimation.reset();
    halfInterpolation.reset();
}

int RateConverter::decimate (float* const* block, int channelCount, int count)
{
    if (factor == 1)
    {
        for (int c = 0; c < channelCount; ++c)
            std::copy (block[c], block[c] + count, innerChannels[(size_t) c]);

        return count;
    }

    if (halfBandAllowed && factor == 2)
        halfDecimation.process (block[0], block[channelCount - 1], count);
    else
        decimation.process (block[0], block[channelCount - 1], count);

    int innerCount = 0;

    // The gain makes up in advance for the zeros that interpolate() inserts, so the inner signal
    // is `factor` times as loud.
    for (int i = (factor - phase) % factor; i < count; i += factor, ++innerCount)
        for (int c = 0; c < channelCount; ++c)
            innerChannels[(size_t) c][innerCount] = (float) factor * block[c][i];

    return innerCount;
}

void RateConverter::interpolate (float* const* block, int channelCount, int count)
{
    if (factor == 1)
    {
        for (int c = 0; c < channelCount; ++c)
            std::copy (innerChannels[(size_t) c], innerChannels[(size_t) c] + count, block[c]);

        return;
    }

    for (int c = 0; c < channelCount; ++c)
    {
        std::fill (block[c], block[c] + count, 0.0f);

        for (int i = (factor - phase) % factor, k = 0; i < count; i += factor, ++k)
            block[c][i] = innerChannels[(size_t) c][k];
    }

    if (halfBandAllowed && factor == 2)
        halfInterpolation.process (block[0], block[channelCount - 1], count);
    else
        interpolation.process (block[0], block[channelCount - 1], count);

    // With a factor of 3, a block of 256 leaves a phase of 1, and the next kept sample is at index
    // 2.
    phase = (phase + count) % factor;
}

} // namespace corvel
