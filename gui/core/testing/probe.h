#pragma once
#include "gui/core/control.h"
#include "gui/draw/drawer.h"
#include <functional>
#include <ostream>
#include <string>

// A control for the tests of gui/core: it has a given size and colour, and notes what happens to it.
class Probe : public ZControl {
public:
    explicit Probe(ZControl* parent, ZSize content = {40, 20}, ZString name = "Probe")
        : ZControl(parent, std::move(name), ZControlType::NoBackground)
        , content(content)
    {
    }

    // What the control got since the last call, without moves, like "enter down up".
    std::string TakeLog() { return std::exchange(m_log, {}); }

    ZSize content;
    ZColor color;
    ZString command;
    // With plastic: so many pixels of text, in lines of the content's height.
    int32_t textLength = 0;
    int paints = 0;
    int measures = 0;
    // Runs first; true takes the event.
    std::function<bool(const ZInputEvent&)> onEvent;
    std::function<void()> onPaint;

    bool ProcessKeyboardEvent(const ZInputEvent& event) override
    {
        constexpr const char* names[] = {"down", "rdown", "mdown", "up", "rup", "mup", "double", "rdouble", "mdouble",
            "", "wheel", "enter", "leave", "keydown", "keyup", "char", "focus", "unfocus", "", "hidden", "", ""};
        if (const std::string name = names[int(event.kind)]; !name.empty())
            m_log += (m_log.empty() ? "" : " ") + name;
        const ZControlPtr self(this);
        // A copy, since it may delete the probe.
        if (const auto handler = onEvent; handler && (handler(event) || !self))
            return true;
        return ZControl::ProcessKeyboardEvent(event);
    }
    ZString GetCommandText() const override { return command; }

protected:
    ZSize GetContentMinimalSize() override
    {
        ++measures;
        return content;
    }
    int32_t ComputePlasticSize(ZAxis given, int32_t length) override
    {
        if (given == ZAxis::Horizontal)
            return (textLength + length - 1) / length * content.height;
        const int32_t lines = std::max(length / content.height, 1);
        return (textLength + lines - 1) / lines;
    }
    void PaintContent(ZDrawer& drawer) override
    {
        ++paints;
        drawer.FillRectangle(GetRect(), color, ZBlendMode::AlphaBlend);
        if (const auto handler = onPaint)
            handler();
    }

private:
    std::string m_log;
};

// In the window's coordinates.
inline ZRect PlaceOf(const ZControl& control)
{
    return control.GetRect() + control.GetWindowPosition();
}

inline void PrintTo(const ZRect& rect, std::ostream* out)
{
    *out << rect.left << ',' << rect.top << " to " << rect.right << ',' << rect.bottom;
}
inline void PrintTo(const ZSize& size, std::ostream* out)
{
    *out << size.width << " x " << size.height;
}
