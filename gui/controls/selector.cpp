/*
 * Shows a set of captions in a row or grid and lets the user select one. The items can come from
 * the steps of a linked value; FollowLink fetches the link's index, and SetIndex writes a new one
 * back. Painting and mouse input both use GetItemRect, so a click meets the cell that is drawn
 * there.
 */
#include "gui/controls/selector.h"
#include "data/tree/xml_item.h"
#include "gui/core/styles.h"
#include "gui/draw/brightness.h"

ZSelector::ZSelector(ZControl* parent, ZString name, ZLinkHandle link, bool fillsFromLink)
    : ZValueControl(parent, std::move(name), ZControlType::Selector, std::move(link))
{
    allowsUpperCase = true;
    if (fillsFromLink)
        FillFromLink();
}

void ZSelector::ReadDescription(const ZXmlItem& item)
{
    ZValueBoundControl::ReadDescription(item);
    for (const ZXmlItem& element : item.SubItems("item"))
        AddItem(element.GetValue().ToText());
}

void ZSelector::SetValueLink(ZLinkHandle link)
{
    // The base class must take over the new link first, because FillFromLink reads the items from
    // GetLink().
    ZValueControl::SetValueLink(std::move(link));
    FillFromLink();
    RequestLayout();
}

void ZSelector::AddItem(ZCaption caption)
{
    caption.placement = ZPlace_Center;
    m_items.push_back(std::move(caption));
}

void ZSelector::FillFromLink()
{
    m_items.clear();
    // Without a link the loop ends at once and the list stays empty.
    for (int32_t i = 0; GetLink() && i < GetLink()->GetStepCount(); ++i)
        AddItem(GetLink()->GetIndexText(i));
    FollowLink();
}

void ZSelector::FollowLink()
{
    if (GetLink() && m_index.Set(Limit(GetLink()->GetIndex())))
        Invalidate();
}

void ZSelector::Refresh()
{
    Invalidate();
    FollowLink();
}

void ZSelector::SetIndex(const ZValueBinding<int32_t>& index, bool notify)
{
    // The link may have changed since the last look. If the selector still held 1 while the link
    // had moved to 2, a request for 1 would seem to change nothing and the link would stay at 2.
    FollowLink();
    const int32_t oldIndex = GetIndex();
    m_index.Assign(index);
    m_index.Set(GetIndex());
    if (GetIndex() == oldIndex)
        return;
    if (GetLink())
        GetLink()->SetIndex(GetIndex());
    Invalidate();
    if (notify)
        OnChange.Post({this});
}

bool ZSelector::SaveWindowState(ZXmlItem& item)
{
    ZControl::SaveWindowState(item);
    // Fetches the link's present index, so that an outdated one isn't saved.
    FollowLink();
    item.SetAttribute("selected", GetIndex());
    return true;
}

void ZSelector::LoadWindowState(const ZXmlItem& item)
{
    // Without a stored index the base class restores the value in its own way. Otherwise SetIndex
    // does it, which also updates the link but doesn't post OnChange.
    if (!item.HasAttribute("selected"))
        return ZValueControl::LoadWindowState(item);
    ZControl::LoadWindowState(item);
    SetIndex(item.GetAttributeInt("selected"));
}

// --- Cells ---

ZSize ZSelector::GetGridSize() const
{
    // At least one item and one column are assumed, so that GetItemRect never divides by zero.
    // Without gridColumns all items share one row; 7 items in 3 columns need (7 - 1) / 3 + 1 = 3
    // rows.
    const int32_t count = std::max(GetItemCount(), 1);
    const int32_t columns = std::max(gridColumns.value_or(count), 1);
    return {columns, (count - 1) / columns + 1};
}

ZRect ZSelector::GetItemRect(int32_t index) const
{
    const ZRect& area = GetClientRect();
    const ZSize grid = GetGridSize();
    // Neighbouring cells compute their common edge with the same formula, so rounding leaves no
    // gap or overlap. An area 100 wide with 3 columns has edges at 0, 33, 66 and 100, giving the
    // cells 0..32, 33..65 and 66..99.
    const auto getCorner = [&](int32_t column, int32_t row) {
        return area.TopLeft() + ZPoint{area.Width() * column / grid.width, area.Height() * row / grid.height};
    };
    const int32_t column = index % grid.width, row = index / grid.width;
    return ZRect::OfCorners(getCorner(column, row), getCorner(column + 1, row + 1) - ZPoint{1, 1});
}

std::optional<int32_t> ZSelector::FindItemAt(ZPoint point) const
{
    for (int32_t i = 0; i < GetItemCount(); ++i)
        if (GetItemRect(i).Contains(point))
            return i;
    return {};
}

ZResizability ZSelector::GetResizability() const
{
    return gridColumns ? ZResizability{true, true} : ZValueControl::GetResizability();
}

ZSize ZSelector::GetContentMinimalSize()
{
    if (m_items.empty())
        return {ScaleLength(16), ScaleLength(16)};
    ZControlStyle style = GetDrawerStyle();
    ZSize cell;
    // All cells are equal, so the widest and the highest caption together determine the size of
    // each.
    for (const ZCaption& caption : m_items) {
        const ZSize size = caption.Measure(style);
        cell = {std::max(cell.width, size.width), std::max(cell.height, size.height)};
    }
    const ZSize grid = GetGridSize();
    return {(cell.width + itemSpacing) * grid.width, (cell.height + itemSpacing) * grid.height};
}

void ZSelector::OnPlacementChanged()
{
    FollowLink();
    ZValueControl::OnPlacementChanged();
}

void ZSelector::PaintContent(ZDrawer& drawer)
{
    const ZColor highlight = GetStyle().GetHighlightColor(this, GetDrawFlags());
    ZColor hover = highlight;
    // Hovering uses the highlight at about an eighth of its opacity: an alpha of 255 becomes 30.
    hover.alpha = uint8_t((highlight.alpha + 1) * 30 / 256);
    const int32_t gradient = GetStyle().GetMetric(ZStdMetric::SelectorGradient);
    // A dark highlight is brightened in the middle and a light one darkened, so the gradient shows
    // on both. A metric of 0 selects the flat fill below.
    const ZColor middle = Brightened(highlight, GetBrightness(highlight) < 128 ? gradient : -gradient);

    for (int32_t i = 0; i < GetItemCount(); ++i) {
        const ZRect rect = GetItemRect(i);
        if (rect.IsEmpty())
            continue;
        if (i == GetIndex() && gradient)
            drawer.FillMirroredGradient(
                rect, highlight, middle, ZDrawer::Direction::TopToBottom, ZBlendMode::AlphaBlend);
        else if (i == GetIndex() || i == m_hoveredItem)
            drawer.FillRectangle(rect, i == GetIndex() ? highlight : hover, ZBlendMode::AlphaBlend);
        m_items[i].Paint(drawer, rect);
    }
}

// --- Input ---

void ZSelector::SetHoveredItem(std::optional<int32_t> index)
{
    // Moving within the same cell causes no repaint.
    if (std::exchange(m_hoveredItem, index) != index)
        Invalidate();
}

bool ZSelector::OnMouseDown(const ZMouseInput& input)
{
    if (!input.IsLeftButton())
        return false;
    // A click on an unused cell at the end of the grid leaves the selection as it is.
    if (const auto index = FindItemAt(input.point))
        SetIndex(*index, true);
    return OnMouseMove(input);
}

bool ZSelector::OnMouseUp(const ZMouseInput& input)
{
    if (input.kind != ZInput::RightUp)
        return ZValueControl::OnMouseUp(input);
    ResetToDefaultOrMenu(input);
    return true;
}

bool ZSelector::OnMouseMove(const ZMouseInput& input)
{
    SetHoveredItem(FindItemAt(input.point));
    return true;
}

bool ZSelector::OnKeyDown(const ZInputEvent& event)
{
    if (event.key != ZKey::Left && event.key != ZKey::Right)
        return ZValueControl::OnKeyDown(event);
    SetIndex(GetIndex() + (event.key == ZKey::Right ? 1 : -1), true);
    return true;
}
