#pragma once

#include "BiquadSection.h"

namespace sorrelton
{

/** The factor by which a difference shrinks in each sample, so that 1 % of it is left after the given time. */
inline double onePercentFactor (double sampleRate, double milliseconds)
{
    return std::pow (0.01, 1.0 / (sampleRate * 0.001 * milliseconds));
}

/** The ballistics of a meter: a low-pass, then a follower with its own times for falling and rising. */
class MeterFollower
{
public:
    /** New coefficients; the reading goes on from where it is. */
    void setup (double sampleRate, const BiquadCoefficients& lowPass, double fallMs, double riseMs)
    {
        filter.coefficients = lowPass;
        fallCoef = onePercentFactor (sampleRate, fallMs);
        riseCoef = onePercentFactor (sampleRate, riseMs);
    }

    void reset()
    {
        filter.reset();
        state = 0.0;
    }

    double process (double x)
    {
        const double y = filter.process (x);
        state = y + (state - y) * (y > state ? riseCoef : fallCoef);
        return state;
    }

private:
    BiquadSection<> filter;
    double fallCoef = 0.0, riseCoef = 0.0, state = 0.0;
};

} // namespace sorrelton
