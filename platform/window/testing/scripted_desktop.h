#pragma once
#include "platform/window/window.h"
#include <string_view>

namespace platform::window::testing {

// While one exists, windows open on it instead of the display. It plays the user and a desktop without a window
// manager and without OpenGL; capture, activation, sizes and double clicks are the real code. All points are on the
// screen. Input is only queued: pump() or any loop delivers it, so a test can queue what a modal loop shall get.
class ScriptedDesktop {
public:
    explicit ScriptedDesktop(Size screen = {1280, 800}, double scale = 1);
    // All windows must be gone.
    ~ScriptedDesktop();

    void moveTo(Point position);
    void moveBy(Point distance);
    void press(Button button = Button::Left);
    void release(Button button = Button::Left);
    // Never the second half of a double click.
    void click(Point position, Button button = Button::Left);
    void doubleClick(Point position, Button button = Button::Left);
    // At the same place, soon after the last click.
    void clickAgain(Button button = Button::Left);
    void turnWheel(int notches);
    void touch(Event::Type type, int64_t finger, Point position);
    // At the pointer.
    void dropFiles(std::vector<std::string> files);

    // Shift, Control and Alt count as held between these two.
    void keyDown(Key key);
    void keyUp(Key key);
    // Down and up, inside the modifier keys; no Character.
    void pressKey(Key key, Modifiers modifiers = 0);
    // A Character for each, inside KeyDown and KeyUp where keyOf knows the key.
    void type(std::u32string_view text);

    void requestClose(Window& window);
    // As a window manager would.
    void placeWindow(Window& window, Rect area);
    void focusOtherProgram();
    void focus(Window& window);

    // Visible ones, the topmost last.
    std::vector<Window*> windows() const;
    std::string title(const Window& window) const;
    // What was presented; valid until the next pump.
    Pixels pixels(const Window& window) const;
    // The areas presented since this was last asked.
    std::vector<Rect> takePresented(const Window& window);
    Cursor cursor() const;
    std::shared_ptr<const CursorPicture> cursorPicture() const;
    Point pointer() const;

private:
    class Screen;
    Screen* m_screen; // owned by the library until closeDisplay
};

}
