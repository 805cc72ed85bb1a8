#include "platform/window/sdl/sdl.h"
#include <algorithm>
#include <bit>
#include <thread>
#include <utility>

namespace platform::window {

// Numbers in the requests to a window manager.
constexpr long FromApplication = 1;
constexpr long MoveByPointer = 8, CancelMove = 11;

std::pair<::Display*, XWindow> xHandlesOf(SDL_Window* window)
{
    SDL_SysWMinfo info{};
    SDL_VERSION(&info.version);
    if (!window || !SDL_GetWindowWMInfo(window, &info) || info.subsystem != SDL_SYSWM_X11)
        return {};
    return {info.info.x11.display, info.info.x11.window};
}

SdlWindow::SdlWindow(SdlDisplay& display, WindowId id, SDL_Window* window, const WindowOptions& options)
    : id(id)
    , sdlWindow(window)
    , xWindow(xHandlesOf(window).second)
    , m_display(display)
    , m_x(display.x)
    , m_isPopup(options.isPopup)
    , m_area(options.area)
    , m_glSize(options.area.size())
{
    display.windows.push_back(this);
    // SDL ends any pointer grab, also ours, whenever it hears that the pointer has entered a window.
    XWindowAttributes attributes{};
    XGetWindowAttributes(m_x, xWindow, &attributes);
    m_eventMask = attributes.your_event_mask & ~EnterWindowMask;
    XSelectInput(m_x, xWindow, m_eventMask);
    m_visual = attributes.visual;
    m_depth = attributes.depth;
    m_takesOurPixels
        = m_visual && m_visual->red_mask == 0xFF0000 && m_visual->green_mask == 0xFF00 && m_visual->blue_mask == 0xFF;
    // Without a background X leaves the old picture until the new one is painted; with one, a resize flickers.
    XSetWindowBackgroundPixmap(m_x, xWindow, 0);
}

SdlWindow::~SdlWindow()
{
    std::erase(m_display.windows, this);
    // An embedded window goes with its host, perhaps just now. SDL would wait for ever until it leaves the screen.
    if (m_host) {
        XEvent unmapped{};
        unmapped.xunmap = {.type = UnmapNotify, .display = m_x, .window = xWindow};
        XPutBackEvent(m_x, &unmapped);
    }
    SDL_DestroyWindow(sdlWindow);
}

void SdlWindow::setVisible(bool visible)
{
    m_isVisible = visible;
    m_isMinimised = false;
    if (visible) {
        const Atom states[]
            = {m_display.atom("_NET_WM_STATE_MAXIMIZED_VERT"), m_display.atom("_NET_WM_STATE_MAXIMIZED_HORZ")};
        XChangeProperty(m_x, xWindow, m_display.atom("_NET_WM_STATE"), XA_ATOM, 32, PropModeReplace,
            reinterpret_cast<const unsigned char*>(states), m_isMaximised ? 2 : 0);
        // The time 0 asks the window manager to leave the focus where it is.
        const Atom userTime = m_display.atom("_NET_WM_USER_TIME");
        if (const long never = 0; m_display.isInBackground)
            XChangeProperty(m_x, xWindow, userTime, XA_CARDINAL, 32, PropModeReplace,
                reinterpret_cast<const unsigned char*>(&never), 1);
        else
            XDeleteProperty(m_x, xWindow, userTime);
        writeSizeHints();
        XMapRaised(m_x, xWindow);
        expectArea();
    } else {
        XWithdrawWindow(m_x, xWindow, DefaultScreen(m_x));
    }
    XFlush(m_x);
}

void SdlWindow::setRect(Rect area)
{
    const Rect before = std::exchange(m_area, area);
    if (area.size() != before.size())
        writeSizeHints();
    // Some window managers keep a window on the screen, and judge the new position by the old size.
    if (area.width < before.width || area.height < before.height)
        XResizeWindow(m_x, xWindow, std::min(area.width, before.width), std::min(area.height, before.height));
    if (m_host)
        XResizeWindow(m_x, xWindow, area.width, area.height);
    else
        XMoveResizeWindow(m_x, xWindow, area.x, area.y, area.width, area.height);
    XFlush(m_x);
    expectArea();
}

void SdlWindow::writeSizeHints()
{
    XSizeHints hints{};
    hints.flags = USPosition | USSize | PMinSize | PWinGravity | (m_most ? PMaxSize : 0);
    hints.win_gravity = StaticGravity;
    hints.x = m_area.x;
    hints.y = m_area.y;
    hints.width = m_area.width;
    hints.height = m_area.height;
    hints.min_width = std::min(m_least.width, m_area.width);
    hints.min_height = std::min(m_least.height, m_area.height);
    if (m_most) {
        hints.max_width = std::max(m_most->width, m_area.width);
        hints.max_height = std::max(m_most->height, m_area.height);
    }
    XSetWMNormalHints(m_x, xWindow, &hints);
}

void SdlWindow::setSizeLimits(Size least, Size most)
{
    if (least == m_least && most == m_most)
        return;
    m_least = least;
    m_most = most;
    writeSizeHints();
}

void SdlWindow::expectArea()
{
    if (m_isVisible && !m_isPopup && !m_host)
        m_checkTime = Clock::now() + SettleTime;
}

std::optional<Rect> SdlWindow::takeNewArea()
{
    const bool isSettling = m_checkTime != main_thread::Forever;
    if (isSettling ? Clock::now() < m_checkTime : !m_isConfigured)
        return {};
    m_checkTime = main_thread::Forever;
    m_isConfigured = false;
    XWindowAttributes attributes;
    if (!m_isVisible || m_isPopup || !XGetWindowAttributes(m_x, xWindow, &attributes))
        return {};
    Rect area{0, 0, attributes.width, attributes.height};
    XWindow child;
    XTranslateCoordinates(m_x, xWindow, attributes.root, 0, 0, &area.x, &area.y, &child);
    if (area == m_area)
        return {};
    readManagerState();
    return m_area = area;
}

void SdlWindow::readManagerState()
{
    if (!m_isVisible)
        return;
    const auto states = m_display.readProperty(xWindow, "_NET_WM_STATE");
    const auto has = [&](const char* name) { return std::ranges::count(states, m_display.atom(name)) > 0; };
    m_isMaximised = has("_NET_WM_STATE_MAXIMIZED_VERT") && has("_NET_WM_STATE_MAXIMIZED_HORZ");
    m_isMinimised = has("_NET_WM_STATE_HIDDEN");
}

bool SdlWindow::setMaximised(bool maximised)
{
    if (m_host)
        return true;
    if (m_isPopup || !m_display.hasWindowManager()) {
        m_isMaximised = false;
        return !maximised;
    }
    // A tiling window manager knows no such state, and would not answer.
    if (!m_display.managerSupports("_NET_WM_STATE_MAXIMIZED_VERT"))
        return true;
    m_isMaximised = maximised;
    m_checkTime = main_thread::Forever;
    if (m_isVisible)
        askManager("_NET_WM_STATE",
            {maximised, long(m_display.atom("_NET_WM_STATE_MAXIMIZED_VERT")),
                long(m_display.atom("_NET_WM_STATE_MAXIMIZED_HORZ")), FromApplication});
    return true;
}

void SdlWindow::askManager(const char* request, std::initializer_list<long> values)
{
    XEvent event{};
    event.xclient = {.type = ClientMessage, .window = xWindow, .message_type = m_display.atom(request), .format = 32};
    std::ranges::copy(values, event.xclient.data.l);
    XSendEvent(m_x, DefaultRootWindow(m_x), False, SubstructureNotifyMask | SubstructureRedirectMask, &event);
    XFlush(m_x);
}

bool SdlWindow::startMove(Point pressed)
{
    if (m_isPopup || m_host || !m_display.managerSupports("_NET_WM_MOVERESIZE")
        || !(m_display.pointer().modifiers & Modifier::LeftButton))
        return false;
    // From here on every new place is the user's.
    m_checkTime = main_thread::Forever;
    m_isConfigured = true;
    m_display.grabPointer(0);
    askManager("_NET_WM_MOVERESIZE", {pressed.x, pressed.y, MoveByPointer, Button1, FromApplication});
    return true;
}

void SdlWindow::cancelMove()
{
    askManager("_NET_WM_MOVERESIZE", {0, 0, CancelMove, Button1, FromApplication});
}

void SdlWindow::setMinimised(bool minimised)
{
    if (!m_isVisible)
        return;
    if (minimised)
        XIconifyWindow(m_x, xWindow, DefaultScreen(m_x));
    else
        XMapRaised(m_x, xWindow);
    XFlush(m_x);
}

void SdlWindow::setTitle(const std::string& title)
{
    SDL_SetWindowTitle(sdlWindow, title.c_str());
}

void SdlWindow::setIcon(Pixels icon)
{
    SDL_Surface* surface = SDL_CreateRGBSurfaceWithFormatFrom(
        const_cast<uint32_t*>(icon.data), icon.width, icon.height, 32, icon.width * 4, SDL_PIXELFORMAT_ARGB8888);
    SDL_SetWindowIcon(sdlWindow, surface);
    SDL_FreeSurface(surface);
}

void SdlWindow::setOwner(NativeWindow* owner)
{
    if (owner)
        XSetTransientForHint(m_x, xWindow, static_cast<SdlWindow*>(owner)->topLevelWindow());
    else
        XDeleteProperty(m_x, xWindow, XA_WM_TRANSIENT_FOR);
}

// The one that the window manager knows: for an embedded window its host's.
XWindow SdlWindow::topLevelWindow() const
{
    XWindow window = m_host ? m_host : xWindow;
    while (m_host && m_display.readProperty(window, "WM_STATE").empty()) {
        XWindow root, parent = 0, *children = nullptr;
        unsigned count;
        if (!XQueryTree(m_x, window, &root, &parent, &children, &count))
            break;
        XFree(children);
        if (parent == root)
            break;
        window = parent;
    }
    return window;
}

void SdlWindow::embed(uintptr_t host)
{
    m_host = host;
    selectKeys(false);
    if (m_isVisible)
        XWithdrawWindow(m_x, xWindow, DefaultScreen(m_x));
    // A window manager would take back a window that it hasn't let go of.
    const auto isManaged = [&] {
        const auto state = m_display.readProperty(xWindow, "WM_STATE");
        return !state.empty() && state[0] != WithdrawnState;
    };
    for (const auto end = Clock::now() + AnswerTime; isManaged() && Clock::now() < end;)
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    if (host)
        XReparentWindow(m_x, xWindow, host, 0, 0);
    else
        XReparentWindow(m_x, xWindow, DefaultRootWindow(m_x), m_area.x, m_area.y);
    if (m_isVisible)
        XMapRaised(m_x, xWindow);
    XFlush(m_x);
    m_checkTime = main_thread::Forever;
    m_isConfigured = true;
    expectArea();
}

void SdlWindow::selectKeys(bool hasFocus)
{
    const long keys = m_host && !hasFocus ? KeyPressMask | KeyReleaseMask : 0;
    XSelectInput(m_x, xWindow, m_eventMask & ~keys);
}

void SdlWindow::focusHost()
{
    m_display.leaveFocus(topLevelWindow());
}

void SdlWindow::raise()
{
    XRaiseWindow(m_x, xWindow);
    XFlush(m_x);
}

void SdlWindow::focus()
{
    m_display.requestFocus(id);
}

bool SdlWindow::takeFocus()
{
    XWindowAttributes attributes;
    if (!XGetWindowAttributes(m_x, xWindow, &attributes) || attributes.map_state != IsViewable)
        return false;
    const bool hasManager = !m_host && m_display.hasWindowManager();
    // A box that comes while the user types in another program must not get those keys.
    if (hasManager && m_display.isInBackground) {
        askManager(
            "_NET_WM_STATE", {true, long(m_display.atom("_NET_WM_STATE_DEMANDS_ATTENTION")), 0, FromApplication});
        return true;
    }
    // The request also brings back a minimised window. Not all window managers hand over the focus for it alone.
    if (hasManager)
        askManager("_NET_ACTIVE_WINDOW", {FromApplication, CurrentTime});
    XSetInputFocus(m_x, xWindow, RevertToParent, CurrentTime);
    XFlush(m_x);
    return true;
}

// SDL learns a new size from its event. Where that comes later still, X asks for the whole picture again.
Size SdlWindow::catchUpWithSize()
{
    Size known;
    SDL_GetWindowSize(sdlWindow, &known.width, &known.height);
    if (known != m_area.size()) {
        XSync(m_x, False);
        SDL_PumpEvents();
        SDL_GetWindowSize(sdlWindow, &known.width, &known.height);
    }
    return known;
}

// For the visuals of displays with another depth than 24 bits.
static std::vector<char> convertPixels(Pixels picture, Rect area, XImage* target)
{
    const auto channel = [](uint32_t pixel, int shift, unsigned long mask) {
        const unsigned long most = mask >> std::countr_zero(mask);
        return ((pixel >> shift & 0xFF) * most + 127) / 255 << std::countr_zero(mask);
    };
    std::vector<char> bytes(size_t(target->bytes_per_line) * area.height);
    target->data = bytes.data();
    for (int y = 0; y < area.height; ++y)
        for (int x = 0; x < area.width; ++x) {
            const uint32_t pixel = picture.data[size_t(area.y + y) * picture.width + area.x + x];
            XPutPixel(target, x, y,
                channel(pixel, 16, target->red_mask) | channel(pixel, 8, target->green_mask)
                    | channel(pixel, 0, target->blue_mask));
        }
    return bytes;
}

void SdlWindow::send(Pixels picture, Rect area)
{
    XImage* image = XCreateImage(m_x, m_visual, m_depth, ZPixmap, 0, nullptr, area.width, area.height, 32, 0);
    if (!image)
        return;
    std::vector<char> converted;
    if (m_takesOurPixels && image->bits_per_pixel == 32) {
        image->byte_order = std::endian::native == std::endian::little ? LSBFirst : MSBFirst;
        image->bytes_per_line = picture.width * 4;
        image->data
            = reinterpret_cast<char*>(const_cast<uint32_t*>(picture.data + size_t(area.y) * picture.width + area.x));
    } else {
        converted = convertPixels(picture, area, image);
    }
    const GC context = XCreateGC(m_x, xWindow, 0, nullptr);
    XPutImage(m_x, xWindow, context, image, 0, 0, area.x, area.y, area.width, area.height);
    XFreeGC(m_x, context);
    image->data = nullptr;
    XDestroyImage(image);
    XFlush(m_x);
}

// SDL has no surface for some visuals, such as those of 30 bits a pixel.
bool SdlWindow::share(Pixels picture, Rect area)
{
    catchUpWithSize();
    SDL_Surface* surface = SDL_GetWindowSurface(sdlWindow);
    if (!surface)
        return false;
    const SDL_Rect part{
        area.x, area.y, std::min(area.width, surface->w - area.x), std::min(area.height, surface->h - area.y)};
    if (part.w <= 0 || part.h <= 0)
        return true;
    auto* target = static_cast<char*>(surface->pixels) + size_t(part.y) * surface->pitch
        + size_t(part.x) * surface->format->BytesPerPixel;
    SDL_ConvertPixels(part.w, part.h, SDL_PIXELFORMAT_RGB888, picture.data + size_t(part.y) * picture.width + part.x,
        picture.width * 4, surface->format->format, target, surface->pitch);
    SDL_UpdateWindowSurfaceRects(sdlWindow, &part, 1);
    return true;
}

// Large pictures go quicker through the shared memory of SDL's surface. But a new surface costs a page fault for every
// 4 KB, more time than the painting, so a window gets one when it keeps its size and repaints large parts repeatedly.
// On a display with other pixels everything takes that way: SDL rounds the colours differently from convertPixels.
void SdlWindow::present(Pixels picture, Rect area)
{
    constexpr int64_t largePixels = 1 << 16;
    constexpr int largePicturesBeforeSharing = 8;
    if (const Size size{picture.width, picture.height}; std::exchange(m_pictureSize, size) != size)
        m_largePictures = 0;
    const bool isLarge = int64_t(area.width) * area.height >= largePixels;
    const bool isWorthSharing = isLarge && m_largePictures == largePicturesBeforeSharing;
    m_largePictures += isLarge && !isWorthSharing;
    if ((m_takesOurPixels && !isWorthSharing) || !share(picture, area))
        send(picture, area);
}

bool SdlWindow::makeGlCurrent()
{
    return SDL_GL_MakeCurrent(sdlWindow, m_display.glContext) == 0;
}

void SdlWindow::swapGlBuffers()
{
    const Size size = catchUpWithSize();
    SDL_GL_SwapWindow(sdlWindow);
    // A software driver takes up a new size only with a swap, so this frame was cut to the old one.
    if (std::exchange(m_glSize, size) != size)
        m_display.queue(Event::Type::Paint, this).area = {0, 0, size.width, size.height};
}

}
