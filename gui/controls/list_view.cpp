/*
 * Lays out equal cells row by row, scrolls them, paints those in view and tracks the one under the
 * pointer. A derived class supplies GetCount, UpdateCells and PaintItem; its UpdateCells passes
 * the row height to SetRowMetrics and then the columns to SetColumns, which sets the scroll range
 * from both. Refresh and a change of placement start that path. Hit testing, cell rectangles and
 * painting share the row height, the columns and the scroll position, so they agree only after it
 * has run.
 */
#include "gui/controls/list_view.h"
#include "data/tree/xml_item.h"
#include "gui/controls/scroll_bar.h"
#include "gui/core/layout.h"

// Design pixels on both sides of a check box.
constexpr int32_t CheckBoxMargin = 4;

ZListView::ZListView(ZControl* parent, ZString name)
    : ZControl(parent, std::move(name))
    , m_scrollBar(&AddLayout<ZSideLayout>(ZSide::Right).Add<ZScrollBar>("VScrollBar"))
{
    repaintOnMouseState = true;
    allowsUpperCase = false;
    // Scrolling moves other cells under a resting pointer, so the hot cell is looked up again
    // without a mouse event.
    m_scrollBar->OnChange.AddHandler(this, [this] {
        UpdateHotItem();
        Invalidate();
    });
}

void ZListView::ReadDescription(const ZXmlItem& item)
{
    constexpr int32_t Most = 4096;
    ZControl::ReadDescription(item);
    itemChecks = item.GetAttributeBool("checkboxes", item.GetAttributeBool("itemchecks", itemChecks));
    itemHeight = std::clamp(item.GetAttributeInt("itemheight", itemHeight), 0, Most);
    minVisibleRows = std::clamp(item.GetAttributeInt("minvisiblerows", minVisibleRows), 0, Most);
}

// --- Geometry ---

int32_t ZListView::GetFixedRowHeight() const
{
    return std::max(GetFont().GetLineHeight(), ScaleLength(itemHeight));
}

void ZListView::SetRowMetrics(int32_t height, ZStdMetric leastHeight, ZStdMetric checkBoxSize)
{
    // At least 1, because hit testing and painting divide by the row height.
    m_rowHeight = std::max({height, ScaleLength(GetStyle().GetMetric(leastHeight)), 1});
    m_checkBoxSize = ScaleLength(GetStyle().GetMetric(checkBoxSize));
}

void ZListView::SetColumns(int32_t columns)
{
    m_columns = std::max(columns, 1);
    // Rounds up, so a last row that is partly filled counts: 7 cells in 3 columns give (7 + 3 - 1)
    // / 3 = 3 rows.
    const int64_t rows = (int64_t(GetCount()) + m_columns - 1) / m_columns;
    m_scrollBar->SetRange(
        0, ZClampCoordinate(rows * m_rowHeight - 1), m_scrollBar->GetPosition(), GetClientRect().Height());
    // Scrolling needs the new range, so a request made before the layout is served here, and the
    // exchange clears it so that it is served once.
    if (const auto index = std::exchange(m_pendingScroll, {}))
        ScrollIntoView(*index);
    UpdateHotItem();
}

int32_t ZListView::GetCheckBoxRoom() const
{
    return m_checkBoxSize + 2 * ScaleLength(CheckBoxMargin);
}

ZRect ZListView::GetCheckBoxRect(const ZRect& room) const
{
    return ZRect::OfSize(m_checkBoxSize, m_checkBoxSize)
        + ZPoint{room.left + ScaleLength(CheckBoxMargin), room.top + m_rowHeight / 2 - m_checkBoxSize / 2};
}

int32_t ZListView::HitTest(ZPoint point) const
{
    const int32_t columnWidth = GetClientRect().Width() / m_columns;
    if (!IsLaidOut() || columnWidth < 1)
        return -1;
    point = point - GetClientRect().TopLeft() + ZPoint{0, m_scrollBar->GetPosition()};
    // The clamp gives the pixels left over by the division to the last column: with a width of 100
    // and 3 columns of 33, x = 99 would be column 3 and becomes 2. The empty places of the last
    // row give -1.
    const int64_t index
        = int64_t(point.y / m_rowHeight) * m_columns + std::clamp(point.x / columnWidth, 0, m_columns - 1);
    return index >= 0 && index < GetCount() ? int32_t(index) : -1;
}

ZRect ZListView::GetItemRect(int32_t index) const
{
    if (index < 0 || index >= GetCount())
        return {};
    const int32_t columnWidth = GetClientRect().Width() / m_columns;
    const int32_t top = ZClampCoordinate(int64_t(index / m_columns) * m_rowHeight - m_scrollBar->GetPosition());
    return ZRect::OfSize(columnWidth, m_rowHeight) + GetClientRect().TopLeft()
        + ZPoint{index % m_columns * columnWidth, top};
}

void ZListView::ScrollIntoView(int32_t index)
{
    if (GetCount() == 0)
        return;
    if (!IsLaidOut()) {
        // A later request replaces an earlier one.
        m_pendingScroll = index;
        return;
    }
    const int64_t top = int64_t(std::clamp(index, 0, GetCount() - 1) / m_columns) * m_rowHeight;
    // Without the bar's event, whose handlers could delete the list under the caller.
    if (m_scrollBar->ScrollIntoView(ZClampCoordinate(top), ZClampCoordinate(top + m_rowHeight))) {
        UpdateHotItem();
        Invalidate();
    }
}

void ZListView::Refresh()
{
    UpdateCells();
    Invalidate();
}

void ZListView::OnPlacementChanged()
{
    // The pointer turns false if the base call leads to the deletion of this control; UpdateCells
    // must not run then.
    const ZControlPtr self(this);
    ZControl::OnPlacementChanged();
    if (self)
        UpdateCells();
}

// --- Painting ---

void ZListView::InvalidateItem(int32_t index)
{
    InvalidateRect(GetItemRect(index).Intersected(GetClientRect()));
}

void ZListView::PaintContent(ZDrawer& drawer)
{
    const ZRect area = GetClientRect().Intersected(drawer.GetClipRect());
    if (!IsLaidOut() || area.IsEmpty())
        return;
    const auto rowAt = [&](int64_t y) { return (y - GetClientRect().top + m_scrollBar->GetPosition()) / m_rowHeight; };
    // One past the last cell to paint. With 3 columns, rows of 20, a scroll position of 30 and an
    // area from 0 to 40, the rows are 1 to 3, so the loop runs from cell 3 up to but not including
    // 12.
    const int64_t end = std::min<int64_t>((rowAt(area.bottom) + 1) * m_columns, GetCount());

    ZDrawerStyle& style = *drawer.GetStyle();
    const uint8_t flags = style.GetDrawFlags();
    for (int64_t index = std::max<int64_t>(rowAt(area.top), 0) * m_columns; index < end; ++index) {
        const ZRect cell = GetItemRect(int32_t(index));
        const ZClipScope clip(drawer, cell.Intersected(area));
        if (clip.IsEmpty())
            continue;
        // The control's hover state must show on one cell only: the hot cell keeps all flags but
        // the focus, and the others keep just the enabled flag.
        const uint8_t cellFlags = flags & (index == m_hotIndex ? ~ZDraw_Focused : ZDraw_Enabled);
        PaintItem(drawer, cell, int32_t(index), {cellFlags});
        // The style is shared by the cells, so the next one has to start from the control's flags
        // again.
        style.SetDrawFlags(flags);
    }
}

// --- Input ---

void ZListView::UpdateHotItem()
{
    const int32_t index = m_pointer && GetClientRect().Contains(*m_pointer) ? HitTest(*m_pointer) : -1;
    if (index == m_hotIndex)
        return;
    // The new index is stored while the old cell is repainted. An index of -1 has an empty
    // rectangle, so neither call needs a check.
    InvalidateItem(std::exchange(m_hotIndex, index));
    InvalidateItem(index);
}

bool ZListView::ProcessKeyboardEvent(const ZInputEvent& event)
{
    if (event.IsMouse()) {
        // Kept relative to the control, so that UpdateHotItem can use it again after scrolling or
        // a new layout.
        m_pointer = event.position - GetWindowPosition();
        if (event.kind == ZInput::Leave)
            m_pointer.reset();
        UpdateHotItem();
    }
    return ZControl::ProcessKeyboardEvent(event);
}

bool ZListView::OnMouseWheel(const ZMouseInput& input)
{
    if (GetCount() == 0 || input.HasCtrl() || input.HasAlt() || input.HasShift())
        return false;
    m_scrollBar->ScrollByWheel(input.value);
    return true;
}

std::optional<int32_t> ZListView::FindKeyTarget(ZKey key, int32_t from) const
{
    // In cells, and at least one row even when the view is lower than a row.
    const int64_t page = int64_t(std::max(m_scrollBar->GetPageSize() / std::max(m_rowHeight, 1), 1)) * m_columns;
    int64_t target = from;
    switch (key) {
    case ZKey::Home: target = 0; break;
    case ZKey::End: target = GetCount(); break;
    case ZKey::PageUp: target -= page; break;
    case ZKey::PageDown: target += page; break;
    case ZKey::Up: target -= m_columns; break;
    case ZKey::Down: target += m_columns; break;
    default: return {};
    }
    // The order matters for an empty list: the minimum gives -1, and the maximum then makes it 0.
    return int32_t(std::max<int64_t>(std::min<int64_t>(target, GetCount() - 1), 0));
}
