#pragma once
#include <array>
#include <vector>

namespace corvel
{

/** Equal all-pass stages in a row. Each gives y = gain x + s and stores x - gain y, which returns as s `length`
    samples later.

    Within `length` samples a stage doesn't depend on its own output, so up to that many samples go through the whole
    chain side by side. The result is the same as one sample at a time, to the last bit. */
class AllpassChain
{
public:
    /** Samples that `process` may read behind the last one of its buffer (they aren't changed). */
    static constexpr int readAhead = 3;

    /** Allocates when the chain grows. The stages start silent. */
    void setStages (int newCount, int newLength);

    void setGain (float newGain)    { gain = newGain; }
    void reset();

    void process (float* samples, int count);

    /** Like the other process, with a gain for each sample in place of the chain's own gain. */
    void process (float* samples, const float* gains, int count);

private:
    template <int vectors, bool partial> void processStretch (float* samples, int count);

    std::vector<float> memory;      // one stage after the other
    int stageCount = 0, length = 1, stride = 1, index = 0;
    float gain = 0.0f;
};

/** Eight long all-pass stages that smear an input over some 60 ms. */
class Diffuser
{
public:
    void prepare (double sampleRate);
    void reset();
    void process (float* samples, int count, int activeStages);

private:
    std::array<AllpassChain, 8> stages;
};

} // namespace corvel
