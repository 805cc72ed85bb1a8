#include "corvel/dsp/ReverbCore.h"

namespace corvel
{

void ReverbCore::prepare (double sampleRate, int longestBlock)
{
    // The converters' filters can't be made narrow enough for factors above 51, so at very high rates the tanks run
    // faster: beyond 768 kHz with the plug-in's divisors, earlier with larger ones.
    const int multiple = std::min (51 / std::max (divisorA, divisorB), (int) (sampleRate / 44100.0));
    const int factorA = std::max (1, multiple * divisorA), factorB = std::max (1, multiple * divisorB);

    converterA.prepare (sampleRate, factorA, longestBlock);
    converterB.prepare (sampleRate, factorB, longestBlock);
    algorithmA.prepare (sampleRate / factorA, longestBlock);
    algorithmB.prepare (sampleRate / factorB, longestBlock);

    for (auto& channel : outputA)
        channel.assign ((size_t) longestBlock, 0.0f);
}

void ReverbCore::reset()
{
    converterA.reset();
    converterB.reset();
    algorithmA.reset();
    algorithmB.reset();
}

void ReverbCore::setParameters (const EngineSettings& s)
{
    algorithmA.setParameters (s);
    algorithmB.setParameters (s);
}

void ReverbCore::process (float* const* channels, int channelCount, int count)
{
    // From 88.2 kHz on, A gets what B's filter let through. That is part of the sound.
    const int countB = converterB.decimate (channels, channelCount, count);
    const int countA = converterA.decimate (channels, channelCount, count);
    algorithmB.process (converterB.getInnerChannels(), channelCount, countB);
    algorithmA.process (converterA.getInnerChannels(), channelCount, countA);

    float* const a[] = { outputA[0].data(), outputA[1].data() };
    converterB.interpolate (channels, channelCount, count);
    converterA.interpolate (a, channelCount, count);

    for (int c = 0; c < channelCount; ++c)
        juce::FloatVectorOperations::add (channels[c], a[c], count);
}

} // namespace corvel
