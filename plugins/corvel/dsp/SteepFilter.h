#pragma once
#include "corvel/dsp/Biquad.h"
#include "corvel/dsp/Kernels.h"

namespace corvel
{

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
