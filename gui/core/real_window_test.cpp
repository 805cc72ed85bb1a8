/*
 * Drives real top-level windows on a virtual X display and checks moving, fitting, embedding and
 * keyboard focus from both ends. Input goes in through m_display, and MakeWindow gives each window
 * a Probe whose middle pixel shows whether it is painted. Server and program run side by side, so
 * results are polled with waitFor instead of read once. A window's place is kept under its name:
 * the first two tests build on that, the others turn autoSaveState off in the windows from
 * MakeWindow.
 */
#include "data/file/file.h"
#include "gui/core/global_settings.h"
#include "gui/core/layout.h"
#include "gui/core/popup_window.h"
#include "gui/core/testing/plain_style.h"
#include "gui/core/testing/probe.h"
#include "gui/core/windows.h"
#include "platform/window/testing/virtual_display.h"
#include <algorithm>
#include <gtest/gtest.h>

using platform::window::Point;
using platform::window::Rect;
using platform::window::testing::VirtualDisplay;

namespace {

// The whole way from the X server to the controls and back, bare and with a window manager.
class RealWindowTest : public testing::TestWithParam<VirtualDisplay::Manager>, public ZEventTarget {
protected:
    // As a member, m_display is up before Start and goes down only after Stop has run in the
    // destructor.
    RealWindowTest()
    {
        ZWindows::Get().Start(std::make_shared<ZPlainStyle>());
        ZGlobalSettings::Get().gpu = 0;
    }
    ~RealWindowTest() override { ZWindows::Get().Stop(); }

    // The title is the window's name, by which LiesAt looks it up. Expected sizes follow from
    // here: content of 280 by 160 makes 300 by 200, with 20 each way for the insets and 20 more in
    // height for the caption bar.
    static Probe& MakeWindow(ZControl& window, ZControl* owner, ZSize content)
    {
        window.MakeTopLevelWindow(owner, window.name);
        window.AddLayout<ZOccupyBorderLayout>(ZInsets{10, 10, 10, 10});
        return window.AddLayout<ZLineLayout>(ZAxis::Vertical).Add<Probe>(content);
    }
    static Point Middle(const ZControl& control)
    {
        const ZPoint point = control.ToScreen({control.GetWidth() / 2, control.GetHeight() / 2});
        return {point.x, point.y};
    }
    // The server and the control agree on it.
    bool LiesAt(const ZControl& window, Rect area)
    {
        return m_display.waitFor([&] {
            const auto shown = m_display.findWindow(window.name.ToUtf8());
            return shown && shown->area == area && window.GetPosition() == ZPoint{area.x, area.y}
            && window.GetSize() == ZSize{area.width, area.height};
        });
    }
    bool Shows(const ZControl& control, uint32_t color)
    {
        return m_display.waitFor(
            [&] { return m_display.screenshot({Middle(control).x, Middle(control).y, 1, 1}).at({}) == color; });
    }

    VirtualDisplay m_display{GetParam()};
};

}

TEST_P(RealWindowTest, AWindowMovesResizesMaximisesAndComesBack)
{
    const ZString name = "Moved";
    {
        ZControl window(nullptr, name);
        Probe& probe = MakeWindow(window, nullptr, {280, 160});
        probe.color = ZColor::Rgb(255, 0, 0);
        window.ShowWindow();
        // Centred, less one pixel: (1280 - 300) / 2 = 490 and (800 - 200) / 2 = 300.
        ASSERT_TRUE(LiesAt(window, {489, 299, 300, 200}));
        ASSERT_TRUE(Shows(probe, 0xFFFF0000));

        m_display.drag({600, 311}, {400, 211});
        ASSERT_TRUE(LiesAt(window, {289, 199, 300, 200}));
        // Starts 3 pixels inside the lower right corner at 589, 399. The next drag takes the left
        // edge 40 pixels outwards, so x falls to 249, the width grows to 440 and the right edge
        // stays at 689.
        m_display.drag({586, 396}, {686, 446});
        ASSERT_TRUE(LiesAt(window, {289, 199, 400, 250}));
        m_display.drag({291, 330}, {251, 330});
        ASSERT_TRUE(LiesAt(window, {249, 199, 440, 250}));
        window.Maximize();
        ASSERT_TRUE(LiesAt(window, {0, 0, 1280, 800}));
        ASSERT_TRUE(Shows(probe, 0xFFFF0000));
        m_display.pressKey(ZKey::Escape);
        ASSERT_TRUE(m_display.waitFor([&] { return !window.IsVisible(); }));
    }
    ZControl window(nullptr, name);
    MakeWindow(window, nullptr, {280, 160});
    window.ShowWindow();
    // The state was read when the window was shown, so Restore still knows the rectangle from
    // before maximising.
    ZFile::Delete(window.GetStateFilePath());
    ASSERT_TRUE(LiesAt(window, {0, 0, 1280, 800}));
    window.Restore();
    ASSERT_TRUE(LiesAt(window, {249, 199, 440, 250}));
}

TEST_P(RealWindowTest, AWindowIsFittedToTheScreenThatItOpensOn)
{
    m_display.setScreens({{500, 0, 780, 800}, {0, 0, 500, 300}});
    // Each call starts from the place where the one before closed, so their order matters.
    // ASSERT_TRUE can't be used here, as gtest allows it only in functions that return void.
    const auto reopen = [&](Rect expected, ZPoint closedAt) {
        ZControl window(nullptr, "Fitted");
        MakeWindow(window, nullptr, {280, 560});
        window.ShowWindow();
        EXPECT_TRUE(LiesAt(window, expected));
        window.SetPosition(closedAt);
        window.Close();
        return window.GetStateFilePath();
    };
    // Only the left edge on the small screen; then on a screen that is gone.
    reopen({739, 99, 300, 600}, {480, 99});
    // At x 480 the window had 20 pixels on the small screen and 280 on the large one, so it moves
    // to the large one's left edge at 500.
    reopen({500, 99, 300, 600}, {2000, 50});
    // From x 2000 it comes back to the right edge, 1280 - 300 = 980, and keeps its y.
    ZFile::Delete(reopen({980, 50, 300, 600}, {}));
}

TEST_P(RealWindowTest, AWindowLiesInsideAnother)
{
    const auto host = m_display.openOtherWindow("Host", {400, 200, 400, 300});
    // The outer one ends first.
    ZControl part(nullptr, "Part"), editor(nullptr, "Editor");
    editor.windowFlags.autoSaveState = part.windowFlags.autoSaveState = false;
    Probe& whole = MakeWindow(editor, nullptr, {280, 160});
    whole.color = ZColor::Rgb(255, 0, 0);
    editor.SetNativeParent(host.id);
    editor.ShowWindow();
    ASSERT_TRUE(m_display.waitFor([&] { return editor.GetPosition() == ZPoint{400, 200}; }));
    ASSERT_TRUE(Shows(whole, 0xFFFF0000));

    part.windowFlags.embedInOwner = true;
    Probe& corner = MakeWindow(part, &editor, {40, 20});
    corner.color = ZColor::Rgb(0, 255, 0);
    part.Open();
    ASSERT_TRUE(m_display.waitFor([&] { return part.GetPosition() == ZPoint{400, 200}; }));
    ASSERT_TRUE(Shows(corner, 0xFF00FF00));
    for (Probe* probe : {&corner, &whole}) {
        bool isClicked = false;
        probe->OnClick.AddHandler(this, [&] { isClicked = true; });
        m_display.click(Middle(*probe));
        EXPECT_TRUE(m_display.waitFor([&] { return isClicked; }));
    }
    // The last click went to the outer window, which must not come to lie over the inner one.
    EXPECT_TRUE(Shows(corner, 0xFF00FF00));
}

TEST_P(RealWindowTest, KeysFollowPopupsAndDialogs)
{
    ZControl window(nullptr, "Main");
    window.windowFlags.autoSaveState = false;
    Probe& below = MakeWindow(window, nullptr, {580, 360});
    below.color = ZColor::Rgb(255, 0, 0);
    window.ShowWindow();
    ASSERT_TRUE(Shows(below, 0xFFFF0000));

    std::string typed;
    const auto listen = [&](Probe& probe, char mark) {
        probe.onEvent = [&typed, mark](const ZInputEvent& event) {
            if (event.kind == ZInput::Character)
                typed += {mark, char(event.character)};
            return false;
        };
    };
    // Compares as soon as anything has arrived, so the text should be a single character: the rest
    // of a longer one might still be under way. Each character is recorded behind its probe's
    // mark, so "wa" is an a in the main window.
    const auto types = [&](std::u32string_view text, const std::string& expected) {
        // A window manager gives the focus some time after it has shown the window.
        if (!m_display.waitFor(
                [&] { return std::ranges::any_of(m_display.windows(), &VirtualDisplay::Shown::hasFocus); }))
            return false;
        typed.clear();
        m_display.type(text);
        return m_display.waitFor([&] { return !typed.empty(); }) && typed == expected;
    };
    listen(below, 'w');
    EXPECT_TRUE(types(U"a", "wa"));

    ZPopupWindow popup(&window, "Popup");
    Probe& row = popup.AddLayout<ZSideLayout>(ZSide::Top).Add<Probe>();
    row.color = ZColor::Rgb(0, 255, 0);
    listen(row, 'p');
    popup.ShowAsPopupFor(below, false);
    popup.ShowWindow();
    ASSERT_TRUE(Shows(row, 0xFF00FF00));
    EXPECT_TRUE(types(U"b", "pb"));
    m_display.click({5, 5});
    ASSERT_TRUE(m_display.waitFor([&] { return !popup.IsVisible(); }));

    ZControl dialog(nullptr, "Dialog");
    dialog.windowFlags.autoSaveState = false;
    Probe& field = MakeWindow(dialog, &window, {100, 40});
    field.color = ZColor::Rgb(0, 0, 255);
    listen(field, 'd');
    // Posted ahead of ShowModal, which returns only when the dialog has closed, so this runs
    // inside the modal loop. A failed ASSERT_TRUE would return before Escape is pressed and leave
    // the dialog open; EXPECT_TRUE goes on.
    platform::main_thread::post([&] {
        EXPECT_TRUE(Shows(field, 0xFF0000FF));
        m_display.click(Middle(below) + Point{200, 100});
        EXPECT_TRUE(types(U"c", "dc"));
        EXPECT_TRUE(Shows(field, 0xFF0000FF));
        m_display.pressKey(ZKey::Escape);
    });
    EXPECT_EQ(dialog.ShowModal(), ZModal_Cancel);
    EXPECT_TRUE(types(U"d", "wd"));
    EXPECT_TRUE(Shows(below, 0xFFFF0000));
}

// A further manager needs a name of its own here: it would also be called Openbox, and gtest
// rejects duplicate names.
INSTANTIATE_TEST_SUITE_P(Desktops, RealWindowTest,
    testing::Values(VirtualDisplay::Manager::None, VirtualDisplay::Manager::Openbox),
    [](const auto& info) { return info.param == VirtualDisplay::Manager::None ? "Bare" : "Openbox"; });
