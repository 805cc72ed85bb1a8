#pragma once
#include "corvel/dsp/Vector.h"
#include <juce_dsp/juce_dsp.h>

namespace corvel
{

/** Coefficients of a second-order section, from JUCE's designs. Making them allocates nothing. */
struct BiquadCoefficients
{
    BiquadCoefficients() = default;

    BiquadCoefficients (const std::array<float, 6>& c)
    {
        const float scale = 1.0f / c[3];
        b0 = c[0] * scale;
        b1 = c[1] * scale;
        b2 = c[2] * scale;
        a1 = c[4] * scale;
        a2 = c[5] * scale;
    }

    BiquadCoefficients (const juce::dsp::IIR::Coefficients<float>& c)
    {
        const float* raw = c.getRawCoefficients();
        const bool first = c.getFilterOrder() == 1;
        b0 = raw[0];
        b1 = raw[1];
        b2 = first ? 0.0f : raw[2];
        a1 = first ? raw[2] : raw[3];
        a2 = first ? 0.0f : raw[4];
    }

    float b0 = 1.0f, b1 = 0.0f, b2 = 0.0f, a1 = 0.0f, a2 = 0.0f;
};

/** State of a second-order section. Unlike juce::dsp::IIR::Filter::process it never rounds its state at the end of a
    block, so the output doesn't depend on how the host cuts its blocks. */
template <typename Sample>
struct Biquad
{
    template <typename Coefficients>
    Sample process (const Coefficients& c, Sample x)
    {
        const Sample y = c.b0 * x + s1;
        s1 = (c.b1 * x + s2) - c.a1 * y;        // the term that depends on y comes last
        s2 = c.b2 * x - c.a2 * y;
        return y;
    }

    Sample s1 {}, s2 {};
};

/** A Biquad for one channel, with its coefficients. Each sample waits for the one before it, so filters are quickest
    when several share a loop, as local copies that stay in the registers. */
struct Filter
{
    float process (float x)     { return state.process (coefficients, x); }
    void reset()                { state = {}; }

    BiquadCoefficients coefficients;
    Biquad<float> state;
};

/** A filter of any order, as sections of order 1 or 2 in series. */
using FilterChain = std::vector<Filter>;

/** Runs the sections behind the first one, in place. Filters of order 1 or 2 have none, and out of line this costs
    them nothing. */
[[gnu::noinline]] inline void processFurther (FilterChain& chain, float* samples, int count)
{
    for (size_t section = 1; section < chain.size(); ++section)
        for (int i = 0; i < count; ++i)
            samples[i] = chain[section].process (samples[i]);
}

/** Two filters in series, in place. */
inline void processBoth (FilterChain& first, FilterChain& second, float* samples, int count)
{
    Filter a = first[0], b = second[0];

    for (int i = 0; i < count; ++i)
        samples[i] = b.process (a.process (samples[i]));

    first[0] = a;
    second[0] = b;
    processFurther (first, samples, count);
    processFurther (second, samples, count);
}

using FilterSections = juce::ReferenceCountedArray<juce::dsp::IIR::Coefficients<float>>;

inline FilterChain makeChain (const FilterSections& design)
{
    FilterChain chain;

    for (const auto* section : design)
        chain.push_back ({ *section });

    return chain;
}

/** Butterworth filters of any order. Making them allocates. */
inline FilterChain makeHighPass (float frequency, double sampleRate, int order)
{
    using Design = juce::dsp::FilterDesign<float>;
    return makeChain (Design::designIIRHighpassHighOrderButterworthMethod (frequency, sampleRate, order));
}

inline FilterChain makeLowPass (float frequency, double sampleRate, int order)
{
    using Design = juce::dsp::FilterDesign<float>;
    return makeChain (Design::designIIRLowpassHighOrderButterworthMethod (frequency, sampleRate, order));
}

/** Designs a high shelf, with the corner kept below half the sample rate. Allocates nothing. */
inline BiquadCoefficients makeHighShelf (float frequency, float sampleRate, float q, float decibels)
{
    return juce::dsp::IIR::ArrayCoefficients<float>::makeHighShelf (
        sampleRate, std::min (0.48f * sampleRate, frequency), q, juce::Decibels::decibelsToGain (decibels));
}

} // namespace corvel
