// What a second of audio costs in Corvel, beside the plain reverb of JUCE.
// Links: corvel juce_modules
#include "corvel/Processor.h"

#include <chrono>

namespace
{

constexpr int blockLength = 512;

/** Milliseconds for a second of audio: the best of many short runs, since other programs only ever add to it. */
template <typename Process>
double measure (int numChannels, double sampleRate, Process&& process)
{
    const juce::ScopedNoDenormals noDenormals;
    juce::Random random (1);
    juce::AudioBuffer<float> noise (numChannels, blockLength), buffer;

    for (int channel = 0; channel < numChannels; ++channel)
        for (int i = 0; i < blockLength; ++i)
            noise.setSample (channel, i, random.nextFloat() - 0.5f);

    auto best = std::chrono::duration<double, std::milli>::max();

    for (int run = 0; run < 300; ++run)
    {
        const auto start = std::chrono::steady_clock::now();

        for (int block = 0; block < 8; ++block)
        {
            buffer.makeCopyOf (noise, true);
            process (buffer);
        }

        best = std::min<decltype (best)> (best, std::chrono::steady_clock::now() - start);
    }

    return best.count() * sampleRate / (8 * blockLength);
}

double measureCorvel (int numChannels, double sampleRate, const char* input)
{
    corvel::Processor processor;
    const auto channels = juce::AudioChannelSet::canonicalChannelSet (numChannels);
    processor.setBusesLayout ({ { channels }, { channels } });

    auto* parameter = processor.apvts.getParameter ("IN");
    parameter->setValueNotifyingHost (parameter->getValueForText (input));
    processor.prepareToPlay (sampleRate, blockLength);
    juce::MidiBuffer midi;
    return measure (numChannels, sampleRate, [&] (auto& buffer) { processor.processBlock (buffer, midi); });
}

double measureJuce (int numChannels, double sampleRate)
{
    juce::Reverb reverb;
    reverb.setSampleRate (sampleRate);
    return measure (numChannels, sampleRate, [&] (auto& buffer)
    {
        if (numChannels == 2)
            reverb.processStereo (buffer.getWritePointer (0), buffer.getWritePointer (1), blockLength);
        else
            reverb.processMono (buffer.getWritePointer (0), blockLength);
    });
}

} // namespace

int main()
{
    const juce::ScopedJuceInitialiser_GUI juceRunning;
    std::printf ("Milliseconds for a second of audio\n%-26s %6s  %s\n", "", "JUCE", "Corvel");

    for (const double sampleRate : { 48000.0, 96000.0 })
    {
        struct { const char* name; int numChannels; const char* input; } cases[] = {
            { "mono", 1, "mono" }, { "stereo, input summed", 2, "mono" }, { "stereo", 2, "stereo" } };

        for (const auto& c : cases)
        {
            const double juceTime = measureJuce (c.numChannels, sampleRate);
            const double time = measureCorvel (c.numChannels, sampleRate, c.input);
            std::printf ("%2.0f kHz %-20s %6.2f  %6.2f (%.1f x)\n", sampleRate / 1000.0, c.name, juceTime, time, time / juceTime);
        }
    }
}
