#pragma once
#include "gui/draw/geometry.h"

// The small types that controls, layouts and styles share. A keyword table lists the words that descriptions use, in
// the order of its enumeration.

// Tells the style how to measure and paint a control. Empty paints nothing at all, NoBackground only the content.
// clang-format off
enum class ZControlType : uint8_t {
    Empty, NoBackground, Window, Panel, Control, Display, Editor, Static, Button, CaptionButton, CheckBox, Tracker,
    VTracker, Rotator, Knob, HScrollBar, VScrollBar, Edit, Switcher, Value, Selector, ProgressBar, TabSet, Menu, MenuBar,
};
// clang-format on
extern const ZKeywordTable ZControlTypeNames;

// The size of a control's caption bar.
enum class ZCaptionType : uint8_t { None, Small, Normal, Large };
extern const ZKeywordTable ZCaptionTypeNames;

// Where something lies in a larger area: a sum of these, centred in a direction without a flag.
enum ZPlacement : uint8_t {
    ZPlace_Center = 0,
    ZPlace_Left = 1,
    ZPlace_Right = 2,
    ZPlace_Top = 4,
    ZPlace_Bottom = 8,
    // For a control in its cell: takes all of it.
    ZPlace_Fill = 16,
};
extern const ZKeywordTable ZPlacementNames;

// In the alternative mode a control is collapsed to its caption bar.
enum class ZSizeMode : uint8_t { Normal, Alternative };

enum class ZAxis : uint8_t { Horizontal, Vertical };

// Something for each direction.
template <class T> struct ZAxes {
    T x{};
    T y{};

    T& operator[](ZAxis axis) { return axis == ZAxis::Horizontal ? x : y; }
    const T& operator[](ZAxis axis) const { return axis == ZAxis::Horizontal ? x : y; }
    bool operator==(const ZAxes&) const = default;
};
using ZResizability = ZAxes<bool>;

inline int32_t LengthOf(ZSize size, ZAxis axis)
{
    return axis == ZAxis::Horizontal ? size.width : size.height;
}

struct ZInsets {
    int32_t left = 0;
    int32_t top = 0;
    int32_t right = 0;
    int32_t bottom = 0;

    ZSize GetSize() const { return {left + right, top + bottom}; }
    ZRect Shrink(const ZRect& rect) const
    {
        return {rect.left + left, rect.top + top, rect.right - right, rect.bottom - bottom};
    }
};

// How a window was ended.
enum ZModalResult : int32_t {
    // Still shown, or closed by the desktop.
    ZModal_None = 0,
    ZModal_Ok = 1,
    ZModal_Cancel = 2,
    ZModal_Yes = 3,
    ZModal_No = 4,
};

// For ZControl::MakeTopLevelWindow.
struct ZWindowOptions {
    // False for menus and drop-down lists, which lie above all other windows and are not in the task bar.
    bool isApplicationWindow = true;
    // On the screen; {0, 0} keeps the control's own.
    ZPoint position;
    // In design pixels; a width below 2 keeps the control's own.
    ZSize size;
};
