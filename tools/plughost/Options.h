/*
 * Holds what the parsing of a command line needs: a name with its value, and small readers for
 * paths, number lists and assignments. The readers for numbers and assignments throw UsageError on
 * a text that doesn't fit.
 */
#pragma once

#include <juce_core/juce_core.h>

#include <stdexcept>

/** Thrown for a command line that makes no sense. */
struct UsageError : std::runtime_error
{
    explicit UsageError (const juce::String& message) : std::runtime_error (message.toStdString()) {}
};

struct Option
{
    juce::String name, value;
};

inline juce::File toFile (const juce::String& path)
{
    /* An absolute path stays as it is; a relative one starts at the working directory. */
    return juce::File::getCurrentWorkingDirectory().getChildFile (path);
}

/** Reads whole numbers between commas, none below `lowest`. */
inline std::vector<int> parseNumbers (const juce::String& text, int lowest, size_t expectedCount = 0)
{
    std::vector<int> numbers;

    for (const auto& part : juce::StringArray::fromTokens (text, ",", {}))
    {
        const int number = part.getIntValue();

        /* Turning the number back into text refuses whatever getIntValue would pass over: "12x"
           reads as 12, and "12" isn't "12x". Spaces, "+5", "07" and numbers beyond int fail
           likewise. */
        if (juce::String (number) != part || number < lowest || number > 10000000)
            throw UsageError ("\"" + text + "\" is no list of numbers that will do.");

        numbers.push_back (number);
    }

    /* An expected count of 0 means that any count will do. */
    if (expectedCount != 0 && numbers.size() != expectedCount)
        throw UsageError ("\"" + text + "\" should be " + juce::String (expectedCount) + " numbers.");

    return numbers;
}

/** Splits the NAME=VALUE of --set. */
inline Option parseAssignment (const juce::String& text)
{
    /* The first sign counts, so "A=B=C" gives the name "A" and the value "B=C". */
    const int equals = text.indexOfChar ('=');

    if (equals < 0)
        throw UsageError ("\"" + text + "\" should be NAME=VALUE.");

    return { text.substring (0, equals), text.substring (equals + 1) };
}
