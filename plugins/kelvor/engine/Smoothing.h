#pragma once
#include "qelt/dsp/OnePole.h"
#include <algorithm>

namespace qelt
{

/** The length of the compressor's fades, in samples. */
inline int getFadeLength (double sampleRate)        { return int (0.036 * sampleRate + 0.5); }

/** A setting that moves to its target without a step. */
class SmoothedValue
{
public:
    explicit SmoothedValue (double start) : target (start) {}

    void setSampleRate (double sampleRate)
    {
        smoother.setCoefficients (OnePoleCoefficients::makeLowPass (2.44312 / sampleRate));
        hurryDecay = std::exp (-2.0 * std::numbers::pi * 32.0 / sampleRate);
    }

    void setTarget (double newTarget)   { target = newTarget; }

    void reset()
    {
        smoother.settle (target);
        hurried = 0.0;
    }

    /** Goes the rest of the way to the present target quickly; the next target is approached slowly again. */
    void hurry()
    {
        hurried += smoother.getLastOutput() - target;
        smoother.settle (target);
    }

    /** Goes on where another one is. The sample rates may differ. */
    void takeOver (const SmoothedValue& other)
    {
        target = other.target;
        smoother.copyState (other.smoother);
        hurried = other.hurried;
    }

    double getNext()
    {
        hurried = isFar (hurried) ? hurried * hurryDecay : 0.0;
        return (isGliding() ? smoother.process (target) : target) + hurried;
    }

    template <typename T>
    void multiply (T* samples, int count)
    {
        if (isGliding() || isFar (hurried) || target != 1.0)
            for (int i = 0; i < count; ++i)
                samples[i] *= getNext();
    }

private:
    static bool isFar (double distance)     { return std::abs (distance) > 1.0e-9; }
    bool isGliding() const                  { return isFar (smoother.getLastOutput() - target); }

    double target;
    OnePole<double> smoother;
    double hurried = 0.0, hurryDecay = 0.0;     // what is left of the ways that hurry has cut short
};

/** Fades linearly between two signals. It starts at the first signal. */
class LinearCrossfade
{
public:
    void setLength (int samples)        { length = samples; settle(); }
    void headForFirst (bool first)      { toFirst = first; }
    void settle()                       { position = toFirst ? 0 : length; }

    /** Stays at the first signal for some samples before the next fade to the second one begins. */
    void holdFirst (int samples)        { position = -samples; }

    /** The number of samples that a fade back to the first signal would take. */
    int getPosition() const             { return std::max (position, 0); }
    bool isAtFirst() const              { return toFirst && position <= 0; }
    bool isAtSecond() const             { return ! toFirst && position == length; }

    template <typename T>
    T process (T first, T second)
    {
        if (isAtFirst())
            return first;

        if (isAtSecond())
            return second;

        const auto share = double (getPosition()) / length;
        position += toFirst ? -1 : 1;
        return (1.0 - share) * first + share * second;
    }

private:
    int length = 1600, position = 0;
    bool toFirst = true;
};

} // namespace qelt
