/*
 * Plays both the host and the user on a private X connection: the fixture embeds a JUCE editor in
 * a plain X window, fakes mouse and key input through XTest, and counts the key presses that
 * arrive back at that window. The fakes only queue up on the connection, so an action has to end
 * in settle(), which sends them and runs the message loop until the editor has caught up. Tests
 * click a label or a panel to choose who has the keyboard, then ask countAtHost() whether a key
 * was passed on or kept.
 */
#include "testing/Messages.h"

#include <gtest/gtest.h>
#include <juce_gui_basics/juce_gui_basics.h>

#include <X11/Xutil.h>
#include <X11/extensions/XTest.h>
#include <X11/keysym.h>

namespace
{

using Keys = std::vector<KeySym>;

/** A host's window with an editor in it, and a user before it. */
struct HostKeys : testing::Test
{
    // Works on display and window, which their member initialisers have already opened and
    // created.
    HostKeys()
    {
        XSelectInput (display, window, KeyPressMask);
        XMapWindow (display, window);
        // JUCE talks to the server over another connection, so the window must exist there before
        // the editor is told to use it as its parent.
        XSync (display, False);

        label.setEditable (true);
        label.setBounds (0, 0, 100, 50);
        editor.addAndMakeVisible (label);
        panel.setWantsKeyboardFocus (true);
        panel.setBounds (0, 50, 100, 50);
        editor.addAndMakeVisible (panel);
        editor.setSize (100, 100);
        editor.addToDesktop (0, reinterpret_cast<void*> (window));
        editor.setVisible (true);
        // Clicks would miss the editor before its embedded window has its size.
        EXPECT_TRUE (runMessagesUntil ([this] { return editor.getPeer()->getBounds().getWidth() == 100; }));
    }

    ~HostKeys() override
    {
        // The editor's window is a child of the host's, and closing the connection destroys the
        // host's window, so the editor leaves first.
        editor.removeFromDesktop();
        XCloseDisplay (display);
    }

    // The pointer moves in screen coordinates; these match the editor's because the host's window
    // is created at 0, 0. A count of 2 sends both clicks without a pause, which makes a double
    // click.
    void click (int y, int x = 50, int count = 1, unsigned button = Button1)
    {
        XTestFakeMotionEvent (display, -1, x, y, CurrentTime);

        for (; count > 0; --count)
            for (const int isDown : { True, False })
                XTestFakeButtonEvent (display, button, isDown, CurrentTime);

        settle();
    }

    // Sends nothing by itself: the events wait until a later settle() or XSync. With isDown false
    // the same keys are released, in the same order.
    void hold (const Keys& keys, bool isDown = true)
    {
        for (const auto key : keys)
            XTestFakeKeyEvent (display, XKeysymToKeycode (display, key), isDown, CurrentTime);
    }

    void letGo (const Keys& keys)    { hold (keys, false); }

    void press (KeySym key)
    {
        hold ({ key });
        letGo ({ key });
        settle();
    }

    /** Until the editor has had all input, by a movement of the pointer that comes last. */
    void settle()
    {
        // Remembers the last x at which JUCE reported a move, as the sign that settle() waits for.
        struct : juce::MouseListener
        {
            void mouseMove (const juce::MouseEvent& e) override    { x = e.getScreenX(); }
            int x = 0;
        } pointer;

        juce::Desktop::getInstance().addGlobalMouseListener (&pointer);
        // Takes 10, 20, 10 and so on in turn, since a move to where the pointer already is would
        // give no event to wait for.
        const int x = std::exchange (pointerX, pointerX == 10 ? 20 : 10);
        XTestFakeMotionEvent (display, -1, x, 75, CurrentTime);
        XSync (display, False);
        EXPECT_TRUE (runMessagesUntil ([&] { return pointer.x == x; }));
        juce::Desktop::getInstance().removeGlobalMouseListener (&pointer);
        // Input may have posted further messages, such as a change of focus; they run before the
        // caller looks at the result.
        runPendingMessages();
    }

    /** How often the key reaches the host when it is pressed once. */
    int countAtHost (KeySym key)
    {
        press (key);
        // Fetches what the editor's connection has sent to the host's window, so that the check
        // below, which doesn't wait, finds it.
        XSync (display, False);
        int count = 0;

        // Empties the queue of key presses, including those left by earlier press() calls. Index 0
        // is the key without Shift, so a held modifier doesn't change what is compared.
        for (XEvent event; XCheckTypedEvent (display, KeyPress, &event);)
            count += XLookupKeysym (&event.xkey, 0) == key;

        return count;
    }

    int countSpaces()    { return countAtHost (XK_space); }

    // The modifiers stay down until the key has been counted. Their own presses may reach the host
    // too, but don't match the key.
    int countAtHost (const Keys& modifiers, KeySym key)
    {
        hold (modifiers);
        const int count = countAtHost (key);
        letGo (modifiers);
        settle();
        return count;
    }

    ::Display* display = XOpenDisplay (nullptr);
    ::Window window = XCreateSimpleWindow (display, DefaultRootWindow (display), 0, 0, 100, 100, 0, 0, 0);
    juce::Component editor, panel;
    juce::Label label;
    // Where the next settle() puts the pointer: 10 or 20.
    int pointerX = 10;
};

// Heights for click(): the middle of the label, which covers 0 to 50, and of the panel below it,
// 50 to 100.
constexpr int onLabel = 25, onPanel = 75;

} // namespace

TEST_F (HostKeys, TheHostGetsTheSpaceBarUnlessTextIsTyped)
{
    click (onPanel);
    EXPECT_EQ (countSpaces(), 1);

    const struct { const char* name; std::function<void()> endTyping; } cases[] = {
        { "Return", [this] { press (XK_Return); } },
        { "Escape", [this] { press (XK_Escape); } },
        { "click elsewhere", [this] { click (onPanel); } },
    };

    for (const auto& c : cases)
    {
        // Opens the text field again for each way of closing it: the space is typed while it is
        // open, and the host gets the next one once it has closed.
        click (onLabel);
        EXPECT_EQ (countSpaces(), 0) << c.name;
        c.endTyping();
        EXPECT_FALSE (label.isBeingEdited()) << c.name;
        EXPECT_EQ (countSpaces(), 1) << c.name;
    }
}

TEST_F (HostKeys, AClickThatBringsTheKeyboardBackToTheWindowOpensATextFieldForTyping)
{
    click (onPanel);
    // The keyboard is now with the host's window, so the next click has to fetch it and open the
    // field in one go.
    XSetInputFocus (display, window, RevertToParent, CurrentTime);
    settle();

    click (onLabel);
    press (XK_a);
    press (XK_Return);
    EXPECT_EQ (label.getText(), "a");
}

TEST_F (HostKeys, ADoubleClickOpensATextFieldWithAllTextSelected)
{
    label.setText ("-12", juce::dontSendNotification);
    // The whole text is selected, minus sign included, so 7 replaces "-12".
    click (onLabel, 12, 2);
    press (XK_7);
    press (XK_Return);
    EXPECT_EQ (label.getText(), "7");

    // In the open field it selects the word, as everywhere.
    label.setText ("-12", juce::dontSendNotification);
    // This single click opens the field. The double click then lands in an open one and selects
    // only the digits, so 7 replaces "12" and the minus stays.
    click (onLabel, 80);
    click (onLabel, 12, 2);
    press (XK_7);
    press (XK_Return);
    EXPECT_EQ (label.getText(), "-7");
}

TEST_F (HostKeys, TheSpaceBarIsTypedOnlyIntoANumberThatHasBeenEdited)
{
    label.setKeyboardType (juce::TextInputTarget::decimalKeyboard);
    label.setText ("-12", juce::dontSendNotification);

    // None of these keys edits the text, so the space bar still closes the field and plays.
    for (const KeySym first : { XK_Home, XK_Right, XK_Shift_L })
    {
        click (onLabel);
        press (first);
        EXPECT_EQ (countSpaces(), 1);
        EXPECT_FALSE (label.isBeingEdited());
        EXPECT_EQ (label.getText(), "-12");
    }

    // The same number again, but its unit is still to come.
    click (onLabel);

    // Typing the same text counts as an edit, although a comparison with the old text would show
    // no difference.
    for (const KeySym key : { XK_minus, XK_1, XK_2 })
        press (key);

    EXPECT_EQ (countSpaces(), 0);
    press (XK_Return);
    EXPECT_EQ (label.getText(), "-12 ");
}

TEST_F (HostKeys, AShortcutThatANumberHasNoUseForTakesItAndGoesToTheHost)
{
    const Keys ctrl { XK_Control_L }, alt { XK_Alt_L };
    label.setKeyboardType (juce::TextInputTarget::decimalKeyboard);

    const struct { Keys modifiers, keys; } shortcuts[] = {
        { ctrl, { XK_s, XK_1, XK_space, XK_Return } },
        { alt, { XK_s, XK_1, XK_z, XK_Up } },
        { { XK_Shift_L, XK_Alt_L }, { XK_s } },
    };

    for (const auto& [modifiers, keys] : shortcuts)
        for (const KeySym key : keys)
        {
            // Each shortcut starts from "-12" with a typed 7, so the final "7" shows that the
            // number was taken before the key went on.
            label.setText ("-12", juce::dontSendNotification);
            click (onLabel);
            press (XK_7);
            EXPECT_EQ (countAtHost (modifiers, key), 1) << key;
            EXPECT_FALSE (label.isBeingEdited()) << key;
            EXPECT_EQ (label.getText(), "7") << key;
        }

    // Undo ends with the typing, and doesn't go on in the host.
    click (onLabel);
    press (XK_8);

    // The first undo brings back "7" in place of 8. The other two find nothing to undo and still
    // must not reach the host. Left then moves the caret before the 7, which is why 1 and 2, typed
    // below, make "127".
    for (const KeySym key : { XK_a, XK_z, XK_z, XK_z, XK_Left })
        EXPECT_EQ (countAtHost (ctrl, key), 0) << key;

    for (const KeySym key : { XK_Right, XK_Home, XK_BackSpace })
        EXPECT_EQ (countAtHost (alt, key), 0) << key;

    // On a Russian keyboard: the letter on the key of "C".
    EXPECT_FALSE (label.getCurrentTextEditor()->keyPressed ({ XK_Cyrillic_es, juce::ModifierKeys::ctrlModifier, 0 }));
    EXPECT_TRUE (label.isBeingEdited());

    // AltGr types, and so does any key after an Alt that was let go while the window manager had the keyboard.
    EXPECT_EQ (countAtHost ({ XK_ISO_Level3_Shift }, XK_1), 0);
    // The editor must see Alt go down before the grab begins.
    hold (alt);
    settle();
    // While the grab lasts, key events go to this connection alone, so the editor never hears that
    // Alt was released.
    XGrabKeyboard (display, DefaultRootWindow (display), False, GrabModeAsync, GrabModeAsync, CurrentTime);
    letGo (alt);
    XUngrabKeyboard (display, CurrentTime);
    press (XK_2);
    press (XK_Return);
    EXPECT_EQ (label.getText(), "127");

    // A field for plain text keeps its shortcuts to itself.
    label.setKeyboardType (juce::TextInputTarget::textKeyboard);
    click (onLabel);
    EXPECT_EQ (countAtHost (ctrl, XK_s), 0);
    EXPECT_TRUE (label.isBeingEdited());
}

TEST_F (HostKeys, OnlyTheLeftMouseButtonPressesAButtonWithoutAMenu)
{
    juce::TextButton button;
    int numClicks = 0;
    button.onClick = [&] { ++numClicks; };
    // Covers the panel, so the clicks at onPanel hit the button.
    button.setBounds (panel.getBounds());
    editor.addAndMakeVisible (button);

    for (const bool opensMenu : { false, true })
    {
        if (opensMenu)
            button.getProperties().set ("opensMenu", true);

        // Without the property only Button1 counts as a click; with it, all three do.
        for (const unsigned mouseButton : { Button1, Button2, Button3 })
        {
            numClicks = 0;
            click (onPanel, 50, 1, mouseButton);
            EXPECT_EQ (numClicks, opensMenu || mouseButton == Button1) << mouseButton;
        }
    }
}

TEST_F (HostKeys, AnAltClickOpensNoTextField)
{
    // Opens on single and double clicks alike, so neither may work while Alt is down.
    label.setEditable (true, true);
    hold ({ XK_Alt_L });
    click (onLabel, 50, 2);
    letGo ({ XK_Alt_L });
    EXPECT_FALSE (label.isBeingEdited());
}

TEST_F (HostKeys, AKeyFindsTheEditorThoughNoComponentHasTheKeyboard)
{
    // Leaves the panel as the one visible child that wants the keyboard, so the key has to end
    // there.
    label.setVisible (false);
    click (onPanel);
    juce::Component::unfocusAllComponents();
    press (XK_a);
    EXPECT_TRUE (panel.hasKeyboardFocus (false));
}

TEST_F (HostKeys, AnEditorThatFillsTheScreenStillLeavesTheHostItsKeys)
{
    // The editor gets a window of its own, outside the host's. Going up through its parents would
    // no longer lead to the host, so the property names the host's window.
    editor.removeFromDesktop();
    editor.getProperties().set ("hostWindow", juce::int64 (window));
    editor.addToDesktop (juce::ComponentPeer::windowAppearsOnTaskbar | juce::ComponentPeer::windowHasDropShadow);
    editor.toFront (true);
    click (onPanel);
    EXPECT_EQ (countSpaces(), 1);
}
