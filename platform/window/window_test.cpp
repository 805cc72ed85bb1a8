/*
 * Checks windows, input and loops against a scripted desktop: a test moves, presses or types
 * there, pumps, and compares the lines that the recorder has logged. Places in the log count from
 * the window's corner, so 510,120 on the screen is 10,20 in the window at 500,100. A test that
 * sets onEvent acts from inside the events. Calls such as activate, hide and setRect are checked
 * before a pump where their events must come at once. The last test does without the fixture, as
 * it runs without a display.
 */
#include "platform/window/testing/recorder.h"
#include "platform/window/testing/scripted_desktop.h"
#include <algorithm>
#include <atomic>
#include <gtest/gtest.h>
#include <thread>

using namespace platform;
using namespace platform::window;
using Type = Event::Type;
using Log = window::testing::Recorder::Log;

namespace {

class Windows : public ::testing::Test, protected window::testing::Recorder {
protected:
    // Activating main and emptying the log here lets a test begin with main active and none of the
    // opening events in its way.
    Windows()
    {
        main->activate();
        pumped();
    }

    // Gives what was logged since the last take, so also the events of calls made before the pump.
    Log pumped()
    {
        pump();
        return take();
    }

    // The order matters: the desktop is there before the windows open, and is destroyed after
    // them.
    window::testing::ScriptedDesktop desktop;
    std::unique_ptr<Window> other = open("other", {500, 100, 200, 200});
    std::unique_ptr<Window> main = open("main", {100, 100, 300, 200});
};

}

TEST_F(Windows, APressActivatesBeforeItIsDelivered)
{
    desktop.click({510, 120}, Button::Right);
    EXPECT_EQ(pumped(),
        (Log{"other move 10,20", "main deactivated (other)", "other activated (main)", "other right down 10,20",
            "other right up 10,20"}));
}

TEST_F(Windows, TheCaptureGetsAllPointerInputUntilItIsReleased)
{
    desktop.moveTo({110, 110});
    desktop.press();
    pumped();
    main->capture();
    desktop.moveTo({510, 120});
    desktop.moveTo({5, 5});
    // 5,5 lies outside both windows, yet main hears of it, as -95,-95 from its corner at 100,100.
    // The window other is crossed without a word.
    EXPECT_EQ(pumped(), (Log{"main move 410,20", "main move -95,-95"}));
    releaseCapture();
    desktop.moveTo({510, 120});
    desktop.release();
    // PointerLeft was held back during the capture and comes now. The release goes to other,
    // although the button went down in main.
    EXPECT_EQ(pumped(), (Log{"main left", "other move 10,20", "other up 10,20"}));

    main->capture();
    other->capture();
    desktop.focusOtherProgram();
    // The first loss comes from the other window's capture, the second from the other program,
    // which takes the activation as well.
    EXPECT_EQ(pumped(), (Log{"main capture lost", "other capture lost", "main deactivated"}));
}

TEST_F(Windows, OnlyEverySecondQuickPressIsADoubleClick)
{
    desktop.doubleClick({110, 110});
    desktop.clickAgain();
    desktop.clickAgain();
    // The same place again, but a click waits until the time of a double click is over, so this
    // press counts as a first one.
    desktop.click({110, 110});
    EXPECT_EQ(pumped(),
        (Log{"main move 10,10", "main down 10,10", "main up 10,10", "main double 10,10", "main up 10,10",
            "main again 10,10", "main up 10,10", "main double 10,10", "main up 10,10", "main move 10,10",
            "main down 10,10", "main up 10,10"}));
}

TEST_F(Windows, TheSecondClickOfTwoNeitherActsInAWindowThatTheFirstHasOpenedNorLeavesIt)
{
    std::unique_ptr<Window> box;
    // The first place lies under the pointer, the second one beside it, where a further press
    // would hit main and activate it again.
    for (const Rect place : {Rect{100, 100, 50, 50}, Rect{300, 100, 50, 50}}) {
        onEvent = [&](const std::string& name, const Event& event) {
            if (name == "main" && event.type == Type::ButtonUp) {
                box = open("box", place, main.get());
                box->activate();
            }
        };
        desktop.doubleClick({110, 110});
        const Log log = pumped();
        // The three are the move, press and release of the first click. The box at 100,100 shares
        // main's corner, so a press that reached it would end in 10,10 too and be counted.
        EXPECT_EQ(std::ranges::count_if(log, [](auto& line) { return line.ends_with("10,10"); }), 3);
        EXPECT_EQ(activeWindow(), box.get());
        box = nullptr;
        pumped();
    }
}

TEST_F(Windows, QuickClicksDoNotActInAWindowThatAnEarlierOneHasOpened)
{
    std::unique_ptr<Window> box;
    int clicks = 0;
    for (const int opener : {1, 2}) {
        SCOPED_TRACE("opened by click " + std::to_string(opener));
        clicks = 0;
        // The counter takes releases in every window, so one that slips through to the box shows
        // up as well.
        onEvent = [&, opener](const std::string&, const Event& event) {
            if (event.type == Type::ButtonUp && ++clicks == opener) {
                box = open("box", {100, 100, 50, 50}, main.get());
                box->activate();
            }
        };
        desktop.doubleClick({110, 110});
        desktop.clickAgain();
        desktop.clickAgain();
        pumped();
        // There were four quick clicks. With opener 2, the first two count and the last two are
        // dropped.
        EXPECT_EQ(clicks, opener);

        // Those that are meant: after the time of a double click, and elsewhere.
        desktop.click({110, 110});
        // This one is quick again, but ten pixels away, so it begins a new series and counts.
        desktop.moveTo({120, 110});
        desktop.clickAgain();
        pumped();
        EXPECT_EQ(clicks, opener + 2);
        box = nullptr;
        pumped();
    }
}

TEST_F(Windows, APopupGetsTheKeysAndHearsOfAPressElsewhere)
{
    const auto menu = open("menu", {150, 150, 50, 50}, main.get(), true);
    menu->activate();
    desktop.pressKey(Key::Down, Modifier::Shift);
    desktop.click({5, 5});
    // One pressKey gives two key lines, since Shift is a key of its own and goes down first. The
    // press at 5,5 hits no window, so the menu's loss names no other, and main follows as its
    // owner.
    EXPECT_EQ(pumped(),
        (Log{"main deactivated (menu)", "menu activated (main)", "menu key shift+16", "menu key shift+40",
            "menu deactivated", "main activated"}));
}

TEST_F(Windows, TheOwnerInheritsTheActivation)
{
    auto dialog = open("dialog", {150, 150, 50, 50}, main.get());
    dialog->activate();
    take();
    dialog->hide();
    EXPECT_EQ(take(), (Log{"dialog deactivated (main)", "main activated (dialog)"}));

    dialog->show();
    main->activate();
    // The owned dialog stays on top although its owner was activated last.
    EXPECT_EQ(desktop.windows().back(), dialog.get());
    dialog->activate();
    take();
    dialog = nullptr;
    // Destroying sends nothing. The owner gets the activation with the pump, and the line names no
    // other window because the dialog is gone.
    EXPECT_EQ(take(), Log{});
    EXPECT_EQ(pumped(), Log{"main activated"});

    dialog = open("dialog", {150, 150, 50, 50}, main.get());
    const auto box = open("box", {160, 160, 20, 20}, dialog.get());
    box->activate();
    // The box loses its owner while it is active and passes to main, which then inherits from it
    // directly.
    dialog = nullptr;
    take();
    box->hide();
    EXPECT_EQ(take(), (Log{"box deactivated (main)", "main activated (box)"}));
}

TEST_F(Windows, AHandlerMayActivateAnotherWindow)
{
    onEvent = [&](const std::string& name, const Event& event) {
        if (name == "main" && event.type == Type::Deactivated)
            main->activate();
    };
    other->activate();
    // The handler takes the activation back while it is still being handed over, so other is never
    // told that it had it.
    EXPECT_EQ(take(), (Log{"main deactivated (other)", "main activated"}));
    EXPECT_EQ(activeWindow(), main.get());
}

TEST_F(Windows, AHandlerMayDestroyItsWindow)
{
    for (Type fatal : {Type::Paint, Type::Moved, Type::Activated, Type::ButtonDown, Type::PointerLeft, Type::KeyDown}) {
        other = open("other", {500, 100, 200, 200});
        onEvent = [&](const std::string& name, const Event& event) {
            if (name == "other" && event.type == fatal)
                other = nullptr;
        };
        // Both x and width change, so that with the input below one script brings about each of
        // the fatal events. Those still queued for the window after its end must do no harm.
        desktop.placeWindow(*other, {501, 100, 210, 200});
        desktop.click({510, 120});
        desktop.type(U"a");
        desktop.moveTo({110, 110});
        pump();
        EXPECT_EQ(other, nullptr) << int(fatal);
    }
}

TEST_F(Windows, SetRectTellsAtOnceAndMaximisingComesBack)
{
    main->setRect({10, 20, 300, 400});
    main->setRect({10, 20, 300, 400});
    EXPECT_EQ(take(), (Log{"main moved 10,20", "main resized 300,400"}));
    main->setMaximised(true);
    // Maximising twice must not replace the rectangle to come back to with the maximised one.
    main->setMaximised(true);
    EXPECT_TRUE(main->isMaximised());
    EXPECT_EQ(main->rect(), (Rect{0, 0, 1280, 800}));
    main->setMaximised(false);
    EXPECT_EQ(main->rect(), (Rect{10, 20, 300, 400}));
}

TEST_F(Windows, InvalidAreasUniteIntoOnePaint)
{
    const std::vector<uint32_t> picture(300 * 200, 0x123456);
    onEvent = [&](const std::string&, const Event& event) { main->present({picture.data(), 300, 200}, event.area); };
    main->invalidate({10, 10, 5, 5});
    // Cut to the window, this is 10 wide. The next area lies wholly outside and must not widen the
    // paint.
    main->invalidate({290, 20, 0x7FFFFFFF, 10});
    main->invalidate({400, 0, 10, 10});
    pump();
    // The second pump must not paint the same area again.
    pump();
    EXPECT_EQ(desktop.takePresented(*main), (std::vector<Rect>{{10, 10, 290, 20}}));
    // The picture's alpha is 0, yet the pixel shows as opaque. Its left neighbour lies just
    // outside the area and stays untouched.
    EXPECT_EQ(desktop.pixels(*main).data[10 * 300 + 10], 0xFF123456);
    EXPECT_EQ(desktop.pixels(*main).data[10 * 300 + 9], 0u);
}

TEST_F(Windows, MovesQueuedBeforeAWarpCountOnce)
{
    desktop.moveTo({200, 200});
    desktop.press();
    pumped();
    main->capture();
    onEvent = [&](const std::string&, const Event& event) {
        if (event.type == Type::PointerMoved)
            warpPointer({200, 200});
    };
    for (int burst = 0; burst < 2; ++burst) {
        for (int i = 0; i < 3; ++i)
            desktop.moveBy({1, 0});
        // All three moves were queued before the first warp, yet each is one step from 200,200,
        // which is 101,100 in main. Without that, the steps would add up to 102 and 103.
        EXPECT_EQ(pumped(), Log(3, "main move 101,100"));
    }
    desktop.release();
    EXPECT_EQ(pumped(), Log{"main up 100,100"});
    EXPECT_EQ(desktop.pointer(), (Point{200, 200}));
    EXPECT_EQ(desktop.cursor(), Cursor::Arrow);
}

TEST_F(Windows, ADragRunsOnBeyondTheScreenUnlessTheDeviceTellsPlaces)
{
    Point sum;
    onEvent = [&](const std::string&, const Event& event) {
        if (event.type == Type::PointerMoved && event.modifiers) {
            // Each move adds its distance from the fixed point, and the warp makes the next one
            // count from there again.
            sum = sum + pointerPosition() - Point{200, 700};
            warpPointer({200, 700});
        }
    };
    for (const bool isAbsolute : {false, true}) {
        SCOPED_TRACE(isAbsolute);
        desktop.moveTo({200, 700});
        desktop.press();
        pump();
        main->capture();
        sum = {};
        // 500 steps of 20 go 10000 pixels, far past a screen 1280 wide. The absolute device can't
        // leave it, and ends at 1200,600.
        const int steps = isAbsolute ? 50 : 500;
        for (int i = 1; i <= steps; ++i) {
            if (isAbsolute)
                desktop.moveTo({200 + 20 * i, 700 - 2 * i});
            else
                desktop.moveBy({20, -2});
            pump();
        }
        EXPECT_EQ(sum, (Point{20 * steps, -2 * steps}));
        desktop.release();
        pump();
    }
}

TEST_F(Windows, PumpForServesOneWindowAndTheCalls)
{
    // The box belongs to other, so its input passes as well. It covers 555,155, where the pointer
    // goes last.
    const auto box = open("box", {550, 150, 20, 20}, other.get());
    bool isPosted = false;
    main_thread::post([&] { isPosted = true; });
    desktop.click({110, 110});
    desktop.type(U"a");
    desktop.requestClose(*main);
    desktop.moveTo({555, 155});
    std::atomic<bool> isCalled = false;
    std::jthread worker([&] { main_thread::call([&] { isCalled = true; }); });
    // The worker is stuck in its call until a pump serves it, and pumpFor doesn't wait, so this
    // goes round until then.
    while (!isCalled)
        pumpFor(*other);
    EXPECT_EQ(take(), Log{"box move 5,5"});
    EXPECT_FALSE(isPosted);
    pump();
    EXPECT_TRUE(isPosted);
}

TEST_F(Windows, ALoopLeavesTheEventsAfterItsEnd)
{
    desktop.pressKey(Key::Return);
    desktop.pressKey(Key::Tab);
    // The condition is asked after each event, so Return ends the loop while Tab is still queued.
    pumpUntil([&] { return !log.empty(); });
    EXPECT_EQ(take(), Log{"main key 13"});
    EXPECT_EQ(pumped(), Log{"main key 9"});
}

TEST(NoDisplay, NoWindowOpensAndLoopsStillWake)
{
    unsetenv("DISPLAY");
    EXPECT_EQ(Window::open({"nobody", {0, 0, 10, 10}}), nullptr);
    EXPECT_FALSE(clipboardText());

    std::atomic<int> looks = 0;
    std::atomic<bool> isDone = false;
    std::jthread worker([&] {
        // Waits for the first look, which surely gave false because the flag is read before looks
        // is raised. Only the wake can then end the loop's sleep.
        looks.wait(0);
        isDone = true;
        main_thread::wake();
    });
    EXPECT_TRUE(pumpUntil([&] {
        const bool result = isDone;
        ++looks;
        looks.notify_one();
        return result;
    }));
}
