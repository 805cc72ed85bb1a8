/*
 * Paints controls as flat rectangles in fixed colours, so that tests can predict pixels and sizes.
 * Rebuild makes the icon and the bitmap for the current scale and empties the fonts, which GetFont
 * loads again on demand. GetFrame supplies the measures, and PaintControl takes the height of the
 * caption bar from it.
 */
#include "gui/core/testing/plain_style.h"
#include "gui/core/caption_button.h"
#include "gui/core/control.h"
#include "gui/draw/text/default_fonts.h"

constexpr ZBlendMode Blend = ZBlendMode::AlphaBlend;

void ZPlainStyle::Rebuild()
{
    // The fonts are emptied in place, so references from GetFont stay valid, and the next request
    // loads the face at the new scale.
    for (ZFont& font : m_fonts)
        font.Clear();
    m_icon.SetSize(ScaleLength(16), ScaleLength(16));
    m_icon.Fill(255);
    // The size already includes the scale, so it must not be scaled again when drawn.
    m_icon.scalable = false;
    m_bitmap.SetSize(ScaleLength(32), ScaleLength(32));
    m_bitmap.scalable = false;
}

ZFont& ZPlainStyle::GetFont(ZStdFont kind, const ZControl*, uint8_t)
{
    ZFont& font = m_fonts[size_t(kind)];
    if (!font.HasFace())
        LoadDefaultFont(font, kind, GetScale());
    return font;
}

ZColor ZPlainStyle::GetColor(ZStdColor color, const ZControl* control, uint8_t flags)
{
    // Indexed by the value of ZStdColor, so the order must follow that enum, and a new value there
    // needs an entry here.
    constexpr ZColor colors[] = {
        TextColor, ZColor::Rgb(220, 220, 220), ZColor::Rgb(255, 0, 0), ZColor::Rgb(0, 255, 0), ZColor::Rgb(0, 0, 255)};
    return AdjustColor(colors[size_t(color)], control, flags);
}

ZColor ZPlainStyle::AdjustColor(ZColor color, const ZControl*, uint8_t flags)
{
    // Disabled controls get half the alpha: 255 becomes 127.
    if (!(flags & ZDraw_Enabled))
        color.alpha /= 2;
    return color;
}

static bool IsBare(ZControlType type)
{
    return type == ZControlType::Empty || type == ZControlType::NoBackground || type == ZControlType::Static;
}

ZControlFrame ZPlainStyle::GetFrame(const ZControl& control) const
{
    // A window has no insets either, but unlike the bare types it does get a background.
    const bool hasInsets = !IsBare(control.controlType) && control.controlType != ZControlType::Window;
    const int32_t inset = hasInsets ? ScaleLength(Inset) : 0;
    return {control.GetCaptionType() == ZCaptionType::None ? 0 : ScaleLength(BarHeight), {inset, inset, inset, inset}};
}

static ZColor GetFillColor(uint8_t flags)
{
    // Pressed wins over hot, since a pressed control usually has the mouse over it too.
    return flags & ZDraw_Pressed ? ZPlainStyle::PressedColor
        : flags & ZDraw_Hot      ? ZPlainStyle::HotColor
                                 : ZPlainStyle::ControlColor;
}

bool ZPlainStyle::PaintControl(ZControl& control, ZDrawer& drawer)
{
    const ZRect rect = control.GetRect();
    const uint8_t flags = drawer.GetStyle()->GetDrawFlags();
    if (control.controlType == ZControlType::Window)
        drawer.FillRectangle(rect, WindowColor, Blend);
    else if (!IsBare(control.controlType))
        drawer.FillRectangle(rect, GetFillColor(flags), Blend);

    // Without a caption the height is 0, so the bar is empty and is skipped. It goes over the
    // background, and the focus frame over both.
    if (const ZRect bar = ZRect::OfSize(rect.Width(), GetFrame(control).captionBarHeight); !bar.IsEmpty()) {
        drawer.FillRectangle(bar, BarColor, Blend);
        GetBarCaption(control).Paint(drawer, bar);
    }
    if (flags & ZDraw_Focused)
        drawer.Rectangle(rect, FocusColor, Blend);
    return true;
}

void ZPlainStyle::PaintPart(ZStylePart part, ZDrawer& drawer, const ZRect& rect, const ZPartState& state)
{
    if (rect.IsEmpty())
        return;
    // Any check state but Off counts as on, also one in between.
    const bool isOn = state.isSelected || state.checkState != ZCheckState::Off;
    const bool isBackground = part == ZStylePart::Row || part == ZStylePart::ButtonHighlight;
    // A row or highlight that is neither on, hot nor pressed is left out, so that what lies
    // beneath shows through. Other parts are always filled.
    if (isOn || !isBackground || state.flags & (ZDraw_Hot | ZDraw_Pressed))
        drawer.FillRectangle(rect, isOn ? SelectionColor : isBackground ? GetFillColor(state.flags) : BarColor, Blend);
    if (state.flags & ZDraw_Focused)
        drawer.Rectangle(rect, FocusColor, Blend);
}
