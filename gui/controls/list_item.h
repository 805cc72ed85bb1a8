#pragma once
#include "gui/core/binding.h"
#include "gui/core/styles.h"
#include <algorithm>

class ZListBox;

// A row of a list box or a menu. After a change, ZListBox::Refresh shows it.
class ZListItem {
public:
    explicit ZListItem(ZCaption caption = {}) { SetCaption(std::move(caption)); }
    virtual ~ZListItem() = default;
    ZListItem(const ZListItem&) = delete;
    ZListItem& operator=(const ZListItem&) = delete;

    // The attributes of the caption, and "check", "hascheckbox", "enabled" and "selected".
    void ReadDescription(const ZXmlItem& item);

    const ZCaption& GetCaption() const { return m_caption; }
    // A caption without a placement of its own stands at the left, in the middle of the row's height.
    void SetCaption(ZCaption caption);
    // Names the item in searches and in the saved state. An item with an empty text is neither found nor saved.
    virtual ZString GetText() const { return m_caption.GetText(); }

    ZCheckState GetCheckState() const { return m_checkState; }
    bool IsChecked() const { return m_checkState != ZCheckState::Off; }
    virtual void SetCheckState(ZCheckState state) { m_checkState = state; }

    bool isEnabled = true;
    // Counts in a list with multiSelect.
    bool isSelected = false;
    // Counts in a list with itemChecks.
    bool hasCheckBox = true;
    // Whatever the item's owner wants to remember.
    int64_t userValue = 0;

protected:
    friend class ZListBox;

    // Whether the user may move the item within the list, and drag it out of the list.
    virtual bool CanMove() const { return true; }
    virtual bool CanDrag() const { return true; }
    // True when the item has painted its background, or its whole row, in place of the list.
    virtual bool PaintBackground(ZDrawer&, const ZRect&, const ZPartState&) { return false; }
    virtual bool PaintRow(ZDrawer&, const ZRect&, const ZPartState&) { return false; }
    // A press or a double click on the item. True takes it: the selection stays as it is.
    virtual bool OnPress(ZListBox&, const ZInputEvent&) { return false; }

private:
    ZCaption m_caption;
    ZCheckState m_checkState = ZCheckState::Off;

    // The list box's cache of the caption's measures.
    struct Measures {
        // The list box's stamp at the time; 0 is none.
        uint32_t stamp = 0;
        ZSize natural;
        bool wraps = false;
        // The last width that was too narrow for the caption, and the height there.
        ZSize wrapped{-1, 0};
    } m_measures;
};

// A text whose check box stands for a bool. A variable must outlive the item.
class ZListTextItem : public ZListItem {
public:
    explicit ZListTextItem(ZString text, ZValueBinding<bool> isChecked = false);

    void SetCheckState(ZCheckState state) override;

private:
    ZValueBinding<bool> m_isChecked;
};

// The items of a list box, in their order. Indexes must be valid, unless a comment says otherwise.
class ZListItemModel {
public:
    // for (ZListItem& item : list.items)
    struct Iterator {
        using value_type = ZListItem;
        using difference_type = ptrdiff_t;

        ZListItem& operator*() const { return **place; }
        Iterator& operator++() { return ++place, *this; }
        Iterator operator++(int) { return {place++}; }
        bool operator==(const Iterator&) const = default;

        const std::shared_ptr<ZListItem>* place = nullptr;
    };
    Iterator begin() const { return {m_items.data()}; }
    Iterator end() const { return {m_items.data() + m_items.size()}; }

    int32_t GetCount() const { return int32_t(m_items.size()); }
    bool HasIndex(int32_t index) const { return index >= 0 && index < GetCount(); }
    ZListItem& operator[](int32_t index) const { return *m_items[size_t(index)]; }
    // For holding an item while handlers run that may remove it.
    std::shared_ptr<ZListItem> Share(int32_t index) const { return m_items[size_t(index)]; }

    // Makes the last item from the constructor's arguments.
    template <class Item = ZListItem, class... Arguments> Item& Add(Arguments&&... arguments)
    {
        return static_cast<Item&>(*m_items.emplace_back(std::make_shared<Item>(std::forward<Arguments>(arguments)...)));
    }
    // For items that their owner keeps, with their measures, while they aren't listed.
    void Append(std::shared_ptr<ZListItem> item) { m_items.push_back(std::move(item)); }
    void Clear() { m_items.clear(); }
    // The items in between shift by one. An index beyond an end stands for that end.
    void Move(int32_t from, int32_t to);
    // isBefore(a, b) gets two items. Equal ones keep their order.
    template <class Item = ZListItem, class IsBefore> void Sort(IsBefore isBefore)
    {
        std::ranges::stable_sort(m_items, isBefore, [](auto& item) -> Item& { return static_cast<Item&>(*item); });
    }

private:
    std::vector<std::shared_ptr<ZListItem>> m_items;
};

// The attribute "check" of a description or a saved state, which may hold any number.
ZCheckState ReadCheckState(const ZXmlItem& item);
// Moves a caption that has no placement of its own to the left, in the middle of the height.
ZCaption PlacedInRow(ZCaption caption);
