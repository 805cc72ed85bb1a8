#pragma once

#include <juce_audio_processors/juce_audio_processors.h>

#include <span>

/** A product's parameters as one element of the host's project: an attribute for each, with a value from 0 to 1. */
namespace sorrelton
{

using ParameterList = std::span<juce::RangedAudioParameter* const>;

/** Writes the attributes in the order of the list. */
void saveParameterState (const juce::String& rootName, ParameterList parameters, juce::MemoryBlock& destination);

/** Takes over what the block holds and tells the host of each parameter that changes. Whatever the block lacks stays as
    it is, and so does everything if it can't be read. If a root name is given, a block with another one (the case
    doesn't matter) is refused. */
void loadParameterState (const void* data, int size, ParameterList parameters,
                         const juce::String& requiredRootName = {});

/** "12.3 dB". A maximum length above 0 holds for the number alone. Fits the parameters' string-from-value function. */
juce::String formatDecibels (float value, int maximumLength);

/** The number that a text starts with, or 0. JUCE alone would take "nan" for a number. */
float readNumber (const juce::String& text);

} // namespace sorrelton
