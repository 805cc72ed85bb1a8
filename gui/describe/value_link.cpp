/*
 * Carries a link's value to and from a state item, and converts between positions, list indices
 * and wheel notches. Everything rests on the virtual methods of the concrete link.
 */
#include "gui/describe/value_link.h"
#include "data/tree/xml_item.h"
#include <algorithm>
#include <cmath>

void ZValueLink::ReadDescription(const ZXmlItem& item)
{
    id = item.GetAttributeText("id", id);
}

void ZValueLink::SaveState(ZXmlItem& item)
{
    Clamp();
    // The item may be that of an earlier save.
    if (IsDefault())
        item.RemoveAttribute(id);
    else
        item.SetAttribute(id, GetText());
}

void ZValueLink::LoadState(const ZXmlItem& item)
{
    if (item.HasAttribute(id))
        SetText(item.GetAttributeText(id));
    else
        ResetToDefault();
    Clamp();
}

int32_t ZValueLink::GetIndex() const
{
    // With 4 values, position 0.5 gives 1.5 and so index 2; a continuous value has index 0.
    return int32_t(std::round(GetNormalised() * std::max(GetStepCount() - 1, 0)));
}

double ZValueLink::IndexToNormalised(int32_t index) const
{
    const int32_t last = GetStepCount() - 1;
    return last < 1 ? 0 : double(std::clamp(index, 0, last)) / last;
}

int32_t ZValueLink::NotchesToWholeSteps(int32_t delta)
{
    // 3 notches give 1 step, 8 give 2.
    return delta / 4 ? delta / 4 : std::clamp(delta, -1, 1);
}
