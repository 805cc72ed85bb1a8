#include "sorrelton/widgets/ParamWidgets.h"

namespace sorrelton
{

void ParameterPoll::timerCallback()
{
    if (const float value = parameter.getValue(); value != lastValue)
    {
        lastValue = value;
        show();
    }
}

//==============================================================================
Label_Sorrelton::Label_Sorrelton (const juce::String& text, const juce::String& name)   : Label (name, text)
{
    setJustificationType (juce::Justification::centred);
    setEditable (true, true, false);
    setKeyboardType (juce::TextInputTarget::decimalKeyboard);
}

ImageButton_Sorrelton::ImageButton_Sorrelton (const juce::String& name)   : ImageButton (name)
{
    setWantsKeyboardFocus (false);
    setClickingTogglesState (true);
}

void ImageButton_Sorrelton::setButtonImages (const juce::Image& offImage, const juce::Image& onImage)
{
    const juce::Colour noOverlay (0x00000000);
    setImages (false, true, false, offImage, 1.0f, noOverlay, {}, 1.0f, noOverlay, onImage, 1.0f, noOverlay);
}

void ImageButton_Sorrelton::paint (juce::Graphics& g)
{
    ImageButton::paint (g);

    if (! isEnabled())
        g.fillAll (disabledVeil);
}

//==============================================================================
FilmstripSlider_Param::FilmstripSlider_Param (juce::AudioParameterFloat& p)   : param (p)
{
    setName (param.getName (256));
    setNormalisableRange ({ param.range.start, param.range.end, param.range.interval, param.range.skew });
    defaultValue = getDefault (param);
    showValue();
}

FilmstripSlider_Param_Label::FilmstripSlider_Param_Label (juce::AudioParameterFloat& p)   : slider (p), param (p)
{
    addAndMakeVisible (slider);
    addAndMakeVisible (valueLabel);
    valueLabel.onTextChange = [this] { takeText(); };
    showValue();
}

void FilmstripSlider_Param_Label::showValue()
{
    auto text = param.getCurrentValueAsText();

    // The unit stands on the panel.
    for (const char* unit : { " dB", " Hz", " ms", " %" })
        if (text.endsWith (unit))
            text = text.dropLastCharacters ((int) strlen (unit));

    valueLabel.setText (text, juce::dontSendNotification);
}

void FilmstripSlider_Param_Label::takeText()
{
    const auto value = (float) valueLabel.getText().replaceCharacter (',', '.').getDoubleValue();
    param = juce::jlimit (param.range.start, param.range.end, value);
    showValue();
}

void FilmstripSlider_Param_Label::resized()
{
    const auto frame = slider.getFrameSize();
    const int knobHeight = keepsProportions && ! frame.isEmpty() ? frame.getHeight() * getWidth() / frame.getWidth()
                                                                 : getHeight() - labelHeight + labelGap;
    slider.setBounds (0, 0, getWidth(), knobHeight);
    valueLabel.setBounds ((getWidth() - 3 * labelHeight) / 2, getHeight() - labelHeight - labelGap, 3 * labelHeight, labelHeight);
}

//==============================================================================
void RadioButton::addButton (juce::Button* button)
{
    const int index = buttons.size();
    buttons.add (button);
    button->setRadioGroupId (4444);
    button->setWantsKeyboardFocus (false);
    button->onClick = [this, index] { param = index; };
    addAndMakeVisible (button);
}

void RadioButton::showValue()
{
    if (auto* button = buttons[param.getIndex()])
        button->setToggleState (true, juce::dontSendNotification);
}

} // namespace sorrelton
