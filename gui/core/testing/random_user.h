#pragma once
#include "gui/core/window_state.h"
#include "gui/core/windows.h"
#include "platform/window/testing/scripted_desktop.h"
#include <random>

// The control and all below it, parents first.
inline std::vector<ZControl*> ListTree(ZControl& control)
{
    std::vector<ZControl*> controls{&control};
    for (size_t i = 0; i < controls.size(); ++i)
        for (ZControl* child : controls[i]->GetChildren())
            controls.push_back(child);
    return controls;
}

// A user who does anything. Let it act from ZWindows::OnTick, so that it also acts in modal windows, and keep it away
// from the controls for files: it would rename and delete real ones.
class RandomUser {
public:
    // Each user of a process takes the next seed, so --gtest_repeat=100 is the long run. RANDOM_SEED names the first.
    explicit RandomUser(platform::window::testing::ScriptedDesktop& desktop)
        : m_desktop(desktop)
    {
        static uint32_t next = getenv("RANDOM_SEED") ? uint32_t(atoi(getenv("RANDOM_SEED"))) : 1;
        m_random.seed(m_seed = next++);
        // So that no click starts a web browser.
        setenv("PATH", "/nonexistent", 1);
    }
    ~RandomUser() { setenv("PATH", m_path.c_str(), 1); }

    uint32_t GetSeed() const { return m_seed; }
    int32_t Below(size_t count) { return int32_t(m_random() % count); }
    template <class List> auto Pick(const List& list) { return list[Below(std::size(list))]; }

    // Queues one click, drag, turn of the wheel, key or action of the desktop. The mouse aims at the area or a part.
    void Act(ZControl& area)
    {
        using enum ZKey;
        constexpr ZKey keys[] = {Tab, Tab, Return, Return, Escape, Left, Right, Up, Down, Home, End, PageUp, PageDown,
            Backspace, Delete, Space, A, C, V, F1};
        constexpr ZModifiers held[] = {0, 0, 0, ZModifier::Shift, ZModifier::Control, ZModifier::Alt};
        constexpr ZKey mouseModifiers[] = {Control, Control, Shift, Alt};

        HideSlowButtons();
        ZWindows::Get().AllowPresses();
        platform::window::Window& window = *GetNativeWindow(area);
        if (const int32_t dice = Below(100); dice < 48) {
            UseMouse(area, Pick(keys));
        } else if (dice < 60) {
            const ZKey modifier = Pick(mouseModifiers);
            m_desktop.keyDown(modifier);
            UseMouse(area, Pick(keys));
            m_desktop.keyUp(modifier);
        } else if (dice < 90) {
            m_desktop.pressKey(Pick(keys), Pick(held));
        } else if (dice < 95) {
            m_desktop.type(U"-1.5 é\U0001F3B5");
        } else if (dice < 98) {
            m_desktop.placeWindow(window, {Below(300), Below(300), 1 + Below(1200), 1 + Below(900)});
        } else if (dice < 99) {
            m_desktop.focusOtherProgram();
        } else {
            m_desktop.requestClose(window);
        }
    }

private:
    // The preset exchange would call its server, and the help's page for the web browser takes seconds to write.
    static void HideSlowButtons()
    {
        for (ZControl* window : ZWindows::Get().GetWindows())
            for (const char* name : {"submit", "download", "Generate"})
                if (ZControl* button = window->FindControl(name))
                    button->SetVisible(false);
    }

    void UseMouse(ZControl& area, ZKey keyWhileDragging)
    {
        using enum ZMouseButton;
        constexpr ZMouseButton buttons[] = {Left, Left, Left, Right, Middle};

        std::vector<ZControl*> shown = ListTree(area);
        std::erase_if(shown, [](ZControl* control) { return control->GetVisibleRect().IsEmpty(); });
        // A large control, such as a graph, deserves more than the share of one small button.
        const ZControl& aim = shown.empty() || Below(3) == 0 ? area : *Pick(shown);
        const ZPoint point = aim.ToScreen({Below(aim.GetWidth() + 1), Below(aim.GetHeight() + 1)});
        const platform::window::Point at{point.x, point.y};
        const ZMouseButton button = Pick(buttons);

        if (const int32_t dice = Below(100); dice < 50) {
            m_desktop.click(at, button);
        } else if (dice < 60) {
            m_desktop.doubleClick(at, button);
        } else if (dice < 88) {
            m_desktop.moveTo(at);
            m_desktop.press(button);
            m_desktop.moveBy({Below(200) - 100, Below(200) - 100});
            if (Below(4) == 0)
                m_desktop.pressKey(keyWhileDragging);
            m_desktop.moveBy({Below(20) - 10, Below(20) - 10});
            m_desktop.release(button);
        } else {
            m_desktop.moveTo(at);
            m_desktop.turnWheel(Below(7) - 3);
        }
    }

    platform::window::testing::ScriptedDesktop& m_desktop;
    std::mt19937 m_random;
    uint32_t m_seed;
    const std::string m_path = getenv("PATH") ? getenv("PATH") : "";
};
