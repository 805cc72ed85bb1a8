// What a second of audio costs in Corvel, beside the plain reverb of JUCE and, with Debian's package
// dragonfly-reverb-vst, beside a free plate and a free hall.
// Links: corvel plugin_host juce_modules
#include "audio_cost.h"
#include "corvel/Processor.h"
#include "tools/plughost/HostedPlugin.h"

namespace {

double measureCorvel(int numChannels, double sampleRate, const char* input)
{
    corvel::Processor processor;
    auto* parameter = processor.apvts.getParameter("IN");
    parameter->setValueNotifyingHost(parameter->getValueForText(input));
    return measureProcessor<float>(processor, numChannels, sampleRate);
}

double measureJuce(int numChannels, double sampleRate)
{
    juce::Reverb reverb;
    reverb.setSampleRate(sampleRate);
    return measure<float>(numChannels, sampleRate, [&](auto& buffer) {
        if (numChannels == 2)
            reverb.processStereo(buffer.getWritePointer(0), buffer.getWritePointer(1), blockLength);
        else
            reverb.processMono(buffer.getWritePointer(0), blockLength);
    });
}

} // namespace

int main()
{
    // JUCE tells its log about each plug-in it loads.
    static struct : juce::Logger {
        void logMessage(const juce::String&) override { }
    } silentLogger;
    juce::Logger::setCurrentLogger(&silentLogger);
    const juce::ScopedJuceInitialiser_GUI juceRunning;

    std::vector<std::unique_ptr<HostedPlugin>> others;
    juce::String names;

    for (const char* name : {"Plate", "Hall"}) {
        const juce::File file(juce::String("/usr/lib/lxvst/Dragonfly") + name + "Reverb-vst.so");

        if (!file.existsAsFile()) {
            std::printf("For the %s, install the Debian package dragonfly-reverb-vst.\n", name);
            continue;
        }

        others.push_back(std::make_unique<HostedPlugin>(file));
        names += juce::String(name).paddedLeft(' ', 8).paddedRight(' ', 17);
    }

    std::printf("Milliseconds for a second of audio; in brackets, how many times that Corvel takes\n"
                "%-27s %6s%8s%9s%s\n",
        "", "Corvel", "JUCE", "", names.toRawUTF8());

    for (const double sampleRate : {48000.0, 96000.0}) {
        struct {
            const char* name;
            int numChannels;
            const char* input;
        } cases[] = {{"mono", 1, "mono"}, {"stereo, input summed", 2, "mono"}, {"stereo", 2, "stereo"}};

        for (const auto& c : cases) {
            const double time = measureCorvel(c.numChannels, sampleRate, c.input);
            const auto compare = [&](double other) { std::printf("  %6.2f (%.2f x)", other, time / other); };

            std::printf("%2.0f kHz %-20s %6.2f", sampleRate / 1000.0, c.name, time);
            compare(measureJuce(c.numChannels, sampleRate));

            // These know stereo only: on a mono track a host runs them with both channels too.
            for (const auto& other : others)
                compare(measureProcessor<float>(other->getInstance(), 2, sampleRate));

            std::printf("\n");
        }
    }
}
