#pragma once
#include "qelt/dsp/Biquad.h"
#include "qelt/dsp/OnePole.h"
#include <algorithm>

namespace qelt
{

/** Follows a level or a gain reduction: rises by the attack time, falls by the release time. Near the turning point it
    blends the two times, so that there is no hard switch. T is double, or S_Sample for two channels. */
template <typename T>
class DetectorEnvelope
{
public:
    /** Frequencies are shares of the sample rate. A mix of 0 smooths the output by the faster of the two times, a mix
        of 1 by the low pass alone. With releaseToLevel the output falls towards the level, otherwise towards 0. */
    void design (double attackFrequency, double releaseFrequency, double lowPass, double mix, bool toLevel)
    {
        attack = OnePoleCoefficients::makeLowPass (attackFrequency);
        release = OnePoleCoefficients::makeLowPass (releaseFrequency);
        releaseToLevel = toLevel;

        const auto faster = std::max (attackFrequency, releaseFrequency);
        outputFilter.setCoefficients (BiquadCoefficients::makeLowPass (
            std::exp ((1.0 - mix) * std::log (faster) + mix * std::log (lowPass)), butterworthQ));
    }

    void reset()
    {
        output = lastInput = 0.0;
        outputFilter.reset();
    }

    /** Copies another envelope's state, not its settings. */
    template <typename U>
    void copyState (const DetectorEnvelope<U>& other)
    {
        output = T (other.output);
        lastInput = T (other.lastInput);
        outputFilter.copyState (other.outputFilter);
    }

    T process (T x)     { return outputFilter.process (follow (x)); }

protected:
    template <typename U>
    friend class DetectorEnvelope;

    /** The output goes from falling to rising while the input lies 0 to this much above it. */
    static constexpr double blendWidth = 0.025;

    /** The weight of the attack, 0 to 1, for an input that lies `difference` above the output. */
    static T getAttackWeight (T difference)
    {
        const auto u = select (difference < blendWidth, select (difference > 0.0, difference, 0.0), blendWidth)
                        * (1.0 / blendWidth);
        const auto u2 = u * u, u4 = u2 * u2;
        return u4 * u4 * ((6435.0 - 40040.0 * u) + (108108.0 - 163800.0 * u) * u2
                          + ((150150.0 - 83160.0 * u) + (25740.0 - 3432.0 * u) * u2) * u4);
    }

    T follow (T x)
    {
        const auto difference = x - output;
        const auto rising = attack.b0 * x + attack.b1 * lastInput + attack.c1 * output;
        const auto falling = (release.b0 * x + release.b1 * lastInput) * (releaseToLevel ? 1.0 : 0.0)
                                + release.c1 * output;
        lastInput = x;

        // Nearly always it is one of them, and then the next sample needn't wait for the blend.
        if (isAny ((difference > 0.0) & (difference < blendWidth)))
        {
            const auto weight = getAttackWeight (difference);
            output = (1.0 - weight) * falling + weight * rising;
        }
        else
        {
            output = select (difference > 0.0, rising, falling);
        }

        return output;
    }

    OnePoleCoefficients attack, release;
    bool releaseToLevel = true;
    T output = 0.0, lastInput = 0.0;        // of the stage that follows the input
    Biquad<T> outputFilter;
};

/** The frequency of a time constant, as a share of the sample rate. */
inline double getTimeFrequency (double seconds, double sampleRate)
{
    return seconds > 0.0 ? 1.0 / (seconds * sampleRate) : 1.0 / (2.0 * std::numbers::pi);
}

/** The frequency of the low passes that only round off what detectors and gains do, as a share of the sample rate. */
inline double getSmoothingLowPass (double sampleRate)       { return std::min (21600.0 / sampleRate, 0.49); }

} // namespace qelt
