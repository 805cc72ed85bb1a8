#pragma once
#include <juce_core/juce_core.h>
#include <optional>

namespace qelt
{

/** Numbers as texts, whatever locale the host has set. */

/** The number that a text begins with, after blanks and a "+". What isn't finite is no number. */
std::optional<double> readNumber (const juce::String& text);

juce::String formatNumber (double x, int decimals);

/** As few digits as give back the same number. */
juce::String formatExactNumber (double x);

} // namespace qelt
