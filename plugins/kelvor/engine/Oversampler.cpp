/*
 * Raises signals to a multiple of the host's rate and lowers them again, in one of two ways that
 * setQuality chooses. In the quality live, biquads raise the detector's signal and lower the
 * gains; otherwise the audio passes a long stage, a short one, both or neither, each doubling the
 * rate. The flags steer raising and lowering alike, so both have to run under the same quality.
 * Filter states are cleared by reset, not by setQuality.
 */
#include "kelvor/engine/Oversampler.h"

namespace qelt
{

template <typename T>
void Oversampler<T>::setQuality (Quality quality, double hostRate)
{
    factor = 1;
    audioRaised = useLong = useShort = false;

    if (quality == Quality::live)
    {
        factor = hostRate < 50000.0 ? 4 : hostRate < 100000.0 ? 2 : 1;
        auto cutoff = hostRate < 50000.0 ? 20000.0 : 30000.0;

        // The images of the signal begin at half the host's rate.
        if (hostRate < 32000.0)
            cutoff = std::min (cutoff, 0.45 * hostRate);

        for (int i = 0; i < 4; ++i)
        {
            // At a host rate of 44100 the factor is 4, so the cutoff is 20000 / 176400, about
            // 0.113.
            const auto section = detectorPrototype[std::size_t (i)].toBiquad (cutoff / (factor * hostRate));
            detectorUp[i].setCoefficients (section);
            gainsDown[i].setCoefficients (section);
        }

        return;
    }

    if (hostRate <= 48000.0)
    {
        useLong = true;
        useShort = quality == Quality::precise;
    }
    else
    {
        useShort = quality == Quality::precise && hostRate <= 96000.0;
    }

    // At 44100 precise gives 4 and the other qualities 2; at 96000 precise gives 2 and the others
    // 1.
    factor = (useLong ? 2 : 1) * (useShort ? 2 : 1);
    audioRaised = factor > 1;
}

template <typename T>
void Oversampler<T>::reset()
{
    audioUp.reset();
    sidechainUp.reset();
    longDown.reset();
    shortDown.reset();
    held = 0.0;
    detectorUp.reset();
    // Gains rest at 1; from 0 the output would start muted.
    gainsDown.settle (1.0);
}

template <typename T>
int Oversampler<T>::getLatencySamples() const
{
    const auto longBranch = int (longTaps.branch.size()), shortBranch = int (shortTaps.branch.size());

    // The short stage counts at twice the host's rate. With a branch of 8 it delays by 7 samples
    // there, and the held one makes 8, which is 4 of the host's: longBranch - 1 + 4 = longBranch +
    // 3.
    if (useLong && useShort)
        return longBranch + (shortBranch - 1) / 2;

    return useLong ? longBranch - 1 : useShort ? shortBranch - 1 : 0;
}

template <typename T>
void Oversampler<T>::Up::reset()
{
    first.reset();
    second.reset();
}

template <typename T>
void Oversampler<T>::Up::process (const Oversampler& settings, const T* input, T* output, int count)
{
    if (! settings.useLong)
        return second.process (input, output, count);

    if (! settings.useShort)
        return first.process (input, output, count);

    alignas (64) T twice[mostSamples / 2];
    first.process (input, twice, count);
    second.process (twice, output, 2 * count);
}

template <typename T>
void Oversampler<T>::lower (const T* input, T* output, int count)
{
    if (! useLong)
        return shortDown.process (input, output, count);

    if (! useShort)
        return longDown.process (input, output, count);

    // One sample later than it could be: so the latency is a whole number of the host's samples.
    alignas (64) T twice[mostSamples / 2 + 8];
    // For a count of 4 this fills 1 to 8; longDown reads 0 to 7, and 8 waits for the next block.
    shortDown.process (input, twice + 1, 2 * count);
    twice[0] = held;
    held = twice[2 * count];
    longDown.process (twice, output, count);
}

template <typename T>
void Oversampler<T>::raiseDetector (const T* input, T* output, int count)
{
    std::fill_n (output, count * factor, T (0.0));

    // The zeros in between divide the mean by the factor, so the samples are scaled up: with 4,
    // 0.5 becomes 2, 0, 0, 0.
    for (int i = 0; i < count; ++i)
        output[i * factor] = input[i] * double (factor);

    detectorUp.processBlock (output, count * factor);
}

template <typename T>
void Oversampler<T>::lowerGains (double* gains, double* output, int count)
{
    // Filters in place, so the caller's gains are overwritten.
    gainsDown.processBlock (gains, count * factor);

    for (int i = 0; i < count; ++i)
        output[i] = gains[i * factor];
}

template class Oversampler<double>;
template class Oversampler<S_Sample>;

} // namespace qelt
