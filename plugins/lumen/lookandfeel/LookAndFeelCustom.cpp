#include "lumen/lookandfeel/LookAndFeelCustom.h"
#include "qelt/editor/lookandfeel/Colours.h"
#include "qelt/editor/lookandfeel/Drawing.h"
#include <juce_gui_extra/juce_gui_extra.h>

namespace qelt::lumen
{

LookAndFeelCustom::LookAndFeelCustom()
{
    setBaseColours (*this);
    setColours (*this, {
        { juce::TextButton::buttonColourId,                                    0xff3d454c },
        { juce::TextButton::buttonOnColourId,                                  0xff99ccff },
        { juce::TextButton::textColourOnId,                                    0xe6ffffff },
        { juce::TextButton::textColourOffId,                                   0xe67a8999 },
        { juce::TextEditor::backgroundColourId,                                0xff141414 },
        { juce::TextEditor::textColourId,                                      0xffffffff },
        { juce::TextEditor::highlightColourId,                                 0xff606060 },
        { juce::TextEditor::highlightedTextColourId,                           0xffffffff },
        { juce::TextEditor::focusedOutlineColourId,                            0xffffcc99 },
        { juce::CaretComponent::caretColourId,                                 0xffaaaaaa },
        { juce::Label::backgroundColourId,                                     0xff141414 },
        { juce::Label::textWhenEditingColourId,                                0xffffffff },
        { juce::ScrollBar::thumbColourId,                                      0xff656565 },
        { juce::PopupMenu::backgroundColourId,                                 0xff36383a },
        { juce::PopupMenu::textColourId,                                       0xfff0f0f0 },
        { juce::PopupMenu::headerTextColourId,                                 0xfff0f0f0 },
        { juce::PopupMenu::highlightedTextColourId,                            0xfff0f0f0 },
        { juce::PopupMenu::highlightedBackgroundColourId,                      0xff404245 },
        { juce::ComboBox::buttonColourId,                                      0xff3d454c },
        { juce::ComboBox::backgroundColourId,                                  0x45000000 },
        { juce::ComboBox::arrowColourId,                                       0x99ffffff },
        { juce::Slider::trackColourId,                                         0x80404040 },
        { juce::Slider::rotarySliderFillColourId,                              0xff4b8699 },
        { juce::Slider::rotarySliderOutlineColourId,                           0x884b8699 },
        { juce::Slider::textBoxTextColourId,                                   0xffffffff },
        { juce::Slider::textBoxBackgroundColourId,                             0xff141414 },
        { juce::Slider::textBoxHighlightColourId,                              0xff606060 },
        { juce::DirectoryContentsDisplayComponent::highlightColourId,          0xff606060 },
        { juce::CodeEditorComponent::highlightColourId,                        0xff606060 },
    });
}

juce::Colour LookAndFeelCustom::fadeIfDisabled (juce::Colour colour, const juce::Component& component)
{
    return component.isEnabled() ? colour : colour.withMultipliedAlpha (0.3f);
}

//==============================================================================
void LookAndFeelCustom::drawToggleMark (juce::Graphics& g, const juce::ToggleButton& button, juce::Rectangle<int> box)
{
    const bool isRadio = button.getRadioGroupId() > 0;

    if (button.getToggleState())
        drawSymbolGlyph (g, isRadio ? Symbol::circle : Symbol::check,
                         (isRadio ? 0.28f : 0.42f) * float (button.getHeight()), box.toFloat());
}

void LookAndFeelCustom::drawToggleButton (juce::Graphics& g, juce::ToggleButton& button, bool, bool isDown)
{
    const int top = (button.getHeight() - scaled (18)) / 2;
    const auto colour = button.findColour (juce::TextButton::buttonColourId);

    g.setColour ((isDown ? colour.darker (0.2f) : colour).withAlpha (0.4f));
    g.fillRoundedRectangle (juce::Rectangle (0.0f, float (top), 18 * scale, 18 * scale).reduced (scale),
                            button.getRadioGroupId() > 0 ? float (button.getHeight() / 2) : 4 * scale);

    g.setColour (fadeIfDisabled (button.findColour (juce::ToggleButton::textColourId), button));
    drawToggleMark (g, button, { 0, top, cut (18), cut (18) });
    g.setFont (getSemiBoldFont (16 * scale));
    g.drawFittedText (button.getButtonText(), scaled (24), top, button.getWidth() - scaled (24) - 1,
                      button.getHeight() - 2 * top - scaled (2), juce::Justification::centredLeft, 1);
}

//==============================================================================
void LookAndFeelCustom::drawComboField (juce::Graphics& g, const juce::Component& box) const
{
    g.setColour (fadeIfDisabled (box.findColour (juce::ComboBox::backgroundColourId), box));
    g.fillRoundedRectangle (box.getLocalBounds().toFloat().reduced (0.0f, 1.5f), 3 * scale);
    drawComboArrow (g, box);
}

void LookAndFeelCustom::drawComboArrow (juce::Graphics& g, const juce::Component& box) const
{
    g.setColour (fadeIfDisabled (box.findColour (juce::ComboBox::textColourId).withMultipliedAlpha (0.5f), box));
    fillDownArrow (g, { float (box.getWidth()) - 12 * scale, (float (box.getHeight()) - 4 * scale) / 2, 6 * scale,
                        5 * scale });
}

void LookAndFeelCustom::drawComboBox (juce::Graphics& g, int, int, bool, int, int, int, int, juce::ComboBox& box)
{
    drawComboField (g, box);
}

void LookAndFeelCustom::positionComboBoxText (juce::ComboBox& box, juce::Label& label)
{
    label.setBounds (scaled (3), 0, box.getWidth() - scaled (16), box.getHeight() - scaled (2));
    label.setFont (getComboBoxFont (box));
}

void LookAndFeelCustom::drawLabel (juce::Graphics& g, juce::Label& label)
{
    if (label.isEditable())
    {
        g.setColour (label.findColour (juce::Label::backgroundColourId));
        g.fillRoundedRectangle (label.getLocalBounds().toFloat().reduced (0.0f, 1.5f * scale), 3 * scale);
    }

    g.setColour (fadeIfDisabled (label.findColour (juce::Label::textColourId), label));
    g.setFont (getSemiBoldFont (16 * scale));
    g.drawFittedText (label.getText(), scaled (4), 0, label.getWidth() - scaled (8),
                      label.getHeight() - (label.isEditable() ? 1 : 0), label.getJustificationType(), 1, 0.8f);
}

//==============================================================================
void LookAndFeelCustom::drawPopupMenuBackground (juce::Graphics& g, int width, int height)
{
    drawMenuBackground (g, *this, width, height, juce::Colour (0x19ffffff));
}

void LookAndFeelCustom::drawPopupMenuItem (juce::Graphics& g, const juce::Rectangle<int>& area, bool isSeparator,
                                           bool isActive, bool isHighlighted, bool isTicked, bool hasSubMenu,
                                           const juce::String& text, const juce::String& shortcut,
                                           const juce::Drawable* icon, const juce::Colour* textColour)
{
    if (isSeparator)
        return LookAndFeel_V4::drawPopupMenuItem (g, area, true, false, false, false, false, {}, {}, nullptr, nullptr);

    auto rest = area.reduced (1);

    if (isHighlighted && isActive)
    {
        g.setColour (findColour (juce::PopupMenu::highlightedBackgroundColourId));
        g.fillRect (rest);
    }

    g.setColour ((textColour != nullptr ? *textColour : findColour (juce::PopupMenu::textColourId))
                     .withMultipliedAlpha (isActive ? 1.0f : 0.5f));
    rest.reduce (std::min (5, area.getWidth() / 20), 0);
    const int iconWidth = juce::roundToInt (float (rest.getHeight()) / 1.3f);
    const auto iconArea = rest.removeFromLeft (iconWidth).reduced (scaled (2)).withX (6).toFloat();

    if (icon != nullptr)
    {
        icon->drawWithin (g, iconArea, juce::RectanglePlacement::centred | juce::RectanglePlacement::onlyReduceInSize,
                          1.0f);
        rest.removeFromLeft (iconWidth / 2);
    }
    else if (isTicked)
    {
        const auto tick = getTickShape (1.0f);
        g.fillPath (tick, tick.getTransformToScaleToFit (iconArea.reduced (iconArea.getWidth() / 5, 0.0f), true));
    }

    if (hasSubMenu)
    {
        const float size = 0.6f * getPopupMenuFont().getAscent();
        const auto x = float (rest.removeFromRight (int (size)).getX()), y = float (rest.getCentreY());
        juce::Path arrow;
        arrow.startNewSubPath (x, y - size / 2);
        arrow.lineTo (x + 0.6f * size, y);
        arrow.lineTo (x, y + size / 2);
        g.strokePath (arrow, juce::PathStrokeType (2.0f));
    }

    const auto font = limitToMenuItem (getPopupMenuFont(), rest.getHeight());
    rest.removeFromRight (3);
    g.setFont (font);
    g.drawFittedText (text, rest, juce::Justification::centredLeft, 1);
    g.setFont (getShortcutFont (font));
    g.drawText (shortcut, rest, juce::Justification::centredRight, true);
}

void LookAndFeelCustom::getIdealPopupMenuItemSize (const juce::String& text, bool isSeparator, int standardHeight,
                                                   int& width, int& height)
{
    const auto font = getBoldFont (17 * scale);
    height = ! isSeparator ? juce::roundToInt (1.5f * font.getHeight())
           : standardHeight > 0 ? standardHeight / 2 : scaled (10);
    width = isSeparator ? scaled (50) : int (std::ceil (font.getStringWidthFloat (text))) + 2 * height;
}

//==============================================================================
juce::Slider::SliderLayout LookAndFeelCustom::getSliderLayout (juce::Slider& slider)
{
    return { slider.getLocalBounds().reduced (1), slider.getLocalBounds() };
}

juce::Label* LookAndFeelCustom::createSliderTextBox (juce::Slider& slider)
{
    const auto text = slider.findColour (juce::Label::textColourId);
    const auto background = slider.findColour (juce::Slider::textBoxBackgroundColourId);
    const auto outline = slider.findColour (juce::Slider::textBoxOutlineColourId);

    auto* label = new juce::Label;
    label->setFont (getSemiBoldFont (16 * scale));
    label->setJustificationType (juce::Justification::centred);
    label->setColour (juce::Label::textColourId, text);
    label->setColour (juce::Label::textWhenEditingColourId, text);
    label->setColour (juce::Label::backgroundWhenEditingColourId, juce::Colour (0xff141414));
    label->setColour (juce::Label::backgroundColourId, background);
    label->setColour (juce::Label::outlineColourId, outline);
    label->setColour (juce::TextEditor::textColourId, juce::Colours::white);
    label->setColour (juce::TextEditor::highlightedTextColourId, juce::Colours::white);
    label->setColour (juce::TextEditor::backgroundColourId, background.withAlpha (1.0f));
    label->setColour (juce::TextEditor::outlineColourId, outline);
    return label;
}

} // namespace qelt::lumen
