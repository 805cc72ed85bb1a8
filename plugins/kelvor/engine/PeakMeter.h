#pragma once
#include "qelt/dsp/OnePole.h"

namespace qelt
{

/** Shows the peaks of a level: up at once, down within about a second. A meter of gains shows reductions, 1 - gain. */
class PeakMeter
{
public:
    explicit PeakMeter (bool ofGains) : invert (ofGains) {}

    void setSampleRate (double sampleRate)
    {
        fast.setCoefficients (OnePoleCoefficients::makeLowPass (318.30988618379064 / sampleRate));     // 0.5 ms
        release = OnePoleCoefficients::makeLowPass (0.5305164769729844 / sampleRate);                  // 300 ms
    }

    void reset()
    {
        fast.settle (invert ? 1.0 : 0.0);
        lastInput = value = 0.0;
    }

    void copyState (const PeakMeter& other)
    {
        fast.copyState (other.fast);
        lastInput = other.lastInput;
        value = other.value;
    }

    void process (const Block<double>& block)
    {
        for (const auto sample : block)
        {
            const auto smoothed = fast.process (std::abs (sample));
            const auto x = invert ? 1.0 - smoothed : smoothed;
            const auto fallen = release.b0 * x + release.b1 * lastInput + release.c1 * value;
            value = x < value ? fallen : x;
            lastInput = x;
        }
    }

    /** The level or the gain, linear. */
    double getReading() const       { return invert ? 1.0 - value : value; }

private:
    const bool invert;
    OnePole<double> fast;
    OnePoleCoefficients release;
    double lastInput = 0.0, value = 0.0;
};

} // namespace qelt
