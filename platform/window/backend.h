#pragma once
#include "platform/window/window.h"

// What this library needs of a window system. Capture, activation, double clicks and the order of events are decided
// above it, so that the scripted desktop of the tests and the real one behave alike.
namespace platform::window {

// Never reused; 0 is no window.
using WindowId = uint32_t;

// An event as the system tells it, with its position on the screen. Some types have a meaning of their own here:
// Paint is an uncovered area; Resized is a rectangle that the desktop chose; Activated is the focus going to a window
// without our asking, Deactivated its leaving this program.
struct RawEvent : Event {
    WindowId window = 0; // pointer input: the window under the pointer, if it is ours
    uint32_t timeMs = 0;
    uint32_t warpsDone = 0; // pointer input: how many warps had taken effect when it happened
};

class NativeWindow {
public:
    virtual ~NativeWindow() = default;

    virtual void setVisible(bool visible) = 0;
    virtual void setRect(Rect area) = 0;
    virtual void setTitle(const std::string& title) = 0;
    virtual void raise() = 0;
    virtual void focus() = 0;
    virtual void present(Pixels picture, Rect area) = 0;

    // These need a window manager. setMaximised gives false without one.
    virtual bool setMaximised(bool) { return false; }
    virtual bool isMaximised() const { return false; }
    virtual void setMinimised(bool) { }
    virtual bool isMinimised() const { return false; }
    virtual void setSizeLimits(Size, Size) { }
    virtual void setIcon(Pixels) { }
    virtual void setOwner(NativeWindow*) { }
    virtual uintptr_t handle() const { return 0; }
    virtual void embed(uintptr_t) { }
    virtual void focusHost() { }
    // Ends the pointer grab and has the manager drag the window from that point of the screen. False when it can't.
    virtual bool startMove(Point) { return false; }
    virtual void cancelMove() { }

    virtual bool makeGlCurrent() { return false; }
    virtual void swapGlBuffers() { }
};

struct PointerState {
    Point position;
    Modifiers modifiers = 0;
};

class Backend {
public:
    virtual ~Backend() = default;

    // Null with a reason. A window that wants OpenGL is made with it or not at all.
    virtual std::unique_ptr<NativeWindow> open(WindowId id, const WindowOptions& options, std::string& error) = 0;

    // Never waits.
    virtual std::optional<RawEvent> nextEvent() = 0;
    // A sleep must end when this descriptor can be read, and at nextEventTime at the latest.
    virtual int descriptor() const { return -1; }
    virtual Clock::time_point nextEventTime() = 0;

    // While a window has the grab, pointer input arrives from the whole screen. 0 ends it.
    virtual void grabPointer(WindowId window) = 0;
    virtual PointerState pointer() = 0;
    virtual void warpPointer(Point position) = 0;
    virtual void setCursor(Cursor cursor, const std::shared_ptr<const CursorPicture>& picture) = 0;

    virtual bool setClipboardText(const std::string& text) = 0;
    virtual std::optional<std::string> clipboardText() = 0;
    virtual bool setClipboardData(const std::string& format, const std::string& bytes) = 0;
    virtual std::optional<std::string> clipboardData(const std::string& format) = 0;
    virtual Rect workArea(std::optional<Point> near) = 0;
    virtual double scale() = 0;
    // Within which two presses are a double click.
    virtual uint32_t doubleClickMs() { return 400; }
    virtual void* glProc(const char*) { return nullptr; }
};

// Null without a display.
std::unique_ptr<Backend> connectToDisplay();

// Empty when they have nothing in common.
Rect intersected(Rect a, Rect b);

WindowId idOf(const Window& window);

// Takes the display's place until closeDisplay. No window may be open.
void useBackend(std::unique_ptr<Backend> backend);

}
