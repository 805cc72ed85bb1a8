#include "platform/window/sdl/sdl.h"
#include <algorithm>
#include <poll.h>

namespace platform::window {

namespace {

constexpr size_t MaxTextBytes = 256 << 20;

std::string utf8OfLatin1(const std::string& text)
{
    std::string result;
    for (const unsigned char character : text) {
        if (character < 0x80) {
            result += char(character);
        } else {
            result += char(0xC0 | character >> 6);
            result += char(0x80 | (character & 0x3F));
        }
    }
    return result;
}

// Fetches what another program holds. SDL's own reader gives nothing for a long text, which comes in pieces.
class ClipboardReader {
public:
    explicit ClipboardReader(SdlDisplay& display)
        : m_display(display)
        , m_x(display.x)
        , m_window(XCreateSimpleWindow(m_x, DefaultRootWindow(m_x), 0, 0, 1, 1, 0, 0, 0))
        , m_property(display.atom("CORVINTA_CLIPBOARD"))
    {
        XSelectInput(m_x, m_window, PropertyChangeMask);
    }
    ~ClipboardReader() { XDestroyWindow(m_x, m_window); }

    // In the first of the forms that the program has. Some programs answer in another one, whatever they are asked for.
    std::optional<std::string> read(std::initializer_list<Atom> forms)
    {
        for (const Atom form : forms) {
            XConvertSelection(m_x, m_display.atom("CLIPBOARD"), form, m_property, m_window, CurrentTime);
            XEvent event;
            if (!waitFor(SelectionNotify, event))
                return {};
            if (!event.xselection.property)
                continue;
            const auto bytes = receive();
            return std::ranges::count(forms, m_form) ? bytes : std::nullopt;
        }
        return {};
    }

    // Which of them it was.
    Atom form() const { return m_form; }

private:
    std::optional<std::string> receive()
    {
        std::string text;
        m_form = takePiece(text);
        if (m_form != m_display.atom("INCR"))
            return text;
        // Taking a piece asks for the next; an empty one is the last.
        XEvent event;
        while (text.size() < MaxTextBytes && waitFor(PropertyNotify, event)) {
            const size_t before = text.size();
            if (event.xproperty.state == PropertyNewValue && (m_form = takePiece(text)) && text.size() == before)
                return text;
        }
        return {};
    }

    bool waitFor(int type, XEvent& event)
    {
        for (const auto end = Clock::now() + AnswerTime; Clock::now() < end;) {
            if (XCheckTypedWindowEvent(m_x, m_window, type, &event))
                return true;
            pollfd source{ConnectionNumber(m_x), POLLIN};
            poll(&source, 1, 10);
        }
        return XCheckTypedWindowEvent(m_x, m_window, type, &event);
    }

    // Gives the piece's type; 0 when there is none.
    Atom takePiece(std::string& text)
    {
        Atom type = 0;
        int format = 0;
        unsigned long count = 0, rest;
        unsigned char* data = nullptr;
        XGetWindowProperty(m_x, m_window, m_property, 0, MaxTextBytes / 4, True, AnyPropertyType, &type, &format,
            &count, &rest, &data);
        if (data && format == 8)
            text.append(reinterpret_cast<char*>(data), count);
        XFree(data);
        return type;
    }

    SdlDisplay& m_display;
    ::Display* const m_x;
    const XWindow m_window;
    const Atom m_property;
    Atom m_form = 0;
};

}

bool SdlDisplay::setClipboardText(const std::string& text)
{
    if (SDL_SetClipboardText(text.c_str()) != 0)
        return false;
    m_clipboardHolder = XGetSelectionOwner(x, atom("CLIPBOARD"));
    m_clipboardFormat = atom("UTF8_STRING");
    m_clipboardBytes = text;
    return true;
}

std::optional<std::string> SdlDisplay::clipboardText()
{
    const XWindow holder = XGetSelectionOwner(x, atom("CLIPBOARD"));
    if (!holder || holder == m_clipboardHolder)
        return clipboardData("UTF8_STRING");
    ClipboardReader reader(*this);
    // Old programs refuse UTF-8. STRING is Latin-1.
    const auto text = reader.read({atom("UTF8_STRING"), XA_STRING});
    return text && reader.form() == XA_STRING ? utf8OfLatin1(*text) : text;
}

bool SdlDisplay::setClipboardData(const std::string& format, const std::string& bytes)
{
    // An answer goes to the other program in one request, whose size X limits, mostly to 16 MB.
    constexpr size_t RequestHead = 32;
    if (bytes.size() + RequestHead > size_t(std::max(XExtendedMaxRequestSize(x), XMaxRequestSize(x))) * 4)
        return false;
    if (!m_dataHolder)
        m_dataHolder = XCreateSimpleWindow(x, DefaultRootWindow(x), 0, 0, 1, 1, 0, 0, 0);
    XSetSelectionOwner(x, atom("CLIPBOARD"), m_dataHolder, CurrentTime);
    m_clipboardHolder = m_dataHolder;
    m_clipboardFormat = atom(format.c_str());
    m_clipboardBytes = bytes;
    return XGetSelectionOwner(x, atom("CLIPBOARD")) == m_dataHolder;
}

std::optional<std::string> SdlDisplay::clipboardData(const std::string& format)
{
    const XWindow holder = XGetSelectionOwner(x, atom("CLIPBOARD"));
    const Atom form = atom(format.c_str());
    if (holder && holder != m_clipboardHolder)
        return ClipboardReader(*this).read({form});
    return holder && m_clipboardFormat == form ? std::optional(m_clipboardBytes) : std::nullopt;
}

void SdlDisplay::answerClipboardRequest(const XSelectionRequestEvent& request)
{
    const Atom formats[] = {atom("TARGETS"), m_clipboardFormat};
    XEvent answer{};
    answer.xselection = {.type = SelectionNotify,
        .requestor = request.requestor,
        .selection = request.selection,
        .target = request.target,
        // Old programs name none.
        .property = request.property ? request.property : request.target,
        .time = request.time};
    if (request.target == formats[0])
        XChangeProperty(x, request.requestor, answer.xselection.property, XA_ATOM, 32, PropModeReplace,
            reinterpret_cast<const unsigned char*>(formats), 2);
    else if (request.target == m_clipboardFormat)
        XChangeProperty(x, request.requestor, answer.xselection.property, m_clipboardFormat, 8, PropModeReplace,
            reinterpret_cast<const unsigned char*>(m_clipboardBytes.data()), int(m_clipboardBytes.size()));
    else
        answer.xselection.property = 0;
    XSendEvent(x, request.requestor, False, NoEventMask, &answer);
    XFlush(x);
}

}
