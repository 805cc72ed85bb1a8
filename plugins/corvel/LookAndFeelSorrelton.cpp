#include "corvel/LookAndFeelSorrelton.h"
#include "corvel/Widgets.h"
#include "sorrelton/common/ScaledPicture.h"

namespace corvel
{

LookAndFeelSorrelton::LookAndFeelSorrelton()
{
    setColours (0xffe1dcce, 0xffffffff, 0xffffffff);
}

void LookAndFeelSorrelton::setColours (juce::uint32 text, juce::uint32 valueText, juce::uint32 secondaryValueText)
{
    const juce::Colour letters (text), black (0xff000000), nothing (0x00000000);

    setColour (juce::TextButton::buttonColourId, nothing);
    setColour (juce::Label::textColourId, letters);
    setColour (juce::TextButton::textColourOnId, letters);
    setColour (juce::TextButton::textColourOffId, letters);
    setColour (juce::ComboBox::textColourId, letters);
    setColour (juce::ComboBox::backgroundColourId, nothing);
    setColour (juce::PopupMenu::headerTextColourId, black);
    setColour (juce::PopupMenu::textColourId, black);
    setColour (juce::PopupMenu::backgroundColourId, letters);
    setColour (juce::PopupMenu::highlightedBackgroundColourId, black);
    setColour (juce::PopupMenu::highlightedTextColourId, letters);
    setColour (juce::Slider::textBoxTextColourId, letters);
    setColour (juce::Slider::textBoxBackgroundColourId, juce::Colour (0x1a000000));
    setColour (juce::TextEditor::textColourId, black);

    valueTextColour = juce::Colour (valueText);
    secondaryValueTextColour = juce::Colour (secondaryValueText);
}

juce::Font LookAndFeelSorrelton::getFont (float height, bool bold) const
{
    return juce::Font (art->getTypeface (bold ? "InterSemiBold_otf" : "InterMedium_otf")).withHeight (height);
}

//==============================================================================
static juce::Colour withState (juce::Colour colour, const juce::Component& component)
{
    return colour.withMultipliedSaturation (component.hasKeyboardFocus (true) ? 1.3f : 0.9f)
                 .withMultipliedAlpha (component.isEnabled() ? 1.0f : 0.5f);
}

void LookAndFeelSorrelton::drawButtonBackground (juce::Graphics& g, juce::Button& button,
                                                 const juce::Colour& background, bool highlighted, bool down)
{
    const auto area = button.getLocalBounds().reduced (button.getToggleState() ? 3 : 2).toFloat();
    auto colour = withState (background, button);

    if (down || highlighted)
        colour = colour.contrasting (down ? 0.2f : 0.05f);

    g.setColour (colour);
    g.fillRoundedRectangle (area, area.getHeight() * 0.5f);
}

void LookAndFeelSorrelton::drawImageButton (juce::Graphics& g, juce::Image* image, int x, int y, int w, int h,
                                            const juce::Colour&, float opacity, juce::ImageButton& button)
{
    g.setOpacity (button.isEnabled() ? opacity : opacity * 0.333f);
    sorrelton::drawScaled (g, button, *image, juce::Rectangle<int> (x, y, w, h).toFloat());
}

void LookAndFeelSorrelton::drawToggleButton (juce::Graphics& g, juce::ToggleButton& button, bool highlighted, bool down)
{
    const float tickSize = fontHeight * 1.1f;
    drawTickBox (g, button, 4.0f, ((float) button.getHeight() - tickSize) * 0.5f, tickSize, tickSize,
                 button.getToggleState(), button.isEnabled(), highlighted, down);

    g.setColour (button.findColour (juce::ToggleButton::textColourId));
    g.setFont (getFont (juce::jmin ((float) button.getHeight() * 0.75f, fontHeight)));

    if (! button.isEnabled())
        g.setOpacity (0.5f);

    g.drawFittedText (button.getButtonText(),
                      button.getLocalBounds().withTrimmedLeft (juce::roundToInt (tickSize) + 10).withTrimmedRight (2),
                      juce::Justification::centredLeft, 10);
}

void LookAndFeelSorrelton::drawTickBox (juce::Graphics& g, juce::Component& component,
                                        float x, float y, float w, float h, bool ticked, bool, bool, bool)
{
    const juce::Rectangle<float> box (x, y, w, h);
    g.setColour (component.findColour (juce::ToggleButton::textColourId));
    g.drawRect (box.reduced (4.0f), 2.0f);

    if (ticked)
        g.fillRect (box.reduced (8.0f));
}

//==============================================================================
void LookAndFeelSorrelton::drawComboBox (juce::Graphics& g, int, int, bool, int, int, int, int, juce::ComboBox& box)
{
    const auto area = box.getLocalBounds().toFloat().reduced (2.0f);
    g.setColour (withState (findColour (juce::ComboBox::backgroundColourId), box));
    g.fillRoundedRectangle (area, area.getHeight() * 0.5f);
}

void LookAndFeelSorrelton::positionComboBoxText (juce::ComboBox& box, juce::Label& label)
{
    label.setBounds (box.getLocalBounds());
}

void LookAndFeelSorrelton::drawLabel (juce::Graphics& g, juce::Label& label)
{
    if (label.isEditable())
    {
        g.setColour (label.findColour (juce::Label::backgroundColourId));
        g.fillRoundedRectangle (label.getLocalBounds().toFloat(), (float) label.getHeight() * 0.5f);
    }

    if (label.isBeingEdited())
        return;

    const auto font = getLabelFont (label);
    const auto area = getLabelBorderSize (label).subtractedFrom (label.getLocalBounds());
    g.setColour (label.findColour (juce::Label::textColourId).withMultipliedAlpha (label.isEnabled() ? 1.0f : 0.5f));
    g.setFont (font);
    g.drawFittedText (label.getText(), area, label.getJustificationType(),
                      juce::jmax (1, (int) ((float) area.getHeight() / font.getHeight())),
                      label.getMinimumHorizontalScale());
}

//==============================================================================
juce::Label* LookAndFeelSorrelton::createSliderTextBox (juce::Slider& slider)
{
    auto* box = LookAndFeel_V2::createSliderTextBox (slider);
    const bool isBar = slider.getSliderStyle() == juce::Slider::LinearBarVertical;
    const auto valueColour = slider.getProperties()["isSecondary"] ? secondaryValueTextColour : valueTextColour;

    box->setColour (juce::Label::textColourId, isBar ? findColour (juce::Label::textColourId) : valueColour);
    box->setColour (juce::Label::backgroundColourId, juce::Colour (isBar ? 0x00000000 : 0x40000000));

    // Typing happens in the box as it is.
    box->setColour (juce::Label::backgroundWhenEditingColourId, juce::Colours::transparentBlack);
    box->setColour (juce::Label::outlineWhenEditingColourId, juce::Colours::transparentBlack);
    box->setColour (juce::TextEditor::focusedOutlineColourId, juce::Colours::transparentBlack);
    box->setColour (juce::Label::textWhenEditingColourId, findColour (juce::Label::textColourId));
    box->setColour (juce::TextEditor::highlightColourId, findColour (juce::Label::textColourId).withAlpha (0.25f));
    box->setColour (juce::TextEditor::highlightedTextColourId, findColour (juce::Label::textColourId));
    box->setColour (juce::CaretComponent::caretColourId, findColour (juce::Label::textColourId));
    box->onEditorShow = [box] { box->getCurrentTextEditor()->setJustification (juce::Justification::centred); };
    return box;
}

juce::Slider::SliderLayout LookAndFeelSorrelton::getSliderLayout (juce::Slider& slider)
{
    auto layout = LookAndFeel_V4::getSliderLayout (slider);

    // A handle that jumps to the mouse must arrive under it.
    if (const auto* fader = dynamic_cast<ImageFader*> (&slider))
        layout.sliderBounds = fader->getHandleWay();

    return layout;
}

//==============================================================================
juce::TextLayout LookAndFeelSorrelton::layoutTooltip (const juce::String& text) const
{
    juce::AttributedString string;
    string.setJustification (juce::Justification::centredLeft);
    string.append (text, getFont (15.0f), findColour (juce::PopupMenu::textColourId));
    juce::TextLayout layout;
    layout.createLayoutWithBalancedLineLengths (string, 250.0f);
    return layout;
}

juce::Rectangle<int> LookAndFeelSorrelton::getTooltipBounds (const juce::String& text, juce::Point<int> mouse,
                                                             juce::Rectangle<int> parentArea)
{
    const auto layout = layoutTooltip (text);
    const int width = (int) std::ceil (layout.getWidth()) + 20, height = (int) std::ceil (layout.getHeight()) + 12;
    const int y = mouse.y < parentArea.getCentreY() ? mouse.y + 22 : mouse.y - height - 10;
    return juce::Rectangle<int> (mouse.x - width / 2, y, width, height).constrainedWithin (parentArea.reduced (4));
}

void LookAndFeelSorrelton::drawTooltip (juce::Graphics& g, const juce::String& text, int width, int height)
{
    const auto area = juce::Rectangle<int> (width, height).toFloat();
    g.setColour (findColour (juce::PopupMenu::backgroundColourId));
    g.fillRoundedRectangle (area, 5.0f);
    layoutTooltip (text).draw (g, area.reduced (10.0f, 6.0f));
}

} // namespace corvel
