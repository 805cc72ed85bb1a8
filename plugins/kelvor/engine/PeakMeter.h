#pragma once
#include "qelt/dsp/OnePole.h"

namespace qelt
{

/** Shows the peaks of a level: up at once, down within about a second. A meter of gains shows reductions, 1 - gain.
    T is double, or S_Sample for two channels. */
template <typename T>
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

    template <typename U>
    void copyState (const PeakMeter<U>& other)
    {
        fast.copyState (other.fast);
        lastInput = T (other.lastInput);
        value = T (other.value);
    }

    void process (T sample)
    {
        const auto smoothed = fast.process (eachLane (sample, [] (double x) { return std::abs (x); }));
        const auto x = invert ? 1.0 - smoothed : smoothed;
        const auto fallen = release.b0 * x + release.b1 * lastInput + release.c1 * value;
        value = select (x < value, fallen, x);
        lastInput = x;
    }

    /** The level or the gain, linear. */
    T getReading() const        { return invert ? 1.0 - value : value; }

private:
    template <typename U>
    friend class PeakMeter;

    bool invert;
    OnePole<T> fast;
    OnePoleCoefficients release;
    T lastInput = 0.0, value = 0.0;
};

} // namespace qelt
