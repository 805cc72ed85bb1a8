#pragma once
#include "gui/core/window_state.h"
#include <algorithm>
#include <cstdlib>

// Private to gui/core.

// Takes input events through a window's tree, and keeps its focus, hover and capture (in ZWindowState).
class ZInputRouter {
public:
    static bool Dispatch(ZControl& control, const ZInputEvent& event);
    // Gives the event to the control itself, with the change of state before and the click events after it.
    static bool HandleInputHere(ZControl& control, const ZInputEvent& event);
    static bool AcceptFilesAt(ZControl& window, const ZStringArray& files, ZPoint position);

    // Null leaves the window without a focused control.
    static void SetFocus(ZControl& window, ZControl* control);
    // To the next or the previous control that can take the focus, which is then scrolled into view.
    static void FocusByKey(ZControl& from, bool forward);
    // To the next tab stop that both keys and clicks get to, else nowhere.
    static void MoveFocusAway(ZControl& from);

    // Sends Leave and Enter on the way from the hovered control to this one, which may be null.
    static void SetHover(ZControl& window, ZControl* control);
    static void UpdateCursor(ZControl& window);
    // No release will come: ends presses, hover and the moving of the window.
    static void LoseMouse(ZControl& window);

    // The control was hidden or disabled: it and all below it lose the mouse and the focus.
    static void Withdraw(ZControl& control);
    // The control leaves its window: the links to it and to all below it go, without any event.
    static void Forget(ZControl& control);

    // False when nothing is dragged.
    static bool CancelDrag();

private:
    static bool DispatchMouse(ZControl& control, const ZInputEvent& event);
    static bool RouteMouse(ZControl& control, ZControl* child, const ZInputEvent& event);
    static bool DispatchKey(ZControl& control, const ZInputEvent& event);
    static bool OfferUnhandled(ZControl& window, const ZInputEvent& event);
    static void UpdateInputState(ZControl& control, const ZInputEvent& event);
    static void FocusByPress(ZControl& control, const ZInputEvent& event);
    static void FireClickEvents(ZControl& control, const ZInputEvent& event, bool isTaken);
    static void SetPressed(ZControl& control, ZModifiers buttons);
    static void EndPresses(ZControl& window);
    static void AnnounceFocus(ZControl& window, bool hasFocus);
    static void ChangeActivation(ZControl& window, const ZInputEvent& event);
    static void FinishDragDrop(ZControl& target, const ZInputEvent& event);
};

// The user moves a window, or drags its borders. Points are in the window's coordinates.
class ZWindowTracker {
public:
    static ZWindowState::Borders HitTestBorder(ZControl& window, ZPoint point);
    static ZCursor GetCursor(ZWindowState::Borders borders);

    // For a left press that no control took. False when it starts nothing.
    static bool Begin(ZControl& window, ZPoint point);
    // Both give false when nothing is tracked.
    static bool Track(ZControl& window, ZPoint point);
    static bool Finish(ZControl& window, ZPoint point);

private:
    static void Move(ZControl& window, ZPoint distance);
    static void Resize(ZControl& window, const ZWindowState::Tracking& tracking, ZPoint distance);
};

// Whether the pointer has moved no further than it slips when the hand presses a button or turns the wheel.
inline bool IsSlip(ZPoint distance)
{
    return std::max(std::abs(distance.x), std::abs(distance.y)) <= 4;
}

// Offers a key to a control's shortcuts. The release of a key that a shortcut waits for is taken, too.
bool OfferToShortcuts(ZControl& control, const ZInputEvent& event, ZKeyStage stage);
