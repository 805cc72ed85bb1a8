#pragma once

#include "ParameterState.h"

namespace sorrelton
{

/** What the compressors have in common towards the host: mono or stereo, in single and double precision, one program,
    and no MIDI. */
class CompressorProcessor : public juce::AudioProcessor
{
public:
    CompressorProcessor()
        : AudioProcessor (BusesProperties().withInput ("Input", juce::AudioChannelSet::stereo())
                                           .withOutput ("Output", juce::AudioChannelSet::stereo()))
    {
    }

    bool isBusesLayoutSupported (const BusesLayout& layouts) const override
    {
        const auto output = layouts.getMainOutputChannelSet();
        return (output == juce::AudioChannelSet::mono() || output == juce::AudioChannelSet::stereo())
            && layouts.getMainInputChannelSet() == output;
    }

    void processBlock (juce::AudioBuffer<float>& b, juce::MidiBuffer&) override             { process (b, false); }
    void processBlock (juce::AudioBuffer<double>& b, juce::MidiBuffer&) override            { process (b, false); }

    // For the host's own bypass switch. JUCE would cut to the input, which clicks.
    void processBlockBypassed (juce::AudioBuffer<float>& b, juce::MidiBuffer&) override     { process (b, true); }
    void processBlockBypassed (juce::AudioBuffer<double>& b, juce::MidiBuffer&) override    { process (b, true); }

    void releaseResources() override                              { }
    bool supportsDoublePrecisionProcessing() const override       { return true; }
    double getTailLengthSeconds() const override                  { return 0.0; }
    bool acceptsMidi() const override                             { return false; }
    bool producesMidi() const override                            { return false; }
    bool hasEditor() const override                               { return true; }
    int getNumPrograms() override                                 { return 1; }
    int getCurrentProgram() override                              { return 0; }
    void setCurrentProgram (int) override                         { }
    const juce::String getProgramName (int) override              { return "Default"; }
    void changeProgramName (int, const juce::String&) override    { }

protected:
    /** Processes a block, or fades to its input and lets that pass. */
    virtual void process (juce::AudioBuffer<float>&, bool bypassedByHost) = 0;
    virtual void process (juce::AudioBuffer<double>&, bool bypassedByHost) = 0;

    juce::AudioParameterFloat* addNumber (const juce::String& name, float lowest, float highest, float initial,
                                          const char* unit = "dB")
    {
        const auto format = [unit] (float value, int maximumLength)
        {
            return formatNumber (value, maximumLength, unit);
        };

        return add (new NumberParameter ({ name, 1 }, name, { lowest, highest, 0.1f }, initial,
            juce::AudioParameterFloatAttributes().withStringFromValueFunction (format)));
    }

    juce::AudioParameterChoice* addChoice (const juce::String& name, const juce::StringArray& choices, int initial)
    {
        return add (new ChoiceParameter ({ name, 1 }, name, choices, initial));
    }

    juce::AudioParameterBool* addSwitch (const juce::String& name)
    {
        return add (new juce::AudioParameterBool ({ name, 1 }, name, false));
    }

private:
    template <typename Parameter>
    Parameter* add (Parameter* parameter)
    {
        addParameter (parameter);
        return parameter;
    }
};

} // namespace sorrelton
