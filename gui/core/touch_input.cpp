/*
 * Turns touches into the mouse events that controls understand. Press remembers the control under
 * a new finger, and Handle sends the finger's moves and release there, unless the window is being
 * tracked or a drag is ending. The last tap links one press to the next: a second finger beside
 * one still down makes a right press, a quick second tap a double click.
 */
#include "gui/core/input_router.h"
#include "gui/core/native_window.h"
#include "gui/core/windows.h"
#include <algorithm>
#include <cmath>

using namespace std::chrono_literals;
using Type = platform::window::Event::Type;

ZTouchInput::Finger* ZTouchInput::Find(int64_t id)
{
    const auto found = std::ranges::find(m_fingers, id, &Finger::id);
    return found == m_fingers.end() ? nullptr : &*found;
}

void ZTouchInput::Handle(ZControl& window, const platform::window::Event& native)
{
    ZInputEvent event{ZInput::Move, FromNative(native.position), native.modifiers};
    StateOf(window).isTouched = true;
    if (native.type == Type::TouchDown)
        return Press(window, native.touch, event);

    // The second finger of a two-finger tap is never stored, so its moves and release end here.
    const Finger* finger = Find(native.touch);
    if (!finger)
        return;
    event.touchPoint = finger->touchPoint;
    ZControl* target = finger->target;
    if (native.type == Type::TouchUp) {
        event.kind = m_isTwoFingerTap ? ZInput::RightUp : ZInput::LeftUp;
        // Erasing invalidates finger, so its touch point and target are read before.
        m_fingers.erase(m_fingers.begin() + (finger - m_fingers.data()));
    }
    // A drag ends with the finger that began it, not with another one's tap.
    const ZControl* source = ZWindows::Get().GetDragSource();
    if (StateOf(window).tracking || (event.kind == ZInput::LeftUp && source && source->Contains(target)))
        window.DispatchMouseEvent(event);
    else if (window.Contains(target))
        ZInputRouter::HandleInputHere(*target, event);
}

void ZTouchInput::Press(ZControl& window, int64_t id, ZInputEvent event)
{
    constexpr size_t MaxFingers = 15;
    // So many fingers have missed their releases.
    if (m_fingers.size() == MaxFingers)
        m_fingers.clear();
    std::erase_if(m_fingers, [&](const Finger& finger) { return finger.id == id; });
    // Takes the lowest free number: with 1 and 3 down, the next finger gets 2.
    event.touchPoint = 1;
    while (std::ranges::count(m_fingers, event.touchPoint, &Finger::touchPoint))
        ++event.touchPoint;

    const ZControlPtr root(&window);
    const ZControlPtr target(&window.FindDeepestChildAt(event.position));
    const auto now = platform::window::Clock::now();
    // A tap is used up by the next press, so a third quick tap starts anew instead of making
    // another double click.
    const std::optional last = std::exchange(m_lastTap, std::nullopt);
    const auto follows = [&](std::chrono::milliseconds time, int32_t radius) {
        return last && now - last->time < time
            && std::hypot(event.position.x - last->position.x, event.position.y - last->position.y)
            < window.ScaleLength(radius);
    };
    // Found only while that finger is still down, which tells a two-finger tap from a double tap.
    const Finger* previous = last ? Find(last->finger) : nullptr;
    m_isTwoFingerTap = previous && follows(200ms, 150);

    if (m_isTwoFingerTap) {
        // The first finger's press becomes a right one; lifting that finger ends it.
        const ZControlPtr pressed = previous->target;
        // The control has already had a left press, so it gets a Leave before the right one.
        // Either handler may delete it, hence the check before each call.
        event = {.kind = ZInput::Leave, .position = last->position, .touchPoint = previous->touchPoint};
        if (pressed)
            ZInputRouter::HandleInputHere(*pressed, event);
        event.kind = ZInput::RightDown;
        if (pressed)
            ZInputRouter::HandleInputHere(*pressed, event);
        return;
    }

    const bool isDoubleTap = !previous && follows(400ms, 16);
    m_fingers.push_back({id, event.touchPoint, target});
    if (!isDoubleTap)
        m_lastTap = {id, event.position, now};
    event.kind = ZInput::LeftDoubleClick;
    // If nobody takes the double click, the press goes on as a plain one.
    if (isDoubleTap && ZInputRouter::HandleInputHere(*target, event))
        return;
    event.kind = ZInput::LeftDown;
    // A single finger on a spot that no control handles takes hold of the window itself.
    if (!ZInputRouter::HandleInputHere(*target, event) && root && m_fingers.size() == 1
        && (target->IsRoot() || target->styleOverlay))
        ZWindowTracker::Begin(window, event.position);
}
