/*
 * Reads list items from descriptions, keeps a text item's check state in step with its bound bool,
 * and reorders the items of a list.
 */
#include "gui/controls/list_item.h"
#include "data/tree/xml_item.h"

ZCheckState ReadCheckState(const ZXmlItem& item)
{
    // The mask brings any number, even a negative one, into 0 to 3, and the minimum caps that at
    // Grayed: -1 becomes 3 and then Grayed.
    return ZCheckState(std::min(item.GetAttributeInt("check") & 3, int32_t(ZCheckState::Grayed)));
}

ZCaption PlacedInRow(ZCaption caption)
{
    if (caption.placement == (ZPlace_Left | ZPlace_Top))
        caption.placement = ZPlace_Left;
    return caption;
}

void ZListItem::ReadDescription(const ZXmlItem& item)
{
    m_caption.ReadDescription(item);
    m_measures = {};
    SetCheckState(ReadCheckState(item));
    hasCheckBox = item.GetAttributeBool("hascheckbox", hasCheckBox);
    isEnabled = item.GetAttributeBool("enabled", isEnabled);
    isSelected = item.GetAttributeBool("selected", isSelected);
}

void ZListItem::SetCaption(ZCaption caption)
{
    m_caption = PlacedInRow(std::move(caption));
    m_measures = {};
}

ZListTextItem::ZListTextItem(ZString text, ZValueBinding<bool> isChecked)
    : ZListItem(std::move(text))
    , m_isChecked(isChecked)
{
    // The base version only takes over the bound value, without writing it back.
    ZListItem::SetCheckState(ZCheckState(m_isChecked.Get()));
}

void ZListTextItem::SetCheckState(ZCheckState state)
{
    ZListItem::SetCheckState(state);
    m_isChecked.Set(IsChecked());
}

void ZListItemModel::Move(int32_t from, int32_t to)
{
    if (m_items.empty())
        return;
    const auto source = m_items.begin() + std::clamp(from, 0, GetCount() - 1);
    const auto target = m_items.begin() + std::clamp(to, 0, GetCount() - 1);
    // Moving 2 to 4 turns abcde into abdec: c goes behind e, and d and e shift down by one.
    if (source < target)
        std::rotate(source, source + 1, target + 1);
    else
        std::rotate(target, source, source + 1);
}
