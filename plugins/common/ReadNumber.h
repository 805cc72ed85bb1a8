#pragma once

#include <juce_core/juce_core.h>

#include <optional>

namespace common
{

/** Reads the number at the start of a text, after blanks and a "+", regardless of the locale that the host has set.
    Refuses infinity and NaN. */
std::optional<double> readNumber (const juce::String& text);

} // namespace common
