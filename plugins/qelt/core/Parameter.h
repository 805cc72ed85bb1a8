#pragma once
#include <juce_core/juce_core.h>
#include <atomic>
#include <memory>
#include <optional>
#include <vector>

namespace qelt
{

/** A parameter's properties, which are fixed at construction. */
enum ParameterFlags
{
    parameterIsExact            = 0x1,      // values are not rounded
    parameterIsNotAutomatable   = 0x4,
    parameterFollowsRate        = 0x8,      // marked as changed after a new sample rate or quality
    parameterIsNotUndoable      = 0x10,
    parameterIsInverted         = 0x20,     // normalised 0 is the maximum
    parameterIsNotRecalled      = 0x100,    // a program change keeps the value; loading a project doesn't
    parameterIsMeta             = 0x200,    // changes other parameters, so it is dispatched first
    parameterIsNotStored        = 0x400,
    parameterIsDecibels         = 0x800,
    parameterIsBypass           = 0x1000,
    parameterIsOfBand           = 0x2000,   // belongs to a dynamic band
    parameterIsForListening     = 0x4000    // a preset is saved with its default
};

/** Marks that tell each reader of a parameter what has changed since that reader last cleared its bit. */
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

    // Set and cleared together with changedForProcessing.
    changedByEditor             = 0x80000,
    changedWithState            = 0x100000  // by a program, A or B, undo, or the host's state
};

/** An atomic that is copied with its owner. */
template <typename T>
struct CopyableAtomic : std::atomic<T>
{
    using std::atomic<T>::atomic, std::atomic<T>::operator=;
    CopyableAtomic (const CopyableAtomic& other) : std::atomic<T> (other.load()) {}
};

/** A value of a plug-in with its names, range, texts and snap points.

    Any thread may read and set the value and the change bits at any time, without waiting. The range, the limits and
    the snap points belong to the message thread. */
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

    Parameter& operator= (const Parameter&) = delete;

    /** A copy of the same kind, with the value and all else. */
    virtual std::unique_ptr<Parameter> clone() const
    {
        return std::unique_ptr<Parameter> (new Parameter (*this));
    }

    /** The name of the kind. */
    virtual juce::String getTypeName() const            { return "Parameter"; }

    const juce::String& getName() const                 { return name; }
    const juce::String& getAlternativeName() const      { return alternativeName; }
    const juce::String& getHostName() const             { return hostName; }
    const juce::String& getLabel() const                { return label; }
    int getFlags() const                                { return flags; }
    bool hasFlag (ParameterFlags flag) const            { return (flags & flag) != 0; }

    /** Renames a dynamic band's parameter. Call it before the parameter is in use. */
    void setNames (const juce::String& newName, const juce::String& newHostName);

    /** 0 for a continuous parameter. */
    virtual int getNumSteps() const                     { return 0; }

    //==============================================================================
    /** The value, clamped to the limits. The getters below clamp it too. */
    double getValue() const;
    int getIntValue() const                             { return toInt (getValue()); }
    bool getBoolValue() const                           { return getValue() >= 0.5; }

    /** The value as signal processing wants it: rounded as it is shown, levels as linear gains. */
    virtual double getProcessingValue() const           { return roundValue (getValue()); }

    float getNormalisedValue() const;

    /** Takes a value that comes with a whole state. Without force nothing happens if the value is the same. */
    void setValue (double newValue, bool force);

    /** Sets the value and raises the given change bits. Without force the bits aren't raised for the same value or, in
        a discrete parameter, for the same step. */
    void setNormalisedValue (float newValue, bool force, int changeBits);

    /** Returns false, and changes nothing, if the text names no value. */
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

    /** The default that came with the range. A stored state of a version without the parameter means this value. */
    double getRangeDefault() const                      { return rangeDefault; }

    /** Changes the range. With keepValue the value stays, otherwise its normalised position does. */
    void setRange (double newMinimum, double newMaximum, double newDefault, int newDecimals, bool keepValue);

    /** Sets the limits to which the getters clamp the value. */
    void setLimits (double low, double high, double newRangeDefault, int newDecimals);

    //==============================================================================
    virtual float toNormalised (double x) const;
    virtual double fromNormalised (float x) const;

    /** Whether two values are the same to hosts and to undo, which keep them as normalised floats. */
    bool isSameValue (double a, double b) const;

    /** True if equal steps of the value are equal steps of a control. */
    virtual bool isLinear() const                       { return true; }

    /** Rounds half up, unless the parameter has the flag parameterIsExact. */
    double roundToDecimals (double x, int numDecimals) const;
    double roundValue (double x) const                  { return roundToDecimals (x, decimals); }

    //==============================================================================
    virtual juce::String getTextForValue (double x) const;
    virtual juce::String getTextWithLabelForValue (double x) const;
    juce::String getText() const                                    { return getTextForValue (getValue()); }
    juce::String getTextWithLabel() const                           { return getTextWithLabelForValue (getValue()); }
    juce::String getTextForNormalised (float x) const               { return getTextForValue (fromNormalised (x)); }
    juce::String getTextWithLabelForNormalised (float x) const { return getTextWithLabelForValue (fromNormalised (x)); }

    /** Reads a special text, or a number with anything behind it. The number may lie outside the range. */
    virtual std::optional<double> parseText (const juce::String& text) const;

    /** Like parseText, for a text that the user typed. */
    virtual std::optional<double> parseEnteredText (const juce::String& text) const     { return parseText (text); }

    std::optional<float> parseTextNormalised (const juce::String& text) const;
    std::optional<float> parseEnteredTextNormalised (const juce::String& text) const;

    /** For a text from the host's own field, or from its automation: choices are read as typed, numbers as stored. */
    std::optional<float> parseHostTextNormalised (const juce::String& text) const;

    //==============================================================================
    bool testChangeBits (int bits) const                { return (changeMask.load() & bits) != 0; }

    bool testAndClearChangeBits (int bits)
    {
        return testChangeBits (bits) && (changeMask.fetch_and (~bits) & bits) != 0;
    }

    void setChangeBits (int bits)                       { changeMask.fetch_or (bits); }

    //==============================================================================
    /** Where a control snaps to. Either a list of texts, separated by ",", that always ends at the maximum, or
        ":low:high:step" where each field may be empty. After the step, "L" asks for equal steps of the value and "S"
        makes the number a count of equal steps of the control. */
    void setSnapPoints (const juce::String& description);
    juce::String getSnapPointsText() const;
    bool hasSnapPoints() const                          { return ! snapPoints.empty(); }
    const std::vector<double>& getSnapPoints() const    { return snapPoints; }

    /** Divides the range into at most 15 intervals of a round size. */
    void makeDefaultSnapPoints();

    /** The nearest snap point; the two ends of the range count as snap points. */
    float getNearestSnapPointNormalised (float x) const;
    int getNearestSnapPointIndex (float x) const;

    /** A round step size for a control, normalised. At most 90 steps span the range, or the limits. */
    float getNormalisedInterval (bool withinLimits) const;

protected:
    /** For clone. */
    Parameter (const Parameter&) = default;

    /** Replaces the range, and the limits with it. */
    virtual void setRangeBounds (double newMinimum, double newMaximum);

    /** Recomputes the normalised value. A subclass with its own mapping calls it in its constructor. */
    void updateNormalisedValue()                        { normalisedValue = toNormalised (getValue()); }

    /** A point of the response curve, which turns the subclass's normalised value into a control's position. */
    struct CurvePoint
    {
        float curved, linear;
    };

    /** Bends the mapping along straight lines from 0 through rising points to 1. Call it in a constructor. */
    void setResponseCurve (std::vector<CurvePoint> points);

    /** Apply and undo the response curve: the last step of toNormalised, and the first step of fromNormalised. */
    float mapThroughCurve (float x) const;
    float mapFromCurve (float x) const;

    /** The special text of the minimum or maximum if x reaches or passes it, else an empty text. */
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

    CopyableAtomic<double> defaultValue, value;
    CopyableAtomic<float> normalisedValue { 0.0f };
    CopyableAtomic<int> changeMask { 0 };
};

/** Chooses a round interval (1, 2 or 5 times a power of ten) that divides low to high into about `count` parts and at
    most maximumCount. Returns the number of parts, not rounded. */
double niceIntervalCount (double count, double low, double high, double maximumCount);

} // namespace qelt
