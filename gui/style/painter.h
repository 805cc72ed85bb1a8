#pragma once
#include "gui/style/look.h"
#include <cmath>
#include <optional>

// A colour at a part of its alpha; 255 is all of it.
inline ZColor Faded(ZColor color, uint8_t alpha)
{
    color.alpha = uint8_t((color.alpha * alpha + 127) / 255);
    return color;
}

// The share is that of the second colour, from 0 to 1.
inline ZColor Mixed(ZColor first, ZColor second, double share)
{
    const auto mix
        = [&](uint8_t ZColor::* channel) { return uint8_t(std::lerp(first.*channel, second.*channel, share)); };
    return ZColor::Rgb(mix(&ZColor::red), mix(&ZColor::green), mix(&ZColor::blue), mix(&ZColor::alpha));
}

// Paints the parts that controls are made of, in one state. It knows no control.
class ZPartPainter {
public:
    // The flags are those of ZDrawFlags; what is disabled is neither hot, pressed nor focused.
    ZPartPainter(ZDrawer& drawer, ZLook& look, uint8_t flags);

    // --- Backgrounds ---

    void Window(const ZRect& rect);
    void Menu(const ZRect& rect);
    // In the bottom right corner of a window.
    void SizeGrip(const ZRect& window);
    void Card(const ZRect& rect);
    void Well(const ZRect& rect);
    // With a second tint, the first one changes to it towards the bottom.
    void Tile(const ZRect& rect, bool isSelected, std::optional<ZColor> tint = {}, std::optional<ZColor> second = {});

    // --- Buttons ---

    enum class ButtonKind { Plain, Primary, SwitchedOn, Flat, Close };
    void Button(const ZRect& rect, ButtonKind kind);
    void Tab(const ZRect& rect, bool isChosen, std::optional<ZColor> color);
    // The largest square in the rectangle, with its mark if it has one.
    void CheckBox(const ZRect& rect, std::optional<ZStdIcon> mark);

    // --- Values; positions go from 0 to 1 ---

    // From left to right or from bottom to top, between the thumb's first and last place; across, the track lies in the
    // middle. The accent reaches from the reference to the value. For an interval the reference has a thumb, too.
    void Slider(const ZRect& travel, bool isVertical, double value, double reference, bool isInterval);
    // Without a reference the arc shows no value.
    void Knob(const ZRect& square, double value, std::optional<double> reference);
    void ProgressBar(const ZRect& rect, double fraction);
    void ScrollBar(const ZRect& rect, bool isVertical, int32_t arrowLength, const ZRect& thumb);

    // --- Lists and small parts ---

    void Row(const ZRect& rect, bool isSelected);
    void SplitterBar(const ZRect& rect, bool isDragged);
    // Fills the rectangle with the text colour at that alpha.
    void Line(const ZRect& rect, uint8_t alpha);
    // With the round corners of a button.
    void Highlight(const ZRect& rect, ZColor color);
    // Nothing without the focus.
    void FocusRing(const ZRect& rect, int32_t designRadius = Radius);
    // In the middle of the rectangle.
    void Icon(const ZRect& rect, ZStdIcon icon, ZColor color);

    // Design pixels.
    static constexpr int32_t Radius = 6;

    static constexpr uint8_t DisabledAlpha = 100;
    // The accent's alpha behind what is chosen.
    static constexpr uint8_t HighlightAlpha = 56;
    // The text colour's alpha in lines.
    static constexpr uint8_t CardLineAlpha = 14;
    static constexpr uint8_t RuleAlpha = 28;

private:
    // Fades the colour when disabled.
    ZColor Adjust(ZColor color) const { return m_isEnabled ? color : Faded(color, DisabledAlpha); }
    // Grey when disabled.
    ZColor GetAccent() const { return m_isEnabled ? m_colors.accent : m_colors.edge; }
    ZColor GetHighlight() const;
    void Fill(const ZRect& rect, int32_t designRadius, ZColor color);
    void Outline(const ZRect& rect, int32_t designRadius, ZColor color, int32_t designWidth = 1);
    void ChosenOutline(const ZRect& rect, int32_t designRadius);
    void Wash(const ZRect& rect, int32_t designRadius, uint8_t hotAlpha = 16);

    ZDrawer& m_drawer;
    ZLook& m_look;
    const ZPalette& m_colors;
    const bool m_isEnabled;
    const bool m_isHot;
    const bool m_isPressed;
    const bool m_isFocused;
};
