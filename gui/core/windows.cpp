/*
 * Holds what the program's windows share: the timer, the nested message loops, the styles, the
 * current popup and the repaints asked for by other threads. Start has to come first and Stop
 * undoes it. On each tick the timer runs the handlers of OnTick, then the posted events, and then
 * repaints; with nothing to do it slows down until RequestTick wakes it. Loops lie on a stack,
 * with the innermost last. Roots are walked through pointers that turn null, because a handler may
 * delete a window on the way.
 */
#include "gui/core/windows.h"
#include "data/tree/xml_item.h"
#include "foundation/text/exception.h"
#include "gui/core/global_settings.h"
#include "gui/core/input_router.h"
#include "gui/core/native_window.h"
#include "gui/core/services.h"
#include "gui/core/styles.h"
#include "platform/system.h"
#include "runtime/module.h"
#include <algorithm>

namespace window = platform::window;

ZWindows::ZWindows()
{
    m_timer.OnTick.AddHandler(this, &ZWindows::OnTimer);
}

ZWindows& ZWindows::Get()
{
    // Never destroyed, so that objects which die at the program's end can still call it.
    static ZWindows& windows = *new ZWindows;
    return windows;
}

// --- Start and stop ---

static bool ShowFatalErrorBox(const ZString& message)
{
    // A box needs the main thread, a service that shows it and a display. False tells the caller
    // that none was shown.
    if (!platform::main_thread::isMainThread() || !ZGuiServices::Get().showError || !window::hasDisplay())
        return false;
    return Attempt("ShowFatalError", [&] { ShowGuiError(ZWindows::Get().GetForegroundControl(), message); });
}

void ZWindows::Start(std::shared_ptr<ZStyles> style)
{
    ZGlobalSettings& settings = ZGlobalSettings::Get();
    // Loaded first: the display scale and the timer's interval depend on the settings.
    settings.Load();
    style->SetDisplayScale(settings.hdpi ? window::displayScale() : 1);
    m_style = std::move(style);
    m_styles = {m_style};
    SetFatalErrorBox(ShowFatalErrorBox);
    // A posted event has to end the timer's rest, or it could wait for the slow interval.
    ZEventQueue::SetWaker([] { Get().RequestTick(); });
    StartTimer();
}

void ZWindows::StartTimer()
{
    const int32_t fps = ZGlobalSettings::Get().fps;
    // A rate below 1 is replaced by the default. 60 gives 1000 / 60 = 16 ms; above 1000 the
    // division gives 0, which is raised to 1 ms.
    m_tickInterval = std::chrono::milliseconds(std::max(1000 / (fps < 1 ? ZGlobalSettings().fps : fps), 1));
    m_isResting = false;
    m_timer.Start(int32_t(m_tickInterval.count()));
}

void ZWindows::Stop()
{
    if (!IsStarted())
        return;
    SetFatalErrorBox(nullptr);
    // Detached before the windows close, so that events posted on the way don't start the timer
    // again.
    ZEventQueue::SetWaker(nullptr);
    m_isResting = false;
    m_timer.Stop();
    Guard("ZWindowsModule::CloseZWindows", [&] {
        SetPopup(nullptr);
        for (const ZControlPtr<>& root : GetRoots())
            if (root)
                root->CloseWindow();
    });
    for (const ZControlPtr<>& root : GetRoots())
        if (root && root->IsRoot()) {
            // A second pass, after each window had its chance to close normally: whatever is left
            // loses its native window and its style before the shared style is released.
            root->DestroyNativeWindow();
            root->DetachStyle();
        }
    m_style = nullptr;
    m_dragSource = exclusiveWindow = nullptr;
    m_isWaiting = false;
}

void ZWindows::SaveGlobalSettings()
{
    ZGlobalSettings::Get().Save();
    // Starts the timer anew so that a changed frame rate takes effect at once.
    if (IsStarted())
        StartTimer();
}

// --- Style ---

ZStyles& ZWindows::GetStyle() const
{
    // Also the case after Stop, which releases the style.
    if (!m_style)
        throw ZException("Style resources have not been loaded.");
    return *m_style;
}

void ZWindows::UpdateStyle()
{
    for (const ZControlPtr<>& root : GetRoots())
        Guard("ZWindows::UpdateStyle", [&] {
            if (root)
                root->OnStyleChanged();
            // Asked again, since OnStyleChanged may have deleted the root.
            if (root)
                root->RequestLayout();
        });
}

// The settings as text serve as the key by which two styles are compared.
static ZString WriteSettings(const ZStyles& style)
{
    ZXmlItem tree;
    style.WriteSettings(tree);
    return tree.SaveToText();
}

// Gives windows with equal settings the same style object: the settings are applied to a clone,
// and the clone is dropped if a living style already writes the same text.
std::shared_ptr<ZStyles> ZWindows::GetStyleForSettings(const ZXmlItem& settings)
{
    auto style = GetStyle().Clone();
    style->ApplySettings(settings);
    // Must come before the search, which dereferences what lock returns.
    std::erase_if(m_styles, &std::weak_ptr<ZStyles>::expired);
    for (const auto& other : m_styles)
        if (auto known = other.lock(); WriteSettings(*known) == WriteSettings(*style))
            return known;
    m_styles.push_back(style);
    return style;
}

// Gives a style that can be changed without affecting other holders: the same one if just the
// windows and one more reference hold it, otherwise a copy. With two windows and the caller, 3 - 2
// = 1 and it is kept; if the program holds it too, 4 - 2 = 2 and it is cloned.
std::shared_ptr<ZStyles> ZWindows::ReleaseStyle(const std::shared_ptr<ZStyles>& style)
{
    const auto users
        = std::ranges::count_if(m_roots, [&](const ZControl* root) { return StateOf(*root).style == style; });
    if (style.use_count() - users <= 1)
        return style;
    auto copy = style->Clone();
    m_styles.push_back(copy);
    return copy;
}

// --- Windows ---

std::vector<ZControl*> ZWindows::GetWindows() const
{
    std::vector<ZControl*> windows;
    std::ranges::copy_if(m_roots, std::back_inserter(windows), &ZControl::HasNativeWindow);
    return windows;
}

bool ZWindows::AnyWindowVisible() const
{
    return std::ranges::any_of(m_roots, &ZControl::IsNativeWindowVisible);
}

ZControl* ZWindows::GetForegroundControl() const
{
    const auto found = std::ranges::find_if(m_roots, &ZControl::IsNativeWindowActive);
    return found == m_roots.end() ? nullptr : *found;
}

ZControl* ZWindows::GetLastActiveWindow() const
{
    ZControl* last = nullptr;
    for (ZControl* window : GetWindows())
        if (window->IsVisible() && !window->windowFlags.closeOnDeactivate
            && (!last || StateOf(*window).activation >= StateOf(*last).activation))
            last = window;
    return last;
}

void ZWindows::CancelAll()
{
    for (const ZControlPtr<>& window : GetRoots())
        if (window && window->HasNativeWindow())
            window->CancelOwnedModalLoops();
}

void ZWindows::SetPopup(ZControl* popup)
{
    // The new popup is entered before the old one closes, so that a handler which asks during the
    // closing finds the new one. Setting the same popup again must not close it.
    const ZControlPtr old = std::exchange(m_popup, popup);
    if (!old || old == popup)
        return;
    if (old->IsRoot())
        old->Close();
    delete old.Get();
}

// The waiting repaints hold bare pointers, so a control has to be forgotten before it dies.
void ZWindows::ForgetControl(const ZControl& control)
{
    const std::lock_guard lock(m_invalidationMutex);
    std::erase_if(m_invalidations, [&](const Invalidation& entry) { return entry.control == &control; });
}

void ZWindows::SetWaiting(bool isWaiting)
{
    m_isWaiting = isWaiting;
    if (AnyWindowVisible())
        window::setCursor(isWaiting ? ZCursor::Wait : ZCursor::Arrow);
    for (const ZControlPtr<>& root : GetRoots())
        if (root && root->IsRoot())
            ZInputRouter::UpdateCursor(*root);
}

// --- Loops ---

void ZWindows::RunLoop(Loop& loop, const std::function<void()>& start)
{
    // Undoes the changes in its destructor, so also when start or the loop throws. The outer
    // exclusive window is held by a pointer that turns null if it dies meanwhile.
    struct Scope {
        ~Scope()
        {
            windows.m_loops.pop_back();
            windows.exclusiveWindow = outerExclusive;
            if (wasWaiting)
                windows.BeginWaitCursor();
        }
        ZWindows& windows;
        const ZControlPtr<> outerExclusive;
        const bool wasWaiting;
    };
    m_loops.push_back(&loop);
    const Scope scope{*this, std::exchange(exclusiveWindow, nullptr), m_isWaiting};
    // While a dialog is open, it is the program that waits for the user.
    if (m_isWaiting)
        EndWaitCursor();
    start();
    // The loop may have ended during start already, as when a window is closed while it opens.
    if (!loop.isEnded)
        window::pumpUntil([&] { return loop.isEnded; });
}

bool ZWindows::EndLoop(const ZControl& root, int32_t result)
{
    bool hasLoop = false;
    for (Loop* loop : m_loops)
        if (loop->window == &root) {
            hasLoop = true;
            // The first result counts: after EndModal(7), an EndModal(8) changes nothing.
            if (!std::exchange(loop->isEnded, true))
                loop->result = StateOf(root).modalResult = result;
            // Another window may get the address of one that dies.
            if (!ZControlPtr(const_cast<ZControl*>(&root)))
                loop->window = nullptr;
        }
    return hasLoop;
}

void ZWindows::RunMainLoop()
{
    // Belongs to no window, so EndLoop doesn't find it; PostQuit ends it.
    Loop loop;
    RunLoop(loop, [] { });
}

void ZWindows::PostQuit()
{
    platform::main_thread::post([this] {
        // Loops that have ended but not yet returned are skipped, so two quits in a row end two
        // loops.
        const auto innermost = std::ranges::find(m_loops.rbegin(), m_loops.rend(), false, &Loop::isEnded);
        if (innermost != m_loops.rend())
            (*innermost)->isEnded = true;
    });
}

// --- The tick ---

void ZWindows::OnTimer()
{
    // Behind the box of a fatal error the handlers rest, while painting goes on.
    if (!IsFatalErrorShown()) {
        platform::SetDenormalsAreZero(true);
        OnTick.ExecuteImmediately({this});
    }
    RunPostedEventsAndPaint();
    RestIfIdle();
}

void ZWindows::RequestTick()
{
    // May be called from other threads. The flag is set before the rest is checked, in the
    // opposite order to RestIfIdle, so one of the two notices the other. The exchange lets just
    // one of several callers restart the timer.
    m_isTickRequested = true;
    if (!m_isResting || !m_isResting.exchange(false))
        return;
    platform::main_thread::post([this] {
        // The program may have stopped before the posted call runs.
        if (IsStarted())
            StartTimer();
    });
}

// Waking up 40 times a second costs more than all else that an idle program does.
void ZWindows::RestIfIdle()
{
    // Only a new handler of OnTick has to wait so long.
    constexpr int32_t RestingMilliseconds = 250;

    if (!IsStarted())
        return;
    // First, so that a request from another thread is either seen below or ends the rest.
    const bool wasResting = m_isResting.exchange(true);
    // Idle, the timer slows down. Otherwise it is started at full speed if it was resting; if not,
    // taking the mark back is enough, and the running timer isn't disturbed.
    if (!m_isTickRequested.exchange(false) && !OnTick.HasHandlers())
        m_timer.Start(RestingMilliseconds);
    else if (wasResting)
        StartTimer();
    else
        m_isResting = false;
}

void ZWindows::RunPostedEventsAndPaint()
{
    // The box of a fatal error must be painted, but nothing else may go on behind it.
    if (!IsFatalErrorShown())
        ZEventQueue::Run();
    // After the events and before the painting, so that these areas are painted in the same tick.
    ApplyInvalidationsOfOtherThreads();
    for (const ZControlPtr<>& root : GetRoots())
        if (const auto native = root ? StateOf(*root).native : nullptr)
            Guard("ZWindows::OnTimer", [&] { native->InvalidateWindow(); });
}

void ZWindows::InvalidateFromOtherThread(ZControl& control, const ZRect& rect)
{
    const std::lock_guard lock(m_invalidationMutex);
    RequestTick();
    const auto found = std::ranges::find(m_invalidations, &control, &Invalidation::control);
    if (found == m_invalidations.end())
        m_invalidations.push_back({&control, rect});
    else
        found->rect = found->rect.United(rect);
}

void ZWindows::ApplyInvalidationsOfOtherThreads()
{
    const std::lock_guard lock(m_invalidationMutex);
    // The lock is held during the calls, so another thread's ForgetControl waits until the
    // pointers are no longer used.
    for (const auto& [control, rect] : m_invalidations)
        control->InvalidateRect(rect);
    m_invalidations.clear();
}
