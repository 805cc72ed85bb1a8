#pragma once

#include "sorrelton/widgets/ResettableSlider.h"

#include <juce_audio_processors/juce_audio_processors.h>

/** Widgets that show a parameter of the processor and change it. The processor outlives them. */
namespace sorrelton
{

/** Calls a function on the message thread when a parameter has another value than at the last look, ten times a second.
    The first look always calls it. A value that the user has just set and that isn't written yet stays untouched. */
class ParameterPoll : private juce::Timer
{
public:
    ParameterPoll (const juce::AudioProcessorParameter& p, std::function<void()> f)   : parameter (p), show (std::move (f)) { startTimer (100); }

private:
    void timerCallback() override;

    const juce::AudioProcessorParameter& parameter;
    std::function<void()> show;
    float lastValue = std::numeric_limits<float>::quiet_NaN();
};

/** In the parameter's own units. */
inline double getDefault (const juce::RangedAudioParameter& p)    { return p.convertFrom0to1 (p.getDefaultValue()); }

//==============================================================================
/** A centred text that can be edited. */
class Label_Sorrelton : public juce::Label
{
public:
    explicit Label_Sorrelton (const juce::String& text = {}, const juce::String& name = {});
};

/** A switch with a picture for each of its states. */
class ImageButton_Sorrelton : public juce::ImageButton
{
public:
    explicit ImageButton_Sorrelton (const juce::String& name = {});

    /** Either may be null: nothing is drawn then. They fill the button. */
    void setButtonImages (const juce::Image& offImage, const juce::Image& onImage);

    /** Lies over a switch that can't be used. */
    juce::Colour disabledVeil { 0x00000000 };

    void paint (juce::Graphics&) override;
};

/** Whether a click also writes a value that the parameter has already. */
enum class SwitchWrites { onlyChanges, always };

/** Binds a button that toggles to a parameter. */
template <typename ButtonType>
class SwitchParam : public ButtonType
{
public:
    SwitchParam (juce::AudioParameterBool& p, SwitchWrites w)   : ButtonType (p.getName (256)), param (p), writes (w)
    {
        showValue();
    }

protected:
    void clicked() override
    {
        if (writes == SwitchWrites::always || this->getToggleState() != param.get())
            param.setValueNotifyingHost (this->getToggleState() ? 1.0f : 0.0f);
    }

private:
    void showValue()    { this->setToggleState (param, juce::dontSendNotification); }

    juce::AudioParameterBool& param;
    SwitchWrites writes;
    ParameterPoll poll { param, [this] { showValue(); } };
};

using ImageButton_Param = SwitchParam<ImageButton_Sorrelton>;

//==============================================================================
class FilmstripSlider_Param : public FilmstripSlider
{
public:
    explicit FilmstripSlider_Param (juce::AudioParameterFloat&);

protected:
    void startedDragging() override     { param.beginChangeGesture(); }
    void stoppedDragging() override     { param.endChangeGesture(); }
    void valueChanged() override        { param = (float) getValue(); }

private:
    void showValue()                    { setValue (param, juce::dontSendNotification); }

    juce::AudioParameterFloat& param;
    ParameterPoll poll { param, [this] { showValue(); } };
};

/** A knob with its value under it, which can be typed too. */
class FilmstripSlider_Param_Label : public juce::Component
{
public:
    explicit FilmstripSlider_Param_Label (juce::AudioParameterFloat&);

    FilmstripSlider_Param slider;
    Label_Sorrelton valueLabel;

    /** The label's height, a third of its width, and its distance to the lower edge and into the knob's area. */
    int labelHeight = 22, labelGap = 0;

    /** The knob fills the width, and what is too high of it is cut off. Otherwise it fills the area above the label. */
    bool keepsProportions = true;

    void resized() override;

private:
    void showValue();
    void takeText();

    juce::AudioParameterFloat& param;
    ParameterPoll poll { param, [this] { showValue(); } };
};

//==============================================================================
/** A button for each choice of a parameter, of which one is on. */
class RadioButton : public juce::Component
{
public:
    explicit RadioButton (juce::AudioParameterChoice& p)   : param (p) {}

protected:
    /** The buttons belong to the choices in the order in which they are added. */
    void addButton (juce::Button*);
    void showValue();

    juce::OwnedArray<juce::Button> buttons;

private:
    juce::AudioParameterChoice& param;
    ParameterPoll poll { param, [this] { showValue(); } };
};

} // namespace sorrelton
