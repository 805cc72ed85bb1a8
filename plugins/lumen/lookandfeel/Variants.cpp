/*
 * Paints variants of Lumen's look: buttons that resemble combo boxes, symbol buttons, plain
 * right-aligned captions and a knob lit from its centre. JUCE calls the overrides while it paints
 * a component; they take colours and state from that component and size much of the drawing by the
 * look's scale. Shared work sits in helpers: getPlotFill turns a colour into a fill for the
 * swatches, drawTextKeepingTail shortens long captions, and drawSymbolText serves both
 * LookAndFeelCustomSymbol and LookAndFeelArbiter.
 */
#include "lumen/lookandfeel/Variants.h"
#include "qelt/editor/lookandfeel/Colours.h"
#include "qelt/editor/lookandfeel/Drawing.h"

namespace qelt::lumen
{

/** A plain colour, or the run of colours of a spectrum marker across the area. */
static juce::FillType getPlotFill (juce::Colour colour, juce::Rectangle<float> area)
{
    const auto run = [&] (std::initializer_list<std::pair<double, juce::uint32>> stops)
    {
        // The two empty end colours only serve to get the geometry and must be cleared, or they
        // would mix with the stops. JUCE needs a colour at 0.0 and at 1.0, so each list starts and
        // ends there. With an area from x = 10 to 110, the middle stop of `warm` lands at x = 60.
        auto gradient = juce::ColourGradient::horizontal ({}, {}, area);
        gradient.clearColours();

        for (const auto& [position, argb] : stops)
            gradient.addColour (position, juce::Colour (argb));

        return gradient;
    };

    // The whole ARGB value must match, alpha included: a marker that was faded or brightened on
    // its way here is painted as a plain colour.
    switch (colour.getARGB())
    {
        case spectrumMarker::rainbow:   return run ({ { 0.0, 0xffff0000 }, { 0.33, 0xffffff00 }, { 0.66, 0xff40e0d0 },
                                                      { 1.0, 0xff0000ff } });
        case spectrumMarker::warm:      return run ({ { 0.0, 0xffff0000 }, { 0.5, 0xffffa500 }, { 1.0, 0xffffff00 } });
        case spectrumMarker::cold:      return run ({ { 0.0, 0xff008000 }, { 0.7, 0xff40e0d0 }, { 1.0, 0xff8a2be2 } });
        default:                        return colour;
    }
}

void drawStyleSwatch (juce::Graphics& g, juce::Rectangle<float> area, juce::Colour colour, PlotStyle style,
                      float lineInset, float cornerSize)
{
    // Gives the caller its own fill and opacity back, on the early return as well.
    const juce::Graphics::ScopedSaveState saved (g);
    g.setFillType (getPlotFill (colour, area));

    if (style != PlotStyle::xRay)
    {
        // Has to follow setFillType, which would replace the opacity. It sets the alpha instead of
        // multiplying it, so a plain colour's own alpha has no effect here. Styles other than line
        // and halfFill get 0.6.
        g.setOpacity (style == PlotStyle::line ? 1.0f : style == PlotStyle::halfFill ? 0.3f : 0.6f);
        g.fillRoundedRectangle (area.reduced (0.0f, style == PlotStyle::line ? lineInset : 0.0f), cornerSize);
        return;
    }

    // Row by row, since the colours may already run across.
    const auto rows = area.toNearestInt();

    for (int row = 0; row < rows.getHeight(); ++row)
    {
        // Depth is taken at the middle of a row. With 10 rows, row 0 has depth 0.05 and opacity
        // 0.91, row 4 has 0.45 and 0.275, and row 9 has 0.95 and 0.025. Both ramps meet at 0.3, so
        // there is no visible step at 0.4. An area without rows skips the loop, and with it the
        // division by 0.
        const float depth = (float (row) + 0.5f) / float (rows.getHeight());
        g.setOpacity (depth < 0.4f ? juce::jmap (depth, 0.0f, 0.4f, 1.0f, 0.3f)
                                   : juce::jmap (depth, 0.4f, 1.0f, 0.3f, 0.0f));
        g.fillRect (rows.withHeight (1).translated (0, row));
    }
}

// Draws in the current colour, so callers set it first. Text that is too wide is split: its last
// characters stand at the right edge, and the rest is cut with an ellipsis in the space left of
// them. With a tail of 6, "Compressor Right" becomes "Compressor" and "Right", as the space is
// trimmed off. Text no longer than the tail has an empty first part.
void drawTextKeepingTail (juce::Graphics& g, const juce::String& text, const juce::Font& font,
                          juce::Rectangle<float> area, int tailLength)
{
    const bool fits = font.getStringWidthFloat (text) <= area.getWidth();
    const auto tail = fits ? juce::String() : text.getLastCharacters (tailLength).trim();

    g.setFont (font);
    g.drawText (tail, area, juce::Justification::centredRight);
    g.drawText (fits ? text : text.dropLastCharacters (tailLength),
                area.withTrimmedRight (font.getStringWidthFloat (tail)), juce::Justification::centredLeft);
}

//==============================================================================
static constexpr int captionTailLength = 6;

void LookAndFeelComboButton::drawButtonBackground (juce::Graphics& g, juce::Button& button, const juce::Colour&, bool,
                                                   bool)
{
    // Ignores the highlighted and pressed states, so the field looks the same in both.
    drawComboField (g, button);
}

void LookAndFeelComboButton::drawButtonText (juce::Graphics& g, juce::TextButton& button, bool, bool)
{
    // Starts 7 from the left and leaves 23 - 7 = 16 free on the right, before scaling. The
    // negative top lifts the caption by one unit.
    const juce::Rectangle area (scaled (7), -scaled (1), button.getWidth() - scaled (23), button.getHeight());
    g.setColour (fadeIfDisabled (button.findColour (juce::ComboBox::textColourId), button));
    drawTextKeepingTail (g, button.getButtonText(), getSemiBoldFont (16 * scale), area.toFloat(), captionTailLength);
}

void LookAndFeelComboButtonRight::drawButtonText (juce::Graphics& g, juce::TextButton& button, bool isHighlighted,
                                                  bool isDown)
{
    // Affects only the shadow, which goes from alpha 0x26 to 0x4c. Hovering over a disabled button
    // does not count.
    const bool isLit = button.getToggleState() || isDown || (isHighlighted && button.isEnabled());
    g.setFont (getSemiBoldFont (16 * scale));
    drawShadowedText (g, button.getButtonText(),
                      { scaled (8), scaled (2), button.getWidth() - scaled (26), button.getHeight() - scaled (6) },
                      fadeIfDisabled (button.findColour (juce::ComboBox::textColourId), button),
                      { juce::Colour (isLit ? 0x4c000000 : 0x26000000), 1, 1 }, juce::Justification::centredRight, 1,
                      1.0f);
}

void LookAndFeelColourComboButton::drawButtonText (juce::Graphics& g, juce::TextButton& button, bool, bool)
{
    // At scale 1, an 80 x 30 button gets a chip from x = 6 to 64 that is 14 high, so the corner
    // size of 7 rounds its ends fully. The fill and the shape must use the same area for a
    // spectrum run to span the chip exactly.
    const auto area = button.getLocalBounds().toFloat().reduced (11 * scale, 8 * scale).translated (-5 * scale, 0.0f);
    g.setFillType (getPlotFill (button.findColour (juce::TextButton::textColourOnId), area));
    g.fillRoundedRectangle (area, 7 * scale);
}

void LookAndFeelStyleComboButton::drawButtonText (juce::Graphics& g, juce::TextButton& button, bool, bool)
{
    const auto area = button.getLocalBounds().toFloat().reduced (11 * scale, 8 * scale).translated (-6 * scale, 0.0f);
    g.setColour (button.findColour (juce::TextButton::textColourOnId));
    g.fillRoundedRectangle (area, float (scaled (1)));
}

void LookAndFeelStyleComboButton::drawComboBox (juce::Graphics& g, int, int, bool, int, int, int, int,
                                                juce::ComboBox& box)
{
    drawComboField (g, box);

    // The index is -1 while nothing is selected, and then only the field is drawn. Otherwise it is
    // cast to PlotStyle, so the items of the box must be in the order of that enum. In a box 30
    // high at scale 1 the swatch is 12 high, and the line style insets it by 3 above and below to
    // 6.
    if (box.getSelectedItemIndex() >= 0)
        drawStyleSwatch (g,
                         box.getLocalBounds().toFloat().reduced (11 * scale, 9 * scale).translated (-5 * scale, 0.0f),
                         box.findColour (juce::TextButton::textColourOnId), PlotStyle (box.getSelectedItemIndex()),
                         3 * scale, scale);
}

//==============================================================================
void LookAndFeelComboButtonRightSmall::drawButtonText (juce::Graphics& g, juce::TextButton& button, bool, bool)
{
    const juce::Rectangle area (scaled (8), 0, button.getWidth() - scaled (24), button.getHeight());
    g.setColour (fadeIfDisabled (button.findColour (juce::ComboBox::textColourId), button));
    drawTextKeepingTail (g, button.getButtonText(), getSmallFont(), area.toFloat(), captionTailLength);
}

void LookAndFeelComboButtonRightSmall::drawToggleButton (juce::Graphics& g, juce::ToggleButton& button, bool,
                                                         bool isDown)
{
    const int top = (button.getHeight() - scaled (16)) / 2;
    const juce::Rectangle box (0.0f, float (top), 16 * scale, 16 * scale);
    // JUCE limits a corner to half the side, so for a radio button 20 high the 10 is cut to 8 and
    // the 16 wide box becomes a circle. Buttons outside a radio group keep slightly rounded
    // squares.
    const float cornerSize = button.getRadioGroupId() > 0 ? float (button.getHeight() / 2) : 4 * scale;
    const auto colour = button.findColour (juce::TextButton::buttonColourId).darker (isDown ? 0.2f : 0.0f);

    // The brighter layer fills the whole box and the body is laid over it one unit smaller, which
    // leaves the outer edge visible as a rim.
    g.setColour (colour.withMultipliedBrightness (1.9f).withAlpha (0.4f));
    g.fillRoundedRectangle (box, cornerSize);
    g.setColour (colour.withAlpha (0.8f));
    g.fillRoundedRectangle (box.reduced (scale), cornerSize);

    // Must be set before the mark is drawn, since the mark takes the current colour, as does the
    // caption after it.
    g.setColour (fadeIfDisabled (button.findColour (juce::ToggleButton::textColourId), button));
    drawToggleMark (g, button, box.toNearestInt());
    g.setFont (getSmallFont());
    // The caption is centred on the box: in a button 24 high at scale 1 the box spans 4 to 20 and
    // the text 5 to 19.
    g.drawFittedText (button.getButtonText(), scaled (24), top + scaled (1), button.getWidth() - scaled (24) - 1,
                      button.getHeight() - 2 * top - scaled (2), juce::Justification::centredLeft, 1);
}

void LookAndFeelComboButtonRightSmall::positionComboBoxText (juce::ComboBox& box, juce::Label& label)
{
    // Has to run first: the x position and size it leaves are kept, and only the y position is
    // replaced.
    LookAndFeelComboButton::positionComboBoxText (box, label);
    label.setTopLeftPosition (label.getX(), scaled (1));
}

void LookAndFeelComboButtonRightSmall::drawLabel (juce::Graphics& g, juce::Label& label)
{
    g.setColour (fadeIfDisabled (label.findColour (juce::Label::textColourId), label));
    g.setFont (getSmallFont());
    // Uses the small font whatever font the label holds. Text too wide for its one line is
    // squeezed to no less than 80 % of its width before it is shortened.
    g.drawFittedText (label.getText(), scaled (4), 0, label.getWidth() - scaled (8), label.getHeight(),
                      label.getJustificationType(), 1, 0.8f);
}

//==============================================================================
void LookAndFeelCustomSymbol::drawSymbolText (juce::Graphics& g, const juce::Button& button, bool isHighlighted,
                                              bool isDown, float height, juce::uint8 idleAlpha) const
{
    const bool isLit = button.getToggleState() || isDown;
    // The casts keep the chosen value a uint8, so that withAlpha reads it as 0 to 255 and not as a
    // float from 0.0 to 1.0. On or pressed wins over hovered, and idleAlpha applies when none of
    // these holds.
    const auto colour = button.findColour (isLit ? juce::TextButton::textColourOnId : juce::TextButton::textColourOffId)
                            .withAlpha (isLit ? juce::uint8 (0xff) : isHighlighted ? juce::uint8 (0xe6) : idleAlpha);
    const bool hasShadow = ! isLit && ! (isHighlighted && button.isEnabled());

    g.setFont (getSymbolFont (height));
    drawShadowedText (g, button.getButtonText(),
                      { scaled (2), scaled (1) + (isDown ? scaled (1) : 0), button.getWidth() - scaled (4),
                        button.getHeight() - scaled (4) },
                      colour, { juce::Colour (hasShadow ? 0x26000000u : 0u), 1, 1 });
}

void LookAndFeelCustomSymbol::drawButtonText (juce::Graphics& g, juce::TextButton& button, bool isHighlighted,
                                              bool isDown)
{
    // The symbol grows with the button up to a limit: at scale 1 a height of 30 gives 12.5, and
    // from about 41 on it stays at 17.
    drawSymbolText (g, button, isHighlighted, isDown, juce::jmin (float (button.getHeight()) / 2.4f, 17 * scale), 0x7f);
}

void LookAndFeelCustomSymbol::drawToggleButton (juce::Graphics& g, juce::ToggleButton& button, bool isHighlighted,
                                                bool isDown)
{
    const auto getBodyColour = [&] (int id)
    {
        // Pressed wins over hovered. Disabling scales the alpha instead of setting it, so a
        // transparent colour stays transparent.
        const auto colour = button.findColour (id);
        return (isDown ? colour.darker (0.2f) : isHighlighted ? colour.brighter (0.2f) : colour)
            .withMultipliedAlpha (button.isEnabled() ? 1.0f : 0.2f);
    };

    const bool isOn = button.getToggleState();
    // A transparent "on" colour marks a toggle without a rim. Its symbol is also larger: 20
    // instead of 16 in a button 32 high.
    const bool hasRim = ! button.findColour (juce::TextButton::buttonOnColourId).isTransparent();
    const auto body = getBodyColour (isOn ? juce::TextButton::buttonOnColourId : juce::TextButton::buttonColourId);
    const auto area = button.getLocalBounds().toFloat();
    const float cornerSize = float (button.getHeight() / 2);

    // Three shapes are stacked from the outside in, each one pixel smaller, so the order matters:
    // a dark rim, a slightly brighter edge, then the body.
    g.setColour (juce::Colours::black.withAlpha (hasRim ? 0.3f : 0.0f));
    g.fillRoundedRectangle (area, cornerSize);
    g.setColour (body.brighter (0.1f));
    g.fillRoundedRectangle (area.reduced (1), cornerSize);
    g.setColour (body);
    g.fillRoundedRectangle (area.reduced (2), cornerSize);

    const auto text = button.findColour (isOn ? juce::TextButton::textColourOnId : juce::TextButton::textColourOffId);
    // At full strength this gives black for light text and white for dark text. The white shadow
    // is used at 0.5 and the black one at 0.2; on a disabled button these fall to 0.1 and 0.04.
    const auto shadow = text.contrasting (1.0f);
    g.setFont (getSymbolFont (float (button.getHeight()) / (hasRim ? 2.0f : 1.6f)));
    drawShadowedText (g, button.getButtonText(), button.getLocalBounds().reduced (1, 0), fadeIfDisabled (text, button),
                      { shadow.withMultipliedAlpha ((shadow.getBrightness() > 0.5f ? 0.5f : 0.2f)
                                                    * (button.isEnabled() ? 1.0f : 0.2f)), 0, 1 });
}

juce::Font LookAndFeelCustomSymbol::getLabelFont (juce::Label&)
{
    // Supplies the typeface only. When the label is painted, drawLabel chooses the height itself
    // from the label's height, for example 20 for a label 24 high at scale 1.
    return juce::Font (getSymbolTypeface());
}

void LookAndFeelCustomSymbol::drawLabel (juce::Graphics& g, juce::Label& label)
{
    const int left = label.getBorderSize().getLeft();
    g.setFont (getSymbolFont (float (label.getHeight()) - 4 * scale));
    g.setColour (fadeIfDisabled (label.findColour (juce::Label::textColourId), label));
    // The left border is taken off both sides, so centred symbols stay centred even if the right
    // border differs.
    g.drawText (label.getText(), left, 0, label.getWidth() - 2 * left, label.getHeight() - scaled (2),
                label.getJustificationType(), true);
}

//==============================================================================
void LookAndFeelArbiter::drawButtonBackground (juce::Graphics& g, juce::Button& button, const juce::Colour&,
                                               bool isHighlighted, bool isDown)
{
    drawButtonShape (g, button, isHighlighted, isDown, 13);
}

void LookAndFeelArbiter::drawButtonText (juce::Graphics& g, juce::TextButton& button, bool isHighlighted, bool isDown)
{
    // Larger and fainter when idle than in the base look: a button 30 high gives 15 instead of
    // 12.5, and the limit at scale 1 is 18, reached at a height of 36.
    drawSymbolText (g, button, isHighlighted, isDown, juce::jmin (float (button.getHeight()) / 2, 18 * scale), 0x59);
}

//==============================================================================
LookAndFeelNakedButton::LookAndFeelNakedButton()
{
    // Comes first so that the colours listed below win where both set the same id.
    setBaseColours (*this);
    setColours (*this, {
        { juce::Label::textWhenEditingColourId,             0xffffffff },
        { juce::PopupMenu::backgroundColourId,              0xff151515 },
        { juce::PopupMenu::textColourId,                    0xffffffff },
        { juce::PopupMenu::headerTextColourId,              0x66ffffff },
        { juce::PopupMenu::highlightedTextColourId,         0xffffffff },
        { juce::PopupMenu::highlightedBackgroundColourId,   0xff323232 },
    });
}

void LookAndFeelNakedButton::drawButtonText (juce::Graphics& g, juce::TextButton& button, bool, bool)
{
    g.setFont (getRegularFont (14));
    g.setColour (button.findColour (juce::TextButton::textColourOnId));
    g.drawFittedText (button.getButtonText(), getButtonTextArea (button), juce::Justification::right, 2);
}

void LookAndFeelNakedButton::drawComboBox (juce::Graphics& g, int, int, bool, int, int, int, int, juce::ComboBox& box)
{
    // Draws the arrow alone, so the box has no field behind its text.
    drawComboArrow (g, box);
}

void LookAndFeelNakedButton::drawLabel (juce::Graphics& g, juce::Label& label)
{
    g.setFont (getBoldFont (15.5f * scale));
    drawShadowedText (g, label.getText(), label.getLocalBounds(),
                      fadeIfDisabled (label.findColour (juce::Label::textColourId), label),
                      { fadeIfDisabled (juce::Colour (0x80000000), label), scaled (1), scaled (1) },
                      label.getJustificationType(), 1, 1.0f);
}

juce::Label* LookAndFeelNakedButton::createSliderTextBox (juce::Slider& slider)
{
    // Starts from the label of the main look and changes only what differs; the slider that asked
    // for it takes ownership.
    auto* label = LookAndFeelCustom::createSliderTextBox (slider);
    label->setFont (getRegularFont (14 * scale));
    label->setJustificationType (juce::Justification::left);
    label->setColour (juce::TextEditor::textColourId, slider.findColour (juce::Slider::textBoxTextColourId));

    // Without colours of its own, the label looks these up in its look and feel, where the
    // constructor sets the text colour for editing. The ids come from different enums, so the
    // casts give the list a single type.
    for (const int id : { int (juce::Label::textWhenEditingColourId), int (juce::Label::backgroundWhenEditingColourId),
                          int (juce::TextEditor::highlightedTextColourId) })
        label->removeColour (id);

    label->setSize (scaled (50), scaled (20));
    return label;
}

void LookAndFeelNakedButtonSymbol::drawButtonText (juce::Graphics& g, juce::TextButton& button, bool isHighlighted,
                                                   bool isDown)
{
    const auto text = button.getButtonText();
    // Carets are recognised by their text and keep a fixed size of 16 units. Other symbols follow
    // the button: a height of 24 gives 20.
    const bool isCaret = text == toText (Symbol::caretUp) || text == toText (Symbol::caretDown);
    const bool isLit = isHighlighted || isDown;

    g.setFont (getSymbolFont (isCaret ? 16 * scale : float (button.getHeight()) / 1.2f));
    g.setColour (isLit ? button.findColour (juce::TextButton::textColourOnId).withMultipliedAlpha (0.9f)
                       : button.findColour (juce::TextButton::textColourOffId).withMultipliedAlpha (0.6f));
    // Ellipses are turned off, so a symbol that is too wide is not replaced by dots.
    g.drawText (text, button.getLocalBounds().reduced (1, 0), juce::Justification::centredRight, false);
}

//==============================================================================
void LookAndFeelGRSlider::drawRotarySlider (juce::Graphics& g, int x, int y, int width, int height, float, float, float,
                                            juce::Slider& slider)
{
    // The position and angles passed in are not used; the slider itself is handed on. Lighting
    // from the centre means that with a range of 0 to 10 the value 5 lights nothing, 0 lights the
    // left side and 10 the right.
    drawRotaryKnob (g, { x, y, width, height }, slider, KnobArcStyle::fromCentre);
}

} // namespace qelt::lumen
