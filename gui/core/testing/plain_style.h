#pragma once
#include "gui/core/styles.h"

// A style for tests: real fonts, flat rectangles, a square for every icon, and measures that are easy to add up.
// Windows, Empty, NoBackground and Static have no insets, all other types Inset; no type has a border. A caption bar is
// only a painted strip, without buttons.
class ZPlainStyle : public ZStyles {
public:
    static constexpr int32_t Inset = 2;
    static constexpr int32_t BarHeight = 20;

    static constexpr ZColor WindowColor = ZColor::Rgb(20, 20, 20);
    static constexpr ZColor BarColor = ZColor::Rgb(40, 40, 70);
    static constexpr ZColor ControlColor = ZColor::Rgb(60, 60, 60);
    static constexpr ZColor HotColor = ZColor::Rgb(80, 80, 80);
    static constexpr ZColor PressedColor = ZColor::Rgb(100, 100, 100);
    static constexpr ZColor FocusColor = ZColor::Rgb(255, 200, 0);
    static constexpr ZColor SelectionColor = ZColor::Rgb(0, 90, 160);
    static constexpr ZColor TextColor = ZColor::Rgb(255, 255, 255);

    ZPlainStyle() { Rebuild(); }

    void Rebuild() final;
    ZFont& GetFont(ZStdFont font, const ZControl* control, uint8_t flags) override;
    ZColor GetColor(ZStdColor color, const ZControl* control, uint8_t flags) override;
    ZColor AdjustColor(ZColor color, const ZControl* control, uint8_t flags) override;
    const ZAlphaMask& GetStdIcon(ZStdIcon) override { return m_icon; }
    const ZBitmap& GetStdBitmap(ZStdBitmap) override { return m_bitmap; }
    ZControlFrame GetFrame(const ZControl& control) const override;
    bool PaintControl(ZControl& control, ZDrawer& drawer) override;
    void PaintPart(ZStylePart part, ZDrawer& drawer, const ZRect& rect, const ZPartState& state) override;

private:
    // Loaded when first asked for.
    ZFont m_fonts[8];
    ZAlphaMask m_icon;
    ZBitmap m_bitmap;
};
