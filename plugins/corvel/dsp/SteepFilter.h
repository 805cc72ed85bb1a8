#pragma once
#include "corvel/dsp/Biquad.h"

namespace corvel
{

/** A chain of many sections for two channels.

    Two neighbouring sections make a row and are computed at once, the second a sample behind the first. So at each step
    the rows work on different samples, and a block ends with a few steps more than it has samples. The states are the
    same as if each sample had gone through the whole chain by itself. */
class SteepFilter
{
public:
    /** Allocates. */
    void setSections (const FilterSections& design);
    void reset();

    /** In place. Both pointers may be the same. */
    void process (float* left, float* right, int count);

private:
    template <bool atEdge>
    void step (StereoSample input, int time, int count);

    /** Lanes: both channels of the first section, both of the second. */
    struct Row
    {
        Vector b0, b1, b2, a1, a2;
        Biquad<Vector> filter;
        Vector output;
    };

    std::vector<Row> rows;
};

} // namespace corvel
