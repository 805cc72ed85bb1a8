#pragma once
#include "qelt/dsp/Lanes.h"
#include <numbers>

namespace qelt
{

/** The coefficients of a first-order section: y = b0 x + b1 x1 + c1 y1. The defaults pass the input unchanged. */
struct OnePoleCoefficients
{
    double b0 = 1.0, b1 = 0.0, c1 = 0.0;

    /** The frequency is a fraction of the sample rate. At 0.5 or more the section passes its input unchanged. */
    static OnePoleCoefficients makeLowPass (double frequency)
    {
        if (frequency >= 0.5)
            return {};

        const auto t = std::tan (std::numbers::pi * frequency);
        return { t / (1.0 + t), t / (1.0 + t), (1.0 - t) / (1.0 + t) };
    }
};

/** A first-order section with its state. */
template <typename T>
class OnePole
{
public:
    OnePole() = default;
    OnePole (const OnePoleCoefficients& design) : coefficients (design) {}

    /** Changes the coefficients and keeps the state. */
    void setCoefficients (const OnePoleCoefficients& design)    { coefficients = design; }

    void reset()        { x1 = y1 = T (0.0); }

    /** Sets the state to the steady state for a constant input. */
    void settle (T input)
    {
        auto gain = (coefficients.b0 + coefficients.b1) / (1.0 - coefficients.c1);

        if (std::abs (gain - 1.0) < 1.0e-9)
            gain = 1.0;

        x1 = input;
        y1 = input * gain;
    }

    /** Takes over another section's state, not its coefficients. One channel takes the left one of two. */
    template <typename U>
    void copyState (const OnePole<U>& other)
    {
        x1 = T (other.x1);
        y1 = T (other.y1);
    }

    T getLastOutput() const     { return y1; }

    T process (T x)
    {
        y1 = coefficients.b0 * x + coefficients.b1 * x1 + coefficients.c1 * y1;
        x1 = x;
        return y1;
    }

private:
    template <typename U>
    friend class OnePole;

    OnePoleCoefficients coefficients;
    T x1 = 0.0, y1 = 0.0;
};

} // namespace qelt
