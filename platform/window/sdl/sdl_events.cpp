#include "platform/window/sdl/sdl.h"
#include <X11/extensions/XInput2.h>
#include <cmath>
#include <utility>

namespace platform::window {

using Type = Event::Type;

namespace {

struct KeyName {
    SDL_Keycode symbol;
    Key key;
    Key withoutNumLock = key;
};

// clang-format off
constexpr KeyName KeyNames[] = {
    {SDLK_BACKSPACE, Key::Backspace}, {SDLK_TAB, Key::Tab}, {SDLK_RETURN, Key::Return}, {SDLK_KP_ENTER, Key::Return},
    {SDLK_LSHIFT, Key::Shift}, {SDLK_RSHIFT, Key::Shift}, {SDLK_LCTRL, Key::Control}, {SDLK_RCTRL, Key::Control},
    {SDLK_LALT, Key::Alt}, {SDLK_CAPSLOCK, Key::CapsLock}, {SDLK_ESCAPE, Key::Escape},
    {SDLK_PAGEUP, Key::PageUp}, {SDLK_PAGEDOWN, Key::PageDown}, {SDLK_END, Key::End}, {SDLK_HOME, Key::Home},
    {SDLK_LEFT, Key::Left}, {SDLK_UP, Key::Up}, {SDLK_RIGHT, Key::Right}, {SDLK_DOWN, Key::Down},
    {SDLK_INSERT, Key::Insert}, {SDLK_DELETE, Key::Delete},
    {SDLK_APPLICATION, Key::ContextMenu}, {SDLK_MENU, Key::ContextMenu},
    {SDLK_KP_0, Key::Pad0, Key::Insert}, {SDLK_KP_1, Key::Pad1, Key::End}, {SDLK_KP_2, Key::Pad2, Key::Down},
    {SDLK_KP_3, Key::Pad3, Key::PageDown}, {SDLK_KP_4, Key::Pad4, Key::Left}, {SDLK_KP_5, Key::Pad5, Key::None},
    {SDLK_KP_6, Key::Pad6, Key::Right}, {SDLK_KP_7, Key::Pad7, Key::Home}, {SDLK_KP_8, Key::Pad8, Key::Up},
    {SDLK_KP_9, Key::Pad9, Key::PageUp}, {SDLK_KP_PERIOD, Key::PadDecimal, Key::Delete},
    {SDLK_KP_MULTIPLY, Key::PadMultiply}, {SDLK_KP_PLUS, Key::PadPlus}, {SDLK_KP_MINUS, Key::PadMinus},
    {SDLK_KP_DIVIDE, Key::PadDivide},
    {SDLK_PLUS, Key::Plus}, {SDLK_EQUALS, Key::Plus}, {SDLK_COMMA, Key::Comma}, {SDLK_MINUS, Key::Minus},
    {SDLK_PERIOD, Key::Period},
};
// clang-format on

Key keyOf(const SDL_Keysym& key)
{
    const SDL_Scancode place = key.scancode;
    // The top row counts as digits also where they need Shift.
    if (place >= SDL_SCANCODE_1 && place <= SDL_SCANCODE_0)
        return window::keyOf("1234567890"[place - SDL_SCANCODE_1]);
    if (key.sym >= SDLK_F1 && key.sym <= SDLK_F12)
        return Key(int(Key::F1) + key.sym - SDLK_F1);
    for (const KeyName& name : KeyNames)
        if (name.symbol == key.sym)
            return key.mod & KMOD_NUM ? name.key : name.withoutNumLock;
    // On a layout of another script Ctrl+C lies where the Latin one has it.
    if (key.sym > 0x7F && !(key.sym & SDLK_SCANCODE_MASK) && place >= SDL_SCANCODE_A && place <= SDL_SCANCODE_Z)
        return window::keyOf('A' + place - SDL_SCANCODE_A);
    return window::keyOf(char32_t(key.sym));
}

unsigned xStateOf(const XIDeviceEvent& event)
{
    unsigned state = event.mods.effective;
    for (int button : {1, 2, 3})
        if (event.buttons.mask_len > 0 && XIMaskIsSet(event.buttons.mask, button))
            state |= Button1Mask << (button - 1);
    return state;
}

}

Modifiers modifiersOfXState(unsigned state)
{
    constexpr std::pair<unsigned, Modifiers> bits[] = {{Button1Mask, Modifier::LeftButton},
        {Button2Mask, Modifier::MiddleButton}, {Button3Mask, Modifier::RightButton}, {ControlMask, Modifier::Control},
        {Mod1Mask, Modifier::Alt}, {ShiftMask, Modifier::Shift}};
    Modifiers modifiers = 0;
    for (const auto& [mask, modifier] : bits)
        if (state & mask)
            modifiers |= modifier;
    return modifiers;
}

RawEvent& SdlDisplay::queue(Type type, const SdlWindow* window)
{
    return m_events.emplace_back(RawEvent{{type}, window ? window->id : 0});
}

RawEvent& SdlDisplay::queuePointer(Type type, const XPointerEvent& from)
{
    // An event carries the number of the last request that the server had carried out.
    for (; !m_warpRequests.empty() && m_warpRequests.front() <= from.serial; m_warpRequests.pop_front())
        ++m_warpsDone;
    SdlWindow* window = findWindow(&SdlWindow::xWindow, from.window);
    // Not every window manager tells a window that it has moved its frame.
    if (window && from.onScreen - from.inWindow != window->area().position()) {
        window->noteConfigured();
        checkArea(*window);
    }
    // What happens outside all our windows is reported to the one that has the grab.
    if (window && !Rect{0, 0, window->area().width, window->area().height}.contains(from.inWindow))
        window = nullptr;
    const Modifiers modifiers = modifiersOfXState(from.state);
    if (type == Type::PointerMoved && !m_events.empty()) {
        const RawEvent& last = m_events.back();
        if (last.type == type && last.warpsDone == m_warpsDone && last.modifiers == modifiers)
            m_events.pop_back();
    }
    RawEvent& event = queue(type, window);
    event.position = from.onScreen;
    event.modifiers = modifiers;
    event.timeMs = uint32_t(from.time);
    event.warpsDone = m_warpsDone;
    return event;
}

void SdlDisplay::translateX(const XEvent& event)
{
    const auto core = [](const auto& e) {
        return XPointerEvent{e.serial, e.window, e.time, {e.x, e.y}, {e.x_root, e.y_root}, e.state};
    };
    SdlWindow* window = event.type == GenericEvent ? nullptr : findWindow(&SdlWindow::xWindow, event.xany.window);
    switch (event.type) {
    case GenericEvent:
        if (event.xcookie.extension == m_inputExtension && event.xcookie.evtype == XI_Motion && event.xcookie.data) {
            const auto& e = *static_cast<const XIDeviceEvent*>(event.xcookie.data);
            const auto pixel = [](double x, double y) { return Point{int(std::floor(x)), int(std::floor(y))}; };
            if (!(e.flags & XIPointerEmulated))
                queuePointer(Type::PointerMoved,
                    {event.xcookie.serial, e.event, e.time, pixel(e.event_x, e.event_y), pixel(e.root_x, e.root_y),
                        xStateOf(e)});
        }
        break;
    case MotionNotify: queuePointer(Type::PointerMoved, core(event.xmotion)); break;
    case ButtonPress:
    case ButtonRelease: {
        const bool isPress = event.type == ButtonPress;
        const unsigned number = event.xbutton.button;
        if (number >= Button1 && number <= Button3) {
            if (isPress)
                isInBackground = false;
            RawEvent& raw = queuePointer(isPress ? Type::ButtonDown : Type::ButtonUp, core(event.xbutton));
            raw.button = number == Button1 ? Button::Left : number == Button2 ? Button::Middle : Button::Right;
            raw.modifiers = isPress ? raw.modifiers | modifierOf(raw.button) : raw.modifiers & ~modifierOf(raw.button);
        } else if (isPress && (number == Button4 || number == Button5)) {
            queuePointer(Type::Wheel, core(event.xbutton)).wheel = number == Button4 ? WheelNotch : -WheelNotch;
        }
        break;
    }
    case LeaveNotify:
        if (event.xcrossing.mode != NotifyGrab)
            queue(Type::PointerLeft, window);
        break;
    case KeyPress:
    case KeyRelease:
        m_keyTime = Clock::now();
        m_keyState = {{event.xkey.x_root, event.xkey.y_root}, modifiersOfXState(event.xkey.state)};
        break;
    case FocusIn:
    case FocusOut: m_isFocusChanged = true; break;
    case MapNotify:
    case UnmapNotify:
        // X ends the grab of a window that leaves the screen.
        m_grab = 0;
        m_isFocusChanged |= m_isFocusPending;
        break;
    case Expose:
        queue(Type::Paint, window).area = {event.xexpose.x, event.xexpose.y, event.xexpose.width, event.xexpose.height};
        m_isFocusChanged |= m_isFocusPending;
        break;
    case SelectionRequest:
        if (event.xselectionrequest.owner == m_dataHolder)
            answerClipboardRequest(event.xselectionrequest);
        break;
    case ConfigureNotify:
        if (window)
            window->noteConfigured();
        break;
    case PropertyNotify:
        if (window && event.xproperty.atom == atom("_NET_WM_STATE"))
            window->readManagerState();
        break;
    }
}

void SdlDisplay::translateKey(const SDL_KeyboardEvent& event)
{
    const Key key = keyOf(event.keysym);
    if (key == Key::None)
        return;
    const bool isDown = event.type == SDL_KEYDOWN;
    // X tells what was held before the event.
    const Modifiers own = modifierOf(key);
    m_keyState.modifiers = isDown ? m_keyState.modifiers | own : m_keyState.modifiers & ~own;
    queueKey(isDown ? Type::KeyDown : Type::KeyUp).key = key;
}

RawEvent& SdlDisplay::queueKey(Type type)
{
    RawEvent& event = queue(type, findWindow(&SdlWindow::sdlWindow, SDL_GetKeyboardFocus()));
    event.position = m_keyState.position;
    event.modifiers = m_keyState.modifiers;
    return event;
}

void SdlDisplay::translateText(const char* text)
{
    // Alt+C comes with the text "c". AltGr is not Alt to X.
    if (m_keyState.modifiers & (Modifier::Control | Modifier::Alt))
        return;
    const std::unique_ptr<char32_t, decltype(&SDL_free)> characters(
        reinterpret_cast<char32_t*>(SDL_iconv_string("UCS-4LE", "UTF-8", text, SDL_strlen(text) + 1)), SDL_free);
    for (const char32_t* character = characters.get(); character && *character; ++character)
        if (*character >= ' ' && *character != 0x7F)
            queueKey(Type::Character).character = *character;
}

void SdlDisplay::translateTouch(const SDL_TouchFingerEvent& event)
{
    const SdlWindow* window = findWindow(&SdlWindow::sdlWindow, SDL_GetWindowFromID(event.windowID));
    if (!window || SDL_GetTouchDeviceType(event.touchId) != SDL_TOUCH_DEVICE_DIRECT)
        return;
    const Type type = event.type == SDL_FINGERDOWN ? Type::TouchDown
        : event.type == SDL_FINGERUP               ? Type::TouchUp
                                                   : Type::TouchMoved;
    const Rect area = window->area();
    RawEvent& raw = queue(type, window);
    raw.touch = event.fingerId;
    raw.timeMs = event.timestamp;
    raw.position = area.position()
        + Point{int(std::lround(event.x * float(area.width - 1))), int(std::lround(event.y * float(area.height - 1)))};
    raw.modifiers = pointer().modifiers & Modifier::Keys;
}

void SdlDisplay::translateDrop(const SDL_DropEvent& event)
{
    if (event.type == SDL_DROPFILE)
        m_droppedFiles.push_back(event.file);
    SDL_free(event.file);
    if (event.type != SDL_DROPCOMPLETE || m_droppedFiles.empty())
        return;
    RawEvent& raw = queue(Type::FilesDropped, findWindow(&SdlWindow::sdlWindow, SDL_GetWindowFromID(event.windowID)));
    raw.files = std::exchange(m_droppedFiles, {});
    const PointerState state = pointer();
    raw.position = state.position;
    raw.modifiers = state.modifiers;
}

void SdlDisplay::translate(const SDL_Event& event)
{
    switch (event.type) {
    case SDL_SYSWMEVENT: translateX(event.syswm.msg->msg.x11.event); break;
    case SDL_KEYDOWN:
    case SDL_KEYUP: translateKey(event.key); break;
    case SDL_TEXTINPUT: translateText(event.text.text); break;
    case SDL_FINGERDOWN:
    case SDL_FINGERMOTION:
    case SDL_FINGERUP: translateTouch(event.tfinger); break;
    case SDL_DROPFILE:
    case SDL_DROPTEXT:
    case SDL_DROPCOMPLETE: translateDrop(event.drop); break;
    case SDL_WINDOWEVENT:
        switch (event.window.event) {
        case SDL_WINDOWEVENT_CLOSE:
            queue(Type::Close, findWindow(&SdlWindow::sdlWindow, SDL_GetWindowFromID(event.window.windowID)));
            break;
        // With these SDL ends our grab, or shows its default cursor.
        case SDL_WINDOWEVENT_FOCUS_GAINED:
        case SDL_WINDOWEVENT_FOCUS_LOST: m_grab = 0; break;
        case SDL_WINDOWEVENT_LEAVE: m_isCursorReset = true; break;
        }
        break;
    }
}

}
