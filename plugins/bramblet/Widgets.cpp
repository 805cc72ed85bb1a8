/*
 * Paints and lays out connected radio buttons, and links combo boxes to a choice parameter. In
 * ComboBox_Param a click or a wheel notch changes the selection, takeChoice() hands it to the
 * parameter, and the poll calls showValue() to bring the parameter's value back to the box. Both
 * compare the selection with knownIndex, which keeps the two directions from undoing each other.
 */
#include "bramblet/Widgets.h"

namespace bramblet
{

void TextButton_Radio::paintButton (juce::Graphics& g, bool, bool)
{
    if (getButtonText().isEmpty())
        return;

    const float width = (float) getWidth() - 1.0f, height = (float) getHeight() - 1.0f,
                corner = 0.18f * (float) getHeight();
    const bool left = isConnectedOnLeft(), right = isConnectedOnRight(), top = isConnectedOnTop(),
               bottom = isConnectedOnBottom();
    const auto colour = findColour (textColourOnId);

    juce::Path outline;
    // A corner is round only if no neighbour touches either of its sides, so that a row of buttons
    // looks like one shape.
    outline.addRoundedRectangle (0.5f, 0.5f, width, height, corner, corner,
                                 ! (left || top), ! (right || top), ! (left || bottom), ! (right || bottom));
    g.setColour (colour);
    g.strokePath (outline, juce::PathStrokeType (0.07f * (float) getHeight()));

    if (getToggleState())
    {
        g.fillPath (outline);
        g.setColour (colour.contrasting (1.0f));
    }

    g.setFont (0.6f * height);
    g.drawFittedText (getButtonText(), 1, 1, getWidth() - 1, getHeight() - 1, juce::Justification::centred, 1);
}

//==============================================================================
RadioButton::RadioButton (juce::AudioParameterChoice& p, int count, const juce::StringArray& labels)
    : sorrelton::RadioButton (p)
{
    for (int i = 0; i < count; ++i)
    {
        auto* button = new TextButton_Radio (labels[i]);
        // Of three buttons the first is connected on the right, the middle one on both sides and
        // the last on the left. A lone button counts as connected on the right.
        button->setConnectedEdges ((i > 0 ? juce::Button::ConnectedOnLeft : 0)
                                   | (i < count - 1 || count == 1 ? juce::Button::ConnectedOnRight : 0));
        addButton (button);
    }

    showValue();
    // This comes after the buttons are added, because it triggers resized(), which divides by
    // their number.
    setSize (95, 100);
}

void RadioButton::resized()
{
    // Whole pixels: three buttons in a width of 95 get 31 each, and 2 pixels stay free at the
    // right.
    const int width = getWidth() / buttons.size();

    for (int i = 0; i < buttons.size(); ++i)
        buttons[i]->setBounds (i * width, 0, width, getHeight());
}

//==============================================================================
void ComboBox_Sorrelton::mouseDown (const juce::MouseEvent& e)
{
    // The index is -1 while nothing is selected; then the step forward goes to item 0 and the step
    // back to the last item. Both steps wrap around at the ends.
    const int count = getNumItems(), index = getSelectedItemIndex();

    if (e.mods.isLeftButtonDown() && count != 2)
        showPopup();
    else if (e.mods.isRightButtonDown() && e.mods.isAltDown())
        setSelectedItemIndex (index > 0 ? index - 1 : count - 1);
    else if (e.mods.isLeftButtonDown() || e.mods.isRightButtonDown())
        setSelectedItemIndex (index + 1 < count ? index + 1 : 0);
}

ComboBox_Param::ComboBox_Param (juce::AudioParameterChoice& p, const juce::StringArray& items)
    : ComboBox_Sorrelton (p.getName (256)), param (p)
{
    setEditableText (false);
    setWantsKeyboardFocus (false);
    setJustificationType (juce::Justification::centred);
    // Item IDs start at 1, since JUCE reserves 0 for "nothing selected".
    addItemList (items, 1);
    // Nothing is selected yet, which matches the initial knownIndex of -1, so this first call gets
    // past the check in showValue().
    showValue();
    onChange = [this] { takeChoice(); };
}

void ComboBox_Param::takeChoice()
{
    // The exchange stores the new index and yields the old one. A wheel notch arrives here twice,
    // directly and later through onChange, and the second call finds nothing new to set.
    if (const int index = getSelectedItemIndex(); std::exchange (knownIndex, index) != index)
        hand.set ((float) index);
}

void ComboBox_Param::mouseWheelMove (const juce::MouseEvent& e, const juce::MouseWheelDetails& wheel)
{
    const common::HostGesture::WheelNotch notch;

    // JUCE would sum up the notches, of which each is a little less than one item.
    if (e.eventComponent == this)
        setSelectedItemIndex (juce::jlimit (0, getNumItems() - 1,
                                            getSelectedItemIndex() + (wheel.deltaY < 0.0f ? 1 : -1)));

    takeChoice();       // now, since JUCE reports it when the notch is over
}

void ComboBox_Param::showValue()
{
    // A different index is a choice that takeChoice() has not passed on yet. Showing the parameter
    // now would overwrite it.
    if (getSelectedItemIndex() != knownIndex)
        return;

    setSelectedItemIndex (param.getIndex(), juce::dontSendNotification);
    // Read back from the box instead of taken from the parameter, so that the two still agree at
    // the next poll if the parameter's index has no item.
    knownIndex = getSelectedItemIndex();
}

} // namespace bramblet
