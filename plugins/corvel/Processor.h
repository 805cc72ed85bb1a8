#pragma once
#include <juce_audio_processors/juce_audio_processors.h>
#include "corvel/Art.h"
#include "corvel/GlobalSettings.h"
#include "corvel/dsp/ReverbEngine.h"

namespace corvel
{

/** The reverb as hosts see it. */
class Processor : public juce::AudioProcessor,
                  private juce::AudioProcessorValueTreeState::Listener
{
public:
    Processor();
    ~Processor() override;

    /** In the host's order, which is also that of `paramIDs`. */
    enum Parameter { decay, preDelayMs, mix, input, character, useModulation, on, parameterCount };

    const juce::StringArray paramIDs { "DECAY", "PREDELAYMS", "MIX", "IN", "CHARACTER", "USEMODULATION", "ON" };
    juce::AudioProcessorValueTreeState apvts;
    juce::SharedResourcePointer<sorrelton::SharedSettings<GlobalSettings>> globalSettings;
    juce::SharedResourcePointer<Art> art;

    const juce::String getName() const override                             { return "Corvel"; }
    bool isBusesLayoutSupported (const BusesLayout&) const override;
    void prepareToPlay (double sampleRate, int maximumExpectedSamplesPerBlock) override;
    void releaseResources() override                                        {}
    void reset() override;
    using juce::AudioProcessor::processBlock, juce::AudioProcessor::processBlockBypassed;
    void processBlock (juce::AudioBuffer<float>& b, juce::MidiBuffer&) override            { process (b, false); }
    void processBlockBypassed (juce::AudioBuffer<float>& b, juce::MidiBuffer&) override    { process (b, true); }

    double getTailLengthSeconds() const override;
    bool acceptsMidi() const override                                       { return false; }
    bool producesMidi() const override                                      { return false; }
    bool isMidiEffect() const override                                      { return false; }

    juce::AudioProcessorEditor* createEditor() override;
    bool hasEditor() const override                                         { return true; }

    int getNumPrograms() override                                           { return 1; }
    int getCurrentProgram() override                                        { return 0; }
    void setCurrentProgram (int) override                                   {}
    const juce::String getProgramName (int) override                        { return "Default"; }
    void changeProgramName (int, const juce::String&) override              {}

    void getStateInformation (juce::MemoryBlock&) override;
    void setStateInformation (const void* data, int size) override;

private:
    static juce::AudioProcessorValueTreeState::ParameterLayout createParameterLayout();

    void process (juce::AudioBuffer<float>&, bool bypassedByHost);
    void parameterChanged (const juce::String&, float) override;
    void updateEngineSettings();
    bool isOn (Parameter) const;

    std::array<std::atomic<float>*, parameterCount> values {};
    std::atomic<bool> parametersChanged { true };
    ReverbEngine engine;
};

/** Convert between the decay parameter, a position from 0 to 1, and its time from 0.5 to 20 s. A position outside of
    its range gives 1 s, a time outside of its own the nearer end. */
float decayPositionToSeconds (float position);
float decaySecondsToPosition (float seconds);

} // namespace corvel
