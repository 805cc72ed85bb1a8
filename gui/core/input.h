#pragma once
#include "foundation/text/string.h"
#include "foundation/threads/event.h"
#include "gui/core/control_ptr.h"
#include "gui/draw/geometry.h"
#include "platform/window/input.h"

using ZKey = platform::window::Key;
using ZMouseButton = platform::window::Button;
using ZModifiers = platform::window::Modifiers;
using ZModifier = platform::window::Modifier;
using ZCursor = platform::window::Cursor;
// Any picture as the pointer, from MakeStyleCursor. Make it once and keep it; null is none.
using ZStyleCursor = std::shared_ptr<const platform::window::CursorPicture>;
constexpr int32_t ZWheelNotch = platform::window::WheelNotch;

enum class ZInput : uint8_t {
    // Each group is in the order of ZMouseButton.
    LeftDown,
    RightDown,
    MiddleDown,
    LeftUp,
    RightUp,
    MiddleUp,
    // The second press. When no control takes it, it comes again as a plain press.
    LeftDoubleClick,
    RightDoubleClick,
    MiddleDoubleClick,
    Move,
    Wheel,
    Enter,
    // Also when the mouse capture is lost: no release will follow.
    Leave,
    KeyDown,
    KeyUp,
    Character,
    FocusGained,
    FocusLost,
    // To a window and every control in it: isActivated, other.
    ActivationChanged,
    // The control, an ancestor or the window was hidden.
    Hidden,
    // To a window that ZControl::Activate has brought to the front.
    WindowActivated,
    // From a menu to the control that opened it: other is the menu, value its modal result.
    PopupClosed,
};

// Everything that happens to a control. What doesn't apply to the kind is zero.
struct ZInputEvent {
    ZInput kind = ZInput::Move;
    // The pointer, in the coordinates of the window.
    ZPoint position;
    // What is held after the event.
    ZModifiers modifiers = 0;
    ZKey key = ZKey::None;
    // The key was down already.
    bool isRepeat = false;
    // Characters don't come while Ctrl is held.
    char32_t character = 0;
    // The wheel's turn in parts of ZWheelNotch, positive away from the user.
    int32_t value = 0;
    // 0 for the mouse, from 1 for fingers.
    int32_t touchPoint = 0;
    bool isActivated = false;
    // The window that becomes active, if it is ours.
    ZControlPtr<> other;

    bool IsMouse() const { return kind <= ZInput::Leave; }
    bool IsPress() const { return kind <= ZInput::MiddleDown; }
    bool IsRelease() const { return kind >= ZInput::LeftUp && kind <= ZInput::MiddleUp; }
    bool IsDoubleClick() const { return kind >= ZInput::LeftDoubleClick && kind <= ZInput::MiddleDoubleClick; }
    bool IsKey() const { return kind >= ZInput::KeyDown && kind <= ZInput::Character; }
    // The button of a press, a release or a double click.
    ZMouseButton GetButton() const { return ZMouseButton(int(kind) % 3); }
    bool IsLeftButton() const { return kind < ZInput::Move && GetButton() == ZMouseButton::Left; }

    bool HasCtrl() const { return modifiers & ZModifier::Control; }
    bool HasAlt() const { return modifiers & ZModifier::Alt; }
    bool HasShift() const { return modifiers & ZModifier::Shift; }
    // Exactly these of Ctrl, Alt and Shift are held.
    bool HasOnly(ZModifiers keys) const { return (modifiers & ZModifier::Keys) == keys; }
    // Enter, or Space without Ctrl and Alt: the keys that press the focused button or box.
    bool IsPressKey() const { return key == ZKey::Return || (key == ZKey::Space && !HasCtrl() && !HasAlt()); }
    // Whole notches of the wheel; any smaller turn counts as one.
    int32_t GetWheelSteps() const { return value / ZWheelNotch ? value / ZWheelNotch : (value > 0) - (value < 0); }
};

// The kind of a group (LeftDown, LeftUp or LeftDoubleClick) for another button.
constexpr ZInput ForButton(ZInput leftKind, ZMouseButton button)
{
    return ZInput(int(leftKind) + int(button));
}

// A mouse event as one control sees it.
struct ZMouseInput : ZInputEvent {
    // The pointer, in the coordinates of the control.
    ZPoint point;
};

// The record of ZControl::OnInput.
struct ZInputArgs : ZEventArgs {
    ZInputEvent event;
    // Set by a handler: neither the control nor its children get the event.
    bool consumed = false;
};

// The record of the click events.
struct ZClickArgs : ZEventArgs {
    // In the coordinates of the window.
    ZPoint position;
    ZModifiers modifiers = 0;
    // The control's GetCommandText when it was clicked: a posted click may find another command there.
    ZString command;
};
using ZClickEvent = ZEventOf<ZClickArgs>;
