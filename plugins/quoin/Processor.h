/*
 * Declares the parameters and ties the host's calls to the signal path, which does the audio work.
 * The public pointers let the editor and the tests reach the parameters directly, while the audio
 * comes in through the private process overloads.
 */
#pragma once

#include "quoin/Art.h"
#include "quoin/dsp/SignalPath.h"
#include "sorrelton/common/CompressorProcessor.h"

namespace quoin
{

/** The Quoin compressor as the host sees it. */
class Processor : public sorrelton::CompressorProcessor
{
public:
    const juce::String getName() const override                          { return "Quoin"; }
    // The block size is not passed on, so the signal path can't depend on it.
    void prepareToPlay (double sampleRate, int) override                 { signalPath.prepare (sampleRate); }
    void reset() override                                                { signalPath.reset(); }
    juce::AudioProcessorEditor* createEditor() override;

    void getStateInformation (juce::MemoryBlock&) override;
    void setStateInformation (const void* data, int size) override;

    /** What the meter shows: the gain reduction or the output level, as "MeterType" says. */
    double getMeterReading() const;

    // Initialisers run in the order of declaration, so moving one of these lines changes the order
    // in which the parameters are added.
    juce::AudioParameterFloat* const inputParam      = addNumber ("Input", -20.0f, 20.0f, -8.0f);
    juce::AudioParameterFloat* const outputParam     = addNumber ("Output", -20.0f, 20.0f, 8.0f);
    juce::AudioParameterBool* const deepParam        = addSwitch ("Deep");
    juce::AudioParameterBool* const relaxedParam     = addSwitch ("Relaxed");
    juce::AudioParameterBool* const dualMonoParam    = addSwitch ("DualMono");
    juce::AudioParameterBool* const negativeParam    = addSwitch ("Negative");
    juce::AudioParameterFloat* const mixParam        = addNumber ("Mix", 0.0f, 100.0f, 100.0f, "%");
    // Processor.cpp compares the index with numbers: 0 is the output level and 1, the default, the
    // gain reduction.
    juce::AudioParameterChoice* const meterTypeParam = addChoice ("MeterType", { "OUT", "GR" }, 1);
    juce::AudioParameterBool* const bypassParam      = addSwitch ("Bypass");

    // Keeps the shared Art alive as long as the processor, even while no editor is open.
    juce::SharedResourcePointer<Art> art;

private:
    void process (juce::AudioBuffer<float>& buffer, bool bypassedByHost) override;
    void process (juce::AudioBuffer<double>& buffer, bool bypassedByHost) override;

    template <typename Sample>
    void processSamples (juce::AudioBuffer<Sample>&, bool bypassedByHost);

    std::array<juce::RangedAudioParameter*, 9> getStateParameters() const;

    SignalPath signalPath;
};

} // namespace quoin
