#include "corvel/dsp/SteepFilter.h"

namespace corvel
{

FilterSections makeSteepLowPass (SteepDesign design, float frequency, double sampleRate, float stopBandDb,
                                 float passBandDb, float transition)
{
    using Design = juce::dsp::FilterDesign<float>;
    const auto make = design == SteepDesign::chebyshev1 ? Design::designIIRLowpassHighOrderChebyshev1Method
                    : design == SteepDesign::chebyshev2 ? Design::designIIRLowpassHighOrderChebyshev2Method
                                                        : Design::designIIRLowpassHighOrderEllipticMethod;
    return make (frequency, sampleRate, transition, passBandDb, stopBandDb);
}

void SteepFilter::setSections (const FilterSections& design)
{
    const int count = design.size();
    jassert (count > 0 && count <= StereoSections::most);
    sections.count = (count + 1) / 2 * 2;

    for (int place = 0; place < StereoSections::most; ++place)
    {
        // JUCE sorts the sections by resonance. One after the other in that order, the strongest together raise the
        // rounding noise to 30 dB below the signal; taken from both ends in turn they leave it below 80 dB.
        const int section = place % 2 == 0 ? place / 2 : count - 1 - place / 2;
        const auto c = place < count ? BiquadCoefficients (*design[section]) : BiquadCoefficients();

        for (const int i : { 2 * place, 2 * place + 1 })
        {
            sections.b0[i] = c.b0;
            sections.b1[i] = c.b1;
            sections.b2[i] = c.b2;
            sections.a1[i] = c.a1;
            sections.a2[i] = c.a2;
        }
    }
}

void SteepFilter::reset()
{
    sections.state = {};
}

} // namespace corvel
