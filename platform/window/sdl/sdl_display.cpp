#include "platform/folders.h"
#include "platform/shared_library.h"
#include "platform/window/sdl/sdl.h"
#include <algorithm>
#include <charconv>
#include <cstring>
#include <filesystem>
#include <utility>

namespace platform::window {

namespace {

// An input method answers over a connection of its own, which only SDL's pump reads. It is looked at often
// for a while after each key, and else now and then.
constexpr auto TypingTime = std::chrono::seconds(1);
constexpr auto LongestSleepWhileTyping = std::chrono::milliseconds(10);
constexpr auto LongestSleep = std::chrono::milliseconds(250);
// Between two of our windows the focus may rest on none for a moment.
constexpr auto FocusGapTime = std::chrono::milliseconds(50);
constexpr double MaxScale = 8;

// 0 without one.
double readNumber(const char* text)
{
    double number = 0;
    if (text)
        std::from_chars(text + std::strspn(text, " \t"), text + std::strlen(text), number);
    return number;
}

// The screen's millimetres are no help: X servers make them up.
double readScale(::Display* x)
{
    double scale = readNumber(std::getenv("CORVINTA_SCALE"));
    const char* resources = XResourceManagerString(x);
    if (const char* dpi = resources ? std::strstr(resources, "Xft.dpi:") : nullptr; dpi && !(scale > 0))
        scale = readNumber(dpi + std::strlen("Xft.dpi:")) / 96;
    return scale > 1 ? std::min(scale, MaxScale) : 1;
}

XWindow readFocus(::Display* x)
{
    XWindow focused = 0;
    int ignored;
    XGetInputFocus(x, &focused, &ignored);
    return focused;
}

// At each start Xlib reads half a megabyte of compose sequences, unless it has a folder for what it makes of them. A
// user's own sequences are read anew: Xlib wouldn't notice changes in files that they include.
void keepComposeSequences()
{
    const char* folder = std::getenv("XDG_RUNTIME_DIR");
    std::error_code ignored;
    if (folder && !std::getenv("XCOMPOSEFILE") && !std::filesystem::exists(HomeFolder() + "/.XCompose", ignored))
        setenv("XCOMPOSECACHE", folder, 0);
}

SDL_SystemCursor systemCursorOf(Cursor cursor)
{
    switch (cursor) {
    case Cursor::Wait: return SDL_SYSTEM_CURSOR_WAIT;
    case Cursor::Cross: return SDL_SYSTEM_CURSOR_CROSSHAIR;
    case Cursor::IBeam: return SDL_SYSTEM_CURSOR_IBEAM;
    case Cursor::Link:
    case Cursor::DropAllowed: return SDL_SYSTEM_CURSOR_HAND;
    case Cursor::No:
    case Cursor::DropRefused: return SDL_SYSTEM_CURSOR_NO;
    case Cursor::Move: return SDL_SYSTEM_CURSOR_SIZEALL;
    case Cursor::SizeDiagonal: return SDL_SYSTEM_CURSOR_SIZENWSE;
    case Cursor::SizeVertical: return SDL_SYSTEM_CURSOR_SIZENS;
    case Cursor::SizeHorizontal: return SDL_SYSTEM_CURSOR_SIZEWE;
    default: return SDL_SYSTEM_CURSOR_ARROW;
    }
}

}

std::unique_ptr<Backend> connectToDisplay()
{
    const char* name = std::getenv("DISPLAY");
    if (!name || !*name)
        return nullptr;
    const std::pair<const char*, const char*> hints[] = {
        {SDL_HINT_VIDEODRIVER, "x11"}, // else SDL falls back on a driver whose windows nobody sees
        {SDL_HINT_VIDEO_ALLOW_SCREENSAVER, "1"},
        {SDL_HINT_VIDEO_X11_NET_WM_BYPASS_COMPOSITOR, "0"},
        {SDL_HINT_NO_SIGNAL_HANDLERS, "1"},
        {SDL_HINT_FRAMEBUFFER_ACCELERATION, "0"},
        {SDL_HINT_MOUSE_AUTO_CAPTURE, "0"},
        {SDL_HINT_IME_SHOW_UI, "1"},
    };
    for (const auto& [hint, value] : hints)
        SDL_SetHintWithPriority(hint, value, SDL_HINT_OVERRIDE);
    // Xlib's own handler ends the program, also for asking the focus for a window that was just taken off the screen.
    XSetErrorHandler([](::Display*, XErrorEvent*) { return 0; });
    // Called when the display goes away. Like a kill, this leaves nothing half done, while Xlib's own handler calls
    // exit, which destroys what other threads still use.
    XSetIOErrorHandler([](::Display*) -> int { std::_Exit(EXIT_FAILURE); });
    keepComposeSequences();
    if (SDL_Init(SDL_INIT_VIDEO) != 0)
        return nullptr;

    // SDL names its connection only through a window.
    SDL_Window* probe = SDL_CreateWindow("", 0, 0, 1, 1, SDL_WINDOW_HIDDEN);
    ::Display* x = xHandlesOf(probe).first;
    SDL_DestroyWindow(probe);
    if (x)
        return std::make_unique<SdlDisplay>(x);
    SDL_Quit();
    return nullptr;
}

SdlDisplay::SdlDisplay(::Display* x)
    : x(x)
    , m_scale(readScale(x))
{
    int ignored;
    XQueryExtension(x, "XInputExtension", &m_inputExtension, &ignored, &ignored);
    // The filter sees each X event while its data is still there, and keeps SDL's own queue empty.
    SDL_EventState(SDL_SYSWMEVENT, SDL_ENABLE);
    SDL_SetEventFilter(
        [](void* display, SDL_Event* event) {
            static_cast<SdlDisplay*>(display)->translate(*event);
            // SDL reports no files of a drop whose beginning was filtered out.
            return int(event->type == SDL_DROPBEGIN);
        },
        this);
}

SdlDisplay::~SdlDisplay()
{
    SDL_SetEventFilter(nullptr, nullptr);
    if (glContext) {
        KeepLibrariesForLeakCheck();
        SDL_GL_DeleteContext(glContext);
        SDL_GL_UnloadLibrary();
    }
    SDL_Quit();
}

std::unique_ptr<NativeWindow> SdlDisplay::open(WindowId id, const WindowOptions& options, std::string& error)
{
    Uint32 flags = SDL_WINDOW_HIDDEN | SDL_WINDOW_BORDERLESS;
    flags |= options.isPopup ? SDL_WINDOW_POPUP_MENU : SDL_WINDOW_RESIZABLE;
    if (options.wantsOpenGl) {
        flags |= SDL_WINDOW_OPENGL;
        for (SDL_GLattr channel : {SDL_GL_RED_SIZE, SDL_GL_GREEN_SIZE, SDL_GL_BLUE_SIZE})
            SDL_GL_SetAttribute(channel, 8);
        SDL_GL_SetAttribute(SDL_GL_DEPTH_SIZE, 0);
    }
    const Rect area = options.area;
    SDL_Window* created = SDL_CreateWindow(options.title.c_str(), area.x, area.y, area.width, area.height, flags);
    if (!created) {
        error = SDL_GetError();
        return nullptr;
    }
    auto window = std::make_unique<SdlWindow>(*this, id, created, options);
    if (!options.wantsOpenGl)
        return window;

    // SDL unloads the library with the last window that uses it, but the context lives on.
    if (!glContext && (glContext = SDL_GL_CreateContext(created)))
        SDL_GL_LoadLibrary(nullptr);
    if (!glContext || !window->makeGlCurrent()) {
        error = SDL_GetError();
        return nullptr;
    }
    // The caller's tick paces the frames; waiting for the screen would hold up the input of all windows.
    SDL_GL_SetSwapInterval(0);
    return window;
}

std::optional<RawEvent> SdlDisplay::nextEvent()
{
    if (m_events.empty())
        collectEvents();
    if (m_events.empty())
        return {};
    RawEvent event = std::move(m_events.front());
    m_events.pop_front();
    return event;
}

void SdlDisplay::collectEvents()
{
    m_collectTime = Clock::now();
    SDL_PumpEvents();
    SDL_FlushEvent(SDL_DROPBEGIN);
    for (SdlWindow* window : windows)
        checkArea(*window);
    checkFocus();
    applyGrab();
    if (std::exchange(m_isCursorReset, false))
        applyCursor();
}

void SdlDisplay::checkArea(SdlWindow& window)
{
    if (const auto area = window.takeNewArea())
        queue(Event::Type::Resized, &window).area = *area;
}

Clock::time_point SdlDisplay::nextEventTime()
{
    const auto now = Clock::now();
    if (!m_events.empty() || m_isFocusChanged || XEventsQueued(x, QueuedAfterFlush) > 0)
        return now;
    const bool isTyping = now < m_keyTime + TypingTime;
    auto next = std::min(m_collectTime + (isTyping ? LongestSleepWhileTyping : LongestSleep), m_focusCheckTime);
    for (const SdlWindow* window : windows)
        next = std::min(next, window->nextCheckTime());
    return next;
}

void SdlDisplay::requestFocus(WindowId id)
{
    SdlWindow* window = findWindow(&SdlWindow::id, id);
    // What is still in the queue happened before this, such as the focus for a click that has opened the window.
    std::erase_if(m_events, [](const RawEvent& event) {
        return event.type == Event::Type::Activated || event.type == Event::Type::Deactivated;
    });
    // An earlier request for another window may still be on its way.
    if (readFocus(x) == window->xWindow && m_focus == id)
        return;
    noteFocus(id);
    m_isFocusPending = !window->takeFocus();
    m_focusCheckTime = m_focusSettledTime = Clock::now() + SettleTime;
}

bool SdlDisplay::noteFocus(WindowId id)
{
    const bool isNew = std::exchange(m_focus, id) != id;
    for (SdlWindow* window : windows)
        window->selectKeys(window->id == id);
    return isNew;
}

void SdlDisplay::leaveFocus(XWindow window)
{
    if (!noteFocus(0))
        return;
    m_isFocusPending = false;
    XSetInputFocus(x, window, RevertToParent, CurrentTime);
    XFlush(x);
}

void SdlDisplay::checkFocus()
{
    const auto now = Clock::now();
    const bool isChanged = std::exchange(m_isFocusChanged, false);
    if (!isChanged && now < m_focusCheckTime)
        return;
    if (m_isFocusPending) {
        SdlWindow* wanted = findWindow(&SdlWindow::id, m_focus);
        m_isFocusPending = wanted && !wanted->takeFocus();
        // A window on its way to the screen stays the active one, however long the window manager takes.
        m_focusSettledTime = now + SettleTime;
        m_focusCheckTime = m_isFocusPending ? main_thread::Forever : m_focusSettledTime;
        return;
    }
    if (now < m_focusSettledTime)
        return;

    const SdlWindow* window = findWindow(&SdlWindow::xWindow, readFocus(x));
    m_focusCheckTime = main_thread::Forever;
    if (!window && isChanged) {
        m_focusCheckTime = now + FocusGapTime;
        return;
    }
    // Between two windows of a program none is shown; that is not the user's doing.
    if (window || std::ranges::any_of(windows, &SdlWindow::isVisible))
        isInBackground = !window;
    if (noteFocus(window ? window->id : 0))
        queue(window ? Event::Type::Activated : Event::Type::Deactivated, window);
}

void SdlDisplay::grabPointer(WindowId window)
{
    if (!window && m_grabWanted) {
        XUngrabPointer(x, CurrentTime);
        XFlush(x);
        m_grab = 0;
    }
    m_grabWanted = window;
    applyGrab();
}

// Another program may hold the pointer for a moment; then the next pump tries again.
void SdlDisplay::applyGrab()
{
    const SdlWindow* window = findWindow(&SdlWindow::id, m_grabWanted);
    if (!window || m_grab == m_grabWanted)
        return;
    const int result = XGrabPointer(x, window->xWindow, True, ButtonPressMask | ButtonReleaseMask | PointerMotionMask,
        GrabModeAsync, GrabModeAsync, 0, 0, CurrentTime);
    if (result == GrabSuccess)
        m_grab = m_grabWanted;
}

PointerState SdlDisplay::pointer()
{
    XWindow ignoredWindow;
    Point position, ignored;
    unsigned state = 0;
    XQueryPointer(x, DefaultRootWindow(x), &ignoredWindow, &ignoredWindow, &position.x, &position.y, &ignored.x,
        &ignored.y, &state);
    return {position, modifiersOfXState(state)};
}

void SdlDisplay::warpPointer(Point position)
{
    m_warpRequests.push_back(NextRequest(x));
    XWarpPointer(x, 0, DefaultRootWindow(x), 0, 0, 0, 0, position.x, position.y);
    XFlush(x);
}

void SdlDisplay::setCursor(Cursor cursor, const std::shared_ptr<const CursorPicture>& picture)
{
    if (cursor == m_cursor && picture == m_cursorPicture)
        return;
    m_cursor = cursor;
    m_cursorPicture = picture;
    applyCursor();
}

void SdlDisplay::applyCursor()
{
    if (m_cursorPicture && m_madePicture != m_cursorPicture) {
        m_madePicture = m_cursorPicture;
        const auto& [pixels, size, hotSpot] = *m_cursorPicture;
        SDL_FreeCursor(m_pictureCursor);
        SDL_Surface* surface = SDL_CreateRGBSurfaceWithFormatFrom(const_cast<uint32_t*>(pixels.data()), size.width,
            size.height, 32, size.width * 4, SDL_PIXELFORMAT_ARGB8888);
        m_pictureCursor = SDL_CreateColorCursor(surface, hotSpot.x, hotSpot.y);
        SDL_FreeSurface(surface);
    }
    if (m_cursorPicture && m_pictureCursor) {
        SDL_ShowCursor(SDL_ENABLE);
        SDL_SetCursor(m_pictureCursor);
        return;
    }
    const SDL_SystemCursor kind = systemCursorOf(m_cursor);
    if (!m_cursors[kind])
        m_cursors[kind] = SDL_CreateSystemCursor(kind);
    SDL_ShowCursor(m_cursor == Cursor::Hollow ? SDL_DISABLE : SDL_ENABLE);
    SDL_SetCursor(m_cursors[kind]);
}

void* SdlDisplay::glProc(const char* name)
{
    return glContext ? SDL_GL_GetProcAddress(name) : nullptr;
}

std::vector<unsigned long> SdlDisplay::readProperty(XWindow window, const char* name) const
{
    Atom type;
    int format = 0;
    unsigned long count = 0, rest;
    unsigned char* data = nullptr;
    XGetWindowProperty(x, window, atom(name), 0, 1024, False, AnyPropertyType, &type, &format, &count, &rest, &data);
    std::vector<unsigned long> values;
    if (data && format == 32)
        values.assign(reinterpret_cast<unsigned long*>(data), reinterpret_cast<unsigned long*>(data) + count);
    XFree(data);
    return values;
}

bool SdlDisplay::hasWindowManager() const
{
    // A manager that has died leaves the property on the root behind, but not the window that it names.
    const auto sign = readProperty(DefaultRootWindow(x), "_NET_SUPPORTING_WM_CHECK");
    return !sign.empty() && readProperty(sign[0], "_NET_SUPPORTING_WM_CHECK") == sign;
}

bool SdlDisplay::managerSupports(const char* feature) const
{
    return hasWindowManager()
        && std::ranges::count(readProperty(DefaultRootWindow(x), "_NET_SUPPORTED"), atom(feature)) > 0;
}

}
