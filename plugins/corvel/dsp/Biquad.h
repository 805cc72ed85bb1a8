#pragma once
#include <juce_dsp/juce_dsp.h>

namespace corvel
{

/** Two channels, filtered side by side. */
using StereoSample = float __attribute__ ((vector_size (8)));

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
    Sample process (const BiquadCoefficients& c, Sample x)
    {
        const Sample y = c.b0 * x + s1;
        s1 = c.b1 * x - c.a1 * y + s2;
        s2 = c.b2 * x - c.a2 * y;
        return y;
    }

    Sample s1 {}, s2 {};
};

/** A chain of sections as juce::dsp::FilterDesign returns it. */
template <typename Sample>
class FilterBank
{
public:
    /** Allocates; the states of sections that stay are kept. */
    void setSections (const juce::ReferenceCountedArray<juce::dsp::IIR::Coefficients<float>>& design)
    {
        sections.resize ((size_t) design.size());

        for (size_t i = 0; i < sections.size(); ++i)
            sections[i].coefficients = *design[(int) i];
    }

    Sample process (Sample x)
    {
        for (auto& s : sections)
            x = s.filter.process (s.coefficients, x);

        return x;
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
        Biquad<Sample> filter;
    };

    std::vector<Section> sections;
};

} // namespace corvel
