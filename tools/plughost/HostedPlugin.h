#pragma once

#include <juce_audio_formats/juce_audio_formats.h>
#include <juce_audio_processors/juce_audio_processors.h>

#include <vector>

namespace Steinberg::Vst
{
class IComponent;
}

/** A plug-in loaded from its file, VST2 or VST3, as a music program does it. All failures are std::runtime_error with a
    message for the user. JUCE must be running, and this thread must be its message thread. */
class HostedPlugin
{
public:
    explicit HostedPlugin (const juce::File&);

    juce::AudioPluginInstance& getInstance()    { return *instance; }

    /** Finds a parameter by its name, in whatever case. */
    juce::AudioProcessorParameter& getParameter (const juce::String& name);

    /** Sets a parameter to a value as the plug-in shows it ("12 dB"), or to a normalised one ("@0.5"). Fails on a text
        that the plug-in doesn't understand. */
    void setParameter (const juce::String& name, const juce::String& value);

    /** The distinct texts that a parameter shows from 0 to 1. The parameter is moved for that, and moved back. */
    juce::StringArray getTexts (juce::AudioProcessorParameter&);

    /** Save and load the state as a host of this plug-in format keeps it. A file of the other format is refused. */
    void saveState (const juce::File&);
    void loadState (const juce::File&);

    enum class Timing { offline, realTime };

    /** Prepares the plug-in with this many channels on all its buses, or else on its main buses. A plug-in that takes
        neither keeps its own layout. */
    void prepare (int numChannels, double sampleRate, int largestBlock, Timing = Timing::offline);

    /** Processes the input in blocks of the given sizes, taken in turn. The result is compensated for the plug-in's
        latency, and goes on after the input's end until the sound has died away, at most 30 seconds. */
    juce::AudioBuffer<float> render (const juce::AudioBuffer<float>& input, double sampleRate,
                                     const std::vector<int>& blockSizes);

    /** Processes one block. The main bus gets the input's samples from this position on, all other buses silence. */
    void processBlock (juce::AudioBuffer<float>& block, const juce::AudioBuffer<float>& input, int position);

    /** How many channels a block must have. */
    int getNumBlockChannels() const;

private:
    /** Processes an empty block, because some plug-ins get new parameter values only with the next block. */
    void flushParameters();

    juce::AudioPluginFormatManager formats;
    std::unique_ptr<juce::AudioPluginInstance> instance;
    bool prepared = false;
};

/** The plug-in's own interface, for what JUCE's host never asks of it. Null for a VST2 plug-in. */
Steinberg::Vst::IComponent* findVst3Component (const juce::AudioPluginInstance&);

/** Runs the messages that are due within this time. */
void runMessages (int milliseconds);
