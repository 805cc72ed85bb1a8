#pragma once
#include "platform/window/backend.h"
#include <SDL.h>
#include <SDL_syswm.h>
#include <X11/Xatom.h>
#include <X11/Xutil.h>
#include <deque>
#undef None

// The real desktop. SDL makes the windows, their surfaces and OpenGL contexts, and handles keyboard layouts, input
// methods, touch, dropped files and offering text on the clipboard. The pointer, the focus and a window's place are
// taken from X itself: SDL's capture follows the keyboard focus, its moves stop at the window's edge, and its calls to
// show or move a window block until the window manager has answered, which it need not do.
namespace platform::window {

using XWindow = ::Window;
class SdlDisplay;

// A window manager carries out requests later and step by step. For this long after a request, a place or focus other
// than the one asked for is taken for such a step, and not reported.
constexpr auto SettleTime = std::chrono::milliseconds(300);
// For this long we wait for another program that has to answer.
constexpr auto AnswerTime = std::chrono::seconds(2);

class SdlWindow : public NativeWindow {
public:
    // Owns the SDL window.
    SdlWindow(SdlDisplay& display, WindowId id, SDL_Window* window, const WindowOptions& options);
    ~SdlWindow() override;

    void setVisible(bool visible) override;
    void setRect(Rect area) override;
    void setTitle(const std::string& title) override;
    void raise() override;
    void focus() override;
    void present(Pixels picture, Rect area) override;
    bool setMaximised(bool maximised) override;
    bool isMaximised() const override { return m_isMaximised; }
    void setMinimised(bool minimised) override;
    bool isMinimised() const override { return m_isMinimised; }
    void setSizeLimits(Size least, Size most) override;
    void setIcon(Pixels icon) override;
    void setOwner(NativeWindow* owner) override;
    uintptr_t handle() const override { return xWindow; }
    void embed(uintptr_t host) override;
    void focusHost() override;
    bool startMove(Point pressed) override;
    void cancelMove() override;
    bool makeGlCurrent() override;
    void swapGlBuffers() override;

    Rect area() const { return m_area; }
    bool isVisible() const { return m_isVisible; }
    // False while the window isn't on the screen yet.
    bool takeFocus();
    void readManagerState();
    void noteConfigured() { m_isConfigured = true; }
    // An embedded window listens to keys only while it has the focus: X gives the keys for a window to one inside it,
    // if the pointer is there and it listens.
    void selectKeys(bool hasFocus);
    // The place that the desktop gave the window, once that is known to differ from the one asked for.
    std::optional<Rect> takeNewArea();
    Clock::time_point nextCheckTime() const { return m_checkTime; }

    const WindowId id;
    SDL_Window* const sdlWindow;
    const XWindow xWindow;

private:
    void askManager(const char* request, std::initializer_list<long> values);
    void writeSizeHints();
    XWindow topLevelWindow() const;
    void expectArea();
    Size catchUpWithSize();
    void send(Pixels picture, Rect area);
    bool share(Pixels picture, Rect area);

    SdlDisplay& m_display;
    ::Display* const m_x;
    const bool m_isPopup;
    long m_eventMask = 0;
    XWindow m_host = 0;
    Visual* m_visual = nullptr;
    int m_depth = 0;
    bool m_takesOurPixels = false; // as they are
    Rect m_area;
    Size m_glSize; // at the last swap
    Size m_pictureSize;
    int m_largePictures = 0; // of that size
    Size m_least{1, 1};
    std::optional<Size> m_most;
    bool m_isVisible = false;
    bool m_isMaximised = false;
    bool m_isMinimised = false;
    bool m_isConfigured = false; // since the last look at the window's place
    Clock::time_point m_checkTime = main_thread::Forever; // the end of the settle time
};

class SdlDisplay : public Backend {
public:
    // Ends SDL's video when it is destroyed.
    explicit SdlDisplay(::Display* x);
    ~SdlDisplay() override;

    std::unique_ptr<NativeWindow> open(WindowId id, const WindowOptions& options, std::string& error) override;
    std::optional<RawEvent> nextEvent() override;
    int descriptor() const override { return ConnectionNumber(x); }
    Clock::time_point nextEventTime() override;
    void grabPointer(WindowId window) override;
    PointerState pointer() override;
    void warpPointer(Point position) override;
    void setCursor(Cursor cursor, const std::shared_ptr<const CursorPicture>& picture) override;
    bool setClipboardText(const std::string& text) override;
    std::optional<std::string> clipboardText() override;
    bool setClipboardData(const std::string& format, const std::string& bytes) override;
    std::optional<std::string> clipboardData(const std::string& format) override;
    Rect workArea(std::optional<Point> near) override;
    double scale() override { return m_scale; }
    uint32_t doubleClickMs() override;
    void* glProc(const char* name) override;

    Atom atom(const char* name) const { return XInternAtom(x, name, False); }
    std::vector<unsigned long> readProperty(XWindow window, const char* name) const;
    bool hasWindowManager() const;
    bool managerSupports(const char* feature) const;
    void requestFocus(WindowId id);
    // To another program's window. No event follows.
    void leaveFocus(XWindow window);
    RawEvent& queue(Event::Type type, const SdlWindow* window);

    ::Display* const x;
    std::vector<SdlWindow*> windows;
    SDL_GLContext glContext = nullptr;
    // The user has gone on to another program.
    bool isInBackground = false;

private:
    // What X's two protocols for the pointer have in common.
    struct XPointerEvent {
        unsigned long serial;
        XWindow window;
        Time time;
        Point inWindow, onScreen;
        unsigned state;
    };

    template <class Member, class Value> SdlWindow* findWindow(Member member, Value value) const
    {
        for (SdlWindow* window : windows)
            if (window->*member == value)
                return window;
        return nullptr;
    }

    void collectEvents();
    void checkArea(SdlWindow& window);
    void checkFocus();
    // False when it was there already.
    bool noteFocus(WindowId id);
    void applyGrab();
    void applyCursor();

    // sdl_events.cpp
    void translate(const SDL_Event& event);
    void translateX(const XEvent& event);
    void translateKey(const SDL_KeyboardEvent& event);
    void translateText(const char* text);
    void translateTouch(const SDL_TouchFingerEvent& event);
    void translateDrop(const SDL_DropEvent& event);
    void answerClipboardRequest(const XSelectionRequestEvent& request);
    RawEvent& queuePointer(Event::Type type, const XPointerEvent& from);
    RawEvent& queueKey(Event::Type type);

    const double m_scale;
    int m_inputExtension = -1;
    std::deque<RawEvent> m_events;
    std::vector<std::string> m_droppedFiles;
    Clock::time_point m_collectTime, m_keyTime;
    PointerState m_keyState; // at the last key that X sent

    std::deque<unsigned long> m_warpRequests; // the numbers of the X requests that no event has seen done
    uint32_t m_warpsDone = 0;

    WindowId m_focus = 0; // as asked for or as last reported
    bool m_isFocusPending = false; // asked for a window that isn't on the screen yet
    Clock::time_point m_focusSettledTime;
    Clock::time_point m_focusCheckTime = main_thread::Forever;
    bool m_isFocusChanged = false;

    WindowId m_grabWanted = 0;
    WindowId m_grab = 0;

    XWindow m_clipboardHolder = 0; // SDL's window that offers our text, or m_dataHolder
    XWindow m_dataHolder = 0;
    Atom m_clipboardFormat = 0;
    std::string m_clipboardBytes;

    Cursor m_cursor = Cursor::Arrow;
    bool m_isCursorReset = false;
    SDL_Cursor* m_cursors[SDL_NUM_SYSTEM_CURSORS] = {};
    std::shared_ptr<const CursorPicture> m_cursorPicture;
    std::shared_ptr<const CursorPicture> m_madePicture; // of the cursor below
    SDL_Cursor* m_pictureCursor = nullptr;
};

Modifiers modifiersOfXState(unsigned state);
// With null for a window that isn't X's.
std::pair<::Display*, XWindow> xHandlesOf(SDL_Window* window);

}
