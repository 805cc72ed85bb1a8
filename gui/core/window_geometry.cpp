/*
 * Decides how large windows are and where they stand. LayOutWindow measures the tree,
 * FitWindowSize bounds the result by the screen, ApplyWindowSize passes it to the native window,
 * and then the children are placed. The placing methods measure first, because a position depends
 * on the final size, and keep the window in the work area through KeepInside. Measuring and
 * loading a state may delete the window, so a ZControlPtr is checked after them.
 */
#include "foundation/text/number.h"
#include "gui/core/native_window.h"
#include "gui/core/styles.h"
#include "gui/core/windows.h"
#include <algorithm>

// The size and the place of windows.

ZRect GetWorkArea(ZPoint near)
{
    return FromNative(platform::window::workArea(ToNative(near)));
}

// The window's middle picks the screen, so one that spans two belongs to the screen with its
// middle. Callers take an empty result as no limit.
ZRect GetWorkArea(const ZControl& window)
{
    // Without a native window nothing may open the display.
    if (!window.HasNativeWindow())
        return {};
    return GetWorkArea(window.GetPosition() + ZPoint{window.GetWidth() / 2, window.GetHeight() / 2});
}

// The right and bottom edges are inclusive, hence the 1. In an area from 0 to 1919, a width of 300
// at 1800 moves to 1620. The left and top limits are applied last, so a window that is too large
// keeps its top left corner visible.
ZPoint KeepInside(const ZRect& area, ZPoint position, ZSize size)
{
    if (area.IsEmpty())
        return position;
    return {std::max(std::min(position.x, area.right + 1 - size.width), area.left),
        std::max(std::min(position.y, area.bottom + 1 - size.height), area.top)};
}

static ZRect GetOwnersWorkArea(const ZControl& window)
{
    const ZControl* owner = window.GetOwnerWindow();
    return owner ? GetWorkArea(*owner) : FromNative(platform::window::workArea());
}

static ZPoint CenterOnOwnersScreen(const ZControl& window)
{
    const ZRect area = GetOwnersWorkArea(window);
    const ZSize size = window.GetSize();
    return KeepInside(
        area, {(area.left + area.right) / 2 - size.width / 2, (area.top + area.bottom) / 2 - size.height / 2}, size);
}

// --- The layout of a window. These are called on its root. ---

void ZControl::LayOutWindow(WindowSize source)
{
    ZWindowState& state = *m_windowState;
    // While a layout runs, a nested call does nothing.
    if (state.runningLayouts)
        return;
    // A pause holds back only windows that were laid out before; the first layout always goes on.
    state.needsLayout = state.layoutPauses && state.IsLaidOut();
    if (state.needsLayout)
        return;

    const ZControlPtr self(this);
    {
        const ZLayoutScope scope(*this);
        // The exchange stands last, so the state counts as loaded only once there is a native
        // window, and it is loaded a single time.
        if (windowFlags.autoSaveState && HasNativeWindow() && !std::exchange(state.isStateLoaded, true)) {
            LoadStateFromFile();
            if (!self)
                return;
        }
        // A window that lost its maximise button or can no longer grow both ways must not stay
        // maximised.
        if (IsWindowMaximized() && !(titleButtons.maximize && IsResizable(true)))
            Restore();

        // A dictated size holds only while m_size still equals it. Once something else changes
        // m_size, the window measures itself again.
        if (state.dictatedSize != m_size)
            state.dictatedSize.reset();
        const bool isOwnSize = source == WindowSize::Own && !IsWindowMaximized() && !state.dictatedSize;
        if (isOwnSize)
            MeasureWindow();
        else
            Measure();
        if (!self)
            return;
        // The desktop decides the size of a maximised window, whatever was measured.
        if (IsWindowMaximized())
            m_size = SizeOf(FromNative(GetNativeWindow(*this)->rect()));
        if (isOwnSize && HasNativeWindow()) {
            // Centring happens once and needs the final size. FitWindowSize reads the same flag,
            // so it may be cleared only after measuring.
            if (std::exchange(windowFlags.moveToScreenCenter, false))
                m_position = CenterOnOwnersScreen(*this);
            ApplyWindowSize();
        }
        // Raises the state to at least Closed and never takes a later one back.
        state.life = std::max(state.life, ZWindowLife::Closed);
        PlaceTree();
    }
    // The controls may have moved under a mouse that stood still.
    if (self)
        UpdateHoverAtCursor();
}

void ZControl::MeasureWindow()
{
    const ZControlPtr self(this);
    if (controlType != ZControlType::NoBackground && controlType != ZControlType::Menu)
        controlType = ZControlType::Window;
    // Before measuring: the caption bar has a button that depends on it.
    if (windowFlags.queryResizability)
        windowFlags.resizable = GetResizability();
    Measure();
    if (self)
        FitWindowSize();
}

// At least what the controls need, and no more than the screen has or the desktop has given.
void ZControl::FitWindowSize()
{
    const bool isCentered = windowFlags.moveToScreenCenter && HasNativeWindow();
    // A window about to be centred lands on its owner's screen, so that one sets the limit, not
    // the screen it is on now.
    const ZRect screen = isCentered ? GetOwnersWorkArea(*this) : GetWorkArea(*this);
    ZSize most = screen.IsEmpty() ? ZSize{INT32_MAX, INT32_MAX} : SizeOf(screen);
    // An open window may keep the size it has, even beyond the work area.
    if (IsNativeWindowVisible())
        most = MaxSize(most, SizeOf(FromNative(GetNativeWindow(*this)->rect())));
    const auto isMinimal = [&](ZAxis axis) {
        return sizeIsMinimal[axis] || (windowFlags.queryResizability && !windowFlags.resizable[axis]);
    };
    ZSize size = MinSize(m_size, GetScaledMaximalSize());
    if (autoSizeToMinimal) {
        // A minimal axis drops its current size and takes just what the controls need; another
        // axis only grows to that. The width comes first, because the height needed depends on it,
        // and is capped here to the width the window can really get.
        size.width = std::max(isMinimal(ZAxis::Horizontal) ? 0 : size.width, m_minimalSize.width);
        const int32_t leastHeight = GetHeightForWidth(std::min(size.width, most.width));
        size.height = std::max(isMinimal(ZAxis::Vertical) ? 0 : size.height, leastHeight);
    }
    // Controls that appear in an open window mustn't push its buttons off the screen.
    const bool grows = IsNativeWindowVisible() && !screen.IsEmpty()
        && size != MinSize(size, MaxSize(m_size, SizeOf(FromNative(GetNativeWindow(*this)->rect()))));
    if (grows || size.width > most.width || size.height > most.height)
        m_position = KeepInside(screen, m_position, size);
    // With a step of 8, 401 becomes 408. A step below 1 counts as 1, which avoids a division by
    // zero.
    const auto roundUp
        = [step = std::max(ZWindows::Get().sizeStep, 1)](int32_t length) { return (length + step - 1) / step * step; };
    size = MaxSize(MinSize(size, most), {1, 1});
    m_size = {roundUp(size.width), roundUp(size.height)};
}

void ZControl::ApplyWindowSize()
{
    const ZSize size = GetSize();
    // The limits are widened to include the size about to be set, so they can't contradict it. An
    // axis that can't be resized gets the same least and most.
    const ZSize least = MinSize(m_minimalSize, size);
    const ZSize most = MaxSize(GetScaledMaximalSize(), size);
    const bool x = IsResizable() && windowFlags.resizable.x;
    const bool y = IsResizable() && windowFlags.resizable.y;
    m_windowState->native->SetSizeLimits({x ? least.width : size.width, y ? least.height : size.height},
        {x ? most.width : size.width, y ? most.height : size.height});
    GetNativeWindow(*this)->setRect(ToNative(RectAt(m_position, size)));
}

// --- Placing ---

// Gives the window the place that locate(size) finds for it once it is measured.
template <class Locate> static void MeasureAndPlace(ZControl& control, Locate locate)
{
    const ZControlPtr window(&control.GetWindow());
    window->UpdateMinimalSizes();
    // Measuring may have deleted the window.
    if (window && window->HasNativeWindow())
        window->SetPosition(locate(window->GetSize()));
}

void ZControl::PlaceAtScreenPoint(ZPoint topLeft)
{
    MeasureAndPlace(*this, [&](ZSize size) { return KeepInside(GetWorkArea(topLeft), topLeft, size); });
}

void ZControl::CenterOnScreenPoint(ZPoint center)
{
    MeasureAndPlace(*this, [&](ZSize size) {
        return KeepInside(GetWorkArea(center), center - ZPoint{size.width / 2, size.height / 2}, size);
    });
}

void ZControl::CenterOnOwnerScreen()
{
    // The size is unused here, since CenterOnOwnersScreen reads it from the window, which is
    // measured by then.
    MeasureAndPlace(*this, [&](ZSize) { return CenterOnOwnersScreen(*m_window); });
}

void ZControl::MoveWindowToCursor(ZControl* owner)
{
    if (owner)
        SetOwnerWindow(owner);
    PlaceAtScreenPoint(GetCursorScreenPosition());
}

void ZControl::ShowAsPopupFor(const ZControl& anchor, bool below)
{
    // The place depends on the anchor, so it is not worth keeping for the next time.
    m_window->windowFlags.saveWindowPosition = false;
    const ZPoint top = anchor.ToScreen({anchor.GetWidth() / 2, 0});
    MeasureAndPlace(*this, [&](ZSize size) {
        const ZRect area = GetWorkArea(top);
        ZPoint position = top + ZPoint{-size.width / 2, below ? anchor.GetHeight() : 0};
        // Pushed up from the screen's edge it would cover the anchor.
        if (below && position.y + size.height > area.bottom + 1 && top.y - size.height >= area.top)
            position.y = top.y - size.height;
        return KeepInside(area, position, size);
    });
}

ZSize ZControl::GetWorkAreaSizeScaled() const
{
    // Dividing by the scale gives unscaled lengths: 1920 pixels at a scale of 1.5 are 1280.
    const ZRect area = HasNativeWindow() ? GetWorkArea(*m_window) : FromNative(platform::window::workArea());
    const double scale = GetStyle().GetScale();
    return {RoundToInt(area.Width() / scale), RoundToInt(area.Height() / scale)};
}

void ZControl::ScaleWindow(double oldScale, double newScale)
{
    ZControl& root = *m_window;
    // From a scale of 1 to 1.5, 400 by 300 becomes 600 by 450. The layout requested at the end
    // then starts from this size.
    const double factor = newScale / oldScale;
    root.m_size = {RoundToInt(root.m_size.width * factor), RoundToInt(root.m_size.height * factor)};
    root.m_position = KeepInside(GetWorkArea(root), root.m_position, root.m_size);
    root.OnStyleChanged();
    root.RequestLayout();
}

// --- Maximising ---

bool ZControl::IsResizable(bool inBothDirections) const
{
    const ZResizability resizable = m_window->windowFlags.resizable;
    return !m_window->IsCollapsed() && (inBothDirections ? resizable.x && resizable.y : resizable.x || resizable.y);
}

bool ZControl::IsMinimizable() const
{
    // A fixed origin in the window or in an owner up the chain forbids minimising. The walk ends
    // after the first one that is not shown as a window.
    for (const ZControl* window = m_window; window; window = window->GetOwnerWindow()) {
        if (window->windowFlags.fixedOrigin)
            return false;
        if (!StateOf(*window).isShownAsWindow)
            break;
    }
    return true;
}

bool ZControl::IsWindowMaximized() const
{
    return HasNativeWindow() && GetNativeWindow(*this)->isMaximised();
}

void ZControl::Maximize()
{
    if (!HasNativeWindow() || !IsResizable() || IsWindowMaximized())
        return;
    ZWindowState& state = StateOf(*this);
    // A hidden window, or one in the middle of a layout, can't be maximised yet, so the wish is
    // only noted.
    if (!IsNativeWindowVisible() || state.runningLayouts) {
        state.maximizesWhenShown = true;
        return;
    }
    // Tracking and the hold on the mouse end first, because the window is about to change under
    // the cursor.
    state.tracking.reset();
    ReleaseMouse();
    GetNativeWindow(*this)->setMaximised(true);
}

void ZControl::Restore()
{
    // Cleared even without a native window, so that a maximising still waiting is called off too.
    StateOf(*this).maximizesWhenShown = false;
    if (!HasNativeWindow())
        return;
    ReleaseMouse();
    GetNativeWindow(*this)->setMaximised(false);
}
