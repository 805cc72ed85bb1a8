#pragma once
#include "corvel/dsp/Biquad.h"
#include "corvel/dsp/Kernels.h"

namespace corvel
{

enum class SteepDesign { chebyshev1, chebyshev2, elliptic };

/** A low-pass that falls from the pass band's level to the stop band's within the transition, a fraction of the sample
    rate around the frequency. Making it allocates. */
FilterSections makeSteepLowPass (SteepDesign, float frequency, double sampleRate, float stopBandDb,
                                 float passBandDb = -0.5f, float transition = 0.015f);

/** A chain of many sections for two channels. */
class SteepFilter
{
public:
    /** Up to 16 sections, which are more than any sample rate needs. */
    void setSections (const FilterSections& design);
    void reset();

    /** In place. Both pointers may be the same. */
    void process (float* left, float* right, int count)
    {
        getKernels().processSections (sections, left, right, count);
    }

private:
    StereoSections sections;
};

} // namespace corvel
