#pragma once
#include "gui/controls/value_control.h"
#include "gui/core/binding.h"

// A row or grid of equal cells, of which one is chosen. With a link, the link's values are the items. A click and the
// Left and Right keys post OnChange.
class ZSelector : public ZValueControl {
public:
    // Unless it fills from the link, the caller adds an item for each of the link's values.
    ZSelector(ZControl* parent, ZString name, ZLinkHandle link = {}, bool fillsFromLink = true);

    // The texts of the "item" elements. A described selector has no link.
    void ReadDescription(const ZXmlItem& item) override;
    void SetValueLink(ZLinkHandle link) override;

    // The caller asks for a layout.
    void AddItem(ZCaption caption);
    int32_t GetItemCount() const { return int32_t(m_items.size()); }
    // In the selector's coordinates.
    ZRect GetItemRect(int32_t index) const;

    // 0 without items.
    int32_t GetIndex() const { return Limit(m_index.Get()); }
    // Writes an index, or binds a variable. With notify, a change posts OnChange.
    void SetIndex(const ZValueBinding<int32_t>& index, bool notify = false);

    // None for a single row.
    std::optional<int32_t> gridColumns;
    // Pixels that a cell has beyond the largest caption.
    int32_t itemSpacing = 2;

    void Refresh() override;
    ZResizability GetResizability() const override;
    ZCursor GetCursorAt(ZPoint) override { return ZCursor::Link; }
    bool SaveWindowState(ZXmlItem& item) override;
    void LoadWindowState(const ZXmlItem& item) override;

protected:
    ZSize GetContentMinimalSize() override;
    void OnPlacementChanged() override;
    void PaintContent(ZDrawer& drawer) override;

    bool OnMouseDown(const ZMouseInput& input) override;
    bool OnMouseUp(const ZMouseInput& input) override;
    bool OnMouseMove(const ZMouseInput& input) override;
    void OnMouseLeave() override { SetHoveredItem({}); }
    bool OnKeyDown(const ZInputEvent& event) override;

private:
    void FillFromLink();
    void FollowLink();
    int32_t Limit(int32_t index) const { return std::clamp(index, 0, std::max(GetItemCount() - 1, 0)); }
    // Columns and rows; at least one of each.
    ZSize GetGridSize() const;
    std::optional<int32_t> FindItemAt(ZPoint point) const;
    void SetHoveredItem(std::optional<int32_t> index);

    std::vector<ZCaption> m_items;
    ZValueBinding<int32_t> m_index;
    std::optional<int32_t> m_hoveredItem;
};
