/*
 * Carries desktop events into a tree of controls and brings the tree's picture back to the
 * desktop. Invalid rectangles gather in m_invalid until InvalidateWindow hands them to the
 * desktop; its Paint event comes back through OnEvent to Paint, which draws the tree inside each
 * rectangle between the target's BeginFrame and EndFrame. A call into the tree may run a handler
 * that deletes the window and detaches the record, so m_root is tested again after such calls. The
 * event handler's locked pointer keeps the record itself alive until the event is done.
 */
#include "gui/core/native_window.h"
#include "data/file/file.h"
#include "foundation/text/exception.h"
#include "gui/core/global_settings.h"
#include "gui/core/input_router.h"
#include "gui/core/styles.h"
#include "gui/core/windows.h"
#include "runtime/log.h"
#include "runtime/module.h"
#include <algorithm>
#include <map>

namespace window = platform::window;
using window::Clock;

// --- ZInvalidRegion ---

static int64_t AreaOf(const ZRect& rect)
{
    // Widened before the multiplication: 50000 by 50000 is 2,500,000,000, which a signed 32-bit
    // product can't hold.
    return int64_t(rect.Width()) * rect.Height();
}

// Merges the new rectangle with the stored one that wastes the least area, and tries again with
// the union, which may now swallow others. Two 10 by 10 squares side by side unite to 200 pixels,
// waste nothing and become one. With a gap of 20 between them the union has 400, of which 200 are
// waste, so they stay apart.
void ZInvalidRegion::Add(ZRect rect)
{
    // Each rectangle costs a walk over the tree.
    constexpr size_t MaxRects = 12;

    while (!m_rects.empty()) {
        const auto waste
            = [&](const ZRect& other) { return AreaOf(rect.United(other)) - AreaOf(rect) - AreaOf(other); };
        const auto nearest = std::ranges::min_element(m_rects, {}, waste);
        // Overlapping rectangles have a negative waste and merge too. Once the list is full, the
        // nearest is merged whatever it wastes, so the list doesn't grow beyond MaxRects.
        if (waste(*nearest) > 0 && m_rects.size() < MaxRects)
            break;
        rect = rect.United(*nearest);
        m_rects.erase(nearest);
    }
    m_rects.push_back(rect);
}

// --- Life ---

std::shared_ptr<ZNativeWindowRecord> ZNativeWindowRecord::Create(ZControl& root, const ZString& title, bool isPopup)
{
    // Without a display the result is null and no error is shown, unlike the failure to open a
    // window below.
    if (!window::hasDisplay())
        return nullptr;
    auto record = std::make_shared<ZNativeWindowRecord>();
    const bool wantsOpenGl = WantsOpenGl();
    // The record owns the window and the window keeps the handler, so a shared pointer in the
    // handler would keep the record alive for good.
    record->m_window = window::Window::open({
        .title = title.ToStoredUtf8(),
        .area = ToNative(RectAt(root.GetPosition(), root.GetSize())),
        .isPopup = isPopup,
        .wantsOpenGl = wantsOpenGl,
        .onEvent =
            [weak = std::weak_ptr(record)](const Event& event) {
                // Events that come before Create has set m_root, or after Detach has cleared it,
                // are dropped here. The handlers below can therefore start with a valid root.
                if (const auto self = weak.lock(); self && self->m_root)
                    Guard("ZWindowProc (messages)", [&] { self->OnEvent(event); });
            },
    });
    if (!record->m_window) {
        if (!IsFatalErrorShown())
            ShowFatalError("Sorry, your system is out of resources.\n\nInformation: Could not create a window.");
        return nullptr;
    }
    // The target must exist before m_root is set, since from then on a Paint event gets through
    // and uses it untested.
    record->m_target = CreatePaintTarget(*record->m_window);
    record->m_root = &root;
    if (wantsOpenGl && !record->m_window->hasOpenGl()) {
        // With 0, WantsOpenGl says no for later windows, so they don't fail and report the same
        // again.
        ZGlobalSettings::Get().gpu = 0;
        // The text is copied before the message opens, because the window may be gone when that
        // loop ends.
        const ZString error = "Error creating OpenGL context. " + ZString::FromUtf8(record->m_window->openGlError());
        WriteToLog("OpenGL is not available, windows are drawn in software: " + error + "\n");
        // It runs a loop, in which this window gets events already.
        ShowFatalError("Sorry, your system is out of GPU resources. The software will switch to CPU emulated mode. "
                       "Please consider buying a modern graphics card. If this occurs commonly, use software settings "
                       "to disable GPU acceleration permanently.\n\nInformation: "
            + error);
    }
    return record;
}

void ZNativeWindowRecord::Detach()
{
    // Cleared first, so that events which arrive while the window is being destroyed are dropped.
    m_root = nullptr;
    // A paint that deleted its window still needs the drawer; its end releases the record.
    if (m_isPainting)
        return;
    // The target refers to the window, so it goes first.
    m_target = nullptr;
    m_window = nullptr;
}

void ZNativeWindowRecord::SetSizeLimits(ZSize least, ZSize most)
{
    if (least == m_leastSize && most == m_mostSize)
        return;
    // Stored before the desktop is told: OnResized compares with these limits, and a resize caused
    // by the call must meet the new ones.
    m_leastSize = least;
    m_mostSize = most;
    m_window->setSizeLimits({least.width, least.height}, {most.width, most.height});
}

// --- Painting ---

void ZNativeWindowRecord::Invalidate(const ZRect& rect)
{
    if (rect.IsEmpty())
        return;
    ZWindows::Get().RequestTick();
    // A clip that is one pixel wide or high would draw no smooth line, and cut a hole into a curve.
    m_invalid.Add({rect.left, rect.top, std::max(rect.right, rect.left + 1), std::max(rect.bottom, rect.top + 1)});
}

void ZNativeWindowRecord::InvalidateWindow()
{
    // The layout comes first because it may invalidate more, and it runs for a window that isn't
    // on the screen as well. It may also delete the window, hence the test that follows.
    if (m_root && m_root->IsVisible() && StateOf(*m_root).needsLayout)
        m_root->UpdateLayout();
    if (!m_root || !m_window->isVisible())
        return;
    // The rectangles stay in m_invalid; Paint takes them out once it has a drawer.
    for (const ZRect& rect : m_invalid.GetRects())
        m_window->invalidate(ToNative(rect));
    // A new shade needs the whole window shown again but no control repainted, so the area goes to
    // the desktop and not into m_invalid.
    if (GetShade() != m_shownShade)
        m_window->invalidate(ToNative(m_root->GetRect()));
}

// A window is shaded while it is inactive though it takes keys, or while a window that it owns is
// visible. Windows that take no keys are not shaded for being inactive. The default colour stands
// for no shade.
ZColor ZNativeWindowRecord::GetShade() const
{
    // A menu and its sub-menu are in use together, though only one of them is active.
    if (!m_root || !m_window->hasOpenGl() || m_root->controlType == ZControlType::Menu)
        return {};
    const bool isShaded = (!StateOf(*m_root).isActive && m_window->takesKeys()) || m_root->FindVisibleOwnedWindow();
    return isShaded ? m_root->GetStyle().GetWindowShade() : ZColor{};
}

void ZNativeWindowRecord::PaintNow()
{
    InvalidateWindow();
    if (m_root && m_window->isVisible())
        m_window->paintNow();
}

// Calls Paint directly and not through the desktop, so it doesn't depend on the window being
// visible. The whole rectangle is invalidated because an intact frame would otherwise repaint just
// the pending parts. When Paint has to turn back, the picture is left as it was.
void ZNativeWindowRecord::PaintInto(ZBitmap& picture)
{
    InvalidateWindow();
    if (!m_root)
        return;
    Invalidate(m_root->GetRect());
    Paint({}, &picture);
}

// The exposed area must be shown again, the invalid region must be painted again, and the two are
// independent: if the frame is intact and nothing is invalid, no control paints and the last frame
// is merely shown once more.
void ZNativeWindowRecord::Paint(const ZRect& exposed, ZBitmap* picture)
{
    // A loop inside a paint: the next tick tries again.
    if (m_isPainting || StateOf(*m_root).runningLayouts) {
        Invalidate(exposed);
        return;
    }
    const ZRect whole = m_root->GetRect();
    // An empty window gets the default frame, whose drawer is null. Returning at that point leaves
    // m_invalid untouched for a later paint.
    const ZPaintTarget::Frame frame = whole.IsEmpty() ? ZPaintTarget::Frame{} : m_target->BeginFrame(SizeOf(whole));
    if (!frame.drawer)
        return;
    if (!frame.isIntact)
        m_invalid.Add(whole);

    // What is invalidated from here on waits for the next frame.
    const ZInvalidRegion region = std::exchange(m_invalid, {});
    ZRect shown = exposed;
    // While this is set, a nested Paint puts its area off and Detach leaves the target and the
    // window in place for the rest of this frame.
    m_isPainting = true;
    for (const ZRect& rect : region.GetRects()) {
        const ZRect area = rect.Intersected(whole);
        // A control may have deleted the window while painting an earlier rectangle. The remaining
        // ones are then skipped, but the frame that was begun is still ended.
        if (!m_root || area.IsEmpty())
            continue;
        shown = shown.United(area);
        // The old pixels are replaced with black first; otherwise translucent controls would blend
        // with what the last frame left there.
        if (m_root->controlType == ZControlType::NoBackground) {
            frame.drawer->SetClipRect(area);
            frame.drawer->FillRectangle(area, ZColor::Rgb(0, 0, 0), ZBlendMode::Copy);
        }
        // An exception that got past here would leave m_isPainting set, and each later Paint would
        // just put its area off.
        Guard("ZControl::PerformPaintDispatch", [&] { m_root->PaintTree(*frame.drawer, area); });
    }
    m_isPainting = false;
    // Kept so that InvalidateWindow can tell when the shade on the screen is out of date.
    m_shownShade = GetShade();
    m_target->EndFrame(shown, m_shownShade, picture);
    m_lastPaint = Clock::now();
}

// --- Events ---

void ZNativeWindowRecord::OnEvent(const Event& event)
{
    using enum Event::Type;
    if (event.type == ButtonDown || event.type == TouchDown) {
        const ZPoint position = FromNative(event.position);
        // This comes before any activation, so a repeated press whose target is gone neither
        // activates the window nor reaches a control.
        if (!event.isRepeated)
            m_firstPress = {m_root->FindDeepestChildAt(position), m_root->ToScreen(position)};
        else if (m_firstPress.IsReplaced())
            return;
        if (m_window->isEmbedded())
            ActivateByPress(position);
        // Activation runs handlers, which may have deleted the window.
        if (!m_root)
            return;
    }
    // Cases that return here are done; those that break are input and go on to the quick answer at
    // the end.
    switch (event.type) {
    // Needs "this->", since the using declaration above makes plain Paint the event type.
    case Paint: return this->Paint(FromNative(event.area));
    case Close: return OnCloseRequest();
    // Set directly, because the desktop has already moved the window.
    case Moved: m_root->m_position = FromNative(event.area.position()); return;
    case Resized: return OnResized(FromNative(event.area));
    case Activated:
    case Deactivated: return OnActivation(event);
    case FilesDropped: return OnFiles(event);
    case ButtonDown:
    case ButtonUp:
    case PointerMoved:
    case Wheel: OnMouse(event); break;
    case PointerLeft:
        StateOf(*m_root).pointer.reset();
        m_root->UpdateHoverAtCursor();
        break;
    case CaptureLost: ZInputRouter::LoseMouse(*m_root); break;
    case KeyDown:
    case KeyUp:
    case Character: OnKey(event); break;
    case TouchDown:
    case TouchMoved:
    case TouchUp:
        // Just new touches are refused. Moves and releases of fingers that are already down still
        // pass, so that a touch that has begun can also end.
        if (event.type != TouchDown
            || (m_root->IsInputAllowed() && Clock::now() >= ZWindows::Get().m_pressesAllowedFrom))
            m_touch.Handle(*m_root, event);
        break;
    }
    // The answer to input needn't wait for the tick. A typed character is answered at once, with all that its posted
    // events do; the rest, as long as the frame rate allows one more frame.
    if (event.type == Character || event.type == KeyDown)
        platform::main_thread::post([] { ZWindows::Get().RunPostedEventsAndPaint(); });
    else if (Clock::now() - m_lastPaint >= ZWindows::Get().m_tickInterval)
        InvalidateWindow();
}

void ZNativeWindowRecord::OnResized(const ZRect& area)
{
    // Nothing to do when the tree already has this size, as after a resize of its own.
    if (SizeOf(area) == m_root->GetSize())
        return;
    // A size that the limits would change is noted as dictated by the desktop. With at most 800 by
    // 600, an area of 1000 by 600 is cut to 800 by 600, differs from what came, and is noted.
    if (StateOf(*m_root).IsLaidOut() && SizeOf(area) != MinSize(MaxSize(SizeOf(area), m_leastSize), m_mostSize))
        StateOf(*m_root).dictatedSize = SizeOf(area);
    // A collapsed window follows the width but keeps its stored height, which the height of the
    // collapsed window must not overwrite.
    m_root->m_size = {area.Width(), m_root->IsCollapsed() ? m_root->m_size.height : area.Height()};
    if (StateOf(*m_root).IsLaidOut())
        m_root->LayOutWindow(ZControl::WindowSize::Imposed);
}

void ZNativeWindowRecord::OnCloseRequest()
{
    // As with a click into the window, an open menu or list ends.
    if (const ZControl& front = m_root->FindFrontWindow(); &front != m_root && front.windowFlags.closeOnDeactivate)
        m_window->activate();
    if (!m_root)
        return;
    // QueryClose is asked only if input is allowed, and may itself delete the window, hence the
    // second test of m_root.
    if (!m_root->IsInputAllowed() || !m_root->QueryClose() || !m_root)
        return;
    if (!ZWindows::Get().EndLoop(*m_root, ZModal_None))
        m_root->CancelOwnedModalLoops();
}

// The desktop activates all other windows itself.
void ZNativeWindowRecord::ActivateByPress(ZPoint position)
{
    // A window in front, such as a dialog, is activated in place of this one. If it closes on
    // deactivation it doesn't count, and activating this window ends it. Controls with
    // inputWhenInactive take the press without any activation.
    ZControl& front = m_root->FindFrontWindow();
    if (&front != m_root && !front.windowFlags.closeOnDeactivate)
        front.Activate();
    else if (!m_root->FindDeepestChildAt(position).inputWhenInactive)
        m_window->activate();
}

// For each key that is down, the window that got it.
static std::map<ZKey, ZControlPtr<>>& GetHeldKeys()
{
    // One map serves all windows, since a key may go down in one and come up in another. It is
    // never destroyed, so the order of destruction at exit doesn't matter.
    static auto& keys = *new std::map<ZKey, ZControlPtr<>>;
    return keys;
}

void ZNativeWindowRecord::OnActivation(const Event& event)
{
    const bool isActivated = event.type == Event::Type::Activated;
    // Another program gets the releases.
    if (!event.other)
        GetHeldKeys().clear();
    // The window in front gets the activation instead, and the state of this one stays as it is.
    if (ZControl& front = m_root->FindFrontWindow(); isActivated && &front != m_root)
        return front.Activate();
    if (isActivated == StateOf(*m_root).isActive)
        return;

    ZInputEvent input{.kind = ZInput::ActivationChanged, .isActivated = isActivated};
    // Translates the desktop's window into the control that belongs to it.
    for (ZControl* window : ZWindows::Get().GetWindows())
        if (GetNativeWindow(*window) == event.other)
            input.other = window;
    // The tree hears of both changes; the keyboard event follows for an activation alone, and if
    // the window has survived the first.
    m_root->DispatchMouseEvent(input);
    if (m_root && isActivated)
        m_root->ProcessKeyboardEvent({.kind = ZInput::WindowActivated, .isActivated = true});
}

ZPressTarget::ZPressTarget(ZControl& control, ZPoint screenPosition)
    : m_control(&control)
    , m_position(screenPosition)
    , m_command(control.GetCommandText())
{
}

// Subtracting the control's screen origin gives the press in the control's present coordinates. A
// press at (110, 60) on a control at (100, 50) lies at (10, 10); once the control has scrolled up
// to (100, 20) it lies at (10, 40), outside a height of 20. A target that was never set counts as
// replaced.
bool ZPressTarget::IsReplaced() const
{
    const ZControl* control = m_control;
    return !control || !control->IsShownUpToRoot() || !control->GetRect().Contains(m_position - control->ToScreen({}))
        || control->GetCommandText() != m_command;
}

void ZNativeWindowRecord::OnMouse(const Event& event)
{
    using enum Event::Type;
    ZInputEvent input{ZInput::Move, FromNative(event.position), event.modifiers};
    ZWindowState& state = StateOf(*m_root);
    // Kept in screen coordinates, and updated even if the input is then refused.
    state.pointer = m_root->GetPosition() + input.position;
    state.isTouched = false;
    if (!ZWindows::Get().m_isMouseEnabled || !m_root->IsInputAllowed()) {
        ZInputRouter::LoseMouse(*m_root);
        if (m_root)
            ZInputRouter::UpdateCursor(*m_root);
        return;
    }
    // For a while presses and wheel turns are ignored, but moves and releases still get through.
    if ((event.type == ButtonDown || event.type == Wheel) && Clock::now() < ZWindows::Get().m_pressesAllowedFrom)
        return;
    // A press ends a drag, and so does a release that none of our windows saw.
    if (event.type == ButtonDown || (event.type == PointerMoved && !(event.modifiers & ZModifier::LeftButton)))
        ZInputRouter::CancelDrag();
    // Ending the drag may have deleted the window, and so may the activation.
    if (m_root && m_root->windowFlags.activateOnHover && !StateOf(*m_root).isActive)
        m_root->Activate();
    if (!m_root)
        return;

    if (event.type == Wheel) {
        input.kind = ZInput::Wheel;
        input.value = event.wheel;
    } else if (event.type == ButtonUp) {
        input.kind = ForButton(ZInput::LeftUp, event.button);
    } else if (event.type == ButtonDown) {
        input.kind = ForButton(ZInput::LeftDoubleClick, event.button);
        // The double click is offered first. If nothing takes it, the same press goes on as a
        // plain one, so quick clicks on an ordinary button all count.
        if (event.isDoubleClick && (m_root->DispatchMouseEvent(input) || !m_root))
            return;
        input.kind = ForButton(ZInput::LeftDown, event.button);
    }
    m_root->DispatchMouseEvent(input);
}

void ZNativeWindowRecord::OnKey(const Event& event)
{
    ZInputEvent input{ZInput::Character, FromNative(event.position), event.modifiers, event.key};
    const bool isAllowed = ZWindows::Get().m_areKeysEnabled && m_root->IsInputAllowed();
    if (event.type == Event::Type::Character) {
        input.character = event.character;
        if (isAllowed)
            m_root->DispatchMouseEvent(input);
        return;
    }

    // The key that closed a menu or a dialog must not go on to act in the window below it.
    auto& heldKeys = GetHeldKeys();
    const auto held = heldKeys.find(event.key);
    input.isRepeat = held != heldKeys.end();
    // Must be worked out before the erase below, which makes the iterator invalid.
    const bool isOurs = input.isRepeat && held->second == m_root;
    if (event.type == Event::Type::KeyUp) {
        // Forgotten whichever window sees the release, but passed on only to the window that got
        // the press, even if input is no longer allowed there.
        heldKeys.erase(event.key);
        if (!isOurs)
            return;
        input.kind = ZInput::KeyUp;
        input.isRepeat = false;
    } else {
        const bool mayClose = event.key == ZKey::Return || event.key == ZKey::Escape || event.key == ZKey::Space;
        // If Return closes a dialog and stays down, its next repeat arrives in the window below.
        // The key is held but not by this window, so it is dropped. A held arrow key goes through
        // and belongs to this window from then on.
        if (!isAllowed || (input.isRepeat && !isOurs && mayClose))
            return;
        // Recorded before the dispatch, which may delete the window.
        heldKeys[event.key] = m_root;
        input.kind = ZInput::KeyDown;
    }
    m_root->DispatchMouseEvent(input);
}

void ZNativeWindowRecord::OnFiles(const Event& event)
{
    ZStringArray files;
    for (const std::string& file : event.files)
        files.push_back(ZFile::NormalizePath(ZString::FromFileName(file)));
    if (m_root->IsInputAllowed())
        ZInputRouter::AcceptFilesAt(*m_root, files, FromNative(event.position));
}
