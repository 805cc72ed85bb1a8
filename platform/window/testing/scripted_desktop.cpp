/*
 * Plays the part of a desktop in memory, so that window code can run under a script without a real
 * display. The script's calls change the pointer and modifier state and queue events; the backend
 * hands these out one by one and picks the window for pointer, touch and key events as it does so.
 * Windows keep their pixels and the parts presented, which the script can read back. The visible
 * windows form a stack shared by the backend and the windows, the topmost last.
 */
#include "platform/window/testing/scripted_desktop.h"
#include "platform/window/desktop.h"
#include <algorithm>
#include <utility>

namespace platform::window::testing {

using Type = Event::Type;

namespace {

class ScriptedWindow;
using Stack = std::vector<ScriptedWindow*>;

// A window that is just data. It refers to the stack and focus of the screen that opened it, so it
// must not outlive that screen.
class ScriptedWindow : public NativeWindow {
public:
    ScriptedWindow(WindowId id, const WindowOptions& options, Stack& stack, WindowId& focus)
        : id(id)
        , area(options.area)
        , title(options.title)
        , m_stack(stack)
        , m_focus(focus)
    {
    }
    ~ScriptedWindow() override { std::erase(m_stack, this); }

    void setVisible(bool visible) override
    {
        // Removing it first keeps a window from standing in the stack twice, and showing it again
        // brings it to the top.
        std::erase(m_stack, this);
        if (visible)
            m_stack.push_back(this);
    }
    void setRect(Rect newArea) override { area = newArea; }
    void setTitle(const std::string& newTitle) override { title = newTitle; }
    void raise() override { setVisible(true); }
    void focus() override { m_focus = id; }

    void present(Pixels picture, Rect part) override
    {
        // A new size drops the old picture. Presented pixels are made opaque, so black becomes
        // 0xFF000000 and a 0 marks a pixel not presented since the size changed.
        if (size != area.size()) {
            size = area.size();
            pixels.assign(size_t(size.width) * size.height, 0);
        }
        // Only the right and bottom edges are clipped: the part must not begin at negative
        // coordinates, and must lie within the picture wherever it lies within the window.
        for (int y = part.y; y < std::min(part.y + part.height, size.height); ++y)
            for (int x = part.x; x < std::min(part.x + part.width, size.width); ++x)
                pixels[size_t(y) * size.width + x] = picture.data[size_t(y) * picture.width + x] | 0xFF000000;
        presented.push_back(part);
    }

    const WindowId id;
    Rect area;
    std::string title;
    Size size;
    std::vector<uint32_t> pixels;
    std::vector<Rect> presented;

private:
    Stack& m_stack;
    WindowId& m_focus;
};

ScriptedWindow& nativeOf(const Window& window)
{
    // The window must be known to the Desktop and have been opened by this backend, as neither the
    // lookup nor the cast is checked.
    return static_cast<ScriptedWindow&>(*Desktop::get().find(idOf(window))->native);
}

}

// The public state runs ahead with the script, while the focus and the touched window also follow
// the events as they are taken from the queue.
class ScriptedDesktop::Screen : public Backend {
public:
    Screen(Size size, double scale)
        : m_size(size)
        , m_scale(scale)
    {
    }

    // The event keeps the position, modifiers and time of this moment, so later script steps don't
    // alter it. The caller fills in the rest through the reference, which holds until the event is
    // taken: a deque doesn't move its elements when it grows at the end.
    RawEvent& queue(Type type, WindowId window = 0)
    {
        return m_events.emplace_back(RawEvent{{type, state.position, state.modifiers}, window, timeMs, m_warps});
    }

    std::unique_ptr<NativeWindow> open(WindowId id, const WindowOptions& options, std::string& error) override
    {
        if (!options.wantsOpenGl)
            return std::make_unique<ScriptedWindow>(id, options, stack, m_focus);
        error = "The scripted desktop has no OpenGL.";
        return nullptr;
    }

    // Which window gets an event is decided only now: it may not have existed when the event was queued.
    std::optional<RawEvent> nextEvent() override
    {
        if (m_events.empty())
            return {};
        RawEvent event = std::move(m_events.front());
        m_events.pop_front();
        switch (event.type) {
        case Type::Activated:
        // A Deactivated event queued without a window sets the focus to 0, so the keys after it go
        // to no window.
        case Type::Deactivated: m_focus = event.window; break;
        case Type::KeyDown:
        case Type::KeyUp:
        case Type::Character: event.window = m_focus; break;
        case Type::TouchMoved:
        // A touch stays with the window where it went down, even when the finger leaves it. All
        // fingers share this one window, that of the latest TouchDown.
        case Type::TouchUp: event.window = m_touched; break;
        case Type::Close:
        case Type::Resized: break;
        default:
            // There is no break, because the last hit is the topmost window. Where none contains
            // the position, the event keeps the window it was queued with, usually 0.
            for (const ScriptedWindow* window : stack)
                if (window->area.contains(event.position))
                    event.window = window->id;
            if (event.type == Type::TouchDown)
                m_touched = event.window;
        }
        return event;
    }

    Clock::time_point nextEventTime() override { return m_events.empty() ? main_thread::Forever : Clock::now(); }
    void grabPointer(WindowId) override { }
    PointerState pointer() override { return state; }

    void warpPointer(Point position) override
    {
        state.position = position;
        // Counted before queueing, so the move caused by the warp already carries the new number,
        // and events queued earlier still carry the old one.
        ++m_warps;
        queue(Type::PointerMoved);
    }

    void setCursor(Cursor newCursor, const std::shared_ptr<const CursorPicture>& picture) override
    {
        cursor = newCursor;
        cursorPicture = picture;
    }
    bool setClipboardText(const std::string& text) override { return setClipboardData("text", text); }
    std::optional<std::string> clipboardText() override { return clipboardData("text"); }
    bool setClipboardData(const std::string& format, const std::string& bytes) override
    {
        // There is room for one format: setting another replaces it, and asking for the former
        // then gives nothing.
        m_clipboard = {format, bytes};
        return true;
    }
    std::optional<std::string> clipboardData(const std::string& format) override
    {
        return format == m_clipboard.first ? std::optional(m_clipboard.second) : std::nullopt;
    }
    Rect workArea(std::optional<Point>) override { return {0, 0, m_size.width, m_size.height}; }
    double scale() override { return m_scale; }

    Stack stack;
    PointerState state;
    Cursor cursor = Cursor::Arrow;
    std::shared_ptr<const CursorPicture> cursorPicture;
    uint32_t timeMs = 0;

private:
    const Size m_size;
    const double m_scale;
    std::deque<RawEvent> m_events;
    uint32_t m_warps = 0;
    WindowId m_focus = 0;
    WindowId m_touched = 0;
    std::pair<std::string, std::string> m_clipboard; // format and bytes
};

ScriptedDesktop::ScriptedDesktop(Size screen, double scale)
    : m_screen(new Screen(screen, scale))
{
    // The backend's owner is now the unique_ptr passed on; m_screen remains as a way to reach it.
    useBackend(std::unique_ptr<Backend>(m_screen));
}

ScriptedDesktop::~ScriptedDesktop()
{
    closeDisplay();
}

void ScriptedDesktop::moveTo(Point position)
{
    // The pointer moves at once, before the event is taken, so a following moveBy starts from the
    // new place.
    m_screen->state.position = position;
    m_screen->queue(Type::PointerMoved);
}

void ScriptedDesktop::moveBy(Point distance)
{
    moveTo(pointer() + distance);
}

void ScriptedDesktop::press(Button button)
{
    // A full second separates this press from the last one, so that two clicks don't count as a
    // double click.
    m_screen->timeMs += 1000;
    // The modifiers change before the event is queued: a press already includes its own button,
    // and a release no longer does.
    m_screen->state.modifiers |= modifierOf(button);
    m_screen->queue(Type::ButtonDown).button = button;
}

void ScriptedDesktop::release(Button button)
{
    m_screen->state.modifiers &= ~modifierOf(button);
    m_screen->queue(Type::ButtonUp).button = button;
}

void ScriptedDesktop::click(Point position, Button button)
{
    moveTo(position);
    press(button);
    release(button);
}

void ScriptedDesktop::doubleClick(Point position, Button button)
{
    click(position, button);
    clickAgain(button);
}

void ScriptedDesktop::clickAgain(Button button)
{
    // With the 1000 ms that press adds, the new press comes 100 ms after the last: one at 5000 is
    // followed by one at 5100.
    m_screen->timeMs -= 900;
    press(button);
    release(button);
}

void ScriptedDesktop::turnWheel(int notches)
{
    m_screen->queue(Type::Wheel).wheel = notches * WheelNotch;
}

void ScriptedDesktop::touch(Type type, int64_t finger, Point position)
{
    RawEvent& event = m_screen->queue(type);
    // The touch has its own position; the mouse pointer stays where it was.
    event.touch = finger;
    event.position = position;
}

void ScriptedDesktop::dropFiles(std::vector<std::string> files)
{
    m_screen->queue(Type::FilesDropped).files = std::move(files);
}

void ScriptedDesktop::keyDown(Key key)
{
    m_screen->state.modifiers |= modifierOf(key);
    m_screen->queue(Type::KeyDown).key = key;
}

void ScriptedDesktop::keyUp(Key key)
{
    m_screen->state.modifiers &= ~modifierOf(key);
    m_screen->queue(Type::KeyUp).key = key;
}

void ScriptedDesktop::pressKey(Key key, Modifiers modifiers)
{
    // Modifiers go down before the key and up after it, so both events of the key carry them. No
    // Character event is sent; that is what type is for.
    const Key modifierKeys[] = {Key::Control, Key::Alt, Key::Shift};
    for (Key modifier : modifierKeys)
        if (modifiers & modifierOf(modifier))
            keyDown(modifier);
    keyDown(key);
    keyUp(key);
    for (Key modifier : modifierKeys)
        if (modifiers & modifierOf(modifier))
            keyUp(modifier);
}

void ScriptedDesktop::type(std::u32string_view text)
{
    for (char32_t character : text) {
        // A character without a key of its own comes as a Character event alone.
        const Key key = keyOf(character);
        if (key != Key::None)
            keyDown(key);
        m_screen->queue(Type::Character).character = character;
        if (key != Key::None)
            keyUp(key);
    }
}

void ScriptedDesktop::requestClose(Window& window)
{
    m_screen->queue(Type::Close, idOf(window));
}

void ScriptedDesktop::placeWindow(Window& window, Rect area)
{
    // The window has its new area at once, while the program hears of it when it takes the event.
    // Pointer events still waiting in the queue are therefore matched against the new area.
    nativeOf(window).area = m_screen->queue(Type::Resized, idOf(window)).area = area;
}

void ScriptedDesktop::focusOtherProgram()
{
    m_screen->queue(Type::Deactivated);
}

void ScriptedDesktop::focus(Window& window)
{
    m_screen->queue(Type::Activated, idOf(window));
}

std::vector<Window*> ScriptedDesktop::windows() const
{
    // Visible windows only, from the bottom to the top.
    std::vector<Window*> windows;
    for (const ScriptedWindow* window : m_screen->stack)
        windows.push_back(Desktop::get().windowOf(window->id));
    return windows;
}

std::string ScriptedDesktop::title(const Window& window) const
{
    return nativeOf(window).title;
}

Pixels ScriptedDesktop::pixels(const Window& window) const
{
    const ScriptedWindow& native = nativeOf(window);
    // This points into the window's own buffer, so it is good until a picture of another size is
    // presented or the window goes. The size is that of the last presented picture, which can lag
    // behind the area.
    return {native.pixels.data(), native.size.width, native.size.height};
}

std::vector<Rect> ScriptedDesktop::takePresented(const Window& window)
{
    // Taking empties the list, so the next call gives just what was presented since.
    return std::exchange(nativeOf(window).presented, {});
}

Cursor ScriptedDesktop::cursor() const
{
    return m_screen->cursor;
}

std::shared_ptr<const CursorPicture> ScriptedDesktop::cursorPicture() const
{
    return m_screen->cursorPicture;
}

Point ScriptedDesktop::pointer() const
{
    return m_screen->state.position;
}

}
