/*
 * Checks how JUCE windows get on with the rest of an X11 desktop: a host's windows, a file dialog
 * program, a frame, a new monitor and a pointer held at the screen's edge. Each test plays the
 * other side itself, over its own X connection where it needs one. The server keeps no order
 * between two connections, so such a test calls XSync before it relies on its requests, and runs
 * JUCE's message loop to let it catch up.
 */
#include "testing/Messages.h"
#include "testing/Programs.h"

#include <gtest/gtest.h>
#include <juce_gui_basics/juce_gui_basics.h>

#include <X11/Xlib.h>
#include <X11/extensions/Xrandr.h>

TEST (EmbeddedEditors, DontCoverEachOtherInDifferentWindows)
{
    auto* const host = XOpenDisplay (nullptr);
    ASSERT_NE (host, nullptr) << "The test needs a display.";
    juce::Component editors[2];

    for (auto& editor : editors)
    {
        // The hosts lie apart on the screen, but each editor sits at 0,0 of its own host, so by
        // their bounds alone the two would seem to cover each other.
        const auto x = &editor == editors ? 0 : 200;
        const auto window = XCreateSimpleWindow (host, DefaultRootWindow (host), x, 0, 100, 100, 0, 0, 0);
        // JUCE uses the window over another connection, so the server must know it first.
        XSync (host, False);
        editor.setSize (100, 100);
        editor.addToDesktop (0, reinterpret_cast<void*> (window));
        editor.setVisible (true);
    }

    // The wheel and the pointer reach only an editor that contains the place.
    for (auto& editor : editors)
    {
        EXPECT_TRUE (editor.getPeer()->contains ({ 50, 50 }, true));
        // Raises this editor above the other, which is then asked while it lies behind in JUCE's
        // order.
        editor.toFront (false);
    }

    // The second editor was raised last, so the first is asked once more.
    EXPECT_TRUE (editors[0].getPeer()->contains ({ 50, 50 }, true));

    // Nor do they cover a dialog, which has a window of its own.
    juce::Component dialog;

    for (auto& editor : editors)
    {
        dialog.setBounds (editor.getScreenBounds());
        dialog.addToDesktop (0);
        dialog.setVisible (true);
        // Raised after the dialog and at the same place, the editor would hide it if it counted as
        // a window on the screen.
        editor.toFront (false);
        EXPECT_TRUE (dialog.getPeer()->contains ({ 50, 50 }, true));
    }

    // The server destroys the hosts, and the windows inside them, when their connection closes, so
    // the editors must be out by then.
    for (auto& editor : editors)
        editor.removeFromDesktop();

    XCloseDisplay (host);
}

// Hosts resize the window, and the editor learns of it later.
TEST (EmbeddedEditors, KeepTheSizeThatTheyGotAfterARest)
{
    // Keeps hold of the image that was painted into last. Its reference count is 0 before the
    // first paint, and 1 once JUCE has let go and only this copy is left.
    struct : juce::LookAndFeel_V4
    {
        std::unique_ptr<juce::LowLevelGraphicsContext> createGraphicsContext (
            const juce::Image& image, juce::Point<int> origin, const juce::RectangleList<int>& clip) override
        {
            picture = image;
            return LookAndFeel_V4::createGraphicsContext (image, origin, clip);
        }

        juce::Image picture;
    } lookAndFeel;

    auto* const host = XOpenDisplay (nullptr);
    ASSERT_NE (host, nullptr) << "The test needs a display.";
    const auto window = XCreateSimpleWindow (host, DefaultRootWindow (host), 0, 0, 200, 200, 0, 0, 0);
    XMapWindow (host, window);
    XSync (host, False);

    juce::Component editor;
    editor.setLookAndFeel (&lookAndFeel);
    editor.setSize (100, 100);
    editor.addToDesktop (0, reinterpret_cast<void*> (window));
    editor.setVisible (true);

    // JUCE drops the picture of a window that doesn't paint.
    ASSERT_TRUE (runMessagesUntil ([&] { return lookAndFeel.picture.getReferenceCount() == 1; }));

    const auto own = reinterpret_cast<Window> (editor.getWindowHandle());
    // Resized behind JUCE's back, as a host does it: the window is now 200 wide while the editor
    // still believes in 100.
    XResizeWindow (host, own, 200, 200);
    XSync (host, False);
    editor.repaint();
    // Painting before the messages run makes JUCE draw with the old size, after a rest in which it
    // dropped its picture.
    editor.getPeer()->performAnyPendingRepaintsNow();

    // Each round clears the whole window, as a width and height of 0 reach to its edges, and the
    // True asks for an Expose event, which gets JUCE to handle the resize.
    EXPECT_TRUE (runMessagesUntil ([&]
    {
        // JUCE may have the event, but handles it only when another one comes.
        XClearArea (host, own, 0, 0, 0, 0, True);
        XSync (host, False);
        return editor.getWidth() == 200;
    }));

    editor.removeFromDesktop();
    editor.setLookAndFeel (nullptr);
    XCloseDisplay (host);
}

// The test is the desktop's program for it.
TEST (FileDialog, BeginsInItsFolderAndLeavesTheHostInItsOwn)
{
    // This zenity only writes down its arguments. It prints no file name, so the chooser closes
    // without a choice.
    makeProgram ("zenity", "echo \"$@\" >~/arguments");
    const juce::File folder ("~/bin"), arguments ("~/arguments");
    const auto before = juce::File::getCurrentWorkingDirectory();
    bool isClosed = false;
    juce::FileChooser chooser ("Save", folder);
    chooser.launchAsync (juce::FileBrowserComponent::saveMode, [&] (const auto&) { isClosed = true; });
    EXPECT_TRUE (runMessagesUntil ([&] { return isClosed; }));
    // The working directory belongs to the whole process, so a dialog that begins elsewhere must
    // not move the host there.
    EXPECT_EQ (juce::File::getCurrentWorkingDirectory(), before);
    // The slash at the end matters: without it, zenity would take bin for the name of a file in
    // the home folder.
    EXPECT_TRUE (arguments.loadFileAsString().trimEnd().endsWith ("--filename=" + folder.getFullPathName() + "/"));
}

// The test is the window manager: it puts a new window into a frame, and the frame in its place.
TEST (NewWindow, StaysInItsPlaceWhileItGetsAFrame)
{
    auto* const manager = XOpenDisplay (nullptr);
    ASSERT_NE (manager, nullptr) << "The test needs a display.";
    juce::Component dialog;
    dialog.setBounds (300, 200, 100, 100);
    dialog.addToDesktop (0);
    // Lets JUCE deal with the events of the new window before the frame comes.
    juce::MessageManager::getInstance()->runDispatchLoopUntil (100);

    const auto frame = XCreateSimpleWindow (manager, DefaultRootWindow (manager), 0, 0, 100, 100, 0, 0, 0);
    // The window is now at 0,0 in a frame that is itself at 0,0. JUCE must not take this for a
    // move away from 300,200.
    XReparentWindow (manager, reinterpret_cast<Window> (dialog.getWindowHandle()), frame, 0, 0);
    XSync (manager, False);
    // The right outcome is that nothing changes, so there is no condition to wait for, only a time
    // in which a wrong move would show.
    juce::MessageManager::getInstance()->runDispatchLoopUntil (200);
    EXPECT_EQ (dialog.getPosition(), juce::Point (300, 200));

    dialog.removeFromDesktop();
    XCloseDisplay (manager);
}

// The user connects a monitor while the host runs.
TEST (Screens, ThatComeLaterAreKnown)
{
    auto* const user = XOpenDisplay (nullptr);
    ASSERT_NE (user, nullptr) << "The test needs a display.";
    const auto root = DefaultRootWindow (user);
    // Begins just where the screen ends, a place that no other display should have.
    const juce::Rectangle<int> area (DisplayWidth (user, 0), 0, 500, 400);
    const auto isKnown = [&]
    {
        return std::ranges::count (juce::Desktop::getInstance().getDisplays().displays, area,
                                   &juce::Displays::Display::totalArea) == 1;
    };
    // Without this check, a display that was there before would let the test pass.
    EXPECT_FALSE (isKnown());

    // With no outputs the monitor is a mere name and rectangle, so the test needs no hardware for
    // it.
    XRRMonitorInfo monitor { .name = XInternAtom (user, "connected", False), .primary = False, .automatic = False,
                             .noutput = 0, .x = area.getX(), .y = area.getY(), .width = area.getWidth(),
                             .height = area.getHeight(), .mwidth = 500, .mheight = 400, .outputs = nullptr };
    XRRSetMonitor (user, root, &monitor);
    XSync (user, False);
    EXPECT_TRUE (runMessagesUntil (isKnown));

    // Such a monitor stays in the server after the connection closes, so it is deleted, and JUCE
    // must notice that too.
    XRRDeleteMonitor (user, root, monitor.name);
    XSync (user, False);
    EXPECT_TRUE (runMessagesUntil ([&] { return ! isKnown(); }));
    XCloseDisplay (user);
}

// At the screen's edge, the hidden pointer is put back into the middle of the editor. The test is the X server, and
// tells where it is.
TEST (LongDrag, GoesOnEvenlyPastTheEdgeOfTheScreen)
{
    struct : juce::Component
    {
        void mouseDrag (const juce::MouseEvent& e) override
        {
            // Asked for at each drag event, and it is what lets the offset below grow beyond the
            // screen.
            e.source.enableUnboundedMouseMovement (true);
            way = e.getOffsetFromDragStart();
        }

        juce::Point<int> way;
    } knob;

    const juce::Point<int> start { 110, 200 };
    juce::Component editor;
    editor.setBounds (start.x - 10, start.y - 10, 20, 20);
    editor.addAndMakeVisible (knob);
    // The knob's middle is at 114,204, away from the editor's at 110,200. Only the latter equals
    // start, where the pointer is expected to be put back.
    knob.setBounds (8, 8, 12, 12);
    editor.addToDesktop (0);
    editor.setVisible (true);

    const auto tell = [&] (juce::Point<int> place, int button)
    {
        // Places are on the screen, but the peer wants them in the editor, whose corner is at
        // 100,190: 110,100 becomes 10,-90.
        editor.getPeer()->handleMouseEvent (juce::MouseInputSource::InputSourceType::mouse,
                                            (place - editor.getPosition()).toFloat(), button, 0.0f, 0.0f,
                                            juce::Time::currentTimeMillis());
    };

    // Each case lists the places told after the press, and the way that the hand went. A jump to
    // start is the pointer being put back and counts for nothing. In the first case 200 to 0 gives
    // -200, twice, so -400. In the second the hand reaches 6,-200, the two motions on their way
    // add 3,40 each, and after the jump 113,220 adds 3,20: in all 15,-100. In the fifth, 125,0 is
    // the jump back to the edge, so the way stays at 12,-240.
    const struct { const char* name; std::vector<juce::Point<int>> places; juce::Point<int> way; } cases[] = {
        { "the edge is reached twice",
          { { 110, 100 }, { 110, 0 }, start, { 110, 100 }, { 110, 0 }, start }, { 0, -400 } },
        { "further motions were on their way, and the hand had turned",
          { { 113, 100 }, { 116, 0 }, { 119, 40 }, { 122, 80 }, start, { 113, 220 } }, { 15, -100 } },
        { "the hand turns slowly, and back quickly",
          { { 110, 100 }, { 110, 0 }, start, { 110, 210 }, { 110, 115 } }, { 0, -285 } },
        { "once put back, the pointer is held there",
          { { 110, 100 }, { 110, 0 }, start, { 110, 195 }, start }, { 0, -205 } },
        { "XWayland takes the pointer back to the edge",
          { { 113, 100 }, { 116, 0 }, start, { 113, 180 }, { 116, 160 }, { 125, 0 }, start }, { 12, -240 } },
        { "and the hand turns",
          { { 113, 100 }, { 116, 0 }, start, { 113, 180 }, { 119, 20 }, { 119, 40 } }, { 9, -200 } },
        { "a tablet moves on while the pointer is put back",
          { { 110, 100 }, { 110, 0 }, { 110, 50 }, { 110, 90 }, start, { 110, 95 }, { 110, 105 } }, { 0, -100 } },
        { "a tablet wanders along the edge, and back",
          { { 110, 100 }, { 110, 0 }, start, { 115, 0 }, { 230, 0 }, { 110, 100 }, start, { 110, 300 } }, { -5, 100 } },
        { "a tablet has come near the editor meanwhile",
          { { 50, 200 }, { 0, 200 }, { 30, 200 }, { 60, 200 }, start, { 70, 200 }, { 100, 200 } }, { -20, 0 } },
    };

    for (const auto& c : cases)
    {
        tell (start, juce::ModifierKeys::leftButtonModifier);

        for (const auto place : c.places)
            tell (place, juce::ModifierKeys::leftButtonModifier);

        // The release ends the drag at start, so the next case begins afresh. The way is still the
        // one from the last mouseDrag.
        tell (start, 0);
        EXPECT_EQ (knob.way, c.way) << c.name;
    }
}
