#include "gui/controls/statics.h"
#include "gui/core/layout.h"
#include "gui/core/styles.h"

ZStatic::ZStatic(ZControl* parent, ZString name, ZCaption caption, bool stretches)
    : ZValueBoundControl(parent, std::move(name), std::move(caption), ZControlType::Static)
{
    tabStop = false;
    noStateRepaint = true;
    mouseTransparent = true;
    allowsUpperCase = false;
    captionAlpha = LabelAlpha;
    if (!stretches)
        layoutRatio.x = 0;
}

ZLabel::ZLabel(ZControl* parent, ZString name, ZCaption caption)
    : ZStatic(parent, std::move(name), std::move(caption))
{
    layoutPlacement = ZPlace_Left;
    layoutRatio = {0, 0};
}

ZSize ZLabel::GetContentMinimalSize()
{
    ZSize size = ZStatic::GetContentMinimalSize();
    size.width += GetStyle().GetMetric(ZStdMetric::LabelSpace);
    return size;
}

ZLabel& AddLabeledControl(ZControl& parent, const ZString& text, ZControl& child)
{
    ZLayout& layout = parent.GetLastLayout() ? *parent.GetLastLayout() : parent.AddLayout<ZGridLayout>(2);
    auto& label = layout.Add<ZLabel>(child.name + "Label", text);
    child.layoutRatio.x = 100;
    child.enableFollower = &label;
    layout.AttachControl(child);
    return label;
}

ZColorBox::ZColorBox(ZControl* parent, ZString name)
    : ZValueBoundControl(parent, std::move(name), ZString(), ZControlType::NoBackground)
{
    tabStop = false;
    noStateRepaint = true;
}

ZCursor ZColorBox::GetCursorAt(ZPoint point)
{
    return clickable ? ZCursor::Link : ZValueBoundControl::GetCursorAt(point);
}

ZSize ZColorBox::GetContentMinimalSize()
{
    return GetCaptionMember().IsEmpty() ? ZSize{1, 1} : ZValueBoundControl::GetContentMinimalSize();
}

void ZColorBox::PaintContent(ZDrawer& drawer)
{
    const int32_t margin = ScaleLength(inset);
    const ZRect rect = ZInsets{margin, margin, margin, margin}.Shrink(GetContentRect());
    ZDrawerStyle& style = *drawer.GetStyle();
    ZColor color = fixedColor ? style.AdjustColor(*fixedColor) : style.GetStdColor(styleColor);
    color.alpha = uint8_t((color.alpha + 1) * alpha / 256);
    if (cornerRadius > 0)
        drawer.FillRoundRectangle(rect, ScaleLength(cornerRadius), color, ZBlendMode::AlphaBlend);
    else
        drawer.FillRectangle(rect, color, ZBlendMode::AlphaBlend);
    ZValueBoundControl::PaintContent(drawer);
}

ZPanel::ZPanel(ZControl* parent, ZString name, bool framed)
    : ZControl(parent, std::move(name))
{
    SetFramed(framed);
    tabStop = false;
    noStateRepaint = true;
    helpGroup = useParentHelp = !framed;
}
