#pragma once
#include "corvel/dsp/RateConverter.h"
#include "corvel/dsp/ReverbAlgorithm.h"
#include "corvel/dsp/TankA.h"
#include "corvel/dsp/TankB.h"

namespace corvel
{

using ReverbAlgorithmA = ReverbAlgorithm<TankA>;
using ReverbAlgorithmB = ReverbAlgorithm<TankB>;

/** Both halves of the reverb, each at its own rate, added up. */
class ReverbCore
{
public:
    void prepare (double sampleRate, int longestBlock);
    void reset();
    void setParameters (const EngineSettings&);

    /** Replaces the input by the wet signal. */
    void process (float* const* channels, int channelCount, int count);

private:
    RateConverter converterA { false }, converterB { true };
    ReverbAlgorithmA algorithmA;
    ReverbAlgorithmB algorithmB;
    std::array<std::vector<float>, 2> outputA;
};

} // namespace corvel
