#pragma once
#include "platform/window/backend.h"
#include <deque>

namespace platform::window {

// Follows the pointer across warps, and finds double clicks.
//
// A fine drag measures each move from a reference point and then warps the pointer back there. While a button is held,
// only the position that windows see goes back: it is the last warp's target plus the motion since. The real pointer
// runs on unseen, and is moved only when it comes near the edge of the screen. So moves that were queued before a warp
// count once, and so do those of a tablet, a virtual machine or a remote desktop, which tell places and follow no warp.
class PointerTracker {
public:
    // Gives the event the position that windows shall see. False for a move that says nothing new.
    bool track(RawEvent& event);
    // False when the real pointer stays where it is.
    bool warp(Point target);
    // Where the real pointer has to go for the drag to have room in all directions.
    std::optional<Point> makeRoom(Rect screen);
    // Ends the relative motion once no button is held; gives where the real pointer then belongs.
    std::optional<Point> endDrag();

    // The window that got the first press of the quick series at one place to which this one belongs, or which it
    // begins. Sets isRepeated and isDoubleClick.
    WindowId firstOfSeries(RawEvent& press, WindowId window, uint32_t mostMs, int mostPixels);

    bool isRelative() const { return m_isRelative; }
    Point position() const { return m_position; }
    Modifiers buttons() const { return m_buttons; }

private:
    struct Press {
        WindowId firstWindow; // got the first press of the series
        Button button;
        Point position;
        uint32_t timeMs;
        bool isSecond;
    };

    Point m_position; // as windows see it
    Point m_realPosition; // as of the last event
    Modifiers m_buttons = 0;
    bool m_isRelative = false;
    Point m_lastMotion;
    std::deque<Point> m_pendingWarps;
    std::optional<Point> m_positionBeforeWarp; // until the first motion after it
    bool m_ignoresWarps = false;
    uint32_t m_warpsDone = 0;
    std::optional<Press> m_lastPress;
};

}
