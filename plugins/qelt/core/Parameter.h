#pragma once
#include <juce_core/juce_core.h>
#include <atomic>
#include <optional>
#include <vector>

namespace qelt
{

/** What a parameter is given for life. */
enum ParameterFlags
{
    parameterIsExact            = 0x1,      // rounding leaves its values alone
    parameterIsNotAutomatable   = 0x4,
    parameterFollowsRate        = 0x8,      // its change is announced again after a new sample rate or quality
    parameterIsNotUndoable      = 0x10,
    parameterIsInverted         = 0x20,     // normalised 0 is the maximum
    parameterIsNotRecalled      = 0x100,    // another program leaves it alone; a host's project doesn't
    parameterIsMeta             = 0x200,    // changes others; the processor looks at it first
    parameterIsNotStored        = 0x400,
    parameterIsDecibels         = 0x800,
    parameterIsBypass           = 0x1000,
    parameterIsOfBand           = 0x2000    // of a dynamic one
};

/** What has happened to a parameter since each of its readers last looked. */
enum ChangeBits
{
    changedForProcessing        = 0x1,
    changedForEditor            = 0x2,
    changedForHost              = 0x4,
    changedForAll               = 0xffff,
    changedForAllButHost        = changedForAll & ~changedForHost,
    rangeChanged                = 0x10000,
    limitsChanged               = 0x20000,
    defaultChanged              = 0x40000,
    changedByEditor             = 0x80000   // comes and goes with changedForProcessing
};

/** A value of a plug-in with its names, range, texts and snap points.

    Any thread may read and set the value and the change bits at any time, without waiting. The range, the limits and the
    snap points belong to the message thread. */
class Parameter
{
public:
    /** "name|alternative name": stored states and settings hold the value under the name, old ones under the
        alternative. The host name is what people see.
        Special texts, separated by "|", stand for the minimum; the minimum and the maximum; or these with the middle
        between them. A default outside the range is kept, but the value starts inside. */
    Parameter (const juce::String& name, const juce::String& hostName, const juce::String& label,
               double minimum, double maximum, double defaultValue, int decimals,
               const juce::String& specialTexts = {}, int flags = 0);
    virtual ~Parameter() = default;

    Parameter (const Parameter&) = delete;
    Parameter& operator= (const Parameter&) = delete;

    const juce::String& getName() const                 { return name; }
    const juce::String& getAlternativeName() const      { return alternativeName; }
    const juce::String& getHostName() const             { return hostName; }
    const juce::String& getLabel() const                { return label; }
    int getFlags() const                                { return flags; }
    bool hasFlag (ParameterFlags flag) const            { return (flags & flag) != 0; }

    /** For a dynamic band's parameter, before anybody uses it. */
    void setNames (const juce::String& newName, const juce::String& newHostName);

    /** 0 for a continuous parameter. */
    virtual int getNumSteps() const                     { return 0; }

    //==============================================================================
    /** Inside the limits, as are all the readings below. */
    double getValue() const;
    int getIntValue() const                             { return toInt (getValue()); }
    bool getBoolValue() const                           { return getValue() >= 0.5; }

    /** The value as signal processing wants it: rounded as it is shown, levels as linear gains. */
    virtual double getProcessingValue() const           { return roundValue (getValue()); }

    float getNormalisedValue() const;

    /** Without force nothing happens if the value is the same. */
    void setValue (double newValue, bool force);

    /** The readers named by the change bits will hear of it. Without force they don't if it is the same value or, for a
        discrete parameter, the same step. */
    void setNormalisedValue (float newValue, bool force, int changeBits);

    /** False, and no change, if the text means nothing. */
    bool setValueFromText (const juce::String& text);

    //==============================================================================
    double getMinimum() const                           { return minimum; }
    double getMaximum() const                           { return maximum; }
    int getMinimumAsInt() const                         { return toInt (minimum); }
    int getMaximumAsInt() const                         { return toInt (maximum); }
    bool isMinimum (double x) const                     { return x <= minimum; }
    bool isMaximum (double x) const                     { return x >= maximum; }
    bool isMinimum() const                              { return isMinimum (getValue()); }
    bool isMaximum() const                              { return isMaximum (getValue()); }

    /** The part of the range that a control may reach. */
    double getLowerLimit() const                        { return lowerLimit; }
    double getUpperLimit() const                        { return upperLimit; }

    double getDefault() const                           { return defaultValue; }
    int getDefaultAsInt() const                         { return toInt (defaultValue); }
    void setDefault (double newDefault);
    double setDefaultNormalised (float newDefault);

    /** The default that came with the range. */
    double getRangeDefault() const                      { return rangeDefault; }

    /** Keeps either the value or its normalised position. */
    void setRange (double newMinimum, double newMaximum, double newDefault, int newDecimals, bool keepValue);

    /** Readings of the value stay between these from now on. */
    void setLimits (double low, double high, double newRangeDefault, int newDecimals);

    //==============================================================================
    virtual float toNormalised (double x) const;
    virtual double fromNormalised (float x) const;

    /** True if equal steps of the value are equal steps of a control. */
    virtual bool isLinear() const                       { return true; }

    int getDecimals() const                             { return decimals; }

    /** Half up; parameterIsExact turns it off. */
    double roundToDecimals (double x, int numDecimals) const;
    double roundValue (double x) const                  { return roundToDecimals (x, decimals); }

    //==============================================================================
    virtual juce::String getTextForValue (double x) const;
    virtual juce::String getTextWithLabelForValue (double x) const;
    juce::String getText() const                                    { return getTextForValue (getValue()); }
    juce::String getTextWithLabel() const                           { return getTextWithLabelForValue (getValue()); }
    juce::String getTextForNormalised (float x) const               { return getTextForValue (fromNormalised (x)); }
    juce::String getTextWithLabelForNormalised (float x) const      { return getTextWithLabelForValue (fromNormalised (x)); }

    /** A number, whatever follows it, or a special text. The number may lie outside the range. */
    virtual std::optional<double> parseText (const juce::String& text) const;

    /** The same for a text that a user typed. */
    virtual std::optional<double> parseEnteredText (const juce::String& text) const     { return parseText (text); }

    std::optional<float> parseTextNormalised (const juce::String& text) const;
    std::optional<float> parseEnteredTextNormalised (const juce::String& text) const;

    //==============================================================================
    bool testChangeBits (int bits) const                { return (changeMask.load() & bits) != 0; }
    bool testAndClearChangeBits (int bits)              { return testChangeBits (bits) && (changeMask.fetch_and (~bits) & bits) != 0; }
    void setChangeBits (int bits)                       { changeMask.fetch_or (bits); }

    //==============================================================================
    /** Where a control snaps to. Either a list of texts, separated by ",", that always ends at the maximum, or
        ":low:high:step" where each field may be empty. After the step, "L" asks for equal steps of the value and "S"
        makes the number a count of equal steps of the control. */
    void setSnapPoints (const juce::String& description);
    juce::String getSnapPointsText() const;
    bool hasSnapPoints() const                          { return ! snapPoints.empty(); }
    const std::vector<double>& getSnapPoints() const    { return snapPoints; }

    /** At most 15 nice intervals. */
    void makeDefaultSnapPoints();

    /** The ends count, too. */
    float getNearestSnapPointNormalised (float x) const;
    int getNearestSnapPointIndex (float x) const;

    /** A nice step of a control, at most 90 for the range or the limits. */
    float getNormalisedInterval (bool withinLimits) const;

protected:
    /** Replaces the range, and the limits with it. */
    virtual void setRangeBounds (double newMinimum, double newMaximum);

    /** For constructors of kinds with a mapping of their own. */
    void updateNormalisedValue()                        { normalisedValue = toNormalised (getValue()); }

    /** Where a control stands for a position that the kind's own mapping gives. */
    struct CurvePoint
    {
        float curved, linear;
    };

    /** For constructors, too: bends the mapping along straight lines from 0 through rising points to 1. */
    void setResponseCurve (std::vector<CurvePoint> points);

    /** The last step of toNormalised, and the first of fromNormalised. */
    float mapThroughCurve (float x) const;
    float mapFromCurve (float x) const;

    /** The special text at an end that x reaches or passes, else an empty one. */
    juce::String getTextAtEnd (double x) const;
    std::optional<double> parseTextAtEnds (const juce::String& text) const;

    static int toInt (double x);

    juce::StringArray specialTexts;
    juce::String textAtMinimum, textAtMaximum, textAtMiddle;

private:
    void addSteps (const juce::String& description);
    float followCurve (float x, float CurvePoint::* from, float CurvePoint::* to) const;

    juce::String name, alternativeName, hostName, label;
    double minimum, maximum, middle, lowerLimit, upperLimit, rangeDefault;
    int decimals, flags;
    std::vector<double> snapPoints;
    std::vector<CurvePoint> responseCurve;      // empty, or it ends at 1

    std::atomic<double> defaultValue, value;
    std::atomic<float> normalisedValue;
    std::atomic<int> changeMask { 0 };
};

/** How many intervals of a nice size (1, 2 or 5 and its powers of ten) span from low to high, for about that count and
    at most the maximum. Not rounded. */
double niceIntervalCount (double count, double low, double high, double maximumCount);

} // namespace qelt
