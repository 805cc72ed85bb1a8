#include "corvel/Processor.h"
#include "common/ReadNumber.h"
#include "common/SafeXml.h"
#include "corvel/Editor.h"
#include "sorrelton/common/ParameterState.h"

namespace corvel
{

namespace
{
    constexpr auto stateType = "SorreltonCorvel";

    constexpr float decayBreakpoints[] = { 0.5f, 1.0f, 2.0f, 5.0f, 10.0f, 15.0f, 20.0f };
    constexpr int decaySegments = 6;

    using sorrelton::readNumber;

    /** One decimal place, or a word where the value has one. */
    auto textWithWords (const char* atZero, const char* atHundred)
    {
        return [=] (float value, int maximumLength)
        {
            if (value == 0.0f)
                return juce::String (atZero);

            if (value == 100.0f && atHundred != nullptr)
                return juce::String (atHundred);

            const juce::String text (value, 1);
            return maximumLength > 0 ? text.substring (0, maximumLength) : text;
        };
    }

    /** A typed number, or a word for 0. */
    std::optional<float> readAmount (const juce::String& text)
    {
        return juce::StringArray ("DRY", "OFF").contains (text.trim(), true) ? 0.0f : readNumber (text);
    }

    std::optional<float> readPreDelay (const juce::String& text)
    {
        const auto time = common::readTime (text, 1.0);
        return time ? std::optional ((float) *time) : readAmount (text);
    }

    std::optional<float> readMix (const juce::String& text)
    {
        return text.trim().equalsIgnoreCase ("WET") ? 100.0f : readAmount (text);
    }

    std::optional<float> readDecayTime (const juce::String& text)
    {
        const auto time = common::readTime (text, 1000.0);
        return time ? std::optional (decaySecondsToPosition ((float) (*time / 1000.0))) : std::nullopt;
    }
}

float decayPositionToSeconds (float position)
{
    for (int k = 0; k < decaySegments; ++k)
    {
        const float low = (float) k / decaySegments, high = (float) (k + 1) / decaySegments;
        const float shorter = decayBreakpoints[k], longer = decayBreakpoints[k + 1];

        if (low <= position && position <= high)
            return (position - low) * (longer - shorter) / (high - low) + shorter;
    }

    return 1.0f;
}

float decaySecondsToPosition (float seconds)
{
    seconds = juce::jlimit (decayBreakpoints[0], decayBreakpoints[decaySegments], seconds);

    for (int k = 0; k < decaySegments; ++k)
    {
        const float low = (float) k / decaySegments, high = (float) (k + 1) / decaySegments;
        const float shorter = decayBreakpoints[k], longer = decayBreakpoints[k + 1];

        if (shorter <= seconds && seconds <= longer)
            return low + (seconds - shorter) * (high - low) / (longer - shorter);
    }

    return 1.0f;
}

//==============================================================================
Processor::Processor()
    : AudioProcessor (BusesProperties().withInput ("Input", juce::AudioChannelSet::stereo())
                                       .withOutput ("Output", juce::AudioChannelSet::stereo())),
      apvts (*this, nullptr, stateType, createParameterLayout())
{
    for (int i = 0; i < parameterCount; ++i)
    {
        values[(size_t) i] = apvts.getRawParameterValue (paramIDs[i]);
        apvts.addParameterListener (paramIDs[i], this);
    }

    globalSettings->load();
}

Processor::~Processor()
{
    for (const auto& id : paramIDs)
        apvts.removeParameterListener (id, this);
}

juce::AudioProcessorValueTreeState::ParameterLayout Processor::createParameterLayout()
{
    using Number = sorrelton::NumberParameter;
    using Bool = juce::AudioParameterBool;
    using Range = juce::NormalisableRange<float>;
    using ID = juce::ParameterID;
    using Attributes = juce::AudioParameterFloatAttributes;

    const auto decayTexts = Attributes().withStringFromValueFunction ([] (float v, int)
    {
        return juce::String (decayPositionToSeconds (v), 1);
    });
    const auto preDelayTexts = Attributes().withStringFromValueFunction (textWithWords ("OFF", nullptr));
    const auto mixTexts = Attributes().withStringFromValueFunction (textWithWords ("DRY", "WET"));

    return {
        std::make_unique<Number> (ID ("DECAY", 1), "decay time", Range (0.0f, 1.0f, 0.001f), 0.33f, decayTexts,
                                  readDecayTime),
        std::make_unique<Number> (ID ("PREDELAYMS", 1), "pre-delay", Range (0.0f, 250.0f, 0.1f, 0.75f), 0.0f,
                                  preDelayTexts, readPreDelay),
        std::make_unique<Number> (ID ("MIX", 1), "mix", Range (0.0f, 100.0f, 0.1f), 100.0f, mixTexts, readMix),
        std::make_unique<sorrelton::ChoiceParameter> (ID ("IN", 1), "input", juce::StringArray { "mono", "stereo" }, 0),
        std::make_unique<Number> (ID ("CHARACTER", 1), "character", Range (-10.0f, 10.0f, 0.01f), 0.0f),
        std::make_unique<Bool> (ID ("USEMODULATION", 1), "mod", false),
        std::make_unique<Bool> (ID ("ON", 1), "on", true)
    };
}

bool Processor::isBusesLayoutSupported (const BusesLayout& layouts) const
{
    const auto mono = juce::AudioChannelSet::mono(), stereo = juce::AudioChannelSet::stereo();
    const auto in = layouts.getMainInputChannelSet(), out = layouts.getMainOutputChannelSet();
    return (in == mono && (out == mono || out == stereo)) || (in == stereo && out == stereo);
}

//==============================================================================
void Processor::prepareToPlay (double sampleRate, int maximumExpectedSamplesPerBlock)
{
    engine.prepare ({ sampleRate, (juce::uint32) maximumExpectedSamplesPerBlock,
                      (juce::uint32) getTotalNumOutputChannels() });
    parametersChanged = true;
}

void Processor::reset()
{
    parametersChanged = true;
    engine.reset();
}

/** Called by the thread that sets the parameter, at once: a bounce hears automation where it was drawn. */
void Processor::parameterChanged (const juce::String&, float)
{
    parametersChanged = true;
}

void Processor::process (juce::AudioBuffer<float>& buffer, bool bypassedByHost)
{
    const juce::ScopedNoDenormals noDenormals;

    if (parametersChanged.exchange (false))
        updateEngineSettings();

    const auto in = getBusBuffer (buffer, true, 0);
    auto out = getBusBuffer (buffer, false, 0);

    if (in.getNumChannels() == 1 && out.getNumChannels() == 2)
        out.copyFrom (1, 0, in, 0, 0, in.getNumSamples());

    engine.setOn (isOn (on) && ! bypassedByHost);
    engine.process (juce::dsp::AudioBlock<float> (out));
}

/** Hosts cut off what comes later. The decay time stands for 60 dB, after which a loud sound can still be heard. */
double Processor::getTailLengthSeconds() const
{
    return isOn (on) ? 0.001 * values[preDelayMs]->load() + 1.5 * decayPositionToSeconds (values[decay]->load()) : 0.0;
}

bool Processor::isOn (Parameter p) const
{
    return values[p]->load (std::memory_order_relaxed) > 0.5f;
}

void Processor::updateEngineSettings()
{
    const auto value = [this] (Parameter p) { return values[p]->load (std::memory_order_relaxed); };

    EngineSettings s = engine.getSettings();
    s.preDelayMs = value (preDelayMs);

    // Bright and dense to one side, dark and open to the other.
    const float r = value (character), amount = std::abs (r) * 0.1f;
    const auto towards = [=] (float neutral, float bright, float dark)
    {
        return neutral + amount * ((r > 0.0f ? bright : dark) - neutral);
    };

    s.characterA = towards (0.5f, 0.75f, 1.0f);
    s.characterB = towards (0.5f, 0.8f, 0.1f);
    s.characterC = towards (0.5f, 0.7f, 0.4f);
    s.lowShelfDb = towards (0.0f, -6.0f, 8.0f);
    s.highShelfDb = towards (0.0f, 6.0f, -12.0f);

    s.mix = value (mix) * 0.01f;
    s.stereoInput = isOn (input) && getChannelCountOfBus (false, 0) == 2;
    s.decaySeconds = decayPositionToSeconds (value (decay));

    // Long tails bear less modulation.
    const float depth = 0.15f - 0.06f * std::pow ((s.decaySeconds - 0.5f) / 19.5f, 0.25f);
    s.slotDestination[0] = isOn (useModulation) ? 2 : 0;
    s.slotDepth[0] = isOn (useModulation) ? depth : 0.0f;
    s.slots[0].rateHz = 0.75f;

    engine.setParameters (s);
}

//==============================================================================
juce::AudioProcessorEditor* Processor::createEditor()
{
    return new Editor (*this);
}

void Processor::getStateInformation (juce::MemoryBlock& destData)
{
    if (const auto xml = apvts.copyState().createXml())
        copyXmlToBinary (*xml, destData);
}

void Processor::setStateInformation (const void* data, int size)
{
    const auto xml = common::readXmlState (data, size);

    if (xml == nullptr)
        return;

    // Whatever the block's root is called, the next one that is saved has our name.
    juce::ValueTree state (stateType);
    state.copyPropertiesAndChildrenFrom (juce::ValueTree::fromXml (*xml), nullptr);

    // An entry without a number means the default. JUCE would let the text "nan" through as a number, and what it fills
    // in itself would be missing when this state is saved again.
    for (auto entry : state)
        if (const auto* parameter = apvts.getParameter (entry["id"].toString()))
            if (! std::isfinite ((double) entry.getProperty ("value", NAN)))
                entry.setProperty ("value", parameter->convertFrom0to1 (parameter->getDefaultValue()), nullptr);

    // A parameter without an entry keeps its value.
    for (const auto& id : paramIDs)
        if (! state.getChildWithProperty ("id", id).isValid())
            state.appendChild ({ "PARAM", { { "id", id }, { "value", apvts.getRawParameterValue (id)->load() } } },
                               nullptr);

    apvts.replaceState (state);
    parametersChanged = true;
}

} // namespace corvel
