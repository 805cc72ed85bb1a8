#pragma once
#include "corvel/dsp/Kernels.h"
#include <array>
#include <vector>

namespace corvel
{

/** Equal all-pass stages in a row, as AllpassStages describes them. */
class AllpassChain
{
public:
    AllpassChain() = default;
    AllpassChain (const AllpassChain&) = delete;

    /** Allocates when the chain grows. The stages start silent. */
    void setStages (int count, int length);

    void setGain (float gain)       { stages.gain = gain; }
    void reset();

    /** The output is another buffer than the input, and both go on for AllpassStages::margin. */
    void process (const float* input, float* output, int count)
    {
        getKernels().processStages (stages, input, output, count);
    }

    /** Like the other process, with a gain for each sample in place of the chain's own gain. Slow. */
    void process (const float* input, const float* gains, float* output, int count);

private:
    AllpassStages stages;
    std::vector<float> memory;
};

/** Eight long all-pass stages that smear an input over some 60 ms. */
class Diffuser
{
public:
    void prepare (double sampleRate);
    void reset();

    /** In place. */
    void process (float* samples, int count, int activeStages);

private:
    struct Stage
    {
        std::vector<float> stored;      // a ring
        size_t next = 0;
    };

    std::array<Stage, 8> stages;
};

} // namespace corvel
