#include "qelt/core/NumberText.h"
#include <charconv>
#include <cmath>

namespace qelt
{

std::optional<double> readNumber (const juce::String& text)
{
    const auto trimmed = text.trimStart();
    const char* start = trimmed.toRawUTF8();
    const char* end = start + trimmed.getNumBytesAsUTF8();

    if (start != end && *start == '+')
        if (++start == end || *start == '-')
            return {};

    double x = 0.0;

    if (std::from_chars (start, end, x).ec != std::errc() || ! std::isfinite (x))
        return {};

    return x;
}

juce::String formatNumber (double x, int decimals)
{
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
