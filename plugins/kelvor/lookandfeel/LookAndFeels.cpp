// Colours, keys and texts. The knobs are drawn in Knobs.cpp.
#include "kelvor/lookandfeel/LookAndFeels.h"
#include "kelvor/lookandfeel/Shading.h"
#include "qelt/editor/lookandfeel/Colours.h"
#include "qelt/editor/lookandfeel/Drawing.h"
#include <qelt_resources.h>

namespace qelt::kelvor
{

// The image cache hands out one shared decoded image for the same data, so several instances don't
// decode the grain again.
LookAndFeelCustom::LookAndFeelCustom()
    : noise (juce::ImageCache::getFromMemory (qelt_resources::Knob_Noise_png, qelt_resources::Knob_Noise_pngSize))
{
    // The base colours go first, so that the list below wins wherever both set the same ID.
    setBaseColours (*this);
    // The button IDs have their own meaning here. drawButtonShape takes buttonColourId for the
    // lower end of a raised key, buttonOnColourId for the face in both states and textColourOnId
    // for the rim and the highlight, not for text.
    setColours (*this, {
        { juce::TextButton::buttonColourId,                 0xff3f441d },
        { juce::TextButton::buttonOnColourId,               0xff333718 },
        { juce::TextButton::textColourOnId,                 0xf0666a4e },
        { juce::PopupMenu::backgroundColourId,              0xff151515 },
        { juce::PopupMenu::textColourId,                    0xffffffff },
        { juce::PopupMenu::headerTextColourId,              0x66ffffff },
        { juce::PopupMenu::highlightedTextColourId,         0xffffffff },
        { juce::PopupMenu::highlightedBackgroundColourId,   0xff323232 },
        { juce::Slider::thumbColourId,                      0xff333718 },
    });
}

// Replaces the three colours that drawButtonShape reads, which is enough to give a key another
// look.
LookAndFeelGreyButton::LookAndFeelGreyButton()
{
    setColours (*this, {
        { juce::TextButton::buttonColourId,                 0xff252525 },
        { juce::TextButton::buttonOnColourId,               0xff282828 },
        { juce::TextButton::textColourOnId,                 0xff575757 },
    });
}

// Here textColourOnId really is the colour of the text, as drawButtonText below reads it.
LookAndFeelNakedButton::LookAndFeelNakedButton()
{
    setColours (*this, {
        { juce::TextButton::buttonColourId,                 0xffffffff },
        { juce::TextButton::buttonOnColourId,               0xffffffff },
        { juce::TextButton::textColourOnId,                 0xffffffff },
        { juce::Slider::thumbColourId,                      0xffffffff },
    });
}

//==============================================================================
static void drawKeyShadow (juce::Graphics& g, Area key, float s)
{
    // From tight and dark to wide and faint, which imitates a blur. Growth and corners are in
    // pixels, but dx and dy are in units of s. The truncation keeps the two darkest layers on
    // whole pixels: at a scale of 1.5 they grow by 0 and 2, so the first one shows just through
    // its offset.
    const struct { juce::uint32 argb; float growth, dx, dy, corner; } layers[]
    {
        { 0x66000000, std::trunc (s / 2),       0.5f, 0.5f, std::trunc (2.5f * s) },
        { 0x29000000, std::trunc (1.5f * s),    0.1f, 0.5f, std::trunc (4.5f * s) },
        { 0x0c000000, 2 * s,                    0.1f, 1.1f, 5 * s },
        { 0x03000000, 3 * s,                    0.1f, 1.1f, 6 * s }
    };

    for (const auto& layer : layers)
    {
        g.setColour (juce::Colour (layer.argb));
        g.fillRoundedRectangle (key.expanded (layer.growth).translated (layer.dx * s, layer.dy * s), layer.corner);
    }
}

/** The shadow that the panel casts on a key that is down. */
static void drawKeyRecess (juce::Graphics& g, Area key, float s)
{
    // Trims each side by its own amount, in units of s.
    const auto inset = [&] (float left, float top, float right, float bottom)
    {
        return key.withTrimmedLeft (left * s).withTrimmedTop (top * s)
                  .withTrimmedRight (right * s).withTrimmedBottom (bottom * s);
    };

    // The rings are thicker at the left and top, where a panel lit from the upper left casts its
    // shadow. The third is 3.5 s wide at the left but 1.5 s at the right. They overlap near the
    // edge of the key, so the shadow fades towards the middle.
    const struct { juce::uint32 argb; Area outer, inner; } rings[]
    {
        { 0x25000000, inset (0, 1.5f, 0, 0.5f), inset (2, 3, 0, 1) },
        { 0x18000000, inset (0.5f, 1, 0.5f, 1), inset (3, 4.5f, 1, 2.5f) },
        { 0x10000000, inset (0.5f, 1, 0.5f, 1), inset (4, 5.5f, 2, 3.5f) }
    };

    for (const auto& ring : rings)
    {
        g.setColour (juce::Colour (ring.argb));
        g.fillPath (makeFrame (ring.outer, 2 * s, ring.inner, s));
    }
}

// Draws a key without its text, for text buttons and toggle buttons alike. Lit means pressed into
// the panel: a glow, a recess and a shaded rim. Otherwise the key stands out and casts a shadow.
// In both cases the face comes before the rim, which covers its edge.
void LookAndFeelCustom::drawButtonShape (juce::Graphics& g, const juce::Button& button, bool isLit) const
{
    const float s = scale;
    const auto face = button.findColour (juce::TextButton::buttonColourId);
    const auto litFace = button.findColour (juce::TextButton::buttonOnColourId);
    const auto highlight = button.findColour (juce::TextButton::textColourOnId);

    // Leaves room around the key for the shadow or the glow, with more of it below because the
    // shadow is shifted down.
    const auto key = button.getLocalBounds().toFloat().reduced (3 * s, float (cut (2.5f))).withTrimmedBottom (2 * s);
    // The hole in the rim is shifted slightly, which makes the rim 1.15 s wide at the left and top
    // and 1.05 s at the right and bottom.
    const auto rim = makeFrame (key, 2.5f * s, key.reduced (1.1f * s).translated (0.05f * s, 0.05f * s), 2 * s);
    const auto lowerLeft = key.getBottomLeft().translated (float (-scaled (2)), 0);

    if (isLit)
    {
        // The cast picks the overload that takes an alpha from 0 to 255; the other one expects 0
        // to 1. 0x33 is 20 percent, and the glow reaches 1.5 s beyond the key.
        g.setColour (litFace.withAlpha (juce::uint8 (0x33)));
        g.fillRoundedRectangle (key.expanded (1.5f * s), 2.5f * s);
        g.setGradientFill (radialGradient ({ key.getCentreX(), 1.3f * key.getCentreY() }, {},
                                           { { 0, litFace.withMultipliedBrightness (1.2f) },
                                             { 1, litFace.withMultipliedBrightness (0.95f) } }));
        // The face is inset by 0.9 s, less than the rim is wide, so that no gap opens between the
        // two.
        g.fillRoundedRectangle (key.reduced (0.9f * s), 1.5f * s);
        // The recess darkens the face and must come before the rim, which would otherwise be
        // darkened too.
        drawKeyRecess (g, key, s);
        g.setColour (highlight.withMultipliedBrightness (0.86f));
        g.fillPath (rim);
        // A key that is down passes its upper left corner last, as the recessed fields do; a
        // raised key passes its lower right one.
        shadeFrame (g, rim, 0x50000000, lowerLeft, key.getTopRight().translated (float (scaled (4)), 0),
                    key.getTopLeft());
    }
    else
    {
        drawKeyShadow (g, key, s);
        // The second stop is a fixed distance, so the highlight is equally thick on keys of
        // different heights: at a scale of 1 and a height of 35 it lies at 0.1. The stops stay in
        // order as long as the key is higher than 8.75 s.
        g.setGradientFill (linearGradient ({}, { 0, key.getHeight() },
                                           { { 0, highlight },
                                             { 3.5f * s / key.getHeight(), litFace.withMultipliedBrightness (1.1f) },
                                             { 0.4, litFace.withMultipliedBrightness (1.05f) },
                                             { 1, face.withMultipliedBrightness (0.65f) } }));
        g.fillRoundedRectangle (key.reduced (0.9f * s), 1.5f * s);
        g.setColour (highlight);
        g.fillPath (rim);
        shadeFrame (g, rim, 0x55000000, lowerLeft, key.getTopRight().translated (float (scaled (2)), 0),
                    key.getBottomRight());
    }
}

void LookAndFeelCustom::drawKeyText (juce::Graphics& g, const juce::Button& button, int top, int height) const
{
    const auto colour = button.findColour (juce::ToggleButton::textColourId);
    // Just the toggle state counts here. A key that is merely held down looks pressed, but its
    // text stays at 60 percent opacity until the button is on.
    g.setColour (button.getToggleState() ? colour : colour.withAlpha (juce::uint8 (0x99)));
    g.setFont (getSemiBoldFont (13 * scale));
    g.drawFittedText (button.getButtonText(), cut (5.5f), top, button.getWidth() - cut (10.5f), height,
                      juce::Justification::centred, 3);
}

void LookAndFeelCustom::drawButtonBackground (juce::Graphics& g, juce::Button& button, const juce::Colour&, bool,
                                              bool isDown)
{
    // The key goes down as soon as the mouse does and stays down while the button is on. The
    // colour that JUCE passes in is ignored; drawButtonShape looks up its own.
    drawButtonShape (g, button, button.getToggleState() || isDown);
}

void LookAndFeelCustom::drawButtonText (juce::Graphics& g, juce::TextButton& button, bool, bool)
{
    drawKeyText (g, button, cut (4.5f), button.getHeight() - cut (8.5f));
}

void LookAndFeelCustom::drawToggleButton (juce::Graphics& g, juce::ToggleButton& button, bool, bool isDown)
{
    drawButtonShape (g, button, button.getToggleState() || isDown);
    // A toggle button is drawn as a key too, without JUCE's tick box. Its smaller margins leave
    // more height for the text than drawButtonText does.
    drawKeyText (g, button, cut (0.5f), button.getHeight() - cut (2.5f));
}

void LookAndFeelNakedButton::drawButtonText (juce::Graphics& g, juce::TextButton& button, bool, bool)
{
    g.setFont (getRegularFont (14));
    g.setColour (button.findColour (juce::TextButton::textColourOnId));
    g.drawFittedText (button.getButtonText(), getButtonTextArea (button), juce::Justification::topRight, 2);
}

//==============================================================================
static void drawRecessedField (juce::Graphics& g, Area area, float s)
{
    // The floor is inset by s more than the outer edge on all four sides, so the band between them
    // has an even width. The gradients below start at y = 0, so the area has to begin at the
    // component's top, as it does for both callers.
    const auto floor = area.reduced (2 * s, s), outer = area.reduced (s, 0);
    const auto band = makeFrame (outer, 1.5f * s, floor, 0);
    const float height = area.getHeight();

    g.setColour (juce::Colour (0xff101010));
    g.fillRect (floor);

    g.setGradientFill (linearGradient ({}, { 0, height }, { { 0, withBrightness (0x40404040, 2.1f) },
                                                            { 0.5, withBrightness (0x40404040, 2.1f) },
                                                            { 1, withBrightness (0x40404040, 1.8f) } }));
    g.fillPath (band);
    shadeFrame (g, band, 0x60000000, outer.getBottomLeft(), outer.getTopRight(), outer.getTopLeft());

    // One base colour at several brightnesses, brightest at the top. The two stops near the top
    // are fixed distances, so that edge looks the same at different heights. They stay in order
    // while the field is higher than 12 s.
    const auto well = [] (float brightness) { return withBrightness (0xff101010, brightness); };
    g.setGradientFill (linearGradient ({}, { 0, height }, { { 0, well (2.5f) }, { 2.8f * s / height, well (2.3f) },
                                                            { 4.8f * s / height, well (1.5f) }, { 0.4, well (1.4f) },
                                                            { 0.6, well (1.1f) }, { 1, well (1.1f) } }));
    g.fillRoundedRectangle (area.reduced (3.5f * s, 2 * s), 1.5f * s);
}

juce::Label* LookAndFeelCustom::createSliderTextBox (juce::Slider& slider)
{
    const auto background = slider.findColour (juce::Slider::textBoxBackgroundColourId);

    // The slider that asked for the label takes ownership of it.
    auto* label = new juce::Label;
    label->setFont (getRegularFont (14 * scale));
    label->setJustificationType (juce::Justification::centred);
    // These are IDs of the editor, not of the label. A label passes the colours set on it to the
    // editor that it opens, so they apply while the user types.
    label->setColour (juce::TextEditor::textColourId, slider.findColour (juce::Slider::textBoxTextColourId));
    label->setColour (juce::TextEditor::backgroundColourId, background.withAlpha (0.7f));

    // The text stays where it is when the typing begins.
    label->onEditorShow = [label]
    {
        // The label calls this once its editor exists, so the pointer is not null. The captured
        // label cannot be gone either, because it owns this callback.
        auto& editor = *label->getCurrentTextEditor();
        editor.setJustification (juce::Justification::centred);
        editor.setIndents (0, 0);
    };

    return label;
}

// Serves two kinds of label. One that can't be edited is a caption with a shadow, like the text of
// an ordinary combo box, whose field drawComboBox has painted. An editable one, like a slider's
// text box, paints its own recessed field.
void LookAndFeelCustom::drawLabel (juce::Graphics& g, juce::Label& label)
{
    const auto drawText = [&] (juce::Colour colour, juce::Rectangle<int> area)
    {
        g.setColour (dimIfDisabled (colour, label));
        // A minimum scale of 1 forbids squeezing: text that is too long for its line is cut short
        // with an ellipsis instead.
        g.drawFittedText (label.getText(), area, label.getJustificationType(), 1, 1.0f);
    };

    const auto area = label.getLocalBounds();
    const auto colour = label.findColour (juce::Label::textColourId);

    if (! label.isEditable())
    {
        g.setFont (getRegularFont (13 * scale));
        // The dark copy has to come first, so that the real text lies on top of it.
        drawText (juce::Colour (0x80000000), area.withTrimmedBottom (cut (3.5f) + 1).translated (0, cut (1.5f)));
        return drawText (colour, area.withTrimmedBottom (1));
    }

    // The field is painted during editing as well, since the background of a slider's editor is
    // partly transparent.
    drawRecessedField (g, area.toFloat(), scale);
    g.setFont (getRegularFont (14 * scale));

    // The old text would shine through the editor.
    if (! label.isBeingEdited())
        drawText (colour, area.translated (0, cut (-1.5f)));
}

void LookAndFeelNakedButton::drawLabel (juce::Graphics& g, juce::Label& label)
{
    const auto border = label.getBorderSize();
    g.setFont (getSemiBoldFont (14 * scale));
    // The left and top borders are taken off both sides, then the area is moved to y = 1. A label
    // of 100 x 20 with borders of 5 and 1 leaves 90 x 18 at (5, 1). Text and shadow are both
    // dimmed, so a disabled label fades as a whole.
    drawShadowedText (g, label.getText(), label.getLocalBounds().reduced (border.getLeft(), border.getTop()).withY (1),
                      dimIfDisabled (label.findColour (juce::Label::textColourId), label),
                      { dimIfDisabled (juce::Colour (0x80000000), label), 1, 1 }, label.getJustificationType(), 1,
                      1.0f);
}

void LookAndFeelCustom::drawComboBox (juce::Graphics& g, int width, int height, bool, int, int, int, int,
                                      juce::ComboBox&)
{
    // Draws no arrow; the text comes from the box's label, which is painted over this field.
    drawRecessedField (g, juce::Rectangle (width, height).toFloat(), scale);
}

void LookAndFeelCustom::positionComboBoxText (juce::ComboBox& box, juce::Label& label)
{
    // With no arrow to spare room for, the label gets the whole width, so centred text is centred
    // in the box.
    label.setBounds (box.getLocalBounds().withTrimmedBottom (1));
    label.setFont (getComboBoxFont (box));
}

//==============================================================================
void LookAndFeelCustom::drawPopupMenuBackground (juce::Graphics& g, int width, int height)
{
    drawMenuBackground (g, *this, width, height, juce::Colour (0x19ffffff));
}

// An entry is 1.5 times as high as its font, and its width leaves one such height free on either
// side of the text: a font height of 16 gives 24, plus 48 px of width. A separator takes half the
// standard height, or 10 px if no standard is given.
void LookAndFeelCustom::getIdealPopupMenuItemSize (const juce::String& text, bool isSeparator, int standardHeight,
                                                   int& width, int& height)
{
    const auto font = getRegularFont (14 * scale);
    height = ! isSeparator ? juce::roundToInt (1.5f * font.getHeight()) : standardHeight > 0 ? standardHeight / 2 : 10;
    width = isSeparator ? 50 : font.getStringWidth (text) + 2 * height;
}

void LookAndFeelCustom::drawMenuBarBackground (juce::Graphics& g, int, int, bool, juce::MenuBarComponent& bar)
{
    // Uses the colour of the popup menus, so that the bar and an open menu match.
    g.fillAll (bar.findColour (juce::PopupMenu::backgroundColourId));
}

} // namespace qelt::kelvor
