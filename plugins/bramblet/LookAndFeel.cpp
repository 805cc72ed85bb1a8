/*
 * Styles JUCE's controls in two variants, one for the panel and one for the settings page, from
 * four shared colours. Each constructor fills the colour table, and JUCE then calls the overridden
 * methods whenever it needs a font, a label drawn or a text box made. Parts that should not be
 * seen get a fully transparent colour instead of a drawing method that skips them.
 */
#include "bramblet/LookAndFeel.h"

namespace bramblet
{

// The first two hex digits are the alpha, so dark is slightly see-through (0xf1 of 0xff) and
// nothing is invisible.
static const juce::Colour dark (0xf1181818), light (0xffc7c9c9), brown (0xff4b4239), nothing (0x00000000);

LookAndFeelSorrelton::LookAndFeelSorrelton()
{
    using namespace juce;
    setColours (nothing, { ComboBox::backgroundColourId, ComboBox::outlineColourId, ComboBox::buttonColourId,
                           ComboBox::arrowColourId, TextEditor::backgroundColourId, TextEditor::focusedOutlineColourId,
                           Label::backgroundColourId, Slider::thumbColourId });
    setColours (dark, { ComboBox::textColourId, PopupMenu::backgroundColourId, PopupMenu::highlightedTextColourId,
                        TextEditor::highlightColourId, TextEditor::textColourId, Slider::trackColourId,
                        TooltipWindow::textColourId });
    setColours (light, { PopupMenu::textColourId, PopupMenu::highlightedBackgroundColourId,
                         PopupMenu::headerTextColourId, TextEditor::highlightedTextColourId, Label::textColourId,
                         Label::backgroundWhenEditingColourId, Label::outlineWhenEditingColourId,
                         TextButton::buttonColourId, TextButton::textColourOffId, TextButton::buttonOnColourId,
                         TextButton::textColourOnId, TooltipWindow::backgroundColourId });
    setColour (Slider::rotarySliderFillColourId, brown);
}

juce::Font LookAndFeelSorrelton::getTextButtonFont (juce::TextButton&, int buttonHeight)
{
    // The text grows with the button up to 14: a height of 20 gives 12, and one of 24 would give
    // 14.4 but is held at 14.
    return getFont (juce::jmin ((float) buttonHeight * 0.6f, fontHeight + 2.0f));
}

void LookAndFeelSorrelton::drawLabel (juce::Graphics& g, juce::Label& label)
{
    g.setColour (label.findColour (juce::Label::backgroundColourId));
    g.fillRoundedRectangle (label.getLocalBounds().toFloat(), (float) label.getHeight() / 3.0f);

    const auto outline = label.findColour (juce::Label::outlineColourId);

    // During editing the label's text editor shows the text, so drawing it here too would put it
    // on the screen twice.
    if (! label.isBeingEdited())
    {
        const float alpha = label.isEnabled() ? 1.0f : 0.5f;
        const auto font = getLabelFont (label);
        const auto area = getLabelBorderSize (label).subtractedFrom (label.getLocalBounds());

        g.setColour (label.findColour (juce::Label::textColourId).withMultipliedAlpha (alpha));
        g.setFont (font);
        // As many lines as fit whole, but at least one: an area 30 high with a 12 high font gives
        // two, and one 10 high still gives one.
        g.drawFittedText (label.getText(), area, label.getJustificationType(),
                          juce::jmax (1, (int) ((float) area.getHeight() / font.getHeight())),
                          label.getMinimumHorizontalScale());
        g.setColour (outline.withMultipliedAlpha (alpha));
    }
    else if (label.isEnabled())
    {
        g.setColour (outline);
    }

    // Uses the colour set last, which the branches above have made the outline's, dimmed along
    // with the text if the label is disabled.
    g.drawRect (label.getLocalBounds());
}

juce::Label* LookAndFeelSorrelton::createSliderTextBox (juce::Slider& slider)
{
    // The base class gives the label colours of its own, which win over those of the look and
    // feel, so they have to be replaced after this call. The slider takes ownership of the label.
    auto* label = LookAndFeel_V3::createSliderTextBox (slider);
    label->setColour (juce::Label::textColourId, light);
    label->setColour (juce::Label::outlineColourId, nothing);
    label->setColour (juce::TextEditor::textColourId, dark);
    label->setColour (juce::TextEditor::highlightColourId, dark);
    return label;
}

//==============================================================================
LookAndFeelSettings::LookAndFeelSettings()
{
    using namespace juce;
    // On and off are mirror images: a button that is off has light text on dark, and one that is
    // on has dark text on light.
    setColours (dark, { TextButton::buttonColourId, TextButton::textColourOnId, ComboBox::textColourId,
                        PopupMenu::backgroundColourId, PopupMenu::highlightedTextColourId, Slider::thumbColourId });
    setColours (light, { TextButton::buttonOnColourId, TextButton::textColourOffId, PopupMenu::textColourId,
                         PopupMenu::highlightedBackgroundColourId, Slider::trackColourId });
    setColours (nothing, { ComboBox::backgroundColourId, ComboBox::outlineColourId, ComboBox::buttonColourId,
                           ComboBox::arrowColourId });
}

void LookAndFeelSettings::positionComboBoxText (juce::ComboBox& box, juce::Label& label)
{
    // The label takes the whole box, with no room kept for the arrow, which is transparent here.
    // Centred text thus stands in the true middle.
    label.setBounds (box.getLocalBounds());
    label.setFont (getComboBoxFont (box));
}

} // namespace bramblet
