/*
 * Paints buttons, tick boxes, text fields, combo boxes, alert boxes, title bars, menus and
 * tooltips, with light, raised faces for the controls. JUCE calls the draw methods, which build on
 * a few shared steps: drawButtonShape and setFaceGradient for faces, drawShadowedText for raised
 * text, drawHeading and drawFramedLabel for labels. Colours come from tables that the constructors
 * load, and from fixed greys. The smaller classes replace single steps, such as the tick box or
 * the button text. Fonts and boxes follow scale, while thin rims and shadow offsets are mostly
 * fixed pixel counts.
 */
#include "qelt/editor/lookandfeel/OverlayLookAndFeel.h"
#include "qelt/editor/lookandfeel/Colours.h"
#include "qelt/editor/lookandfeel/Drawing.h"

namespace qelt
{

static const juce::Colour panelGrey (0xffeeeeee), headerGrey (0xffd1d1d1), darkText (0xff111111);
static const TextShadow whiteBelow { juce::Colour (0xffffffff), 0, 1 };

/** The face of a raised control. The gradient is placed in the component, wherever the control lies. */
static void setFaceGradient (juce::Graphics& g, float height, bool isHighlighted, bool isDown)
{
    // isDown is tested first, so a control that is both pressed and highlighted gets the darker,
    // pressed face.
    const auto [top, bottom] = isDown ? std::pair (0xffe7e7e7, 0xffd9d9d9)
                             : isHighlighted ? std::pair (0xfff9f9f9, 0xffebebeb) : std::pair (0xffeaeaea, 0xffdddddd);
    // For a height of 30 the upper colour holds down to y = 2 and the lower one from y = 26. The
    // height must exceed 6 for the points to lie in this order.
    setVerticalGradient (g, juce::Colour (top), 2, juce::Colour (bottom), height - 4);
}

// The area is moved by the border, not reduced, so it keeps the label's full size. One line at a
// minimum scale of 1 means that long text is cut with an ellipsis rather than squeezed. During
// editing the label's editor shows the text, so just the background is drawn.
static void drawHeading (juce::Graphics& g, juce::Label& label, const juce::Font& font, juce::Colour colour)
{
    g.fillAll (label.findColour (juce::Label::backgroundColourId));

    if (label.isBeingEdited())
        return;

    const auto border = label.getBorderSize();
    g.setFont (font);
    drawShadowedText (g, label.getText(), label.getLocalBounds().translated (border.getLeft(), border.getTop()),
                      colour, whiteBelow, label.getJustificationType(), 1, 1.0f);
}

//==============================================================================
LookAndFeelOverlay::LookAndFeelOverlay()
{
    // The table comes first because the entries below are meant to win over it. Constructors of
    // derived classes run later and can replace both.
    setOverlayColours (*this);

    // JUCE's file browser, for systems without one of their own, would write white on white.
    setColours (*this, { { juce::FileBrowserComponent::currentPathBoxTextColourId, 0xff101010 },
                         { juce::FileBrowserComponent::filenameBoxTextColourId, 0xff101010 } });
}

std::unique_ptr<juce::DropShadower> LookAndFeelOverlay::createDropShadowerForComponent (juce::Component&)
{
    return std::make_unique<juce::DropShadower> (juce::DropShadow (juce::Colours::black, scaled (1), {}));
}

void LookAndFeelOverlay::drawButtonShape (juce::Graphics& g, juce::Rectangle<float> box, bool isHighlighted,
                                          bool isDown) const
{
    // From the outside in: a dark translucent edge, a white rim and the face, in boxes reduced by
    // 0, 1 and 2 pixels. The rim stays one pixel wide at every scale, while the corners grow with
    // it.
    g.setColour (juce::Colour (0x33000000));
    g.fillRoundedRectangle (box, 3 * scale);

    if (! isDown)
        g.fillRoundedRectangle (box.translated (0.5f, 0.5f), 4 * scale);

    g.setColour (juce::Colours::white);
    g.fillRoundedRectangle (box.reduced (1), 3 * scale);
    setFaceGradient (g, box.getHeight(), isHighlighted, isDown);
    g.fillRoundedRectangle (box.reduced (2), 3 * scale);
}

void LookAndFeelOverlay::drawButtonBackground (juce::Graphics& g, juce::Button& button, const juce::Colour&,
                                               bool isHighlighted, bool isDown)
{
    // A transparent buttonColourId, on the button or in its look-and-feel, means text without a
    // shape. The colour passed in plays no part.
    if (! button.findColour (juce::TextButton::buttonColourId).isTransparent())
        drawButtonShape (g, button.getLocalBounds().toFloat(), isHighlighted, isDown);
}

void LookAndFeelOverlay::drawRaisedText (juce::Graphics& g, const juce::Button& button, const juce::Font& font) const
{
    g.setFont (font);
    drawShadowedText (g, button.getButtonText(), getButtonTextArea (button).translated (0, scaled (1) - 1),
                      getButtonTextColour (button), whiteBelow);
}

void LookAndFeelOverlay::drawButtonText (juce::Graphics& g, juce::TextButton& button, bool, bool)
{
    drawRaisedText (g, button, getOverlayFont());
}

void LookAndFeelOverlay::drawToggleButton (juce::Graphics& g, juce::ToggleButton& button, bool, bool isDown)
{
    // drawTickBox is virtual, so LookAndFeelOverlayCheckbox can put its square here and keep the
    // text below. The highlight is passed as true because this class's drawTickBox shows the
    // pressed face without it.
    drawTickBox (g, button, 0, 2, 15 * scale, 15 * scale, button.getToggleState(), button.isEnabled(), true, isDown);

    // Where scale is 1 and scaled returns its argument, the box takes 15 + 3 = 18 and the text
    // starts at 22. The white copy lies above this text, not below it.
    const int boxWidth = int (15 * scale) + scaled (3);
    g.setFont (getOverlayFont());
    drawShadowedText (g, button.getButtonText(),
                      { boxWidth + scaled (4), 1, button.getWidth() - boxWidth, button.getHeight() },
                      button.findColour (juce::ToggleButton::textColourId), { juce::Colours::white, 0, -1 },
                      juce::Justification::centredLeft, 10);
}

void LookAndFeelOverlay::changeToggleButtonWidthToFitText (juce::ToggleButton& button)
{
    const int height = button.getHeight();
    // The font shrinks in low buttons: 12 for a height of 20, but 13 for 30, where the factor
    // alone would give 18. Text 50.3 wide at a height of 20 makes the button 51 + scaled (20) +
    // scaled (8) wide.
    const auto font = getRegularFont (juce::jmin (13.0f, 0.6f * float (height)));
    button.setSize (int (std::ceil (font.getStringWidthFloat (button.getButtonText())))
                        + scaled (float (juce::jmin (24, height))) + scaled (8), height);
}

void LookAndFeelOverlay::drawTickBox (juce::Graphics& g, juce::Component&, float x, float y, float w, float h,
                                      bool isTicked, bool, bool isHighlighted, bool isDown)
{
    // The circle is larger than w and h: 15 at a scale of 1 becomes 17, with a white disc of 13, a
    // face of 10 and a dot of 5. The enabled flag is not used, so a disabled box looks like an
    // enabled one.
    const juce::Rectangle box (x, y + scale, w + 2 * scale, h + 2 * scale);
    const juce::Colour shadow (0x22000000);

    g.setColour (shadow);
    g.fillEllipse (box.reduced (1).translated (0.5f, 1));
    g.fillEllipse (box.reduced (2).translated (0.5f, 1));
    g.setColour (juce::Colours::white);
    g.fillEllipse (box.reduced (2));
    setFaceGradient (g, h, true, isDown || ! isHighlighted);
    g.fillEllipse (box.reduced (3.5f));

    if (isTicked)
    {
        g.setColour (shadow);
        g.fillEllipse (box.reduced (6 * scale).translated (1, 1));
        g.setColour (juce::Colours::black);
        g.fillEllipse (box.reduced (6 * scale));
    }
}

void LookAndFeelOverlay::fillTextEditorBackground (juce::Graphics& g, int, int, juce::TextEditor& editor)
{
    // A disabled editor gets neither this background nor an outline, so whatever lies behind it
    // shows through.
    if (editor.isEnabled())
        g.fillAll (juce::Colours::white);
}

void LookAndFeelOverlay::drawTextEditorOutline (juce::Graphics& g, int width, int height, juce::TextEditor& editor)
{
    if (! editor.isEnabled())
        return;

    // The argument true counts focus in a child component as well. A read-only editor keeps the
    // plain outline even with focus.
    g.setColour (editor.hasKeyboardFocus (true) && ! editor.isReadOnly()
                     ? editor.findColour (juce::TextEditor::focusedOutlineColourId)
                     : editor.findColour (juce::TextEditor::outlineColourId).withMultipliedAlpha (0.75f));
    g.drawRect (0, 0, width, height);

    const auto shadow = editor.findColour (juce::TextEditor::shadowColourId);
    // The extra pixel of height puts the bevel's lowest row outside the editor, which leaves the
    // lower edge lighter than the others.
    drawBevel (g, 0, 0, width, height + 1, 2, shadow, shadow);
}

void LookAndFeelOverlay::drawLabel (juce::Graphics& g, juce::Label& label)
{
    g.fillAll (label.findColour (juce::Label::backgroundColourId));

    if (label.isBeingEdited())
        return;

    const auto font = getLabelFont (label);
    g.setColour (dimIfDisabled (label.findColour (juce::Label::textColourId), label));
    g.setFont (font);
    g.drawFittedText (label.getText(), label.getLocalBounds(), label.getJustificationType(),
                      getLinesThatFit (label, font), 1.0f);
}

void LookAndFeelOverlay::drawComboBox (juce::Graphics& g, int width, int height, bool isDown,
                                       int buttonX, int buttonY, int buttonW, int buttonH, juce::ComboBox&)
{
    drawButtonShape (g, { float (width), float (height) }, false, isDown);

    // JUCE passes the part to the right of the label that positionComboBoxText has placed. Where
    // scaled returns its argument and the box is 100 by 26, that part runs from 84 to 100, and the
    // arrow spans 86 to 94 across and 10 to 16 down. A box no higher than twice scaled (10) leaves
    // the arrow no height.
    const auto arrow = juce::Rectangle (buttonX - scaled (2), buttonY, buttonW, buttonH)
                           .reduced (scaled (4), scaled (10)).toFloat();
    g.setColour (juce::Colours::white);
    fillDownArrow (g, arrow.translated (0, scale));
    g.setColour (juce::Colour (0xff808080));
    fillDownArrow (g, arrow);
}

void LookAndFeelOverlay::positionComboBoxText (juce::ComboBox& box, juce::Label& label)
{
    // What the label leaves free on the right is the arrow's room in drawComboBox, so the two
    // methods must change together.
    label.setBounds (scaled (8), scaled (2), box.getWidth() - scaled (24), box.getHeight() - scaled (4));
    label.setFont (getComboBoxFont (box));
}

void LookAndFeelOverlay::drawLinearSlider (juce::Graphics& g, int, int, int width, int height, float, float, float,
                                           juce::Slider::SliderStyle, juce::Slider& slider)
{
    // A frame and an inner bevel are the whole drawing. The slider's positions are not used, so no
    // thumb or filled part appears.
    g.setColour (slider.findColour (juce::TextEditor::focusedOutlineColourId));
    g.drawRect (0, 0, width, height, 2);

    const auto shadow = slider.findColour (juce::TextEditor::shadowColourId).withMultipliedAlpha (0.75f);
    drawBevel (g, 0, 0, width, height + 2, 4, shadow, shadow);
}

juce::Label* LookAndFeelOverlay::createSliderTextBox (juce::Slider& slider)
{
    // In the bar style the text box lies over the bar, so the label itself stays clear and its
    // editor is 0.7 opaque. Otherwise both use the background colour, the editor at full opacity.
    const bool isBar = slider.getSliderStyle() == juce::Slider::LinearBar;
    const auto background = slider.findColour (juce::Slider::textBoxBackgroundColourId);

    auto* label = new juce::Label();
    label->setFont (getRegularFont (14));
    label->setJustificationType (juce::Justification::centred);
    label->setColour (juce::Label::textColourId, slider.findColour (juce::Label::textColourId));
    label->setColour (juce::Label::backgroundColourId, isBar ? juce::Colour() : background);
    label->setColour (juce::Label::outlineColourId, {});
    label->setColour (juce::TextEditor::textColourId, slider.findColour (juce::Slider::textBoxTextColourId));
    label->setColour (juce::TextEditor::backgroundColourId, background.withAlpha (isBar ? 0.7f : 1.0f));
    label->setColour (juce::TextEditor::outlineColourId, {});
    label->setSize (50, 20);
    // The slider takes ownership of the label and lays it out again, so the size above is just a
    // start.
    return label;
}

//==============================================================================
juce::AlertWindow* LookAndFeelOverlay::createAlertWindow (const juce::String& title, const juce::String& message,
                                                          const juce::String& button1, const juce::String& button2,
                                                          const juce::String& button3, juce::MessageBoxIconType icon,
                                                          int numButtons, juce::Component* associatedComponent)
{
    // LookAndFeel_V4 would add a wide margin.
    auto* window = LookAndFeel_V2::createAlertWindow (title, message, button1, button2, button3, icon, numButtons,
                                                      associatedComponent);
    // The rounded corners need a window that lets what lies behind show through. drawAlertBox
    // fills the corners with grey if the window is opaque all the same.
    window->setOpaque (false);
    return window;
}

void LookAndFeelOverlay::drawAlertBox (juce::Graphics& g, juce::AlertWindow& alert,
                                       const juce::Rectangle<int>& textArea, juce::TextLayout& text)
{
    const auto bounds = alert.getLocalBounds().toFloat();
    const float w = bounds.getWidth();

    if (alert.isOpaque())
        g.fillAll (panelGrey);

    // Shadow, white rim and panel lie inside one another, reduced by 1, 2 and 3 pixels, with radii
    // that shrink to match. The shadow sits one pixel lower.
    g.setColour (juce::Colour (0x22000000));
    g.fillRoundedRectangle (bounds.reduced (1).translated (0, 1), 6 * scale);
    g.setColour (juce::Colours::white);
    g.fillRoundedRectangle (bounds.reduced (2), 5 * scale);
    g.setColour (panelGrey);
    g.fillRoundedRectangle (bounds.reduced (3), 4 * scale);

    // The header, whose lower corners are covered again.
    setVerticalGradient (g, panelGrey, float (scaled (6) + 2), headerGrey, float (scaled (32) + 2));
    // At a scale of 1, with scaled returning its argument, the header reaches from 3 to 43 and the
    // grey rectangle from 35 to 75. The visible header thus ends at 35 with square corners.
    g.fillRoundedRectangle (3, 3, w - 6, float (scaled (40)), 4 * scale);
    g.setColour (panelGrey);
    g.fillRect (3.5f, 33 * scale + 2, w - 6, 40 * scale);

    const juce::uint8 smallShadow[] = { 0x99, 0x55, 0x22, 0x11, 0x00 }, shadow[] = { 0x99, 0x55, 0x22, 0x15, 0x10 };
    const float top = 32 * scale + 2.5f;
    float y = top;

    // The arrays must keep equal lengths: with different ones the conditional would yield a
    // pointer, which the loop cannot run over. At a scale of 1 the lines start at y = 34.5, the
    // middle of a pixel row, which keeps them sharp.
    for (const auto alpha : scale == 1.0f ? smallShadow : shadow)
    {
        g.setColour (juce::Colours::black.withAlpha (alpha));
        g.drawLine (3, y, w - 3.5f, y);
        ++y;
    }

    g.setColour (juce::Colours::white);
    // Comes after the loop because it covers the first and darkest shadow line at the same y,
    // leaving a bright edge with the shade below it.
    g.drawLine (2.5f, top, w - 2.5f, top);
    text.draw (g, textArea.toFloat());
}

void LookAndFeelOverlay::drawDocumentWindowTitleBar (juce::DocumentWindow& window, juce::Graphics& g, int w, int h,
                                                     int titleX, int, const juce::Image*, bool)
{
    setVerticalGradient (g, juce::Colours::white, float (scaled (6)), headerGrey, float (scaled (32)));
    g.fillRect (0, 0, w, h);
    g.setFont (getBoldFont (16 * scale));
    drawShadowedText (g, window.getName(), { titleX + scaled (10), 0, w, h }, darkText, whiteBelow,
                      juce::Justification::centredLeft, 1, 1.0f);
}

juce::Button* LookAndFeelOverlay::createDocumentWindowButton (int buttonType)
{
    // Minimise and maximise get no button, and positionDocumentWindowButtons accordingly places
    // the close button alone.
    if (buttonType != juce::DocumentWindow::closeButton)
        return nullptr;

    juce::Path cross;
    cross.addLineSegment ({ 0.25f, 0.25f, 0.75f, 0.75f }, 0.1f);
    cross.addLineSegment ({ 0.75f, 0.25f, 0.25f, 0.75f }, 0.1f);

    const juce::Colour colour (0xff050505);
    auto* button = new juce::ShapeButton ("close", colour, colour, colour);
    button->setShape (cross, true, true, false);
    return button;
}

void LookAndFeelOverlay::positionDocumentWindowButtons (juce::DocumentWindow&, int barX, int barY, int barW, int barH,
                                                        juce::Button*, juce::Button*, juce::Button* closeButton, bool)
{
    // A bar 32 high gives a button 28 wide and 12 high, 11 below the bar's top, with 7 + scaled
    // (3) free on its right.
    const int w = barH - barH / 8, h = int (barH / 2.6);

    if (closeButton != nullptr)
        closeButton->setBounds (barX + barW - w - w / 4 - scaled (3), barY + h - 1, w, h);
}

void LookAndFeelOverlay::drawPopupMenuBackground (juce::Graphics& g, int, int)
{
    g.fillAll (findColour (juce::PopupMenu::backgroundColourId));
}

void LookAndFeelOverlay::drawPopupMenuSectionHeader (juce::Graphics& g, const juce::Rectangle<int>& area,
                                                     const juce::String& name)
{
    g.setFont (getSemiBoldFont (14 * scale));
    g.setColour (findColour (juce::PopupMenu::headerTextColourId));
    g.drawFittedText (name, area.getX() + 12, area.getY(), area.getWidth() - 16, int (0.8f * float (area.getHeight())),
                      juce::Justification::bottomLeft, 1);
}

void LookAndFeelOverlay::drawPopupMenuUpDownArrow (juce::Graphics& g, int width, int height, bool isUpArrow)
{
    drawMenuScrollArrow (g, *this, width, height, isUpArrow);
}

void LookAndFeelOverlay::getIdealPopupMenuItemSize (const juce::String& text, bool isSeparator, int standardHeight,
                                                    int& width, int& height)
{
    LookAndFeel_V2::getIdealPopupMenuItemSize (text, isSeparator, standardHeight, width, height);

    if (isSeparator)
        width = scaled (50);
}

// Hides the function of the same name in Drawing.h, which needs the qelt prefix if called from
// this class. This one works in the row's own coordinates and takes an Image as its icon.
void LookAndFeelOverlay::drawMenuItem (juce::Graphics& g, int width, int height, bool isSeparator, bool isActive,
                                       bool isHighlighted, bool isTicked, bool hasSubMenu, const juce::String& text,
                                       const juce::String& shortcut, const juce::Image* image,
                                       const juce::Colour* textColour)
{
    if (isSeparator)
        return drawMenuSeparator (g, { 5, 1, width - 10, height }, juce::Colour (0x55000000),
                                  juce::Colour (0x22ffffff));

    g.setColour (textColour != nullptr ? *textColour : findColour (juce::PopupMenu::textColourId));

    if (isHighlighted)
    {
        g.setColour (findColour (juce::PopupMenu::highlightedBackgroundColourId));
        g.fillRect (1, 1, width - 2, height - 2);
        g.setColour (findColour (juce::PopupMenu::highlightedTextColourId));
    }

    // Has to stand between the last setColour and the icon, since images are drawn with the
    // current opacity and are dimmed too.
    if (! isActive)
        g.setOpacity (0.3f);

    const auto font = limitToMenuItem (getPopupMenuFont(), height);
    // A row 24 high has an icon column of 30, with the icon between 2 and 28 and the text starting
    // at 30.
    const int left = height * 5 / 4;
    const float middle = float (height / 2), ascent = font.getAscent();

    if (image != nullptr)
    {
        g.drawImageWithin (*image, 2, 1, left - 4, height - 2,
                           juce::RectanglePlacement::centred | juce::RectanglePlacement::onlyReduceInSize);
    }
    else if (isTicked)
    {
        const auto tick = getTickShape (1.0f);
        g.fillPath (tick, tick.getTransformToScaleToFit (2, middle - ascent / 2, float (left - 4), ascent, true));
    }

    g.setFont (font);
    g.drawFittedText (text, left, 0, width - left - 4, height, juce::Justification::centredLeft, 1);
    g.setFont (getShortcutFont (font));
    g.drawText (shortcut, left, 0, width - left - 8, height, juce::Justification::centredRight, true);

    if (hasSubMenu)
    {
        const float size = 0.6f * ascent, x = float (width) - 0.6f * float (height);
        fillTriangle (g, { x, middle - size / 2 }, { x, middle + size / 2 }, { x + 0.6f * size, middle });
    }
}

juce::TextLayout LookAndFeelOverlay::layoutTooltip (const juce::String& text) const
{
    // getTooltipBounds and drawTooltip both come through here. The box suits the text because both
    // lay it out with the same font and maximum width.
    return layoutTooltipText (text, getOverlayFont(), findColour (juce::TooltipWindow::textColourId),
                              juce::Justification::left, scaled (300));
}

juce::Rectangle<int> LookAndFeelOverlay::getTooltipBounds (const juce::String& text, juce::Point<int>,
                                                           juce::Rectangle<int>)
{
    const auto layout = layoutTooltip (text);
    return { int (layout.getWidth()), int (layout.getHeight()) };
}

void LookAndFeelOverlay::drawTooltip (juce::Graphics& g, const juce::String& text, int width, int height)
{
    drawTooltipBox (g, *this, layoutTooltip (text), width, height);
}

//==============================================================================
LfTextEditor::LfTextEditor()
{
    setOverlayTextColours (*this);
}

void LfTextEditor::fillTextEditorBackground (juce::Graphics& g, int, int, juce::TextEditor&)
{
    // Unlike LookAndFeelOverlay's method, this one fills a disabled editor too.
    g.fillAll (panelGrey);
}

void LfTextEditor::drawFramedLabel (juce::Graphics& g, juce::Label& label, juce::Colour textColour)
{
    // The frame is left out as well while the label's editor is open.
    if (label.isBeingEdited())
        return;

    const auto font = getLabelFont (label);
    g.setColour (textColour);
    g.setFont (font);
    g.drawFittedText (label.getText(), label.getLocalBounds(), label.getJustificationType(),
                      getLinesThatFit (label, font), label.getMinimumHorizontalScale());
    g.setColour (juce::Colours::black);
    g.drawRect (label.getLocalBounds());
}

void LfTextEditor::drawLabel (juce::Graphics& g, juce::Label& label)
{
    g.fillAll (label.findColour (juce::Label::backgroundColourId));
    drawFramedLabel (g, label, dimIfDisabled (label.findColour (juce::Label::textColourId), label));
}

LfBubbleTextEditor::LfBubbleTextEditor()
{
    // Runs after the base constructor and so replaces the text colours loaded there.
    setColours (*this, { { juce::TextEditor::textColourId, 0xff000000 }, { juce::Label::textColourId, 0xff000000 } });
}

void LfBubbleTextEditor::fillTextEditorBackground (juce::Graphics& g, int, int, juce::TextEditor&)
{
    g.fillAll (juce::Colours::white);
}

void LfBubbleTextEditor::drawLabel (juce::Graphics& g, juce::Label& label)
{
    drawFramedLabel (g, label, juce::Colours::black);
}

//==============================================================================
LookAndFeelOverlayCheckbox::LookAndFeelOverlayCheckbox()
{
    setOverlayTextColours (*this);
}

void LookAndFeelOverlayCheckbox::drawTickBox (juce::Graphics& g, juce::Component&, float x, float y, float w, float h,
                                              bool isTicked, bool, bool isHighlighted, bool isDown)
{
    const juce::Rectangle box (x, y + 3, w, h);
    drawButtonShape (g, box, isHighlighted, isDown);

    if (isTicked)
    {
        g.setColour (juce::Colour (0x22000000));
        // The expanded area gives the glyph, 13 high at a scale of 1, room beyond the box of 15.
        // The faint copy lies one pixel to the right of and below the black mark, and must be
        // drawn before it.
        drawSymbolGlyph (g, Symbol::check, 13 * scale, box.expanded (10 * scale).translated (2, -1));
        g.setColour (juce::Colours::black);
        drawSymbolGlyph (g, Symbol::check, 13 * scale, box.expanded (10 * scale).translated (1, -2));
    }
}

void LookAndFeelOverlayComboButton::drawButtonText (juce::Graphics& g, juce::TextButton& button, bool, bool)
{
    const int top = scaled (2);
    g.setFont (getOverlayFont());
    // The text button imitates a combo box and so takes its text colour. With a scale of 1, scaled
    // returning its argument and a width of 100, the text spans 8 to 82 and the arrow 88 to 94.
    g.setColour (button.findColour (juce::ComboBox::textColourId));
    g.drawFittedText (button.getButtonText(), scaled (8), top, button.getWidth() - scaled (26),
                      button.getHeight() - scaled (6), juce::Justification::centredLeft, 1, 1.0f);
    fillDownArrow (g, { float (button.getWidth()) - 12 * scale, float (scaled (8) + top), 6 * scale, 5 * scale });
}

void LookAndFeelOverlaySymbol::drawButtonText (juce::Graphics& g, juce::TextButton& button, bool, bool)
{
    // The button's text has to be a character of the symbol font, as toText makes it.
    drawRaisedText (g, button, getSymbolFont (14 * scale));
}

void LookAndFeelOverlaySymbol::drawToggleButton (juce::Graphics& g, juce::ToggleButton& button, bool, bool)
{
    // No tick box is drawn. The toggle state shows in the colour, which comes from TextButton's
    // ids although this is a ToggleButton.
    g.setFont (getSymbolFont ((isArrowSymbol (button.getButtonText()) ? 10.0f : 11.0f) * scale));
    g.setColour (getButtonTextColour (button));
    g.drawFittedText (button.getButtonText(), getButtonTextArea (button), juce::Justification::centred, 2);
}

//==============================================================================
LookAndFeelOverlayButton::LookAndFeelOverlayButton()
{
    setOverlayButtonColours (*this);
}

void LookAndFeelOverlayButton::drawButtonText (juce::Graphics& g, juce::TextButton& button, bool, bool)
{
    g.setFont (getButtonFont());
    drawShadowedText (g, button.getButtonText(), getButtonTextArea (button), darkText, whiteBelow);
}

void LookAndFeelOverlayButton::drawToggleButton (juce::Graphics& g, juce::ToggleButton& button, bool isHighlighted,
                                                 bool)
{
    g.setFont (getBoldFont (16 * scale));
    // Black marks a button that is on or under the mouse, grey one that is neither.
    drawShadowedText (g, button.getButtonText(), button.getLocalBounds(),
                      juce::Colour (button.getToggleState() || isHighlighted ? 0xff000000 : 0xff999999), whiteBelow,
                      juce::Justification::centredLeft, 10);
}

void LookAndFeelOverlayButton::drawLabel (juce::Graphics& g, juce::Label& label)
{
    drawHeading (g, label, getBoldFont (16 * scale),
                 dimIfDisabled (label.findColour (juce::Label::textColourId), label));
}

void LookAndFeelOverlayButtonDark::drawButtonText (juce::Graphics& g, juce::TextButton& button, bool, bool)
{
    const auto colour = button.findColour (button.getToggleState() ? juce::TextButton::textColourOnId
                                                                   : juce::TextButton::textColourOffId);
    // The margin's limit grows with the scale here, while getButtonTextArea stops at 4 pixels.
    // Disabled text keeps 0.7 of its alpha instead of the half that dimIfDisabled leaves.
    const int margin = juce::jmin (button.proportionOfHeight (0.3f), scaled (4));
    g.setFont (getButtonFont());
    g.setColour (colour.withMultipliedAlpha (button.isEnabled() ? 1.0f : 0.7f));
    g.drawFittedText (button.getButtonText(), button.getLocalBounds().reduced (1, margin), juce::Justification::centred,
                      2);
}

void LookAndFeelBigLabel::drawLabel (juce::Graphics& g, juce::Label& label)
{
    // The label's own text colour is not used, and a disabled label looks the same as an enabled
    // one.
    drawHeading (g, label, getBoldFont (24 * scale), darkText);
}

} // namespace qelt
