/*
 * Gives the kinds of parameter their own ways to turn a value into text, typed or stored text into
 * a value, a value into a control's position and back, and a value into what signal processing
 * uses. The kinds add no fields: the value, range and texts stay in Parameter, which calls these
 * overrides. The logarithmic time and the ratio also replace the mapping, so toNormalised and
 * fromNormalised must stay inverses of each other, with the response curve applied last in one and
 * undone first in the other.
 */
#include "qelt/core/ParameterKinds.h"
#include "qelt/core/NumberText.h"
#include "qelt/dsp/Decibels.h"
#include <cmath>

namespace qelt
{

DiscreteParameter::DiscreteParameter (const juce::String& name, const juce::String& hostName, const juce::String& label,
                                      int minimum, int maximum, int defaultValue, const juce::String& choices,
                                      int flags)
    : Parameter (name, hostName, label, minimum, maximum, defaultValue, 0, choices, flags)
{
    // Parameter takes special texts as names for the ends and the middle of the range. Here they
    // are entries found by index in specialTexts, so the three names are emptied.
    textAtMinimum = textAtMiddle = textAtMaximum = {};
}

int DiscreteParameter::getNumSteps() const
{
    // Both ends count: 0 to 3 has 4 steps.
    return int (std::floor (getMaximum() - getMinimum() + 1.0));
}

juce::String DiscreteParameter::getTextForValue (double x) const
{
    // The index is the distance from the minimum: in a range from 1, the value 3 shows entry 2.
    // Beyond the last entry, StringArray returns an empty string.
    return specialTexts.isEmpty() ? Parameter::getTextForValue (x) : specialTexts[toInt (x - getMinimum())];
}

std::optional<double> DiscreteParameter::parseText (const juce::String& text) const
{
    // The search runs backwards, so the last of several equal entries wins. Names come before
    // numbers: an entry "4" at index 0 gives the minimum, not 4.
    for (int i = specialTexts.size(); --i >= 0;)
        if (text.equalsIgnoreCase (specialTexts[i]))
            return getMinimum() + i;

    return readNumber (text);
}

std::optional<double> DiscreteParameter::parseEnteredText (const juce::String& text) const
{
    const auto isNumber = [] (const juce::String& s) { return s.containsOnly ("+-.0123456789"); };
    const auto typed = text.trim().replaceCharacter (',', '.');
    // Stays false if there are no entries or none has a number. Then a typed "1" goes on to
    // parseText: with "Low" and "High" from 0 it selects "High". With "2.0" and "4.0", a typed "3"
    // is refused instead of being taken as a position.
    bool choicesHaveNumbers = false;

    for (int i = 0; i < specialTexts.size(); ++i)
    {
        const auto& choice = specialTexts[i];
        const auto number = readNumber (choice);
        const auto withoutUnit = number ? choice.upToFirstOccurrenceOf (" ", false, false) : choice;
        choicesHaveNumbers = choicesHaveNumbers || number;

        // Values are compared only if both texts consist of number characters, so "1" finds "1.0"
        // but "1x" doesn't.
        if (typed.equalsIgnoreCase (choice) || typed.equalsIgnoreCase (withoutUnit)
            || (isNumber (typed) && isNumber (withoutUnit) && readNumber (typed) == number))
            return getMinimum() + i;
    }

    // Only among names a number can be meant as a position.
    return choicesHaveNumbers ? std::nullopt : parseText (typed);
}

//==============================================================================
BooleanParameter::BooleanParameter (const juce::String& name, const juce::String& hostName, const juce::String& label,
                                    bool defaultValue, const juce::String& texts, int flags)
    : Parameter (name, hostName, label, 0.0, 1.0, defaultValue ? 1.0 : 0.0, 0, texts, flags)
{
}

//==============================================================================
DecibelParameter::DecibelParameter (const juce::String& name, const juce::String& hostName, const juce::String& label,
                                    double minimum, double maximum, double defaultValue, const juce::String& texts)
    : Parameter (name, hostName, label, minimum, maximum, defaultValue, 1, texts, parameterIsDecibels)
{
}

double DecibelParameter::getProcessingValue() const
{
    // The level is rounded before the conversion, so -5.96 dB is processed as the -6.0 dB on
    // display.
    return decibelsToGain (roundValue (getValue()));
}

//==============================================================================
TimeParameter::TimeParameter (const juce::String& name, const juce::String& hostName,
                              double minimum, double maximum, double defaultValue, const juce::String& texts)
    : Parameter (name, hostName, "ms", minimum, maximum, defaultValue, 2, texts, parameterFollowsRate)
{
}

int TimeParameter::getDecimals (double milliseconds) const
{
    // The count depends on the time before rounding: 0.456 becomes 0.46, 4.56 becomes 4.6 and 45.6
    // becomes 46. 9.96 still gets one decimal and becomes 10.0.
    return milliseconds < 1.0 ? 2 : milliseconds < 10.0 ? 1 : 0;
}

double TimeParameter::roundTime (double milliseconds) const
{
    return roundToDecimals (milliseconds, getDecimals (milliseconds));
}

juce::String TimeParameter::getTextForValue (double x) const
{
    const auto special = getTextAtEnd (x);
    return special.isNotEmpty() ? special : formatNumber (roundTime (x), getDecimals (x));
}

juce::String TimeParameter::getTextWithLabelForValue (double x) const
{
    // Checked here as well, so that no unit is appended to a special text.
    if (const auto special = getTextAtEnd (x); special.isNotEmpty())
        return special;

    // 500 is still shown in ms, and 1240 as 1.2 sec. Only this text is so coarse; processing keeps
    // whole milliseconds.
    return x > 500.0 ? formatNumber (roundToDecimals (x / 1000.0, 1), 1) + " sec" : getTextForValue (x) + " ms";
}

std::optional<double> TimeParameter::parseTime (const juce::String& text, bool guessSeconds) const
{
    const auto time = common::readTime (text, 1.0);

    if (! time)
        return parseTextAtEnds (text);

    // The same as above if the text names a unit.
    const double inSeconds = *common::readTime (text, 1000.0);

    // In a range of 20 to 2000 ms, a typed "1.5" is too short as milliseconds but fits as 1500, so
    // it means seconds. "30" fits as it is and stays 30 ms. With a unit both readings agree, so
    // nothing is reinterpreted.
    if (guessSeconds && *time < getMinimum() && inSeconds >= getMinimum() && inSeconds <= getMaximum())
        return inSeconds;

    return time;
}

//==============================================================================
LogTimeParameter::LogTimeParameter (const juce::String& name, const juce::String& hostName,
                                    double minimum, double maximum, double defaultValue, const juce::String& texts)
    : TimeParameter (name, hostName, minimum, maximum, defaultValue, texts)
{
    // While the base constructors run, virtual calls don't reach this class's toNormalised, so the
    // position has to be computed again here.
    updateNormalisedValue();
}

float LogTimeParameter::toNormalised (double x) const
{
    const double time = juce::jlimit (getMinimum(), getMaximum(), x);
    // Equal ratios take equal travel: from 10 to 1000 ms, 100 ms lies at 0.5. The minimum must be
    // above 0 and the maximum above the minimum.
    return mapThroughCurve (float (std::log (time / getMinimum()) / std::log (getMaximum() / getMinimum())));
}

double LogTimeParameter::fromNormalised (float x) const
{
    const double t = mapFromCurve (x), logRange = std::log (getMaximum() / getMinimum());
    // The ends are returned directly because exp could miss them by a rounding error, and the
    // special texts depend on reaching them.
    return t <= 0.0 ? getMinimum() : t >= 1.0 ? getMaximum() : getMinimum() * std::exp (t * logRange);
}

//==============================================================================
RatioParameter::RatioParameter (const juce::String& name, const juce::String& hostName, double minimum, double maximum,
                                double defaultValue)
    : Parameter (name, hostName, ":1", minimum, maximum, defaultValue, 1)
{
    updateNormalisedValue();
}

// 1 - 1/ratio runs evenly from the minimum to 2:1, and again from there to the maximum.
float RatioParameter::toNormalised (double x) const
{
    const double compression = 1.0 - 1.0 / juce::jlimit (getMinimum(), getMaximum(), x);
    // The range must extend to both sides of 2:1, so that neither half has zero width. From 1 to
    // 10, the ratio 4 has a compression of 0.75 and lies at 0.5 + 0.5 * 0.25 / 0.4 = 0.8125.
    const double lowest = 1.0 - 1.0 / getMinimum(), highest = 1.0 - 1.0 / getMaximum();

    return mapThroughCurve (float (compression < 0.5 ? 0.5 * (compression - lowest) / (0.5 - lowest)
                                                     : 0.5 + 0.5 * (compression - 0.5) / (highest - 0.5)));
}

double RatioParameter::fromNormalised (float x) const
{
    const double t = mapFromCurve (x);

    if (t <= 0.0)
        return getMinimum();

    if (t >= 1.0)
        return getMaximum();

    const double lowest = 1.0 - 1.0 / getMinimum(), highest = 1.0 - 1.0 / getMaximum();
    const double compression = t < 0.5 ? lowest + 2.0 * t * (0.5 - lowest)
                                       : 0.5 + (2.0 * t - 1.0) * (highest - 0.5);
    // Rounding makes the way back inexact: from 1 to 10, position 0.8 gives 3.846, thus 3.8, which
    // maps to about 0.796.
    return roundValue (1.0 / (1.0 - compression));
}

juce::String RatioParameter::getTextWithLabelForValue (double x) const
{
    return getTextForValue (x) + getLabel();
}

std::optional<double> RatioParameter::parseText (const juce::String& text) const
{
    // ":1" has to go before the other colons, or "4:1" would be read as 41.
    const auto number = readNumber (text.replace (":1", "").replaceCharacter (',', '.').removeCharacters (":"));
    return number ? std::optional (juce::jlimit (getMinimum(), getMaximum(), *number)) : std::nullopt;
}

} // namespace qelt
