#pragma once
#include "gui/controls/list_item.h"
#include "gui/controls/list_view.h"
#include "gui/core/binding.h"

// The record of an event about an item. It keeps the item alive, also when the list has dropped it since.
struct ZListItemArgs : ZEventArgs {
    std::shared_ptr<ZListItem> item;
};

// Items in one or more columns, to select, check, reorder or drag away.
//
//     list.items.Add("Strings");
//     list.items.Add<ZListTextItem>("Brass", &wantsBrass);
//     list.Refresh();
//
// Operations ignore an index that is out of range. With notify they post their event.
class ZListBox : public ZListView {
public:
    ZListBox(ZControl* parent, ZString name);

    // Also appends an item for each element "item".
    void ReadDescription(const ZXmlItem& item) override;

    // Call Refresh after changing them.
    ZListItemModel items;

    // Posted for Enter on the current item. While it has a handler, Enter doesn't reach the window's default button.
    ZEvent OnActivate;
    // Posted.
    ZEventOf<ZListItemArgs> OnCheckChange;
    // While the user reorders the items: value is the index at which the drag began, value2 the index now. The first
    // is executed at once after each step, the second is posted at the end.
    ZEvent OnItemMove, OnItemMoveEnd;

    bool multiSelect = false;
    // With multiSelect: Refresh selects the current item when no item is selected.
    bool keepsSelection = true;
    // The item under the pointer becomes current, and the wheel does nothing.
    bool selectOnMove = false;
    // Mouse and keys pass over disabled items.
    bool skipsDisabled = false;
    bool itemMovable = false;
    // Unless it is empty, dragging an item starts a drag and drop with this format.
    ZString dragFormat;
    int32_t columnCount = 1;
    // Refresh sets columnCount to as many columns as the widest item allows.
    bool computeColumnCount = false;
    // For very long lists of like items: only this one is measured, and stands for all.
    std::shared_ptr<ZListItem> sampleItem;

    int32_t GetCount() const override { return items.GetCount(); }
    // 0 in an empty list.
    int32_t GetCurrentIndex() const { return m_current.Get(); }
    // Null in an empty list.
    ZListItem* GetCurrentItem() const
    {
        return items.HasIndex(GetCurrentIndex()) ? &items[GetCurrentIndex()] : nullptr;
    }
    // The first item with the text, else the first whose text differs only in case and accents, else -1.
    int32_t FindItemByText(const ZString& text) const;

    // Makes the item current and scrolls to it. Takes an index, or binds a variable that holds one.
    void SelectItem(const ZValueBinding<int32_t>& index, bool notify = false);
    // The same, and with multiSelect the item becomes the only selected one.
    void SetSelection(int32_t index, bool notify = false);
    // These two only with multiSelect.
    void SetItemSelected(int32_t index, bool isSelected, bool notify = false);
    void SelectAll(bool isSelected, bool notify = false);
    bool AreAllSelected() const;

    void SetItemCheck(int32_t index, ZCheckState state, bool notify = false);
    // With multiSelect; disabled items stay as they are.
    void SetCheckOfSelected(ZCheckState state, bool notify = false);
    // What the user does. The other selected items follow a selected one.
    void ToggleItemCheck(int32_t index, bool notify = false);
    // The item whose check box is at the point, or -1.
    int32_t HitTestCheckBox(ZPoint point) const;

    ZRect GetItemRect(int32_t index) const override;
    bool TakesReturn() const override { return TakesKey({.key = ZKey::Return}); }
    void WriteHelpInfo(ZXmlItem& item) const override;
    ZCursor GetCursorAt(ZPoint point) override;
    void OnDragFinished(ZControl* target, const ZString& format, ZPoint point, bool accepted) override;
    bool SaveWindowState(ZXmlItem& item) override;
    void LoadWindowState(const ZXmlItem& item) override;

protected:
    // Makes the items of a description.
    virtual void ReadItems(const ZXmlItem& description);
    // A press, a move with selectOnMove or a key has reached an item. The base selects by the modifiers.
    virtual void OnItemClick(const ZInputEvent& event, int32_t index);
    // A press or a double click that the item hasn't taken. True takes it: the selection stays as it is.
    virtual bool OnItemPress(const ZInputEvent&, int32_t /*index*/) { return false; }
    // Whether the item is painted as selected.
    virtual bool IsItemSelected(int32_t index) const
    {
        return multiSelect ? items[index].isSelected : index == GetCurrentIndex();
    }
    virtual bool OnDeleteKey() { return false; }
    // Paints the caption; the rectangle is the cell without the check box.
    virtual void PaintItemContent(ZDrawer& drawer, const ZRect& rect, int32_t index);

    // The largest width and height among the captions, in cells of that width.
    ZSize MeasureCaptions(int32_t cellWidth = INT32_MAX);
    // What a cell needs beside its caption.
    virtual int32_t GetCellPadding() const;
    virtual void MeasureRows();
    virtual int32_t ChooseColumnCount();

    void UpdateCells() override;
    void PaintItem(ZDrawer& drawer, const ZRect& cell, int32_t index, ZPartState state) override;
    ZSize GetContentMinimalSize() override;
    void OnStyleChanged() override;

    bool OnMouseDown(const ZMouseInput& input) override;
    bool OnMouseUp(const ZMouseInput& input) override;
    bool OnMouseDoubleClick(const ZMouseInput& input) override;
    bool OnMouseMove(const ZMouseInput& input) override;
    bool OnMouseWheel(const ZMouseInput& input) override;
    void OnMouseLeave() override;
    bool OnKeyDown(const ZInputEvent& event) override;
    bool OnKeyUp(const ZInputEvent& event) override;
    void OnFocusChanged(bool hasFocus) override;

private:
    bool ShowsCheckBox(int32_t index) const { return itemChecks && items.HasIndex(index) && items[index].hasCheckBox; }
    bool IsCarryingItem() const { return m_press && m_press->grip; }

    // list_box_input.cpp
    void ExtendSelection(int32_t index);
    void PressItem(const ZMouseInput& input, int32_t index);
    void MoveCurrentTo(int32_t target);
    void EndPress();
    bool IsDragSource() const;
    bool TakesKey(const ZInputEvent& event) const;
    void GoByKey(const ZInputEvent& event, int32_t target);

    ZValueBinding<int32_t> m_current;
    // Where a range with Shift begins.
    int32_t m_anchor = 0;

    // From a press of the left button on the cells until its release.
    struct Press {
        ZPoint start, pointer;
        // The pointer's place in the cell of an item that follows it.
        std::optional<ZPoint> grip;
        // Once the item has moved: its index at the press.
        std::optional<int32_t> firstIndex;
    };
    std::optional<Press> m_press;

    // The items' cached measures hold for this stamp, and the stamp for this font.
    uint32_t m_measureStamp = 1;
    ZStdFont m_measuredFont = ZStdFont::Normal;
};
