#pragma once
#include "qelt/editor/lookandfeel/OverlayLookAndFeel.h"

namespace qelt
{

/** A panel that the editor shows for one task. It reports a result as an action message, and then asks to be closed by
    a change message. Both arrive later, in that order. An overlay never deletes itself. */
class AbstractOverlay : public juce::Component,
                        public juce::ChangeBroadcaster,
                        public juce::ActionBroadcaster
{
public:
    /** Passes a new scale on to the four look-and-feels below, lays out and repaints. */
    virtual void setScale (float);

    float getScale() const                      { return scale; }
    int scaled (float length) const             { return toPixels (length, scale); }

    /** Sends the action, if there is one, and asks to be closed. Only the first call counts. */
    void close (const juce::String& action = {});

    /** Takes the request back: the action has failed, and the user may try again. */
    void stayOpen()                             { closing = false; }
    bool isClosing() const                      { return closing; }

    /** A press outside its bounds reaches an overlay only if it listens to another component's mouse. */
    bool closesOnOutsideClick = false;

    void mouseDown (const juce::MouseEvent&) override;

protected:
    /** Wrapped lines in the regular font, each above a light copy. */
    void drawShadowedTextLine (juce::Graphics&, const juce::String& text, int x, int baselineY, int maximumLineWidth,
                               juce::Colour = juce::Colours::black) const;

    /** One line above a light copy, with an ellipsis if it is too long. */
    static void drawShadowedTextBox (juce::Graphics&, const juce::String& text, juce::Rectangle<int>, const juce::Font&,
                                     juce::Justification = juce::Justification::centredLeft,
                                     juce::Colour = juce::Colours::black);

    LookAndFeelOverlay overlayLookAndFeel;
    LookAndFeelOverlayButton buttonLookAndFeel;
    LookAndFeelBigLabel bigLabelLookAndFeel;
    LookAndFeelOverlaySymbol symbolLookAndFeel;
    float scale = 1.0f;

private:
    bool closing = false;
};

/** The content of a QeltDialog. */
class WindowOverlay : public AbstractOverlay
{
public:
    /** The size is unscaled. The overlay takes it with the first setScale, which its dialog calls. */
    explicit WindowOverlay (const juce::String& title, int width = 420, int height = 200);

    void setScale (float) override;

    /** The close button or Escape was pressed. An overlay with unsaved work asks first. */
    virtual void userTriedToClose()             { close(); }

    /** The grey box, with the shadow of the title bar. */
    void paint (juce::Graphics&) override;

protected:
    /** At the left and the right. */
    int getMargin() const                       { return scaled (14); }

private:
    const int baseWidth, baseHeight;
};

/** A text field that never selects its text when it gets the focus. */
class BetterTextEditor : public juce::TextEditor
{
public:
    using TextEditor::TextEditor;

    void focusGained (FocusChangeType cause) override       { TextEditor::focusLost (cause); }

    /** Escape closes the dialog. */
    bool keyPressed (const juce::KeyPress& key) override
    {
        return key != juce::KeyPress::escapeKey && TextEditor::keyPressed (key);
    }
};

/** A notice over the toolbar. */
class InfoBanner : public AbstractOverlay,
                   private juce::Timer
{
public:
    /** A click sends the action, or closes a banner that has none. With a time of 0 it stays until it is closed. */
    InfoBanner (juce::Colour, const juce::String& message, const juce::String& action, int timeoutMilliseconds);

    const juce::String& getMessage() const      { return message; }

    void paint (juce::Graphics&) override;
    void resized() override;
    void mouseUp (const juce::MouseEvent&) override;

private:
    void timerCallback() override;

    const juce::Colour colour;
    const juce::String message, action;
    juce::ToggleButton closeButton;
};

} // namespace qelt
