/*
 * Formats doubles with std::to_chars, which ignores the locale, in buffers on the stack.
 */
#include "qelt/core/NumberText.h"
#include <charconv>

namespace qelt
{

juce::String formatNumber (double x, int decimals)
{
    // The longest text has a sign, 309 digits, a point and 100 decimals, 411 characters in all.
    char text[512];
    const auto end = std::to_chars (text, text + sizeof (text), x, std::chars_format::fixed,
                                    juce::jlimit (0, 100, decimals)).ptr;
    return juce::String (text, size_t (end - text));
}

juce::String formatExactNumber (double x)
{
    char text[32];
    const auto end = std::to_chars (text, text + sizeof (text), x).ptr;
    return juce::String (text, size_t (end - text));
}

} // namespace qelt
