#pragma once
#include "gui/core/control.h"
#include "gui/core/timer.h"
#include <atomic>
#include <mutex>

// The window manager: what all windows of the process share. Its tick runs the posted events and has the invalid parts
// of the windows painted. A program reaches it through ZWindowsModule. Main thread only, unless a comment says more.
class ZWindows : public ZEventTarget {
public:
    static ZWindows& Get();

    // Loads the global settings and starts the tick. Controls can be measured and shown from now on.
    void Start(std::shared_ptr<ZStyles> style);
    // Closes all windows and deletes the popup; the other controls stay their owners'.
    void Stop();
    bool IsStarted() const { return m_style != nullptr; }
    // Also applies a changed frame rate.
    void SaveGlobalSettings();

    // Throws before Start.
    ZStyles& GetStyle() const;
    // After a change of the style's settings or scale: measures, lays out and paints all windows anew.
    void UpdateStyle();
    // For ZControl::SetStyle: a style with these settings, which others may have, too.
    std::shared_ptr<ZStyles> GetStyleForSettings(const ZXmlItem& settings);
    // Before a change that others mustn't see: gives the style itself, or a copy when it has another holder. Windows
    // that use it don't count.
    std::shared_ptr<ZStyles> ReleaseStyle(const std::shared_ptr<ZStyles>& style);

    // All controls with a native window, the oldest first.
    std::vector<ZControl*> GetWindows() const;
    bool AnyWindowVisible() const;
    // The active window, or null.
    ZControl* GetForegroundControl() const;
    // The visible window that was active last, also while another program is; null while none is visible. Menus and
    // other popups don't count, since they close when a window opens.
    ZControl* GetLastActiveWindow() const;
    // For a request to end the program: closes all windows as "Cancel" does, and no window can refuse.
    void CancelAll();

    // Owns the one open context menu or popup panel: closes and deletes the one before.
    void SetPopup(ZControl* popup);
    ZControl* GetPopup() const { return m_popup; }
    // While set, no other window takes input.
    ZControlPtr<> exclusiveWindow;
    // All windows ignore what is disabled. Fingers still count.
    void SetInputEnabled(bool mouse, bool keys)
    {
        m_isMouseEnabled = mouse;
        m_areKeysEnabled = keys;
    }
    // The sizes of windows are rounded up to a multiple of it.
    int32_t sizeStep = 1;
    // While documentation is written nobody would answer a dialog: ShowModal then gives ZModal_Cancel at once.
    bool refusesModalWindows = false;

    // Over all windows; they don't nest. See also ZWaitCursor.
    void BeginWaitCursor() { SetWaiting(true); }
    void EndWaitCursor() { SetWaiting(false); }

    // The control that ZControl::StartDragDrop was called on; null while nothing is dragged.
    ZControl* GetDragSource() const { return m_dragSource; }
    const ZString& GetDragFormat() const { return m_dragFormat; }

    // Until PostQuit.
    void RunMainLoop();
    // Any thread: ends the innermost loop, modal or main.
    void PostQuit();

    // One tick. The timer calls it; it may be re-entered.
    void OnTimer();
    // Executed at every tick. Without a handler here, the tick rests while there is nothing to do.
    ZEvent OnTick;
    // For the documentation: executed with a control as the sender before its window is photographed.
    ZEvent OnDocumentWindow;

    // Presses and the wheel are ignored for a moment after a window has closed, so that the click that closed a menu
    // does nothing else. This ends that moment.
    void AllowPresses() { m_pressesAllowedFrom = {}; }

private:
    friend class ZControl;
    friend class ZInputRouter;
    friend class ZNativeWindowRecord;

    // A running loop. It outlives its window.
    struct Loop {
        // Null for the main loop.
        const ZControl* window = nullptr;
        bool isEnded = false;
        int32_t result = ZModal_None;
    };
    struct Invalidation {
        ZControl* control;
        ZRect rect;
    };

    ZWindows();
    void SetWaiting(bool isWaiting);
    void StartTimer();
    // Any thread: the next tick has something to do.
    void RequestTick();
    void RestIfIdle();
    void RunLoop(Loop& loop, const std::function<void()>& start);
    // The first result wins. False when the window has no loop.
    bool EndLoop(const ZControl& window, int32_t result);
    void RunPostedEventsAndPaint();
    void InvalidateFromOtherThread(ZControl& control, const ZRect& rect);
    void ApplyInvalidationsOfOtherThreads();
    void ForgetControl(const ZControl& control);
    std::vector<ZControlPtr<>> GetRoots() const { return {m_roots.begin(), m_roots.end()}; }

    std::shared_ptr<ZStyles> m_style;
    // All that GetStyleForSettings can give.
    std::vector<std::weak_ptr<ZStyles>> m_styles;
    ZTimer m_timer;
    std::chrono::milliseconds m_tickInterval{25};
    std::atomic<bool> m_isTickRequested = false;
    // The timer runs slowly.
    std::atomic<bool> m_isResting = false;
    // Every control without a parent.
    std::vector<ZControl*> m_roots;
    std::vector<Loop*> m_loops;
    ZControlPtr<> m_popup;
    ZControlPtr<> m_dragSource;
    ZString m_dragFormat;
    bool m_isWaiting = false;
    bool m_isMouseEnabled = true;
    bool m_areKeysEnabled = true;
    uint64_t m_activations = 0;
    platform::main_thread::Clock::time_point m_pressesAllowedFrom;

    std::mutex m_invalidationMutex;
    std::vector<Invalidation> m_invalidations;
};

// Shows the wait cursor for a scope.
class ZWaitCursor {
public:
    ZWaitCursor() { ZWindows::Get().BeginWaitCursor(); }
    ~ZWaitCursor() { ZWindows::Get().EndWaitCursor(); }
    ZWaitCursor(const ZWaitCursor&) = delete;
    ZWaitCursor& operator=(const ZWaitCursor&) = delete;
};
