#pragma once
#include "platform/window/backend.h"
#include <deque>

namespace platform::window {

// Follows the pointer across warps, and finds double clicks.
//
// A fine drag measures each move from a reference point and warps the pointer back there. Moves that were queued before
// the warp would be measured from the reference again: 1, 2, 3 pixels would count as 6. So from the first warp with a
// button held until the release, a position is the last warp's target plus the motion since.
class PointerTracker {
public:
    // Gives the event the position that windows shall see. False for a move that says nothing new.
    bool track(RawEvent& event);
    void noteWarp(Point target);
    // Ends the relative motion once no button is held; gives where the real pointer then belongs.
    std::optional<Point> endDrag();
    bool isDoubleClick(const RawEvent& press, WindowId window);

    bool isRelative() const { return m_isRelative; }
    Point position() const { return m_position; }
    Modifiers buttons() const { return m_buttons; }

private:
    struct Press {
        WindowId window;
        Button button;
        Point position;
        uint32_t timeMs;
    };

    Point m_position; // as windows see it
    Point m_realPosition; // as of the last event
    Modifiers m_buttons = 0;
    bool m_isRelative = false;
    std::deque<Point> m_pendingWarps;
    uint32_t m_warpsDone = 0;
    std::optional<Press> m_lastPress;
};

}
