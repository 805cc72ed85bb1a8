#include "qelt/core/Parameter.h"
#include "qelt/core/NumberText.h"
#include <cmath>

namespace qelt
{

/** As far as ":low:high:step" goes. */
static constexpr size_t maxSnapPoints = 10000;

Parameter::Parameter (const juce::String& names, const juce::String& hostNameToUse, const juce::String& labelToUse,
                      double minimumToUse, double maximumToUse, double defaultToUse, int decimalsToUse,
                      const juce::String& texts, int flagsToUse)
    : name (names.upToFirstOccurrenceOf ("|", false, false)),
      alternativeName (names.fromFirstOccurrenceOf ("|", false, false)),
      hostName (hostNameToUse.isNotEmpty() ? hostNameToUse : names),
      label (labelToUse),
      minimum (minimumToUse), maximum (maximumToUse), middle ((minimumToUse + maximumToUse) * 0.5),
      lowerLimit (minimumToUse), upperLimit (maximumToUse), rangeDefault (defaultToUse),
      decimals (decimalsToUse), flags (flagsToUse),
      defaultValue (defaultToUse), value (juce::jlimit (minimumToUse, maximumToUse, defaultToUse))
{
    if (texts.isNotEmpty())
        specialTexts.addTokens (texts, "|", "\"");

    if (specialTexts.size() <= 3)
    {
        textAtMinimum = specialTexts[0];

        if (specialTexts.size() >= 2)
            textAtMaximum = specialTexts[specialTexts.size() - 1];

        if (specialTexts.size() == 3)
            textAtMiddle = specialTexts[1];
    }

    normalisedValue = Parameter::toNormalised (getValue());
}

void Parameter::setNames (const juce::String& newName, const juce::String& newHostName)
{
    name = newName;
    hostName = newHostName;
    flags |= parameterIsOfBand;
}

int Parameter::toInt (double x)
{
    // Stored values may be anything.
    return int (std::floor (juce::jlimit (-2.0e9, 2.0e9, x) + 0.5));
}

//==============================================================================
double Parameter::getValue() const
{
    return std::min (std::max (value.load(), lowerLimit), upperLimit);
}

float Parameter::getNormalisedValue() const
{
    float low = toNormalised (lowerLimit), high = toNormalised (upperLimit);

    if (low > high)
        std::swap (low, high);

    return juce::jlimit (low, high, normalisedValue.load());
}

void Parameter::setValue (double newValue, bool force)
{
    if (! std::isfinite (newValue))
        return;

    const float newNormalised = toNormalised (newValue);

    if (! force && newValue == value.load() && newNormalised == normalisedValue.load())
        return;

    value = newValue;
    normalisedValue = newNormalised;
    setChangeBits (changedForAll | changedWithState);
}

void Parameter::setNormalisedValue (float newValue, bool force, int changeBits)
{
    if (! std::isfinite (newValue))
        return;

    const double plainValue = fromNormalised (newValue);

    if (! force)
    {
        if (newValue == normalisedValue.load() && plainValue == value.load())
            return;

        if (getNumSteps() != 0 && getIntValue() == toInt (plainValue))
            changeBits = 0;
    }

    normalisedValue = newValue;
    value = plainValue;
    setChangeBits (changeBits);
}

bool Parameter::setValueFromText (const juce::String& text)
{
    const auto parsed = parseTextNormalised (text);

    if (parsed)
        setNormalisedValue (*parsed, true, changedForAll);

    return parsed.has_value();
}

//==============================================================================
void Parameter::setDefault (double newDefault)
{
    if (std::isfinite (newDefault) && defaultValue.exchange (newDefault) != newDefault)
        setChangeBits (defaultChanged);
}

double Parameter::setDefaultNormalised (float newDefault)
{
    const double plainDefault = fromNormalised (newDefault);
    setDefault (plainDefault);
    return plainDefault;
}

void Parameter::setRangeBounds (double newMinimum, double newMaximum)
{
    minimum = lowerLimit = newMinimum;
    maximum = upperLimit = newMaximum;
}

void Parameter::setRange (double newMinimum, double newMaximum, double newDefault, int newDecimals, bool keepValue)
{
    if (newMinimum == minimum && newMaximum == maximum
        && newDecimals == decimals && newDefault == rangeDefault)
        return;

    const float position = getNormalisedValue();
    setRangeBounds (newMinimum, newMaximum);
    decimals = newDecimals;

    if (keepValue)
    {
        updateNormalisedValue();
        setChangeBits (changedForAll);
    }
    else
    {
        setNormalisedValue (position, true, changedForAll);
    }

    setChangeBits (rangeChanged);
    defaultValue = rangeDefault = newDefault;
}

void Parameter::setLimits (double low, double high, double newRangeDefault, int newDecimals)
{
    const double oldValue = getValue();
    const float oldPosition = getNormalisedValue();

    setChangeBits (limitsChanged);
    decimals = newDecimals;
    rangeDefault = newRangeDefault;
    upperLimit = std::min (maximum, high);
    lowerLimit = std::max (minimum, low);

    if (getValue() != oldValue || getNormalisedValue() != oldPosition)
        setChangeBits (changedForAll);
}

//==============================================================================
void Parameter::setResponseCurve (std::vector<CurvePoint> points)
{
    responseCurve = std::move (points);
    responseCurve.push_back ({ 1.0f, 1.0f });
    updateNormalisedValue();
}

float Parameter::followCurve (float x, float CurvePoint::* from, float CurvePoint::* to) const
{
    CurvePoint start { 0.0f, 0.0f };

    for (const auto& end : responseCurve)
    {
        if (start.*from <= x && x <= end.*from && start.*from < end.*from)
            return juce::jmap (x, start.*from, end.*from, start.*to, end.*to);

        start = end;
    }

    return x;
}

float Parameter::mapThroughCurve (float x) const  { return followCurve (x, &CurvePoint::linear, &CurvePoint::curved); }
float Parameter::mapFromCurve (float x) const     { return followCurve (x, &CurvePoint::curved, &CurvePoint::linear); }

float Parameter::toNormalised (double x) const
{
    const double t = (juce::jlimit (minimum, maximum, x) - minimum) / (maximum - minimum);
    return mapThroughCurve (float (hasFlag (parameterIsInverted) ? 1.0 - t : t));
}

double Parameter::fromNormalised (float x) const
{
    const double position = mapFromCurve (x), t = hasFlag (parameterIsInverted) ? 1.0 - position : position;
    return t <= 0.0 ? minimum : t >= 1.0 ? maximum : (maximum - minimum) * t + minimum;
}

bool Parameter::isSameValue (double a, double b) const
{
    return a == b || std::abs (toNormalised (a) - toNormalised (b)) < 3.0e-7f;
}

double Parameter::roundToDecimals (double x, int numDecimals) const
{
    if (hasFlag (parameterIsExact))
        return x;

    const double scale = std::pow (10.0, numDecimals);
    return std::floor (scale * x + 0.5) / scale;
}

//==============================================================================
juce::String Parameter::getTextAtEnd (double x) const
{
    if (isMinimum (x) && textAtMinimum.isNotEmpty())
        return textAtMinimum;

    return isMaximum (x) ? textAtMaximum : juce::String();
}

juce::String Parameter::getTextForValue (double x) const
{
    if (const auto special = getTextAtEnd (x); special.isNotEmpty())
        return special;

    if (x == middle && textAtMiddle.isNotEmpty())
        return textAtMiddle;

    return decimals != 0 ? formatNumber (roundValue (x), decimals) : juce::String (toInt (x));
}

juce::String Parameter::getTextWithLabelForValue (double x) const
{
    return label.isEmpty() || getTextAtEnd (x).isNotEmpty() ? getTextForValue (x) : getTextForValue (x) + " " + label;
}

std::optional<double> Parameter::parseTextAtEnds (const juce::String& text) const
{
    if (textAtMaximum.isNotEmpty() && text.equalsIgnoreCase (textAtMaximum))
        return maximum;

    if (textAtMinimum.isNotEmpty() && text.equalsIgnoreCase (textAtMinimum))
        return minimum;

    return {};
}

std::optional<double> Parameter::parseText (const juce::String& text) const
{
    if (textAtMiddle.isNotEmpty() && text.equalsIgnoreCase (textAtMiddle))
        return middle;

    if (const auto end = parseTextAtEnds (text))
        return end;

    return readNumber (text.replaceCharacter (',', '.'));
}

std::optional<float> Parameter::parseTextNormalised (const juce::String& text) const
{
    const auto parsed = parseText (text);
    return parsed ? std::optional (toNormalised (*parsed)) : std::nullopt;
}

std::optional<float> Parameter::parseEnteredTextNormalised (const juce::String& text) const
{
    const auto parsed = parseEnteredText (text);
    return parsed ? std::optional (toNormalised (*parsed)) : std::nullopt;
}

std::optional<float> Parameter::parseHostTextNormalised (const juce::String& text) const
{
    return getNumSteps() != 0 ? parseEnteredTextNormalised (text) : parseTextNormalised (text);
}

//==============================================================================
void Parameter::setSnapPoints (const juce::String& description)
{
    snapPoints.clear();

    if (description.startsWithChar (':'))
        return addSteps (description.substring (1));

    const auto fields = juce::StringArray::fromTokens (description, ",", "\"");

    for (int i = 0; i < fields.size(); ++i)
    {
        if (const auto point = parseText (fields[i]))
        {
            if (i == 0 && *point != minimum)
                snapPoints.push_back (minimum);

            snapPoints.push_back (*point);
        }
    }

    if ((snapPoints.empty() ? 0.0 : snapPoints.back()) != maximum)
        snapPoints.push_back (maximum);
}

void Parameter::addSteps (const juce::String& description)
{
    const auto fields = juce::StringArray::fromTokens (description, ":", "\"");
    const double low = parseText (fields[0]).value_or (lowerLimit);
    const double high = parseText (fields[1]).value_or (upperLimit);
    const auto stepField = fields[2];
    float normalisedStep = 0.0f;

    if (stepField.containsChar ('S'))
    {
        const int numSteps = stepField.getIntValue();
        normalisedStep = (toNormalised (high) - toNormalised (low)) / float (numSteps != 0 ? numSteps : 10);
    }
    else
    {
        double step = readNumber (stepField).value_or (1.0);

        if (step == 0.0)
            step = 1.0;

        if (isLinear() || stepField.containsChar ('L'))
        {
            if (step > 0.0)
                for (double x = low; x <= high && snapPoints.size() < maxSnapPoints; x += step)
                    snapPoints.push_back (x);

            return;
        }

        normalisedStep = toNormalised (low + step) - toNormalised (low);
    }

    if (normalisedStep > 0.0f)
        for (float x = toNormalised (low); x <= toNormalised (high) && snapPoints.size() < maxSnapPoints;
             x += normalisedStep)
            snapPoints.push_back (fromNormalised (x));
}

juce::String Parameter::getSnapPointsText() const
{
    juce::StringArray texts;

    for (const double point : snapPoints)
        texts.add (getTextForValue (point));

    return texts.joinIntoString (",");
}

void Parameter::makeDefaultSnapPoints()
{
    const double count = niceIntervalCount (std::pow (10.0, decimals) * (maximum - minimum), minimum, maximum, 15.0);
    juce::StringArray texts;

    for (double position = 0.0; position <= 1.0; position += 1.0 / count)
        texts.add (getTextForNormalised (float (position)));

    setSnapPoints (texts.joinIntoString (","));
}

float Parameter::getNearestSnapPointNormalised (float x) const
{
    float nearest = 0.0f, distance = x;

    const auto consider = [&] (float candidate)
    {
        if (std::abs (candidate - x) < distance)
        {
            nearest = candidate;
            distance = std::abs (candidate - x);
        }
    };

    for (const double point : snapPoints)
        consider (toNormalised (point));

    consider (1.0f);
    return nearest;
}

int Parameter::getNearestSnapPointIndex (float x) const
{
    const float nearest = getNearestSnapPointNormalised (x);

    for (size_t i = 0; i < snapPoints.size(); ++i)
        if (toNormalised (snapPoints[i]) == nearest)
            return int (i);

    return x < 0.5f ? 0 : int (snapPoints.size()) - 1;
}

float Parameter::getNormalisedInterval (bool withinLimits) const
{
    const double low = withinLimits ? lowerLimit : minimum;
    const double high = withinLimits ? upperLimit : maximum;
    const double interval = 1.0 / niceIntervalCount (std::pow (10.0, decimals) * (high - low), low, high, 90.0);
    return float (interval * (high - low) / (maximum - minimum));
}

double niceIntervalCount (double count, double low, double high, double maximumCount)
{
    while (count > maximumCount)
        count *= 0.5;

    const double step = std::abs (high - low) / count;
    const double power = std::pow (10.0, std::floor (std::log10 (step)));
    double nicest = 1.0;

    for (const double mantissa : { 2.0, 5.0, 10.0 })
        if (std::abs (step / power - mantissa) < std::abs (step / power - nicest))
            nicest = mantissa;

    return (high - low) / (power * nicest);
}

} // namespace qelt
