#pragma once
#include "foundation/threads/pending_event.h"
#include "gui/core/control_types.h"
#include "gui/core/input.h"
#include "gui/draw/style_names.h"

// The events and settings of a control, by subject. ZControl derives from these structs, so callers write
// button.layoutRatio. A changed setting shows at the next RequestLayout or Invalidate. Design pixels are pixels that
// the style scales to the display.

// The sender is the control.
struct ZControlEvents {
    // Posted when a button goes up over the control after it went down on it. A ZButton posts OnClick for keys, too.
    ZClickEvent OnClick, OnRightClick, OnMiddleClick;
    ZClickEvent OnDoubleClick, OnRightDoubleClick, OnMiddleDoubleClick;
    // Posted when the left button goes down, with firesPress.
    ZClickEvent OnPress;
    // The value changed. Each class says when, and whether at once or posted.
    ZEvent OnChange;
    // For overrides of LoadWindowState to execute.
    ZEvent OnStateRestored;
    // Posted by CloseWindow; a modal window ends with the return of ShowModal instead.
    ZEvent OnClosed;
    // Executed at the start of ~ZControl, when the derived classes are gone already.
    ZEvent OnDestroy;
    // Executed with each mouse event before the control and its children get it; with LeftUp, afterwards.
    ZEventOf<ZInputArgs> OnInput;
    // Offered each key that is on its way to the focused control or back from it.
    ZPendingEvent Shortcuts;
};

struct ZLayoutSettings {
    // The control's share of a layout's spare room; with 0 it keeps its minimal size and lies by layoutPlacement.
    ZAxes<int32_t> layoutRatio{100, 100};
    // ZPlacement.
    uint8_t layoutPlacement = ZPlace_Left;
    // Design pixels that stay free on each side; the style may want more.
    ZAxes<int32_t> layoutBorder;
    // Design pixels on each side of a client control that its parent's minimal size holds, too.
    ZAxes<int32_t> plasticBorder;
    // With both the control keeps the proportions of its minimal size; with one it fills its cell.
    ZAxes<bool> layoutSaveRatio;
    // Design pixels.
    ZSize minimalClientSize;
    ZSize maximalSize{INT32_MAX, INT32_MAX};

    // The content wraps: its height follows from its width, by ComputePlasticSize.
    bool plastic = false;
    // The minimal size is a pleasant shape for the wrapped content, a little wider than plasticScale times its height.
    bool plasticAdaptSize = false;
    float plasticScale = 1;

    // Otherwise a size that was set counts: a window or free child isn't grown to its minimal size, and a member of a
    // layout with a ratio of 0 keeps a larger one.
    bool autoSizeToMinimal = true;
    // A window or free child also shrinks to its minimal size.
    ZAxes<bool> sizeIsMinimal;
    // The minimal size holds the layouts and the client control. They are placed in any case.
    bool useLayouts = true;
    // The minimal size holds the free children.
    bool minimalSizeCoversChildren = true;
    // A free child whose position is in the parent's own coordinates and which may lie over its frame.
    bool overlayControl = false;
    // The caption bar that the style has made. It stays enabled and shown in a disabled or collapsed parent, and
    // presses that it doesn't take go on to the parent.
    bool styleOverlay = false;
};

struct ZPaintSettings {
    ZControlType controlType = ZControlType::Control;
    ZStdFont font = ZStdFont::Normal;
    // A tint; none with alpha 0. A new control takes its parent's.
    ZColor colorize = ZColor::Rgb(128, 128, 128, 0);
    // The control looks different under the pointer and while it is pressed.
    bool repaintOnMouseState = false;
    bool showPressedState = true;
    // The focus doesn't show before a key is pressed: after a click its ring would look like a selection.
    bool hidesFocusAfterClick = false;
    // Passive: no repaint for focus and mouse, and the parent's cursor.
    bool noStateRepaint = false;
    // The style's setting "Upper case" applies.
    bool allowsUpperCase = true;
    // Set by the style before each paint. A control may change it while it paints.
    bool lightBackground = false;
};

struct ZInputSettings {
    bool tabStop = true;
    // A tab stop that gets the focus only when the user walks to it with the keys, never from a click or by default:
    // for commands beside the control that the user works in.
    bool focusByKeysOnly = false;
    // A click on such a command takes the focus from this control: the next key mustn't press it, or change its value.
    bool yieldsFocus = false;
    // A tab stop that gets the focus only from a click: for what the mouse alone works.
    bool focusByClickOnly = false;
    // Otherwise the control takes neither input nor the focus.
    bool interactive = true;
    // The mouse goes through the control and its children to what lies below.
    bool mouseTransparent = false;
    // Only the inscribed circle is hit.
    bool roundShape = false;
    // Also shows the hand cursor.
    bool firesPress = false;
    // The control posts OnClick itself, in its own time: a button does, for the mouse and the keys alike.
    bool postsOwnClicks = false;
    bool noCaptureOnPress = false;
    // A press here doesn't activate a window that lies inside another program's.
    bool inputWhenInactive = false;
    // Dropped files come to AcceptFiles.
    bool acceptsFiles = false;
};

struct ZHelpSettings {
    bool useParentHelp = false;
    bool listedInParentHelp = true;
    // "HelpRoot": a container that offers the help of its parts.
    bool helpGroup = false;
    bool showSubControlHelp = true;
};

// The buttons that a control's caption bar may have. Only a window gets the first three.
struct ZTitleButtons {
    bool close = true;
    bool maximize = true;
    bool minimize = true;
    // "showhelp"
    bool help = true;
    bool collapse = true;
};

// How a control behaves when it is a window.
struct ZWindowFlags {
    bool closeOnEscape = true;
    // For popups: ends with ZModal_Cancel when a window that it doesn't own becomes active.
    bool closeOnDeactivate = false;
    bool activateOnHover = false;
    // Opening gives the focus to the window itself instead of its first control. Inside another program's window it
    // leaves the keys to that, if the user wants so.
    bool nonActivating = false;
    // The window lies inside its owner's: set it before the owner.
    bool embedInOwner = false;
    // QueryClose asks the user.
    bool confirmClose = false;
    // F1 and Ctrl+H show the help of the control under the pointer.
    bool helpKey = true;

    // The next layout centres the window, unless its state file has a place, and clears this flag.
    bool moveToScreenCenter = true;
    bool movable = true;
    // The user moves the window by its caption bar only; otherwise by any press that no control takes.
    bool dragAreaOnly = true;
    // The top left corner stays where it is, and the window can't be minimised.
    bool fixedOrigin = false;
    ZResizability resizable{true, true};
    // Each layout sets resizable from GetResizability, and gives the window its minimal size where it is not.
    bool queryResizability = true;
    bool sizeGrip = true;
    // Design pixels at the corners; the edges have a quarter of it.
    int32_t resizeBorderWidth = 24;

    // The state file is read at the first layout and written at each Close.
    bool autoSaveState = true;
    // Not for a modal result above ZModal_Ok.
    bool saveOnlyWhenAccepted = false;
    bool saveWindowPosition = true;
    bool saveWindowSize = true;
};
