/*
 * Runs tests against a scripted desktop: input is queued there, and pumping window events and the
 * timer carries it to the controls. User actions go through Act, which settles the program before
 * and after, so a test can check the outcome right after the call. A modal window blocks the call
 * that opened it, so the steps stored by WhenModal run from OnTick, inside the modal loop. Picture
 * and TakePainted read back what reached the native window.
 */
#include "gui/core/global_settings.h"
#include "gui/core/testing/control_test.h"
#include "gui/core/window_state.h"
#include <cstring>

namespace window = platform::window;
using namespace std::chrono_literals;

// On a busy machine everything takes ten times as long.
constexpr auto Patience = 1min;

// Without a point it aims at the middle: a control of 41 by 20 gives {20, 10} in its own
// coordinates, which ToScreen then shifts.
static window::Point OnScreen(const ZControl& control, std::optional<ZPoint> point)
{
    const ZPoint position = control.ToScreen(point.value_or(ZPoint{control.GetWidth() / 2, control.GetHeight() / 2}));
    return {position.x, position.y};
}

ControlTest::ControlTest(std::shared_ptr<ZStyles> style, double displayScale)
    : m_desktop({1280, 800}, displayScale)
{
    ZWindows::Get().Start(std::move(style));
    ZGlobalSettings::Get() = {.gpu = 0};
    ZWindows::Get().OnTick.AddHandler(this, &ControlTest::RunModalStep);

    m_window = new ZControl(nullptr, "Test");
    // With autoSaveState on, the first layout would load a state from a file, and the result would
    // depend on earlier runs.
    m_window->windowFlags.autoSaveState = m_window->windowFlags.queryResizability = false;
    m_window->MakeTopLevelWindow(nullptr, "Test", {.position = {100, 100}});
    m_window->SetCaptionType(ZCaptionType::None);
}

ControlTest::~ControlTest()
{
    EXPECT_TRUE(m_modalSteps.empty()) << "A modal window that the test waited for did not open.";
    // Handlers go first, so that no later tick calls RunModalStep on a fixture that is being
    // destroyed.
    DisconnectAll();
    ZWindows::Get().SetPopup(nullptr);
    delete m_window.Get();
    ZWindows::Get().Stop();
}

void ControlTest::Open(ZSize size)
{
    Window().SetPlacementSize(size);
    Window().ShowWindow();
    Tick();
}

// The last native window in the desktop's list counts as the top one. The result is null if there
// is none or if it belongs to no root.
ZControl* ControlTest::TopWindow() const
{
    const auto natives = m_desktop.windows();
    for (ZControl* root : ZWindows::Get().GetWindows())
        if (!natives.empty() && GetNativeWindow(*root) == natives.back())
            return root;
    return nullptr;
}

// --- Time ---

void ControlTest::Tick()
{
    // Enough for a click that posts a change that posts a refresh.
    for (int round = 0; round < 4; ++round) {
        window::pump();
        ZWindows::Get().OnTimer();
    }
    // Delivers what the last OnTimer posted.
    window::pump();
}

bool ControlTest::WaitUntil(const std::function<bool()>& condition)
{
    // The result is taken before the tick, which may change the condition again.
    const bool isMet = window::pumpUntil(condition, window::Clock::now() + Patience);
    Tick();
    return isMet;
}

void ControlTest::WhenModal(std::function<void(ZControl& window)> step)
{
    m_modalSteps.push_back(std::move(step));
}

// Gives each new modal window on top to the oldest waiting step. Steps nest: one that opens a
// further modal window gets ticks in that window's loop, where the next step is taken. With no
// step left, a clock runs, and after Patience the loops are cancelled, so a forgotten step fails
// the test instead of hanging it.
void ControlTest::RunModalStep()
{
    ZControl* top = TopWindow();
    // The ticks of a running step come back here, and its own window must not use up the next
    // step.
    if (!top || !top->IsModal() || top == m_windowOfStep) {
        m_unattendedSince.reset();
    } else if (!m_modalSteps.empty()) {
        // Taken out of the queue before it runs, since a nested call may take the next one.
        const auto step = std::move(m_modalSteps.front());
        m_modalSteps.pop_front();
        const ZControlPtr outer = std::exchange(m_windowOfStep, top);
        Tick();
        // The tick may have closed the window, and then top no longer points to anything.
        if (m_windowOfStep)
            step(*top);
        m_windowOfStep = outer;
    } else if (!m_unattendedSince) {
        m_unattendedSince = window::Clock::now();
    } else if (window::Clock::now() - *m_unattendedSince > Patience) {
        ADD_FAILURE() << "Nothing ends the modal window " << top->name.ToUtf8() << ": see WhenModal.";
        top->CancelOwnedModalLoops();
    }
}

// --- The user ---

void ControlTest::Act(const std::function<void()>& queueInput)
{
    // A user sees where a control is before clicking it.
    Tick();
    ZWindows::Get().AllowPresses();
    queueInput();
    Tick();
}

void ControlTest::MoveTo(const ZControl& control, Point point)
{
    // The place is worked out inside the lambda, so after Act's first tick, when pending layouts
    // have moved the control.
    Act([&] { m_desktop.moveTo(OnScreen(control, point)); });
}

void ControlTest::MoveBy(ZPoint distance)
{
    Act([&] { m_desktop.moveBy({distance.x, distance.y}); });
}

void ControlTest::Press(const ZControl& control, Point point, ZMouseButton button)
{
    MoveTo(control, point);
    Act([&] { m_desktop.press(button); });
}

void ControlTest::Release(ZMouseButton button)
{
    Act([&] { m_desktop.release(button); });
}

void ControlTest::Click(const ZControl& control, Point point, ZMouseButton button)
{
    Act([&] { m_desktop.click(OnScreen(control, point), button); });
}

void ControlTest::DoubleClick(const ZControl& control, Point point, ZMouseButton button)
{
    Act([&] { m_desktop.doubleClick(OnScreen(control, point), button); });
}

void ControlTest::Drag(const ZControl& control, Point from, ZPoint distance, ZMouseButton button)
{
    // Two moves, so that a control sees the drag under way before it ends. The second takes the
    // rest, which keeps the sum exact for odd distances: 5 becomes 2 and 3.
    const ZPoint half{distance.x / 2, distance.y / 2};
    Press(control, from, button);
    MoveBy(half);
    MoveBy(distance - half);
    Release(button);
}

void ControlTest::Wheel(const ZControl& control, int32_t notches, Point point)
{
    // turnWheel takes no position, so the mouse has to be over the control first.
    MoveTo(control, point);
    Act([&] { m_desktop.turnWheel(notches); });
}

void ControlTest::KeyDown(ZKey key)
{
    Act([&] { m_desktop.keyDown(key); });
}

void ControlTest::KeyUp(ZKey key)
{
    Act([&] { m_desktop.keyUp(key); });
}

void ControlTest::PressKey(ZKey key, ZModifiers modifiers)
{
    Act([&] { m_desktop.pressKey(key, modifiers); });
}

void ControlTest::Type(std::u32string_view text)
{
    Act([&] { m_desktop.type(text); });
}

// --- The screen ---

ZBitmap ControlTest::Picture(const ZControl& control)
{
    const window::Pixels pixels = m_desktop.pixels(*GetNativeWindow(control));
    ZBitmap whole(pixels.width, pixels.height);
    // An empty bitmap has no pixels to copy to. The copy relies on rows without padding and on
    // pixels laid out like ZColor.
    if (!whole.IsEmpty())
        std::memcpy(
            static_cast<void*>(whole.GetPixels()), pixels.data, size_t(pixels.width) * pixels.height * sizeof(ZColor));
    ZBitmap picture(control.GetWidth(), control.GetHeight());
    picture.CopyRect(control.GetRect(), whole, control.GetWindowPosition());
    // Makes each pixel opaque, so that it compares equal to a plain colour.
    picture.SetAlpha(255);
    return picture;
}

// The result is one rectangle around all painted areas, gaps included, relative to the control and
// not cut to it. With the control at {100, 50}, an area at {110, 60} starts at {10, 10}.
ZRect ControlTest::TakePainted(const ZControl& control)
{
    ZRect bounds;
    for (const window::Rect& area : m_desktop.takePresented(*GetNativeWindow(control)))
        bounds = bounds.United(ZRect::OfSize(area.width, area.height) + ZPoint{area.x, area.y});
    return bounds.IsEmpty() ? ZRect{} : bounds - control.GetWindowPosition();
}
