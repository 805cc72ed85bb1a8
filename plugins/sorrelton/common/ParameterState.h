#pragma once

#include <juce_audio_processors/juce_audio_processors.h>

#include <optional>
#include <span>

/** A product's parameters as one element of the host's project: an attribute for each, with a value from 0 to 1. So a
    published parameter keeps its range and the number of its choices, or saved projects sound different. */
namespace sorrelton
{

using ParameterList = std::span<juce::RangedAudioParameter* const>;

/** Writes the attributes in the order of the list. */
void saveParameterState (const juce::String& rootName, ParameterList parameters, juce::MemoryBlock& destination);

/** Loads a saved state, and tells the host of each parameter that changes. A parameter that the state lacks keeps its
    value. A state that can't be read changes nothing. If requiredRootName is given, a state with another root name, in
    whatever case, is refused. */
void loadParameterState (const void* data, int size, ParameterList parameters,
                         const juce::String& requiredRootName = {});

/** A parameter's text, such as "12.3 dB". A maximumLength above 0 limits the number alone. */
juce::String formatNumber (float value, int maximumLength, const char* unit);

/** The number that a text starts with, if any. It may have a comma for the point, as many people write it. */
std::optional<float> readNumber (const juce::String& text);

/** A number that can be typed, in a host and in the editor. A text without a number leaves the value as it is. */
class NumberParameter : public juce::AudioParameterFloat
{
public:
    using Reader = std::optional<float> (*) (const juce::String& text);

    NumberParameter (const juce::ParameterID& id, const juce::String& name, const juce::NormalisableRange<float>& range,
                     float initial, const juce::AudioParameterFloatAttributes& attributes = {}, Reader r = readNumber)
        : AudioParameterFloat (id, name, range, initial, attributes), read (r)
    {
    }

private:
    float getValueForText (const juce::String& text) const override
    {
        return convertTo0to1 (read (text).value_or (get()));
    }

    const Reader read;
};

/** A choice whose name can be typed in a host, in whatever case. An unknown word leaves the value as it is. */
class ChoiceParameter : public juce::AudioParameterChoice
{
public:
    using AudioParameterChoice::AudioParameterChoice;

private:
    float getValueForText (const juce::String& text) const override
    {
        const int index = choices.indexOf (text.trim(), true);
        return convertTo0to1 ((float) (index >= 0 ? index : getIndex()));
    }
};

} // namespace sorrelton
