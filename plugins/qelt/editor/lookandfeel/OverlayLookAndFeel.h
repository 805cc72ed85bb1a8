/*
 * Gives JUCE's stock widgets the look of dialogs: JUCE calls these overrides whenever a component
 * that uses one of the objects needs a size, a font or its painting. One class carries the whole
 * look, and subclasses replace single parts of it by overriding again. The last three classes
 * start from the plain scalable base, so whatever they don't override is left to JUCE's V4 look.
 * Components don't own their look-and-feel, so these objects must outlive the components that use
 * them.
 */
#pragma once
#include "qelt/editor/lookandfeel/ScalableLookAndFeel.h"

namespace qelt
{

/** The light look of dialogs. An open editor makes it JUCE's default, for alert boxes and the file browser. */
class LookAndFeelOverlay : public ScalableLookAndFeel
{
public:
    // Runs before the constructors of the subclasses below, so a colour that a subclass sets
    // replaces one set here.
    LookAndFeelOverlay();

    // Worked out on each call, so it follows the current scale: 14, 17.5 or 21. Labels, alert
    // windows and popup menus take their fonts from here.
    juce::Font getOverlayFont() const                           { return getRegularFont (14 * scale); }

    // The caller owns the result. Null is allowed and means no shadow.
    std::unique_ptr<juce::DropShadower> createDropShadowerForComponent (juce::Component&) override;

    // JUCE calls this before drawButtonText, so the text lands on top. A toggle button gets no
    // such call, only drawToggleButton.
    void drawButtonBackground (juce::Graphics&, juce::Button&, const juce::Colour&, bool, bool isDown) override;
    void drawButtonText (juce::Graphics&, juce::TextButton&, bool isHighlighted, bool isDown) override;
    void drawToggleButton (juce::Graphics&, juce::ToggleButton&, bool isHighlighted, bool isDown) override;
    void changeToggleButtonWidthToFitText (juce::ToggleButton&) override;
    // Being virtual, the box can be replaced alone, as LookAndFeelOverlayCheckbox does.
    void drawTickBox (juce::Graphics&, juce::Component&, float x, float y, float w, float h,
                      bool isTicked, bool isEnabled, bool isHighlighted, bool isDown) override;

    void fillTextEditorBackground (juce::Graphics&, int width, int height, juce::TextEditor&) override;
    // JUCE paints the outline after the editor's children, so it lies above the text, while the
    // background lies below it.
    void drawTextEditorOutline (juce::Graphics&, int width, int height, juce::TextEditor&) override;

    juce::Font getLabelFont (juce::Label&) override             { return getOverlayFont(); }
    void drawLabel (juce::Graphics&, juce::Label&) override;

    juce::Font getComboBoxFont (juce::ComboBox&) override       { return getRegularFont (14); }
    void drawComboBox (juce::Graphics&, int width, int height, bool isDown,
                       int buttonX, int buttonY, int buttonW, int buttonH, juce::ComboBox&) override;
    void positionComboBoxText (juce::ComboBox&, juce::Label&) override;

    /** Only a sunken frame: the value is read from the text box. */
    void drawLinearSlider (juce::Graphics&, int, int, int width, int height, float, float, float,
                           juce::Slider::SliderStyle, juce::Slider&) override;
    // The slider takes ownership of the returned label.
    juce::Label* createSliderTextBox (juce::Slider&) override;

    //==============================================================================
    juce::AlertWindow* createAlertWindow (const juce::String& title, const juce::String& message,
                                          const juce::String& button1, const juce::String& button2,
                                          const juce::String& button3, juce::MessageBoxIconType, int numButtons,
                                          juce::Component* associatedComponent) override;
    void drawAlertBox (juce::Graphics&, juce::AlertWindow&, const juce::Rectangle<int>&, juce::TextLayout&) override;
    // No style flags: on the desktop the window asks for no native title bar, no system shadow and
    // no taskbar entry.
    int getAlertBoxWindowFlags() override                       { return 0; }
    // 22, 28 or 33 pixels at the three scales; 27.5 is rounded up.
    int getAlertWindowButtonHeight() override                   { return scaled (22); }
    juce::Font getAlertWindowMessageFont() override             { return getOverlayFont(); }
    juce::Font getAlertWindowFont() override                    { return getOverlayFont(); }

    // The origin is the top left of the title bar, and titleX is where the space between the
    // buttons begins.
    void drawDocumentWindowTitleBar (juce::DocumentWindow&, juce::Graphics&, int w, int h, int titleX, int,
                                     const juce::Image*, bool) override;
    // The window takes ownership of the returned button.
    juce::Button* createDocumentWindowButton (int buttonType) override;
    // A pointer is null for a button that the window doesn't have.
    void positionDocumentWindowButtons (juce::DocumentWindow&, int barX, int barY, int barW, int barH,
                                        juce::Button*, juce::Button*, juce::Button* closeButton, bool) override;

    juce::Font getPopupMenuFont() override                      { return getOverlayFont(); }
    void drawPopupMenuBackground (juce::Graphics&, int width, int height) override;
    void drawPopupMenuSectionHeader (juce::Graphics&, const juce::Rectangle<int>&, const juce::String&) override;
    void drawPopupMenuUpDownArrow (juce::Graphics&, int width, int height, bool isUpArrow) override;
    // The last two arguments are results, the width and the height. A standardHeight of zero means
    // that the menu sets none.
    void getIdealPopupMenuItemSize (const juce::String&, bool isSeparator, int standardHeight, int&, int&) override;

    /** An item at the origin, for components that show a menu of their own. */
    virtual void drawMenuItem (juce::Graphics&, int width, int height, bool isSeparator, bool isActive,
                               bool isHighlighted, bool isTicked, bool hasSubMenu, const juce::String& text,
                               const juce::String& shortcut, const juce::Image*, const juce::Colour* textColour);

    // JUCE sizes the tip's window from this result and then has drawTooltip paint into it, so the
    // text must wrap alike in both.
    juce::Rectangle<int> getTooltipBounds (const juce::String&, juce::Point<int>, juce::Rectangle<int>) override;
    void drawTooltip (juce::Graphics&, const juce::String& text, int width, int height) override;

protected:
    /** The raised box of buttons, combo boxes and check boxes. */
    void drawButtonShape (juce::Graphics&, juce::Rectangle<float>, bool isHighlighted, bool isDown) const;

    /** A button's text in this font, above its white copy. */
    void drawRaisedText (juce::Graphics&, const juce::Button&, const juce::Font&) const;

private:
    juce::TextLayout layoutTooltip (const juce::String& text) const;
};

/** Text blocks without a frame, on the grey of a dialog. */
class LfTextEditor : public LookAndFeelOverlay
{
public:
    LfTextEditor();

    void fillTextEditorBackground (juce::Graphics&, int width, int height, juce::TextEditor&) override;
    // Empty, so that no border appears, with or without the keyboard focus.
    void drawTextEditorOutline (juce::Graphics&, int, int, juce::TextEditor&) override {}
    // 15, 18.75 or 22.5, slightly larger than the labels of the base class.
    juce::Font getLabelFont (juce::Label&) override             { return getRegularFont (15 * scale); }
    void drawLabel (juce::Graphics&, juce::Label&) override;

protected:
    void drawFramedLabel (juce::Graphics&, juce::Label&, juce::Colour textColour);
};

/** The same on the white of a help tip. */
class LfBubbleTextEditor : public LfTextEditor
{
public:
    // Keeps the missing outline and the larger label font of LfTextEditor; only the background and
    // the labels are drawn anew.
    LfBubbleTextEditor();

    void fillTextEditorBackground (juce::Graphics&, int width, int height, juce::TextEditor&) override;
    void drawLabel (juce::Graphics&, juce::Label&) override;
};

/** Square check boxes in place of the round ones. */
class LookAndFeelOverlayCheckbox : public LookAndFeelOverlay
{
public:
    LookAndFeelOverlayCheckbox();

    void drawTickBox (juce::Graphics&, juce::Component&, float x, float y, float w, float h,
                      bool isTicked, bool isEnabled, bool isHighlighted, bool isDown) override;
};

/** Makes a text button look like a combo box. */
class LookAndFeelOverlayComboButton : public LookAndFeelOverlay
{
public:
    // The body still comes from the inherited drawButtonBackground, which JUCE calls first.
    void drawButtonText (juce::Graphics&, juce::TextButton&, bool isHighlighted, bool isDown) override;
};

/** For buttons whose text is a Symbol. Toggle buttons have no body. */
class LookAndFeelOverlaySymbol : public LookAndFeelOverlay
{
public:
    void drawButtonText (juce::Graphics&, juce::TextButton&, bool isHighlighted, bool isDown) override;
    void drawToggleButton (juce::Graphics&, juce::ToggleButton&, bool isHighlighted, bool isDown) override;
};

/** Bold text without a body: tabs and headings. */
class LookAndFeelOverlayButton : public ScalableLookAndFeel
{
public:
    LookAndFeelOverlayButton();

    // Virtual, so that a subclass can change the font without drawing the text itself.
    virtual juce::Font getButtonFont()                          { return getBoldFont (14 * scale); }
    void drawButtonBackground (juce::Graphics&, juce::Button&, const juce::Colour&, bool, bool) override {}
    void drawButtonText (juce::Graphics&, juce::TextButton&, bool isHighlighted, bool isDown) override;
    void drawToggleButton (juce::Graphics&, juce::ToggleButton&, bool isHighlighted, bool isDown) override;
    void drawLabel (juce::Graphics&, juce::Label&) override;
};

/** The same for buttons only, in their own text colours. */
class LookAndFeelOverlayButtonDark : public ScalableLookAndFeel
{
public:
    // Independent of the method of the same name in LookAndFeelOverlayButton, as neither class
    // derives from the other.
    virtual juce::Font getButtonFont()                          { return getBoldFont (14 * scale); }
    void drawButtonBackground (juce::Graphics&, juce::Button&, const juce::Colour&, bool, bool) override {}
    void drawButtonText (juce::Graphics&, juce::TextButton&, bool isHighlighted, bool isDown) override;
};

// Changes the painting of labels and nothing else.
class LookAndFeelBigLabel : public ScalableLookAndFeel
{
public:
    void drawLabel (juce::Graphics&, juce::Label&) override;
};

} // namespace qelt
