#pragma once
#include "qelt/dsp/Lanes.h"
#include <array>

namespace qelt
{

inline constexpr double butterworthQ = 0.7071067811865476;

/** The coefficients of a second-order section: y = b0 x + b1 x1 + b2 x2 + c1 y1 + c2 y2. The feedback coefficients are
    stored negated. The default coefficients pass the input unchanged.

    The designs take the frequency as a fraction of the sample rate. */
struct BiquadCoefficients
{
    double b0 = 1.0, b1 = 0.0, b2 = 0.0;
    double c1 = 0.0, c2 = 0.0;

    /** With a frequency of 0.5 or more the section passes its input unchanged. */
    static BiquadCoefficients makeLowPass (double frequency, double q);

    /** With a frequency above 0.5 the section is silent. */
    static BiquadCoefficients makeHighPass (double frequency, double q);

    /** With a frequency of 0.5 or more the section passes its input unchanged. */
    static BiquadCoefficients makeAllPass (double frequency, double q);

    /** With a frequency of 0.5 or more the section is a plain gain. */
    static BiquadCoefficients makeLowShelf (double frequency, double gainDecibels, double q);
};

/** A second-order section with its state, in direct form I. */
template <typename T>
class Biquad
{
public:
    Biquad() = default;
    Biquad (const BiquadCoefficients& design) : coefficients (design) {}

    /** Changes the coefficients and keeps the state. */
    void setCoefficients (const BiquadCoefficients& design)     { coefficients = design; }

    void reset()        { x1 = x2 = y1 = y2 = T (0.0); }

    /** Sets the state to the steady state for a constant input. */
    void settle (T input)
    {
        const auto& c = coefficients;
        const auto feedback = 1.0 - c.c1 - c.c2;

        if (feedback == 0.0)
            return reset();

        auto gain = (c.b0 + c.b1 + c.b2) / feedback;

        if (std::abs (gain - 1.0) < 1.0e-9)
            gain = 1.0;

        x1 = x2 = input;
        y1 = y2 = input * gain;
    }

    /** Takes over another section's state, not its coefficients. One channel takes the left one of two. */
    template <typename U>
    void copyState (const Biquad<U>& other)
    {
        x1 = T (other.x1);  x2 = T (other.x2);
        y1 = T (other.y1);  y2 = T (other.y2);
    }

    /** As copyState, for a section that is to filter 1 - x where the other one filtered x. Exact for a section that
        passes a constant unchanged. */
    void copyStateOfComplement (const Biquad& other)
    {
        x1 = 1.0 - other.x1;  x2 = 1.0 - other.x2;
        y1 = 1.0 - other.y1;  y2 = 1.0 - other.y2;
    }

    T getLastOutput() const     { return y1; }

    T process (T x)
    {
        const auto& c = coefficients;
        // The newest output is added last, so that the rest of the sum doesn't wait for the previous sample.
        const auto y = c.b0 * x + c.b1 * x1 + c.b2 * x2 + c.c2 * y2 + c.c1 * y1;
        x2 = x1;  x1 = x;
        y2 = y1;  y1 = y;
        return y;
    }

    /** Input and output may be the same. */
    void processBlock (const T* input, T* output, int count)
    {
        auto section = *this;       // a local copy stays in registers, since the output can't alias it

        for (int i = 0; i < count; ++i)
            output[i] = section.process (input[i]);

        *this = section;
    }

    void processBlock (Block<T>& block)     { processBlock (block.samples, block.samples, block.count); }

private:
    template <typename U>
    friend class Biquad;

    BiquadCoefficients coefficients;
    T x1 = 0.0, x2 = 0.0, y1 = 0.0, y2 = 0.0;
};

/** Second-order sections in series. */
template <typename T, int size>
class BiquadChain
{
public:
    Biquad<T>& operator[] (int section)                 { return sections[std::size_t (section)]; }
    const Biquad<T>& operator[] (int section) const     { return sections[std::size_t (section)]; }

    void reset()
    {
        for (auto& section : sections)
            section.reset();
    }

    /** Sets the state to the steady state for a constant input. */
    void settle (T input)
    {
        for (auto& section : sections)
        {
            section.settle (input);
            input = section.getLastOutput();
        }
    }

    template <typename U>
    void copyState (const BiquadChain<U, size>& other)
    {
        for (int i = 0; i < size; ++i)
            (*this)[i].copyState (other[i]);
    }

    T getLastOutput() const     { return sections.back().getLastOutput(); }

    void processBlock (T* samples, int count)
    {
        auto chain = sections;

        for (int i = 0; i < count; ++i)
        {
            auto x = samples[i];

            for (auto& section : chain)
                x = section.process (x);

            samples[i] = x;
        }

        sections = chain;
    }

    void processBlock (Block<T>& block)     { processBlock (block.samples, block.count); }

private:
    std::array<Biquad<T>, std::size_t (size)> sections;
};

} // namespace qelt
