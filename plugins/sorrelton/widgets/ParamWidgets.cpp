/*
 * Ties controls to parameters in both directions. A poll calls showValue, which brings the
 * parameter's value to the control without a notification. What the user types or clicks goes
 * through a ParameterHand, which writes it within a gesture. Since showing never notifies, a
 * refresh can't come back as a change by the user.
 */
#include "sorrelton/widgets/ParamWidgets.h"

namespace sorrelton
{

Label_Sorrelton::Label_Sorrelton (const juce::String& text, const juce::String& name)   : Label (name, text)
{
    setJustificationType (juce::Justification::centred);
    // One click opens the editor. The last argument keeps the typed text when the focus is lost,
    // so a click elsewhere enters it.
    setEditable (true, true, false);
    setKeyboardType (juce::TextInputTarget::decimalKeyboard);
}

void Label_Sorrelton::editorShown (juce::TextEditor* textEditor)
{
    // The text stays where it was.
    textEditor->setJustification (getJustificationType());
    textEditor->setIndents (0, 0);
    Label::editorShown (textEditor);
}

ImageButton_Sorrelton::ImageButton_Sorrelton (const juce::String& name)   : ImageButton (name)
{
    setWantsKeyboardFocus (false);
    setClickingTogglesState (true);
}

void ImageButton_Sorrelton::setButtonImages (const juce::Image& offImage, const juce::Image& onImage)
{
    const juce::Colour noOverlay (0x00000000);
    // ImageButton draws its "down" image while it is toggled on, so the picture for on goes there.
    // The empty "over" image makes it fall back to the normal one.
    setImages (false, true, false, offImage, 1.0f, noOverlay, {}, 1.0f, noOverlay, onImage, 1.0f, noOverlay);
}

void ImageButton_Sorrelton::paint (juce::Graphics& g)
{
    ImageButton::paint (g);

    if (! isEnabled())
        g.fillAll (disabledVeil);
}

TextButton_Sorrelton::TextButton_Sorrelton (const juce::String& name)   : TextButton (name)
{
    setWantsKeyboardFocus (false);
    setClickingTogglesState (true);
}

//==============================================================================
FilmstripSlider_Param_Label::FilmstripSlider_Param_Label (juce::AudioParameterFloat& p)   : slider (p), param (p)
{
    addAndMakeVisible (slider);
    addAndMakeVisible (valueLabel);
    valueLabel.onTextChange = [this] { takeText(); };
    showValue();
}

void FilmstripSlider_Param_Label::showValue()
{
    // A new text would take away what the user is typing.
    if (valueLabel.isBeingEdited())
        return;

    auto text = param.getCurrentValueAsText();

    // The unit stands on the panel.
    for (const char* unit : { " dB", " Hz", " ms", " %" })
        if (text.endsWith (unit))
            text = text.dropLastCharacters ((int) strlen (unit));

    // With a notification this would run takeText and write the rounded text back: 3.54, shown as
    // 3.5, would become 3.5.
    valueLabel.setText (text, juce::dontSendNotification);
}

void FilmstripSlider_Param_Label::takeText()
{
    // The parameter reads text as a value from 0 to 1, but the hand expects the parameter's own
    // units.
    hand.set (param.convertFrom0to1 (param.getValueForText (valueLabel.getText())));
    // Replaces at once what was typed by what the parameter made of it, even if nothing was
    // written.
    showValue();
}

void FilmstripSlider_Param_Label::resized()
{
    const auto frame = slider.getFrameSize();
    // A frame of 50 by 60 in a width of 100 gives a height of 120. Otherwise knob and label
    // overlap by twice the gap: with a height of 150, a label of 22 and a gap of 4, the knob ends
    // at 132 and the label starts at 124.
    const int knobHeight = keepsProportions && ! frame.isEmpty() ? frame.getHeight() * getWidth() / frame.getWidth()
                                                                 : getHeight() - labelHeight + labelGap;
    const int labelWidth = 3 * labelHeight;
    slider.setBounds (0, 0, getWidth(), knobHeight);
    valueLabel.setBounds ((getWidth() - labelWidth) / 2, getHeight() - labelHeight - labelGap, labelWidth, labelHeight);
}

//==============================================================================
void RadioButton::addButton (juce::Button* button)
{
    // Taken before the button is added, so that the first one gets choice 0.
    const int index = buttons.size();
    buttons.add (button);
    // JUCE applies a group among the children of one parent, so several RadioButtons can share
    // this number.
    button->setRadioGroupId (4444);
    button->setWantsKeyboardFocus (false);
    addAndMakeVisible (button);

    // The button that goes off reports a click, too.
    button->onClick = [this, button, index]
    {
        if (button->getToggleState())
            hand.set ((float) index);
    };
}

void RadioButton::showValue()
{
    // An index without a button gives null and changes nothing. Turning one on turns the rest of
    // the group off, also without a click.
    if (auto* button = buttons[param.getIndex()])
        button->setToggleState (true, juce::dontSendNotification);
}

} // namespace sorrelton
