#pragma once
#include "common/ReadNumber.h"

namespace qelt
{

/** Converts numbers to and from text, regardless of the locale that the host has set. */

using common::readNumber;

juce::String formatNumber (double x, int decimals);

/** The shortest text that reads back as exactly the same number. */
juce::String formatExactNumber (double x);

} // namespace qelt
