#pragma once

#include "HostedPlugin.h"

/** A plug-in's editor in a window on the screen, with a hand on the mouse. Positions are pixels in the editor. */
class EditorWindow
{
public:
    static bool isDisplayAvailable();

    /** Fails with std::runtime_error without a display, or if the plug-in has no editor. */
    explicit EditorWindow (HostedPlugin&);
    ~EditorWindow();

    /** Runs messages until the editor has drawn itself, however busy the machine is. */
    void waitUntilPainted();

    void click (juce::Point<int>);
    void drag (juce::Point<int> from, juce::Point<int> to);

    /** What the screen shows of the editor. */
    juce::Image takePicture();

private:
    void moveMouse (juce::Point<int>);
    void pressButton (bool down);

    std::unique_ptr<juce::AudioProcessorEditor> editor;
    void* display = nullptr;    // a connection of our own, so that JUCE's isn't disturbed
};
