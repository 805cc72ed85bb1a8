#include "platform/window/sdl/sdl.h"
#include <poll.h>

namespace platform::window {

namespace {

constexpr auto AnswerTime = std::chrono::seconds(2);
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

// Fetches the text from the program that holds it. SDL's own reader gives nothing for a long text, which comes in
// pieces.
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

    std::optional<std::string> read()
    {
        // Old programs refuse UTF-8.
        for (const Atom form : {m_display.atom("UTF8_STRING"), XA_STRING}) {
            XConvertSelection(m_x, m_display.atom("CLIPBOARD"), form, m_property, m_window, CurrentTime);
            XEvent event;
            if (!waitFor(SelectionNotify, event))
                return {};
            if (!event.xselection.property)
                continue;
            return receive();
        }
        return {};
    }

private:
    std::optional<std::string> receive()
    {
        std::string text;
        Atom type = takePiece(text);
        // The answer may be another form than the one that was asked for. STRING is Latin-1.
        const auto toUtf8 = [&] { return type == XA_STRING ? utf8OfLatin1(text) : text; };
        if (type != m_display.atom("INCR"))
            return toUtf8();
        // Taking a piece asks for the next; an empty one is the last.
        XEvent event;
        while (text.size() < MaxTextBytes && waitFor(PropertyNotify, event)) {
            const size_t before = text.size();
            if (event.xproperty.state == PropertyNewValue && (type = takePiece(text)) && text.size() == before)
                return toUtf8();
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
};

}

bool SdlDisplay::setClipboardText(const std::string& text)
{
    if (SDL_SetClipboardText(text.c_str()) != 0)
        return false;
    m_clipboardHolder = XGetSelectionOwner(x, atom("CLIPBOARD"));
    m_clipboardText = text;
    return true;
}

std::optional<std::string> SdlDisplay::clipboardText()
{
    const XWindow holder = XGetSelectionOwner(x, atom("CLIPBOARD"));
    if (!holder)
        return {};
    return holder == m_clipboardHolder ? m_clipboardText : ClipboardReader(*this).read();
}

}
