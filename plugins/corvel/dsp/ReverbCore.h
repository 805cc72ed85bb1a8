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
    /** Each half divides its rate by a number of its own, from 1 to 16. A host's rate below 44.1 kHz isn't divided, and
        one from 88.2 kHz on is brought below that first, as far as the converters can. */
    explicit ReverbCore (int rateDivisorA = 3, int rateDivisorB = 1)
        : divisorA (rateDivisorA), divisorB (rateDivisorB)
    {
    }

    void prepare (double sampleRate, int longestBlock);
    void reset();
    void setParameters (const EngineSettings&);

    /** Replaces the input by the wet signal. */
    void process (float* const* channels, int channelCount, int count);

private:
    const int divisorA, divisorB;
    RateConverter converterA { false }, converterB { true };
    ReverbAlgorithmA algorithmA;
    ReverbAlgorithmB algorithmB;
    std::array<std::vector<float>, 2> outputA;
};

} // namespace corvel
