#pragma once

#include "sorrelton/widgets/ParamWidgets.h"

namespace quoin
{

/** A number that is changed by dragging, on a pill. */
class BarSlider_Sorrelton : public sorrelton::SliderSorrelton
{
public:
    BarSlider_Sorrelton();

    void mouseUp (const juce::MouseEvent&) override;
    void paint (juce::Graphics&) override;
};

/** Shows whole numbers. The parameter keeps its finer value until the user changes it. An alt-click sets 0. */
struct BarSlider_Param : sorrelton::SliderParam<BarSlider_Sorrelton>
{
    explicit BarSlider_Param (juce::AudioParameterFloat& p)   : SliderParam (p)
    {
        setRange (p.range.start, p.range.end, 1.0);
        defaultValue = 0.0;
    }
};

/** A row of lit keys, one for each choice of a parameter. */
class RadioButton : public sorrelton::RadioButton
{
public:
    RadioButton (juce::AudioParameterChoice&, const juce::Image& onImage);

    /** The left edge of each button. */
    juce::Array<int> buttonXPositions;

    void resized() override;
};

/** A marker that moves along the meter. */
class VuMeterIndicator : public juce::Component
{
public:
    explicit VuMeterIndicator (const juce::Image& marker)   : markerImage (marker) {}

    /** Moves the marker. A NaN leaves it where it is. */
    void setPosition (float);
    juce::Rectangle<int> getMarkerBounds() const;

    void paint (juce::Graphics&) override;

private:
    float position = 0.0f;
    juce::Image markerImage;
};

} // namespace quoin
