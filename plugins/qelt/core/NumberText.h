#pragma once
#include <juce_core/juce_core.h>
#include <optional>

namespace qelt
{

/** Converts numbers to and from text, regardless of the locale that the host has set. */

/** Reads the number at the start of a text, after blanks and a "+". Refuses infinity and NaN. */
std::optional<double> readNumber (const juce::String& text);

juce::String formatNumber (double x, int decimals);

/** The shortest text that reads back as exactly the same number. */
juce::String formatExactNumber (double x);

} // namespace qelt
