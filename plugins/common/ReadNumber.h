#pragma once

#include <juce_core/juce_core.h>

#include <optional>

namespace common
{

/** Reads the number at the start of a text, after blanks and a "+", regardless of the locale that the host has set.
    Refuses infinity and NaN. */
std::optional<double> readNumber (const juce::String& text);

/** Reads a typed time, such as "1,5 s" or "200ms", in milliseconds. A number without a unit counts in the field's own,
    which is 1 for milliseconds and 1000 for seconds. */
std::optional<double> readTime (const juce::String& text, double fieldUnitMs);

} // namespace common
