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
void LookAndFeelCustom::drawButtonBody (juce::Graphics& g, juce::Button& button, bool isHighlighted, bool isDown,
                                        float cornerSize) const
{
    const auto off = button.findColour (juce::TextButton::buttonColourId);
    const auto on = button.findColour (juce::TextButton::buttonOnColourId);
    const auto colour = ! button.isEnabled() ? off : button.getToggleState() ? on
                      : isHighlighted ? off.interpolatedWith (on, 0.5f) : off;
    const float s = scale, height = std::max (0.0f, std::trunc (float (button.getHeight()) - 2 * s));
    const juce::Rectangle outline (0.0f, isDown ? s : 0.0f, float (button.getWidth()), height);

    if (! button.getToggleState() && ! isHighlighted)
    {
        g.setColour (colour.withMultipliedSaturation (0.1f).withMultipliedAlpha (0.5f));
        g.fillRoundedRectangle (outline.reduced (0.9f * s), cornerSize * s);
    }

    setVerticalGradient (g, colour.withMultipliedAlpha (0.35f), 0.0f, colour.withMultipliedAlpha (0.45f), height);
    g.fillRoundedRectangle (outline.reduced (0.9f * s), cornerSize * s);

    juce::Path rim;
    rim.setUsingNonZeroWinding (false);
    rim.addRoundedRectangle (outline, (cornerSize + 1) * s);
    rim.addRoundedRectangle (outline.reduced (1.2f * s), cornerSize * s);
    setVerticalGradient (g, colour.withMultipliedBrightness (1.9f).withMultipliedAlpha (0.45f), 0.0f,
                         colour.withMultipliedBrightness (1.4f).withMultipliedAlpha (0.45f), height);
    g.fillPath (rim);
}

void LookAndFeelCustom::drawButtonBackground (juce::Graphics& g, juce::Button& button, const juce::Colour&,
                                              bool isHighlighted, bool isDown)
{
    drawButtonBody (g, button, isHighlighted, isDown, 3);
}

static juce::Path makeRulerIcon()
{
    juce::Path icon;
    icon.addRoundedRectangle (0.0f, 4.0f, 15.0f, 7.0f, 0.5f);
    icon.addQuadrilateral (1.0f, 5.0f, 1.0f, 10.0f, 14.0f, 10.0f, 14.0f, 5.0f);

    for (int tick = 0; tick < 6; ++tick)
        icon.addRoundedRectangle (2.07f + 2.0f * float (tick), 4.2f, 0.86f, tick % 3 == 0 ? 3.73f : 2.73f, 0.43f);

    return icon;
}

void LookAndFeelCustom::drawButtonText (juce::Graphics& g, juce::TextButton& button, bool isHighlighted, bool isDown)
{
    const auto off = button.findColour (juce::TextButton::textColourOffId);
    const auto on = button.findColour (juce::TextButton::textColourOnId);
    const auto colour = ! button.isEnabled() ? off : button.getToggleState() ? on
                      : isHighlighted ? off.interpolatedWith (on, 0.7f) : off;
    const bool isActive = button.getToggleState() || isDown || (isHighlighted && button.isEnabled());
    const juce::Colour shadow (isActive ? 0x4c000000 : 0x26000000);
    const int top = scaled (isDown ? 2 : 1);

    if (button.getButtonText() != "Ruler")
    {
        g.setFont (getBoldFont (15 * scale));
        drawShadowedText (g, button.getButtonText(), { 0, top, button.getWidth(), button.getHeight() - scaled (4) },
                          colour, { shadow, 1, 1 });
        return;
    }

    const auto icon = makeRulerIcon();
    const auto fit = icon.getTransformToScaleToFit (button.getLocalBounds().reduced (scaled (8), scaled (6)).toFloat(),
                                                    true);
    g.setColour (shadow);
    g.fillPath (icon, fit.translated (0.0f, float (top - scaled (3))));
    g.setColour (colour);
    g.fillPath (icon, fit.translated (0.0f, float (top - scaled (2))));
}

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
    g.fillAll (findColour (juce::PopupMenu::backgroundColourId));
    g.setColour (juce::Colour (0x33000000));
    g.drawRect (0, 0, width, height);
    g.setColour (juce::Colour (0x19ffffff));
    g.drawLine (0.0f, 0.0f, float (width), 0.0f);
    g.drawLine (0.0f, 1.0f, 0.0f, float (height - 1));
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

void LookAndFeelCustom::drawMenuBarBackground (juce::Graphics& g, int, int, bool, juce::MenuBarComponent& bar)
{
    g.fillAll (bar.findColour (juce::PopupMenu::backgroundColourId));
}

//==============================================================================
juce::Slider::SliderLayout LookAndFeelCustom::getSliderLayout (juce::Slider& slider)
{
    using Slider = juce::Slider;
    const auto position = slider.getTextBoxPosition();
    auto rest = slider.getLocalBounds();

    if (slider.isBar())
        return { rest.reduced (1), position == Slider::NoTextBox ? juce::Rectangle<int>() : rest };

    const bool isBeside = position == Slider::TextBoxLeft || position == Slider::TextBoxRight;
    const int width = std::clamp (std::min (slider.getTextBoxWidth(), rest.getWidth() - (isBeside ? 30 : 0)), 0,
                                  scaled (64));
    const int height = std::max (0, std::min (slider.getTextBoxHeight(), rest.getHeight() - (isBeside ? 0 : 15)));

    // A box "below" lies inside the knob, under its centre.
    juce::Rectangle box ((rest.getWidth() - width) / 2, int (float (rest.getHeight() - height) * 0.59f), width, height);

    switch (position)
    {
        case Slider::NoTextBox:     box = {}; break;
        case Slider::TextBoxLeft:   box.setX (rest.removeFromLeft (width).getX()); break;
        case Slider::TextBoxRight:  box.setX (rest.removeFromRight (width).getX()); break;
        case Slider::TextBoxAbove:  box.setY (rest.removeFromTop (height).getY()); break;
        case Slider::TextBoxBelow:  break;
    }

    return { rest.reduced (slider.isHorizontal() ? scaled (8) : 0, slider.isVertical() ? scaled (8) : 0), box };
}

juce::Label* LookAndFeelCustom::createSliderTextBox (juce::Slider& slider)
{
    const bool isBar = slider.getSliderStyle() == juce::Slider::LinearBar;
    const auto text = slider.findColour (juce::Label::textColourId);
    const auto background = slider.findColour (juce::Slider::textBoxBackgroundColourId);
    const auto outline = slider.findColour (juce::Slider::textBoxOutlineColourId);

    auto* label = new juce::Label;
    label->setFont (getSemiBoldFont (16 * scale));
    label->setJustificationType (juce::Justification::centred);
    label->setColour (juce::Label::textColourId, text);
    label->setColour (juce::Label::textWhenEditingColourId, text);
    label->setColour (juce::Label::backgroundWhenEditingColourId, juce::Colour (0xff141414));
    label->setColour (juce::Label::backgroundColourId, isBar ? juce::Colour() : background);
    label->setColour (juce::Label::outlineColourId, outline);
    label->setColour (juce::TextEditor::textColourId, juce::Colours::white);
    label->setColour (juce::TextEditor::highlightedTextColourId, juce::Colours::white);
    label->setColour (juce::TextEditor::backgroundColourId, background.withAlpha (isBar ? 0.7f : 1.0f));
    label->setColour (juce::TextEditor::outlineColourId, outline);
    return label;
}

void LookAndFeelCustom::drawLinearSlider (juce::Graphics& g, int x, int y, int width, int height, float position,
                                          float minPosition, float maxPosition, juce::Slider::SliderStyle style,
                                          juce::Slider& slider)
{
    if (! slider.isBar())
        LookAndFeel_V3::drawLinearSlider (g, x, y, width, height, position, minPosition, maxPosition, style, slider);
}

void LookAndFeelCustom::drawRotarySlider (juce::Graphics& g, int x, int y, int width, int height, float, float, float,
                                          juce::Slider& slider)
{
    drawRotaryKnob (g, { x, y, width, height }, slider, KnobArcStyle::fromStart);
}

static void fillRing (juce::Graphics& g, juce::Rectangle<float> area, juce::Range<float> degrees, float innerProportion)
{
    if (degrees.isEmpty())
        return;

    juce::Path ring;
    ring.addPieSegment (area, juce::degreesToRadians (degrees.getStart()), juce::degreesToRadians (degrees.getEnd()),
                        innerProportion);
    g.fillPath (ring);
}

static void drawRingHighlight (juce::Graphics& g, juce::Rectangle<float> area, float thickness, float gradientLength)
{
    setVerticalGradient (g, juce::Colour (0x28ffffff), 0.0f, juce::Colour (0x05ffffff),
                         area.getWidth() * gradientLength);
    fillRing (g, area, { 0.0f, 360.0f }, 1.0f - 2.0f * thickness / area.getWidth());
}

void LookAndFeelCustom::drawRotaryKnob (juce::Graphics& g, juce::Rectangle<int> area, juce::Slider& slider,
                                        KnobArcStyle arcStyle) const
{
    static constexpr float endDegrees = 140.0f;
    const auto box = area.reduced (scaled (4)).toFloat();

    if (box.isEmpty())
        return;

    const float smallness = 100 * scale / float (area.getWidth()), unit = 0.64f * smallness * box.getWidth();
    const float ringProportion = 1.0f - 0.07f * smallness;

    setVerticalGradient (g, juce::Colour (0x4c80848a), box.getY(), juce::Colour (0x1a80848a),
                         box.getY() + 0.65f * box.getHeight());
    g.fillEllipse (box.reduced (0.08f * unit));
    drawRingHighlight (g, box.reduced (0.085f * unit), 3.0f, 0.65f);
    drawRingHighlight (g, box.reduced (0.11f * unit), 1.0f, 0.95f);
    g.setColour (slider.findColour (juce::Slider::trackColourId));
    fillRing (g, box, { -endDegrees, endDegrees }, ringProportion);

    const float degrees = juce::jmap (float (slider.getValue()), float (slider.getMinimum()),
                                      float (slider.getMaximum()), -endDegrees, endDegrees);
    const auto marker = juce::Range (degrees, degrees).expanded (320 * scale / box.getWidth())
                                                      .getIntersectionWith ({ -endDegrees, endDegrees });
    const auto arc = arcStyle == KnobArcStyle::fromStart ? juce::Range (-endDegrees, marker.getStart())
                                                         : juce::Range<float>::between (0.0f, marker.clipValue (0.0f));

    const auto drawGlowingRing = [&] (juce::Range<float> angles, int colourId, double glowStart, float glowAlpha)
    {
        const auto colour = slider.findColour (colourId);
        const auto inner = box.reduced (std::trunc (0.1f * unit));
        g.setColour (colour);
        fillRing (g, box, angles, ringProportion);

        juce::ColourGradient glow (colour.withAlpha (0.0f), inner.getCentre(), colour.withMultipliedAlpha (glowAlpha),
                                   inner.getBottomRight(), true);
        glow.addColour (glowStart, colour.withAlpha (0.0f));
        g.setGradientFill (glow);
        fillRing (g, inner, angles, 1.0f - 0.05f * smallness);
    };

    drawGlowingRing (arc, juce::Slider::rotarySliderOutlineColourId, 0.545, 0.72f);
    drawGlowingRing (marker, juce::Slider::rotarySliderFillColourId, 0.538, 0.9f);
    drawRingHighlight (g, box, 0.8f * scale, 0.65f);

    const int rise = cut (-7.5f) + (slider.getName().containsChar ('\n') ? cut (-24.5f) : 0);
    g.setColour (slider.findColour (juce::Slider::thumbColourId));
    g.setFont (getBoldFont (17 * scale));
    g.drawSingleLineText (slider.getName(), int (box.getCentreX()), int (box.getCentreY()) + cut (float (rise) + 0.5f),
                          juce::Justification::horizontallyCentred);
}

} // namespace qelt::lumen
