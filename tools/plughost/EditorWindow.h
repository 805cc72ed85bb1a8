#pragma once

#include "HostedPlugin.h"

/** A plug-in's editor in a window at the top left of the screen, with a mouse and a keyboard to use it. Positions are
    pixels of the screen, and so of the editor too. All failures are std::runtime_error. */
class EditorWindow
{
public:
    static bool isDisplayAvailable();

    /** Fails without a display, or if the plug-in has no editor. */
    explicit EditorWindow (HostedPlugin&);
    ~EditorWindow();

    /** Runs messages until the editor has drawn itself, however busy the machine is. */
    void waitUntilPainted();

    /** Gives the editor the keyboard focus, as a window manager would. JUCE shows no tips without it. */
    void giveFocus();

    //==============================================================================
    enum class MouseButton { left = 1, right = 3 };

    /** Moves the pointer. Fails for a position that takePictureOfScreen wouldn't show. */
    void pointAt (juce::Point<int>);

    void press (juce::Point<int>, MouseButton = MouseButton::left);
    void release (MouseButton = MouseButton::left);
    void click (juce::Point<int>, MouseButton = MouseButton::left);
    void doubleClick (juce::Point<int>);
    void drag (juce::Point<int> from, juce::Point<int> to);

    /** Positive notches turn the wheel upwards. */
    void turnWheel (juce::Point<int>, int notches);

    //==============================================================================
    /** X11 key symbols, in the order in which the keys go down. */
    using Keys = std::vector<unsigned long>;

    /** Reads "ctrl+shift+z" or "Return". The result is empty if a name is unknown. */
    static Keys parseKeys (const juce::String& names);

    /** Presses the keys and lets go. */
    void strike (const Keys&);

    /** Keeps these keys down, in place of those that were held before. */
    void hold (const Keys&);

    void type (const juce::String& asciiText);

    //==============================================================================
    /** The editor's window alone. Menus and dialogs leave black holes in it. */
    juce::Image takePicture();

    /** The editor and all other windows on the screen: menus, dialogs, tips. */
    juce::Image takePictureOfScreen();

private:
    juce::Rectangle<int> getAreaInUse() const;
    void moveMouse (juce::Point<int>);
    void sendClicks (unsigned button, int count);
    void sendKeys (Keys, bool down);

    /** Lets the plug-in handle the input that was sent. */
    void settle();

    std::unique_ptr<juce::AudioProcessorEditor> editor;
    struct _XDisplay* display = nullptr;    // a connection of our own, so that JUCE's isn't disturbed
    Keys heldKeys;
};
