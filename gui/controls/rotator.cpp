/*
 * Adds a label to the value editing of ZDragValueControl. The label reaches the style through
 * GetStyleState, and the size of the knob comes from the style too, so a new label asks for a new
 * measurement as well as a repaint.
 */
#include "gui/controls/rotator.h"
#include "data/tree/xml_item.h"
#include "gui/core/layout.h"
#include "gui/core/styles.h"

ZRotator::ZRotator(ZControl* parent, ZString name, ZLinkHandle link, ZCaption label)
    : ZDragValueControl(parent, std::move(name), ZControlType::Knob, std::move(link))
    , m_label(std::move(label))
{
    layoutRatio.y = 0;
}

void ZRotator::ReadDescription(const ZXmlItem& item)
{
    ZDragValueControl::ReadDescription(item);
    if (item.HasAttribute("label"))
        SetLabel(item.GetAttributeText("label"));
}

void ZRotator::SetLabel(ZCaption label)
{
    m_label = std::move(label);
    InvalidateMinimalSize();
    Invalidate();
}

ZStyleState ZRotator::GetStyleState() const
{
    ZStyleState state = ZDragValueControl::GetStyleState();
    state.label = m_label;
    return state;
}

void ZRotator::WriteHelpInfo(ZXmlItem& item) const
{
    WriteDragHelp(item, "Knob", "Knob simulates physical knobs used to edit various values.");
}

bool ZRotator::IsTextEntryGesture(ZPoint point) const
{
    // The knob counts as a square at the left, as wide as the control is high: at a height of 40,
    // x = 41 lies in the text area and x = 40 doesn't.
    return point.x > GetHeight() && GetClientRect().Contains(point);
}

ZSize ZRotator::GetContentMinimalSize()
{
    return GetStyle().GetKnobSize(*this);
}

ZRotator& AddRotator(ZControl& parent, ZCaption label, ZString name, ZLinkHandle link)
{
    ZLayout& layout = parent.GetLastLayout() ? *parent.GetLastLayout() : parent.AddLayout<ZGridLayout>(2);
    auto& knob = layout.Add<ZRotator>(std::move(name), std::move(link), std::move(label));
    layout.SetSpan(knob, 2);
    return knob;
}
