#include "gui/controls/switcher.h"
#include "gui/controls/button.h"
#include "gui/controls/control_help.h"
#include "gui/core/layout.h"
#include "gui/core/styles.h"

ZSwitcher::ZSwitcher(ZControl* parent, ZString name, ZLinkHandle link, bool hasButtons)
    : ZValueControl(parent, std::move(name), ZControlType::Switcher, std::move(link))
{
    layoutRatio.y = 0;
    unitAlphaMetric = ZStdMetric::UnitAlphaSwitcher;
    unitColorizeMetric = ZStdMetric::UnitColorizeSwitcher;
    if (hasButtons) {
        AddArrow("Right", ZStdIcon::RightTriangle, 1);
        AddArrow("Left", ZStdIcon::LeftTriangle, -1);
    }
}

void ZSwitcher::AddArrow(ZString name, ZStdIcon icon, int32_t direction)
{
    auto& arrow = AddLayout<ZSideLayout>(ZSide::Right).Add<ZRepeaterButton>(std::move(name), icon);
    arrow.SetFramed(false);
    arrow.useParentHelp = true;
    // The switcher's own keys do the same.
    arrow.tabStop = false;
    arrow.OnClick.AddHandler(this, [this, direction] { StepValue(direction); });
}

void ZSwitcher::StepValue(int32_t direction)
{
    if (GetLink() && GetLink()->Step(direction))
        NotifyChange(true);
}

ZCursor ZSwitcher::GetCursorAt(ZPoint point)
{
    return GetLink() ? ZCursor::Link : ZValueControl::GetCursorAt(point);
}

void ZSwitcher::WriteHelpInfo(ZXmlItem& item) const
{
    ZValueControl::WriteHelpInfo(item);
    WriteControlHelp(item, "Switcher",
        "Switcher is an alternative to a tracker or knob control, but it has a limited set of values.",
        {"<control>Left mouse button</control> shows a menu with list of all possible values. This function might be "
         "unavailable in certain cases when the number of possible values is too high.",
            RightButtonHelp,
            "<control>Up</control> and <control>Down</control> arrow keys, <control>buttons</control> in the control "
            "and <control>mouse-wheel</control> increase or decrease the value."});
}

ZSize ZSwitcher::GetContentMinimalSize()
{
    ZSize size = ZValueControl::GetContentMinimalSize();
    const int32_t count = GetLink() && measuresCaption.x ? GetLink()->GetStepCount() : 0;
    if (count <= MostListedValues) {
        ZControlStyle style = GetDrawerStyle();
        for (int32_t i = 0; i < count; ++i)
            size.width = std::max(size.width, ZCaption(GetLink()->GetIndexText(i)).Measure(style).width);
    }
    return size;
}

bool ZSwitcher::OnMouseDown(const ZMouseInput& input)
{
    return input.IsLeftButton() && GetLink();
}

bool ZSwitcher::OnMouseUp(const ZMouseInput& input)
{
    if (input.kind == ZInput::LeftUp && GetLink() && GetContentRect().Contains(input.point))
        ShowValueChoice();
    else if (input.kind == ZInput::RightUp && GetContentRect().Contains(input.point))
        ResetToDefaultOrMenu(input);
    else
        return ZValueControl::OnMouseUp(input);
    return true;
}

bool ZSwitcher::OnMouseWheel(const ZMouseInput& input)
{
    if (!input.HasOnly(0))
        return false;
    if (GetLink() && GetLink()->Nudge(input.GetWheelSteps()))
        NotifyChange(true);
    return true;
}

bool ZSwitcher::OnKeyDown(const ZInputEvent& event)
{
    if (event.key == ZKey::Up || event.key == ZKey::Down)
        StepValue(event.key == ZKey::Up ? 1 : -1);
    else if (!event.IsPressKey() || !GetLink())
        return ZValueControl::OnKeyDown(event);
    // A key that is still held has just made the choice.
    else if (!event.isRepeat)
        ShowValueChoice();
    return true;
}

bool ZSwitcher::OnKeyUp(const ZInputEvent& event)
{
    return (event.IsPressKey() && GetLink()) || ZValueControl::OnKeyUp(event);
}
