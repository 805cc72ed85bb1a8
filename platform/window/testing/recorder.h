/*
 * Turns the events of several windows into one list of short texts, so that a test can compare
 * what happened, and in which order, with what it expects. Each opened window gets a handler that
 * describes an event, logs the text under the window's name and then passes the event on to
 * onEvent.
 */
#pragma once
#include "platform/window/window.h"
#include <utility>

namespace platform::window::testing {

// Opens windows that write their events into one log: "main down 10,20".
class Recorder {
public:
    using Log = std::vector<std::string>;

    std::unique_ptr<Window> open(const std::string& name, Rect area, Window* owner = nullptr, bool isPopup = false)
    {
        // The handler keeps a pointer to this recorder, which must therefore stay in place for as
        // long as the window can send events.
        auto window = Window::open({name, area, isPopup, false, [=, this](const Event& event) {
                                        if (const std::string text = describe(event); !text.empty())
                                            log.push_back(name + " " + text);
                                        // Calling a copy lets the handler replace onEvent while it
                                        // runs. It also gets the events that have no text.
                                        if (const auto handler = onEvent)
                                            handler(name, event);
                                    }});
        m_names.emplace_back(window.get(), name);
        window->setOwner(owner);
        window->show();
        return window;
    }

    Log take() { return std::exchange(log, {}); }

    Log log;
    std::function<void(const std::string& name, const Event&)> onEvent;

private:
    std::string describe(const Event& event) const
    {
        using enum Event::Type;
        const auto pair = [](int a, int b) { return std::to_string(a) + "," + std::to_string(b); };
        const std::string at = pair(event.position.x, event.position.y);
        // The last match wins: entries stay after their window has closed, and a newer window may
        // have the same address.
        std::string other;
        for (const auto& [window, name] : m_names)
            if (window == event.other)
                other = " (" + name + ")";
        std::string held;
        for (auto [bit, name] :
            {std::pair(Modifier::Control, "ctrl+"), {Modifier::Alt, "alt+"}, {Modifier::Shift, "shift+"}})
            held += event.modifiers & bit ? name : "";
        // Indexed by the button's number; the first, with no name, gives just "down 10,20". With
        // Control held the second gives "ctrl+right down 10,20".
        const char* const buttons[] = {"", "right ", "middle "};
        const std::string button = held + buttons[int(event.button)];
        switch (event.type) {
        case Close: return "close";
        case Moved: return "moved " + pair(event.area.x, event.area.y);
        case Resized: return "resized " + pair(event.area.width, event.area.height);
        case Activated: return "activated" + other;
        case Deactivated: return "deactivated" + other;
        case ButtonDown: return button + (event.isDoubleClick ? "double " : event.isRepeated ? "again " : "down ") + at;
        case ButtonUp: return button + "up " + at;
        case PointerMoved: return "move " + at;
        case Wheel: return "wheel " + std::to_string(event.wheel);
        case PointerLeft: return "left";
        case CaptureLost: return "capture lost";
        case KeyDown: return "key " + held + std::to_string(int(event.key));
        case Character: return "character " + std::to_string(event.character);
        // An empty text keeps the event out of the log.
        default: return {};
        }
    }

    std::vector<std::pair<const Window*, std::string>> m_names;
};

}
