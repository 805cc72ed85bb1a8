/*
 * Uses the gallery, which runs in this process, through the mouse and keyboard of a virtual X
 * server, so that input takes the whole way through the window system. Input and its effect are
 * not in step, so after an action the tests wait for a condition before they go on. Screen pixels,
 * the server's list of windows and the controls' own state serve as evidence. Each test runs once
 * without a window manager and once with Openbox.
 */
#include "gui/controls/edit.h"
#include "gui/controls/menu_bar.h"
#include "gui/controls/value_control.h"
#include "platform/window/testing/virtual_display.h"
#include "tools/guiview/testing/gallery.h"
#include <gtest/gtest.h>

using platform::window::Point;
using platform::window::testing::Program;
using platform::window::testing::VirtualDisplay;

namespace {

// Ten pixels in from the part's top left corner, so the part has to be larger than that both ways.
// The result is in screen coordinates, as the display's mouse needs them.
Point PointInside(const ZControl& control, const ZRect& part)
{
    const ZPoint point = control.ToScreen(part.TopLeft() + ZPoint{10, 10});
    return {point.x, point.y};
}

// The gallery on an X server, bare and with a window manager, used with its mouse and keyboard.
class RealInput : public testing::TestWithParam<VirtualDisplay::Manager>, public ZEventTarget {
protected:
    // Keys go to the window that has the focus, so no test may begin before the gallery has it.
    void SetUp() override
    {
        m_gallery.Show();
        ASSERT_TRUE(m_display.waitFor([&] { return m_display.waitForWindow("Gallery").hasFocus; }));
    }

    // Reads the pixels from the server's screen, so it shows what has really been drawn there, not
    // what the control would draw.
    std::vector<uint32_t> Photograph(const ZControl& control)
    {
        const ZPoint corner = control.ToScreen({});
        return m_display.screenshot({corner.x, corner.y, control.GetWidth(), control.GetHeight()}).pixels;
    }
    void Click(Point point)
    {
        ZWindows::Get().AllowPresses();
        m_display.click(point);
    }
    // Waits for exactly this many popups, so it also serves to see that menus have closed, with a
    // count of 0.
    bool ShowsMenus(int count)
    {
        return m_display.waitFor(
            [&] { return std::ranges::count(m_display.windows(), true, &VirtualDisplay::Shown::isPopup) == count; });
    }
    bool Reads(const ZEdit& edit, const ZString& text)
    {
        return m_display.waitFor([&] { return edit.GetText() == text; });
    }

    // Has to come before the gallery, whose window needs the server to exist.
    VirtualDisplay m_display{GetParam(), {1280, 1000}};
    Gallery m_gallery;
};

INSTANTIATE_TEST_SUITE_P(, RealInput, testing::Values(VirtualDisplay::Manager::None, VirtualDisplay::Manager::Openbox),
    [](const auto& info) { return info.param == VirtualDisplay::Manager::None ? "Bare" : "Openbox"; });

}

TEST_P(RealInput, TabReachesEverythingAndTheFocusIsVisible)
{
    ZControl& root = *m_gallery.window;
    // The controls that Tab should reach: the root is left out, and so are those that are no tab
    // stop or can't take the focus now.
    std::vector<ZControl*> unvisited = ListTree(root);
    std::erase_if(unvisited,
        [](ZControl* control) { return control->IsRoot() || !control->tabStop || !control->CanTakeFocus(); });
    // Guards the list itself. If the filter dropped a control by mistake, the loop below would
    // never miss it.
    for (const char* name : {"Menus", "Tabs", "Close", "Flat", "Three", "Choice", "Notes", "Place", "Volume", "Note",
             "Range", "Cutoff", "Level", "List", "Tree"})
        EXPECT_EQ(std::ranges::count(unvisited, &m_gallery.Find(name)), 1) << name;

    // Gives false if the focus hasn't moved within the wait.
    const auto tab = [&](ZModifiers modifiers) {
        const ZControl* before = root.GetFocusedControl();
        m_display.pressKey(ZKey::Tab, modifiers);
        return m_display.waitFor([&] { return root.GetFocusedControl() != before; });
    };
    // Counts the pixels that have exactly the accent colour; one blended with another colour isn't
    // counted.
    const auto countAccent
        = [&](const ZControl& control) { return std::ranges::count(Photograph(control), 0xFF56D0A8); };
    ZControl* const first = root.GetFocusedControl();
    ZControl* focused = nullptr;
    ASSERT_TRUE(m_display.waitFor([&] { return countAccent(*first) > 0; }));
    // Each pass must strike out one control, so the loop ends, and a control that comes up twice
    // or isn't in the list fails the test.
    while (!unvisited.empty()) {
        focused = root.GetFocusedControl();
        SCOPED_TRACE(focused->GetPathName().ToUtf8());
        ASSERT_EQ(std::erase(unvisited, focused), 1u);
        // Draws the control with its new focus before the pixels are counted, or the count could
        // come from a picture made before it.
        root.RepaintWindow();
        const auto accentWithFocus = countAccent(*focused);
        ASSERT_TRUE(tab(0));
        // Some controls show the accent without focus too, so the count has to change, not to fall
        // to zero.
        ASSERT_TRUE(m_display.waitFor([&] { return countAccent(*focused) != accentWithFocus; }));
    }
    // After the last control Tab starts again at the first, and Shift with Tab goes back from
    // there to the last.
    EXPECT_EQ(root.GetFocusedControl(), first);
    ASSERT_TRUE(tab(ZModifier::Shift));
    EXPECT_EQ(root.GetFocusedControl(), focused);
}

TEST_P(RealInput, MenusOpenWalkAndClose)
{
    auto& bar = m_gallery.Find<ZMenuBar>("Menus");
    int64_t chosen = 0;
    bar.OnCommand.AddHandler(this, [&](const ZMenuBarArgs& command) { chosen = command.chosen->value; });
    const auto title = [&](int32_t index) { return PointInside(bar, bar.GetItemRect(index)); };

    // File, Recent, Brass.
    Click(title(0));
    ASSERT_TRUE(ShowsMenus(1));
    // End goes to the last entry, and Right opens its submenu, which makes the second popup.
    for (ZKey key : {ZKey::End, ZKey::Right})
        m_display.pressKey(key);
    ASSERT_TRUE(ShowsMenus(2));
    for (ZKey key : {ZKey::Down, ZKey::Return})
        m_display.pressKey(key);
    ASSERT_TRUE(ShowsMenus(0));
    ASSERT_TRUE(m_display.waitFor([&] { return chosen != 0; }));
    // Sets the value back to 0, so that the next wait can't be satisfied by this command.
    EXPECT_EQ(std::exchange(chosen, 0), 4);

    // The open menu follows the pointer along the bar.
    Click(title(1));
    ASSERT_TRUE(ShowsMenus(1));
    m_display.moveTo(title(2));
    ZPopupMenu& help = *bar.GetItem(2).GetMenu();
    // One popup is open before and after the move, so the count alone can't show the change. First
    // the new menu must be open, then the count tells that the old one has closed.
    ASSERT_TRUE(m_display.waitFor([&] { return help.IsOpen(); }));
    ASSERT_TRUE(ShowsMenus(1));
    Click(PointInside(help, help.GetItemRect(0)));
    ASSERT_TRUE(m_display.waitFor([&] { return chosen != 0; }));
    EXPECT_EQ(std::exchange(chosen, 0), 7);

    // The flag also picks the title: with true menu 1 is opened and closed by Escape, with false
    // menu 0 is closed by a click near the screen's corner. Neither may send a command.
    for (const bool byKey : {true, false}) {
        Click(title(byKey));
        ASSERT_TRUE(ShowsMenus(1));
        byKey ? m_display.pressKey(ZKey::Escape) : Click({2, 2});
        ASSERT_TRUE(ShowsMenus(0));
    }
    EXPECT_EQ(chosen, 0);
    EXPECT_TRUE(m_gallery.window->IsVisible());
    // A menu that kept its grab on the pointer would take the clicks meant for other windows.
    EXPECT_TRUE(m_display.waitFor([&] { return m_display.isPointerFree(); }));
}

TEST_P(RealInput, AnEditTakesDeadKeysTheClipboardAndTheOnScreenKeyboard)
{
    auto& edit = m_gallery.Find<ZEdit>("Name");
    m_display.setKeyboardLayout("de");
    Click(MiddleOnScreen(edit));
    // A window manager may hold a click back while keys pass.
    ASSERT_TRUE(m_display.waitFor([&] { return edit.HasFocus(); }));
    // Selects the old text, so that typing replaces it. The accent key then gives nothing by
    // itself and joins the following e to é.
    m_display.pressKey(ZKey::A, ZModifier::Control);
    m_display.type(U"Caf");
    m_display.pressSymbol("dead_acute");
    m_display.type(U"e");
    ASSERT_TRUE(Reads(edit, u"Café"));

    for (ZKey key : {ZKey::A, ZKey::C})
        m_display.pressKey(key, ZModifier::Control);
    // The text is deleted before it is read back, so the clipboard must hold its own copy of it.
    m_display.pressKey(ZKey::Delete);
    ASSERT_TRUE(Reads(edit, ""));
    // Under X11 the owner of the clipboard hands over the text on request. The owner is this
    // process, so it has to go on handling events while xclip runs, and the wait polls instead of
    // blocking.
    Program reader({"xclip", "-selection", "clipboard", "-o"});
    ASSERT_TRUE(m_display.waitFor([&] { return reader.exitCode().has_value(); }));
    EXPECT_EQ(reader.output(), "Café");

    // Here xclip is the owner and must stay alive until the paste, so it is kept in the foreground
    // of its own process. The line break becomes a space in the edit, which has a single line.
    Program writer({"sh", "-c", "printf 'Grüße\\n' | exec xclip -selection clipboard -quiet 2>/dev/null"});
    ASSERT_TRUE(m_display.waitFor([&] { return platform::window::clipboardText() == "Grüße\n"; }));
    m_display.pressKey(ZKey::V, ZModifier::Control);
    ASSERT_TRUE(Reads(edit, u"Grüße "));

    Click(MiddleOnScreen(*edit.FindControl("Key")));
    ASSERT_TRUE(m_display.waitFor([&] { return m_display.waitForWindow("Keyboard").hasFocus; }));
    // The keyboard has an edit of its own that starts with the text so far. The key adds to that,
    // and closing it brings the result back to the gallery's edit.
    const ZControl& keyboard = *ZWindows::Get().GetForegroundControl();
    Click(MiddleOnScreen(*keyboard.FindControl("Q")));
    ASSERT_TRUE(Reads(dynamic_cast<ZEdit&>(*keyboard.FindControl("Edit")), u"Grüße q"));
    Click(MiddleOnScreen(*keyboard.FindControl("Close")));
    EXPECT_TRUE(Reads(edit, u"Grüße q"));
}

TEST_P(RealInput, AValueIsDraggedTurnedAndTyped)
{
    auto& knob = m_gallery.Find<ZValueControl>("Cutoff");
    const auto value = [&] { return knob.GetLink()->GetNormalised(); };
    const double start = value();
    // The dial; the value text beside it is for typing.
    const Point grip = MiddleOnScreen(knob) - Point{knob.GetWidth() / 2 - 24, 0};
    // The point lies 24 pixels from the left edge: for a width of 200 it is 100 - (100 - 24).
    m_display.moveTo(grip);
    m_display.press();
    ASSERT_TRUE(m_display.waitFor([&] { return knob.IsPressed(); }));
    m_display.moveBy({0, -20});
    ASSERT_TRUE(m_display.waitFor([&] { return value() > start; }));
    // Escape comes while the button is still down and must bring back the exact start value; the
    // release after it must not set another.
    m_display.pressKey(ZKey::Escape);
    m_display.release();
    ASSERT_TRUE(m_display.waitFor([&] { return value() == start && !knob.IsPressed(); }));
    m_display.turnWheel(-1);
    ASSERT_TRUE(m_display.waitFor([&] { return value() < start; }));

    m_display.doubleClick(grip);
    // The double click opens a second window for typing. It must have the focus before the text is
    // sent, and the line break at the end both takes the value over and closes it.
    ASSERT_TRUE(m_display.waitFor([&] { return m_display.windows().size() == 2 && m_display.windows()[1].hasFocus; }));
    m_display.type(U"440\n");
    EXPECT_TRUE(m_display.waitFor([&] { return knob.GetLink()->GetDisplayText().StartsWith(u"440"); }));
    EXPECT_TRUE(m_display.waitFor([&] { return m_display.windows().size() == 1; }));
}
