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

    /** In place. */
    void process (const BiquadCoefficients& coefficients, Sample* samples, int count)
    {
        const BiquadCoefficients c = coefficients;
        Biquad state = *this;       // a local copy stays in registers

        for (int i = 0; i < count; ++i)
            samples[i] = state.process (c, samples[i]);

        *this = state;
    }

    Sample s1 {}, s2 {};
};

using FilterSections = juce::ReferenceCountedArray<juce::dsp::IIR::Coefficients<float>>;

/** A chain of sections as juce::dsp::FilterDesign returns it, for one channel and few sections. */
class FilterBank
{
public:
    /** Allocates. */
    void setSections (const FilterSections& design)
    {
        sections.resize ((size_t) design.size());

        for (size_t i = 0; i < sections.size(); ++i)
            sections[i].coefficients = *design[(int) i];
    }

    /** In place. */
    void process (float* samples, int count)
    {
        for (auto& s : sections)
            s.filter.process (s.coefficients, samples, count);
    }

    void reset()
    {
        for (auto& s : sections)
            s.filter = {};
    }

private:
    struct Section
    {
        BiquadCoefficients coefficients;
        Biquad<float> filter;
    };

    std::vector<Section> sections;
};

inline FilterSections makeButterworthHighPass (float frequency, double sampleRate, int order)
{
    return juce::dsp::FilterDesign<float>::designIIRHighpassHighOrderButterworthMethod (frequency, sampleRate, order);
}

inline FilterSections makeButterworthLowPass (float frequency, double sampleRate, int order)
{
    return juce::dsp::FilterDesign<float>::designIIRLowpassHighOrderButterworthMethod (frequency, sampleRate, order);
}

/** Designs a high shelf, with the corner kept below half the sample rate. Allocates nothing. */
inline BiquadCoefficients makeHighShelf (float frequency, float sampleRate, float q, float decibels)
{
    return juce::dsp::IIR::ArrayCoefficients<float>::makeHighShelf (
        sampleRate, std::min (0.48f * sampleRate, frequency), q, juce::Decibels::decibelsToGain (decibels));
}

} // namespace corvel
