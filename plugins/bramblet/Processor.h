#pragma once

#include "bramblet/Art.h"
#include "bramblet/GlobalSettings.h"
#include "bramblet/dsp/SignalPath.h"
#include "sorrelton/common/CompressorProcessor.h"

namespace bramblet
{

/** The Bramblet compressor as the host sees it. */
class Processor : public sorrelton::CompressorProcessor
{
public:
    Processor();

    const juce::String getName() const override              { return "Bramblet"; }
    void prepareToPlay (double sampleRate, int) override     { signalPath.prepare (sampleRate); }
    void reset() override                                    { signalPath.reset(); }
    juce::AudioProcessorEditor* createEditor() override;

    void getStateInformation (juce::MemoryBlock&) override;
    void setStateInformation (const void* data, int size) override;

    juce::int32 getAAXPluginIDForMainBusConfig (const juce::AudioChannelSet& mainInput,
                                                const juce::AudioChannelSet& mainOutput,
                                                bool forAudioSuite) const override;

    /** Where the needle stands, from 0.108 to 0.94: the gain reduction or the level, as "VuMode" says. */
    double getNeedlePosition() const;

    /** Whether the needle shows the gain reduction with the inertia of a VU meter. The editor writes it, and the next
        block follows it. */
    std::atomic<bool> grMeterToVu { true };

    juce::AudioParameterFloat* const compressParam = addNumber ("Compress", 0.0f, 48.0f, 0.0f);
    juce::AudioParameterFloat* const makeupParam   = addNumber ("Makeup", -12.0f, 36.0f, 0.0f);
    juce::AudioParameterChoice* const timingParam  = addChoice ("Timing", { "fast", "slow", "auto" }, 1);
    juce::AudioParameterChoice* const vuModeParam  = addChoice ("VuMode", { "GR", "VU" }, 0);
    juce::AudioParameterBool* const bypassParam    = addSwitch ("Bypass");

    juce::SharedResourcePointer<Art> art;
    juce::SharedResourcePointer<sorrelton::SharedSettings<GlobalSettings>> globalSettings;

private:
    void process (juce::AudioBuffer<float>& buffer, bool bypassedByHost) override;
    void process (juce::AudioBuffer<double>& buffer, bool bypassedByHost) override;

    template <typename Sample>
    void processSamples (juce::AudioBuffer<Sample>&, bool bypassedByHost);

    std::array<juce::RangedAudioParameter*, 5> getStateParameters() const;

    SignalPath signalPath;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (Processor)
};

} // namespace bramblet
