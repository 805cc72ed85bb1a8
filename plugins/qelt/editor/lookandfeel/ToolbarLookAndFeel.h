/*
 * Gives the toolbar's controls solid bodies with shadowed text, and right-click menus a flat look
 * without bodies. JUCE calls the overrides when a component needs a size, a font or its painting.
 * The toolbar variants inherit one class and replace only the drawing of their buttons, with the
 * help of its protected painters. The context menu class starts again from the scalable base, so a
 * change to the toolbar's look doesn't reach it. Sizes that use the scale read it at each call, so
 * after a change the components must be laid out and repainted.
 */
#pragma once
#include "qelt/editor/lookandfeel/ScalableLookAndFeel.h"

namespace qelt
{

/** The toolbar's grey buttons and combo boxes, their dark lists, and the editor's tooltips. */
class LookAndFeelToolbar : public ScalableLookAndFeel
{
public:
    LookAndFeelToolbar();

    void drawButtonBackground (juce::Graphics&, juce::Button&, const juce::Colour&, bool, bool isDown) override;
    void drawButtonText (juce::Graphics&, juce::TextButton&, bool isHighlighted, bool isDown) override;
    void drawToggleButton (juce::Graphics&, juce::ToggleButton&, bool isHighlighted, bool isDown) override;
    void changeToggleButtonWidthToFitText (juce::ToggleButton&) override;
    // Empty because a toggle button here shows its state by a pressed body or by its text, not by
    // a box.
    void drawTickBox (juce::Graphics&, juce::Component&, float, float, float, float, bool, bool, bool, bool) override {}

    void fillTextEditorBackground (juce::Graphics&, int width, int height, juce::TextEditor&) override;
    void drawTextEditorOutline (juce::Graphics&, int width, int height, juce::TextEditor&) override;

    // JUCE also gives this font to the editor of a label, so the text keeps its size when editing
    // starts.
    juce::Font getLabelFont (juce::Label&) override             { return getTextFont(); }
    void drawLabel (juce::Graphics&, juce::Label&) override;

    juce::Font getComboBoxFont (juce::ComboBox&) override       { return getTextFont(); }
    // Besides painting, this stores the box's menu colour in the look-and-feel; it stays there
    // until another box is painted.
    void drawComboBox (juce::Graphics&, int width, int height, bool, int, int, int, int, juce::ComboBox&) override;
    void positionComboBoxText (juce::ComboBox&, juce::Label&) override;

    // Items are measured and painted with getTextFont directly, so overriding this method alone
    // doesn't change them.
    juce::Font getPopupMenuFont() override                      { return getTextFont(); }
    void drawPopupMenuBackground (juce::Graphics&, int width, int height) override;
    void drawPopupMenuItem (juce::Graphics&, const juce::Rectangle<int>&, bool isSeparator, bool isActive,
                            bool isHighlighted, bool isTicked, bool hasSubMenu, const juce::String& text,
                            const juce::String& shortcut, const juce::Drawable*, const juce::Colour*) override;
    void drawPopupMenuUpDownArrow (juce::Graphics&, int width, int height, bool isUpArrow) override;
    // The last two arguments receive the width and the height.
    void getIdealPopupMenuItemSize (const juce::String&, bool isSeparator, int standardHeight, int&, int&) override;

    // Ignores the area in which the tip should lie; the position depends on the mouse and the
    // scale alone.
    juce::Rectangle<int> getTooltipBounds (const juce::String&, juce::Point<int>, juce::Rectangle<int>) override;
    void drawTooltip (juce::Graphics&, const juce::String& text, int width, int height) override;

protected:
    // 14, 17.5 or 21 at the three scales. It isn't virtual, so a subclass that needs another font
    // has to override the drawing methods, as LookAndFeelToolbarSymbol does.
    juce::Font getTextFont() const                              { return getRegularFont (14 * scale); }

    /** The body of a button or a combo box, in its TextButton::buttonColourId. */
    void drawButtonShape (juce::Graphics&, const juce::Component&, bool isDown) const;

    /** A body with "A" and "B" on it, one of them bright. */
    void drawStateButton (juce::Graphics&, const juce::Button&, bool isDown, bool showsB) const;

private:
    juce::TextLayout layoutTooltip (const juce::String& text) const;
};

/** For the toggle button that is shown while state A is active. */
class LookAndFeelToolbarAB : public LookAndFeelToolbar
{
public:
    void drawToggleButton (juce::Graphics&, juce::ToggleButton&, bool isHighlighted, bool isDown) override;
};

/** For the toggle button that is shown while state B is active. */
class LookAndFeelToolbarBA : public LookAndFeelToolbar
{
public:
    void drawToggleButton (juce::Graphics&, juce::ToggleButton&, bool isHighlighted, bool isDown) override;
};

/** For buttons whose text is a Symbol. */
class LookAndFeelToolbarSymbol : public LookAndFeelToolbar
{
public:
    // Draws only the symbol; the body still comes from the inherited drawButtonBackground.
    void drawButtonText (juce::Graphics&, juce::TextButton&, bool isHighlighted, bool isDown) override;
    // Has to paint the body as well, since JUCE makes a single call for a toggle button.
    void drawToggleButton (juce::Graphics&, juce::ToggleButton&, bool isHighlighted, bool isDown) override;
};

//==============================================================================
/** The white menus of a right click. Of controls it draws plain texts at most. */
class LookAndFeelContextMenu : public ScalableLookAndFeel
{
public:
    LookAndFeelContextMenu();

    /** Of buttons and labels; it doesn't grow with the scale. */
    virtual juce::Font getContextMenuFont()                     { return getRegularFont (14); }

    // Empty, so a text button consists of its text alone, whether or not it is pressed.
    void drawButtonBackground (juce::Graphics&, juce::Button&, const juce::Colour&, bool, bool) override {}
    void drawButtonText (juce::Graphics&, juce::TextButton&, bool isHighlighted, bool isDown) override;
    void drawToggleButton (juce::Graphics&, juce::ToggleButton&, bool isHighlighted, bool isDown) override;
    void changeToggleButtonWidthToFitText (juce::ToggleButton&) override;
    void drawTickBox (juce::Graphics&, juce::Component&, float, float, float, float, bool, bool, bool, bool) override {}

    juce::Font getLabelFont (juce::Label&) override             { return getContextMenuFont(); }
    // Paints nothing, not even a background. getLabelFont still matters, as JUCE uses it for the
    // editor of an editable label.
    void drawLabel (juce::Graphics&, juce::Label&) override     {}

    // Depends on the height of the box and not on the scale; positionComboBoxText hands it to the
    // box's label.
    juce::Font getComboBoxFont (juce::ComboBox&) override;
    void drawComboBox (juce::Graphics&, int, int, bool, int, int, int, int, juce::ComboBox&) override {}
    void positionComboBoxText (juce::ComboBox&, juce::Label&) override;

    // Gives a size without using the mouse position; the text wraps at a fixed width.
    juce::Rectangle<int> getTooltipBounds (const juce::String&, juce::Point<int>, juce::Rectangle<int>) override;
    void drawTooltip (juce::Graphics&, const juce::String& text, int width, int height) override;

    // Grows with the scale, unlike the font of the controls. Measuring and painting both start
    // from this method and then limit its height to the item, so overriding it changes both alike.
    juce::Font getPopupMenuFont() override                      { return getRegularFont (14 * scale); }
    void drawPopupMenuBackground (juce::Graphics&, int width, int height) override;
    void drawPopupMenuItem (juce::Graphics&, const juce::Rectangle<int>&, bool isSeparator, bool isActive,
                            bool isHighlighted, bool isTicked, bool hasSubMenu, const juce::String& text,
                            const juce::String& shortcut, const juce::Drawable*, const juce::Colour*) override;
    // The toolbar's look has no override of this, so section headers in its lists are drawn by
    // JUCE's V4 look.
    void drawPopupMenuSectionHeader (juce::Graphics&, const juce::Rectangle<int>&, const juce::String&) override;
    void drawPopupMenuUpDownArrow (juce::Graphics&, int width, int height, bool isUpArrow) override;
    void getIdealPopupMenuItemSize (const juce::String&, bool isSeparator, int standardHeight, int&, int&) override;
};

} // namespace qelt
