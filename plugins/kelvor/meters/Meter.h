#pragma once
#include "qelt/editor/widgets/ScalableComp.h"

/** The needle meter is four components, from the back: VUBackground, GRMeterScaleVU, GRMeterVU and GRMeterBackground.
    The last three have the same bounds. Angles are in degrees, clockwise from twelve o'clock. */
namespace qelt::kelvor
{

/** What the scale and the needle share: the pivot, and where on the dial a gain reduction lies. */
class DialView : public ScalableComp
{
public:
    DialView()                                  { setInterceptsMouseClicks (false, false); }

    /** The reduction at the left end. */
    virtual void setRange (float decibels);
    float getRange() const                      { return rangeDb; }

    /** A square around the pivot, which lies just below the component. */
    juce::Rectangle<float> getDialArea() const;

protected:
    static constexpr float sweepDegrees = 120;

    float getAngleOf (float reductionDb) const  { return sweepDegrees * (0.5f - reductionDb / rangeDb); }

private:
    float rangeDb = 6;
};

//==============================================================================
/** Title, arc, dots and numbers. To show the total gain the scale slides under the needle by the gain without a
    reduction. */
class GRMeterScaleVU : public DialView,
                       private juce::Timer
{
public:
    struct Texts
    {
        juce::String unit, reductionTitle, totalGainTitle;
    };

    GRMeterScaleVU()                            { setBufferedToImage (true); }

    void setTexts (const Texts&);
    void setMode (bool shouldShowTotalGain, double gainWithoutReductionDb);

    /** Where the mark lies at present that stands for this reduction, or for this loss of total gain. */
    float getMarkAngle (float decibels) const   { return getAngleOf (decibels + float (offsetDb)); }

    void paint (juce::Graphics&) override;

private:
    void timerCallback() override;

    void drawMarks (juce::Graphics&, const juce::ColourGradient&) const;
    void drawDot (juce::Graphics&, float decibels, float diameter, float radius) const;
    void drawNumber (juce::Graphics&, float decibels) const;

    Texts texts;
    bool showsTotalGain = false;
    double offsetDb = 0, targetOffsetDb = 0;
};

//==============================================================================
/** The needle, and an arc that holds its peak. It has no ballistics: the engine smooths what it reports. */
class GRMeterVU : public DialView
{
public:
    /** Called when the reduction leaves the range, and again on every 26th gain for as long as it stays outside. */
    std::function<void()> onRangeExceeded;

    void setRange (float decibels) override;

    /** Negative for a reduction. */
    void setGainDb (float);

    /** Advances the peak hold by one frame. */
    void updatePeak();

    float getNeedleAngle() const                { return getAngleOf (juce::jmin (reductionDb, getRange())); }
    float getPeakAngle() const                  { return getAngleOf (juce::jmin (peakDb, getRange())); }

    void paint (juce::Graphics&) override;
    void resized() override                     { updateGeometry(); }

private:
    static constexpr int overRangeRepeatFrames = 25;

    juce::Rectangle<float> getNeedleArea() const        { return getDialArea().reduced (float (scaled (22))); }
    juce::Path makeNeedle (float baseHalfWidth, float shoulderHalfWidth) const;
    void updateGeometry();

    float reductionDb = 0, peakDb = 0;
    int peakHoldCount = 0, overRangeCount = overRangeRepeatFrames;
    juce::Path needle, highlight, peakArc;
};

//==============================================================================
/** The glass with the red lamp behind it. The lamp fades out on bypass, and takes the scale and the needle along. */
class VUBackground : public ScalableComp,
                     private juce::Timer
{
public:
    /** The lamp starts dark. */
    VUBackground (juce::Component& dialScale, juce::Component& needle);

    void setBypassed (bool);

    void paint (juce::Graphics&) override;

private:
    void timerCallback() override;
    void setFade (float);

    const std::array<juce::Component*, 2> litComponents;
    bool bypassed = true;
    float fade = 1;         // 0 when the lamp is on
};

//==============================================================================
/** Lies unseen on the meter and takes the mouse. The title switches the mode; the left half and the wheel turned up
    ask for a wider range, the right half for a narrower one. */
class GRMeterBackground : public juce::Component
{
public:
    std::function<void()> onModeClick;
    std::function<void (int step)> onRangeStep;
    std::function<void (const juce::MouseEvent&)> onMenuClick;

    void mouseDown (const juce::MouseEvent&) override;
    void mouseWheelMove (const juce::MouseEvent&, const juce::MouseWheelDetails&) override;
};

} // namespace qelt::kelvor
