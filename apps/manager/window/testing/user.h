#pragma once
#include "gui/controls/value_bound_control.h"
#include "gui/core/windows.h"
#include "platform/window/testing/virtual_display.h"
#include <thread>

// Someone at the real mouse and keyboard of a program that runs on this process's main thread. He has a thread of his
// own, since every box is a loop, and finds the controls by asking the main thread. He waits for what he needs, and
// throws std::runtime_error when it doesn't come.
//
// A control is named by its name, or by the text on it, and "/" goes below it: "Drums/Download". Only the front window
// counts, and a caption bar is "TitleBar".
class User {
public:
    explicit User(platform::window::testing::VirtualDisplay& display)
        : m_display(display)
    {
    }

    // The condition runs on the main thread.
    static void WaitUntil(const ZString& what, const std::function<bool()>& condition)
    {
        using namespace std::chrono_literals;
        const auto end = platform::main_thread::Clock::now() + 1min;
        for (bool holds = false; !holds; std::this_thread::sleep_for(5ms)) {
            ZString shown;
            const bool isLate = platform::main_thread::Clock::now() > end;
            platform::main_thread::call([&] {
                holds = condition();
                if (isLate && GetFrontWindow())
                    shown = GetTexts(*GetFrontWindow());
            });
            if (isLate && !holds)
                throw std::runtime_error(("Waited in vain for " + what + ". Shown: " + shown).ToUtf8());
        }
    }

    // Waits for the control, and has the main thread look at it until the function gives true.
    template <class Control = ZControl> static void With(const ZString& path, const std::function<bool(Control&)>& look)
    {
        WaitUntil(path, [&] {
            auto* control = dynamic_cast<Control*>(Find(path));
            return control && look(*control);
        });
    }
    static void Sees(const ZString& path)
    {
        With<ZControl>(path, [](ZControl&) { return true; });
    }
    static void SeesNo(const ZString& path)
    {
        WaitUntil("the end of " + path, [&] { return !Find(path); });
    }
    // A text of the front window has the words.
    static void Reads(const ZString& words)
    {
        With<ZControl>({}, [&](ZControl& window) { return GetTexts(window).Find(words) >= 0; });
    }

    // On the screen: the middle of the control, once it takes input.
    static platform::window::Point Locate(const ZString& path, const std::function<ZRect(ZControl&)>& part = {})
    {
        platform::window::Point point;
        With<ZControl>(path, [&](ZControl& control) {
            const ZRect rect = part ? part(control) : control.GetVisibleRect();
            point = GetMiddle(control, rect);
            ZWindows::Get().AllowPresses();
            return !rect.IsEmpty() && control.IsEnabledUpToRoot() && control.IsInputAllowed();
        });
        return point;
    }
    void Click(const ZString& path, const std::function<ZRect(ZControl&)>& part = {})
    {
        m_display.click(Locate(path, part));
    }
    // Ends the front window with the button.
    void EndWith(const ZString& button)
    {
        ZControlPtr<> window;
        With<ZControl>(button, [&](ZControl& control) { return bool(window = &control.GetWindow()); });
        Click(button);
        WaitUntil("the effect of " + button, [&] { return !window || !window->IsVisible(); });
    }
    // Waits for a box with these words.
    void Answer(const ZString& words, const ZString& button)
    {
        With<ZControl>("Info", [&](ZControl& message) { return GetTexts(message).Find(words) >= 0; });
        EndWith(button);
    }

    // --- For the main thread ---

    static platform::window::Point GetMiddle(const ZControl& control, const ZRect& part)
    {
        const ZPoint point = control.ToScreen({(part.left + part.right) / 2, (part.top + part.bottom) / 2});
        return {point.x, point.y};
    }
    // Null when no such control is shown.
    static ZControl* Find(const ZString& path)
    {
        ZStringArray names;
        Split(path, u'/', names);
        ZControl* control = GetFrontWindow();
        for (const ZString& name : names)
            control = control ? FindBelow(*control, name) : nullptr;
        return control;
    }

private:
    static ZControl* GetFrontWindow()
    {
        ZControl* front = nullptr;
        for (ZControl* window : ZWindows::Get().GetWindows())
            front = window->IsNativeWindowVisible() ? window : front;
        return front;
    }

    static ZString GetText(ZControl& control)
    {
        auto* face = dynamic_cast<ZValueBoundControl*>(&control);
        return face ? face->GetCaption().GetText() : ZString();
    }

    static ZString GetTexts(ZControl& control)
    {
        ZString texts = GetText(control);
        for (ZControl* child : control.GetChildren())
            if (const ZString text = child->IsVisible() ? GetTexts(*child) : ZString(); !text.IsEmpty())
                texts += "|" + text;
        return texts;
    }

    static ZControl* FindBelow(ZControl& control, const ZString& name)
    {
        for (ZControl* child : control.GetChildren()) {
            if (name == "TitleBar" && child->styleOverlay)
                return child;
            if (name == "TitleBar" || child->styleOverlay || !child->IsVisible())
                continue;
            if (child->name == name || GetText(*child) == name)
                return child;
            if (ZControl* found = FindBelow(*child, name))
                return found;
        }
        return nullptr;
    }

    platform::window::testing::VirtualDisplay& m_display;
};
