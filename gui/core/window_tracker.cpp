/*
 * Lets the user move a window or drag its borders with the mouse. Begin decides at the press which
 * of the two it is, stores the start in the window's state and captures the mouse. Track then
 * computes each new place from that start, not from the previous step, so limits and rounding
 * don't add up. Finish makes the last step and gives the mouse back. Without a Begin that returned
 * true, Track and Finish do nothing and return false.
 */
#include "gui/core/input_router.h"
#include "gui/core/styles.h"
#include <algorithm>

ZWindowState::Borders ZWindowTracker::HitTestBorder(ZControl& window, ZPoint point)
{
    const ZWindowFlags& flags = window.windowFlags;
    if (!window.IsResizable())
        return {};
    const ZSize size = window.GetSize();
    const int32_t corner = window.ScaleLength(flags.resizeBorderWidth);
    // Corners are easier to hit than edges: with a scaled width of 16, a point within 16 of both
    // edges grips the corner, while elsewhere the grip is 16 / 4 = 4 deep.
    const bool isInCorner
        = std::min(point.x, size.width - point.x) <= corner && std::min(point.y, size.height - point.y) <= corner;
    const int32_t grip = isInCorner ? corner : corner / 4;
    const auto sideOf = [&](bool isResizable, int32_t at, int32_t length) {
        // With a fixed origin the left and top borders can't be dragged, since that would move the
        // origin. In a window too small for two grips, right and bottom win.
        return int8_t(!isResizable ? 0 : at > length - grip ? 1 : at < grip && !flags.fixedOrigin ? -1 : 0);
    };
    const ZWindowState::Borders borders{
        {sideOf(flags.resizable.x, point.x, size.width), sideOf(flags.resizable.y, point.y, size.height)}};
    if (!borders.IsAny() || window.IsWindowMaximized())
        return {};

    // Controls win over the grips, but the free part of the caption bar doesn't.
    const ZControl& under = window.FindDeepestChildAt(point);
    return under.IsRoot() || (under.styleOverlay && under.GetParent()->IsRoot()) ? borders : ZWindowState::Borders{};
}

ZCursor ZWindowTracker::GetCursor(ZWindowState::Borders borders)
{
    if (borders.side.x)
        return borders.side.y ? ZCursor::SizeDiagonal : ZCursor::SizeHorizontal;
    return borders.side.y ? ZCursor::SizeVertical : ZCursor::Arrow;
}

bool ZWindowTracker::Begin(ZControl& window, ZPoint point)
{
    const ZWindowFlags& flags = window.windowFlags;
    const ZWindowState::Borders borders = HitTestBorder(window, point);
    // Counts only where no border was hit: Track resizes as soon as a border is set.
    const bool mayMove
        = flags.movable && !flags.fixedOrigin && (!flags.dragAreaOnly || window.GetStyle().IsDragArea(window, point));
    if (!borders.IsAny() && !mayMove)
        return false;
    // The pointer is kept on the screen, because the window's own coordinates shift as it moves.
    StateOf(window).tracking = {borders, window.GetPosition() + point, RectAt(window.GetPosition(), window.GetSize())};
    window.CaptureMouse();
    return true;
}

bool ZWindowTracker::Track(ZControl& window, ZPoint point)
{
    // A copy, since the layout in Resize may run handlers that end the tracking or delete the
    // window while the values are still in use.
    const std::optional tracking = StateOf(window).tracking;
    if (!tracking)
        return false;
    // The whole way since the press. With the window at 300, 300, a press at 100, 12 is 400, 312
    // on the screen; a pointer now at 350, 332 gives -50, 20.
    const ZPoint distance = window.GetPosition() + point - tracking->pointer;
    if (tracking->borders.IsAny())
        Resize(window, *tracking, distance);
    else
        Move(window, distance);
    return true;
}

// The desktop moves the window where it can: some let no program place its windows, or only wholly on one screen.
void ZWindowTracker::Move(ZControl& window, ZPoint distance)
{
    std::optional<ZWindowState::Tracking>& tracking = StateOf(window).tracking;
    if (!tracking->isMoving) {
        // The desktop would keep the rest of a double click to itself.
        if (IsSlip(distance))
            return;
        tracking->isMoving = true;
        // If the desktop takes the move over, the rest of the mouse input is its own, so the
        // router has to let go of the mouse here.
        if (window.HasNativeWindow() && GetNativeWindow(window)->startMove(ToNative(tracking->pointer)))
            return ZInputRouter::LoseMouse(window);
    }
    if (!window.IsWindowMaximized())
        window.SetPosition(tracking->window.TopLeft() + distance);
}

void ZWindowTracker::Resize(ZControl& window, const ZWindowState::Tracking& tracking, ZPoint distance)
{
    const ZAxes<int8_t> side = tracking.borders.side;
    const ZRect& start = tracking.window;
    // A side of -1 turns the distance round: pulling the left border 10 to the left adds 10 to the
    // width. A side of 0 keeps the size.
    ZSize size = MinSize(
        {start.Width() + side.x * distance.x, start.Height() + side.y * distance.y}, window.GetScaledMaximalSize());
    // After the maximum, so that the minimum wins if they contradict each other. The height comes
    // next because it depends on the final width.
    size.width = std::max(size.width, window.GetMinimalSize().width);
    size.height = std::max(size.height, window.GetHeightForWidth(size.width));
    size = MinSize(window.AdjustTrackedRectangle(size), SizeOf(GetWorkArea(window)));

    // The opposite borders stay where they are.
    const ZPoint position{side.x < 0 ? start.right + 1 - size.width : start.left,
        side.y < 0 ? start.bottom + 1 - size.height : start.top};
    if (position == window.m_position && size == window.m_size)
        return;
    // Both are set before the one layout, so no handler sees the new position with the old size.
    window.m_position = position;
    window.m_size = size;
    window.LayOutWindow();
}

bool ZWindowTracker::Finish(ZControl& window, ZPoint point)
{
    // The last step may lay the window out and so delete it; its state is touched only if it still
    // lives.
    const ZControlPtr self(&window);
    if (!Track(window, point))
        return false;
    if (self) {
        StateOf(window).tracking.reset();
        window.ReleaseMouse();
    }
    return true;
}
