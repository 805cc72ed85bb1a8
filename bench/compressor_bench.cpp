// What a second of audio costs in Bramblet and Quoin, beside the plain compressor of JUCE.
// Links: bramblet quoin juce_modules
#include "audio_cost.h"
#include "bramblet/Processor.h"
#include "quoin/Processor.h"

#include <juce_dsp/juce_dsp.h>

namespace {

template <typename Sample> double measureJuce(int numChannels, double sampleRate)
{
    // The settings match no particular setting of our plug-ins: the result is the yardstick by
    // which printRows divides.
    juce::dsp::Compressor<Sample> compressor;
    compressor.prepare({sampleRate, blockLength, static_cast<juce::uint32>(numChannels)});
    compressor.setThreshold(-20);
    compressor.setRatio(4);
    return measure<Sample>(numChannels, sampleRate, [&](auto& buffer) {
        // The block is only a view of the buffer, and the replacing context uses it as input and
        // output, so the samples are compressed in place without a copy.
        juce::dsp::AudioBlock<Sample> block(buffer);
        compressor.process(juce::dsp::ProcessContextReplacing<Sample>(block));
    });
}

template <typename Sample> void printRows(int numChannels, double sampleRate)
{
    // Two instances with the same compression, which differ only in the timing parameter, so that
    // the two columns show what the timing costs.
    bramblet::Processor bramblet, brambletAuto;
    *bramblet.compressParam = 24.0f;
    *brambletAuto.compressParam = 24.0f;
    *brambletAuto.timingParam = 2;
    quoin::Processor quoin;

    // Measured before the processors, since print divides by it. A processor that takes 3 ms where
    // JUCE takes 1.5 ms is shown as "3.00 ( 2.0 x)".
    const auto juceTime = measureJuce<Sample>(numChannels, sampleRate);
    const auto print = [&](juce::AudioProcessor& processor) {
        const auto time = measureProcessor<Sample>(processor, numChannels, sampleRate);
        std::printf("  %6.2f (%4.1f x)", time, time / juceTime);
    };

    std::printf("%-6s %-6s %2.0f kHz %6.2f", sizeof(Sample) == 4 ? "float" : "double",
        numChannels == 1 ? "mono" : "stereo", sampleRate / 1000.0, juceTime);
    // The order must be that of the column headings in main.
    print(bramblet);
    print(brambletAuto);
    print(quoin);
    std::printf("\n");
}

} // namespace

int main()
{
    // Must outlive the processors, which are created and destroyed inside printRows.
    const juce::ScopedJuceInitialiser_GUI juceRunning;
    std::printf("Milliseconds for a second of audio\n%-20s %6s  %-16s  %-16s  %s\n", "", "JUCE", "Bramblet slow",
        "Bramblet auto", "Quoin");

    for (double sampleRate : {48000.0, 96000.0}) {
        for (int numChannels : {1, 2}) {
            printRows<float>(numChannels, sampleRate);
            printRows<double>(numChannels, sampleRate);
        }
    }
}
