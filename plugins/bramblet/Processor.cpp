/*
 * Connects the host to the signal path: each block turns the current parameter values into one set
 * of controls and processes the buffer in place. The needle position is worked out only when asked
 * for, from the readings the signal path holds. State goes in and out through one shared list of
 * parameters.
 */
#include "bramblet/Processor.h"
#include "bramblet/Editor.h"
#include "bramblet/dsp/MeterLaw.h"

namespace bramblet
{

Processor::Processor()
{
    // The settings must be loaded before they are read, or the meter flag would not follow what
    // the user saved.
    globalSettings->load();
    grMeterToVu = globalSettings->get().grMeterToVu;
}

void Processor::process (juce::AudioBuffer<float>& buffer, bool bypassed)     { processSamples (buffer, bypassed); }
void Processor::process (juce::AudioBuffer<double>& buffer, bool bypassed)    { processSamples (buffer, bypassed); }

template <typename Sample>
void Processor::processSamples (juce::AudioBuffer<Sample>& buffer, bool bypassedByHost)
{
    const juce::ScopedNoDenormals noDenormals;
    const auto numInputs = getTotalNumInputChannels();

    // With any other number of inputs the signal path is not run, and the input channels stay as
    // they came.
    if (numInputs == 1 || numInputs == 2)
    {
        const auto timing = timingParam->getIndex();
        SignalPath::Controls controls;
        controls.mode = timing == 0 ? BrambletEngine::Mode::fast
                      : timing == 1 ? BrambletEngine::Mode::slow : BrambletEngine::Mode::automatic;
        // The signal path gets the amount as a fraction of the range: 24 of 0 to 48 becomes 0.5.
        controls.amount = compressParam->convertTo0to1 (*compressParam);
        controls.makeupDb = *makeupParam;
        controls.bypassed = bypassedByHost || *bypassParam;
        // Relaxed order is enough, as the flag stands alone and no other data depends on it.
        controls.grMeterToVu = grMeterToVu.load (std::memory_order_relaxed);
        signalPath.process (buffer.getArrayOfWritePointers(), numInputs, buffer.getNumSamples(), controls);
    }

    // Outputs without an input may hold garbage, so they are silenced: with one input and two
    // outputs, channel 1 is cleared.
    for (int channel = numInputs; channel < getTotalNumOutputChannels(); ++channel)
        buffer.clear (channel, 0, buffer.getNumSamples());
}

double Processor::getNeedlePosition() const
{
    return toNeedlePosition (vuModeParam->getIndex() == 0 ? signalPath.getGrReading() : signalPath.getVuReading());
}

juce::AudioProcessorEditor* Processor::createEditor()
{
    return new Editor (*this);
}

std::array<juce::RangedAudioParameter*, 5> Processor::getStateParameters() const
{
    // The saved XML lists its attributes in this order, and the test compares that text literally.
    return { compressParam, makeupParam, timingParam, vuModeParam, bypassParam };
}

void Processor::getStateInformation (juce::MemoryBlock& block)
{
    sorrelton::saveParameterState ("SorreltonBramblet", getStateParameters(), block);
}

void Processor::setStateInformation (const void* data, int size)
{
    sorrelton::loadParameterState (data, size, getStateParameters());
}

juce::int32 Processor::getAAXPluginIDForMainBusConfig (const juce::AudioChannelSet&,
                                                       const juce::AudioChannelSet& mainOutput,
                                                       bool forAudioSuite) const
{
    // The first letter lands in the highest byte, so adding 1 changes only the last letter: "jcaa"
    // becomes "jcab" for a main output that isn't stereo.
    const auto code = static_cast<juce::int32> (juce::ByteOrder::bigEndianInt (forAudioSuite ? "jyaa" : "jcaa"));
    return mainOutput == juce::AudioChannelSet::stereo() ? code : code + 1;
}

} // namespace bramblet
