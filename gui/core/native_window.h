#pragma once
#include "gui/core/paint_target.h"
#include "gui/core/window_state.h"

// Private to gui/core.

// A few rectangles that together cover all that was added.
class ZInvalidRegion {
public:
    void Add(ZRect rect);
    const std::vector<ZRect>& GetRects() const { return m_rects; }

private:
    std::vector<ZRect> m_rects;
};

// What the first of several quick presses at one place has hit. The others are meant for that, and for nothing that the
// first has brought there.
class ZPressTarget {
public:
    ZPressTarget() = default;
    ZPressTarget(ZControl& control, ZPoint screenPosition);

    // The control has scrolled away, as when a panel opens at a press on its title, is hidden or deleted, or has become
    // another command, as "Download" becomes "Stop".
    bool IsReplaced() const;

private:
    ZControlPtr<> m_control;
    ZPoint m_position;
    ZString m_command;
};

// Makes mouse events of fingers: a tap is a click, two taps a double click, a tap with two fingers a right click.
class ZTouchInput {
public:
    void Handle(ZControl& window, const platform::window::Event& event);

private:
    struct Finger {
        int64_t id;
        int32_t touchPoint;
        ZControlPtr<> target;
    };
    struct Tap {
        int64_t finger;
        ZPoint position;
        platform::window::Clock::time_point time;
    };

    void Press(ZControl& window, int64_t finger, ZInputEvent event);
    Finger* Find(int64_t id);

    std::vector<Finger> m_fingers;
    std::optional<Tap> m_lastTap;
    bool m_isTwoFingerTap = false;
};

// The desktop's window of a tree of controls: turns its events into input of the tree, and paints the tree into it. The
// root owns the record, and so does an event while it is handled.
class ZNativeWindowRecord {
public:
    // Null without a display.
    static std::shared_ptr<ZNativeWindowRecord> Create(ZControl& root, const ZString& title, bool isPopup);
    // Destroys the desktop's window; the root hears no more of it.
    void Detach();

    platform::window::Window& GetWindow() const { return *m_window; }
    // Tells the desktop only what is new to it.
    void SetSizeLimits(ZSize least, ZSize most);

    // In the window's coordinates.
    void Invalidate(const ZRect& rect);
    // Makes up for a pending layout, and has the next pump paint what is invalid.
    void InvalidateWindow();
    void PaintNow();
    // Paints the whole window anew.
    void PaintInto(ZBitmap& picture);

private:
    using Event = platform::window::Event;

    void OnEvent(const Event& event);
    void OnResized(const ZRect& area);
    void OnActivation(const Event& event);
    void OnMouse(const Event& event);
    void OnKey(const Event& event);
    void OnFiles(const Event& event);
    void OnCloseRequest();
    void ActivateByPress(ZPoint position);
    ZColor GetShade() const;
    void Paint(const ZRect& exposed, ZBitmap* picture = nullptr);

    // Null once detached.
    ZControl* m_root = nullptr;
    std::unique_ptr<platform::window::Window> m_window;
    std::unique_ptr<ZPaintTarget> m_target;
    ZInvalidRegion m_invalid;
    ZColor m_shownShade;
    bool m_isPainting = false;
    platform::window::Clock::time_point m_lastPaint;
    ZSize m_leastSize, m_mostSize;
    ZPressTarget m_firstPress;
    ZTouchInput m_touch;
};
