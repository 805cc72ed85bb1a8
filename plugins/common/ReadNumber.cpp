/*
 * Parses typed numbers and times with std::from_chars, which ignores the locale. Both readers
 * share takeNumber, which cuts the number off the text and leaves the rest for the unit.
 */
#include "common/ReadNumber.h"

#include <charconv>
#include <cmath>

namespace common
{

/** Takes the number from the start of the text. */
static std::optional<double> takeNumber (juce::String& text)
{
    const auto trimmed = text.trimStart();
    const char* start = trimmed.toRawUTF8();
    const char* end = start + trimmed.getNumBytesAsUTF8();

    // std::from_chars knows no "+". Once it is skipped, "+-5" would pass as -5, so that is refused
    // here.
    if (start != end && *start == '+')
        if (++start == end || *start == '-')
            return {};

    double x = 0.0;
    const auto [rest, error] = std::from_chars (start, end, x);

    // "inf" and "nan" parse without an error.
    if (error != std::errc() || ! std::isfinite (x))
        return {};

    text = juce::String::fromUTF8 (rest, int (end - rest));
    return x;
}

std::optional<double> readNumber (const juce::String& text)
{
    auto rest = text;
    return takeNumber (rest);
}

std::optional<double> readTime (const juce::String& text, double fieldUnitMs)
{
    // "1,5 s" becomes "1.5 s" and gives 1.5 * 1000 = 1500.
    auto rest = text.replaceCharacter (',', '.');
    const auto number = takeNumber (rest);

    if (! number)
        return {};

    // Also "sec", "milliseconds" and the like.
    for (const auto& [unit, lengthMs] : { std::pair ("ms", 1.0), { "milli", 1.0 }, { "s", 1000.0 } })
        if (rest.trimStart().startsWithIgnoreCase (unit))
            return *number * lengthMs;

    return *number * fieldUnitMs;
}

} // namespace common
