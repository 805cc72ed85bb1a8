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

    /** The gains at the ends. Only the span between them counts: the dial always begins at 0 dB. */
    void setRange (float minimumDb, float maximumDb);
    float getRange() const                      { return rangeDb; }

    /** The angle between no reduction and the whole range, and the side on which it begins. */
    void setSweep (float degrees, bool fromRight);

    /** Room to leave around the dial, in pixels. */
    void setMargins (juce::BorderSize<int>);

    /** A square around the pivot, which lies just below the component. */
    juce::Rectangle<float> getDialArea() const;

protected:
    float getSweep() const                      { return sweepDegrees; }
    juce::Rectangle<int> getInnerArea() const   { return margins.subtractedFrom (getLocalBounds()); }
    float getAngleOf (float reductionDb) const;

private:
    float rangeDb = 6, sweepDegrees = 120;
    bool startsAtRight = true;
    juce::BorderSize<int> margins;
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

    juce::Colour scaleColour { 0xf3dd0000 };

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
/** A needle for each channel, and an arc that holds its peak. There are no ballistics: the engine smooths what it
    reports. */
class GRMeterVU : public DialView
{
public:
    static constexpr int maxChannels = 4;

    /** Called when the first channel's reduction leaves the range, and again on every 26th gain for as long as it stays
        outside. */
    std::function<void()> onRangeExceeded;

    /** Whether the needles come out of the dark further from their pivot. */
    bool longNeedleFade = false;

    juce::Colour meterColour { 0xe6ff2a2a };

    /** Only the first channel is visible from the beginning. */
    void setChannelVisible (int channel, bool);

    /** Negative for a reduction. */
    void setGainDb (float, int channel = 0);

    /** Advances the peak hold by one frame. */
    void updatePeaks();

    float getNeedleAngle (int channel = 0) const;
    float getPeakAngle (int channel = 0) const;

    void paint (juce::Graphics&) override;
    void resized() override;

private:
    static constexpr int overRangeRepeatFrames = 25;

    struct Channel
    {
        bool isVisible = false;
        float reductionDb = 0, peakDb = 0;
        int peakHoldCount = 0;
        juce::Path needle, highlight, peakArc;
    };

    juce::Rectangle<float> getNeedleArea() const        { return getDialArea().reduced (float (scaled (22))); }
    juce::Path makeNeedle (int channel, float baseHalfWidth, float shoulderHalfWidth) const;
    void updateGeometry (int index);

    std::array<Channel, maxChannels> channels { Channel { .isVisible = true } };
    int overRangeCount = overRangeRepeatFrames;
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
/** Lies on the meter and takes the mouse. The title switches the mode; a click beside it and the wheel ask for another
    range. */
class GRMeterBackground : public ScalableComp
{
public:
    enum class StepMode
    {
        none,           // only the menu opens
        wrapping,       // a click asks for the next range, and after the last for the first
        byHalves        // a click in the left half asks for the next range, one in the right half for the previous one
    };

    std::function<void()> onModeClick;
    std::function<void (int step)> onRangeStep;
    std::function<void (const juce::MouseEvent&)> onMenuClick;

    StepMode stepMode = StepMode::byHalves;

    /** Unless it is transparent, "-" or "+" stands at the left edge while the mouse is over the upper or lower half. */
    juce::Colour arrowColour;

    /** Which range is selected, and how many there are. Only wrapping and the two signs need it. */
    void setSelectedIndex (int index, int numItems);

    void mouseDown (const juce::MouseEvent&) override;
    void mouseWheelMove (const juce::MouseEvent&, const juce::MouseWheelDetails&) override;
    void mouseMove (const juce::MouseEvent&) override;
    void mouseExit (const juce::MouseEvent&) override           { setHint (0); }
    void paint (juce::Graphics&) override;

private:
    void step (int change);
    void setHint (int);

    int selectedIndex = 0, numItems = 0;
    int hint = 0;           // -1 for "-", 1 for "+"
};

} // namespace qelt::kelvor
