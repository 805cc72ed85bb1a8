#pragma once

#include "common/HostGesture.h"
#include "common/ValueBox.h"
#include "sorrelton/widgets/SliderSorrelton.h"

/** Widgets that show a parameter of the processor and change it. The processor outlives them. */
namespace sorrelton
{

/** Refreshes a widget from its parameter 60 times a second, on the message thread. It refreshes even if the parameter
    seems unchanged, because a host that plays automation takes back at once what the user has just set. */
class ParameterPoll : private juce::Timer
{
public:
    explicit ParameterPoll (std::function<void()> showValue)   : show (std::move (showValue)) { startTimerHz (60); }

private:
    void timerCallback() override    { show(); }

    std::function<void()> show;
};

/** Whether the user's choice is also written if the parameter has that value already. */
enum class SwitchWrites { onlyChanges, always };

/** Changes a parameter for the user. The host hears of each change within a gesture, since it may write automation only
    then. */
class ParameterHand
{
public:
    explicit ParameterHand (juce::RangedAudioParameter& p)   : param (p), gesture (p) {}

    /** Between these, as in a drag, all changes belong to one gesture. */
    void take()         { isHeld = true;    gesture.begin(); }
    void letGo()        { isHeld = false;   gesture.end(); }

    /** Sets a value in the parameter's own units. */
    void set (float value, SwitchWrites writes = SwitchWrites::onlyChanges)
    {
        const float normalised = param.convertTo0to1 (value);

        if (writes == SwitchWrites::onlyChanges && normalised == param.getValue())
            return;

        gesture.begin();
        param.setValueNotifyingHost (normalised);

        if (! isHeld)
            gesture.end();
    }

private:
    juce::RangedAudioParameter& param;
    common::HostGesture gesture;
    bool isHeld = false;
};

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

/** A button that toggles when it is clicked. */
class TextButton_Sorrelton : public juce::TextButton
{
public:
    explicit TextButton_Sorrelton (const juce::String& name);
};

/** Binds a button that toggles to a parameter with two values. */
template <typename ButtonType>
class SwitchParam : public ButtonType
{
public:
    SwitchParam (juce::RangedAudioParameter& p, SwitchWrites w = SwitchWrites::onlyChanges)
        : ButtonType (p.getName (256)), param (p), hand (p), writes (w)
    {
        showValue();
    }

protected:
    void clicked() override    { hand.set (this->getToggleState() ? 1.0f : 0.0f, writes); }

private:
    void showValue()    { this->setToggleState (param.getValue() >= 0.5f, juce::dontSendNotification); }

    juce::RangedAudioParameter& param;
    ParameterHand hand;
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
    /** The further arguments are those of the slider's own constructor. */
    template <typename... Arguments>
    explicit SliderParam (juce::RangedAudioParameter& p, Arguments&&... arguments)
        : SliderType (std::forward<Arguments> (arguments)...), param (p), hand (p)
    {
        const auto& range = param.getNormalisableRange();
        this->setName (param.getName (256));
        this->setNormalisableRange ({ range.start, range.end, range.interval, range.skew });
        this->defaultValue = param.convertFrom0to1 (param.getDefaultValue());
        showValue();
    }

    /** A text without a number stands for the parameter's present value. The slider then stays as it is, since it may
        show a rounded one. */
    double getValueFromText (const juce::String& text) override
    {
        const float typed = param.getValueForText (text);
        return typed == param.getValue() ? this->getValue() : param.convertFrom0to1 (typed);
    }

protected:
    void startedDragging() override    { hand.take(); }
    void stoppedDragging() override    { hand.letGo(); }
    void valueChanged() override       { hand.set ((float) this->getValue()); }

private:
    void showValue()
    {
        if (common::getOpenValueBox (*this) == nullptr)
            this->setValue (param.convertFrom0to1 (param.getValue()), juce::dontSendNotification);
    }

    juce::RangedAudioParameter& param;
    ParameterHand hand;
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

    juce::RangedAudioParameter& param;
    ParameterHand hand { param };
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
    ParameterHand hand { param };
    ParameterPoll poll { [this] { showValue(); } };
};

} // namespace sorrelton
