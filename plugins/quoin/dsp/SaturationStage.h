#pragma once
#include "sorrelton/dsp/OnePoleSection.h"

namespace quoin
{

/** A soft clipper whose curve leans with its own last output; small signals pass with a gain of 1.
    Rounding to the sample type, where it's done, is part of the sound in single precision. */
class SaturationStage
{
public:
    void configure (double sampleRate)
    {
        preEmphasis.setup (sampleRate, 4150.0, std::exp (-1.15) - 1.0);
        deEmphasis.setup (sampleRate, 10000.0, std::exp (1.1442499780654907) - 1.0);
        biasFilter.setup (sampleRate, 500.0);
        dcBlocker.setup (sampleRate, 5.0);
    }

    void reset()
    {
        feedback = 0.0;
        preEmphasis.reset();
        deEmphasis.reset();
        biasFilter.reset();
        dcBlocker.reset();
    }

    template <typename Sample>
    Sample process (Sample x)
    {
        const auto v = static_cast<Sample> (preEmphasis.process (x * 0.2));
        const auto b = static_cast<Sample> (feedback) * v;
        const auto bias = biasFilter.process (Sample (0.2) * b / std::sqrt (b * b + Sample (1)));
        const auto clipped = v / std::sqrt (v * v + Sample (1)) - bias;
        feedback = dcBlocker.process (deEmphasis.process (clipped));
        return static_cast<Sample> (feedback) * Sample (5);
    }

private:
    double feedback = 0.0;
    sorrelton::HighShelf preEmphasis, deEmphasis;
    sorrelton::LowPass biasFilter;
    sorrelton::HighPass dcBlocker;
};

} // namespace quoin
