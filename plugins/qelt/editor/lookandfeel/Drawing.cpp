/*
 * Paints the small pieces that the look-and-feels share: symbols, shadowed text, menu rows,
 * tooltips and shaded edges. The functions keep no state of their own. What passes between them is
 * the graphics context, whose font and colour some expect to be set beforehand and many leave
 * changed. Menu and tooltip colours are looked up in the look-and-feel that is passed in. Heights
 * must arrive scaled, since nothing here applies a scale.
 */
#include "qelt/editor/lookandfeel/Drawing.h"

namespace qelt
{

juce::String toText (Symbol symbol)
{
    return juce::String::charToString (juce::juce_wchar (symbol));
}

bool isArrowSymbol (const juce::String& text)
{
    // Index 0 of an empty string reads the terminator, 0, so such a text is no arrow. The
    // comparison relies on the four arrows having consecutive code points, 0xf060 to 0xf063;
    // caretUp lies outside them and is tested by itself.
    const auto symbol = Symbol (text[0]);
    return text.length() == 1
        && (symbol == Symbol::caretUp || (symbol >= Symbol::arrowLeft && symbol <= Symbol::arrowDown));
}

juce::Font getSymbolFont (float height)
{
    return juce::Font (getSymbolTypeface()).withHeight (height);
}

void drawSymbolGlyph (juce::Graphics& g, Symbol symbol, float height, juce::Rectangle<float> area)
{
    g.setFont (getSymbolFont (height));
    g.drawText (toText (symbol), area, juce::Justification::centred, false);
}

//==============================================================================
juce::Colour dimIfDisabled (juce::Colour colour, const juce::Component& component)
{
    // isEnabled is also false when a parent is disabled, so disabling a panel dims what lies on
    // it. The alpha is multiplied, not set: 0x80 ends at 0x40.
    return component.isEnabled() ? colour : colour.withMultipliedAlpha (0.5f);
}

juce::Colour getButtonTextColour (const juce::Button& button)
{
    const int id = button.getToggleState() ? juce::TextButton::textColourOnId : juce::TextButton::textColourOffId;
    return dimIfDisabled (button.findColour (id), button);
}

juce::Rectangle<int> getButtonTextArea (const juce::Button& button)
{
    // A button 10 high gets a margin of 3, and one 30 high gets the limit of 4 instead of 9.
    return button.getLocalBounds().reduced (1, juce::jmin (4, button.proportionOfHeight (0.3f)));
}

void drawShadowedText (juce::Graphics& g, const juce::String& text, juce::Rectangle<int> area, juce::Colour colour,
                       TextShadow shadow, juce::Justification justification, int maximumLines,
                       float minimumHorizontalScale)
{
    // The shadow goes first so that the text covers it. Both calls fit the text into areas of
    // equal size, so line breaks and squeezing agree and the copies stay aligned.
    g.setColour (shadow.colour);
    g.drawFittedText (text, area.translated (shadow.dx, shadow.dy), justification, maximumLines,
                      minimumHorizontalScale);
    g.setColour (colour);
    g.drawFittedText (text, area, justification, maximumLines, minimumHorizontalScale);
}

int getLinesThatFit (const juce::Label& label, const juce::Font& font)
{
    // A label 40 high holds 2 lines of a font 15 high; one 10 high gives 0, raised to 1 so that
    // its text is still drawn.
    return juce::jmax (1, int (float (label.getHeight()) / font.getHeight()));
}

void setVerticalGradient (juce::Graphics& g, juce::Colour top, float topY, juce::Colour bottom, float bottomY)
{
    g.setGradientFill (juce::ColourGradient::vertical (top, topY, bottom, bottomY));
}

void fillTriangle (juce::Graphics& g, juce::Point<float> a, juce::Point<float> b, juce::Point<float> c)
{
    juce::Path triangle;
    triangle.addTriangle (a, b, c);
    g.fillPath (triangle);
}

void fillDownArrow (juce::Graphics& g, juce::Rectangle<float> area)
{
    fillTriangle (g, area.getTopLeft(), area.getTopRight(), { area.getCentreX(), area.getBottom() });
}

//==============================================================================
void drawMenuItem (juce::Graphics& g, juce::LookAndFeel& lookAndFeel, juce::Rectangle<int> area, const MenuItem& item,
                   const MenuItemStyle& style)
{
    auto rest = area.reduced (1);
    g.setColour (item.textColour != nullptr ? *item.textColour
                                            : lookAndFeel.findColour (juce::PopupMenu::textColourId));

    if (item.isHighlighted)
    {
        g.setColour (lookAndFeel.findColour (juce::PopupMenu::highlightedBackgroundColourId));
        g.fillRect (rest);
        g.setColour (lookAndFeel.findColour (juce::PopupMenu::highlightedTextColourId));
    }

    // Must follow the colours above: setOpacity changes the alpha of the current colour, and a
    // later setColour would undo it. The tick, the arrow and both texts are then faint.
    if (! item.isActive)
        g.setOpacity (0.3f);

    // The column comes off the row even without an icon or tick, so that the texts of a menu line
    // up. A row 22 high leaves 20 after the margin, and the column is 25 wide.
    const auto iconArea = rest.removeFromLeft (rest.getHeight() * 5 / 4).reduced (style.iconInset).toFloat();

    if (item.icon != nullptr)
    {
        item.icon->drawWithin (g, iconArea,
                               juce::RectanglePlacement::centred | juce::RectanglePlacement::onlyReduceInSize, 1.0f);
    }
    else if (item.isTicked)
    {
        const auto tick = lookAndFeel.getTickShape (1.0f);
        g.fillPath (tick, tick.getTransformToScaleToFit (iconArea, true));
    }

    if (item.hasSubMenu)
    {
        // With an ascent of 15 the arrow is 9 high and 5.4 wide. A strip 9 wide is taken off the
        // row for it, so the texts end before it.
        const float size = 0.6f * lookAndFeel.getPopupMenuFont().getAscent();
        const auto x = float (rest.removeFromRight (int (size)).getX()), y = float (rest.getCentreY());
        fillTriangle (g, { x, y - size / 2 }, { x, y + size / 2 }, { x + 0.6f * size, y });
    }

    rest.removeFromRight (style.rightMargin);
    g.setFont (style.font);
    g.drawFittedText (item.text, rest, juce::Justification::centredLeft, 1);
    g.setFont (style.shortcutFont);
    g.drawText (item.shortcut, rest, juce::Justification::centredRight, true);
}

void drawMenuBackground (juce::Graphics& g, const juce::LookAndFeel& look, int width, int height, juce::Colour light)
{
    g.fillAll (look.findColour (juce::PopupMenu::backgroundColourId));
    g.setColour (juce::Colour (0x33000000));
    g.drawRect (0, 0, width, height);
    g.setColour (light);
    g.drawLine (0, 0, float (width), 0);
    g.drawLine (0, 1, 0, float (height - 1));
}

void drawMenuSeparator (juce::Graphics& g, juce::Rectangle<int> area, juce::Colour dark, juce::Colour light)
{
    // removeFromTop also shortens the area itself, which puts the second line below the first. In
    // an area 10 high that starts at 0, they are rows 4 and 5.
    area.removeFromTop (area.getHeight() / 2 - 1);

    for (const auto colour : { dark, light })
    {
        g.setColour (colour);
        g.fillRect (area.removeFromTop (1));
    }
}

void drawMenuScrollArrow (juce::Graphics& g, const juce::LookAndFeel& lookAndFeel, int width, int height, bool pointsUp)
{
    const auto background = lookAndFeel.findColour (juce::PopupMenu::backgroundColourId);
    const auto h = float (height), centre = float (width) / 2;

    // Solid in the half at the menu's end and fading towards the items. With a height of 20 and
    // pointing up, it is solid down to 10 and clear at 20, with the arrow's tip at 6 and its base
    // at 12.
    setVerticalGradient (g, background, h / 2, background.withAlpha (0.0f), pointsUp ? h : 0.0f);
    g.fillRect (1, 1, width - 2, height - 2);

    const float baseY = h * (pointsUp ? 0.6f : 0.3f), tipY = h * (pointsUp ? 0.3f : 0.6f);
    g.setColour (lookAndFeel.findColour (juce::PopupMenu::textColourId).withAlpha (juce::uint8 (0x7f)));
    fillTriangle (g, { centre - 0.3f * h, baseY }, { centre + 0.3f * h, baseY }, { centre, tipY });
}

juce::Font limitToMenuItem (const juce::Font& font, int itemHeight)
{
    // An item 26 high allows a font up to 20 high, so 24 becomes 20 and 14 stays.
    return itemHeight > 0 ? font.withHeight (juce::jmin (font.getHeight(), float (itemHeight) / 1.3f)) : font;
}

juce::Font getShortcutFont (const juce::Font& textFont)
{
    return textFont.withHeight (textFont.getHeight() * 0.75f).withHorizontalScale (0.95f);
}

//==============================================================================
juce::TextLayout layoutTooltipText (const juce::String& text, const juce::Font& font, juce::Colour colour,
                                    juce::Justification justification, int maximumWidth)
{
    juce::AttributedString string;
    string.setJustification (justification);
    string.append (text, font, colour);

    juce::TextLayout layout;
    layout.createLayoutWithBalancedLineLengths (string, float (maximumWidth));
    return layout;
}

void drawTooltipBox (juce::Graphics& g, const juce::LookAndFeel& lookAndFeel, const juce::TextLayout& text,
                     int width, int height)
{
    g.fillAll (lookAndFeel.findColour (juce::TooltipWindow::backgroundColourId));
    g.setColour (lookAndFeel.findColour (juce::TooltipWindow::outlineColourId));
    g.drawRect (0, 0, width, height);
    text.draw (g, { float (width), float (height) });
}

//==============================================================================
/** Fills a strip with a colour that fades away from one point to the other. */
static void fillFading (juce::Graphics& g, juce::Rectangle<float> strip, juce::Colour colour,
                        juce::Point<float> from, juce::Point<float> to)
{
    // A border width of 0 gives an empty strip, whose two gradient points would coincide.
    if (strip.isEmpty())
        return;

    g.setGradientFill ({ colour, from, colour.withAlpha (0.0f), to, false });
    g.fillRect (strip);
}

void drawEdgeShade (juce::Graphics& g, juce::Rectangle<float> area, juce::BorderSize<float> widths)
{
    const juce::Colour light (0x2bffffff), shade (0x34000000);
    const auto top = area.withHeight (widths.getTop()), left = area.withWidth (widths.getLeft());
    // withTop and withLeft move one edge and keep the opposite one: with a width of 4, the right
    // strip of an area ending at 100 runs from 96 to 100 and is darkest at 100.
    const auto bottom = area.withTop (area.getBottom() - widths.getBottom());
    const auto right = area.withLeft (area.getRight() - widths.getRight());

    fillFading (g, top, light, top.getTopLeft(), top.getBottomLeft());
    fillFading (g, left, light, left.getTopLeft(), left.getTopRight());
    fillFading (g, bottom, shade, bottom.getBottomLeft(), bottom.getTopLeft());
    fillFading (g, right, shade, right.getTopRight(), right.getTopLeft());
}

void drawLeftEdgeShade (juce::Graphics& g, juce::Rectangle<float> area, float width)
{
    const auto near = area.withWidth (width), far = area.withWidth (2 * width);
    fillFading (g, near, juce::Colour (0x34000000), near.getTopLeft(), near.getTopRight());
    fillFading (g, far, juce::Colour (0x15000000), far.getTopLeft(), far.getTopRight());
}

} // namespace qelt
