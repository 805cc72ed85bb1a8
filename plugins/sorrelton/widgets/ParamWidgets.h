#pragma once

#include "sorrelton/widgets/ResettableSlider.h"

#include <juce_audio_processors/juce_audio_processors.h>

/** Widgets that show a parameter of the processor and change it. The processor outlives them. */
namespace sorrelton
{

/** Refreshes a widget from its parameter ten times a second, on the message thread. It refreshes even if the parameter
    seems unchanged, because a host that plays automation takes back at once what the user has just set. */
class ParameterPoll : private juce::Timer
{
public:
    explicit ParameterPoll (std::function<void()> showValue)   : show (std::move (showValue)) { startTimer (100); }

private:
    void timerCallback() override    { show(); }

    std::function<void()> show;
};

/** A parameter's default value in its own units. */
inline double getDefault (const juce::RangedAudioParameter& p)    { return p.convertFrom0to1 (p.getDefaultValue()); }

//==============================================================================
/** A centred text that can be edited. */
class Label_Sorrelton : public juce::Label
{
public:
    explicit Label_Sorrelton (const juce::String& text = {}, const juce::String& name = {});

protected:
    void editorShown (juce::TextEditor*) override;
};

/** A switch with a picture for each of its states. */
class ImageButton_Sorrelton : public juce::ImageButton
{
public:
    explicit ImageButton_Sorrelton (const juce::String& name = {});

    /** The images fill the button. For a null image nothing is drawn. */
    void setButtonImages (const juce::Image& offImage, const juce::Image& onImage);

    /** The colour that is painted over a disabled switch. */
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
    ParameterPoll poll { [this] { showValue(); } };
};

using ImageButton_Param = SwitchParam<ImageButton_Sorrelton>;

//==============================================================================
/** Binds a slider to a parameter, whose range it takes. A drag is one gesture for the host. */
template <typename SliderType>
class SliderParam : public SliderType
{
public:
    explicit SliderParam (juce::RangedAudioParameter& p)   : SliderParam (p, p.getNormalisableRange().interval) {}

    /** Gives the slider coarser steps than the parameter has. The parameter keeps its finer value until the user
        changes it. */
    SliderParam (juce::RangedAudioParameter& p, float interval)   : param (p)
    {
        const auto& range = param.getNormalisableRange();
        this->setName (param.getName (256));
        this->setNormalisableRange ({ range.start, range.end, interval, range.skew });
        showValue();
    }

    /** Ends the gesture, since a window can be closed in the middle of a drag. */
    ~SliderParam() override    { stoppedDragging(); }

protected:
    void startedDragging() override
    {
        if (! std::exchange (isInGesture, true))
            param.beginChangeGesture();
    }

    void stoppedDragging() override
    {
        if (std::exchange (isInGesture, false))
            param.endChangeGesture();
    }

    void valueChanged() override
    {
        if (const float value = param.convertTo0to1 ((float) this->getValue()); value != param.getValue())
            param.setValueNotifyingHost (value);
    }

private:
    void showValue()    { this->setValue (param.convertFrom0to1 (param.getValue()), juce::dontSendNotification); }

    juce::RangedAudioParameter& param;
    bool isInGesture = false;
    ParameterPoll poll { [this] { showValue(); } };
};

using FilmstripSlider_Param = SliderParam<FilmstripSlider>;

/** A knob with its value under it, which can be typed too. */
class FilmstripSlider_Param_Label : public juce::Component
{
public:
    explicit FilmstripSlider_Param_Label (juce::AudioParameterFloat&);

    FilmstripSlider_Param slider;
    Label_Sorrelton valueLabel;

    /** The label's height, a third of its width, and its distance to the lower edge and into the knob's area. */
    int labelHeight = 22, labelGap = 0;

    /** If true, the knob fills the width and is cut off below. If false, it fills the area above the label. */
    bool keepsProportions = true;

    void resized() override;

private:
    void showValue();
    void takeText();

    juce::AudioParameterFloat& param;
    ParameterPoll poll { [this] { showValue(); } };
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
    ParameterPoll poll { [this] { showValue(); } };
};

} // namespace sorrelton
