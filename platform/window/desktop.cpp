#include "platform/window/desktop.h"
#include <utility>

namespace platform::window {

using Type = Event::Type;

Desktop& Desktop::get()
{
    static Desktop& desktop = *new Desktop;
    return desktop;
}

std::shared_ptr<Window::State> Desktop::find(WindowId id) const
{
    for (const auto& state : windows)
        if (state->id == id)
            return state;
    return nullptr;
}

Window* Desktop::windowOf(WindowId id) const
{
    const auto state = find(id);
    return state ? state->window : nullptr;
}

bool Desktop::isVisible(WindowId id) const
{
    const auto state = find(id);
    return state && state->isVisible;
}

bool Desktop::isEmbedded(WindowId id) const
{
    const auto state = find(id);
    return state && state->isEmbedded;
}

bool Desktop::belongsTo(WindowId id, WindowId owner) const
{
    for (auto state = find(id); state; state = find(state->owner))
        if (state->id == owner)
            return true;
    return false;
}

WindowId Desktop::visibleOwnerOf(WindowId id) const
{
    for (auto state = find(id); state; state = find(state->owner))
        if (state->id != id && state->isVisible)
            return state->id;
    return 0;
}

void Desktop::send(WindowId id, const Event& event)
{
    if (const auto state = find(id); state && state->onEvent)
        state->onEvent(event);
}

void Desktop::place(WindowId id, Rect area)
{
    const auto state = find(id);
    if (!state)
        return;
    const Rect before = std::exchange(state->area, area);
    if (!state->window->isMaximised())
        state->restoredArea = area;
    const bool isResized = area.size() != before.size();
    if (isResized)
        state->invalid = {0, 0, area.width, area.height};
    if (area.position() != before.position())
        send(id, {.type = Type::Moved, .area = area});
    if (isResized)
        send(id, {.type = Type::Resized, .area = state->area});
}

void Desktop::paint(WindowId id)
{
    if (const auto state = find(id); state && !state->invalid.isEmpty())
        send(id, {.type = Type::Paint, .area = std::exchange(state->invalid, {})});
}

void Desktop::raiseWithOwned(WindowId id)
{
    find(id)->native->raise();
    for (const auto& state : windows)
        if (state->owner == id && state->isVisible)
            raiseWithOwned(state->id);
}

void Desktop::activate(WindowId id)
{
    if (!isVisible(id))
        return;
    if (const auto state = find(id); !state->takesKeys) {
        state->native->focusHost();
        raiseWithOwned(id);
        return setActive(0);
    }
    // A popup never has the system's focus: its keys arrive at its owner.
    auto holder = find(id);
    while (holder && holder->isPopup)
        holder = find(visibleOwnerOf(holder->id));
    if (holder)
        holder->native->focus();
    raiseWithOwned(id);
    setActive(id);
}

void Desktop::setActive(WindowId id)
{
    heir = 0;
    active = id;
    updateGrab();
    const WindowId before = announced;
    if (before == id)
        return;
    announced = 0;
    send(before, {.type = Type::Deactivated, .other = windowOf(id)});
    // That handler may have activated a window itself.
    if (active == id && announced == 0) {
        announced = id;
        send(id, {.type = Type::Activated, .other = windowOf(before)});
    }
}

void Desktop::loseCapture()
{
    send(std::exchange(capturing, 0), {Type::CaptureLost});
}

void Desktop::updateGrab()
{
    if (!backend)
        return;
    const auto state = find(active);
    if (state && state->isPopup)
        backend->grabPointer(active);
    else if (pointer.buttons() && !moved)
        backend->grabPointer(isVisible(capturing) ? capturing : active);
    else
        backend->grabPointer(0);
}

void Desktop::updateCursor()
{
    // The real pointer runs away from where the windows see it, and XWayland moves none that can be seen.
    if (backend && pointer.isRelative())
        backend->setCursor(Cursor::Hollow, nullptr);
    else if (backend)
        backend->setCursor(cursor, cursorPicture);
}

void Desktop::setHovered(WindowId id)
{
    if (hovered != id)
        send(std::exchange(hovered, id), {Type::PointerLeft});
}

void Desktop::sendInput(WindowId id, Event event)
{
    const auto state = find(id);
    if (!state || !state->isVisible)
        return;
    pointerOfEvent = {event.position, event.modifiers};
    event.position = event.position - state->area.position();
    send(id, event);
    pointerOfEvent.reset();
}

// None of several quick presses at one place is meant for a window that an earlier one has brought there, nor does the
// second take the activation from one that the first has opened beside the pointer.
bool Desktop::isStray(RawEvent& press, WindowId target)
{
    constexpr int FingerPixels = 16, MousePixels = 4;
    const int distance = press.type == Type::TouchDown ? int(FingerPixels * displayScale()) : MousePixels;
    const WindowId first = pointer.firstOfSeries(press, target, backend->doubleClickMs(), distance);
    if (first == target && (!press.isDoubleClick || !active || active == target))
        return false;
    // The window manager may have given the focus to what was clicked.
    activate(active);
    return true;
}

void Desktop::routePointer(RawEvent& event, WindowId onlyFor)
{
    // Only moves that were on their way arrive while the window manager drags. A release has come before its grab.
    if (const auto state = find(moved); state && event.type == Type::ButtonUp)
        state->native->cancelMove();
    if (event.type != Type::PointerMoved || !(event.modifiers & Modifier::LeftButton))
        moved = 0;

    const bool missedRelease
        = event.type == Type::PointerMoved && pointer.buttons() && !(event.modifiers & Modifier::Buttons);
    const bool isNews = pointer.track(event);
    // Before the handlers: one that takes long must not leave the whole desktop without a pointer.
    if (const auto home = pointer.endDrag()) {
        warpPointer(*home);
        dragScreen = {};
    } else if (pointer.isRelative()) {
        if (dragScreen.isEmpty())
            dragScreen = backend->workArea(backend->pointer().position);
        if (const auto middle = pointer.makeRoom(dragScreen))
            backend->warpPointer(*middle);
    }
    updateGrab();
    if (missedRelease)
        loseCapture();
    if (!isNews)
        return;

    const WindowId target = capturing ? capturing : event.window;
    if (onlyFor && target && !belongsTo(target, onlyFor)) {
        loseCapture();
        return;
    }
    setHovered(target);
    const Modifiers button = modifierOf(event.button);
    if (event.type == Type::ButtonUp && std::exchange(strayPresses, strayPresses & ~button) & button)
        return;
    if (event.type == Type::ButtonDown) {
        strayPresses &= ~button;
        if (isStray(event, target)) {
            strayPresses |= button;
            return;
        }
        const auto state = find(active);
        if (state && state->isPopup && !event.window) {
            const WindowId owner = visibleOwnerOf(active);
            setActive(0);
            if (!active)
                heir = owner;
        } else if (target != active && !isEmbedded(target)) {
            pointerOfEvent = {event.position, event.modifiers};
            activate(target);
            pointerOfEvent.reset();
        }
    }
    sendInput(target, event);
}

void Desktop::route(RawEvent event, WindowId onlyFor)
{
    const auto isAllowed = [&](WindowId id) { return !onlyFor || belongsTo(id, onlyFor); };
    switch (event.type) {
    case Type::Paint:
        if (Window* window = windowOf(event.window))
            window->invalidate(event.area);
        break;
    case Type::Moved:
    case Type::Resized: place(event.window, event.area); break;
    case Type::Close:
        if (isAllowed(event.window))
            send(event.window, event);
        break;
    case Type::Activated:
        if (isVisible(event.window))
            setActive(event.window);
        break;
    case Type::Deactivated:
        loseCapture();
        setActive(0);
        break;
    case Type::CaptureLost: break;
    case Type::PointerLeft:
        if (!capturing && hovered == event.window)
            setHovered(0);
        break;
    case Type::ButtonDown:
    case Type::ButtonUp:
    case Type::PointerMoved:
    case Type::Wheel: routePointer(event, onlyFor); break;
    case Type::KeyDown:
    case Type::KeyUp:
    case Type::Character:
        if (!active && event.type != Type::KeyUp && isVisible(event.window))
            setActive(event.window);
        if (pointer.isRelative())
            event.position = pointer.position();
        if (isAllowed(active))
            sendInput(active, event);
        break;
    case Type::TouchDown:
    case Type::TouchMoved:
    case Type::TouchUp:
    case Type::FilesDropped:
        if (!isAllowed(event.window) || (event.type == Type::TouchDown && isStray(event, event.window)))
            break;
        if (event.type == Type::TouchDown && event.window != active && !isEmbedded(event.window))
            activate(event.window);
        sendInput(event.window, event);
        break;
    }
}

bool hasDisplay()
{
    Desktop& desktop = Desktop::get();
    if (!desktop.backend)
        desktop.backend = connectToDisplay();
    return desktop.backend != nullptr;
}

void closeDisplay()
{
    Desktop& desktop = Desktop::get();
    if (!desktop.windows.empty())
        return;
    desktop.backend = nullptr;
    desktop.gl = nullptr;
    desktop.pointer = {};
    desktop.cursor = Cursor::Arrow;
    desktop.cursorPicture = nullptr;
}

void useBackend(std::unique_ptr<Backend> backend)
{
    closeDisplay();
    Desktop::get().backend = std::move(backend);
}

Window* activeWindow()
{
    return Desktop::get().windowOf(Desktop::get().active);
}

Window* capturingWindow()
{
    return Desktop::get().windowOf(Desktop::get().capturing);
}

void releaseCapture()
{
    Desktop::get().capturing = 0;
}

static PointerState pointerState()
{
    Desktop& desktop = Desktop::get();
    if (desktop.pointerOfEvent)
        return *desktop.pointerOfEvent;
    PointerState state = hasDisplay() ? desktop.backend->pointer() : PointerState{};
    if (desktop.pointer.isRelative())
        state.position = desktop.pointer.position();
    return state;
}

Point pointerPosition()
{
    return pointerState().position;
}

Modifiers heldModifiers()
{
    return pointerState().modifiers;
}

bool warpPointer(Point position)
{
    Desktop& desktop = Desktop::get();
    if (!desktop.backend)
        return false;
    if (desktop.pointer.warp(position))
        desktop.backend->warpPointer(position);
    desktop.updateCursor();
    if (desktop.pointerOfEvent)
        desktop.pointerOfEvent->position = position;
    return true;
}

void setCursor(Cursor cursor, std::shared_ptr<const CursorPicture> picture)
{
    Desktop::get().cursor = cursor;
    Desktop::get().cursorPicture = std::move(picture);
    Desktop::get().updateCursor();
}

bool setClipboardText(const std::string& text)
{
    return hasDisplay() && Desktop::get().backend->setClipboardText(text);
}

std::optional<std::string> clipboardText()
{
    return hasDisplay() ? Desktop::get().backend->clipboardText() : std::nullopt;
}

bool setClipboardData(const std::string& format, const std::string& bytes)
{
    return hasDisplay() && Desktop::get().backend->setClipboardData(format, bytes);
}

std::optional<std::string> clipboardData(const std::string& format)
{
    return hasDisplay() ? Desktop::get().backend->clipboardData(format) : std::nullopt;
}

Rect workArea(std::optional<Point> near)
{
    return hasDisplay() ? Desktop::get().backend->workArea(near) : Rect{};
}

double displayScale()
{
    return hasDisplay() ? std::max(Desktop::get().backend->scale(), 1.0) : 1.0;
}

}
