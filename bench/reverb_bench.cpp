// What a second of audio costs in Corvel, beside the plain reverb of JUCE.
// Links: corvel juce_modules
#include "audio_cost.h"
#include "corvel/Processor.h"

namespace
{

double measureCorvel (int numChannels, double sampleRate, const char* input)
{
    corvel::Processor processor;
    auto* parameter = processor.apvts.getParameter ("IN");
    parameter->setValueNotifyingHost (parameter->getValueForText (input));
    return measureProcessor<float> (processor, numChannels, sampleRate);
}

double measureJuce (int numChannels, double sampleRate)
{
    juce::Reverb reverb;
    reverb.setSampleRate (sampleRate);
    return measure<float> (numChannels, sampleRate, [&] (auto& buffer)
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
