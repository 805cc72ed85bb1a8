/*
 * Decides which control the pointer and the keyboard address, and gives controls their default
 * answers to input. Focus, capture, pointer and hooks sit in the window's state behind StateOf,
 * while changes of focus and hover go through ZInputRouter. ProcessKeyboardEvent sorts events to
 * the On... handlers, for the mouse with a position relative to the control. Questions about
 * cursors and drops climb from child to parent, and the point is shifted at each step. Where a
 * call may run handlers that delete the control, a ZControlPtr taken beforehand is tested
 * afterwards.
 */
#include "gui/core/global_settings.h"
#include "gui/core/input_router.h"
#include "gui/core/services.h"
#include "gui/core/windows.h"
#include <algorithm>
#include <cmath>

// --- Focus ---

bool ZControl::HasFocus() const
{
    return GetFocusedControl() == this;
}

ZControl* ZControl::GetFocusedControl() const
{
    return StateOf(*this).focused;
}

bool ZControl::CanTakeFocus() const
{
    if (!tabStop || !interactive || !IsShownUpToRoot(false) || !IsEnabledUpToRoot())
        return false;
    // A collapsed ancestor leaves just its style overlay reachable, so a control elsewhere below
    // it is refused. The walk tests parents, so the control's own collapsed state doesn't count.
    for (const ZControl* control = this; control->m_parent; control = control->m_parent)
        if (control->m_parent->IsCollapsed() && !control->styleOverlay)
            return false;
    // A control that waits for its first layout has no size yet.
    return !GetRect().IsEmpty() || !m_measures.isValid || !IsNativeWindowVisible();
}

void ZControl::SetFocus()
{
    const ZControlPtr self(this);
    if (IsRoot())
        Activate();
    // Asked after the activation, which may have deleted the control or changed whether it can
    // take the focus.
    if (self && CanTakeFocus())
        ZInputRouter::SetFocus(*m_window, this);
}

void ZControl::Reveal()
{
    const ZControlPtr self(this);
    // Goes outward from the parent. Each ancestor is asked for this control itself, not for the
    // ancestor in between, and self is tested before the next step because scrolling may run
    // handlers.
    for (ZControl* ancestor = this; self && (ancestor = ancestor->GetParent());)
        ancestor->RevealDescendant(*this);
}

void ZControl::FocusNext()
{
    ZInputRouter::FocusByKey(*this, true);
}

void ZControl::FocusPrevious()
{
    ZInputRouter::FocusByKey(*this, false);
}

// --- Mouse ---

bool ZControl::IsPressed(ZMouseButton button) const
{
    return m_pressedButtons & platform::window::modifierOf(button);
}

void ZControl::CaptureMouse()
{
    const ZControlPtr self(this);
    // The hover moves first, so the capture goes to a control that already has it. The change may
    // delete this control, hence the test before the state is touched.
    if (!m_isHovered)
        ZInputRouter::SetHover(*m_window, this);
    if (!self)
        return;
    StateOf(*this).captured = this;
    if (auto* native = GetNativeWindow(*this))
        native->capture();
}

void ZControl::ReleaseMouse()
{
    StateOf(*this).captured = nullptr;
    // The system's capture is given up only if this window holds it, so another window's capture
    // stays.
    if (HasNativeWindow() && platform::window::capturingWindow() == GetNativeWindow(*this))
        platform::window::releaseCapture();
}

void ZControl::UpdateHoverAtCursor()
{
    const ZControlPtr window(m_window);
    const ZWindowState& state = StateOf(*this);
    // During a capture or while the window is tracked the hover stays where it is, and just the
    // cursor is refreshed below.
    if (!state.captured && !state.tracking) {
        // The pointer is kept in screen coordinates: {510, 320} over a window at {500, 300}
        // becomes {10, 20}. With no known pointer isOver is false and the hover is cleared.
        const ZPoint position = state.pointer.value_or(ZPoint{}) - window->m_position;
        const bool isOver = state.pointer && window->GetRect().Contains(position) && IsInputAllowed();
        ZInputRouter::SetHover(*window, isOver ? &window->FindDeepestChildAt(position) : nullptr);
    }
    // SetHover may have deleted the window, so it is tested again.
    if (window && window->IsRoot())
        ZInputRouter::UpdateCursor(*window);
}

// Takes the position in the window's coordinates. Hit::Any also finds mouseTransparent controls,
// the other modes skip them, and Hit::Enabled further asks for an interactive control with enabled
// ancestors.
static bool IsHit(const ZControl& control, ZPoint position, ZControl::Hit hit)
{
    const ZPoint point = position - control.GetWindowPosition();
    if (!control.IsVisible() || !control.GetVisibleRect().Contains(point))
        return false;
    if (hit != ZControl::Hit::Any && control.mouseTransparent)
        return false;
    if (hit == ZControl::Hit::Enabled && !(control.interactive && control.IsEnabledUpToRoot()))
        return false;
    const ZSize size = control.GetSize();
    // A round control is hit inside the largest centred circle. At 40 by 20 that is radius 10
    // around (20, 10), so the point (35, 10), 15 away, misses.
    return !control.roundShape
        || std::hypot(point.x - size.width / 2, point.y - size.height / 2) <= std::min(size.width, size.height) / 2;
}

ZControl* ZControl::FindChildAt(ZPoint position, Hit hit) const
{
    // The first hit in m_children wins, so the order of that list decides between overlapping
    // children.
    const auto found = std::ranges::find_if(m_children, [&](ZControl* child) { return IsHit(*child, position, hit); });
    return found == m_children.end() ? nullptr : *found;
}

ZControl& ZControl::FindDeepestChildAt(ZPoint position, Hit hit)
{
    // The position isn't shifted on the way down, because IsHit subtracts each control's own
    // window position. Where no child is hit, the control returns itself without testing itself.
    ZControl* child = FindChildAt(position, hit);
    return child ? child->FindDeepestChildAt(position, hit) : *this;
}

ZControl* ZControl::FindSiblingAt(ZPoint position, Hit hit) const
{
    if (!m_parent)
        return nullptr;
    const auto& siblings = m_parent->m_children;
    // The search starts behind this control in the parent's list, so siblings before it are not
    // found. It relies on the control being in that list.
    const auto found = std::find_if(std::ranges::find(siblings, this) + 1, siblings.end(),
        [&](ZControl* sibling) { return IsHit(*sibling, position, hit); });
    return found == siblings.end() ? nullptr : *found;
}

// --- Pointer ---

ZModifiers ZControl::GetModifierKeys() const
{
    return HasNativeWindow() ? platform::window::heldModifiers() : 0;
}

ZPoint ZControl::GetCursorScreenPosition() const
{
    return HasNativeWindow() ? FromNative(platform::window::pointerPosition()) : ZPoint{};
}

ZPoint ZControl::GetCursorPosition() const
{
    return HasNativeWindow() ? GetCursorScreenPosition() - ToScreen({}) : ZPoint{};
}

ZPoint ZControl::ToScreen(ZPoint point) const
{
    return m_window->m_position + m_windowPosition + point;
}

ZPoint ZControl::MoveCursorTo(ZPoint point, ZPoint fallback, bool dontMove)
{
    // The caller gets the point it should go on with: the wanted one if the pointer was really
    // moved, otherwise the fallback.
    const bool mayMove
        = !dontMove && !ZGlobalSettings::Get().tabletMode && HasNativeWindow() && !StateOf(*this).isTouched;
    return mayMove && platform::window::warpPointer(ToNative(ToScreen(point))) ? point : fallback;
}

ZCursor ZControl::GetCursorAt(ZPoint point)
{
    if (IsRoot())
        return ZWindowTracker::GetCursor(ZWindowTracker::HitTestBorder(*this, point));
    if (firesPress)
        return ZCursor::Link;
    // Such a control leaves the cursor to its parent, in the parent's coordinates. With the child
    // at {30, 40} and the parent at {10, 10} in the window, {5, 5} becomes {25, 35}.
    if (noStateRepaint || styleOverlay)
        return m_parent->GetCursorAt(point + m_windowPosition - m_parent->m_windowPosition);
    return ZCursor::Arrow;
}

ZStyleCursor ZControl::GetCursorPictureAt(ZPoint point)
{
    // Must keep the same conditions as GetCursorAt, so that cursor and picture come from the same
    // control.
    if (!IsRoot() && !firesPress && (noStateRepaint || styleOverlay))
        return m_parent->GetCursorPictureAt(point + m_windowPosition - m_parent->m_windowPosition);
    return nullptr;
}

// --- Drag and drop ---

void ZControl::StartDragDrop(const ZString& format)
{
    // Format and source are kept for the whole program, not per window, so a new drag replaces the
    // one before it.
    ZWindows& windows = ZWindows::Get();
    windows.m_dragFormat = format;
    windows.m_dragSource = this;
    // The other controls and windows must see the moves.
    ReleaseMouse();
}

bool ZControl::CanAcceptDrop(ZControl& source, const ZString& format, ZPoint point)
{
    // By default the question climbs until an override answers it, and it ends with false at the
    // root. AcceptDrop and AcceptFiles climb the same way.
    return m_parent && m_parent->CanAcceptDrop(source, format, point + m_windowPosition - m_parent->m_windowPosition);
}

bool ZControl::AcceptDrop(ZControl& source, const ZString& format, ZPoint point)
{
    return m_parent && m_parent->AcceptDrop(source, format, point + m_windowPosition - m_parent->m_windowPosition);
}

bool ZControl::AcceptFiles(const ZStringArray& files, ZPoint point)
{
    return m_parent && m_parent->AcceptFiles(files, point + m_windowPosition - m_parent->m_windowPosition);
}

// --- Events ---

bool ZControl::DispatchMouseEvent(const ZInputEvent& event)
{
    return ZInputRouter::Dispatch(*this, event);
}

bool ZControl::ForwardInputTranslated(ZControl& target, ZInputEvent event) const
{
    // Goes through screen coordinates on a copy of the event. {10, 10} in a window at {100, 100}
    // is {50, 20} in one at {60, 90}.
    event.position = event.position + m_window->m_position - target.m_window->m_position;
    return target.DispatchMouseEvent(event);
}

void ZControl::AddInputHook()
{
    auto& hooks = StateOf(*this).inputHooks;
    // Adding a hook twice moves it to the end instead of doubling it, and entries of deleted
    // controls are dropped on the way.
    std::erase_if(hooks, [&](ZControl* hook) { return !hook || hook == this; });
    hooks.push_back(this);
}

bool ZControl::ProcessMouseEvent(ZControl*, const ZInputEvent& event)
{
    if (IsRoot() && event.kind == ZInput::Move)
        return ZWindowTracker::Track(*this, event.position);
    if (IsRoot() && event.kind == ZInput::LeftUp)
        return ZWindowTracker::Finish(*this, event.position);
    return OfferToShortcuts(*this, event, ZKeyStage::First);
}

bool ZControl::ProcessUnhandledMouseEvent(const ZInputEvent& event)
{
    return IsRoot() && event.kind == ZInput::LeftDown && ZWindowTracker::Begin(*this, event.position);
}

bool ZControl::ProcessKeyboardEvent(const ZInputEvent& event)
{
    // The event itself keeps the window's coordinates. Only the mouse handlers get the position
    // relative to this control.
    const ZMouseInput mouse{event, event.position - m_windowPosition};
    if (event.IsPress())
        return OnMouseDown(mouse);
    if (event.IsRelease())
        return OnMouseUp(mouse);
    if (event.IsDoubleClick())
        return OnMouseDoubleClick(mouse);
    switch (event.kind) {
    case ZInput::Move: return OnMouseMove(mouse);
    case ZInput::Wheel: return OnMouseWheel(mouse);
    case ZInput::KeyDown: return OnKeyDown(event);
    case ZInput::KeyUp: return OnKeyUp(event);
    case ZInput::Character: return OnCharacter(event);
    case ZInput::Enter: OnMouseEnter(); break;
    case ZInput::Leave: OnMouseLeave(); break;
    case ZInput::FocusGained: OnFocusChanged(true); break;
    case ZInput::FocusLost: OnFocusChanged(false); break;
    case ZInput::Hidden: OnHidden(); break;
    case ZInput::ActivationChanged:
        // No handler is called here. The notice just travels down the tree, so an override that
        // wants it must still call this method for its children to hear of it.
        ForEachChild(*this, [&](ZControl& child) { child.ProcessKeyboardEvent(event); });
        break;
    default: break;
    }
    return false;
}

bool ZControl::OnMouseUp(const ZMouseInput& input)
{
    const auto& showMenu = ZGuiServices::Get().showHelpMenu;
    // The help menu is the last resort for a right click: a control with its own OnRightClick
    // handlers or without help text doesn't show it.
    if (input.kind != ZInput::RightUp || IsRoot() || m_helpText.IsEmpty() || OnRightClick.HasHandlers() || !showMenu)
        return false;
    showMenu(*this);
    return true;
}

bool ZControl::OnKeyDown(const ZInputEvent& event)
{
    // The user isn't walking through the controls: an arrow would lead him to the title bar.
    const ZControl* focused = GetFocusedControl();
    // Relies on the four arrows being neighbours in ZKey, with Left the lowest and Down the
    // highest. OnKeyUp relies on it too.
    const bool isArrow = event.key >= ZKey::Left && event.key <= ZKey::Down;
    if (isArrow && (!focused || focused->IsRoot() || focused->focusByClickOnly))
        return false;
    switch (event.key) {
    case ZKey::Tab: event.HasShift() ? FocusPrevious() : FocusNext(); return true;
    case ZKey::Left:
    case ZKey::Up: FocusPrevious(); return true;
    case ZKey::Right:
    case ZKey::Down: FocusNext(); return true;
    case ZKey::Escape:
        // Whoever holds a mouse button wants to be rid of that drag, not of the window.
        if (ZInputRouter::CancelDrag() || StateOf(*m_window).captured)
            return true;
        if (!m_window->windowFlags.closeOnEscape)
            return false;
        // A held Escape sends repeats. They count as handled, but the close button is triggered by
        // the first press alone.
        if (!event.isRepeat)
            OnCloseButton();
        return true;
    default: return false;
    }
}

bool ZControl::OnKeyUp(const ZInputEvent& event)
{
    // Claims the releases of the keys that OnKeyDown acts on. It looks at the key and the window's
    // flag, not at the focus.
    return event.key == ZKey::Tab || (event.key >= ZKey::Left && event.key <= ZKey::Down)
        || (event.key == ZKey::Escape && m_window->windowFlags.closeOnEscape);
}
