/*
 * Loads a plug-in through JUCE's format classes and drives it as a host would: finds and sets
 * parameters, moves state through files, and processes sound. The constructor leaves a loaded but
 * unprepared instance. Processing needs prepare first, which render and flushParameters see to
 * themselves, while a direct caller of processBlock must have done it. What JUCE's host doesn't
 * offer goes through its extension visitors, which hand out the VST2 effect or the VST3 component.
 */
#include "HostedPlugin.h"
#include "common/SafeFile.h"
#include "common/SafeXml.h"

#include <charconv>
#include <stdexcept>

#include <pluginterfaces/vst/ivstaudioprocessor.h>

namespace Vst2
{
struct AEffect;
#include <pluginterfaces/vst2.x/aeffectx.h>
}

// The attribute lets a function such as getParameter end in fail without returning a value.
[[noreturn]] static void fail (const juce::String& message)
{
    throw std::runtime_error (message.toStdString());
}

void runMessages (int milliseconds)
{
    juce::MessageManager::getInstance()->runDispatchLoopUntil (milliseconds);
}

HostedPlugin::HostedPlugin (const juce::File& file)
{
    if (! file.exists())
        fail ("There is no file \"" + file.getFullPathName() + "\".");

    formats.addDefaultFormats();
    juce::OwnedArray<juce::PluginDescription> found;

    // The first format that finds a plug-in wins, and the later ones aren't asked any more.
    for (auto* format : formats.getFormats())
        if (found.isEmpty() && format->fileMightContainThisPluginType (file.getFullPathName()))
            format->findAllTypesForFile (found, file.getFullPathName());

    if (found.isEmpty())
        fail ("\"" + file.getFullPathName() + "\" is no plug-in that can be loaded here.");

    juce::String error;
    // The rate and block size are only a start, as prepare sets the real ones. If the file holds
    // several plug-ins, the first one found is taken.
    instance = formats.createPluginInstance (*found[0], 48000, 512, error);

    if (instance == nullptr)
        fail ("\"" + file.getFullPathName() + "\" could not be loaded: " + error);
}

/** Hands the text to the plug-in itself; JUCE's VST2 parameters read numbers only. */
static bool setByTextInVst2 (juce::AudioPluginInstance& instance, int index, const juce::String& text)
{
    // JUCE calls the visit method that fits the plug-in's format, so the pointer stays null for a
    // VST3.
    struct : juce::ExtensionsVisitor
    {
        void visitVSTClient (const VSTClient& client) override
        {
            effect = reinterpret_cast<Vst2::AEffect*> (client.getAEffectPtr());
        }

        Vst2::AEffect* effect = nullptr;
    } finder;

    instance.getExtensions (finder);

    auto* effect = finder.effect;
    auto* characters = const_cast<char*> (text.toRawUTF8());
    // A null effect ends the expression before the call. The answer 0 means that the text was not
    // taken, and then setByText goes on with JUCE's own conversion.
    return effect != nullptr && effect->dispatcher (effect, Vst2::effString2Parameter, index, 0, characters, 0) != 0;
}

/** Returns false if the plug-in doesn't understand the text. */
static bool setByText (juce::AudioPluginInstance& instance, juce::AudioProcessorParameter& parameter,
                       const juce::String& text)
{
    // Success is judged by whether the value moved, since neither way of setting a text reports a
    // refusal reliably.
    const auto changesValue = [&]
    {
        const float value = parameter.getValue();

        if (! setByTextInVst2 (instance, parameter.getParameterIndex(), text))
            parameter.setValueNotifyingHost (parameter.getValueForText (text));

        return parameter.getValue() != value;
    };

    // Kept for the second try. Take a value of 0 and a text that means 0: the first try moves
    // nothing, the parameter then goes to 1, and the text brings it back to 0, so it was
    // understood. A refused text would leave it at 1.
    const float before = parameter.getValue();

    if (changesValue())
        return true;

    // A refused text leaves the value as it is. A text that names the present value brings the parameter back to it.
    parameter.setValue (before < 0.5f ? 1.0f : 0.0f);
    const bool understood = changesValue();
    // Undoes the probe after a refused text. After an understood one it restores the exact value
    // from before.
    parameter.setValue (before);
    return understood;
}

juce::AudioProcessorParameter& HostedPlugin::getParameter (const juce::String& name)
{
    // If two parameters share a name, the first in the plug-in's order is taken.
    for (auto* parameter : instance->getParameters())
        if (parameter->getName (1000).equalsIgnoreCase (name))
            return *parameter;

    fail (instance->getName() + " has no parameter \"" + name + "\".");
}

void HostedPlugin::setParameter (const juce::String& name, const juce::String& value)
{
    auto& parameter = getParameter (name);

    if (value.startsWithChar ('@'))
    {
        const auto number = value.substring (1).toStdString();
        float normalised = 0.0f;
        // from_chars reads a decimal point in any locale. The check of its end refuses a number
        // with something after it, such as "0.5x", and the negated range check also refuses NaN,
        // for which both comparisons are false.
        const auto [end, error] = std::from_chars (number.data(), number.data() + number.size(), normalised);

        if (error != std::errc() || end != number.data() + number.size() || ! (normalised >= 0 && normalised <= 1))
            fail ("\"" + value + "\" is no normalised value: those go from @0 to @1.");

        parameter.setValueNotifyingHost (normalised);
        return;
    }

    const bool understood = setByText (*instance, parameter, value);
    // Read after the setting, because this text decides below whether a value without digits was
    // understood. For "off", a parameter that now shows "Off" passes, while one that shows "0 dB"
    // fails.
    const auto shown = parameter.getCurrentValueAsText();

    // Many plug-ins take any word for 0.
    if (! understood || (! value.containsAnyOf ("0123456789") && ! shown.equalsIgnoreCase (value)))
        fail ("\"" + name + "\" has no value \"" + value + "\": it now shows \"" + shown + "\".");
}

juce::StringArray HostedPlugin::getTexts (juce::AudioProcessorParameter& parameter)
{
    // This gives 201 points, 0.005 apart, with both ends among them.
    constexpr int steps = 200;
    const float before = parameter.getValue();
    juce::StringArray texts;

    // A VST2 plug-in has a text for the value in force only.
    for (int i = 0; i <= steps; ++i)
    {
        parameter.setValue ((float) i / steps);
        // Texts stay in the order from 0 to 1, so the first and the last can serve as the ends of
        // a range.
        texts.addIfNotAlreadyThere (parameter.getCurrentValueAsText());
    }

    parameter.setValue (before);
    return texts;
}

int HostedPlugin::getNumBlockChannels() const
{
    // JUCE processes in place: the same channels bring the input and take the output, so the
    // larger number counts.
    return juce::jmax (instance->getTotalNumInputChannels(), instance->getTotalNumOutputChannels());
}

void HostedPlugin::processBlock (juce::AudioBuffer<float>& block, const juce::AudioBuffer<float>& input, int position)
{
    // With blocks of 512 and an input of 1000 samples, position 768 leaves 232 to copy and the
    // rest stays silent. At 1024 the count is -24, and the loop below doesn't run.
    const int count = juce::jmin (block.getNumSamples(), input.getNumSamples() - position);
    juce::MidiBuffer midi;
    // Clears what the copy doesn't reach: side chains, extra output channels and the part after
    // the input's end.
    block.clear();

    // The remainder spreads a mono input over all main channels. An input without channels has no
    // samples either, so the count is then 0 and the division by zero never happens.
    for (int channel = 0; channel < instance->getMainBusNumInputChannels() && count > 0; ++channel)
        block.copyFrom (channel, 0, input, channel % input.getNumChannels(), position, count);

    instance->processBlock (block, midi);
}

void HostedPlugin::flushParameters()
{
    if (! prepared)
        prepare (2, 48000, 512);

    juce::AudioBuffer<float> nothing (getNumBlockChannels(), 0);
    processBlock (nothing, {}, 0);
}

void HostedPlugin::saveState (const juce::File& file)
{
    // Must come before the state is asked for, or values set just before could be missing from the
    // file.
    flushParameters();
    juce::MemoryBlock state;
    instance->getStateInformation (state);

    if (const auto result = common::replaceFile (file, state.getData(), state.getSize()); result.failed())
        fail (result.getErrorMessage());
}

void HostedPlugin::loadState (const juce::File& file)
{
    juce::MemoryBlock state;

    if (! file.loadFileAsData (state))
        fail ("\"" + file.getFullPathName() + "\" could not be read.");

    // JUCE would pass over anything else without a word.
    const auto format = instance->getPluginDescription().pluginFormatName;
    const auto xml = common::readXmlState (state.getData(), (int) state.getSize());
    // JUCE keeps a VST3 state as XML with this tag, and a VST2 state as a block that begins with
    // these four letters. The size is checked first so that memcmp stays within the data.
    const bool fits = format == "VST3" ? xml != nullptr && xml->hasTagName ("VST3PluginState")
                                       : state.getSize() > 4 && std::memcmp (state.getData(), "CcnK", 4) == 0;

    if (! fits)
        fail ("\"" + file.getFullPathName() + "\" is no saved state of a " + format + " plug-in.");

    instance->setStateInformation (state.getData(), (int) state.getSize());
}

Steinberg::Vst::IComponent* findVst3Component (const juce::AudioPluginInstance& instance)
{
    struct : juce::ExtensionsVisitor
    {
        void visitVST3Client (const VST3Client& client) override    { component = client.getIComponentPtr(); }

        Steinberg::Vst::IComponent* component = nullptr;
    } finder;

    instance.getExtensions (finder);
    return finder.component;
}

/** JUCE asks a VST3 plug-in before activating it, and hears of the true latency only some messages later. */
static void askVst3ForLatency (juce::AudioPluginInstance& instance)
{
    // For a VST2 plug-in the component is null, so is the interface pointer, and JUCE's own
    // latency stays in force.
    if (const Steinberg::FUnknownPtr<Steinberg::Vst::IAudioProcessor> processor (findVst3Component (instance));
        processor)
        instance.setLatencySamples ((int) processor->getLatencySamples());
}

void HostedPlugin::prepare (int numChannels, double sampleRate, int largestBlock, Timing timing)
{
    // A prepared plug-in must be released before its buses or its rate change.
    if (prepared)
        instance->releaseResources();

    const auto channels = juce::AudioChannelSet::canonicalChannelSet (numChannels);

    // The first round asks for the channels on the main buses and on the enabled side chains, the
    // second on the main buses only. Each round starts from the present layout, so nothing of a
    // refused one is carried over. If both are refused, the layout stays as it was.
    for (const bool withSideChains : { true, false })
    {
        auto layout = instance->getBusesLayout();

        for (auto* buses : { &layout.inputBuses, &layout.outputBuses })
            for (int i = 0; i < buses->size(); ++i)
                if (i == 0 || (withSideChains && ! (*buses)[i].isDisabled()))
                    buses->set (i, channels);

        if (instance->setBusesLayout (layout))
            break;
    }

    // Set before prepareToPlay, so that the plug-in can allow for it when it prepares.
    instance->setNonRealtime (timing == Timing::offline);
    instance->prepareToPlay (sampleRate, largestBlock);
    prepared = true;

    // Some plug-ins tell their latency a moment later, from their message thread.
    runMessages (50);
    askVst3ForLatency (*instance);
}

juce::AudioBuffer<float> HostedPlugin::render (const juce::AudioBuffer<float>& input, double sampleRate,
                                               const std::vector<int>& blockSizes)
{
    constexpr float silence = 1.0e-5f;
    const int inputLength = input.getNumSamples();
    const int quietEnd = juce::roundToInt (0.5 * sampleRate);
    const int longest = inputLength + juce::roundToInt (30 * sampleRate);
    // The list must not be empty and needs a size above 0, or the loop below would not advance.
    // Sizes of 0 in between are allowed, and give empty blocks.
    const int largestBlock = *std::max_element (blockSizes.begin(), blockSizes.end());

    prepare (input.getNumChannels(), sampleRate, largestBlock);

    // Checked after prepare, which may have left the plug-in with a layout of its own.
    if (input.getNumChannels() > instance->getMainBusNumInputChannels())
        fail (instance->getName() + " doesn't take " + juce::String (input.getNumChannels()) + " channels.");

    const int numOutputs = instance->getMainBusNumOutputChannels();
    const int latency = instance->getLatencySamples();
    juce::AudioBuffer<float> output (numOutputs, longest);
    juce::AudioBuffer<float> space (getNumBlockChannels(), largestBlock);
    int end = inputLength;    // after the last sample to keep

    // Goes on until half a second after the last audible sample. For a second of input at 44100 Hz
    // and a latency of 100, that is position 44100 + 100 + 22050 = 66250 at the earliest. Louder
    // samples move the end, and so the limit, up to 30 seconds past the input.
    for (int position = 0, block = 0; position < longest + latency && position < end + latency + quietEnd; ++block)
    {
        const int size = blockSizes[(size_t) block % blockSizes.size()];
        // Borrows the memory of space for this block's size, so nothing is allocated for the
        // samples.
        juce::AudioBuffer<float> part (space.getArrayOfWritePointers(), space.getNumChannels(), size);
        processBlock (part, input, position);

        for (int i = 0; i < size; ++i)
        {
            // With a latency of 100, the sample at 100 goes to place 0 and the first hundred are
            // dropped.
            const int target = position + i - latency;

            if (target < 0 || target >= longest)
                continue;

            for (int channel = 0; channel < numOutputs; ++channel)
            {
                const float sample = part.getSample (channel, i);
                output.setSample (channel, target, sample);

                if (std::abs (sample) > silence)
                    end = juce::jmax (end, target + 1);
            }
        }

        position += size;
    }

    // Keeps the samples up to the end and cuts off the silence after it.
    output.setSize (numOutputs, end, true);
    return output;
}
