#pragma once
#include "platform/main_thread.h"
#include "platform/window/input.h"
#include <optional>
#include <string>
#include <vector>

// Borderless windows of the desktop, their input and their pixels. Everything here belongs to the main thread. Lengths
// are device pixels, texts are UTF-8. Without a display no window opens, the loops still serve the main thread's
// queue, and the other functions do nothing. When the display goes away, the program ends at once: nothing
// is destroyed, and its exit code is 1.
namespace platform::window {

using main_thread::Clock;

struct Point {
    int x = 0, y = 0;
    bool operator==(const Point&) const = default;
    Point operator+(Point other) const { return {x + other.x, y + other.y}; }
    Point operator-(Point other) const { return {x - other.x, y - other.y}; }
};

struct Size {
    int width = 0, height = 0;
    bool operator==(const Size&) const = default;
};

struct Rect {
    int x = 0, y = 0, width = 0, height = 0;
    bool operator==(const Rect&) const = default;
    Point position() const { return {x, y}; }
    Size size() const { return {width, height}; }
    bool isEmpty() const { return width <= 0 || height <= 0; }
    bool contains(Point p) const { return p.x >= x && p.y >= y && p.x - x < width && p.y - y < height; }
};

// Somebody else's picture: 0xAARRGGBB, not premultiplied, rows from the top without gaps.
struct Pixels {
    const uint32_t* data = nullptr;
    int width = 0, height = 0;
};

// A shape of one's own for the pointer. Only quite opaque and quite transparent pixels look alike everywhere.
struct CursorPicture {
    std::vector<uint32_t> pixels; // as in Pixels
    Size size;
    Point hotSpot;
};

class Window;

struct Event {
    enum class Type {
        Paint, // area: what to paint and present, in the window
        Close, // the user asks the desktop to close the window
        Moved, // area: the window on the screen
        Resized, // area: the window on the screen; after Moved when both changed
        Activated, // other: the window that was active, if any
        Deactivated, // other: the window that becomes active; none when it is another program's
        ButtonDown, // button, isDoubleClick, isRepeated
        ButtonUp, // button
        PointerMoved,
        Wheel, // wheel
        PointerLeft, // never while a window has the capture
        CaptureLost, // taken by another window or the desktop; not sent for releaseCapture or hide
        KeyDown, // key; comes again while the key is held
        KeyUp, // key
        Character, // character: printable only, after its KeyDown
        TouchDown, // touch, isRepeated
        TouchMoved, // touch
        TouchUp, // touch
        FilesDropped, // files
    };

    Type type;
    // With all input: the pointer or finger in the window, and what is held after this event.
    Point position;
    Modifiers modifiers = 0;

    Button button = Button::Left;
    bool isDoubleClick = false; // every second one of a quick series of presses at one place
    bool isRepeated = false; // any but the first one of such a series
    int wheel = 0; // in parts of WheelNotch
    Key key = Key::None;
    char32_t character = 0;
    int64_t touch = 0; // tells the fingers apart
    Rect area;
    Window* other = nullptr;
    std::vector<std::string> files;
};

struct WindowOptions {
    std::string title;
    Rect area;
    // A menu or a drop-down list: above all others and not in the task bar. While one is active, a press anywhere
    // else, also outside this program, deactivates it.
    bool isPopup = false;
    // When OpenGL can't be had, the window is a plain one: see hasOpenGl.
    bool wantsOpenGl = false;
    // May do anything, also destroy its window or run a loop. Must not throw.
    std::function<void(const Event&)> onEvent;
};

class Window {
public:
    // A hidden window; null without a display or when the system refuses. The first one connects to the display.
    static std::unique_ptr<Window> open(WindowOptions options);
    // Sends no event. When the window was active, the next pump activates its owner.
    ~Window();

    // Doesn't activate.
    void show();
    // An active window hands the activation to its nearest visible owner, before this returns.
    void hide();
    bool isVisible() const;

    // On the screen. Moved and Resized are sent before setRect returns, if anything changed. rect() then gives what
    // was asked for; when the desktop decides otherwise, a later pump sends the events again.
    void setRect(Rect area);
    Rect rect() const;
    // The rectangle that a maximised window comes back to, whoever maximised it; else rect().
    Rect restoredRect() const;
    // While the left button is held: the desktop drags the window from that point of the screen, in its own way (with
    // snapping, across screens, out of the maximised state). The capture ends, and no release may come. False when the
    // desktop can't, or the button is up already; the caller then moves the window with setRect.
    bool startMove(Point pressed);
    // How far the desktop may resize the window; setRect is not bound by it.
    void setSizeLimits(Size least, Size most);

    // Maximises or restores. With a window manager the new rectangle comes with a later pump, and the manager may do
    // both of its own accord. Restoring also brings back a minimised window.
    void setMaximised(bool maximised);
    bool isMaximised() const;
    // Does nothing without a window manager.
    void minimise();
    bool isMinimised() const;

    void setTitle(const std::string& title);
    void setIcon(Pixels icon);
    // The window stays above its owner, and takes its icon unless it has one. Null for none; when the owner is
    // destroyed, its own owner takes its place.
    void setOwner(Window* owner);

    // The window's name in the window system.
    uintptr_t handle() const;
    // Puts the window into another one, also of another program, at its top left corner; 0 puts it back on the screen.
    // From then on setRect only resizes it, and a press doesn't activate it by itself. Without keys it is never active:
    // activate() gives the keys back to the host.
    void embed(uintptr_t host, bool takesKeys = true);
    bool isEmbedded() const;
    bool takesKeys() const;

    // Brings a visible window to the front and gives it the keys. Unless it was active already, Deactivated and
    // Activated are sent before this returns. A press on an inactive window activates it before ButtonDown is sent.
    // While the user works in another program the desktop may refuse; a later pump then sends Deactivated.
    void activate();
    // All pointer input goes to this window until releaseCapture; otherwise it goes to the window under the pointer.
    void capture();

    // Adds to the area of the next Paint, which a pump sends after all input. A new size and the desktop's uncovering
    // invalidate by themselves.
    void invalidate(Rect area);
    // Sends that Paint now, if anything is invalid.
    void paintNow();
    // Shows a part of a picture of the whole window; alpha is ignored. Not for a window with OpenGL.
    void present(Pixels picture, Rect area);

    bool hasOpenGl() const;
    // Why a window that wanted OpenGL has none.
    const std::string& openGlError() const;
    // All windows share one context, which lives until closeDisplay. Its functions are in gl.h.
    bool makeGlCurrent();
    void swapGlBuffers();

    struct State;

private:
    explicit Window(std::shared_ptr<State> state);
    std::shared_ptr<State> m_state;
};

// For reports.
inline constexpr const char* SystemDescription = "X11 native window-system";

// Connects if need be.
bool hasDisplay();
// All windows must be gone. The next window connects again.
void closeDisplay();

// Never waits. Sends the input that has arrived (at most 1024 events; moves in a row merge), serves the main thread's
// queue, then sends the paints. Gives the number of input events.
int pump();
// A pump for the middle of a long operation: input to any but this window and those it owns is dropped, and of the
// main thread's queue only the calls are served.
int pumpFor(Window& window);
// Pumps, and sleeps while there is nothing to do, until done gives true or the time is up; gives what done gave last.
// done is asked before the first event, after each event, after each pump and after every main_thread::wake().
bool pumpUntil(const std::function<bool()>& done, Clock::time_point until = main_thread::Forever);

Window* activeWindow();
Window* capturingWindow();
void releaseCapture();

// On the screen. Inside an input event both are as that event has them.
Point pointerPosition();
Modifiers heldModifiers();
// Puts the pointer on a point of the screen without a PointerMoved. While a button is held, every later position is
// this point plus the motion since, however many moves were already on their way. False when it can't be done.
bool warpPointer(Point position);

// The pointer's shape over all windows: the picture, where there is one that can be shown.
void setCursor(Cursor cursor, std::shared_ptr<const CursorPicture> picture = nullptr);

// Other programs get the text only while this one pumps.
bool setClipboardText(const std::string& text);
std::optional<std::string> clipboardText();
// The same for bytes in any format, which a name such as "image/png" tells.
bool setClipboardData(const std::string& format, const std::string& bytes);
std::optional<std::string> clipboardData(const std::string& format);

// The screen nearest to the point, or the primary one, less the desktop's panels. Empty without a display.
Rect workArea(std::optional<Point> near = {});
// The environment's CORVINTA_SCALE, else the desktop's resolution over 96 dpi; at least 1.
double displayScale();
// Whether the machine has a device to draw with; without one, OpenGL is only emulated. The environment's CORVINTA_GPU,
// 0 or 1, overrides the answer.
bool hasGraphicsProcessor();

}
