#pragma once
#include "gui/core/layout.h"
#include "gui/core/testing/plain_style.h"
#include "gui/core/windows.h"
#include "platform/window/testing/scripted_desktop.h"
#include <deque>
#include <gtest/gtest.h>

// A test of controls in a window on the scripted desktop; it needs no display. Link gui_core_testing.
//
//     TEST_F(ControlTest, AButtonClicks)
//     {
//         auto& button = Add<ZButton>("Ok");
//         Open();
//         Click(button);
//
// Input takes the user's whole way, through the platform layer. Each action ends with Tick, so when it returns its
// posted events have run and the windows are painted. Points are in the coordinates of the control that is given;
// without one an action aims at the middle of the control.
class ControlTest : public testing::Test, public ZEventTarget {
protected:
    // A derived fixture may bring another style.
    explicit ControlTest(std::shared_ptr<ZStyles> style = std::make_shared<ZPlainStyle>(), double displayScale = 1);
    ~ControlTest() override;

    // Without caption bar and state file. A test may delete it, but then uses it no more.
    ZControl& Window() const { return *m_window; }
    // Makes a control in a band of its own, below those that were added before.
    template <class Control, class... Arguments> Control& Add(Arguments&&... arguments)
    {
        return Window().AddLayout<ZSideLayout>(ZSide::Top).Add<Control>(std::forward<Arguments>(arguments)...);
    }
    // Makes a control that fills the rest of the window.
    template <class Control, class... Arguments> Control& AddClient(Arguments&&... arguments)
    {
        auto* control = new Control(&Window(), std::forward<Arguments>(arguments)...);
        Window().SetClientControl(control);
        return *control;
    }
    // Shows the window, at least as large as its controls need.
    void Open(ZSize size = {400, 300});
    // The topmost visible window: a menu or dialog that has opened.
    ZControl* TopWindow() const;

    // Delivers the queued input, runs posted events and those that they post, and paints.
    void Tick();
    // Lets timers and other threads run until the condition holds. False after a minute.
    [[nodiscard]] bool WaitUntil(const std::function<bool()>& condition);
    // For what the user does in a modal window: queue it before the action that opens the window. Each step runs once,
    // in order, as soon as a modal loop runs. A step that never ran fails the test.
    void WhenModal(std::function<void(ZControl& window)> step);

    using Point = std::optional<ZPoint>;
    void MoveTo(const ZControl& control, Point point = {});
    void MoveBy(ZPoint distance);
    void Press(const ZControl& control, Point point = {}, ZMouseButton button = ZMouseButton::Left);
    void Release(ZMouseButton button = ZMouseButton::Left);
    void Click(const ZControl& control, Point point = {}, ZMouseButton button = ZMouseButton::Left);
    void RightClick(const ZControl& control, Point point = {}) { Click(control, point, ZMouseButton::Right); }
    void DoubleClick(const ZControl& control, Point point = {}, ZMouseButton button = ZMouseButton::Left);
    // Press, two moves, release.
    void Drag(const ZControl& control, Point from, ZPoint distance, ZMouseButton button = ZMouseButton::Left);
    // Positive is away from the user.
    void Wheel(const ZControl& control, int32_t notches, Point point = {});

    // Shift, Control and Alt are held between these two, also for the mouse.
    void KeyDown(ZKey key);
    void KeyUp(ZKey key);
    void PressKey(ZKey key, ZModifiers modifiers = 0);
    void Type(std::u32string_view text);

    // The control's part of what its window has on the screen. Paints nothing anew, so a missing Invalidate shows.
    ZBitmap Picture(const ZControl& control);
    ZColor PixelAt(const ZControl& control, ZPoint point) { return Picture(control).GetPixel(point.x, point.y); }
    // The bounds of what was painted in the control's window since the last call, in the control's coordinates.
    ZRect TakePainted(const ZControl& control);
    ZCursor Cursor() const { return m_desktop.cursor(); }

    // The number of times that an event has run since this call: const int& clicks = Count(button.OnClick);
    template <class Event> const int& Count(Event& event)
    {
        int& count = m_counts.emplace_back();
        event.AddHandler(static_cast<ZEventTarget*>(this), [&count] { ++count; });
        return count;
    }

    platform::window::testing::ScriptedDesktop m_desktop;

private:
    void Act(const std::function<void()>& queueInput);
    void RunModalStep();

    ZControlPtr<> m_window;
    std::deque<std::function<void(ZControl&)>> m_modalSteps;
    ZControlPtr<> m_windowOfStep;
    std::optional<platform::window::Clock::time_point> m_unattendedSince;
    std::deque<int> m_counts;
};
