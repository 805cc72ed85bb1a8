/*
 * Turns a control into a native window and runs that window from opening to closing.
 * MakeTopLevelWindow makes the control a root with a native window; ShowWindow and ShowModal then
 * show it through Open, and Close hides it, so that it can be shown again. Windows are linked by
 * the owner in their ZWindowState, and that chain decides which of them takes the input and which
 * close or return together. Handlers may delete or close a window on the way, so the longer
 * methods hold it by ZControlPtr and test that between steps.
 */
#include "gui/core/global_settings.h"
#include "gui/core/input_router.h"
#include "gui/core/native_window.h"
#include "gui/core/services.h"
#include "gui/core/styles.h"
#include "gui/core/windows.h"
#include <algorithm>

namespace window = platform::window;

// --- Making and owning ---

void ZControl::MakeTopLevelWindow(ZControl* owner, const ZString& title, const ZWindowOptions& options)
{
    constexpr ZSize LeastSize{16, 16};

    SetParent(nullptr);
    // The control must be a root by now, or DestroyNativeWindow returns at once. The windows it
    // owned are cancelled at the very end, since that runs handlers, which may delete even this
    // control.
    const auto orphans = DestroyNativeWindow();
    tabStop = false;
    m_isVisible = false;
    if (controlType != ZControlType::NoBackground && controlType != ZControlType::Menu)
        controlType = ZControlType::Window;
    if (m_captionType == ZCaptionType::None)
        m_captionType = ZCaptionType::Large;
    m_captionText = title;
    InvalidateMinimalSize();

    if (options.position.x > 0 || options.position.y > 0)
        SetPosition(options.position);
    if (options.size.width >= 2)
        m_size = {ScaleLength(options.size.width), ScaleLength(options.size.height)};
    m_size = MaxSize(m_size, LeastSize);
    // Comes before SetOwnerWindow, which can link the native windows only if this one exists.
    m_windowState->native = ZNativeWindowRecord::Create(*this, title, !options.isApplicationWindow);
    SetOwnerWindow(owner);
    CancelWindows(orphans);
}

void ZControl::MakePopupWindow(ZControl* owner)
{
    // Set first, because MakeTopLevelWindow keeps the Menu type but would turn Control into
    // Window. The caption is removed afterwards, because that call replaces None with Large.
    controlType = ZControlType::Menu;
    MakeTopLevelWindow(owner, {}, {.isApplicationWindow = false});
    m_captionType = ZCaptionType::None;
    windowFlags.closeOnDeactivate = windowFlags.activateOnHover = true;
    windowFlags.dragAreaOnly = windowFlags.moveToScreenCenter = windowFlags.autoSaveState = false;
    // Nothing marks a popup's grips, and its rows reach almost to its edges.
    windowFlags.resizeBorderWidth = 0;
    windowFlags.sizeGrip = false;
}

// Runs no handler, since parts of the tree may be destroyed already. Gives the windows that it owned: the caller
// cancels them once it has finished its own work.
std::vector<ZControlPtr<>> ZControl::DestroyNativeWindow()
{
    if (!IsRoot())
        return {};
    ZWindowState& state = *m_windowState;
    ZWindows::Get().EndLoop(*this, ZModal_Cancel);
    // Collected before the links are cut below, because GetOwnedWindows finds the windows by their
    // owner.
    const auto owned = GetOwnedWindows(*this);
    ReleaseMouse();
    // The record is out of the state before Detach runs, so HasNativeWindow is already false then.
    if (const auto native = std::exchange(state.native, nullptr))
        native->Detach();
    state.owner = nullptr;
    state.life = ZWindowLife::New;
    state.isShownAsWindow = state.isActive = false;
    state.tracking.reset();
    state.pointer.reset();

    for (ZControl* window : owned)
        StateOf(*window).owner = nullptr;
    return owned;
}

void CancelWindows(const std::vector<ZControlPtr<>>& windows)
{
    for (const ZControlPtr<>& window : windows)
        if (window)
            window->CancelOwnedModalLoops();
}

window::Window* GetNativeWindow(const ZControl& control)
{
    const auto& native = StateOf(control).native;
    return native ? &native->GetWindow() : nullptr;
}

bool ZControl::HasNativeWindow() const
{
    return StateOf(*this).native != nullptr;
}

void ZControl::SetOwnerWindow(ZControl* ownerControl)
{
    // Kept even where the owner is refused below: ShowModal watches this very control, not its
    // window.
    StateOf(*this).opener = ownerControl;
    ZControl* owner = ownerControl && ownerControl->HasNativeWindow() ? ownerControl->m_window : nullptr;
    // A window that belongs to this one can't own it: the owner links would form a ring, and the
    // loop in BelongsTo might never end.
    if (owner == GetOwnerWindow() || BelongsTo(owner, *m_window))
        return;
    StateOf(*this).owner = owner;
    if (HasNativeWindow())
        GetNativeWindow(*this)->setOwner(owner ? GetNativeWindow(*owner) : nullptr);
    if (m_window->windowFlags.embedInOwner)
        SetNativeParent(owner ? GetNativeWindow(*owner)->handle() : 0);
    if (owner)
        SetStyle(StateOf(*owner).style);
}

void ZControl::SetNativeParent(uintptr_t host)
{
    if (HasNativeWindow())
        GetNativeWindow(*this)->embed(
            host, ZGlobalSettings::Get().enablePluginKeyboardInput || !m_window->windowFlags.nonActivating);
}

ZControl* ZControl::GetOwnerWindow() const
{
    return StateOf(*this).owner;
}

bool BelongsTo(const ZControl* window, const ZControl& owner)
{
    while (window && window != &owner)
        window = window->GetOwnerWindow();
    return window;
}

std::vector<ZControlPtr<>> GetOwnedWindows(const ZControl& owner)
{
    // A list of its own, so that callers can go through it while handlers open or delete windows.
    // It holds the directly owned windows only, not those that they own in turn.
    std::vector<ZControlPtr<>> owned;
    for (ZControl* window : ZWindows::Get().GetWindows())
        if (window->GetOwnerWindow() == &owner)
            owned.push_back(window);
    return owned;
}

ZControl* ZControl::FindVisibleOwnedWindow() const
{
    // Looks below windows that aren't shown as such, too: a dialog that a tool window owns is
    // found from the main window.
    for (ZControl* owned : GetOwnedWindows(*m_window))
        if (ZControl* found
            = StateOf(*owned).isShownAsWindow && owned->IsShown() ? owned : owned->FindVisibleOwnedWindow())
            return found;
    return nullptr;
}

// The window that takes the input in this one's place; itself when nothing lies above it.
ZControl& ZControl::FindFrontWindow() const
{
    // While FlushMessagesOfThisWindow runs, windows outside the exclusive one give way to it.
    if (ZControl* exclusive = ZWindows::Get().exclusiveWindow; exclusive && !BelongsTo(m_window, *exclusive->m_window))
        return *exclusive->m_window;
    // A tool window first climbs to the window it accompanies; then the chain of shown windows is
    // followed to its top. If a main window owns dialog D, which owns dialog E, the answer is E
    // for all three. A tool window of the main window gets itself as long as no dialog is open.
    const ZControl* base = m_window;
    while (!StateOf(*base).isShownAsWindow && base->GetOwnerWindow())
        base = base->GetOwnerWindow();
    ZControl* front = m_window;
    while (ZControl* owned = base->FindVisibleOwnedWindow())
        base = front = owned;
    return *front;
}

bool ZControl::IsInputAllowed() const
{
    return &FindFrontWindow() == m_window;
}

// --- Showing ---

void ZControl::Open()
{
    const ZControlPtr root(m_window);
    const auto isStillWindow = [&] { return root && root->IsRoot() && root->HasNativeWindow(); };
    // A handler may also close the window again.
    const auto isOpening = [&] { return isStillWindow() && StateOf(*root).life == ZWindowLife::Opening; };
    if (!isStillWindow())
        return;
    // The layout may run handlers, and the first one reads the state file.
    root->RecalculateWindowLayout();
    if (!isStillWindow())
        return;
    root->m_isVisible = true;
    StateOf(*root).life = ZWindowLife::Opening;
    root->InvalidatePlace();

    if (!root->GetFocusedControl()) {
        // A nonActivating window becomes a tab stop, so that the window itself can take the focus.
        root->tabStop |= root->windowFlags.nonActivating;
        if (root->CanTakeFocus())
            ZInputRouter::SetFocus(*root, root);
        else
            ZInputRouter::MoveFocusAway(*root);
        if (!isOpening())
            return;
    }

    GetNativeWindow(*root)->show();
    if (std::exchange(StateOf(*root).maximizesWhenShown, false))
        root->Maximize();
    // Brings back the windows that Close has suspended with this one.
    if (isOpening())
        for (const ZControlPtr<>& owned : GetOwnedWindows(*root))
            if (owned && StateOf(*owned).life == ZWindowLife::Suspended)
                owned->Open();
    if (isOpening())
        root->Activate();
    if (isOpening())
        StateOf(*root).life = ZWindowLife::Open;
}

void ZControl::Activate()
{
    if (!HasNativeWindow())
        return;
    // The front window is the one to activate, so a dialog above this window comes up in its
    // place.
    const ZControlPtr front(&FindFrontWindow());
    // Another window's press won't see its release.
    for (ZControl* other : ZWindows::Get().GetWindows())
        if (other != front && GetNativeWindow(*other) == window::capturingWindow()) {
            ZInputRouter::LoseMouse(*other);
            break;
        }
    if (front && front->HasNativeWindow() && !front->IsNativeWindowActive())
        GetNativeWindow(*front)->activate();

    // A window below a dialog has nothing under the pointer.
    if (ZControl* owner = front ? front->GetOwnerWindow() : nullptr)
        owner->UpdateHoverAtCursor();
}

void ZControl::ShowWindow()
{
    if (!HasNativeWindow())
        return;
    StateOf(*this).isShownAsWindow = true;
    // The Cancel of an earlier showing would otherwise make Close skip the state file when
    // saveOnlyWhenAccepted is set.
    StateOf(*this).modalResult = ZModal_None;
    Open();
}

int32_t ZControl::ShowModal()
{
    if (!HasNativeWindow() || ZWindows::Get().refusesModalWindows)
        return ZModal_Cancel;
    const ZControlPtr root(m_window);
    const ZControlPtr opener = StateOf(*this).opener;
    // Tells an opener that has died from one that never was.
    const bool hadOpener = opener;
    ZWindows::Loop loop{m_window};
    ZWindows::Get().RunLoop(loop, [&] { ZControl::ShowWindow(); });

    if (root && root->IsRoot()) {
        // Stored before Close, which decides by it whether to save.
        StateOf(*root).modalResult = loop.result;
        // Taken now, since Close may destroy root and with it the link.
        const ZControlPtr owner(root->GetOwnerWindow());
        root->Close();
        if (owner) {
            StateOf(*owner).modalResult = ZModal_None;
            owner->Activate();
        }
    }
    // An answer would make the opener's code go on with a control that is gone.
    return hadOpener && !opener ? ZModal_Cancel : loop.result;
}

bool ZControl::IsNativeWindowVisible() const
{
    return HasNativeWindow() && GetNativeWindow(*this)->isVisible();
}

bool ZControl::IsNativeWindowActive() const
{
    return HasNativeWindow() && window::activeWindow() == GetNativeWindow(*this);
}

// --- Ending ---

int32_t ZControl::GetModalResult() const
{
    return StateOf(*this).modalResult;
}

bool ZControl::IsModal() const
{
    return std::ranges::any_of(ZWindows::Get().m_loops,
        [&](const ZWindows::Loop* loop) { return loop->window == m_window && !loop->isEnded; });
}

void ZControl::EndModal(int32_t result)
{
    // If a loop was ended, ShowModal closes the window once RunLoop returns; only a window without
    // one is closed here.
    if (!HasNativeWindow() || ZWindows::Get().EndLoop(*m_window, result))
        return;
    StateOf(*this).modalResult = result;
    CloseWindow();
}

void ZControl::CancelOwnedModalLoops()
{
    // Works from the deepest owned window up. Visible windows without a loop are closed too, since
    // EndModal falls back to CloseWindow.
    const ZControlPtr root(m_window);
    CancelWindows(GetOwnedWindows(*m_window));
    if (root && root->m_isVisible)
        root->ZControl::EndModal(ZModal_Cancel);
}

void ZControl::CloseWindow()
{
    const ZControlPtr root(m_window);
    // Unlike Close, this also posts OnClosed for each owned window that is visible.
    for (const ZControlPtr<>& owned : GetOwnedWindows(*m_window))
        if (owned)
            owned->CloseWindow();
    if (!root || !root->m_isVisible || !root->HasNativeWindow())
        return;
    // Hiding the active window activates its owner.
    root->Close();
    if (root)
        root->PostActivationEvent();
}

void ZControl::Close()
{
    using namespace std::chrono_literals;
    const ZControlPtr root(m_window);
    const auto isStillWindow = [&] { return root && root->IsRoot() && root->HasNativeWindow(); };
    if (!isStillWindow())
        return;
    ZWindowState& state = StateOf(*root);
    ZWindows::Get().EndLoop(*root, ZModal_Cancel);
    state.isShownAsWindow = false;
    state.life = std::min(state.life, ZWindowLife::Closed);
    // A second call, such as one from a handler below, ends here, so the state is saved once.
    if (!std::exchange(root->m_isVisible, false))
        return;

    const ZWindowFlags& flags = root->windowFlags;
    // None counts as accepted: ShowWindow sets it, and a window that is simply closed still has
    // it. ZModal_Yes doesn't count.
    const bool isAccepted = state.modalResult == ZModal_None || state.modalResult == ZModal_Ok;
    if (flags.autoSaveState && (isAccepted || !flags.saveOnlyWhenAccepted))
        root->SaveStateToFile();

    for (const ZControlPtr<>& owned : GetOwnedWindows(*root)) {
        if (!owned)
            continue;
        // A tool window comes back with its owner; a dialog or a menu doesn't.
        const ZWindowState& ownedState = StateOf(*owned);
        // Must be read before Close, which takes the life down to Closed.
        const bool comesBack = ownedState.life >= ZWindowLife::Suspended && !ownedState.isShownAsWindow
            && !owned->windowFlags.closeOnDeactivate;
        owned->Close();
        if (owned && comesBack)
            StateOf(*owned).life = ZWindowLife::Suspended;
    }
    if (isStillWindow()) {
        StateOf(*root).pointer.reset();
        ZInputRouter::LoseMouse(*root);
    }
    ZWindows::Get().m_pressesAllowedFrom = window::Clock::now() + 100ms;
    if (isStillWindow())
        GetNativeWindow(*root)->hide();
    if (isStillWindow())
        root->NotifyHidden();
}

bool ZControl::QueryClose()
{
    const auto& ask = ZGuiServices::Get().askYesNo;
    // A refusal ends here, before anything is saved.
    if (windowFlags.confirmClose && ask && !ask(this, "Are you sure you want to close the application?"))
        return false;
    return SaveWorkOrAsk();
}

void ZControl::PostActivationEvent()
{
    OnClosed.Post({this});
}

// --- Long operations ---

void ZControl::PumpMessages()
{
    if (HasNativeWindow())
        window::pump();
}

void ZControl::FlushMessagesOfThisWindow()
{
    if (!HasNativeWindow())
        return;
    const ZControlPtr root(m_window);
    ZWindows& windows = ZWindows::Get();
    // The former exclusive window is put back at the end, so calls can nest. It is held by
    // ZControlPtr because it may die meanwhile.
    const ZControlPtr outer = std::exchange(windows.exclusiveWindow, root);
    windows.RunPostedEventsAndPaint();
    if (root && root->HasNativeWindow())
        window::pumpFor(*GetNativeWindow(*root));
    windows.exclusiveWindow = outer;
}

void ZControl::SetWindowIcon(const ZBitmap& icon)
{
    // setIcon gets the pixels as 32-bit values, so a bitmap of palette indices is converted first.
    if (icon.IsPalettised())
        return SetWindowIcon(icon.InTrueColor());
    if (HasNativeWindow() && !icon.IsEmpty())
        GetNativeWindow(*this)->setIcon(
            {reinterpret_cast<const uint32_t*>(icon.GetPixels()), icon.GetWidth(), icon.GetHeight()});
}
