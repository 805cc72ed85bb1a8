#include "platform/window/pointer_tracker.h"
#include <cstdlib>

namespace platform::window {

constexpr uint32_t DoubleClickMs = 400;
constexpr int DoubleClickPixels = 4;

bool PointerTracker::track(RawEvent& event)
{
    bool followsWarp = false;
    for (; m_warpsDone != event.warpsDone && !m_pendingWarps.empty(); ++m_warpsDone) {
        m_realPosition = m_pendingWarps.front();
        m_pendingWarps.pop_front();
        followsWarp = true;
    }
    const Point motion = event.position - m_realPosition;
    m_realPosition = event.position;
    m_buttons = event.modifiers & Modifier::Buttons;

    const bool isMove = event.type == Event::Type::PointerMoved;
    if (m_isRelative) {
        event.position = m_position = m_position + motion;
        return !isMove || motion != Point{};
    }
    if (isMove && (!m_pendingWarps.empty() || (followsWarp && motion == Point{})))
        return false;
    m_position = event.position;
    return true;
}

void PointerTracker::noteWarp(Point target)
{
    m_pendingWarps.push_back(target);
    m_position = target;
    if (m_buttons)
        m_isRelative = true;
}

std::optional<Point> PointerTracker::endDrag()
{
    if (!m_isRelative || m_buttons)
        return {};
    m_isRelative = false;
    return m_position;
}

bool PointerTracker::isDoubleClick(const RawEvent& press, WindowId window)
{
    const bool isDouble = m_lastPress && m_lastPress->window == window && m_lastPress->button == press.button
        && press.timeMs - m_lastPress->timeMs <= DoubleClickMs
        && std::abs(press.position.x - m_lastPress->position.x) <= DoubleClickPixels
        && std::abs(press.position.y - m_lastPress->position.y) <= DoubleClickPixels;
    if (isDouble)
        m_lastPress.reset();
    else
        m_lastPress = {window, press.button, press.position, press.timeMs};
    return isDouble;
}

}
