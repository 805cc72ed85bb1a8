#pragma once
#include "gui/style/textured_styles.h"
#include "platform/window/testing/virtual_display.h"
#include <variant>

// Someone who uses another process's windows as a person does: he looks for texts and icons on the screen, and has the
// real mouse and keyboard. He sees only the front window, in the standard look at scale 1. He waits for what he needs,
// and throws std::runtime_error when it doesn't come.
class ScreenUser {
public:
    using Point = platform::window::Point;
    using Shown = platform::window::testing::VirtualDisplay::Shown;
    // An icon, or a whole text: "VST" is not found in "VST3" or "VST folder".
    using Label = std::variant<ZString, ZStdIcon>;

    explicit ScreenUser(platform::window::testing::VirtualDisplay& display)
        : m_display(display)
    {
        // The test answers two boxes at one place faster than a person double-clicks.
        m_display.setDoubleClickTime(20);
    }

    void WaitUntil(const ZString& what, const std::function<bool()>& condition);

    // The middle of the label on the screen, once it is shown enabled. Of several, the one nearest to the point.
    Point Locate(const Label& label, Point near = {});
    void Sees(const Label& label) { Locate(label); }
    void SeesNo(const Label& label);
    // The words stand in one line, alone or among others.
    void Reads(const ZString& words);

    void Click(const Label& label, Point near = {}) { m_display.click(Locate(label, near)); }
    // Waits until the front window has the keyboard.
    void Type(std::u32string_view text);
    void Press(platform::window::Key key, platform::window::Modifiers modifiers = 0);

    // Waits for a message box with these words, and ends it with the button or the key.
    void Answer(const ZString& words, const ZString& button);
    void Answer(const ZString& words, platform::window::Key key);
    // Ends the front window.
    void EndWith(const ZString& button);

private:
    enum class Match { EnabledLabel, Label, Words };

    std::optional<Shown> GetFrontWindow() const;
    // For the message of a failure: saves its picture in the current folder, and says so.
    ZString SaveFrontWindow() const;
    std::vector<Point> FindAll(const Label& label, Match match);
    void WaitForBox(const ZString& words);
    void WaitForFocus();
    void End(const std::function<void()>& act);

    platform::window::testing::VirtualDisplay& m_display;
    ZTexturedStyles m_style;
};
