/*
 * Hands each audio block to the signal path with the parameter values of that moment, and saves
 * and restores the state. Both process overloads run through processSamples, so single and double
 * precision follow the same steps. The meter reading comes from that same signal path.
 */
#include "quoin/Processor.h"
#include "quoin/Editor.h"

namespace quoin
{

static const auto stateName = "SorreltonQuoin";

void Processor::process (juce::AudioBuffer<float>& buffer, bool bypassed)     { processSamples (buffer, bypassed); }
void Processor::process (juce::AudioBuffer<double>& buffer, bool bypassed)    { processSamples (buffer, bypassed); }

template <typename Sample>
void Processor::processSamples (juce::AudioBuffer<Sample>& buffer, bool bypassedByHost)
{
    const juce::ScopedNoDenormals noDenormals;
    const auto numInputs = getTotalNumInputChannels();

    // Outputs without an input may hold leftovers in the host's buffer and have to be silenced.
    for (int channel = numInputs; channel < getTotalNumOutputChannels(); ++channel)
        buffer.clear (channel, 0, buffer.getNumSamples());

    // With any other number of inputs, the input channels stay as they came.
    if (numInputs != 1 && numInputs != 2)
        return;

    // Read once for the block, so a change during it counts from the next one.
    SignalPath::Controls controls;
    controls.inputDb = *inputParam;
    // The position on the range from 0 to 1: the default of -8 dB in -20 to 20 gives 0.3.
    controls.inputPosition = inputParam->convertTo0to1 (*inputParam);
    controls.outputDb = *outputParam;
    controls.mixPercent = *mixParam;
    controls.deep = *deepParam;
    controls.relaxed = *relaxedParam;
    controls.dualMono = *dualMonoParam;
    controls.negative = *negativeParam;
    controls.metersGainReduction = meterTypeParam->getIndex() == 1;
    controls.bypassed = bypassedByHost || *bypassParam;
    signalPath.process (buffer.getArrayOfWritePointers(), numInputs, buffer.getNumSamples(), controls);
}

double Processor::getMeterReading() const
{
    return meterTypeParam->getIndex() == 0 ? signalPath.getOutputReading() : signalPath.getGrReading();
}

juce::AudioProcessorEditor* Processor::createEditor()
{
    return new Editor (*this);
}

std::array<juce::RangedAudioParameter*, 9> Processor::getStateParameters() const
{
    // Saved states list their attributes in this order, which differs from the order of
    // declaration.
    return { inputParam, outputParam, mixParam, meterTypeParam, deepParam, relaxedParam, dualMonoParam, negativeParam,
             bypassParam };
}

void Processor::getStateInformation (juce::MemoryBlock& block)
{
    sorrelton::saveParameterState (stateName, getStateParameters(), block);
}

void Processor::setStateInformation (const void* data, int size)
{
    sorrelton::loadParameterState (data, size, getStateParameters(), stateName);
}

} // namespace quoin
