#pragma once
#include <cstdint>

// Keys, buttons and pointer shapes. Light enough for any header.
namespace platform::window {

// A key whatever the modifiers are. Letters and digits have the code of their capital: see keyOf.
// clang-format off
enum class Key {
    None = 0,
    Backspace = 8, Tab = 9, Return = 13, Shift = 16, Control = 17, Alt = 18, CapsLock = 20, Escape = 27,
    Space = 32, PageUp, PageDown, End, Home, Left, Up, Right, Down,
    Insert = 45, Delete,
    Digit0 = 48, Digit1, Digit2, Digit3, Digit4, Digit5, Digit6, Digit7, Digit8, Digit9,
    A = 65, B, C, D, E, F, G, H, I, J, K, L, M, N, O, P, Q, R, S, T, U, V, W, X, Y, Z,
    ContextMenu = 93,
    Pad0 = 96, Pad1, Pad2, Pad3, Pad4, Pad5, Pad6, Pad7, Pad8, Pad9,
    PadMultiply = 106, PadPlus, PadMinus = 109, PadDecimal, PadDivide,
    F1 = 112, F2, F3, F4, F5, F6, F7, F8, F9, F10, F11, F12,
    Plus = 187, Comma, Minus, Period,
};
// clang-format on

// The key of a Latin letter, a digit or the space; None for any other character.
constexpr Key keyOf(char32_t character)
{
    if (character >= 'a' && character <= 'z')
        return Key(character - 'a' + 'A');
    const bool isOwnCode
        = (character >= 'A' && character <= 'Z') || (character >= '0' && character <= '9') || character == ' ';
    return isOwnCode ? Key(character) : Key::None;
}

enum class Button { Left, Right, Middle };

// The buttons and modifier keys that are held: a sum of the bits in Modifier.
using Modifiers = uint8_t;
struct Modifier {
    static constexpr Modifiers LeftButton = 0x01, MiddleButton = 0x02, RightButton = 0x04;
    static constexpr Modifiers Control = 0x10, Alt = 0x20, Shift = 0x40;
    static constexpr Modifiers Buttons = LeftButton | MiddleButton | RightButton, Keys = Control | Alt | Shift;
};

constexpr Modifiers modifierOf(Button button)
{
    return button == Button::Left ? Modifier::LeftButton
        : button == Button::Right ? Modifier::RightButton
                                  : Modifier::MiddleButton;
}

constexpr Modifiers modifierOf(Key key)
{
    return key == Key::Shift  ? Modifier::Shift
        : key == Key::Control ? Modifier::Control
        : key == Key::Alt     ? Modifier::Alt
                              : 0;
}

// One notch of the wheel, turned away from the user.
constexpr int WheelNotch = 120;

enum class Cursor {
    Arrow,
    Wait,
    Cross,
    IBeam,
    Link,
    No,
    Pen,
    Eraser,
    Selection,
    Move,
    SizeDiagonal,
    SizeVertical,
    SizeHorizontal,
    Hollow,
    DropAllowed,
    DropRefused,
};

struct CursorPicture;

}
