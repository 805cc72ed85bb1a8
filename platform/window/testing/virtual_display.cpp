/*
 * Starts an Xvfb server, with Openbox on request, points DISPLAY at it and plays the user and the
 * other programs there. Server holds a connection of its own beside the one that the library's
 * windows use, so tests see what another program would see. Input goes out through XTest and is
 * synced, but the windows react when they are pumped; waitFor therefore pumps, makes a round trip
 * and then tests its condition. X errors are swallowed for the whole process, so a failed request
 * shows as an empty or missing result. Server's destructor takes everything down in a fixed order.
 */
#include "platform/window/testing/virtual_display.h"
#include "platform/window/desktop.h"
#include <X11/XKBlib.h>
#include <X11/Xatom.h>
#include <X11/Xutil.h>
#include <X11/extensions/XTest.h>
#include <X11/extensions/Xfixes.h>
#include <X11/extensions/Xrandr.h>
#include <algorithm>
#include <csignal>
#include <stdexcept>
#include <sys/wait.h>
#include <thread>
#undef None

namespace platform::window::testing {

using namespace std::chrono_literals;
using XWindow = ::Window;

namespace {

// Letters give their lower case symbol, which needs no Shift on usual layouts; pressKey holds just
// the modifiers that it is asked for. A key outside the table and the ranges is used as its own
// symbol number.
KeySym symbolOf(Key key)
{
    // clang-format off
    constexpr std::pair<Key, KeySym> symbols[] = {
        {Key::Backspace, XK_BackSpace}, {Key::Tab, XK_Tab}, {Key::Return, XK_Return}, {Key::Shift, XK_Shift_L},
        {Key::Control, XK_Control_L}, {Key::Alt, XK_Alt_L}, {Key::CapsLock, XK_Caps_Lock}, {Key::Escape, XK_Escape},
        {Key::PageUp, XK_Prior}, {Key::PageDown, XK_Next}, {Key::End, XK_End}, {Key::Home, XK_Home},
        {Key::Left, XK_Left}, {Key::Up, XK_Up}, {Key::Right, XK_Right}, {Key::Down, XK_Down},
        {Key::Insert, XK_Insert}, {Key::Delete, XK_Delete}, {Key::ContextMenu, XK_Menu},
        {Key::PadMultiply, XK_KP_Multiply}, {Key::PadPlus, XK_KP_Add}, {Key::PadMinus, XK_KP_Subtract},
        {Key::PadDecimal, XK_KP_Decimal}, {Key::PadDivide, XK_KP_Divide},
        {Key::Plus, XK_plus}, {Key::Comma, XK_comma}, {Key::Minus, XK_minus}, {Key::Period, XK_period},
    };
    // clang-format on
    for (const auto& [named, symbol] : symbols)
        if (named == key)
            return symbol;
    // Relies on both enumerations being consecutive: F3 gives XK_F1 + 2, which is XK_F3.
    if (key >= Key::F1 && key <= Key::F12)
        return XK_F1 + int(key) - int(Key::F1);
    if (key >= Key::Pad0 && key <= Key::Pad9)
        return XK_KP_0 + int(key) - int(Key::Pad0);
    return key >= Key::A && key <= Key::Z ? XK_a + int(key) - int(Key::A) : KeySym(key);
}

unsigned numberOf(Button button)
{
    return button == Button::Left ? Button1 : button == Button::Middle ? Button2 : Button3;
}

std::string makeUriList(const std::vector<std::string>& paths)
{
    constexpr const char* Digits = "0123456789ABCDEF";
    std::string list;
    for (const std::string& path : paths) {
        list += "file://";
        for (const unsigned char c : path)
            list += std::isalnum(c) || c == '/' ? std::string(1, char(c))
                                                : std::string{'%', Digits[c >> 4], Digits[c & 15]};
        list += "\r\n";
    }
    return list;
}

}

// What the display's methods share. The destructor also runs when VirtualDisplay's constructor
// throws halfway, so the connection and the programs may still be missing there.
struct VirtualDisplay::Server {
    ~Server()
    {
        // Assigning an empty thread asks the old one to stop and joins it. Its loop talks to the
        // server, so it has to end while Xvfb still runs.
        clipboardHolder = {};
        // The library's connection has to go before the server does, since Xlib ends the process
        // when a connection breaks.
        closeDisplay();
        manager.reset();
        if (x)
            XCloseDisplay(x);
        // Killed, it would leave its socket behind.
        if (xvfb && !xvfb->exitCode()) {
            // The shell was replaced through exec, so this id is Xvfb's own and the signal reaches
            // the server itself.
            kill(xvfb->id(), SIGTERM);
            siginfo_t ignored;
            // Blocks until Xvfb has cleaned up and ended. WNOWAIT leaves the exit status
            // uncollected, so the id stays valid for Program, which is destroyed later.
            waitid(P_PID, xvfb->id(), &ignored, WEXITED | WNOWAIT);
        }
        if (displayBefore)
            setenv("DISPLAY", displayBefore->c_str(), 1);
        else
            unsetenv("DISPLAY");
    }

    // Returns once the server has handled all earlier requests of this connection. False keeps the
    // events that have arrived, which takeKeys and dropFiles look for later.
    void sync() const { XSync(x, False); }
    Atom atom(const char* name) const { return XInternAtom(x, name, False); }

    // Takes at most five values, the room in a message of format 32; the rest stay zero. A message
    // to the manager goes to the root window with the mask that a window manager selects there,
    // and still names the window concerned.
    void sendMessage(
        XWindow window, const char* type, std::initializer_list<unsigned long> values, bool toManager = false) const
    {
        XEvent message{};
        message.xclient = {.type = ClientMessage, .window = window, .message_type = atom(type), .format = 32};
        std::ranges::copy(values, message.xclient.data.l);
        if (toManager)
            XSendEvent(x, DefaultRootWindow(x), False, SubstructureRedirectMask, &message);
        else
            XSendEvent(x, window, False, NoEventMask, &message);
        sync();
    }

    // Empty when the window lacks it.
    std::string property(XWindow window, const char* name) const
    {
        // When the window has vanished the call fails and leaves data null and count zero, which
        // gives the empty string. At most 1024 units of four bytes are read, so 4096 bytes. The
        // count is in items, which equals bytes just for properties of format 8, such as names and
        // classes.
        Atom type;
        int format;
        unsigned long count = 0, rest;
        unsigned char* data = nullptr;
        XGetWindowProperty(
            x, window, atom(name), 0, 1024, False, AnyPropertyType, &type, &format, &count, &rest, &data);
        const std::string bytes = data ? std::string(reinterpret_cast<char*>(data), count) : "";
        XFree(data);
        return bytes;
    }

    // A window manager's frames have no class; the programs' windows lie inside them.
    void collect(XWindow parent, std::vector<Shown>& windows) const
    {
        XWindow root, ignored, focused, *children = nullptr;
        unsigned count = 0;
        int revert;
        XGetInputFocus(x, &focused, &revert);
        // The children come from the bottom to the top, which is what puts the topmost window last
        // in the result. A parent that has vanished leaves the null and the zero, and so an empty
        // list.
        XQueryTree(x, parent, &root, &ignored, &children, &count);
        const std::vector<XWindow> all(children, children + count);
        XFree(children);
        for (XWindow child : all) {
            XWindowAttributes attributes;
            if (!XGetWindowAttributes(x, child, &attributes) || attributes.map_state != IsViewable)
                continue;
            // Without a class it is a frame, or some helper window, so its children are searched
            // instead. A window with a class is listed and not searched further.
            if (property(child, "WM_CLASS").empty()) {
                collect(child, windows);
                continue;
            }
            Shown shown{child, property(child, "_NET_WM_NAME"), {0, 0, attributes.width, attributes.height},
                attributes.override_redirect != 0, focused == child};
            // The window's own coordinates are relative to its frame, so its corner is translated
            // to the root. The size comes from the attributes.
            XTranslateCoordinates(x, child, root, 0, 0, &shown.area.x, &shown.area.y, &ignored);
            windows.push_back(shown);
        }
    }

    // The key's code, and the level: 1 needs Shift, 2 AltGr, 3 both. A symbol that the layout lacks gets a spare key.
    std::pair<KeyCode, int> findKey(KeySym symbol) const
    {
        // Fetched anew for each call, so that a new layout and the spare keys given out below are
        // seen.
        const std::unique_ptr<XkbDescRec, void (*)(XkbDescPtr)> map(
            XkbGetMap(x, XkbAllClientInfoMask, XkbUseCoreKbd), [](XkbDescPtr map) { XkbFreeKeyboard(map, 0, True); });
        // The level is the outer loop, so a symbol that some key gives without modifiers is found
        // there before any key that needs Shift or AltGr.
        for (int level = 0; level < 4; ++level)
            for (int code = map->min_key_code; code <= map->max_key_code; ++code)
                if (XkbKeyNumGroups(map, code) > 0 && level < XkbKeyGroupWidth(map, code, 0)
                    && XkbKeySymEntry(map, code, level, 0) == symbol)
                    return {code, level};
        for (int code = map->max_key_code; code > map->min_key_code; --code)
            if (XkbKeyNumGroups(map, code) == 0) {
                // The same symbol with and without Shift, so a held Shift doesn't change it. The
                // key keeps it, and the next search finds it at level 0.
                KeySym both[] = {symbol, symbol};
                XChangeKeyboardMapping(x, code, 2, both, 1);
                return {code, 0};
            }
        throw std::runtime_error("No spare key is left.");
    }

    // Presses the key alone and drops the level; holding Shift or AltGr is up to the caller.
    void setKey(KeySym symbol, bool isDown) const
    {
        XTestFakeKeyEvent(x, findKey(symbol).first, isDown, CurrentTime);
        sync();
    }

    void pressSymbol(KeySym symbol) const
    {
        // Looked up before anything is pressed. This also gives a missing symbol its spare key,
        // which the two setKey calls then find again. Level 3 holds both Shift and AltGr, level 0
        // neither.
        const int level = findKey(symbol).second;
        const auto hold = [&](bool isDown) {
            if (level & 1)
                setKey(XK_Shift_L, isDown);
            if (level & 2)
                setKey(XK_ISO_Level3_Shift, isDown);
        };
        hold(true);
        setKey(symbol, true);
        setKey(symbol, false);
        hold(false);
    }

    // Empty when DISPLAY wasn't set, and then it is unset again at the end.
    std::optional<std::string> displayBefore;
    std::optional<Program> xvfb, manager;
    std::jthread clipboardHolder;
    ::Display* x = nullptr;
    Size screen;
};

// The order matters: Xvfb must have told its number before DISPLAY is set, and DISPLAY must be set
// before the connection is opened and Openbox is started, as both read it.
VirtualDisplay::VirtualDisplay(Manager manager, Size screen, int bitsPerPixel)
    : m_server(std::make_unique<Server>())
{
    Server& server = *m_server;
    server.screen = screen;
    closeDisplay();
    if (const char* before = getenv("DISPLAY"))
        server.displayBefore = before;
    // The input method and the session of the developer's desktop are not for this display.
    setenv("DBUS_SESSION_BUS_ADDRESS", "disabled:", 1);
    unsetenv("XMODIFIERS");
    // offerLatin1Text uses Xlib on a second thread, so locking has to be on before a connection is
    // opened here.
    XInitThreads();

    const std::string mode
        = std::to_string(screen.width) + "x" + std::to_string(screen.height) + "x" + std::to_string(bitsPerPixel);
    // Xvfb complains about each display number that it finds taken.
    Program& xvfb = server.xvfb.emplace(std::vector<std::string>{
        "sh", "-c", "exec Xvfb -displayfd 1 -screen 0 " + mode + " -nolisten tcp -noreset 2>/dev/null"});
    // With -displayfd 1, Xvfb picks a free display number and writes it with a line end to its
    // standard output when it is ready. An early exit ends the wait as well, without the full
    // minute.
    if (!waitFor([&] { return xvfb.exitCode() || xvfb.output().ends_with('\n'); }) || xvfb.exitCode())
        throw std::runtime_error("Xvfb did not start.");
    // The conversion drops the line end: "7\n" gives ":7".
    setenv("DISPLAY", (":" + std::to_string(std::stoi(xvfb.output()))).c_str(), 1);
    server.x = XOpenDisplay(nullptr);
    if (!server.x)
        throw std::runtime_error("Xvfb does not answer.");
    // Windows vanish while they are being asked.
    XSetErrorHandler([](::Display*, XErrorEvent*) { return 0; });
    // A test that is held up between a key's press and release must not type it twice.
    XAutoRepeatOff(server.x);
    // The first faked key makes the server switch keyboards, and announce a new layout.
    pressKey(Key::Shift);
    // The pointer starts at a known place, the last pixel: (1279, 799) on the default screen.
    moveTo({screen.width - 1, screen.height - 1});

    if (manager == Manager::Openbox) {
        // Openbox runs the startup command when it is up, and the echo writes to the output
        // inherited from it. Before that line a new window might still go unmanaged.
        Program& openbox
            = server.manager.emplace(std::vector<std::string>{"openbox", "--sm-disable", "--startup", "echo ready"});
        if (!waitFor([&] { return openbox.exitCode() || openbox.output().ends_with("ready\n"); }) || openbox.exitCode())
            throw std::runtime_error("Openbox did not start.");
    }
}

// Defined here because the unique_ptr needs the complete Server to delete it.
VirtualDisplay::~VirtualDisplay() = default;

// The condition is tested after a round of pumping, not before, and may run thousands of times, so
// it must bear repetition. The deadline is checked between rounds; a condition that waits itself
// can make the whole take longer than a minute.
bool VirtualDisplay::waitFor(const std::function<bool()>& condition)
{
    // Nothing wakes us for what other programs do.
    for (const auto end = Clock::now() + 1min; Clock::now() < end;) {
        // The inner condition is never true, so this pumps for the full 2 ms and keeps the loop
        // from spinning.
        pumpUntil([] { return false; }, Clock::now() + 2ms);
        // The test looks at the server over another connection, which can overtake what the pump has asked for.
        if (const auto& backend = Desktop::get().backend)
            backend->pointer();
        if (condition())
            return true;
    }
    return false;
}

void VirtualDisplay::moveTo(Point position)
{
    // The last argument of the XTest calls is a delay in milliseconds, not a time. CurrentTime is
    // 0, so the event happens at once.
    XTestFakeMotionEvent(m_server->x, 0, position.x, position.y, CurrentTime);
    m_server->sync();
}

void VirtualDisplay::moveBy(Point distance)
{
    XTestFakeRelativeMotionEvent(m_server->x, distance.x, distance.y, CurrentTime);
    m_server->sync();
}

void VirtualDisplay::press(Button button)
{
    XTestFakeButtonEvent(m_server->x, numberOf(button), True, CurrentTime);
    m_server->sync();
}

void VirtualDisplay::release(Button button)
{
    XTestFakeButtonEvent(m_server->x, numberOf(button), False, CurrentTime);
    m_server->sync();
}

void VirtualDisplay::click(Point position, Button button)
{
    moveTo(position);
    press(button);
    release(button);
}

void VirtualDisplay::doubleClick(Point position, Button button)
{
    moveTo(position);
    // In one request block, so that no delay of the test comes between the presses.
    for (bool isDown : {true, false, true, false})
        XTestFakeButtonEvent(m_server->x, numberOf(button), isDown, CurrentTime);
    m_server->sync();
}

void VirtualDisplay::drag(Point from, Point to, Button button)
{
    constexpr int Steps = 4;
    moveTo(from);
    press(button);
    // Multiplying before dividing makes the last step land exactly on the target: from 0 to 10 the
    // stops are 2, 5, 7 and 10.
    for (int step = 1; step <= Steps; ++step)
        moveTo(from + Point{(to.x - from.x) * step / Steps, (to.y - from.y) * step / Steps});
    release(button);
}

bool VirtualDisplay::finishWindowDrag(std::string_view title, Point pointer, Point position)
{
    const bool hasArrived = waitFor([&] {
        // Stepping one pixel aside and back gives real motion in each round; a move to where the
        // pointer already is would tell the window manager nothing.
        moveTo(pointer - Point{1, 0});
        moveTo(pointer);
        return waitForWindow(title).area.position() == position;
    });
    // Released even when the window hasn't arrived, so that no button stays down for the rest of
    // the test. It is the left one, so the drag must have begun with that.
    release();
    // The window manager ends its drag some time after the release. The pointer being free shows
    // that it has, and the position is compared again because it could still change until then.
    return hasArrived && waitFor([&] { return isPointerFree() && waitForWindow(title).area.position() == position; });
}

void VirtualDisplay::turnWheel(int notches)
{
    // X reports the wheel as buttons: a notch is a press and a release of button 4 for positive
    // counts and of button 5 for negative ones. Zero sends nothing.
    for (int i = 0; i < std::abs(notches); ++i)
        for (bool isDown : {true, false})
            XTestFakeButtonEvent(m_server->x, notches > 0 ? Button4 : Button5, isDown, CurrentTime);
    m_server->sync();
}

Point VirtualDisplay::pointer() const
{
    XWindow ignoredWindow;
    Point position, ignored;
    unsigned state;
    XQueryPointer(m_server->x, DefaultRootWindow(m_server->x), &ignoredWindow, &ignoredWindow, &position.x, &position.y,
        &ignored.x, &ignored.y, &state);
    return position;
}

// Plays the source of an XDND drag. It sends enter, position and drop in a row without waiting for
// the target's status replies, then serves the one request for the data.
void VirtualDisplay::dropFiles(Point position, const std::vector<std::string>& paths)
{
    const Server& server = *m_server;
    XWindow target = 0;
    // No break, since the topmost window comes last and has to win.
    for (const Shown& window : windows())
        if (window.area.contains(position))
            target = window.id;
    // Never mapped; it stands for the dragging program as owner of the selection, and the target's
    // request is sent to it. It must own the selection before the target hears of the drag.
    const XWindow source = XCreateSimpleWindow(server.x, DefaultRootWindow(server.x), 0, 0, 1, 1, 0, 0, 0);
    XSetSelectionOwner(server.x, server.atom("XdndSelection"), source, CurrentTime);
    moveTo(position);
    constexpr unsigned long Version = 5;
    // The protocol version lies in the top byte of the second value. Its lowest bit is clear,
    // which says that the types follow in the message itself.
    server.sendMessage(target, "XdndEnter", {source, Version << 24, server.atom("text/uri-list")});
    // The point is packed into one value, x in the upper 16 bits: (100, 50) gives 6553650.
    server.sendMessage(target, "XdndPosition",
        {source, 0, unsigned(position.x << 16 | position.y), CurrentTime, server.atom("XdndActionCopy")});
    server.sendMessage(target, "XdndDrop", {source, 0, CurrentTime});

    XEvent event;
    // The target may be a window of this very process, which can ask only while it is pumped. A
    // blocking wait for the event would hang.
    if (!waitFor([&] { return XCheckTypedWindowEvent(server.x, source, SelectionRequest, &event); }))
        throw std::runtime_error("No window has asked for the dropped files.");
    // A copy, because the event is reused for the answer below.
    const XSelectionRequestEvent request = event.xselectionrequest;
    const std::string list = makeUriList(paths);
    // The data must be in the property before the notification goes out, as the target reads it on
    // that signal.
    XChangeProperty(server.x, request.requestor, request.property, request.target, 8, PropModeReplace,
        reinterpret_cast<const unsigned char*>(list.data()), int(list.size()));
    event.xselection = {.type = SelectionNotify,
        .requestor = request.requestor,
        .selection = request.selection,
        .target = request.target,
        .property = request.property};
    XSendEvent(server.x, request.requestor, False, NoEventMask, &event);
    server.sync();
}

void VirtualDisplay::keyDown(Key key)
{
    m_server->setKey(symbolOf(key), true);
}

void VirtualDisplay::keyUp(Key key)
{
    m_server->setKey(symbolOf(key), false);
}

void VirtualDisplay::pressKey(Key key, Modifiers modifiers)
{
    // The same order both ways: Control and Shift with A is Control down, Shift down, A down, A
    // up, Control up, Shift up.
    const auto hold = [&](bool isDown) {
        for (Key modifier : {Key::Control, Key::Alt, Key::Shift})
            if (modifiers & modifierOf(modifier))
                m_server->setKey(symbolOf(modifier), isDown);
    };
    hold(true);
    keyDown(key);
    keyUp(key);
    hold(false);
}

void VirtualDisplay::pressSymbol(const std::string& name)
{
    const KeySym symbol = XStringToKeysym(name.c_str());
    if (symbol == NoSymbol)
        throw std::runtime_error("X knows no key " + name);
    m_server->pressSymbol(symbol);
}

void VirtualDisplay::type(std::u32string_view text)
{
    // Symbols below 0x100 equal their Latin-1 characters; others are the code point plus this
    // offset, so U+20AC becomes 0x10020AC. A line end has no such symbol and is typed as Return.
    constexpr KeySym Unicode = 0x1000000;
    for (char32_t character : text)
        m_server->pressSymbol(character == '\n' ? XK_Return : character < 0x100 ? character : Unicode + character);
}

void VirtualDisplay::setKeyboardLayout(const std::string& layout)
{
    // The tool finds this server through the DISPLAY that it inherits. Nothing needs to be told of
    // the change here, as findKey reads the map afresh.
    Program program({"setxkbmap", layout});
    if (!waitFor([&] { return program.exitCode().has_value(); }) || program.exitCode() != 0)
        throw std::runtime_error("There is no keyboard layout " + layout);
}

std::vector<VirtualDisplay::Shown> VirtualDisplay::windows() const
{
    std::vector<Shown> windows;
    m_server->collect(DefaultRootWindow(m_server->x), windows);
    return windows;
}

std::optional<VirtualDisplay::Shown> VirtualDisplay::findWindow(std::string_view title) const
{
    // Keeps the last match, which is the topmost. An empty text matches every window.
    std::optional<Shown> found;
    for (const Shown& window : windows())
        if (window.title.find(title) != std::string::npos)
            found = window;
    return found;
}

VirtualDisplay::Shown VirtualDisplay::waitForWindow(std::string_view title)
{
    std::optional<Shown> found;
    // The assignment inside the condition keeps the result of the round that succeeded, so the
    // window isn't looked up a second time after the wait.
    if (!waitFor([&] { return (found = findWindow(title)).has_value(); }))
        throw std::runtime_error("No window has come with the title " + std::string(title));
    return *found;
}

void VirtualDisplay::requestClose(const Shown& window)
{
    m_server->sendMessage(window.id, "WM_PROTOCOLS", {m_server->atom("WM_DELETE_WINDOW")});
}

void VirtualDisplay::placeWindow(const Shown& window, Rect area)
{
    // A window manager gets this as a request and may decide otherwise; the sync doesn't wait for
    // that.
    XMoveResizeWindow(m_server->x, window.id, area.x, area.y, area.width, area.height);
    m_server->sync();
}

void VirtualDisplay::moveFrame(const Shown& window, Point position)
{
    XWindow root, parent, *children = nullptr;
    unsigned count;
    XQueryTree(m_server->x, window.id, &root, &parent, &children, &count);
    XFree(children);
    // A parent other than the root is the frame. The window keeps its place inside it, so the
    // server has no move to report to the window.
    XMoveWindow(m_server->x, parent == root ? window.id : parent, position.x, position.y);
    m_server->sync();
}

void VirtualDisplay::maximise(const Shown& window)
{
    // The leading 1 asks to add the states. Both directions go in one message, so the manager sees
    // one change. Without a window manager nobody takes it.
    m_server->sendMessage(window.id, "_NET_WM_STATE",
        {1, m_server->atom("_NET_WM_STATE_MAXIMIZED_VERT"), m_server->atom("_NET_WM_STATE_MAXIMIZED_HORZ")}, true);
}

void VirtualDisplay::disconnect(const Shown& window)
{
    // Ends the whole connection that created the window, with everything else on it. Windows from
    // openOtherWindow belong to this object's own connection, so they must not be passed here.
    XKillClient(m_server->x, window.id);
    m_server->sync();
}

VirtualDisplay::Shown VirtualDisplay::openOtherWindow(const std::string& title, Rect area)
{
    ::Display* x = m_server->x;
    const XWindow window
        = XCreateSimpleWindow(x, DefaultRootWindow(x), area.x, area.y, area.width, area.height, 0, 0, 0);
    // Without a class, collect would take the window for a frame and waitForWindow would never
    // find it.
    XClassHint classHint{const_cast<char*>("other"), const_cast<char*>("Other")};
    // The position counts as the user's wish, and static gravity makes it mean the window itself,
    // not the corner of the frame around it.
    XSizeHints sizeHints{.flags = USPosition | USSize | PWinGravity, .win_gravity = StaticGravity};
    Xutf8SetWMProperties(x, window, title.c_str(), nullptr, nullptr, 0, &sizeHints, nullptr, &classHint);
    XChangeProperty(x, window, m_server->atom("_NET_WM_NAME"), m_server->atom("UTF8_STRING"), 8, PropModeReplace,
        reinterpret_cast<const unsigned char*>(title.data()), int(title.size()));
    // Key presses have to be selected for takeKeys to have something to count.
    XSelectInput(x, window, KeyPressMask);
    XMapWindow(x, window);
    m_server->sync();
    return waitForWindow(title);
}

int VirtualDisplay::takeKeys(const Shown& window)
{
    int count = 0;
    // Takes the presses out of this connection's queue, which is why the next call starts from
    // zero. Other events stay.
    for (XEvent event; XCheckTypedWindowEvent(m_server->x, window.id, KeyPress, &event);)
        ++count;
    return count;
}

CursorPicture VirtualDisplay::cursorPicture() const
{
    // One block holds the picture and its pixels, so a single XFree is enough. XFixes stores each
    // pixel in an unsigned long, hence the copy element by element.
    const std::unique_ptr<XFixesCursorImage, decltype(&XFree)> image(XFixesGetCursorImage(m_server->x), XFree);
    return {{image->pixels, image->pixels + image->width * image->height}, {image->width, image->height},
        {image->xhot, image->yhot}};
}

void VirtualDisplay::setScreens(const std::vector<Rect>& screens)
{
    for (size_t i = 0; i < screens.size(); ++i) {
        const Rect area = screens[i];
        XRRMonitorInfo monitor{.name = m_server->atom(("screen " + std::to_string(i)).c_str()),
            .primary = i == 0,
            .x = area.x,
            .y = area.y,
            .width = area.width,
            .height = area.height};
        // The server's one output would otherwise be a further screen, over all others.
        XRRScreenResources* resources = XRRGetScreenResources(m_server->x, DefaultRootWindow(m_server->x));
        // Just the first monitor takes the output; for the others the count is 0. The list belongs
        // to the resources, so they are freed after the monitor is set.
        monitor.noutput = i == 0;
        monitor.outputs = resources->outputs;
        XRRSetMonitor(m_server->x, DefaultRootWindow(m_server->x), &monitor);
        XRRFreeScreenResources(resources);
    }
    m_server->sync();
}

void VirtualDisplay::focus(const Shown& window)
{
    XSetInputFocus(m_server->x, window.id, RevertToParent, CurrentTime);
    m_server->sync();
}

void VirtualDisplay::focusNothing()
{
    // A window manager would hand a focus that lies nowhere to some window.
    ::Display* x = m_server->x;
    XSetWindowAttributes attributes{.override_redirect = True};
    // Just outside the screen and without input of its own. It bypasses the window manager, so it
    // gets no frame, and windows() doesn't list it since it has no class. It must be mapped, as X
    // refuses the focus to a window that isn't viewable.
    const XWindow sink = XCreateWindow(
        x, DefaultRootWindow(x), -10, -10, 1, 1, 0, 0, InputOnly, nullptr, CWOverrideRedirect, &attributes);
    XMapWindow(x, sink);
    XSetInputFocus(x, sink, RevertToParent, CurrentTime);
    m_server->sync();
}

// The holder has a connection of its own, which passes to the thread and is closed there. The atom
// from the other connection serves as well, since atoms belong to the server. The sync makes the
// ownership hold before the function returns.
void VirtualDisplay::offerLatin1Text(const std::string& text)
{
    ::Display* x = XOpenDisplay(nullptr);
    const XWindow holder = XCreateSimpleWindow(x, DefaultRootWindow(x), 0, 0, 1, 1, 0, 0, 0);
    XSetSelectionOwner(x, m_server->atom("CLIPBOARD"), holder, CurrentTime);
    XSync(x, False);
    // Replacing the thread stops and joins an earlier holder. The text is captured by value, as
    // the caller's string may be gone when a request comes.
    m_server->clipboardHolder = std::jthread([=](std::stop_token stop) {
        for (XEvent event; !stop.stop_requested();) {
            // Polls, so that a stop request is noticed within about a millisecond; a blocking wait
            // would keep the join in Server's destructor waiting forever.
            if (!XCheckTypedWindowEvent(x, holder, SelectionRequest, &event)) {
                std::this_thread::sleep_for(1ms);
                continue;
            }
            const XSelectionRequestEvent& request = event.xselectionrequest;
            // Any other target, also the question for the list of targets, is answered with
            // property 0, which means refusal.
            const bool isKnown = request.target == XA_STRING;
            if (isKnown)
                XChangeProperty(x, request.requestor, request.property, XA_STRING, 8, PropModeReplace,
                    reinterpret_cast<const unsigned char*>(text.data()), int(text.size()));
            XEvent answer{};
            answer.xselection = {.type = SelectionNotify,
                .requestor = request.requestor,
                .selection = request.selection,
                .target = request.target,
                .property = isKnown ? request.property : 0,
                .time = request.time};
            XSendEvent(x, request.requestor, False, NoEventMask, &answer);
            XFlush(x);
        }
        XCloseDisplay(x);
    });
}

void VirtualDisplay::setDoubleClickTime(uint32_t ms)
{
    // The head, a text setting before it, and the number.
    std::string settings("\0\0\0\0\1\0\0\0\2\0\0\0"
                         "\1\0\3\0Gtk\0\0\0\0\0\5\0\0\0Plain\0\0\0"
                         "\0\0\x13\0Net/DoubleClickTime\0\0\0\0\0",
        64);
    // The literal contains zero bytes, so its length is given explicitly; otherwise the string
    // would end at the first one. The number follows in this machine's byte order.
    settings.append(reinterpret_cast<const char*>(&ms), sizeof ms);
    const Server& server = *m_server;
    const XWindow holder = XCreateSimpleWindow(server.x, DefaultRootWindow(server.x), 0, 0, 1, 1, 0, 0, 0);
    const Atom property = server.atom("_XSETTINGS_SETTINGS");
    XChangeProperty(server.x, holder, property, property, 8, PropModeReplace,
        reinterpret_cast<const unsigned char*>(settings.data()), int(settings.size()));
    // The settings are written first, so whoever looks up the new owner finds them complete.
    XSetSelectionOwner(server.x, server.atom("_XSETTINGS_S0"), holder, CurrentTime);
    server.sync();
}

Screenshot VirtualDisplay::screenshot(Rect area) const
{
    // Clipped because XGetImage fails for an area that leaves the screen: x -10 with width 50
    // becomes x 0 with width 40. The first pixel of the shot is then this point, not the area's
    // corner. Nothing left gives an empty shot.
    const Point from{std::max(area.x, 0), std::max(area.y, 0)};
    const Size size{std::min(area.x + area.width, m_server->screen.width) - from.x,
        std::min(area.y + area.height, m_server->screen.height) - from.y};
    XImage* image = size.width > 0 && size.height > 0 ? XGetImage(m_server->x, DefaultRootWindow(m_server->x), from.x,
                                                            from.y, size.width, size.height, AllPlanes, ZPixmap)
                                                      : nullptr;
    if (!image)
        return {};
    Screenshot shot{size};
    // Row by row, the order in which Screenshot::at computes its index. The top byte is set to
    // make the pixels opaque.
    for (int y = 0; y < size.height; ++y)
        for (int x = 0; x < size.width; ++x)
            shot.pixels.push_back(uint32_t(XGetPixel(image, x, y)) | 0xFF000000);
    XDestroyImage(image);
    return shot;
}

bool VirtualDisplay::isPointerFree() const
{
    ::Display* x = m_server->x;
    // Tries to take the pointer and gives it back at once. While another client holds it, for a
    // menu or a drag, the attempt fails, and the release that follows doesn't touch the other's
    // grab.
    const int result = XGrabPointer(x, DefaultRootWindow(x), False, 0, GrabModeAsync, GrabModeAsync, 0, 0, CurrentTime);
    XUngrabPointer(x, CurrentTime);
    m_server->sync();
    return result == GrabSuccess;
}

}
