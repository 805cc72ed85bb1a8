#pragma once
#include "gui/core/control.h"
#include "platform/window/window.h"

// Private to gui/core.

class ZNativeWindowRecord;

// A window's life, in its order.
enum class ZWindowLife : uint8_t {
    // Never laid out: changes wait for the first layout.
    New,
    Closed,
    // Closed with its owner, and opens again with it.
    Suspended,
    // Shown, but not yet active.
    Opening,
    Open,
};

// What a tree of controls has once, at its root. Any handler may delete the root or give it a parent: ask StateOf again
// after one has run.
struct ZWindowState {
    // Null for the program's.
    std::shared_ptr<ZStyles> style;
    std::shared_ptr<ZNativeWindowRecord> native;
    ZControl* owner = nullptr;
    // The control that the window was opened for, inside the owner. Without it ShowModal gives ZModal_Cancel.
    ZControlPtr<> opener;

    ZWindowLife life = ZWindowLife::New;
    // Changes then lay the window out again, also while it is closed.
    bool IsLaidOut() const { return life != ZWindowLife::New; }
    // By ShowWindow or ShowModal: the owner takes no input. Holds before the first layout, which depends on it.
    bool isShownAsWindow = false;
    bool isActive = false;
    // The number of the window's last activation, of all in the process. 0 before the first.
    uint64_t activation = 0;
    int32_t modalResult = ZModal_None;

    bool needsLayout = false;
    int32_t runningLayouts = 0;
    int32_t layoutPauses = 0;

    bool isStateLoaded = false;
    // The user's work as it was last loaded or saved.
    std::optional<std::string> savedWork;
    bool maximizesWhenShown = false;
    // A size beyond the window's limits that the desktop has given it, as a tiling one does. Layouts keep it: asking
    // for another would only make the window flicker.
    std::optional<ZSize> dictatedSize;

    // ZInputRouter::Forget clears these three. The hovered control's ancestors are hovered, too.
    ZControl* focused = nullptr;
    ZControl* hovered = nullptr;
    ZControl* captured = nullptr;
    // The focused control's last news was FocusGained.
    bool isFocusAnnounced = false;
    std::vector<ZControlPtr<>> inputHooks;
    // On the screen; none while the pointer is elsewhere.
    std::optional<ZPoint> pointer;
    // The control that took the wheel last, and the pointer's place in the window.
    ZControlPtr<> wheelTaker;
    ZPoint wheelPosition;
    // The last pointer input came from a finger.
    bool isTouched = false;
    // A key was pressed since the last mouse button.
    bool isWorkedByKeys = false;

    // The user moves the window, or drags the borders that are set.
    struct Borders {
        // -1 for left and top, 1 for right and bottom.
        ZAxes<int8_t> side;
        bool IsAny() const { return side.x || side.y; }
    };
    struct Tracking {
        Borders borders;
        // On the screen, at the start.
        ZPoint pointer;
        ZRect window;
        // The pointer has left the place of the press.
        bool isMoving = false;
    };
    std::optional<Tracking> tracking;
};

// The state of the control's window.
inline ZWindowState& StateOf(const ZControl& control)
{
    return *control.m_window->m_windowState;
}

// The native window of the control's window; null without one.
platform::window::Window* GetNativeWindow(const ZControl& control);

// The windows that the window owns itself, the oldest first.
std::vector<ZControlPtr<>> GetOwnedWindows(const ZControl& window);
void CancelWindows(const std::vector<ZControlPtr<>>& windows);
// Whether the window is the owner, or belongs to it through any number of owners.
bool BelongsTo(const ZControl* window, const ZControl& owner);

// Measuring or placing is under way in a window: requests for another layout are ignored.
class ZLayoutScope {
public:
    explicit ZLayoutScope(const ZControl& control)
        : m_window(&control.GetWindow())
    {
        if (m_window)
            ++StateOf(*m_window).runningLayouts;
    }
    ~ZLayoutScope()
    {
        if (m_window && m_window->IsRoot())
            --StateOf(*m_window).runningLayouts;
    }
    ZLayoutScope(const ZLayoutScope&) = delete;
    ZLayoutScope& operator=(const ZLayoutScope&) = delete;

private:
    const ZControlPtr<> m_window;
};

// Calls visit(child) for the children, as long as their parent lives. False when it has died.
template <class Visit> bool ForEachChild(ZControl& parent, Visit visit)
{
    if (parent.GetChildren().empty())
        return true;
    const ZControlPtr alive(&parent);
    for (size_t i = 0; alive && i < parent.GetChildren().size(); ++i)
        visit(*parent.GetChildren()[i]);
    return alive;
}

inline ZSize MaxSize(ZSize a, ZSize b)
{
    return {std::max(a.width, b.width), std::max(a.height, b.height)};
}
inline ZSize MinSize(ZSize a, ZSize b)
{
    return {std::min(a.width, b.width), std::min(a.height, b.height)};
}
inline ZSize SizeOf(const ZRect& rect)
{
    return {rect.Width(), rect.Height()};
}
inline ZRect RectAt(ZPoint position, ZSize size)
{
    return ZRect::OfSize(size.width, size.height) + position;
}

inline ZPoint FromNative(platform::window::Point point)
{
    return {point.x, point.y};
}
inline ZRect FromNative(platform::window::Rect rect)
{
    return RectAt({rect.x, rect.y}, {rect.width, rect.height});
}
inline platform::window::Point ToNative(ZPoint point)
{
    return {point.x, point.y};
}
inline platform::window::Rect ToNative(const ZRect& rect)
{
    return {rect.left, rect.top, rect.Width(), rect.Height()};
}

// The work area of the screen nearest to the point, or to the window's middle. Empty without a display.
ZRect GetWorkArea(ZPoint near);
ZRect GetWorkArea(const ZControl& window);
// Where a window of that size lies inside the area, if it fits; its top left corner does in any case.
ZPoint KeepInside(const ZRect& area, ZPoint position, ZSize size);
