/*
 * Paints and measures the toolbar's controls, its dark lists, the context menus and the tooltips.
 * Body colours come from the component being painted, sizes from the scale or the component's
 * height, and the shared drawing functions receive both. Methods come in pairs that must agree:
 * the one that measures a menu item or a tooltip has to use the same font and wrapping as the one
 * that paints it. Painting a toolbar combo box also stores a colour in the look-and-feel, for the
 * list that opens later.
 */
#include "qelt/editor/lookandfeel/ToolbarLookAndFeel.h"
#include "qelt/editor/lookandfeel/Colours.h"
#include "qelt/editor/lookandfeel/Drawing.h"

namespace qelt
{

// Black at a third of full opacity, as 0x55 is 85 of 255. Labels and check box texts reuse only
// the colour.
static const TextShadow buttonShadow { juce::Colour (0x55000000), 1, 1 };

// Sizes an item from its font, with one item height of free space on each side of the text: a font
// height of 14 gives a height of 21, and a text 60 wide then gives a width of 60 + 42 = 102. For
// items with text standardHeight is not read here; it counts only if the caller has already
// limited the font to it.
static void getMenuItemSize (const juce::Font& font, const juce::String& text, bool isSeparator, int standardHeight,
                             int& width, int& height)
{
    if (isSeparator)
    {
        width = 50;
        // Half a standard item, rounded down, so 23 gives 11. Without a standard height it is 10.
        height = standardHeight > 0 ? standardHeight / 2 : 10;
    }
    else
    {
        height = juce::roundToInt (1.5f * font.getHeight());
        width = font.getStringWidth (text) + 2 * height;
    }
}

// Keeps the height and sets the width, so calling it again changes nothing unless the text or the
// height has changed.
static void fitWidthToText (juce::ToggleButton& button)
{
    const int height = button.getHeight();
    // The font follows the button's height, not the scale: a height of 20 gives 12, and from 22
    // upwards the limit of 13 holds.
    const auto font = getRegularFont (juce::jmin (13.0f, 0.6f * float (height)));
    // The room beside the text grows with the height up to 24, plus 8: a button 20 high gets 28
    // pixels more than its text, one 30 high gets 32.
    button.setSize (font.getStringWidth (button.getButtonText()) + juce::jmin (24, height) + 8, height);
}

//==============================================================================
LookAndFeelToolbar::LookAndFeelToolbar()
{
    // These are defaults. A colour set on a component itself wins, because Component::findColour
    // looks there first.
    setToolbarColours (*this);
}

// Builds the body from three rounded boxes, each covering most of the one before, so their order
// matters. On a component of 60 x 24 they span x 1 to 59 and y 1 to 24, then x 1 to 57 and y 1 to
// 23, then x 2 to 58 and y 2 to 23. What stays visible of the first is a dark edge at the right
// and bottom, and of the second a bright edge at the left and top.
void LookAndFeelToolbar::drawButtonShape (juce::Graphics& g, const juce::Component& component, bool isDown) const
{
    // The same id is asked of toggle buttons and combo boxes, so setting it on any of these
    // components recolours its body.
    const auto body = component.findColour (juce::TextButton::buttonColourId);
    const float pressed = isDown ? 0.7f : 1.0f, enabled = component.isEnabled() ? 1.0f : 0.5f;
    const auto w = float (component.getWidth()), h = float (component.getHeight());
    // The factors multiply: the top of the face has 0.64 of the body's brightness, 0.448 when
    // pressed, and 0.224 when also disabled.
    const auto shade = [&] (float factor) { return body.withMultipliedBrightness (factor * pressed * enabled); };

    setVerticalGradient (g, dimIfDisabled (body.withMultipliedBrightness (0.52f * pressed), component), 1,
                         shade (0.34f), h - 1);
    g.fillRoundedRectangle (1, 1, w - 2, h - 1, 3 * scale);

    // The brightest layer. The next one starts a pixel further right and down, which leaves this
    // one as a line of light.
    setVerticalGradient (g, shade (1.0f), 1, shade (0.7f), h - 3);
    g.fillRoundedRectangle (1, 1, w - 4, h - 2, 3 * scale);

    setVerticalGradient (g, shade (0.64f), 2, shade (0.36f), h - 3);
    g.fillRoundedRectangle (2, 2, w - 4, h - 3, 3 * scale);
}

// The colour that JUCE passes depends on the toggle state, but it is ignored: a text button looks
// pressed only while it is held down.
void LookAndFeelToolbar::drawButtonBackground (juce::Graphics& g, juce::Button& button, const juce::Colour&, bool,
                                               bool isDown)
{
    drawButtonShape (g, button, isDown);
}

void LookAndFeelToolbar::drawButtonText (juce::Graphics& g, juce::TextButton& button, bool, bool)
{
    g.setFont (getTextFont());
    drawShadowedText (g, button.getButtonText(), getButtonTextArea (button), getButtonTextColour (button),
                      buttonShadow);
}

void LookAndFeelToolbar::drawToggleButton (juce::Graphics& g, juce::ToggleButton& button, bool, bool isDown)
{
    // JUCE draws no background for toggle buttons, so the body is painted here. A button that is
    // on stays pressed, and holding it down then changes nothing.
    drawButtonShape (g, button, isDown || button.getToggleState());
    g.setFont (getTextFont());
    drawShadowedText (g, button.getButtonText(), getButtonTextArea (button), getButtonTextColour (button),
                      buttonShadow);
}

void LookAndFeelToolbar::changeToggleButtonWidthToFitText (juce::ToggleButton& button)
{
    fitWidthToText (button);
}

// Both letters share one text area and are moved apart from its centre. The caller chooses the
// bright one; the button's toggle state is not read.
void LookAndFeelToolbar::drawStateButton (juce::Graphics& g, const juce::Button& button, bool isDown, bool showsB) const
{
    const auto bright = dimIfDisabled (juce::Colours::white, button);
    const auto dim = dimIfDisabled (juce::Colour (0x7fffffff), button);
    const auto area = getButtonTextArea (button);

    drawButtonShape (g, button, isDown);
    g.setFont (getTextFont());
    // Negated after rounding, so that both letters move equally far: at 1.5 scaled (5) is 8, while
    // scaled (-5) would be -7.
    drawShadowedText (g, "A", area.translated (-scaled (5), 0), showsB ? dim : bright,
                      { buttonShadow.colour, showsB ? 0 : 1, 1 });
    drawShadowedText (g, "B", area.translated (scaled (5), 0), showsB ? bright : dim, buttonShadow);
}

void LookAndFeelToolbar::fillTextEditorBackground (juce::Graphics& g, int width, int height, juce::TextEditor& editor)
{
    g.setColour (editor.findColour (juce::TextEditor::backgroundColourId));
    g.fillRoundedRectangle (0, 0, float (width), float (height), 2);
}

void LookAndFeelToolbar::drawTextEditorOutline (juce::Graphics& g, int width, int height, juce::TextEditor& editor)
{
    // The class name is needed: it passes over the V4 outline, and without it the method would
    // call itself without end.
    LookAndFeel_V2::drawTextEditorOutline (g, width, height, editor);
}

void LookAndFeelToolbar::drawLabel (juce::Graphics& g, juce::Label& label)
{
    g.fillAll (label.findColour (juce::Label::backgroundColourId));

    // The label's editor shows the text during editing; painting it here too would put a second
    // copy beneath.
    if (label.isBeingEdited())
        return;

    // The label's own font is not used, so Label::setFont has no effect on the painted text.
    const auto font = getTextFont();
    g.setFont (font);
    drawShadowedText (g, label.getText(), label.getLocalBounds(),
                      dimIfDisabled (label.findColour (juce::Label::textColourId), label),
                      { dimIfDisabled (buttonShadow.colour, label), 0, 0 },
                      label.getJustificationType(), getLinesThatFit (label, font), label.getMinimumHorizontalScale());
}

void LookAndFeelToolbar::drawComboBox (juce::Graphics& g, int, int, bool, int, int, int, int, juce::ComboBox& box)
{
    // Drawn as not pressed even while the list is open. The positions that JUCE passes for an
    // arrow button are ignored.
    drawButtonShape (g, box, false);

    // The list that the box opens asks the look-and-feel, not the box.
    setColour (juce::PopupMenu::backgroundColourId, box.findColour (juce::PopupMenu::backgroundColourId));
}

void LookAndFeelToolbar::positionComboBoxText (juce::ComboBox& box, juce::Label& label)
{
    // Leaves 8 scaled pixels on each side: at 1.5 a box 100 wide gets a label from 12 to 88. JUCE
    // calls this when the box is resized, not when it is repainted, so a new scale needs a new
    // layout.
    label.setBounds (scaled (8), 1, box.getWidth() - scaled (16), box.getHeight() - 2);
    label.setFont (getTextFont());
}

void LookAndFeelToolbar::drawPopupMenuBackground (juce::Graphics& g, int width, int height)
{
    drawMenuBackground (g, *this, width, height, juce::Colour (0x33ffffff));
}

void LookAndFeelToolbar::drawPopupMenuItem (juce::Graphics& g, const juce::Rectangle<int>& area, bool isSeparator,
                                            bool isActive, bool isHighlighted, bool isTicked, bool hasSubMenu,
                                            const juce::String& text, const juce::String& shortcut,
                                            const juce::Drawable* icon, const juce::Colour* colour)
{
    if (isSeparator)
        drawMenuSeparator (g, area.reduced (scaled (15), 0), juce::Colour (0x33000000), juce::Colour (0x22ffffff));
    else
        drawMenuItem (g, *this, area, { isActive, isHighlighted, isTicked, hasSubMenu, text, shortcut, icon, colour },
                      { getTextFont(), getRegularFont (11 * scale), scaled (4), scaled (3) });
}

void LookAndFeelToolbar::drawPopupMenuUpDownArrow (juce::Graphics& g, int width, int height, bool isUpArrow)
{
    drawMenuScrollArrow (g, *this, width, height, isUpArrow);
}

void LookAndFeelToolbar::getIdealPopupMenuItemSize (const juce::String& text, bool isSeparator, int standardHeight,
                                                    int& width, int& height)
{
    // The font must stay the one that drawPopupMenuItem uses, or texts won't fit the width
    // measured here. Only separators follow standardHeight.
    getMenuItemSize (getTextFont(), text, isSeparator, standardHeight, width, height);
}

// Used for measuring and for painting, so the lines break at the same places in both. They wrap at
// 360, 450 or 540 pixels, depending on the scale.
juce::TextLayout LookAndFeelToolbar::layoutTooltip (const juce::String& text) const
{
    return layoutTooltipText (text, getRegularFont (13 * scale), findColour (juce::TooltipWindow::textColourId),
                              juce::Justification::centred, scaled (360));
}

juce::Rectangle<int> LookAndFeelToolbar::getTooltipBounds (const juce::String& text, juce::Point<int> mouse,
                                                           juce::Rectangle<int>)
{
    // The tip starts 10 scaled pixels right of and below the mouse. The margins are added after
    // the text size is cut to whole pixels: at scale 1 a text 120.7 wide gives 136.
    const auto layout = layoutTooltip (text);
    return { mouse.x + scaled (10), mouse.y + scaled (10),
             int (layout.getWidth()) + scaled (16), int (layout.getHeight()) + scaled (8) };
}

void LookAndFeelToolbar::drawTooltip (juce::Graphics& g, const juce::String& text, int width, int height)
{
    drawTooltipBox (g, *this, layoutTooltip (text), width, height);
}

//==============================================================================
void LookAndFeelToolbarAB::drawToggleButton (juce::Graphics& g, juce::ToggleButton& button, bool, bool isDown)
{
    // The class decides which letter is bright, here A; pressing the button changes only its body.
    drawStateButton (g, button, isDown, false);
}

void LookAndFeelToolbarBA::drawToggleButton (juce::Graphics& g, juce::ToggleButton& button, bool, bool isDown)
{
    drawStateButton (g, button, isDown, true);
}

void LookAndFeelToolbarSymbol::drawButtonText (juce::Graphics& g, juce::TextButton& button, bool isHighlighted,
                                               bool isDown)
{
    // Hovering lights up the symbol only if the button can be clicked.
    const bool isLit = button.getToggleState() || isDown || (isHighlighted && button.isEnabled());
    const juce::Rectangle area (scaled (1), scaled (1), button.getWidth() - scaled (2), button.getHeight());
    // Both alphas replace the colour's own: opaque when lit, otherwise 166 of 255, about 65
    // percent. The cast selects the overload that takes 0 to 255; a plain int would be ambiguous
    // between that one and the float one.
    const auto colour = isLit ? button.findColour (juce::TextButton::textColourOnId).withAlpha (1.0f)
                              : button.findColour (juce::TextButton::textColourOffId).withAlpha (juce::uint8 (166));

    // Half the button's height, up to a limit that grows with the scale: at scale 1 a height of 24
    // gives 12 and a height of 40 gives 18.
    g.setFont (getSymbolFont (juce::jmin (0.5f * float (button.getHeight()), 18 * scale)));
    // The shadow of a lit symbol is fully transparent.
    drawShadowedText (g, button.getButtonText(), area, colour, { juce::Colour (isLit ? 0u : 0x26000000u), 1, 1 });
}

void LookAndFeelToolbarSymbol::drawToggleButton (juce::Graphics& g, juce::ToggleButton& button, bool, bool isDown)
{
    const auto& text = button.getButtonText();
    // The size depends on the symbol, and the comparisons need the whole text to be that one
    // symbol. At 1.25 a heart is drawn at 12.5 and a square at 16.25.
    const float height = isArrowSymbol (text) || text == toText (Symbol::heart) ? 10.0f
                       : text == toText (Symbol::square) ? 13.0f : 12.4f;

    // Unlike in the base class, a button that is on doesn't stay pressed.
    drawButtonShape (g, button, isDown);
    g.setFont (getSymbolFont (height * scale));
    drawShadowedText (g, text, getButtonTextArea (button), getButtonTextColour (button),
                      { juce::Colour (0x99000000), 1, 1 });
}

//==============================================================================
LookAndFeelContextMenu::LookAndFeelContextMenu()
{
    setBaseColours (*this);
}

// The margin beside the text is smaller where the button joins a neighbour. With a font height of
// 14, a button of 100 x 24 has a cornerSize of 12: a free side gets min (8, 2 + 6) = 8 pixels, a
// connected one min (8, 2 + 3) = 5.
void LookAndFeelContextMenu::drawButtonText (juce::Graphics& g, juce::TextButton& button, bool, bool)
{
    const auto font = getContextMenuFont();
    const int cornerSize = juce::jmin (button.getWidth(), button.getHeight()) / 2;
    const auto getMargin = [&] (bool isConnected)
    {
        return juce::jmin (juce::roundToInt (0.6f * font.getHeight()), 2 + cornerSize / (isConnected ? 4 : 2));
    };

    auto area = getButtonTextArea (button).withLeft (getMargin (button.isConnectedOnLeft()));
    area.setRight (button.getWidth() - getMargin (button.isConnectedOnRight()));
    g.setFont (font);
    drawShadowedText (g, button.getButtonText(), area, getButtonTextColour (button), buttonShadow);
}

void LookAndFeelContextMenu::drawToggleButton (juce::Graphics& g, juce::ToggleButton& button, bool, bool)
{
    g.setFont (getRegularFont (13));
    // Keeps 26 pixels free on the left and 2 on the right, so in a button 120 wide the text spans
    // 26 to 118. No tick box is painted in that space.
    drawShadowedText (g, button.getButtonText(), { 26, 0, button.getWidth() - 28, button.getHeight() },
                      dimIfDisabled (button.findColour (juce::ToggleButton::textColourId), button),
                      { dimIfDisabled (buttonShadow.colour, button), 1, 1 }, juce::Justification::centredLeft, 10);
}

void LookAndFeelContextMenu::changeToggleButtonWidthToFitText (juce::ToggleButton& button)
{
    fitWidthToText (button);
}

juce::Font LookAndFeelContextMenu::getComboBoxFont (juce::ComboBox& box)
{
    // Follows the height of the box: 16 gives 13.6, and from 18 upwards the limit of 15 holds.
    return getRegularFont (juce::jmin (15.0f, 0.85f * float (box.getHeight())));
}

void LookAndFeelContextMenu::positionComboBoxText (juce::ComboBox& box, juce::Label& label)
{
    label.setBounds (box.getLocalBounds().reduced (1));
    label.setFont (getComboBoxFont (box));
}

// Keeps the font and the wrapping width of 200 in one place for getTooltipBounds and drawTooltip.
// Neither grows with the scale.
static juce::TextLayout layoutPlainTooltip (const juce::String& text, juce::Colour colour)
{
    return layoutTooltipText (text, getRegularFont (14), colour, juce::Justification::centred, 200);
}

juce::Rectangle<int> LookAndFeelContextMenu::getTooltipBounds (const juce::String& text, juce::Point<int>,
                                                               juce::Rectangle<int>)
{
    // Only the size is needed here, which the colour doesn't affect.
    const auto layout = layoutPlainTooltip (text, juce::Colours::black);
    return { int (layout.getWidth() + 6), int (layout.getHeight() + 6) };
}

void LookAndFeelContextMenu::drawTooltip (juce::Graphics& g, const juce::String& text, int width, int height)
{
    drawTooltipBox (g, *this, layoutPlainTooltip (text, findColour (juce::TooltipWindow::textColourId)), width, height);
}

//==============================================================================
void LookAndFeelContextMenu::drawPopupMenuBackground (juce::Graphics& g, int, int)
{
    g.fillAll (findColour (juce::PopupMenu::backgroundColourId));
}

void LookAndFeelContextMenu::drawPopupMenuItem (juce::Graphics& g, const juce::Rectangle<int>& area, bool isSeparator,
                                                bool isActive, bool isHighlighted, bool isTicked, bool hasSubMenu,
                                                const juce::String& text, const juce::String& shortcut,
                                                const juce::Drawable* icon, const juce::Colour* colour)
{
    // The font is fitted to the row's real height, and the shortcut's font is derived from the
    // fitted one, so both shrink together in low rows.
    const auto font = limitToMenuItem (getPopupMenuFont(), area.getHeight());

    if (isSeparator)
        drawMenuSeparator (g, area.reduced (4, 0), juce::Colour (0x20000000), juce::Colour (0x10ffffff));
    else
        drawMenuItem (g, *this, area, { isActive, isHighlighted, isTicked, hasSubMenu, text, shortcut, icon, colour },
                      { font, getShortcutFont (font), scaled (5), 3 });
}

void LookAndFeelContextMenu::drawPopupMenuSectionHeader (juce::Graphics& g, const juce::Rectangle<int>& area,
                                                         const juce::String& name)
{
    g.setFont (getBoldFont (14 * scale));
    g.setColour (findColour (juce::PopupMenu::headerTextColourId));
    // The text sits at the bottom of the upper four fifths: in an area 30 high it ends at 24,
    // which leaves 6 pixels above the first item.
    g.drawFittedText (name, area.getX() + scaled (4), area.getY(), area.getWidth() - scaled (8),
                      int (0.8f * float (area.getHeight())), juce::Justification::bottomLeft, 1);
}

void LookAndFeelContextMenu::drawPopupMenuUpDownArrow (juce::Graphics& g, int width, int height, bool isUpArrow)
{
    drawMenuScrollArrow (g, *this, width, height, isUpArrow);
}

void LookAndFeelContextMenu::getIdealPopupMenuItemSize (const juce::String& text, bool isSeparator, int standardHeight,
                                                        int& width, int& height)
{
    // The font is limited before measuring, as the item's width and height both follow from it.
    // drawPopupMenuItem applies the same limit with the height of the row.
    getMenuItemSize (limitToMenuItem (getPopupMenuFont(), standardHeight), text, isSeparator, standardHeight,
                     width, height);
}

} // namespace qelt
