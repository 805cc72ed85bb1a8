#pragma once
#include "qelt/core/Parameter.h"

namespace qelt
{

/** A whole number, or a choice among named entries. The first entry names the minimum. */
class DiscreteParameter : public Parameter
{
public:
    DiscreteParameter (const juce::String& name, const juce::String& hostName, const juce::String& label,
                       int minimum, int maximum, int defaultValue, const juce::String& choices = {}, int flags = 0);

    std::unique_ptr<Parameter> clone() const override   { return std::make_unique<DiscreteParameter> (*this); }
    juce::String getTypeName() const override           { return "DiscreteParameter"; }
    int getNumSteps() const override;
    double getProcessingValue() const override      { return getValue(); }
    juce::String getTextForValue (double x) const override;
    std::optional<double> parseText (const juce::String& text) const override;

    /** "60" names the choice "60 dB", and "1" the choice "1.0". */
    std::optional<double> parseEnteredText (const juce::String& text) const override;
};

/** Off or on, named by two texts. */
class BooleanParameter : public Parameter
{
public:
    BooleanParameter (const juce::String& name, const juce::String& hostName, const juce::String& label,
                      bool defaultValue, const juce::String& texts, int flags = 0);

    std::unique_ptr<Parameter> clone() const override   { return std::make_unique<BooleanParameter> (*this); }
    juce::String getTypeName() const override           { return "BooleanParameter"; }
    int getNumSteps() const override                { return 2; }
    juce::String getTextForValue (double x) const override      { return x < 0.5 ? textAtMinimum : textAtMaximum; }

protected:
    void setRangeBounds (double, double) override   { Parameter::setRangeBounds (0.0, 1.0); }
};

/** A level in decibels, with one decimal; signal processing gets it as a linear gain. */
class DecibelParameter : public Parameter
{
public:
    DecibelParameter (const juce::String& name, const juce::String& hostName, const juce::String& label,
                      double minimum, double maximum, double defaultValue, const juce::String& specialTexts = {});

    std::unique_ptr<Parameter> clone() const override   { return std::make_unique<DecibelParameter> (*this); }
    juce::String getTypeName() const override           { return "DecibelParameter"; }
    double getProcessingValue() const override;
    bool isLinear() const override                  { return false; }
};

/** A time in milliseconds. Long times are shown in seconds. */
class TimeParameter : public Parameter
{
public:
    TimeParameter (const juce::String& name, const juce::String& hostName,
                   double minimum, double maximum, double defaultValue, const juce::String& specialTexts = {});

    std::unique_ptr<Parameter> clone() const override   { return std::make_unique<TimeParameter> (*this); }
    juce::String getTypeName() const override           { return "TimeParameter"; }
    double getProcessingValue() const override      { return roundTime (getValue()); }
    juce::String getTextForValue (double x) const override;
    juce::String getTextWithLabelForValue (double x) const override;
    std::optional<double> parseText (const juce::String& text) const override    { return parseTime (text, false); }

    /** A number without a unit that lies below the range is read as seconds, if that puts it into the range. */
    std::optional<double> parseEnteredText (const juce::String& text) const override  { return parseTime (text, true); }

private:
    int getDecimals (double milliseconds) const;
    double roundTime (double milliseconds) const;
    std::optional<double> parseTime (const juce::String& text, bool guessSeconds) const;
};

/** A time on a logarithmic scale. */
class LogTimeParameter : public TimeParameter
{
public:
    LogTimeParameter (const juce::String& name, const juce::String& hostName,
                      double minimum, double maximum, double defaultValue, const juce::String& specialTexts = {});

    std::unique_ptr<Parameter> clone() const override   { return std::make_unique<LogTimeParameter> (*this); }
    juce::String getTypeName() const override           { return "LogTimeParameter"; }
    float toNormalised (double x) const override;
    double fromNormalised (float x) const override;
    bool isLinear() const override                  { return false; }
};

/** A compression ratio ("4.0:1") on a scale of its inverse, with 2:1 in the middle. */
class RatioParameter : public Parameter
{
public:
    RatioParameter (const juce::String& name, const juce::String& hostName, double minimum, double maximum,
                    double defaultValue);

    std::unique_ptr<Parameter> clone() const override   { return std::make_unique<RatioParameter> (*this); }
    juce::String getTypeName() const override           { return "RatioParameter"; }
    float toNormalised (double x) const override;
    double fromNormalised (float x) const override;
    juce::String getTextWithLabelForValue (double x) const override;

    /** The result is clamped to the range. */
    std::optional<double> parseText (const juce::String& text) const override;
    bool isLinear() const override                  { return false; }
};

} // namespace qelt
