/*
 * Sends a click to its own window, moves it into Xlib's queue before JUCE sees it, and checks that
 * deliverWaitingEvents still brings it to the component.
 */
#include "testing/Messages.h"

#include <gtest/gtest.h>

#define JUCE_GUI_BASICS_INCLUDE_XHEADERS 1
#include "common/HostWindow.h"

// OpenGL's thread reads them at any time, and the connection then has no new bytes.
TEST (HostWindow, AClickCountsThoughAnotherThreadHasReadIt)
{
    struct : juce::Component
    {
        void mouseDown (const juce::MouseEvent&) override    { isClicked = true; }

        bool isClicked = false;
    } editor;

    editor.setBounds (100, 100, 100, 100);
    editor.addToDesktop (0);
    editor.setVisible (true);
    runPendingMessages();

    auto* display = juce::XWindowSystem::getInstance()->getDisplay();
    auto& x = *juce::X11Symbols::getInstance();
    const auto window = ::Window (editor.getWindowHandle());
    // Waits for the server's reply and thereby queues all events sent before it. False keeps them
    // in the queue.
    const auto readEvents = [&] { x.xSync (display, False); };

    XEvent click {};
    click.xbutton = { .type = ButtonPress, .window = window, .time = 1, .x = 50, .y = 50, .button = Button1 };
    x.xSendEvent (display, window, False, NoEventMask, &click);
    readEvents();
    common::deliverWaitingEvents (editor);
    // Leaves the connection without new bytes, so that only the posted call can deliver the click.
    readEvents();
    runPendingMessages();
    EXPECT_TRUE (editor.isClicked);
}
