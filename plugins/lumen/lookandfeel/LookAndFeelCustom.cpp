/*
 * Draws the plugin's buttons, toggles, combo boxes, labels, menus and sliders in place of JUCE's
 * own look. JUCE calls the overridden methods with a graphics context and a component. They look
 * up the component's colours, adapt them to its state and paint from back to front, since many
 * layers are translucent. Lengths are mostly given for a scale of 1 and multiplied by the shared
 * scale. Shapes that several controls need, such as the button body, the combo arrow and the knob,
 * have methods of their own that the callbacks pass on to.
 */
#include "lumen/lookandfeel/LookAndFeelCustom.h"
#include "qelt/editor/lookandfeel/Colours.h"
#include "qelt/editor/lookandfeel/Drawing.h"
#include <juce_gui_extra/juce_gui_extra.h>

namespace qelt::lumen
{

// The base colours go first, so that the plugin's own values replace them where both set the same
// ID.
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

// Scales the alpha instead of setting it, so a translucent colour stays in proportion: 27 %
// becomes 8 %.
juce::Colour LookAndFeelCustom::fadeIfDisabled (juce::Colour colour, const juce::Component& component)
{
    return component.isEnabled() ? colour : colour.withMultipliedAlpha (0.3f);
}

//==============================================================================
void LookAndFeelCustom::drawButtonShape (juce::Graphics& g, const juce::Button& button, bool isHighlighted, bool isDown,
                                         float cornerSize) const
{
    const auto off = button.findColour (juce::TextButton::buttonColourId);
    const auto on = button.findColour (juce::TextButton::buttonOnColourId);
    const bool isOn = button.getToggleState();
    // Being disabled counts before being on, and being on before the mouse. A disabled button that
    // is on therefore looks as if it were off.
    const auto colour = ! button.isEnabled() ? off : isOn ? on : isHighlighted ? off.interpolatedWith (on, 0.5f) : off;

    // Leaves two units free at the bottom, so that the pressed shape can move down by one and
    // still fit. A height of 24 gives a shape of 22, from 0 to 22 or from 1 to 23. A button lower
    // than the margin gets height 0, not a negative one.
    const float height = float (juce::jmax (0, int (float (button.getHeight()) - 2 * scale)));
    const juce::Rectangle area (0.0f, isDown ? scale : 0.0f, float (button.getWidth()), height);
    const auto body = area.reduced (0.9f * scale);

    // A greyish undercoat for a button at rest. It has to come before the gradient, which is
    // translucent and lets it show through.
    if (! isOn && ! isHighlighted)
    {
        g.setColour (colour.withMultipliedSaturation (0.1f).withMultipliedAlpha (0.5f));
        g.fillRoundedRectangle (body, cornerSize * scale);
    }

    // The gradient is fixed to the button and doesn't move with the pressed shape.
    setVerticalGradient (g, colour.withMultipliedAlpha (0.35f), 0, colour.withMultipliedAlpha (0.45f), height);
    g.fillRoundedRectangle (body, cornerSize * scale);

    juce::Path rim;
    // With the even-odd rule the area inside both rectangles stays empty, which leaves a rim 1.2
    // units wide.
    rim.setUsingNonZeroWinding (false);
    rim.addRoundedRectangle (area, (cornerSize + 1) * scale);
    rim.addRoundedRectangle (area.reduced (1.2f * scale), cornerSize * scale);
    setVerticalGradient (g, colour.withMultipliedBrightness (1.9f).withMultipliedAlpha (0.45f), 0,
                         colour.withMultipliedBrightness (1.4f).withMultipliedAlpha (0.45f), height);
    g.fillPath (rim);
}

void LookAndFeelCustom::drawButtonBackground (juce::Graphics& g, juce::Button& button, const juce::Colour&,
                                              bool isHighlighted, bool isDown)
{
    // The colour that JUCE passes is ignored, since drawButtonShape looks up both button colours
    // itself. The corner size is unscaled here and gets scaled there.
    drawButtonShape (g, button, isHighlighted, isDown, 3);
}

/** A frame with six ticks that hang from its upper side. */
static juce::Path makeRulerIcon()
{
    // Drawn in units of its own, 15 wide and 7 high. The caller fits it into the button.
    juce::Path icon;
    icon.addRoundedRectangle (0.0f, 4.0f, 15.0f, 7.0f, 0.5f);
    icon.addQuadrilateral (1, 5, 1, 10, 14, 10, 14, 5);     // a hole, since it winds the other way round

    // Ticks 0 and 3 are the long ones. They start at 4.5, inside the upper bar that reaches from 4
    // to 5, so that no gap shows. The last one ends at 12.93, before the right bar at 14.
    for (int tick = 0; tick < 6; ++tick)
        icon.addRoundedRectangle (2.07f + 2 * float (tick), 4.5f, 0.86f, tick % 3 == 0 ? 3.43f : 2.43f, 0.43f, 0.43f,
                                  false, false, true, true);

    return icon;
}

void LookAndFeelCustom::drawButtonText (juce::Graphics& g, juce::TextButton& button, bool isHighlighted, bool isDown)
{
    const auto off = button.findColour (juce::TextButton::textColourOffId);
    const auto on = button.findColour (juce::TextButton::textColourOnId);
    const bool isOn = button.getToggleState();
    // The same order of states as in drawButtonShape, but the mouse brings the text closer to the
    // colour for on.
    const auto colour = ! button.isEnabled() ? off : isOn ? on : isHighlighted ? off.interpolatedWith (on, 0.7f) : off;
    const juce::Colour shadow (isOn || isDown || (isHighlighted && button.isEnabled()) ? 0x4c000000 : 0x26000000);
    // A pressed button's text moves down along with its shape.
    const int top = scaled (isDown ? 2 : 1);

    // The text itself decides: a button named "Ruler" gets the icon, so renaming it would bring
    // back plain text.
    if (button.getButtonText() != "Ruler")
    {
        g.setFont (getBoldFont (15 * scale));
        return drawShadowedText (g, button.getButtonText(),
                                 { 0, top, button.getWidth(), button.getHeight() - scaled (4) }, colour,
                                 { shadow, 1, 1 });
    }

    // The offset is -1 at rest and 0 when pressed, at a scale of 1, so the icon follows the shape
    // as the text does.
    const auto area = button.getLocalBounds().reduced (scaled (8), scaled (6)).translated (0, top - scaled (2));
    const auto icon = makeRulerIcon();
    // Keeps the icon's proportions, whatever the shape of the area.
    const auto place = icon.getTransformToScaleToFit (area.toFloat(), true);
    g.setColour (shadow);
    // The shadow goes first, as the icon has to cover it. Here it lies a little above the icon,
    // while that of a text lies below.
    g.fillPath (icon, place.translated (0, float (scaled (2) - scaled (3))));
    g.setColour (colour);
    g.fillPath (icon, place);
}

//==============================================================================
void LookAndFeelCustom::drawToggleMark (juce::Graphics& g, const juce::ToggleButton& button, juce::Rectangle<int> box)
{
    // JUCE gives a button outside of a radio group the ID 0.
    const bool isRadio = button.getRadioGroupId() > 0;

    // Nothing is drawn for a button that is off, as the caller has already painted the empty box.
    // No colour is set here either: the caller has to do that first. The glyph grows with the
    // button's height, at 24 to about 10 for a check and 7 for a circle.
    if (button.getToggleState())
        drawSymbolGlyph (g, isRadio ? Symbol::circle : Symbol::check,
                         (isRadio ? 0.28f : 0.42f) * float (button.getHeight()), box.toFloat());
}

void LookAndFeelCustom::drawToggleButton (juce::Graphics& g, juce::ToggleButton& button, bool, bool isDown)
{
    // Centres the box of 18 units in the button's height.
    const int top = (button.getHeight() - scaled (18)) / 2;
    const auto colour = button.findColour (juce::TextButton::buttonColourId);

    g.setColour ((isDown ? colour.darker (0.2f) : colour).withAlpha (0.4f));
    // For a radio button the radius is half the button's height. JUCE limits it to half the box,
    // which makes a circle.
    g.fillRoundedRectangle (juce::Rectangle (0.0f, float (top), 18 * scale, 18 * scale).reduced (scale),
                            button.getRadioGroupId() > 0 ? float (button.getHeight() / 2) : 4 * scale);

    // Used for both the mark and the text, so it must stay in force until the end.
    g.setColour (fadeIfDisabled (button.findColour (juce::ToggleButton::textColourId), button));
    drawToggleMark (g, button, { 0, top, cut (18), cut (18) });
    g.setFont (getSemiBoldFont (16 * scale));
    // The text starts 6 units to the right of the box. In a button 24 high, with the box 3 from
    // the top, it gets 24 - 6 - 2 = 16 units of height.
    g.drawFittedText (button.getButtonText(), scaled (24), top, button.getWidth() - scaled (24) - 1,
                      button.getHeight() - 2 * top - scaled (2), juce::Justification::centredLeft, 1);
}

//==============================================================================
void LookAndFeelCustom::drawComboField (juce::Graphics& g, const juce::Component& box) const
{
    g.setColour (fadeIfDisabled (box.findColour (juce::ComboBox::backgroundColourId), box));
    g.fillRoundedRectangle (box.getLocalBounds().toFloat().reduced (0.0f, 1.5f), 3 * scale);
    // On top of the field, which would otherwise cover it.
    drawComboArrow (g, box);
}

void LookAndFeelCustom::drawComboArrow (juce::Graphics& g, const juce::Component& box) const
{
    // Half as strong as the text, and 15 % of it when the box is disabled, because both factors
    // multiply.
    g.setColour (fadeIfDisabled (box.findColour (juce::ComboBox::textColourId).withMultipliedAlpha (0.5f), box));
    // Six units wide and six away from the right edge. positionComboBoxText leaves room for this.
    fillDownArrow (g, { float (box.getWidth()) - 12 * scale, (float (box.getHeight()) - 4 * scale) / 2, 6 * scale,
                        5 * scale });
}

void LookAndFeelCustom::drawComboBox (juce::Graphics& g, int, int, bool, int, int, int, int, juce::ComboBox& box)
{
    // The size and button area that JUCE passes aren't needed, since the field and the arrow go by
    // the box itself.
    drawComboField (g, box);
}

void LookAndFeelCustom::positionComboBoxText (juce::ComboBox& box, juce::Label& label)
{
    // In a box 100 wide the label reaches from 3 to 87, just short of the arrow at 88. A change to
    // the arrow's place has to be made here too.
    label.setBounds (scaled (3), 0, box.getWidth() - scaled (16), box.getHeight() - scaled (2));
    label.setFont (getComboBoxFont (box));
}

void LookAndFeelCustom::drawLabel (juce::Graphics& g, juce::Label& label)
{
    // A label that can't be edited gets no background, so what lies behind it stays visible.
    if (label.isEditable())
    {
        g.setColour (label.findColour (juce::Label::backgroundColourId));
        g.fillRoundedRectangle (label.getLocalBounds().toFloat().reduced (0.0f, 1.5f * scale), 3 * scale);
    }

    g.setColour (fadeIfDisabled (label.findColour (juce::Label::textColourId), label));
    g.setFont (getSemiBoldFont (16 * scale));
    // One line of text, which may be squeezed to 80 % of its width before it is cut short.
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
    // The base class draws the line. It gets neutral values for the rest, so an early return is
    // enough.
    if (isSeparator)
        return LookAndFeel_V4::drawPopupMenuItem (g, area, true, false, false, false, false, {}, {}, nullptr, nullptr);

    auto rest = area.reduced (1);

    // A disabled item isn't lit up under the mouse, as it can't be chosen.
    if (isHighlighted && isActive)
    {
        g.setColour (findColour (juce::PopupMenu::highlightedBackgroundColourId));
        g.fillRect (rest);
    }

    // An item's own colour goes before that of the menu, and both are halved for a disabled item.
    g.setColour ((textColour != nullptr ? *textColour : findColour (juce::PopupMenu::textColourId))
                     .withMultipliedAlpha (isActive ? 1.0f : 0.5f));
    // The margin shrinks with narrow menus: 5 for a width of 100 or more, 3 for 60.
    rest.reduce (std::min (5, area.getWidth() / 20), 0);
    const int iconWidth = juce::roundToInt (float (rest.getHeight()) / 1.3f);
    // The column is cut off even without an icon or tick, so that the texts of a menu line up. The
    // icon itself stands at a fixed 6 from the left, whatever the margin.
    const auto iconArea = rest.removeFromLeft (iconWidth).reduced (scaled (2)).withX (6).toFloat();

    // An icon takes the place of the tick, so a ticked item with an icon shows no tick. Its text
    // also moves right by half an icon.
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

    // The arrow's strip is cut off before the text is laid out, so neither text nor shortcut can
    // run into it.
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

    // The font must fit the height of the row, which may be lower than getIdealPopupMenuItemSize
    // asks for.
    const auto font = limitToMenuItem (getPopupMenuFont(), rest.getHeight());
    rest.removeFromRight (3);
    g.setFont (font);
    g.drawFittedText (text, rest, juce::Justification::centredLeft, 1);
    // The shortcut shares the area with the text but is aligned to the right, in a font derived
    // from the one in use.
    g.setFont (getShortcutFont (font));
    g.drawText (shortcut, rest, juce::Justification::centredRight, true);
}

void LookAndFeelCustom::getIdealPopupMenuItemSize (const juce::String& text, bool isSeparator, int standardHeight,
                                                   int& width, int& height)
{
    const auto font = getBoldFont (17 * scale);
    // The height comes first, because the width is built on it. A separator takes half the
    // standard height, 12 for 24, or a fixed height if there is no standard.
    height = ! isSeparator ? juce::roundToInt (1.5f * font.getHeight())
           : standardHeight > 0 ? standardHeight / 2 : scaled (10);
    // Two heights are added to the text's width for the tick column, the arrow and the margins.
    width = isSeparator ? scaled (50) : int (std::ceil (font.getStringWidthFloat (text))) + 2 * height;
}

void LookAndFeelCustom::drawMenuBarBackground (juce::Graphics& g, int, int, bool, juce::MenuBarComponent& bar)
{
    g.fillAll (bar.findColour (juce::PopupMenu::backgroundColourId));
}

//==============================================================================
juce::Slider::SliderLayout LookAndFeelCustom::getSliderLayout (juce::Slider& slider)
{
    const auto bounds = slider.getLocalBounds();

    // In a bar the text lies over the whole slider, so both share its bounds.
    if (slider.isBar())
        return { bounds.reduced (1), bounds };

    const auto position = slider.getTextBoxPosition();
    const bool isBeside = position == juce::Slider::TextBoxLeft || position == juce::Slider::TextBoxRight;
    // A box beside the track leaves it at least 30: a slider 90 wide that asks for 80 gets 60. The
    // lower limit of 0 keeps a very narrow slider from a negative width. The height is treated
    // alike, with 15 for the track.
    const int w = juce::jlimit (0, scaled (64),
                                juce::jmin (slider.getTextBoxWidth(), bounds.getWidth() - (isBeside ? 30 : 0)));
    const int h = juce::jmax (0, juce::jmin (slider.getTextBoxHeight(), bounds.getHeight() - (isBeside ? 0 : 15)));
    // A box that isn't moved below stands in the middle, at 59 % of the free height: for a slider
    // 100 high and a box of 20 at 47.
    juce::Rectangle textBox ((bounds.getWidth() - w) / 2, int (0.59f * float (bounds.getHeight() - h)), w, h);
    auto track = bounds;

    // removeFromLeft and its kind shorten the track and give the strip that the box moves into.
    // The other coordinate of the box stays as set above.
    switch (position)
    {
        case juce::Slider::NoTextBox:       textBox = {};                                       break;
        case juce::Slider::TextBoxLeft:     textBox.setX (track.removeFromLeft (w).getX());     break;
        case juce::Slider::TextBoxRight:    textBox.setX (track.removeFromRight (w).getX());    break;
        case juce::Slider::TextBoxAbove:    textBox.setY (track.removeFromTop (h).getY());      break;
        // The box keeps its place and the track its full size, so on a knob the value stands
        // inside the ring.
        case juce::Slider::TextBoxBelow:    break;
    }

    // Shortens the track along its direction by the thumb's radius, so that the thumb stays inside
    // at both ends. A rotary slider is neither horizontal nor vertical and keeps all of it.
    const int radius = getSliderThumbRadius (slider);
    return { track.reduced (slider.isHorizontal() ? radius : 0, slider.isVertical() ? radius : 0), textBox };
}

juce::Label* LookAndFeelCustom::createSliderTextBox (juce::Slider& slider)
{
    const bool isBar = slider.getSliderStyle() == juce::Slider::LinearBar;
    const auto text = slider.findColour (juce::Label::textColourId);
    const auto background = slider.findColour (juce::Slider::textBoxBackgroundColourId);
    const auto outline = slider.findColour (juce::Slider::textBoxOutlineColourId);

    // The slider takes ownership of the label.
    auto* label = new juce::Label;
    label->setFont (getSemiBoldFont (16 * scale));
    label->setJustificationType (juce::Justification::centred);
    // Colours set on the label itself go before those of the look and feel. The text editor that
    // the label opens takes them over, which is why some IDs of TextEditor are set here as well.
    label->setColour (juce::Label::textColourId, text);
    label->setColour (juce::Label::textWhenEditingColourId, text);
    label->setColour (juce::Label::backgroundWhenEditingColourId, juce::Colour (0xff141414));
    // Transparent on a bar, so that the box doesn't hide what lies below it.
    label->setColour (juce::Label::backgroundColourId, isBar ? juce::Colour() : background);
    label->setColour (juce::Label::outlineColourId, outline);
    label->setColour (juce::TextEditor::textColourId, juce::Colours::white);
    label->setColour (juce::TextEditor::highlightedTextColourId, juce::Colours::white);
    label->setColour (juce::TextEditor::backgroundColourId, background.withAlpha (isBar ? 0.7f : 1.0f));
    label->setColour (juce::TextEditor::outlineColourId, outline);
    label->setSize (scaled (64), scaled (20));
    return label;
}

void LookAndFeelCustom::drawLinearSlider (juce::Graphics& g, int x, int y, int width, int height, float position,
                                          float minPosition, float maxPosition, juce::Slider::SliderStyle style,
                                          juce::Slider& slider)
{
    // A bar is left empty here and shows just its text box. The other styles go to the older JUCE
    // look, past that of the direct base class.
    if (! slider.isBar())
        LookAndFeel_V2::drawLinearSlider (g, x, y, width, height, position, minPosition, maxPosition, style, slider);
}

//==============================================================================
static void fillRingSegment (juce::Graphics& g, juce::Rectangle<float> circle, float fromDegrees, float toDegrees,
                             float innerProportion)
{
    juce::Path segment;
    // Angles run clockwise from the top. The proportion is the size of the hole: 0.93 leaves a
    // ring of 7 % of the radius.
    segment.addPieSegment (circle, juce::degreesToRadians (fromDegrees), juce::degreesToRadians (toDegrees),
                           innerProportion);
    g.fillPath (segment);
}

/** A thin ring inside the circle that catches the light from above. */
static void drawRingHighlight (juce::Graphics& g, juce::Rectangle<float> circle, float thickness, float gradientLength)
{
    const float width = circle.getWidth();
    setVerticalGradient (g, juce::Colour (0x28ffffff), 0, juce::Colour (0x05ffffff), gradientLength * width);
    // Turns a thickness in pixels into the proportion of the hole. For a circle 60 wide and a
    // thickness of 3 it is 0.9, so the ring lies between the radii 27 and 30.
    fillRingSegment (g, circle, 0, 360, 1 - 2 * thickness / width);
}

void LookAndFeelCustom::drawRotaryKnob (juce::Graphics& g, juce::Rectangle<int> area, const juce::Slider& slider,
                                        KnobArcStyle arcStyle) const
{
    const auto box = area.reduced (scaled (4));

    // Returns before the widths are used as divisors below.
    if (box.isEmpty())
        return;

    // The ring is as thick on a large knob as on a small one.
    const auto circle = box.toFloat();
    // The size falls as the knob grows, and multiplied by the width it stays nearly the same. At a
    // scale of 1 the ring is 0.035 * 92 = 3.2 thick in an area of 100, and 0.0175 * 192 = 3.4 in
    // one of 200.
    const float size = 100 * scale / float (area.getWidth()), inset = 0.64f * size * circle.getWidth();
    const auto inner = box.reduced (int (0.1f * inset)).toFloat();

    setVerticalGradient (g, juce::Colour (0x4c80848a), circle.getY(), juce::Colour (0x1a80848a),
                         circle.getY() + 0.65f * circle.getHeight());
    // The face comes first, then its highlights, the track, the lit segments and the outer
    // highlight. As most of these are translucent, another order would change the look.
    g.fillEllipse (circle.reduced (0.08f * inset));
    drawRingHighlight (g, circle.reduced (0.085f * inset), 3, 0.65f);
    drawRingHighlight (g, circle.reduced (0.11f * inset), 1, 0.95f);

    // The knob turns from -140 to 140 degrees, which leaves 80 degrees open at the bottom.
    constexpr float end = 140;
    g.setColour (slider.findColour (juce::Slider::trackColourId));
    fillRingSegment (g, circle, -end, end, 1 - 0.07f * size);

    const auto drawLitSegment = [&] (float from, float to, juce::Colour colour, double glowStart, float glowAlpha)
    {
        // There is no segment to light when the value is at the start, or at the centre for a knob
        // that counts from there.
        if (from == to)
            return;

        g.setColour (colour);
        fillRingSegment (g, circle, from, to, 1 - 0.07f * size);

        // The gradient ends at the corner of the square, 1.41 radii from the centre, so the edge
        // of the circle lies at 0.71 of it. A start at 0.545 is therefore at 77 % of the radius,
        // and everything further in stays clear.
        juce::ColourGradient glow (colour.withAlpha (0.0f), inner.getCentre(), colour.withMultipliedAlpha (glowAlpha),
                                   inner.getBottomRight(), true);
        glow.addColour (glowStart, colour.withAlpha (0.0f));
        g.setGradientFill (glow);
        fillRingSegment (g, inner, from, to, 1 - 0.05f * size);
    };

    const auto range = slider.getRange();
    // Linear over the range, whose length must not be 0. With a range from 0 to 10 the value 7.5
    // gives 0.75 * 280 - 140 = 70 degrees.
    const float angle = float ((slider.getValue() - range.getStart()) / range.getLength()) * 2 * end - end;
    // Half the mark's width in degrees, which shrinks as the knob grows. The mark thus keeps a
    // length of about 5.6 pixels at a scale of 1.
    const float halfWidth = 320 * scale / circle.getWidth();
    const float left = juce::jmax (-end, angle - halfWidth), right = juce::jmin (end, angle + halfWidth);
    const bool isFromStart = arcStyle == KnobArcStyle::fromStart;

    // Lights the way from the start or the centre up to the mark, but not beneath it. With a half
    // width of 3.5, a knob that counts from the centre is lit from 0 to 66.5 at an angle of 70,
    // and from -66.5 to 0 at -70. At 0 both ends are 0, and nothing is drawn.
    drawLitSegment (isFromStart ? -end : juce::jmin (0.0f, right), isFromStart ? left : juce::jmax (0.0f, left),
                    slider.findColour (juce::Slider::rotarySliderOutlineColourId), 0.545, 0.72f);
    // The mark itself, cut off at the ends of the scale.
    drawLitSegment (left, right, slider.findColour (juce::Slider::rotarySliderFillColourId), 0.538, 0.9f);
    drawRingHighlight (g, circle, 0.8f * scale, 0.65f);

    // On a larger knob the caption stands a little higher, clear of the value.
    const auto& caption = slider.getName();
    // The distance of the text's baseline from the centre. A caption with a line break is lifted
    // by another 24 units.
    const int rise = cut (float (scaled (7)) - 0.5f) + (caption.contains ("\n") ? scaled (24) : 0);
    g.setColour (slider.findColour (juce::Slider::thumbColourId));
    g.setFont (getBoldFont (17 * scale));
    g.drawSingleLineText (caption, box.getCentreX(), box.getCentreY() - rise,
                          juce::Justification::horizontallyCentred);
}

void LookAndFeelCustom::drawRotarySlider (juce::Graphics& g, int x, int y, int width, int height, float, float, float,
                                          juce::Slider& slider)
{
    // The position and angles that JUCE passes are ignored, since drawRotaryKnob works out its own
    // from the slider's value.
    drawRotaryKnob (g, { x, y, width, height }, slider, KnobArcStyle::fromStart);
}

} // namespace qelt::lumen
