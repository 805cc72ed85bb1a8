#pragma once

#include "sorrelton/widgets/ParamWidgets.h"

namespace quoin
{

/** A number that is changed by dragging, on a pill. */
class BarSlider_Param : public sorrelton::ResettableSlider
{
public:
    /** Shows whole numbers. The parameter keeps what is behind the point until the user changes it. */
    explicit BarSlider_Param (juce::AudioParameterFloat&);

    void mouseUp (const juce::MouseEvent&) override;
    void paint (juce::Graphics&) override;

protected:
    void startedDragging() override     { param.beginChangeGesture(); }
    void stoppedDragging() override     { param.endChangeGesture(); }
    void valueChanged() override        { param = (float) getValue(); }

private:
    void showValue()                    { setValue (param, juce::dontSendNotification); }

    juce::AudioParameterFloat& param;
    sorrelton::ParameterPoll poll { param, [this] { showValue(); } };
};

/** A lamp for each choice. */
class RadioButton : public sorrelton::RadioButton
{
public:
    RadioButton (juce::AudioParameterChoice&, const juce::Image& onImage);

    /** Where each button begins. */
    juce::Array<int> buttonXPositions;

    void resized() override;
};

/** A marker that moves along the meter. */
class VuMeterIndicator : public juce::Component
{
public:
    explicit VuMeterIndicator (const juce::Image& marker)   : markerImage (marker) { setInterceptsMouseClicks (false, false); }

    /** No number leaves the marker where it is. */
    void setPosition (float);

    void paint (juce::Graphics&) override;

private:
    juce::Rectangle<int> getMarkerBounds() const;

    float position = 0.0f;
    juce::Image markerImage;
};

} // namespace quoin
