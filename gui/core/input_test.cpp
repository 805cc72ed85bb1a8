/*
 * Drives a window through simulated mouse, touch and key input and checks what its controls
 * received. A test adds probes, opens the window, sends input, then compares a probe's log or the
 * counters of its events with what is expected. TakeLog also empties the log, so a check sees only
 * what came since the one before. Helpers such as Click aim at a control, while m_desktop takes
 * raw input in screen points, followed by a Tick where that input must be worked off first.
 * Settings, services and the input switches are global, so the tests that change them leave them
 * restored.
 */
#include "gui/core/global_settings.h"
#include "gui/core/services.h"
#include "gui/core/testing/control_test.h"
#include "gui/core/testing/probe.h"

using InputTest = ControlTest;
using Touch = platform::window::Event::Type;

TEST_F(InputTest, AClickBelongsToTheControlThatWasPressed)
{
    auto &first = Add<Probe>(), &second = Add<Probe>();
    const int &firstClicks = Count(first.OnClick), &secondClicks = Count(second.OnClick);
    Open();
    // Opening the window has already given the focus to the first control, which is why it logs
    // "unfocus" below. What it logged until now doesn't matter.
    first.TakeLog();

    Click(second);
    EXPECT_EQ(second.TakeLog(), "enter focus down up");
    EXPECT_EQ(first.TakeLog(), "unfocus");
    EXPECT_EQ(secondClicks, 1);

    // The press captures the mouse. While the button is held, the second control stays pressed and
    // the first is not hovered, though the pointer is over it; leave and enter come after the
    // release.
    Press(second);
    MoveTo(first);
    EXPECT_TRUE(second.IsPressed());
    EXPECT_FALSE(first.IsHovered());
    Release();
    EXPECT_EQ(second.TakeLog(), "down up leave");
    EXPECT_EQ(first.TakeLog(), "enter");
    // This is still the click from above: a press that is released over another control makes
    // none.
    EXPECT_EQ(firstClicks + secondClicks, 1);
}

TEST_F(InputTest, ADragGoesOnOutsideTheWindow)
{
    auto& probe = Add<Probe>();
    ZPoint last;
    probe.onEvent = [&](const ZInputEvent& event) {
        if (event.kind == ZInput::LeftUp)
            last = event.position;
        return false;
    };
    Open();
    // The drag starts at 10, 10 in the probe and goes by -60, -70, so the release comes at -50,
    // -60 in the probe's own coordinates. If it got lost outside the window, the probe would stay
    // pressed.
    Drag(probe, ZPoint{10, 10}, {-60, -70});
    EXPECT_EQ(last, (ZPoint{-50, -60}));
    EXPECT_FALSE(probe.IsPressed());
    EXPECT_FALSE(probe.IsHovered());
}

TEST_F(InputTest, ADoubleClickThatNobodyTakesIsASecondClick)
{
    auto& panel = Add<Probe>(ZSize{});
    auto& probe = panel.AddLayout<ZSideLayout>(ZSide::Top).Add<Probe>();
    const int &clicks = Count(probe.OnClick), &doubleClicks = Count(probe.OnDoubleClick);
    Open();
    // The pointer is brought there first, so that no "enter" gets into the log compared below.
    MoveTo(probe);
    probe.TakeLog();
    DoubleClick(probe);
    // The second press is offered as a double-click first. The probe declines it, so the same
    // press comes again as a plain one, and both releases make a click. The panel around the probe
    // must not get what its child declined.
    EXPECT_EQ(probe.TakeLog(), "focus down up double down up");
    EXPECT_EQ(clicks, 2);
    EXPECT_EQ(doubleClicks, 1);
    EXPECT_FALSE(panel.IsPressed());

    // Once the probe takes the double-click, no plain press follows it.
    probe.onEvent = [](const ZInputEvent& event) { return event.IsDoubleClick(); };
    DoubleClick(probe);
    EXPECT_EQ(probe.TakeLog(), "down up double up");
}

TEST_F(InputTest, TheSecondClickIsNotForWhatTheFirstHasBroughtThere)
{
    auto &arrival = Add<Probe>(), &opener = Add<Probe>();
    arrival.SetVisible(false);
    Open();
    opener.onEvent = [&](const ZInputEvent& event) {
        if (event.kind == ZInput::LeftUp) {
            arrival.SetVisible(true);
            // Lays the window out at once: the arrival precedes the opener, so it takes the
            // opener's place under the pointer before the second click comes.
            Window().RecalculateWindowLayout();
        }
        return false;
    };
    const int& clicks = Count(arrival.OnClick);
    DoubleClick(opener);
    // The arrival is hovered, but gets neither the press nor the release of the second click. A
    // click made afterwards is meant for it and counts.
    EXPECT_EQ(arrival.TakeLog(), "enter");
    EXPECT_EQ(clicks, 0);
    Click(arrival);
    EXPECT_EQ(clicks, 1);
}

TEST_F(InputTest, QuickClicksOrTapsAreNotForAnotherCommandInTheSamePlace)
{
    // What the first release does to the button. After each of these changes, the next quick
    // presses at that place would hit something other than what the user aimed at.
    const std::pair<const char*, void (*)(Probe&)> changes[] = {
        {"a new caption", [](Probe& button) { button.command = "Stop"; }},
        {"hidden", [](Probe& button) { button.SetVisible(false); }},
        {"deleted", [](Probe& button) { delete &button; }},
    };
    auto& pages = Window().AddLayout<ZOverlayLayout>();
    Open({200, 100});
    int x = 110;
    for (const auto& [name, change] : changes) {
        for (const bool isTouched : {false, true}) {
            SCOPED_TRACE(testing::Message() << name << ", touched " << isTouched);
            // In an overlay the control added first is hit first, so the second one is reached
            // only when the button is hidden or gone.
            const ZControlPtr<Probe> button(&pages.Add<Probe>()), below(&pages.Add<Probe>());
            int presses = 0;
            button->onEvent = [&, change](const ZInputEvent& event) {
                presses += event.kind == ZInput::LeftDown;
                if (event.kind == ZInput::LeftUp)
                    change(*button);
                return false;
            };
            const int& clicksBelow = Count(below->OnClick);
            // Lays out the new pair before the input comes.
            Tick();
            // Three, each at a place of its own.
            x += 30;
            if (!isTouched) {
                m_desktop.doubleClick({x, 110});
                m_desktop.clickAgain();
            }
            for (int64_t finger = 7; isTouched && finger < 10; ++finger) {
                m_desktop.touch(Touch::TouchDown, finger, {x, 110});
                m_desktop.touch(Touch::TouchUp, finger, {x, 110});
            }
            Tick();
            // Only the first of the three presses gets to the button, and none of the others falls
            // through to the control below.
            EXPECT_EQ(presses, 1);
            EXPECT_EQ(clicksBelow, 0);
            // One of the changes has already deleted the button. This relies on the ZControlPtr
            // giving null then, as deleting null does nothing. Both controls must go, or they
            // would cover those of the next round.
            delete button.Get();
            delete below.Get();
        }
    }
}

TEST_F(InputTest, TheHitTestSkipsWhatTakesNoMouse)
{
    auto& pages = Window().AddLayout<ZOverlayLayout>();
    auto &first = pages.Add<Probe>(), &second = pages.Add<Probe>();
    Open({20, 20});
    const ZPoint corner{0, 0}, middle{20, 10};
    EXPECT_EQ(Window().FindChildAt(corner), &first);
    // A corner of the rectangle lies outside the round shape, so the hit there goes on to the
    // sibling, while the middle still belongs to the first.
    first.roundShape = true;
    EXPECT_EQ(Window().FindChildAt(corner), &second);
    EXPECT_EQ(Window().FindChildAt(middle), &first);
    EXPECT_EQ(first.FindSiblingAt(middle), &second);
    // The three kinds of hit test differ in what they pass over: the default one skips disabled
    // and transparent controls, Visible finds disabled ones but skips transparent ones, and Any
    // finds both.
    first.SetEnabled(false);
    EXPECT_EQ(Window().FindChildAt(middle), &second);
    EXPECT_EQ(Window().FindChildAt(middle, ZControl::Hit::Visible), &first);
    first.mouseTransparent = true;
    EXPECT_EQ(Window().FindChildAt(middle, ZControl::Hit::Visible), &second);
    EXPECT_EQ(Window().FindChildAt(middle, ZControl::Hit::Any), &first);
}

TEST_F(InputTest, TheWheelGoesUpToTheParentButAPressDoesNot)
{
    auto& panel = Add<Probe>(ZSize{});
    auto& probe = panel.AddLayout<ZSideLayout>(ZSide::Top).Add<Probe>();
    // Keeps the panel from taking the focus when the window opens, which would show in its log.
    panel.tabStop = false;
    Open();
    Wheel(probe, -1);
    Click(probe);
    RightClick(probe);
    // The wheel, which the probe doesn't take, goes on to the panel. The left and the right press
    // end at the probe, even though it doesn't take them either.
    EXPECT_EQ(panel.TakeLog(), "enter wheel");
}

TEST_F(InputTest, OnInputConsumesBeforeTheControl)
{
    auto& probe = Add<Probe>();
    const int& clicks = Count(probe.OnClick);
    // Consumes presses only, yet the log below has no "up" and no "focus" either: without a press
    // the control isn't focused, and the release has nothing to end.
    probe.OnInput.AddHandler(this, [](ZInputArgs& args) { args.consumed = args.event.IsPress(); });
    Open();
    probe.TakeLog();
    Click(probe);
    EXPECT_EQ(probe.TakeLog(), "enter");
    EXPECT_EQ(clicks, 0);
}

TEST_F(InputTest, TabWalksTheRingAndSkipsWhatCannotTakeTheFocus)
{
    Add<Probe>().SetVisible(false);
    auto& first = Add<Probe>();
    Add<Probe>().SetEnabled(false);
    Add<Probe>().tabStop = false;
    auto& panel = Add<Probe>();
    panel.tabStop = false;
    // The ring is first, inner, last. The hidden, the disabled and the two controls that are no
    // tab stops are left out, but the panel's child is still reached through it.
    panel.SetCaptionType(ZCaptionType::Normal);
    auto* inner = new Probe(&panel);
    auto& last = Add<Probe>();
    Open();
    EXPECT_TRUE(first.HasFocus());

    // From the first control, Tab and Down go forward to the inner and the last one, and another
    // Tab wraps round to the first. Shift+Tab wraps back to the last, and Left goes on to the
    // inner one.
    const struct {
        ZKey key;
        ZModifiers modifiers;
        ZControl* expected;
    } steps[] = {{ZKey::Tab, 0, inner}, {ZKey::Down, 0, &last}, {ZKey::Tab, 0, &first},
        {ZKey::Tab, ZModifier::Shift, &last}, {ZKey::Left, 0, inner}};
    for (const auto& step : steps) {
        PressKey(step.key, step.modifiers);
        EXPECT_EQ(Window().GetFocusedControl(), step.expected) << "step " << &step - steps;
    }

    // Collapsing the panel takes the focus from its child and gives it to the next stop. Disabling
    // the last control wraps round to the first; when that is hidden as well, no stop remains.
    panel.SetSizeMode(ZSizeMode::Alternative);
    EXPECT_TRUE(last.HasFocus());
    last.SetEnabled(false);
    EXPECT_TRUE(first.HasFocus());
    first.SetVisible(false);
    EXPECT_EQ(Window().GetFocusedControl(), nullptr);
}

TEST_F(InputTest, AClickOnACommandLeavesTheFocusWhereNoKeyDoesHarm)
{
    auto &text = Add<Probe>(), &button = Add<Probe>(), &command = Add<Probe>(), &picture = Add<Probe>();
    button.yieldsFocus = true;
    command.focusByKeysOnly = true;
    picture.focusByClickOnly = true;
    Open();
    Click(text);
    // The command doesn't take the focus by a click, so the text keeps it. The button yields it
    // instead, so after the next two clicks nothing is focused, and the arrow key finds nothing to
    // act on.
    Click(command);
    EXPECT_TRUE(text.HasFocus());
    Click(button);
    Click(command);
    PressKey(ZKey::Down);
    EXPECT_EQ(Window().GetFocusedControl(), nullptr);
    Click(picture);
    // The arrow doesn't leave the picture, since no Tab has begun the walk yet. Tab then wraps
    // from the picture to the text, and Shift+Tab goes back past the picture, which only clicks
    // can focus, to the command.
    PressKey(ZKey::Right);
    EXPECT_TRUE(picture.HasFocus());
    PressKey(ZKey::Tab);
    PressKey(ZKey::Tab, ZModifier::Shift);
    EXPECT_TRUE(command.HasFocus());
}

TEST_F(InputTest, ArrowsWalkOnlyOnceAKeyHasBegunTo)
{
    auto &first = Add<Probe>(), &second = Add<Probe>();
    // Such a window keeps the focus itself when it opens, instead of giving it to its first
    // control.
    Window().windowFlags.nonActivating = true;
    Open();
    for (const ZKey key : {ZKey::Left, ZKey::Up, ZKey::Right, ZKey::Down}) {
        PressKey(key);
        EXPECT_TRUE(Window().HasFocus()) << int(key);
    }
    PressKey(ZKey::Tab);
    EXPECT_TRUE(first.HasFocus());
    PressKey(ZKey::Down);
    EXPECT_TRUE(second.HasFocus());
}

TEST_F(InputTest, AFocusThatHidesAfterAClickShowsWithTheNextKey)
{
    auto& probe = Add<Probe>();
    probe.hidesFocusAfterClick = true;
    Open();
    const auto showsFocus = [&] { return (probe.GetDrawFlags() & ZDraw_Focused) != 0; };
    Click(probe);
    EXPECT_TRUE(probe.HasFocus() && !showsFocus());
    // The key must also cause a repaint; a changed flag alone would leave the old picture on the
    // screen.
    const int paints = probe.paints;
    PressKey(ZKey::A);
    EXPECT_TRUE(showsFocus());
    EXPECT_GT(probe.paints, paints);
}

TEST_F(InputTest, AKeyPassesShortcutsOnItsWayDownAndUp)
{
    auto& probe = Add<Probe>();
    // The probe takes A and B but not C. A is caught by the First shortcut before the probe sees
    // it, B is taken by the probe and so never becomes unhandled, and C gets to its Unhandled
    // shortcut: "ac".
    probe.onEvent = [](const ZInputEvent& event) { return event.key == ZKey::A || event.key == ZKey::B; };
    std::string log;
    const auto listen = [&](ZKey key, ZKeyStage stage, char mark) {
        // The mark is copied, because the handler outlives this call.
        Window().Shortcuts.AddHandler({int32_t(key), 0, false, stage}, this, [&log, mark] { log += mark; });
    };
    listen(ZKey::A, ZKeyStage::First, 'a');
    listen(ZKey::B, ZKeyStage::Unhandled, 'b');
    listen(ZKey::C, ZKeyStage::Unhandled, 'c');
    Open();
    probe.TakeLog();

    PressKey(ZKey::A);
    EXPECT_EQ(probe.TakeLog(), "");
    PressKey(ZKey::B);
    PressKey(ZKey::C);
    EXPECT_EQ(log, "ac");
}

TEST_F(InputTest, ACharacterBeyondOneUnitComesWhole)
{
    auto& probe = Add<Probe>();
    std::u32string text;
    probe.onEvent = [&](const ZInputEvent& event) {
        if (event.kind == ZInput::Character)
            text += event.character;
        return true;
    };
    Open();
    // The second character is U+1D11E, which UTF-16 splits into D834 and DD1E. The probe must get
    // one event with the whole character, not one for each half.
    Type(U"é𝄞");
    EXPECT_EQ(text, U"é𝄞");
}

TEST_F(InputTest, ADefaultButtonGetsWhatNobodyTook)
{
    struct DefaultButton : Probe {
        using Probe::Probe;
        bool ProcessUnhandledMouseEvent(const ZInputEvent& event) override
        {
            returns += event.kind == ZInput::KeyDown && event.key == ZKey::Return;
            return false;
        }
        int returns = 0;
    };
    Add<Probe>();
    auto& button = Add<DefaultButton>();
    // The hook is what brings events to the button that the focused control, here the plain probe,
    // has not taken.
    button.AddInputHook();
    Open();
    // Other changes of the tree don't unhook it.
    delete &Add<Probe>();
    PressKey(ZKey::Return);
    // A disabled button stays hooked but isn't offered the key, so the count stays at 1.
    button.SetEnabled(false);
    PressKey(ZKey::Return);
    EXPECT_EQ(button.returns, 1);
}

TEST_F(InputTest, HelpIsForTheControlUnderThePointer)
{
    std::string log;
    ZGuiServices::Get().showHelp = [&](ZControl& control, bool) { log += "help " + control.name.ToUtf8() + ";"; };
    ZGuiServices::Get().showHelpMenu = [&](ZControl& control) { log += "menu " + control.name.ToUtf8() + ";"; };
    auto &focused = Add<Probe>(ZSize{40, 20}, "focused"), &label = Add<Probe>(ZSize{40, 20}, "label");
    // The label takes no mouse input at all, yet help must find it, both with F1 and with
    // Control+H.
    label.mouseTransparent = true;
    label.SetEnabled(false);
    Open();

    MoveTo(label);
    PressKey(ZKey::F1);
    PressKey(ZKey::H, ZModifier::Control);
    // The first right click brings no menu, since there is no help text yet. The second does, and
    // the third goes to the handler that Count has added.
    RightClick(focused);
    focused.SetHelpText("Helps.");
    RightClick(focused);
    Count(focused.OnRightClick);
    RightClick(focused);
    EXPECT_EQ(log, "help label;help label;menu focused;");
    // The services hold references to the local log, so they must be gone before the test ends.
    ZGuiServices::Get() = {};
}

TEST_F(InputTest, TheCursorIsThatOfTheControlOrOfTheGrip)
{
    auto& link = Add<Probe>();
    link.firesPress = true;
    Open();
    // The point is within the border's reach, but the link's own cursor comes before that of the
    // grip.
    MoveTo(link, ZPoint{398, 10});
    EXPECT_EQ(Cursor(), ZCursor::Link);

    // Halfway down the right side, x 390 is already off the grip while 397 is on it. Near the
    // corner the grip reaches further in, to 380, 280.
    const std::pair<ZPoint, ZCursor> cases[] = {{{397, 150}, ZCursor::SizeHorizontal}, {{390, 150}, ZCursor::Arrow},
        {{380, 280}, ZCursor::SizeDiagonal}, {{200, 298}, ZCursor::SizeVertical}};
    for (const auto& [point, cursor] : cases) {
        MoveTo(Window(), point);
        EXPECT_EQ(Cursor(), cursor) << point.x << ',' << point.y;
    }
    {
        const ZWaitCursor waitCursor;
        EXPECT_EQ(Cursor(), ZCursor::Wait);
    }
    EXPECT_EQ(Cursor(), ZCursor::SizeVertical);
}

TEST_F(InputTest, AControlShowsAPictureAsThePointer)
{
    struct Brush : Probe {
        using Probe::Probe;
        ZStyleCursor GetCursorPictureAt(ZPoint) override { return picture; }
        ZStyleCursor picture;
    };
    ZBitmap picture(2, 1);
    picture.GetRow(0)[0] = ZColor::Rgb(1, 2, 3, 99);
    picture.GetRow(0)[1] = ZColor::Rgb(1, 2, 3, 100);
    auto &brush = Add<Brush>(), &plain = Add<Brush>();
    // With a limit of 100, the pixel with alpha 99 becomes fully transparent and the one with
    // alpha 100 fully opaque, since the pointer's pixels are either there or not.
    brush.picture = MakeStyleCursor(picture, {1, 0}, 100);
    auto* label = new Probe(&brush, {20, 10});
    label->noStateRepaint = true;
    Open();
    // The label gives no picture of its own, so its parent's is shown.
    MoveTo(*label);
    ASSERT_EQ(m_desktop.cursorPicture(), brush.picture);
    EXPECT_EQ(brush.picture->pixels, (std::vector<uint32_t>{0, 0xFF010203}));
    MoveTo(plain);
    EXPECT_EQ(m_desktop.cursorPicture(), nullptr);

    struct Hourglass : ZPlainStyle {
        ZStyleCursor GetCursorPicture(ZCursor cursor, const ZControl&) const override
        {
            return cursor == ZCursor::Wait ? picture : nullptr;
        }
        ZStyleCursor picture;
    };
    const auto style = std::make_shared<Hourglass>();
    style->picture = brush.picture;
    Window().SetStyle(style);
    const ZWaitCursor waitCursor;
    EXPECT_EQ(m_desktop.cursorPicture(), style->picture);
}

TEST_F(InputTest, AllWindowsIgnoreTheInputThatIsDisabled)
{
    auto& probe = Add<Probe>();
    Open();
    MoveTo(probe);
    // Mouse, keys, and the log of a click and a key press. Turning the mouse off makes the probe
    // lose the hover; in the last round the pointer is already there, so no "enter" comes. That
    // round also leaves both switched on for other tests.
    const std::tuple<bool, bool, const char*> cases[]
        = {{false, true, "leave keydown keyup"}, {true, false, "enter down up"}, {true, true, "down up keydown keyup"}};
    for (const auto& [mouse, keys, expected] : cases) {
        probe.SetFocus();
        probe.TakeLog();
        ZWindows::Get().SetInputEnabled(mouse, keys);
        Click(probe);
        PressKey(ZKey::A);
        EXPECT_EQ(probe.TakeLog(), expected);
    }
}

TEST_F(InputTest, InsideAnotherProgramAPressTakesTheKeysOnlyWhereItMay)
{
    auto& probe = Add<Probe>();
    Open();
    const struct {
        bool isPluginInputEnabled, nonActivating, inputWhenInactive, activates;
    } cases[] = {
        {true, true, false, true}, {true, true, true, false}, {false, true, false, false}, {false, false, false, true}};
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        ZGlobalSettings::Get().enablePluginKeyboardInput = c.isPluginInputEnabled;
        Window().windowFlags.nonActivating = c.nonActivating;
        probe.inputWhenInactive = c.inputWhenInactive;
        Window().SetNativeParent(1);
        // Each round must start inactive, or the window could still be active from the one before.
        m_desktop.focusOtherProgram();
        Tick();
        probe.TakeLog();
        Click(probe);
        EXPECT_EQ(Window().IsNativeWindowActive(), c.activates);
        EXPECT_NE(probe.TakeLog().find("down up"), std::string::npos);
    }
    ZGlobalSettings::Get() = {};
}

namespace {

struct DropProbe : Probe {
    using Probe::Probe;
    bool CanAcceptDrop(ZControl&, const ZString&, ZPoint) override { return true; }
    bool AcceptDrop(ZControl&, const ZString& format, ZPoint point) override
    {
        log += "drop " + format.ToUtf8() + " at " + std::to_string(point.y) + ";";
        return true;
    }
    void OnDragFinished(ZControl*, const ZString&, ZPoint, bool accepted) override
    {
        log += accepted ? "done;" : "off;";
    }
    bool AcceptFiles(const ZStringArray& files, ZPoint) override
    {
        log += files.at(0).ToUtf8();
        return true;
    }
    std::string log;
};

}

TEST_F(InputTest, ADragEndsInADropOrWithEscape)
{
    auto &source = Add<DropProbe>(), &target = Add<DropProbe>();
    const int& clicks = Count(source.OnClick);
    Open();

    Press(source);
    source.StartDragDrop("row");
    MoveTo(Window());
    EXPECT_EQ(Cursor(), ZCursor::DropRefused);
    MoveTo(target, ZPoint{5, 7});
    EXPECT_EQ(Cursor(), ZCursor::DropAllowed);
    Release();
    EXPECT_EQ(target.log, "drop row at 7;");

    // Touches are given in screen points, so the places in the controls are converted first.
    const ZPoint from = source.ToScreen({5, 5}), to = target.ToScreen({5, 9});
    m_desktop.touch(Touch::TouchDown, 1, {from.x, from.y});
    Tick();
    source.StartDragDrop("row");
    m_desktop.touch(Touch::TouchMoved, 1, {to.x, to.y});
    // Another finger's tap doesn't end the drag.
    m_desktop.touch(Touch::TouchDown, 2, {to.x + 200, to.y - 5});
    m_desktop.touch(Touch::TouchUp, 2, {to.x + 200, to.y - 5});
    m_desktop.touch(Touch::TouchUp, 1, {to.x, to.y});
    Tick();
    EXPECT_EQ(target.log, "drop row at 7;drop row at 9;");

    Press(source);
    source.StartDragDrop("row");
    // Escape ends only the drag: the source hears "off", the later release neither drops nor
    // clicks, and the window stays open.
    PressKey(ZKey::Escape);
    Release();
    EXPECT_EQ(source.log, "done;done;off;");
    EXPECT_EQ(clicks, 0);
    EXPECT_TRUE(Window().IsVisible());
}

TEST_F(InputTest, FilesGoToTheNearestControlThatAcceptsThem)
{
    auto& panel = Add<DropProbe>();
    panel.acceptsFiles = true;
    auto* inner = new DropProbe(&panel);
    Open();
    MoveTo(*inner);
    // The inner control doesn't declare that it accepts files, so its parent gets them. The name
    // contains two backslashes, which must arrive unchanged.
    m_desktop.dropFiles({"/tmp/a\\\\b.wav"});
    Tick();
    EXPECT_EQ(panel.log, "/tmp/a\\\\b.wav");
    EXPECT_EQ(inner->log, "");
}

TEST_F(InputTest, FingersClickAndTwoOfThemRightClick)
{
    auto& probe = Add<Probe>();
    const int &clicks = Count(probe.OnClick), &rightClicks = Count(probe.OnRightClick);
    Open();
    m_desktop.touch(Touch::TouchDown, 7, {110, 110});
    m_desktop.touch(Touch::TouchUp, 7, {110, 110});
    // The second finger comes down while the first still rests, which makes one right click and no
    // left click.
    m_desktop.touch(Touch::TouchDown, 8, {300, 110});
    m_desktop.touch(Touch::TouchDown, 9, {340, 110});
    m_desktop.touch(Touch::TouchUp, 9, {340, 110});
    m_desktop.touch(Touch::TouchUp, 8, {300, 110});
    Tick();
    EXPECT_EQ(clicks, 1);
    EXPECT_EQ(rightClicks, 1);
    EXPECT_FALSE(probe.IsPressed());
}

TEST_F(InputTest, QuickTapsAreNotMeantForAWindowThatTheFirstHasBrought)
{
    auto& probe = Add<Probe>();
    ZControl box(nullptr, "Box");
    // The box has to open just where it is told to, over the probe, for the taps to fall on it.
    box.windowFlags.autoSaveState = box.windowFlags.moveToScreenCenter = false;
    box.MakeTopLevelWindow(&Window(), "Box", {.position = {100, 70}, .size = {200, 200}});
    auto& key = box.AddLayout<ZSideLayout>(ZSide::Top).Add<Probe>(ZSize{200, 200});
    probe.OnClick.AddHandler(this, [&] { box.ShowWindow(); });
    const int& clicks = Count(key.OnClick);
    Open();
    for (int64_t finger : {7, 8, 9, 10}) {
        EXPECT_EQ(clicks, 0);
        // The last is elsewhere.
        const int x = finger == 10 ? 150 : 110;
        m_desktop.touch(Touch::TouchDown, finger, {x, 110});
        m_desktop.touch(Touch::TouchUp, finger, {x, 110});
        Tick();
        // Lifts the general hold on presses after each tap, so that only the place of a tap can
        // still keep it from the box. The first shows the box, the next two fall at the same place
        // and are ignored, and the last, 40 to the right, counts.
        ZWindows::Get().AllowPresses();
    }
    EXPECT_EQ(clicks, 1);
}

TEST_F(InputTest, AControlThatMovesToAnotherWindowLeavesNoLinksBehind)
{
    auto& probe = Add<Probe>();
    auto& other = Add<Probe>();
    Open();
    Press(probe);
    // The probe has the press, the hover and the focus when it goes. Neither the release nor the
    // Tab may reach the deleted control; the other one moves under the pointer and takes over.
    probe.SetParent(nullptr);
    delete &probe;
    Release();
    PressKey(ZKey::Tab);
    EXPECT_TRUE(other.HasFocus());
    EXPECT_TRUE(other.IsHovered());
}

TEST_F(InputTest, ATypedCharacterIsAnsweredWithoutWaitingForTheTick)
{
    auto& probe = Add<Probe>();
    Open();
    probe.SetFocus();
    Tick();
    probe.OnChange.AddHandler(&probe, [&] { probe.Invalidate(); });
    probe.onEvent
        = [&](const ZInputEvent& event) { return event.kind == ZInput::Character && probe.OnChange.Post({&probe}); };
    // Leaves out the paints from opening and focusing. A single pump must then deliver the
    // character, run the posted OnChange and paint, without a Tick.
    probe.paints = 0;
    m_desktop.type(U"a");
    platform::window::pump();
    EXPECT_EQ(probe.paints, 1);
}
