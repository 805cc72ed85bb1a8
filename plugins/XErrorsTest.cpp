/*
 * Checks that an editor outlives the host window it is embedded in, when the host destroys that
 * first.
 */
#include <gtest/gtest.h>
#include <juce_gui_basics/juce_gui_basics.h>

#include <X11/Xlib.h>

TEST (XErrors, AHostMayDestroyItsWindowBeforeTheEditor)
{
    auto* const host = XOpenDisplay (nullptr);
    ASSERT_NE (host, nullptr) << "The test needs a display.";
    const auto window = XCreateSimpleWindow (host, DefaultRootWindow (host), 0, 0, 100, 100, 0, 0, 0);
    XSync (host, False);

    juce::Component editor;
    editor.setSize (50, 50);
    editor.addToDesktop (0, reinterpret_cast<void*> (window));
    editor.setVisible (true);

    // The editor's own window goes with its parent, so the calls below act on a window that no
    // longer exists.
    XDestroyWindow (host, window);
    XCloseDisplay (host);

    editor.setSize (60, 60);
    EXPECT_FALSE (editor.getPeer()->isFocused());
    editor.toFront (true);
    editor.removeFromDesktop();
}
