#pragma once
#include "platform/window/backend.h"
#include "platform/window/pointer_tracker.h"

// The state that the sources of this library share.
namespace platform::window {

// Outlives its window while an event is being sent to it.
struct Window::State {
    Window* window = nullptr; // null once destroyed
    WindowId id = 0;
    WindowId owner = 0;
    std::unique_ptr<NativeWindow> native;
    std::function<void(const Event&)> onEvent;
    bool isPopup = false;
    bool isEmbedded = false;
    bool takesKeys = true;
    bool isVisible = false;
    bool hasOpenGl = false;
    std::string openGlError;
    Rect area;
    Rect invalid;
    Rect restoredArea; // the last area that was not a maximised one
    bool isMaximisedByUs = false; // where no window manager does it
    std::vector<uint32_t> iconPixels;
    Pixels icon;
};

// Any handler may destroy any window, so windows are named by their ids and looked up again after each event.
struct Desktop {
    static Desktop& get();

    // Null for a destroyed window and for 0.
    std::shared_ptr<Window::State> find(WindowId id) const;
    Window* windowOf(WindowId id) const;
    bool isVisible(WindowId id) const;
    bool isEmbedded(WindowId id) const;
    // Also true for the owner itself.
    bool belongsTo(WindowId id, WindowId owner) const;
    WindowId visibleOwnerOf(WindowId id) const;

    void send(WindowId id, const Event& event);
    // Stores the window's new rectangle and tells it.
    void place(WindowId id, Rect area);
    void paint(WindowId id);

    void activate(WindowId id);
    // Only the events: the system's focus stays where it is.
    void setActive(WindowId id);
    void loseCapture();
    void updateGrab();
    void updateCursor();

    // With onlyFor, input to windows that don't belong to that one is dropped.
    void route(RawEvent event, WindowId onlyFor);

    std::unique_ptr<Backend> backend;
    std::shared_ptr<const struct Gl> gl;
    std::vector<std::shared_ptr<Window::State>> windows;
    WindowId lastId = 0;

    WindowId active = 0;
    WindowId announced = 0; // has had Activated and no Deactivated since
    WindowId heir = 0; // becomes active with the next pump, unless another window does
    WindowId capturing = 0;
    WindowId hovered = 0;
    WindowId moved = 0; // is dragged by the window manager, which needs the pointer grab for that

    PointerTracker pointer;
    Rect dragScreen; // where the real pointer runs during a relative drag
    Modifiers strayPresses = 0; // buttons whose press no window has seen
    std::optional<PointerState> pointerOfEvent;
    Cursor cursor = Cursor::Arrow;
    std::shared_ptr<const CursorPicture> cursorPicture;

private:
    void raiseWithOwned(WindowId id);
    void routePointer(RawEvent& event, WindowId onlyFor);
    bool isStray(RawEvent& press, WindowId target);
    void setHovered(WindowId id);
    void sendInput(WindowId id, Event event);
};

}
