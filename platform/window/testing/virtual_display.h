#pragma once
#include "platform/window/window.h"
#include <string_view>

namespace platform::window::testing {

// A program that a test has started. It is killed with this object, and with the test's process.
class Program {
public:
    // The first word is looked up like a command. Throws std::runtime_error when it can't be started.
    explicit Program(const std::vector<std::string>& command);
    ~Program();
    Program(const Program&) = delete;
    Program& operator=(const Program&) = delete;

    // None while it runs; 128 + n after signal n.
    std::optional<int> exitCode();
    // What it has written to its standard output so far.
    const std::string& output();
    int id() const { return m_id; }

private:
    int m_id = 0;
    int m_outputFile = -1;
    std::optional<int> m_exitCode;
    std::string m_output;
};

struct Screenshot {
    Size size;
    std::vector<uint32_t> pixels; // opaque, as in Pixels
    uint32_t at(Point point) const { return pixels.at(size_t(point.y) * size.width + point.x); }
};

// An X server without a screen (Xvfb) for one test, and a user at its mouse and keyboard. While it exists it is the
// DISPLAY of this process and of the programs that it starts. All points are on the screen. Input has reached the
// server when a function returns; wait for its effect with waitFor. Failures throw std::runtime_error.
class VirtualDisplay {
public:
    enum class Manager { None, Openbox };

    explicit VirtualDisplay(Manager manager = Manager::None, Size screen = {1280, 800}, int bitsPerPixel = 24);
    // This process's windows must be gone.
    ~VirtualDisplay();

    // Pumps this process's windows until the condition holds; false when it hasn't after a minute.
    [[nodiscard]] bool waitFor(const std::function<bool()>& condition);

    void moveTo(Point position);
    // As a mouse does: from wherever the pointer is, also after a warp.
    void moveBy(Point distance);
    void press(Button button = Button::Left);
    void release(Button button = Button::Left);
    // Two in a row at one place are a double click, as for a user.
    void click(Point position, Button button = Button::Left);
    void doubleClick(Point position, Button button = Button::Left);
    void drag(Point from, Point to, Button button = Button::Left);
    // With the button held: moves to the point until the window lies at that position, and releases. A window manager
    // takes a drag over some time after its start, and sees only the moves from then on.
    [[nodiscard]] bool finishWindowDrag(std::string_view title, Point pointer, Point position);
    void turnWheel(int notches);
    Point pointer() const;
    // As a file manager does, on the topmost window there. Returns when that has taken the paths.
    void dropFiles(Point position, const std::vector<std::string>& paths);

    void keyDown(Key key);
    void keyUp(Key key);
    void pressKey(Key key, Modifiers modifiers = 0);
    // By its name in X, such as "dead_acute". Shift and AltGr are held as the layout needs it.
    void pressSymbol(const std::string& name);
    // Also characters that the layout lacks, up to a dozen different ones.
    void type(std::u32string_view text);
    void setKeyboardLayout(const std::string& layout);

    // A window of any program that is on the screen.
    struct Shown {
        unsigned long id = 0;
        std::string title;
        Rect area;
        bool isPopup = false;
        bool hasFocus = false;
    };
    // The topmost last.
    std::vector<Shown> windows() const;
    // The topmost whose title contains the text.
    std::optional<Shown> findWindow(std::string_view title) const;
    Shown waitForWindow(std::string_view title);
    // As the window manager does for its close button.
    void requestClose(const Shown& window);
    // As a tool of the desktop would.
    void placeWindow(const Shown& window, Rect area);
    // Moves the window manager's frame, if there is one, without a word to the window inside.
    void moveFrame(const Shown& window, Point position);
    // As the window manager does for its own key or menu.
    void maximise(const Shown& window);
    // Cuts the window's program off, as the end of the session does.
    void disconnect(const Shown& window);
    // Of another program, with the place that it has got.
    Shown openOtherWindow(const std::string& title, Rect area);
    // How many keys such a window has got since the last call.
    int takeKeys(const Shown& window);
    // The pointer as the user sees it.
    CursorPicture cursorPicture() const;
    // As an old program does, which refuses any other form.
    void offerLatin1Text(const std::string& text);
    // As the desktop's settings do.
    void setDoubleClickTime(uint32_t ms);
    // Divides the display into screens; the first is the primary one.
    void setScreens(const std::vector<Rect>& screens);
    void focus(const Shown& window);
    // Takes the focus from all windows, as a click on another program would.
    void focusNothing();

    // The part of the area that lies on the screen.
    Screenshot screenshot(Rect area) const;
    // Whether another program could take the pointer now.
    bool isPointerFree() const;

private:
    struct Server;
    std::unique_ptr<Server> m_server;
};

}
