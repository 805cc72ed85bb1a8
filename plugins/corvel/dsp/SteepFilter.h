#pragma once
#include "corvel/dsp/Biquad.h"

namespace corvel
{

/** A chain of many sections for two channels.

    All sections work at the same time, each a sample behind the one before, so that none waits for another. A block
    ends with a few steps more than it has samples. The states are the same as if each sample had gone through the
    whole chain by itself. */
class SteepFilter
{
public:
    /** Allocates. Up to 16 sections, which are more than any sample rate needs. */
    void setSections (const FilterSections& design);
    void reset();

    /** In place. Both pointers may be the same. */
    void process (float* left, float* right, int count);

private:
    /** Two sections. Lanes: both channels of the first, both of the second. */
    struct Row
    {
        Vector b0, b1, b2, a1, a2;
    };

    struct State
    {
        Biquad<Vector> filter;
        Vector output {};
    };

    template <size_t rowCount>
    void processRows (float* left, float* right, int count);

    template <bool atEdge, size_t rowCount>
    static StereoSample step (const std::array<Row, rowCount>&, std::array<State, rowCount>&,
                              StereoSample input, int time, int count);

    static constexpr size_t mostRows = 8;
    std::array<Row, mostRows> rows;
    std::array<State, mostRows> states;
    void (SteepFilter::* processAll) (float*, float*, int) = nullptr;
};

} // namespace corvel
