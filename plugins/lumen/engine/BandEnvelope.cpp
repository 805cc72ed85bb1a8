/*
 * Splits a signal into bands from the top down, takes the power of each at every moment, smooths
 * it and adds up the results. Each band takes its part from what the bands before it left over, so
 * the order of the array matters. The higher bands are smoothed faster and then delayed, so that
 * their powers meet that of the lowest band in the sum.
 */
#include "lumen/engine/BandEnvelope.h"
#include <algorithm>
#include <numbers>
#include <utility>

namespace qelt
{

static constexpr std::array lowestFrequencies { 6250.0, 1250.0, 250.0, 50.0 };    // of the bands, in hertz

template <typename T>
T BandEnvelopeFollower<T>::HilbertPair::getPower (T x)
{
    static constexpr double a[] = { 0.16175849836770106, 0.7330289323414905, 0.9453497003291133, 0.9905991566845292 };
    static constexpr double b[] = { 0.47940086558884, 0.8762184935393101, 0.9765975895081993, 0.9974992559355491 };

    // The second chain starts one sample late; together with its other coefficients this gives the
    // quarter turn between u and v.
    auto u = x, v = std::exchange (lastInput, x);

    for (std::size_t i = 0; i < 4; ++i)
    {
        u = direct[i].process (u, a[i]);
        v = delayed[i].process (v, b[i]);
    }

    // A sine of amplitude A gives u * u + v * v = A * A, so an amplitude of 0.5 gives a steady
    // 0.125.
    return 0.5 * (u * u + v * v);
}

template <typename T>
void BandEnvelopeFollower<T>::prepare (double sampleRate)
{
    highPass.setCoefficients (BiquadCoefficients::makeHighPass (lowestFrequencies.back() / sampleRate, 0.5));

    const auto getSmoothing = [] (std::size_t band)
    {
        return lowestFrequencies[band] * 0.5 * 0.234 * std::numbers::sqrt3;
    };
    const auto getDelay = [&] (std::size_t band)
    {
        // The smoother's impulse response, with a quality of 0.5, peaks 1 / (2 pi f) seconds after
        // its start; this is that time in samples, rounded.
        return int (sampleRate / (2.0 * std::numbers::pi * getSmoothing (band)) + 0.5);
    };

    for (std::size_t i = 0; i < bands.size(); ++i)
    {
        auto& band = bands[i];
        band.highPass.setCoefficients (BiquadCoefficients::makeHighPass (lowestFrequencies[i] / sampleRate,
                                                                         butterworthQ));
        band.lowPass.setCoefficients (BiquadCoefficients::makeLowPass (lowestFrequencies[i] / sampleRate,
                                                                       butterworthQ));
        band.smoother.setCoefficients (BiquadCoefficients::makeLowPass (getSmoothing (i) / sampleRate, 0.5));
        // At 48 kHz the lowest band peaks after 754 samples and the highest after 6, so the
        // highest waits for 748 and the lowest for none.
        band.delay.resize (std::size_t (getDelay (bands.size() - 1) - getDelay (i)), T (0.0));
        band.delayPosition = 0;
    }
}

template <typename T>
void BandEnvelopeFollower<T>::reset()
{
    highPass.reset();

    for (auto& band : bands)
    {
        band.highPass.reset();
        band.lowPass.reset();
        band.hilbert = {};
        band.smoother.reset();
        // The position may stay where it is, since the whole ring is silent now.
        std::fill (band.delay.begin(), band.delay.end(), T (0.0));
    }
}

template <typename T>
void BandEnvelopeFollower<T>::process (const Block<T>& input, Block<T>& power)
{
    auto rest = input;
    highPass.processBlock (rest);

    power.count = input.count;
    std::fill (power.begin(), power.end(), T (0.0));

    for (auto& band : bands)
    {
        auto part = rest;

        if (&band != &bands.back())
        {
            band.highPass.processBlock (part);
            // What is left for the lower bands. The last band takes all that remains, without a
            // split.
            band.lowPass.processBlock (rest);
        }

        for (auto& sample : part)
            sample = band.hilbert.getPower (sample);

        band.smoother.processBlock (part);

        if (! band.delay.empty())
        {
            for (auto& sample : part)
            {
                // Puts the new value in and takes out the one that went in delay.size() samples
                // ago.
                std::swap (sample, band.delay[band.delayPosition]);
                band.delayPosition = band.delayPosition + 1 == band.delay.size() ? 0 : band.delayPosition + 1;
            }
        }

        for (int i = 0; i < part.count; ++i)
            power[i] += part[i];
    }
}

template class BandEnvelopeFollower<double>;
template class BandEnvelopeFollower<S_Sample>;

} // namespace qelt
