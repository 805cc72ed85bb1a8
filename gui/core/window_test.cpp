/*
 * Runs real windows against the fixture's simulated desktop, whose screen is 1280 by 800, and
 * checks places, focus, results and lifetimes. Input goes in through the fixture's helpers or
 * straight through m_desktop, and Tick lets the program react to it. WhenModal stores a handler
 * for the next modal loop, so it is called before the ShowModal that it serves; several stored
 * handlers are used up in order, one for each loop that starts. Rectangles include their last
 * pixel, so a window 200 wide at 539 ends at 738.
 */
#include "data/file/file.h"
#include "data/file/file_stream.h"
#include "data/tree/xml_item.h"
#include "gui/core/caption_button.h"
#include "gui/core/popup_window.h"
#include "gui/core/reparent.h"
#include "gui/core/services.h"
#include "gui/core/testing/control_test.h"
#include "gui/core/testing/probe.h"
#include "gui/core/window_state.h"
#include <random>

namespace {

// Resizable, with a caption bar and one control.
struct Dialog : ZControl {
    // The numbers in the tests follow from this content: 184 and two borders of 8 make a minimal
    // width of 200; 64, the two borders and a caption bar of 20 make a minimal height of 100.
    explicit Dialog(ZControl* owner, ZString name = "Dialog", bool savesState = false)
        : ZControl(nullptr, std::move(name))
    {
        windowFlags.autoSaveState = savesState;
        MakeTopLevelWindow(owner, "Title");
        AddLayout<ZOccupyBorderLayout>(ZInsets{8, 8, 8, 8});
        probe = &AddLayout<ZLineLayout>(ZAxis::Vertical).Add<Probe>(ZSize{184, 64});
    }
    // GetRect starts at the window's own origin; adding the position moves it onto the screen.
    ZRect GetScreenRect() const { return GetRect() + GetPosition(); }

    Probe* probe;
};

class WindowTest : public ControlTest {
protected:
    // Services are shared by the whole process, and the tests' handlers refer to their local
    // variables, so nothing may stay behind for the next test.
    ~WindowTest() override { ZGuiServices::Get() = {}; }

    // SetPopup hands the popup to ZWindows, which gets rid of it when the next one comes. The
    // tests therefore don't delete it, and a reference to it is good only until the next call.
    ZPopupWindow& OpenPopup(ZControl& owner)
    {
        auto* popup = new ZPopupWindow(&owner, "Popup");
        popup->SetClientControl(new Probe(popup, {60, 60}));
        ZWindows::Get().SetPopup(popup);
        popup->ShowAtCursor();
        return *popup;
    }
};

}

TEST_F(WindowTest, SizesAreRoundedUpToTheStep)
{
    // The step belongs to the process, so it is set back right after opening, before a failing
    // check could matter. 100 becomes 13 * 8 = 104, and 61 becomes 8 * 8 = 64.
    ZWindows::Get().sizeStep = 8;
    Open({100, 61});
    ZWindows::Get().sizeStep = 1;
    EXPECT_EQ(Window().GetSize(), (ZSize{104, 64}));
}

TEST_F(WindowTest, ADialogOpensCentredAtItsMinimalSizeAndGivesItsResult)
{
    auto& below = Add<Probe>();
    Open();
    Dialog dialog(&Window());
    WhenModal([&](ZControl& window) {
        // In the middle of the screen, whose last pixel is 1279, 799: half of 1279 - 200 is 539,
        // half of 799 - 100 is 349.
        EXPECT_EQ(dialog.GetScreenRect(), ZRect::OfSize(200, 100) + (ZPoint{539, 349}));
        EXPECT_TRUE(dialog.probe->HasFocus());
        below.TakeLog();
        // The owner takes no input while the dialog is shown, and a click on it doesn't take the
        // activation away either.
        Click(below);
        EXPECT_EQ(below.TakeLog(), "");
        EXPECT_TRUE(window.IsNativeWindowActive());
        window.EndModal(7);
        // EndLoop keeps the first result of a loop that has already ended, so 7 stays.
        window.EndModal(8);
    });
    EXPECT_EQ(dialog.ShowModal(), 7);
    EXPECT_FALSE(dialog.IsNativeWindowVisible());
    EXPECT_TRUE(Window().IsNativeWindowActive());

    // The second end of the first run must not end the next.
    WhenModal([&](ZControl&) { PressKey(ZKey::Escape); });
    EXPECT_EQ(dialog.ShowModal(), ZModal_Cancel);
    // Closing by the desktop gives no answer, unlike Escape, which cancels.
    WhenModal([&](ZControl& window) { m_desktop.requestClose(*GetNativeWindow(window)); });
    EXPECT_EQ(dialog.ShowModal(), ZModal_None);
}

TEST_F(WindowTest, AnOwnerThatIsCancelledWithItsDialogEndsToo)
{
    Dialog outer(nullptr);
    // This handler serves the loop of the outer dialog. The inner ShowModal in it then uses the
    // second handler, so that one runs with both loops on the stack.
    WhenModal([&](ZControl&) { EXPECT_EQ(Dialog(&outer).ShowModal(), ZModal_Cancel); });
    WhenModal([&](ZControl&) {
        // The desktop can't close a window below a dialog.
        m_desktop.requestClose(*GetNativeWindow(outer));
        // Gives the close request its chance to act before the check that it did nothing.
        Tick();
        EXPECT_TRUE(outer.IsModal());
        // The inner loop has to return first, with ZModal_Cancel; the outer ShowModal can return
        // only after the handler that contains the inner one is done.
        outer.CancelOwnedModalLoops();
    });
    EXPECT_EQ(outer.ShowModal(), ZModal_Cancel);
}

TEST_F(WindowTest, AModalWindowOrItsOwnerMayBeDeleted)
{
    Open();
    // The dialog dies inside its own loop. ShowModal must still return, with ZModal_Cancel,
    // without touching the dead window, and the handler's delete is the one that the new below
    // needs.
    WhenModal([](ZControl& window) { delete &window; });
    EXPECT_EQ((new Dialog(&Window()))->ShowModal(), ZModal_Cancel);

    // Here the owner dies while the dialog lives on the stack. The owner may not delete it along
    // with itself, or it would be destroyed twice.
    WhenModal([&](ZControl&) { delete &Window(); });
    EXPECT_EQ(Dialog(&Window()).ShowModal(), ZModal_Cancel);
}

TEST_F(WindowTest, ADialogWhoseOpenerIsGoneIsCancelled)
{
    auto &first = Add<Probe>(), &second = Add<Probe>(), &focused = Add<Probe>();
    focused.SetFocus();
    Open();
    // The owner given is a control inside the window, which makes that control the opener.
    Dialog dialog(&first);
    const auto answerAfter = [&](std::function<void()> change) {
        // Each handler answers ZModal_Ok, so a ZModal_Cancel from ShowModal can come only from the
        // check of the opener.
        WhenModal([change](ZControl& window) {
            change();
            window.EndModal(ZModal_Ok);
        });
        return dialog.ShowModal();
    };
    EXPECT_EQ(answerAfter([] { }), ZModal_Ok);
    EXPECT_EQ(answerAfter([&] { delete &first; }), ZModal_Cancel);

    dialog.SetOwnerWindow(&second);
    // The handler holds a ZControlPtr of its own. It is null once the control has died, so a later
    // FocusGained deletes nothing.
    focused.onEvent = [opener = ZControlPtr(&second)](const ZInputEvent& event) {
        // After the answer, when the window below is active again.
        if (event.kind == ZInput::FocusGained)
            delete opener.Get();
        return false;
    };
    EXPECT_EQ(answerAfter([] { }), ZModal_Cancel);
    // Without an owner there is no opener that could be missed, so the answer counts again.
    dialog.SetOwnerWindow(nullptr);
    EXPECT_EQ(answerAfter([] { }), ZModal_Ok);
}

TEST_F(WindowTest, AWindowThatIsClosedWhileItOpensIsNotShown)
{
    Dialog dialog(nullptr);
    // The focus reaches the probe in the middle of ShowWindow. The close must win over the rest of
    // the opening.
    dialog.probe->onEvent = [&](const ZInputEvent& event) {
        if (event.kind == ZInput::FocusGained)
            dialog.CloseWindow();
        return false;
    };
    dialog.ShowWindow();
    EXPECT_FALSE(dialog.IsNativeWindowVisible());
}

TEST_F(WindowTest, QuitEndsOnlyTheInnermostLoop)
{
    bool isDialogOver = false;
    platform::main_thread::post([&] {
        // PostQuit marks the innermost loop that hasn't ended, here the dialog's, and sets no
        // result. Had it ended the main loop as well, RunMainLoop could return before isDialogOver
        // is set.
        WhenModal([](ZControl&) { ZWindows::Get().PostQuit(); });
        EXPECT_EQ(Dialog(nullptr).ShowModal(), ZModal_None);
        platform::main_thread::post([&] {
            isDialogOver = true;
            ZWindows::Get().PostQuit();
        });
    });
    ZWindows::Get().RunMainLoop();
    EXPECT_TRUE(isDialogOver);
}

TEST_F(WindowTest, TheKeyThatClosesADialogDoesNotActBelowIt)
{
    auto& below = Add<Probe>();
    Open();
    // KeyDown without KeyUp: the key is still held when the dialog closes, so the KeyDown further
    // on is its repetition and the KeyUp its end. Neither belongs to the window below.
    WhenModal([&](ZControl&) { KeyDown(ZKey::Escape); });
    Dialog(&Window()).ShowModal();
    below.TakeLog();
    KeyDown(ZKey::Escape);
    KeyUp(ZKey::Escape);
    EXPECT_EQ(below.TakeLog(), "");
    EXPECT_TRUE(Window().IsVisible());
}

TEST_F(WindowTest, EscapeDuringADragDoesNotCloseTheWindow)
{
    auto& dragged = Add<Probe>();
    Open();
    // The button stays down during the first Escape. Only after Release does the same key close
    // the window.
    Press(dragged);
    PressKey(ZKey::Escape);
    EXPECT_TRUE(Window().IsVisible());
    Release();
    PressKey(ZKey::Escape);
    EXPECT_FALSE(Window().IsVisible());
}

TEST_F(WindowTest, APressThatOpensADialogIsOver)
{
    auto& opener = Add<Probe>();
    // The dialog runs inside the handler of the press, so the button is still down when its loop
    // starts. The handler returns only after the dialog is over.
    opener.onEvent = [&](const ZInputEvent& event) { return event.IsPress() && Dialog(&Window()).ShowModal(); };
    Open();
    WhenModal([&](ZControl& window) {
        EXPECT_FALSE(opener.IsPressed());
        // The button that opened the dialog goes up while the dialog is open. That must not spoil
        // the next click, which has to arrive as exactly one.
        Release();
        // Count gives a reference to a running counter, so it is taken before the click and read
        // after it.
        const int& clicks = Count(static_cast<Dialog&>(window).probe->OnClick);
        Click(*static_cast<Dialog&>(window).probe);
        EXPECT_EQ(clicks, 1);
        window.EndModal(ZModal_Ok);
    });
    Press(opener);
}

TEST_F(WindowTest, ClosingAsksFirstAndTakesTheOwnedWindowsAlong)
{
    bool answer = false;
    // Captures answer by reference, so the same handler refuses first and agrees later.
    ZGuiServices::Get().askYesNo = [&](ZControl*, const ZString&) { return answer; };
    Window().windowFlags.confirmClose = true;
    Open();
    Dialog tool(&Window());
    tool.Open();
    const int &closings = Count(Window().OnClosed), &toolClosings = Count(tool.OnClosed);
    // The tool was opened last; the click brings the keys back to the window, where Escape has to
    // arrive.
    Click(Window());

    PressKey(ZKey::Escape);
    m_desktop.requestClose(*GetNativeWindow(Window()));
    Tick();
    // Both ways to close, by key and by the desktop, have asked and been refused, so the window
    // and its tool are still there.
    EXPECT_EQ(m_desktop.windows().size(), 2u);
    answer = true;
    PressKey(ZKey::Escape);
    EXPECT_TRUE(m_desktop.windows().empty());
    // The tool is closed through its owner, and yet each window reports its closing exactly once.
    EXPECT_EQ(std::pair(closings, toolClosings), std::pair(1, 1));
    EXPECT_EQ(Window().GetModalResult(), ZModal_Cancel);
}

TEST_F(WindowTest, APopupStaysOnTheScreenAndClosesWithAClickElsewhere)
{
    auto& below = Add<Probe>();
    Open();
    m_desktop.moveTo({1270, 790});
    Tick();
    ZPopupWindow& popup = OpenPopup(Window());
    // The client of 60 by 60 makes a popup of 64 by 64. From the pointer at 1270, 790 it would
    // leave the screen, so it is moved back until it ends at the last pixel.
    EXPECT_EQ(popup.GetPosition(), (ZPoint{1280 - 64, 800 - 64}));

    // A sub-menu takes the activation without closing its parent, and closes it with itself.
    ZPopupWindow sub(&popup, "Sub");
    sub.SetClientControl(new Probe(&sub));
    sub.PlaceAtScreenPoint({900, 600});
    sub.Open();
    MoveTo(popup);
    EXPECT_TRUE(popup.IsNativeWindowActive());
    MoveTo(sub);
    EXPECT_TRUE(sub.IsNativeWindowActive());
    EXPECT_TRUE(popup.IsVisible());

    // One click outside closes the whole chain of popups, not just the sub-menu on top.
    Click(below);
    EXPECT_EQ(TopWindow(), &Window());
    EXPECT_EQ(m_desktop.windows().size(), 1u);
    EXPECT_EQ(popup.GetModalResult(), ZModal_Cancel);
    // The sub-menu was closed for good by that click. It must not come back with its parent, as a
    // window would that was merely suspended with its owner.
    popup.ShowWindow();
    EXPECT_FALSE(sub.IsVisible());
}

TEST_F(WindowTest, TheDesktopClosesAWindowWhosePopupIsOpen)
{
    Open();
    OpenPopup(Window());
    // An open popup isn't a dialog: it may not hold up the desktop's request, and has to go with
    // its owner.
    m_desktop.requestClose(*GetNativeWindow(Window()));
    Tick();
    EXPECT_TRUE(m_desktop.windows().empty());
}

TEST_F(WindowTest, AWindowForAControlOpensAboveItWhereTheScreenEnds)
{
    auto& anchor = Add<Probe>();
    Open();
    Dialog dialog(&Window());
    // At 100 there is room below the control. At 760 the dialog, 100 high, would pass the end of
    // the screen at 799, so it has to go above.
    for (const int32_t y : {100, 760}) {
        Window().SetPosition({100, y});
        dialog.ShowAsPopupFor(anchor);
        const ZRect place = anchor.GetRect() + anchor.ToScreen({});
        // The edges touch without overlapping: since the last pixel is included, the dialog starts
        // one below the control's bottom, or ends one above its top.
        EXPECT_EQ(y == 100 ? dialog.GetScreenRect().top - 1 : dialog.GetScreenRect().bottom + 1,
            y == 100 ? place.bottom : place.top);
    }
}

TEST_F(WindowTest, ANewPopupDeletesTheOld)
{
    Open();
    // A ZControlPtr shows whether the popup has died; the reference from OpenPopup would dangle
    // after the second call.
    const ZControlPtr old(&OpenPopup(Window()));
    ZPopupWindow& popup = OpenPopup(Window());
    EXPECT_FALSE(old);
    int64_t choice = 0;
    popup.OnEndModal.AddHandler(this, [&](ZEventArgs& args) { choice = args.value; });
    popup.Choose(42);
    Tick();
    EXPECT_EQ(choice, 42);
    EXPECT_TRUE(Window().IsNativeWindowActive());
}

TEST_F(WindowTest, TheUserMovesResizesAndMaximisesAWindow)
{
    Dialog dialog(nullptr);
    dialog.SetPosition({300, 300});
    dialog.ShowWindow();
    // Each row starts where the one before ended, and its points count from the window's top left
    // corner. The window begins as 300, 300, 499, 399. In the third row the width would be 300 -
    // 500, so it stops at 200 and the left edge at 549 + 1 - 200 = 350. The fourth drags the top
    // edge, which ignores the 9 sideways and adds 20 to the height.
    const struct {
        ZPoint from, by;
        ZRect expected;
    } drags[] = {
        {{100, 12}, {-50, 20}, {250, 320, 449, 419}}, // the caption bar
        {{198, 98}, {100, 50}, {250, 320, 549, 469}}, // a corner
        {{2, 70}, {500, 0}, {350, 320, 549, 469}}, // the left edge stops at the minimal width
        {{100, 2}, {9, -20}, {350, 300, 549, 469}}, {{100, 70}, {30, 30}, {350, 300, 549, 469}}, // a control
    };
    for (const auto& drag : drags) {
        Drag(dialog, drag.from, drag.by);
        EXPECT_EQ(dialog.GetScreenRect(), drag.expected) << "drag " << &drag - drags;
        // The native window must follow, not just the control's own idea of its size.
        EXPECT_EQ(GetNativeWindow(dialog)->rect().width, drag.expected.Width());
    }

    dialog.OnMaximizeButton();
    // A maximised window can't be dragged away. The probe fills it up to the borders: 1279 - 8 =
    // 1271, 799 - 8 = 791, and 8 below the caption bar of 20.
    Drag(dialog, ZPoint{100, 12}, {40, 40});
    EXPECT_EQ(PlaceOf(*dialog.probe), (ZRect{8, 28, 1271, 791}));
    EXPECT_EQ(dialog.GetPosition(), ZPoint{});
    dialog.OnMaximizeButton();
    // Neither maximising nor the attempt to drag has changed the place to go back to.
    EXPECT_EQ(dialog.GetScreenRect(), (ZRect{350, 300, 549, 469}));
}

TEST_F(WindowTest, TheDesktopHasTheLastWordOnTheSizeAndTheScreenOnOurs)
{
    Dialog dialog(nullptr);
    dialog.ShowWindow();
    // Wider than the screen, and narrower than the controls need.
    for (const int width : {1500, 150}) {
        m_desktop.placeWindow(*GetNativeWindow(dialog), {10, 20, width, 400});
        Tick();
        // Another layout must keep the size that the desktop dictated instead of asking for one
        // within the limits.
        dialog.RequestLayout();
        EXPECT_EQ(dialog.GetScreenRect(), (ZRect{10, 20, 9 + width, 419}));
    }
    // A size asked for by the program is limited to the screen, unlike the desktop's, and the
    // window moves to 0, 0 so that it fits.
    dialog.SetSize({2000, 900});
    EXPECT_EQ(dialog.GetScreenRect(), (ZRect{0, 0, 1279, 799}));
}

TEST_F(WindowTest, AWindowThatGrowsWithItsControlsStaysOnTheScreen)
{
    Dialog dialog(nullptr);
    dialog.ShowWindow();
    dialog.SetPosition({-20, 600});
    dialog.RequestLayout();
    // A layout that leaves the size alone doesn't pull the window in, though it begins left of the
    // screen.
    EXPECT_EQ(dialog.GetPosition(), (ZPoint{-20, 600}));
    // The dialog now needs 500 + 16 + 20 = 536 rows. From 600 it would end far below the screen,
    // so it has to move up.
    dialog.probe->content.height = 500;
    dialog.RequestLayout();
    EXPECT_EQ(dialog.GetScreenRect().bottom, 799);
}

TEST_F(WindowTest, ALongOperationTakesInputOnlyInItsOwnWindow)
{
    auto& below = Add<Probe>();
    Open();
    Dialog progress(nullptr);
    progress.Open();
    const int &belowClicks = Count(below.OnClick), &cancels = Count(progress.probe->OnClick);
    m_desktop.click({110, 110});
    // Lies inside the progress window, which covers 539 to 738 and 349 to 448. The click before it
    // is meant for the window below and must be dropped.
    m_desktop.click({640, 400});
    progress.FlushMessagesOfThisWindow();
    progress.FlushMessagesOfThisWindow();
    EXPECT_EQ(std::pair(belowClicks, cancels), std::pair(0, 1));
    // The loop of a long operation never reaches a normal tick, so flushing has to paint as well.
    EXPECT_GT(progress.probe->paints, 0);
}

TEST_F(WindowTest, ATornOffControlComesBackToItsPlace)
{
    auto& band = Window().AddLayout<ZSideLayout>(ZSide::Top);
    auto &first = band.Add<Probe>(), &page = band.Add<Probe>(), &last = band.Add<Probe>();
    // The page becomes a window of its own, and a state file from another run could otherwise
    // decide its place.
    page.windowFlags.autoSaveState = false;
    Open({300, 100});
    ZControlReparent reparent;
    reparent.Detach(page, &Window(), "Page");
    EXPECT_EQ(TopWindow(), &page);
    // The two that remain share the 300 pixels, so the last starts at 150. With the page back,
    // each has 100 again.
    EXPECT_EQ(PlaceOf(last).left, 150);
    page.SetPosition({700, 500});

    reparent.Execute();
    EXPECT_EQ(PlaceOf(page), (ZRect{100, 0, 199, 19}));
    EXPECT_EQ(Window().GetChildren(), (std::vector<ZControl*>{&first, &page, &last}));
    // The second time no position is set: the page has to remember where it stood when it was last
    // torn off.
    reparent.Detach(page, &Window());
    EXPECT_EQ(page.GetPosition(), (ZPoint{700, 500}));
}

// --- Saved state ---

TEST_F(WindowTest, AWindowComesBackAsItWasClosed)
{
    // Builds the same dialog anew each time, with the same names, so that each one finds the state
    // that an earlier one saved.
    const auto make = [](bool* option) {
        auto dialog = std::make_unique<Dialog>(nullptr, "Kept", true);
        dialog->probe->collapsable = true;
        dialog->probe->AddCaptionButton(std::make_unique<ZCaptionButton>("Option", "Option", option));
        dialog->AddLayout<ZLineLayout>(ZAxis::Vertical).Add<Probe>(ZSize{}, "Stateless");
        dialog->ShowWindow();
        return dialog;
    };
    bool option = true;
    auto dialog = make(&option);
    // Place and size are set before maximising. They must be saved beside the maximised state, or
    // Restore would have nothing to go back to.
    dialog->SetPosition({30, 40});
    dialog->SetSize({500, 300});
    dialog->probe->ToggleSizeMode();
    dialog->Maximize();
    dialog->CloseWindow();

    ZXmlItem saved;
    saved.LoadFromFile(dialog->GetStateFilePath());
    // The probe that can collapse has a state worth saving; the one named Stateless leaves no
    // entry.
    EXPECT_EQ(saved.GetSubItemCount(), 1);

    // Changed behind the window's back, so that the true found later can come only from the file.
    option = false;
    dialog = make(&option);
    EXPECT_TRUE(option);
    EXPECT_TRUE(dialog->probe->IsCollapsed());
    EXPECT_EQ(dialog->GetSize(), (ZSize{1280, 800}));
    dialog->Restore();
    EXPECT_EQ(dialog->GetScreenRect(), (ZRect{30, 40, 529, 339}));

    // The dialog is restored by now, but cancelled. Nothing is saved, so the next one still opens
    // maximised, as the first was closed.
    dialog->windowFlags.saveOnlyWhenAccepted = true;
    dialog->EndModal(ZModal_Cancel);
    EXPECT_TRUE(make(&option)->IsWindowMaximized());
}

TEST_F(WindowTest, ADamagedStateFileGivesAWindowOnTheScreen)
{
    // A position beyond the screen is pulled back: 1280 - 300 = 980 across, 0 down. A size is held
    // between the minimum and the screen: the huge width becomes 1280, which moves the left edge
    // from 50 to 0, and a height of -5 becomes 100. Without a position the saved size isn't used
    // either, and the dialog opens centred at its minimal size.
    const struct {
        const char* content;
        ZRect expected;
    } cases[] = {
        {R"(<s WindowPos="12;34" WindowSize="300, 200"/>)", {12, 34, 311, 233}},
        {R"(<s WindowPos="2147483647,-9000" WindowSize="300,200"/>)", {980, 0, 1279, 199}},
        {R"(<s WindowPos="50,50" WindowSize="2147483647,-5"/>)", {0, 50, 1279, 149}},
        {R"(<s WindowPos="left" WindowSize=""/>)", {0, 0, 199, 99}},
        {R"(<s WindowSize="300,200"/>)", {539, 349, 738, 448}},
        {"\x01\x02 no tree", {539, 349, 738, 448}},
    };
    for (const auto& c : cases) {
        Dialog dialog(nullptr, "Damaged", true);
        // The dialog must exist to give the path, but the file is written and closed before
        // ShowWindow, which reads it.
        ZFileStream file(dialog.GetStateFilePath(), ZFileMode::Create);
        file.Write(c.content, int64_t(std::strlen(c.content)));
        file.Close();
        dialog.ShowWindow();
        EXPECT_EQ(dialog.GetScreenRect(), c.expected) << c.content;
    }
}

TEST_F(WindowTest, APresetHasANameAndNeitherMovesNorCollapses)
{
    int questions = 0;
    // Called twice. Numbers count from 0, so number 2 is offered as Preset 3; the second answer is
    // the name that gets saved.
    ZGuiServices::Get().editTextWithInfo = [&](ZControl*, const ZString&, ZString& name, const ZString&, ZString&) {
        EXPECT_EQ(name, questions ? "" : "Preset 3");
        name = questions++ ? "Mine" : "";
        return true;
    };
    Dialog dialog(nullptr);
    dialog.collapsable = true;
    auto& enable = dialog.AddCaptionButton(
        std::make_unique<ZEnableSwitch>("On", false, &dialog, ZEnableSwitch::Scope::Children));
    dialog.ShowWindow();
    ZXmlItem preset;
    ASSERT_TRUE(dialog.SavePreset(preset, {.number = 2}));
    EXPECT_EQ(preset.GetAttributeText("name"), "Mine");

    // The preset was saved with the switch off. Switching it on, moving and collapsing show
    // afterwards what the preset sets back and what it leaves alone.
    enable.Click();
    EXPECT_TRUE(dialog.probe->IsEnabledUpToRoot());
    dialog.SetPosition({5, 5});
    dialog.ToggleSizeMode();
    dialog.ApplyPreset(preset);
    EXPECT_FALSE(dialog.probe->IsEnabledUpToRoot());
    EXPECT_TRUE(dialog.IsCollapsed());
    EXPECT_EQ(dialog.GetPosition(), (ZPoint{5, 5}));
}

// --- Anything at any time. The address sanitizer is the judge. ---

TEST_F(WindowTest, HandlersMayDoAnythingToAnyControl)
{
    // One fixed run; with --gtest_repeat and --gtest_shuffle, another each time.
    std::mt19937 random(1 + uint32_t(testing::UnitTest::GetInstance()->random_seed()) * (GTEST_FLAG_GET(repeat) > 1));
    // A number from 0 to count - 1; count must not be 0.
    const auto below = [&](size_t count) { return int32_t(random() % count); };
    // These pointers turn null when their controls die, whoever deletes them, so the list may lag
    // behind.
    std::vector<ZControlPtr<>> controls;
    // Declared before it is filled, since the probes' handlers call it and it creates probes
    // itself.
    std::function<void()> meddle;
    int depth = 0;

    const auto addProbe = [&](ZControl& parent) {
        auto& probe = parent.AddLayout<ZSideLayout>(ZSide(below(4))).Add<Probe>();
        probe.onEvent = [&](const ZInputEvent&) { return below(5) == 0 ? meddle(), below(2) == 0 : false; };
        // Painting happens far more often than input, so it meddles just once in 200 times.
        probe.onPaint = [&] { below(200) == 0 ? meddle() : void(); };
        probe.OnClick.AddHandler(this, [&] { meddle(); });
        controls.push_back(&probe);
    };
    const auto addWindow = [&](ZControl* owner, bool isPopup) {
        auto* window = isPopup ? static_cast<ZControl*>(new ZPopupWindow(owner, "Popup")) : new Dialog(owner);
        controls.push_back(window);
        for (int i = 0; i < 4; ++i)
            addProbe(*window);
        // Keeps the windows overlapping within the area where the random pointer moves, so that
        // most input hits something.
        window->SetPosition({below(200), below(200)});
        below(2) ? window->ShowWindow() : window->Open();
    };
    meddle = [&] {
        // Meddling causes events that meddle again. At most four levels run inside each other.
        if (depth > 3)
            return;
        std::erase(controls, nullptr);
        if (controls.empty())
            return;
        ++depth;
        ZControl& control = *controls[size_t(below(controls.size()))];
        // May be the same control, its parent or its child; the cases have to cope with that.
        ZControl& other = *controls[size_t(below(controls.size()))];
        switch (below(12)) {
        case 0:
        case 1: delete &control; break;
        // Takes the control with it, so neither may be touched after the switch.
        case 2: delete &control.GetWindow(); break;
        case 3: control.IsRoot() ? control.CloseWindow() : void(control.SetVisible(!control.IsVisible())); break;
        case 4: control.SetEnabled(!control.IsEnabled()); break;
        case 5: control.SetFocus(); break;
        // A control can't become a child of something inside itself.
        case 6: control.Contains(&other) ? void() : control.SetParent(&other); break;
        case 7: control.DeleteChildren(); break;
        case 8: addWindow(&control, true); break;
        case 9: control.StartDragDrop("text"); break;
        case 10: control.RepaintWindow(); break;
        case 11: addProbe(control); break;
        }
        --depth;
    };

    for (int step = 0; step < 3000; ++step) {
        // Dialogs get closed and deleted all the time; one new window a step keeps the input from
        // going nowhere.
        if (m_desktop.windows().size() < 2)
            addWindow(nullptr, false);
        const platform::window::Point point{below(450), below(350)};
        // 0 to 3 give the first button, 4 and 5 the second, so two thirds of the presses use the
        // first.
        const ZMouseButton button = ZMouseButton(below(6) / 4);
        constexpr ZKey keys[] = {ZKey::Tab, ZKey::Tab, ZKey::Left, ZKey::Return, ZKey::Escape};
        switch (below(8)) {
        case 0: m_desktop.moveTo(point); break;
        case 1: m_desktop.press(button); break;
        case 2: m_desktop.release(button); break;
        case 3: m_desktop.doubleClick(point, button); break;
        case 4: m_desktop.pressKey(keys[below(std::size(keys))]); break;
        case 5:
            m_desktop.touch(platform::window::Event::Type(int(platform::window::Event::Type::TouchDown) + below(3)),
                below(2), point);
            break;
        default: m_desktop.click(point, button); break;
        }
        ZWindows::Get().AllowPresses();
        Tick();
    }

    // Beyond the limit, so meddle returns at once. Otherwise a handler that runs during the
    // deletions could add to the list while the loop walks through it.
    depth = 99;
    for (const ZControlPtr<>& control : controls)
        delete control.Get();
    EXPECT_TRUE(m_desktop.windows().empty());
}
