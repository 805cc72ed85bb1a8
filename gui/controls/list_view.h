#pragma once
#include "gui/core/control.h"
#include "gui/core/styles.h"

class ZScrollBar;

// What list boxes, menus and trees share: cells of one size, filled row by row, and a scroll bar. Only the cells in
// view are painted.
class ZListView : public ZControl {
public:
    void ReadDescription(const ZXmlItem& item) override;

    // Posted when the current item or the selection has changed.
    ZEvent OnSelectionChange;

    // Items show their check boxes.
    bool itemChecks = false;
    // The least height of a row in design pixels. Without one, a list box measures its items.
    int32_t itemHeight = 0;
    int32_t minVisibleRows = 2;

    // The number of cells.
    virtual int32_t GetCount() const = 0;
    int32_t GetRowHeight() const { return m_rowHeight; }
    ZScrollBar& GetScrollBar() const { return *m_scrollBar; }

    // The cell at a point, also one that is scrolled out of view; -1 where there is none.
    int32_t HitTest(ZPoint point) const;
    // Empty for an index out of range.
    virtual ZRect GetItemRect(int32_t index) const;
    void InvalidateItem(int32_t index);
    // An index beyond an end stands for that end. Before the first layout the request waits for it.
    void ScrollIntoView(int32_t index);

    // Shows the items anew after they were changed, added or removed.
    void Refresh() override;
    ZResizability GetResizability() const override { return {true, true}; }
    bool HasOwnHelp() const override { return true; }
    bool ProcessKeyboardEvent(const ZInputEvent& event) override;

protected:
    ZListView(ZControl* parent, ZString name);

    // Brings the cells up to date with the items and the control's size, by SetRowMetrics and SetColumns.
    virtual void UpdateCells() = 0;
    // The state has the draw flags of the cell; the drawer is clipped to the cell.
    virtual void PaintItem(ZDrawer& drawer, const ZRect& cell, int32_t index, ZPartState state) = 0;

    // A row is at least as high as the first metric says.
    void SetRowMetrics(int32_t height, ZStdMetric leastHeight, ZStdMetric checkBoxSize);
    // The font's line height or itemHeight, in pixels.
    int32_t GetFixedRowHeight() const;
    // Also sets the range of the scroll bar.
    void SetColumns(int32_t columns);
    int32_t GetColumns() const { return m_columns; }
    bool IsLaidOut() const { return m_rowHeight > 0 && !GetClientRect().IsEmpty(); }

    // What a check box takes of a row, with its margins.
    int32_t GetCheckBoxRoom() const;
    // In the room that begins at the left edge of the rectangle.
    ZRect GetCheckBoxRect(const ZRect& room) const;

    // Where Home, End, Page Up, Page Down, Up and Down lead from a cell. None for other keys.
    std::optional<int32_t> FindKeyTarget(ZKey key, int32_t from) const;

    void OnPlacementChanged() override;
    void PaintContent(ZDrawer& drawer) override;
    bool OnMouseWheel(const ZMouseInput& input) override;

private:
    void UpdateHotItem();

    ZScrollBar* m_scrollBar;
    int32_t m_rowHeight = 0;
    int32_t m_checkBoxSize = 0;
    int32_t m_columns = 1;
    std::optional<int32_t> m_pendingScroll;
    // The pointer while it is over the cells, and the cell under it.
    std::optional<ZPoint> m_pointer;
    int32_t m_hotIndex = -1;
};
