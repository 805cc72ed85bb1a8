#include "platform/window/pointer_tracker.h"
#include <cstdlib>
#include <utility>

namespace platform::window {

static int distance(Point a, Point b)
{
    return std::abs(a.x - b.x) + std::abs(a.y - b.y);
}

bool PointerTracker::track(RawEvent& event)
{
    bool followsWarp = false;
    for (; m_warpsDone != event.warpsDone && !m_pendingWarps.empty(); ++m_warpsDone) {
        if (!m_positionBeforeWarp)
            m_positionBeforeWarp = m_realPosition;
        m_realPosition = m_pendingWarps.front();
        m_pendingWarps.pop_front();
        followsWarp = true;
    }
    Point motion = event.position - m_realPosition;
    if (motion != Point{} && m_positionBeforeWarp) {
        // Whichever goes on more like the last motion.
        const Point withoutWarp = event.position - *std::exchange(m_positionBeforeWarp, {});
        if (m_isRelative && distance(withoutWarp, m_lastMotion) < distance(motion, m_lastMotion)) {
            motion = withoutWarp;
            m_ignoresWarps = true;
        }
    }
    if (motion != Point{})
        m_lastMotion = motion;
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

bool PointerTracker::warp(Point target)
{
    m_position = target;
    m_isRelative |= m_buttons != 0;
    if (!m_isRelative)
        m_pendingWarps.push_back(target);
    return !m_isRelative;
}

std::optional<Point> PointerTracker::makeRoom(Rect screen)
{
    const Rect middle{screen.x + screen.width / 4, screen.y + screen.height / 4, screen.width / 2, screen.height / 2};
    if (!m_isRelative || m_ignoresWarps || !m_pendingWarps.empty() || middle.contains(m_realPosition))
        return {};
    return m_pendingWarps.emplace_back(middle.position() + Point{middle.width / 2, middle.height / 2});
}

std::optional<Point> PointerTracker::endDrag()
{
    if (!m_isRelative || m_buttons)
        return {};
    m_isRelative = false;
    return std::exchange(m_ignoresWarps, false) ? m_realPosition : m_position;
}

WindowId PointerTracker::firstOfSeries(RawEvent& press, WindowId window, uint32_t mostMs, int mostPixels)
{
    const std::optional last = m_lastPress;
    const bool isQuick = window && last && last->firstWindow && last->button == press.button
        && press.timeMs - last->timeMs <= mostMs && std::abs(press.position.x - last->position.x) <= mostPixels
        && std::abs(press.position.y - last->position.y) <= mostPixels;
    const WindowId first = isQuick ? last->firstWindow : window;
    const bool isSecond = isQuick && !last->isSecond;
    m_lastPress = {first, press.button, press.position, press.timeMs, isSecond};
    press.isRepeated = isQuick && first == window;
    press.isDoubleClick = press.isRepeated && isSecond;
    return first;
}

}
