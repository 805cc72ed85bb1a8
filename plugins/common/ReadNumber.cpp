#include "common/ReadNumber.h"

#include <charconv>
#include <cmath>

namespace common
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

} // namespace common
