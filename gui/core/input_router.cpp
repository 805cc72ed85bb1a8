/*
 * Takes input events to the control that should have them and keeps each window's capture, hover,
 * focus and presses up to date. Dispatch goes down the tree, one child per call: mouse events
 * follow the capture or the pointer, keys follow the focus. What nobody takes comes back up and
 * ends at the root's input hooks. HandleInputHere updates the state, lets the control act and
 * posts the clicks. Handlers may destroy controls on the way, so the pointers that notice this are
 * tested again after such calls.
 */
#include "gui/core/input_router.h"
#include "foundation/text/exception.h"
#include "gui/core/styles.h"
#include "gui/core/windows.h"
#include <algorithm>

namespace window = platform::window;

// The child of the control that is, or holds, the descendant. Null when that lies elsewhere.
static ZControl* FindChildToward(const ZControl& control, ZControl* descendant)
{
    // With a button in a panel in a window, the window and the button give the panel. A control
    // with itself gives null, since the climb runs past the root.
    while (descendant && descendant->GetParent() != &control)
        descendant = descendant->GetParent();
    return descendant;
}

static bool IsRootStill(const ZControlPtr<>& window)
{
    return window && window->IsRoot();
}

// An event that doesn't come from the user, with the pointer as it was last seen.
static ZInputEvent MakeEvent(const ZControl& control, ZInput kind)
{
    const ZControl& root = control.GetWindow();
    // The stored pointer has the same origin as the window's position: (130, 90) over a window at
    // (100, 50) gives (30, 40). Before any pointer was seen the result is (0, 0).
    return {kind, StateOf(root).pointer.value_or(root.GetPosition()) - root.GetPosition()};
}

static bool IsConsumedByOnInput(ZControl& control, const ZInputEvent& event)
{
    if (!control.OnInput.HasHandlers())
        return false;
    ZInputArgs args{{&control}, event};
    control.OnInput.ExecuteImmediately(args);
    return args.consumed;
}

bool OfferToShortcuts(ZControl& control, const ZInputEvent& event, ZKeyStage stage)
{
    if (event.kind != ZInput::KeyDown && event.kind != ZInput::KeyUp)
        return false;
    const ZShortcutArgs args{
        {&control}, int32_t(event.key), event.modifiers, stage, event.position.x, event.position.y};
    // Only a key press posts to the shortcuts. A release just asks whether one matches, and then
    // counts as taken, too.
    return event.kind == ZInput::KeyDown ? control.Shortcuts.Post(args) : control.Shortcuts.Matches(args);
}

// --- Routing. A control that dies on the way has taken the event. ---

bool ZInputRouter::Dispatch(ZControl& control, const ZInputEvent& event)
{
    const ZControlPtr self(&control);
    // True at the root only: children get the same event through Dispatch and must not record the
    // pointer again. Fingers leave the recorded pointer alone.
    const bool isFromMouse = control.IsRoot() && event.kind <= ZInput::Wheel && !event.touchPoint;
    const bool isModifier = event.key == ZKey::Shift || event.key == ZKey::Control || event.key == ZKey::Alt;
    if (event.IsPress() || event.IsDoubleClick() || (event.kind == ZInput::KeyDown && !isModifier)) {
        ZWindowState& state = StateOf(control);
        if (std::exchange(state.isWorkedByKeys, event.IsKey()) != event.IsKey() && state.focused)
            state.focused->Invalidate();
    }
    if (isFromMouse) {
        StateOf(control).pointer = control.GetPosition() + event.position;
        control.UpdateHoverAtCursor();
    }
    if (!self || control.GetStyle().HandleInput(control, event) || !self)
        return true;
    if (event.IsKey())
        return DispatchKey(control, event);
    // Not passed on to children, because SetHover sends these to every control on the path
    // separately.
    if (event.kind == ZInput::Enter || event.kind == ZInput::Leave)
        return IsConsumedByOnInput(control, event) || !self || HandleInputHere(control, event);
    if (!event.IsMouse())
        return HandleInputHere(control, event);

    const bool isTaken = DispatchMouse(control, event);
    // The modifiers tell what is held after the event, so this waits for the last button: letting
    // go of the right one while the left is down doesn't get here.
    if (isFromMouse && IsRootStill(self) && event.IsRelease() && !(event.modifiers & ZModifier::Buttons))
        EndPresses(control);
    if (isFromMouse && IsRootStill(self))
        control.UpdateHoverAtCursor();
    return isTaken;
}

bool ZInputRouter::DispatchMouse(ZControl& control, const ZInputEvent& event)
{
    const ZControlPtr self(&control);
    const bool isLeftUp = event.kind == ZInput::LeftUp;
    // OnInput can stop other mouse events before the children see them. A left release is offered
    // after the routing instead, so a handler can't keep a pressed control from being let go.
    if (!isLeftUp && (IsConsumedByOnInput(control, event) || !self))
        return true;

    const ZControlPtr child(control.FindChildAt(event.position));
    bool isTaken = !control.ProcessMouseEvent(child, event) && self && RouteMouse(control, child, event);
    if (self && isLeftUp)
        isTaken |= IsConsumedByOnInput(control, event);
    if (isTaken || !self || (control.IsRoot() && OfferUnhandled(control, event)) || !self)
        return true;
    if (control.styleOverlay)
        return false;
    // An unwanted right or middle press counts as taken, so it doesn't go on to the parent. A left
    // press does go on, unless the window is dragAreaOnly.
    return event.IsPress() && (!event.IsLeftButton() || control.GetWindow().windowFlags.dragAreaOnly);
}

bool ZInputRouter::RouteMouse(ZControl& control, ZControl* child, const ZInputEvent& event)
{
    const ZControlPtr self(&control);
    ZControl* captured = StateOf(control).captured;
    // A captured descendant gets the event wherever the pointer is. If this control holds the
    // capture itself, the result is null, and the test before the child's Dispatch keeps the
    // children out.
    if (ZControl* holder = FindChildToward(control, captured))
        return Dispatch(*holder, event);
    const bool isWheel = event.kind == ZInput::Wheel;
    const auto handleHere = [&] {
        const bool isTaken = HandleInputHere(control, event);
        if (isWheel && isTaken && self) {
            StateOf(control).wheelTaker = &control;
            StateOf(control).wheelPosition = event.position;
        }
        return isTaken;
    };
    // What scrolls goes on scrolling, and changes no value that it has brought under the resting pointer.
    if (isWheel && StateOf(control).wheelTaker == &control && IsSlip(event.position - StateOf(control).wheelPosition)
        && (handleHere() || !self))
        return true;
    if (child && captured != &control && (Dispatch(*child, event) || !self))
        return true;

    // FinishDragDrop clears the drag source, so the parents, which may see the release next, don't
    // drop a second time.
    if (event.kind == ZInput::LeftUp && ZWindows::Get().GetDragSource()) {
        FinishDragDrop(control, event);
        return false;
    }
    if (control.mouseTransparent || (event.IsRelease() && !control.IsPressed(event.GetButton())))
        return false;
    return handleHere();
}

bool ZInputRouter::DispatchKey(ZControl& control, const ZInputEvent& event)
{
    const ZControlPtr self(&control);
    if (control.ProcessMouseEvent(FindChildToward(control, StateOf(control).focused), event) || !self)
        return true;
    // Looked up again, because ProcessMouseEvent may have moved the focus. Without a child on the
    // path, this control has the focus, or is the window when nothing has it. It handles the key;
    // its parents only offer their shortcuts on the way back, so those nearest to the focus come
    // first.
    ZControl* child = FindChildToward(control, StateOf(control).focused);
    if ((child ? Dispatch(*child, event) : HandleInputHere(control, event)) || !self)
        return true;
    if (OfferToShortcuts(control, event, ZKeyStage::Unhandled))
        return true;
    if (!control.IsRoot())
        return false;
    if (OfferUnhandled(control, event) || !self)
        return true;

    const bool isHelpKey = event.key == ZKey::F1 || (event.key == ZKey::H && event.HasCtrl());
    if (event.kind == ZInput::KeyDown && isHelpKey && control.windowFlags.helpKey)
        control.FindDeepestChildAt(event.position, ZControl::Hit::Any).ShowHelp();
    return false;
}

bool ZInputRouter::OfferUnhandled(ZControl& window, const ZInputEvent& event)
{
    const ZControlPtr self(&window);
    // Goes through a copy, since a hook may change the list while it runs. If a hook destroys the
    // window, the event counts as taken.
    for (const ZControlPtr<>& hook : std::vector(StateOf(window).inputHooks))
        if (window.Contains(hook) && hook->IsShownUpToRoot() && hook->IsEnabledUpToRoot()
            && (hook->ProcessUnhandledMouseEvent(event) || !self))
            return true;
    return window.ProcessUnhandledMouseEvent(event);
}

bool ZInputRouter::HandleInputHere(ZControl& control, const ZInputEvent& event)
{
    const ZControlPtr self(&control);
    // State first, so the control has its focus, capture and pressed button when it acts; clicks
    // last, when isTaken is known. ProcessKeyboardEvent gets mouse events here, too.
    UpdateInputState(control, event);
    if (!self)
        return true;
    const bool isTaken = control.ProcessKeyboardEvent(event);
    if (!self)
        return true;
    FireClickEvents(control, event, isTaken);
    return isTaken;
}

bool ZInputRouter::AcceptFilesAt(ZControl& window, const ZStringArray& files, ZPoint position)
{
    ZControl* target = &window.FindDeepestChildAt(position);
    // Without any control that has acceptsFiles the climb ends at the window, which is asked all
    // the same.
    while (!target->acceptsFiles && target->GetParent())
        target = target->GetParent();
    return target->AcceptFiles(files, position - target->GetWindowPosition());
}

// --- Presses and clicks ---

static void PostClick(ZControl& control, ZClickEvent& click, const ZInputEvent& event)
{
    // A button let go outside the content makes no click, so a user can still back out of a press.
    if (control.GetContentRect().Contains(event.position - control.GetWindowPosition()))
        click.Post({{&control}, event.position, event.modifiers, control.GetCommandText()});
}

static void RepaintForMouseState(ZControl& control)
{
    if (control.repaintOnMouseState && !control.noStateRepaint)
        control.Invalidate();
}

void ZInputRouter::SetPressed(ZControl& control, ZModifiers buttons)
{
    if (std::exchange(control.m_pressedButtons, buttons) != buttons)
        RepaintForMouseState(control);
}

void ZInputRouter::UpdateInputState(ZControl& control, const ZInputEvent& event)
{
    const ZControlPtr self(&control);
    if (event.IsPress() || event.IsDoubleClick()) {
        if (event.IsPress())
            FocusByPress(control, event);
        if (!self)
            return;
        if (event.kind == ZInput::LeftDown && control.firesPress)
            PostClick(control, control.OnPress, event);
        if (!event.touchPoint && !(event.kind == ZInput::LeftDown && control.noCaptureOnPress))
            control.CaptureMouse();
        // Adds to the bits already set: a right press while the left button is held leaves both,
        // and each release clears its own.
        if (self)
            SetPressed(control, control.m_pressedButtons | window::modifierOf(event.GetButton()));
    } else if (event.kind == ZInput::Enter || event.kind == ZInput::Leave) {
        RepaintForMouseState(control);
    } else if (event.kind == ZInput::FocusGained || event.kind == ZInput::FocusLost) {
        if (!control.noStateRepaint)
            control.Invalidate();
    } else if (event.kind == ZInput::ActivationChanged && control.IsRoot()) {
        ChangeActivation(control, event);
    }
}

void ZInputRouter::FireClickEvents(ZControl& control, const ZInputEvent& event, bool isTaken)
{
    if (event.kind == ZInput::Leave)
        SetPressed(control, 0);
    if (!event.IsRelease() && !event.IsDoubleClick())
        return;
    // A double click that isn't taken comes again as a press, and must find everything as it was.
    if (event.IsRelease() || !isTaken) {
        SetPressed(control, control.m_pressedButtons & ~window::modifierOf(event.GetButton()));
        if (!event.touchPoint)
            control.ReleaseMouse();
    }
    if (event.kind == ZInput::LeftUp && control.postsOwnClicks)
        return;
    // The row is release or double click, the column the button: RightUp is 4, and 4 % 3 = 1 picks
    // OnRightClick; RightDoubleClick is 7, again 1, and picks OnRightDoubleClick. The columns must
    // keep the order of ZMouseButton.
    ZClickEvent* const events[2][3] = {{&control.OnClick, &control.OnRightClick, &control.OnMiddleClick},
        {&control.OnDoubleClick, &control.OnRightDoubleClick, &control.OnMiddleDoubleClick}};
    PostClick(control, *events[event.IsDoubleClick()][int(event.GetButton())], event);
}

// A press that went on to the parent has left the child pressed, too.
void ZInputRouter::EndPresses(ZControl& window)
{
    const ZWindowState& state = StateOf(window);
    // The holder of the capture needn't be under the pointer, so both chains are climbed to the
    // root.
    for (ZControl* control : {state.captured, state.hovered})
        for (; control; control = control->GetParent())
            SetPressed(*control, 0);
    window.ReleaseMouse();
}

// --- Hover and cursor ---

void ZInputRouter::SetHover(ZControl& window, ZControl* control)
{
    const ZControlPtr root(&window);
    const ZControlPtr target(control);
    // One step per turn, reading the state anew, because a handler may change the hover or destroy
    // the target. From a button in panel A to a label in panel B, the button and A get Leave, then
    // B and the label get Enter; the window around them gets nothing.
    while (IsRootStill(root)) {
        ZControl*& hovered = StateOf(window).hovered;
        if (hovered && !hovered->Contains(target)) {
            ZControl& left = *std::exchange(hovered, hovered->GetParent());
            left.m_isHovered = false;
            Dispatch(left, MakeEvent(window, ZInput::Leave));
        } else if (hovered != target && window.Contains(target)) {
            hovered = hovered ? FindChildToward(*hovered, target) : &window;
            hovered->m_isHovered = true;
            Dispatch(*hovered, MakeEvent(window, ZInput::Enter));
        } else {
            return;
        }
    }
}

void ZInputRouter::UpdateCursor(ZControl& root)
{
    const ZWindowState& state = StateOf(root);
    if (!state.pointer || !root.HasNativeWindow())
        return;
    const ZWindows& windows = ZWindows::Get();
    const ZPoint position = *state.pointer - root.GetPosition();
    ZControl* control = state.captured ? state.captured : state.hovered;
    const ZPoint point = control ? position - control->GetWindowPosition() : ZPoint{};

    ZCursor cursor = ZCursor::Arrow;
    ZStyleCursor picture;
    // The order is the priority. Only the last case can bring a picture of its own; the others get
    // the style's picture for the chosen cursor.
    if (windows.m_isWaiting) {
        cursor = ZCursor::Wait;
    } else if (state.tracking) {
        cursor = ZWindowTracker::GetCursor(state.tracking->borders);
    } else if (ZControl* source = windows.GetDragSource()) {
        cursor = control && control->CanAcceptDrop(*source, windows.GetDragFormat(), point) ? ZCursor::DropAllowed
                                                                                            : ZCursor::DropRefused;
    } else if (control) {
        cursor = root.GetStyle().GetCursor(control->GetCursorAt(point), root);
        picture = control->GetCursorPictureAt(point);
    }
    window::setCursor(cursor, picture ? picture : root.GetStyle().GetCursorPicture(cursor, root));
}

void ZInputRouter::LoseMouse(ZControl& window)
{
    StateOf(window).tracking.reset();
    window.ReleaseMouse();
    SetHover(window, nullptr);
}

// --- Focus ---

void ZInputRouter::AnnounceFocus(ZControl& window, bool hasFocus)
{
    ZWindowState& state = StateOf(window);
    // The flag keeps FocusGained and FocusLost in pairs: a second activation in a row sends
    // nothing. Without a focused control it stays as it was.
    if (state.focused && std::exchange(state.isFocusAnnounced, hasFocus) != hasFocus)
        Dispatch(*state.focused, MakeEvent(window, hasFocus ? ZInput::FocusGained : ZInput::FocusLost));
}

void ZInputRouter::SetFocus(ZControl& window, ZControl* control)
{
    const ZControlPtr root(&window);
    ZWindowState& state = StateOf(window);
    ZControl* old = std::exchange(state.focused, control);
    if (old == control)
        return;
    // A default button shows whether Return gets to it.
    for (ZControl* hook : state.inputHooks)
        if (hook)
            hook->Invalidate();
    if (old && std::exchange(state.isFocusAnnounced, false))
        Dispatch(*old, MakeEvent(window, ZInput::FocusLost));
    else if (old)
        old->Invalidate();
    // A FocusLost handler may have moved the focus again. That inner call has then announced its
    // own control and set the flag, so nothing is sent twice.
    if (IsRootStill(root))
        AnnounceFocus(window, true);
}

void ZInputRouter::FocusByPress(ZControl& control, const ZInputEvent& event)
{
    // A finger's left press, like any press on a focusByKeysOnly control, doesn't bring the focus
    // here. It can only take it from another control that has yieldsFocus and isn't pressed.
    if (!control.focusByKeysOnly && !(event.touchPoint && event.IsLeftButton()))
        return control.SetFocus();
    // Another finger may still hold the one that has the focus.
    const ZControl* focused = StateOf(control).focused;
    if (focused && focused->yieldsFocus && focused != &control && !focused->IsPressed())
        SetFocus(control.GetWindow(), nullptr);
}

// In the order of the Tab key. The style makes a caption bar and its buttons at any time, so they go by their places:
// the bar before the content, the buttons from left to right.
static void CollectTree(ZControl& control, std::vector<ZControl*>& controls)
{
    controls.push_back(&control);
    std::vector<ZControl*> children = control.GetChildren();
    if (control.styleOverlay)
        std::ranges::sort(children, {}, [](const ZControl* button) { return button->GetPosition().x; });
    else
        std::ranges::stable_partition(children, &ZControl::styleOverlay);
    for (ZControl* child : children)
        CollectTree(*child, controls);
}

// All controls of the window, beginning behind this one.
static std::vector<ZControl*> GetTabRing(const ZControl& from, bool forward)
{
    std::vector<ZControl*> ring;
    CollectTree(from.GetWindow(), ring);
    if (!forward)
        std::ranges::reverse(ring);
    // Puts this control last, to be tried when nothing else will do: from A in W, A, B, C the ring
    // is B, C, W, A, or backwards W, C, B, A. The control must still be in the window's tree, or
    // the + 1 goes past the end.
    std::ranges::rotate(ring, std::ranges::find(ring, &from) + 1);
    return ring;
}

void ZInputRouter::FocusByKey(ZControl& from, bool forward)
{
    const std::vector<ZControl*> ring = GetTabRing(from, forward);
    const auto found = std::ranges::find_if(
        ring, [](const ZControl* control) { return !control->focusByClickOnly && control->CanTakeFocus(); });
    if (found == ring.end())
        return;
    const ZControlPtr next(*found);
    SetFocus(from.GetWindow(), next);
    if (next)
        next->Reveal();
}

void ZInputRouter::MoveFocusAway(ZControl& from)
{
    const std::vector<ZControl*> ring = GetTabRing(from, true);
    // Unlike FocusByKey this passes over focusByKeysOnly controls, too, and clears the focus when
    // it finds none.
    const auto found = std::ranges::find_if(ring, [](const ZControl* control) {
        return !control->focusByKeysOnly && !control->focusByClickOnly && control->CanTakeFocus();
    });
    SetFocus(from.GetWindow(), found == ring.end() ? nullptr : *found);
}

// --- Activation ---

// A popup ends when the activation goes anywhere but to a window of its own, and so do the popups that opened it.
static void ClosePopups(ZControl& deactivated, const ZControlPtr<>& other)
{
    for (ZControlPtr popup(&deactivated); popup && popup->windowFlags.closeOnDeactivate;) {
        const ZWindowState& state = StateOf(*popup);
        // A popup that is still opening, or has a visible window of its own, stays, and so do its
        // owners.
        if (state.life == ZWindowLife::Opening || BelongsTo(other, *popup) || popup->FindVisibleOwnedWindow())
            return;
        // Taken before EndModal, which may destroy the popup and its state.
        const ZControlPtr owner(state.owner);
        if (state.isShownAsWindow)
            popup->EndModal(ZModal_Cancel);
        popup = owner;
    }
}

void ZInputRouter::ChangeActivation(ZControl& window, const ZInputEvent& event)
{
    const ZControlPtr root(&window);
    StateOf(window).isActive = event.isActivated;
    // The count only rises, so the highest number marks the window activated last.
    if (event.isActivated)
        StateOf(window).activation = ++ZWindows::Get().m_activations;
    // The caption bar may look different; the rest of the window doesn't.
    window.InvalidateRect(ZRect::OfSize(window.GetWidth(), window.m_measures.collapsed.height));
    AnnounceFocus(window, event.isActivated);
    if (IsRootStill(root) && !event.isActivated)
        ClosePopups(window, event.other);
}

// --- Controls that go ---

void ZInputRouter::Withdraw(ZControl& control)
{
    const ZControlPtr self(&control);
    if (control.Contains(StateOf(control).captured))
        control.ReleaseMouse();
    if (control.Contains(StateOf(control).hovered))
        SetHover(control.GetWindow(), control.GetParent());
    // A Leave handler may have destroyed the control. A window withdrawn as a whole keeps its
    // focused control.
    if (self && control.Contains(StateOf(control).focused) && !control.IsRoot())
        MoveFocusAway(control);
}

void ZInputRouter::Forget(ZControl& control)
{
    ZWindowState& state = StateOf(control);
    if (control.Contains(state.captured))
        control.ReleaseMouse();
    // Written straight into the state: unlike Withdraw, this sends no Leave or FocusLost for the
    // control. The parent is marked as hovered already, since SetHover marks the whole chain.
    if (control.Contains(state.hovered))
        state.hovered = control.GetParent();
    if (control.Contains(state.focused)) {
        state.focused = nullptr;
        state.isFocusAnnounced = false;
    }
}

// --- Drag and drop ---

bool ZInputRouter::CancelDrag()
{
    ZWindows& windows = ZWindows::Get();
    // Cleared before the source is told, so a CancelDrag from its handler finds no drag and
    // returns false.
    ZControl* source = std::exchange(windows.m_dragSource, nullptr);
    if (source) {
        SetPressed(*source, 0);
        source->OnDragFinished(nullptr, ZString(windows.m_dragFormat), {}, false);
    }
    return source;
}

void ZInputRouter::FinishDragDrop(ZControl& control, const ZInputEvent& event)
{
    ZWindows& windows = ZWindows::Get();
    const ZControlPtr source = std::exchange(windows.m_dragSource, nullptr);
    const ZControlPtr target(&control);
    const ZString format = windows.m_dragFormat;
    const ZPoint point = event.position - control.GetWindowPosition();
    // With neither pressed any more, RouteMouse turns the release away if it comes up to the
    // source, so a drop inside the source makes no click there.
    SetPressed(*source, 0);
    SetPressed(control, 0);
    source->Invalidate();
    Guard("ZControl::FinishDragDrop", [&] {
        const bool accepted = control.AcceptDrop(*source, format, point);
        // AcceptDrop may have destroyed either control: a lost source isn't told, a lost target is
        // passed as null.
        if (source)
            source->OnDragFinished(target, format, point, accepted);
    });
}
