#pragma once
#include "gui/controls/list_view.h"
#include "gui/controls/tree_item.h"

// The record of an event about an item. It is dropped when the item is deleted before the record has run.
struct ZTreeItemArgs : ZEventArgs {
    ZTreeItem* item = nullptr;
};

// Shows each item whose ancestors are all open as an indented row.
//
//     ZTreeItem& root = tree.CreateRoot("Presets");
//     root.Add("Drums").Add("Kicks");
//     tree.Refresh();
//
// While there are rows, Refresh sees to it that one of them is selected; that posts nothing.
class ZTreeControl : public ZListView {
public:
    ZTreeControl(ZControl* parent, ZString name);
    ~ZTreeControl() override;

    // The first element "item" becomes the root. Without one, a tree that has a root keeps it.
    void ReadDescription(const ZXmlItem& item) override;

    // Posted by ToggleCheck and ToggleOpen.
    ZEventOf<ZTreeItemArgs> OnCheckChange, OnOpenChange;

    // Otherwise the root's children are the top level.
    bool showRoot = true;
    // They lead from each item to the rows of its children.
    bool showLines = true;
    // A click also opens the item, and with closesOtherBranches closes the other branches of the top level.
    bool singleBranch = false;
    bool closesOtherBranches = true;

    // Null for an empty tree.
    ZTreeItem* GetRoot() const { return m_root.get(); }
    // Deletes the items that were there.
    void SetRoot(std::unique_ptr<ZTreeItem> root);
    // The same with an open root made from the constructor's arguments.
    template <class Item = ZTreeItem, class... Arguments> Item& CreateRoot(Arguments&&... arguments)
    {
        auto root = std::make_unique<Item>(std::forward<Arguments>(arguments)...);
        root->SetOpen(true);
        SetRoot(std::move(root));
        return static_cast<Item&>(*m_root);
    }

    // The rows, as of the last Refresh; there are none between the removal of an item and the next Refresh or tick.
    int32_t GetCount() const override { return int32_t(m_rows.size()); }
    // Null for a row out of range.
    ZTreeItem* GetRowItem(int32_t row) const { return row >= 0 && row < GetCount() ? m_rows[size_t(row)] : nullptr; }
    // -1 for an item without a row.
    int32_t FindRow(const ZTreeItem* item) const;

    ZTreeItem* GetSelectedItem() const { return m_selected; }
    // Also makes the item visible. Null, a row out of range and the selected item change nothing.
    void SelectItem(ZTreeItem* item, bool notify = false);
    void SelectRow(int32_t row, bool notify = false) { SelectItem(GetRowItem(row), notify); }
    // Opens the item's ancestors and scrolls to its row. Nothing for null.
    void EnsureItemVisible(ZTreeItem* item);

    // What the user does.
    void ToggleCheck(ZTreeItem& item);
    void ToggleOpen(ZTreeItem& item);
    // Opens all loaded items below the item, or closes its children; its ancestors alike. Null is the root. Refresh
    // shows it.
    void SetOpenAll(ZTreeItem* item, bool isOpen);

    bool TakesReturn() const override { return m_selected; }
    // Names the row under the pointer: opening an item may scroll another one there.
    ZString GetCommandText() const override;
    void WriteHelpInfo(ZXmlItem& item) const override;
    ZCursor GetCursorAt(ZPoint point) override;
    bool SaveWindowState(ZXmlItem& item) override;
    void LoadWindowState(const ZXmlItem& item) override;

protected:
    virtual ZCaption GetItemCaption(ZTreeItem& item) { return item.caption; }
    // With all that is below the item. True when something was written.
    virtual bool SaveItemState(ZTreeItem& item, ZXmlItem& element);
    virtual void LoadItemState(ZTreeItem& item, const ZXmlItem& element);

    void UpdateCells() override;
    void PaintItem(ZDrawer& drawer, const ZRect& cell, int32_t row, ZPartState state) override;
    ZSize GetContentMinimalSize() override;

    bool OnMouseDown(const ZMouseInput& input) override;
    bool OnMouseDoubleClick(const ZMouseInput& input) override { return input.IsLeftButton() && OnMouseDown(input); }
    bool OnKeyDown(const ZInputEvent& event) override;
    bool OnKeyUp(const ZInputEvent& event) override;

private:
    friend class ZTreeItem;

    // The parts of a row from left to right. An item without a check box has no room for one.
    struct RowParts {
        ZRect expander, checkBoxRoom, caption;
    };

    void ForgetItem(const ZTreeItem& item);
    void ReadItem(ZTreeItem& item, const ZXmlItem& element, ZTreeItem*& selected);
    void MeasureRows();
    void AddRows(ZTreeItem& item);
    bool ShowsCheckBox(const ZTreeItem& item) const { return itemChecks && item.hasCheckBox; }
    int32_t GetLevel(const ZTreeItem& item) const { return item.GetDepth() - !showRoot; }
    int32_t GetLevelOffset(int32_t level, const ZRect& cell) const;
    RowParts GetRowParts(int32_t row) const;
    void OpenBranch(ZTreeItem& item);
    void Post(ZEventOf<ZTreeItemArgs>& event, ZTreeItem& item);

    std::unique_ptr<ZTreeItem> m_root;
    std::vector<ZTreeItem*> m_rows;
    int32_t m_deepestLevel = 0;
    ZTreeItem* m_selected = nullptr;
    // Waits for the first layout to be scrolled into view.
    ZTreeItem* m_itemToReveal = nullptr;
};
