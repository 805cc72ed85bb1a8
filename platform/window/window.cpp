/*
 * Opens windows and carries out what is asked of them, by changing a State that the Window object
 * shares with the desktop's list. The desktop keeps the roles a window can have, such as active or
 * capturing, as ids with 0 for none, so a window that is hidden or destroyed must give them up
 * here. Sizes, titles and pixels go to the backend's native window, while activation, painting and
 * the sending of events go through the desktop. Handlers may destroy the window, so a call that
 * runs them comes last in its method.
 */
#include "platform/window/desktop.h"
#include <algorithm>
#include <utility>

namespace platform::window {

// Beyond these the window system's 16-bit numbers wrap.
constexpr int MaxWindowLength = 16384;
constexpr int MaxWindowPosition = 32000;

static Rect limited(Rect area)
{
    return {std::clamp(area.x, -MaxWindowPosition, MaxWindowPosition),
        std::clamp(area.y, -MaxWindowPosition, MaxWindowPosition), std::clamp(area.width, 1, MaxWindowLength),
        std::clamp(area.height, 1, MaxWindowLength)};
}

Rect intersected(Rect a, Rect b)
{
    const int left = std::max(a.x, b.x), top = std::max(a.y, b.y);
    // The far edges are summed in 64 bits: x 290 with a width of 0x7FFFFFFF would overflow an int,
    // but cut to a window 300 wide it gives a width of 10.
    const int64_t right = std::min(int64_t(a.x) + a.width, int64_t(b.x) + b.width);
    const int64_t bottom = std::min(int64_t(a.y) + a.height, int64_t(b.y) + b.height);
    return right > left && bottom > top ? Rect{left, top, int(right - left), int(bottom - top)} : Rect{};
}

static Rect clipped(Rect area, Size size)
{
    return intersected(area, {0, 0, size.width, size.height});
}

static Rect united(Rect a, Rect b)
{
    // An empty area must not count, or its corner at 0,0 would stretch the result to the window's
    // own corner.
    if (a.isEmpty() || b.isEmpty())
        return a.isEmpty() ? b : a;
    const int left = std::min(a.x, b.x), top = std::min(a.y, b.y);
    // The result may cover pixels that neither had: {10, 10, 5, 5} and {290, 20, 10, 10} give {10,
    // 10, 290, 20}.
    return {left, top, std::max(a.x + a.width, b.x + b.width) - left, std::max(a.y + a.height, b.y + b.height) - top};
}

std::unique_ptr<Window> Window::open(WindowOptions options)
{
    if (!hasDisplay())
        return nullptr;
    Desktop& desktop = Desktop::get();
    auto state = std::make_shared<State>();
    state->id = ++desktop.lastId;
    state->isPopup = options.isPopup;
    // The options get the limited area as well, because the backend opens the native window from
    // them.
    state->area = state->restoredArea = options.area = limited(options.area);
    if (options.wantsOpenGl) {
        // Only this attempt may fill openGlError. If it fails, the plain attempt below runs with
        // its own error string, so the reason isn't overwritten.
        state->native = desktop.backend->open(state->id, options, state->openGlError);
        state->hasOpenGl = state->native != nullptr;
        options.wantsOpenGl = false;
    }
    if (std::string ignored; !state->native)
        state->native = desktop.backend->open(state->id, options, ignored);
    if (!state->native)
        return nullptr;
    state->onEvent = std::move(options.onEvent);
    // Until here the desktop doesn't list the state, so a failed open leaves nothing behind but a
    // used id.
    desktop.windows.push_back(state);
    return std::unique_ptr<Window>(new Window(state));
}

Window::Window(std::shared_ptr<State> state)
    : m_state(std::move(state))
{
    m_state->window = this;
}

Window::~Window()
{
    Desktop& desktop = Desktop::get();
    const WindowId id = m_state->id;
    // Looked up while the state is still listed and has its owner. A window that is itself the
    // heir hands that on too, so destroying a box and then its dialog before a pump still finds an
    // owner.
    if (desktop.active == id || desktop.heir == id)
        desktop.heir = desktop.visibleOwnerOf(id);
    for (WindowId* role : {&desktop.active, &desktop.announced, &desktop.capturing, &desktop.hovered})
        if (*role == id)
            *role = 0;
    // The owned windows move up to this one's owner, so that none keeps the id of a window that is
    // gone.
    for (const auto& state : desktop.windows)
        if (state->owner == id)
            state->window->setOwner(desktop.windowOf(m_state->owner));
    std::erase(desktop.windows, m_state);
    desktop.updateGrab();
    // Others may share the State, so the native window goes now and not with the last of them.
    m_state->native = nullptr;
    m_state->window = nullptr;
}

void Window::show()
{
    if (m_state->isVisible)
        return;
    m_state->isVisible = true;
    m_state->native->setVisible(true);
    invalidate({0, 0, m_state->area.width, m_state->area.height});
}

void Window::hide()
{
    if (!m_state->isVisible)
        return;
    Desktop& desktop = Desktop::get();
    const WindowId id = m_state->id;
    m_state->isVisible = false;
    m_state->native->setVisible(false);
    for (WindowId* role : {&desktop.capturing, &desktop.hovered})
        if (*role == id)
            *role = 0;
    // Only locals are used from here on, since the handlers that a change of activation runs may
    // destroy this window.
    if (desktop.active != id)
        desktop.updateGrab();
    else if (const WindowId owner = desktop.visibleOwnerOf(id))
        desktop.activate(owner);
    else
        desktop.setActive(0);
}

bool Window::isVisible() const
{
    return m_state->isVisible;
}

void Window::setRect(Rect area)
{
    area = limited(area);
    // It stays where it is; the event for another place then tells it so.
    if (m_state->isEmbedded) {
        // The swap leaves the old place in area and the asked one in the State. At 0,0, a call for
        // 50,0 thus makes the two differ, and place runs even when the size is the same.
        std::swap(area.x, m_state->area.x);
        std::swap(area.y, m_state->area.y);
    }
    if (area == m_state->area)
        return;
    m_state->native->setRect(area);
    Desktop::get().place(m_state->id, area);
}

Rect Window::rect() const
{
    return m_state->area;
}

Rect Window::restoredRect() const
{
    return isMaximised() ? m_state->restoredArea : m_state->area;
}

bool Window::startMove(Point pressed)
{
    Desktop& desktop = Desktop::get();
    if (!m_state->native->startMove(pressed))
        return false;
    // Only once the desktop has taken over the drag. After a refusal the capture stays, as the
    // caller needs it to move the window itself.
    desktop.moved = m_state->id;
    desktop.capturing = 0;
    return true;
}

void Window::setSizeLimits(Size least, Size most)
{
    m_state->native->setSizeLimits(
        limited({0, 0, least.width, least.height}).size(), limited({0, 0, most.width, most.height}).size());
}

void Window::setMaximised(bool maximised)
{
    State& state = *m_state;
    // A minimised window is only brought back. Whether it is maximised stays as it was, and
    // changing that takes another call.
    if (!maximised && isMinimised()) {
        state.native->setMinimised(false);
        return;
    }
    if (maximised == isMaximised())
        return;
    // The flag is set here only when restoring, as the check above has returned otherwise. It
    // falls before setRect, so that handlers already find the window restored.
    if (std::exchange(state.isMaximisedByUs, false)) {
        setRect(state.restoredArea);
    } else if (!state.native->setMaximised(maximised)) {
        state.isMaximisedByUs = true;
        // The screen is chosen by the window's centre: {10, 20, 300, 400} asks for the one at
        // 160,220.
        setRect(workArea(state.area.position() + Point{state.area.width / 2, state.area.height / 2}));
    }
}

bool Window::isMaximised() const
{
    return m_state->isMaximisedByUs || m_state->native->isMaximised();
}

void Window::minimise()
{
    m_state->native->setMinimised(true);
}

bool Window::isMinimised() const
{
    return m_state->native->isMinimised();
}

void Window::setTitle(const std::string& title)
{
    m_state->native->setTitle(title);
}

void Window::setIcon(Pixels icon)
{
    // The pixels are copied because they are the caller's, and setOwner may hand them to another
    // window much later.
    m_state->iconPixels.assign(icon.data, icon.data + size_t(icon.width) * icon.height);
    m_state->icon = {m_state->iconPixels.data(), icon.width, icon.height};
    m_state->native->setIcon(icon);
}

void Window::setOwner(Window* owner)
{
    // Owners form no ring.
    if (owner && Desktop::get().belongsTo(owner->m_state->id, m_state->id))
        return;
    m_state->owner = owner ? owner->m_state->id : 0;
    m_state->native->setOwner(owner ? owner->m_state->native.get() : nullptr);
    // Taken once, at this call: a later setIcon on the owner doesn't reach the windows it owns.
    if (owner && owner->m_state->icon.data && !m_state->icon.data)
        setIcon(owner->m_state->icon);
}

uintptr_t Window::handle() const
{
    return m_state->native->handle();
}

void Window::embed(uintptr_t host, bool takesKeys)
{
    m_state->isEmbedded = host != 0;
    // Without a host the window takes keys whatever the caller passed.
    m_state->takesKeys = takesKeys || !host;
    m_state->native->embed(host);
}

bool Window::isEmbedded() const
{
    return m_state->isEmbedded;
}

bool Window::takesKeys() const
{
    return m_state->takesKeys;
}

void Window::activate()
{
    Desktop::get().activate(m_state->id);
}

void Window::capture()
{
    Desktop& desktop = Desktop::get();
    if (!m_state->isVisible || desktop.capturing == m_state->id)
        return;
    // The new capture is in place before the old holder hears of its loss, so its handler already
    // sees who has it.
    desktop.send(std::exchange(desktop.capturing, m_state->id), {Event::Type::CaptureLost});
}

void Window::invalidate(Rect area)
{
    m_state->invalid = united(m_state->invalid, clipped(area, m_state->area.size()));
}

void Window::paintNow()
{
    Desktop::get().paint(m_state->id);
}

void Window::present(Pixels picture, Rect area)
{
    // Picture and window may differ in size, for example after a resize, so the area is cut to
    // both.
    area = clipped(clipped(area, {picture.width, picture.height}), m_state->area.size());
    if (!area.isEmpty() && !m_state->hasOpenGl)
        m_state->native->present(picture, area);
}

bool Window::hasOpenGl() const
{
    return m_state->hasOpenGl;
}

const std::string& Window::openGlError() const
{
    return m_state->openGlError;
}

bool Window::makeGlCurrent()
{
    return m_state->hasOpenGl && m_state->native->makeGlCurrent();
}

void Window::swapGlBuffers()
{
    if (m_state->hasOpenGl)
        m_state->native->swapGlBuffers();
}

WindowId idOf(const Window& window)
{
    for (const auto& state : Desktop::get().windows)
        if (state->window == &window)
            return state->id;
    return 0;
}

}
