#pragma once
#include "gui/core/styles.h"
#include <algorithm>

class ZTreeControl;

// A node of a ZTreeControl. It owns its children, and may be removed at any time: the tree forgets it. After other
// changes, ZTreeControl::Refresh shows them.
class ZTreeItem {
public:
    using Children = std::vector<std::unique_ptr<ZTreeItem>>;

    explicit ZTreeItem(ZCaption caption = {});
    virtual ~ZTreeItem();
    ZTreeItem(const ZTreeItem&) = delete;
    ZTreeItem& operator=(const ZTreeItem&) = delete;

    ZCaption caption;
    ZCheckState checkState = ZCheckState::Off;
    // Counts in a tree with itemChecks.
    bool hasCheckBox = true;
    bool isEnabled = true;
    // Whatever the item's owner wants to remember.
    int64_t userValue = 0;

    // Names the item in the saved state. An item without a name isn't saved.
    virtual ZString GetName() const { return caption.GetText(); }

    bool IsOpen() const { return m_isOpen; }
    void SetOpen(bool isOpen);

    // Null for a root.
    ZTreeItem* GetParent() const { return m_parent; }
    // 0 for a root.
    int32_t GetDepth() const { return m_parent ? m_parent->GetDepth() + 1 : 0; }
    // Whether the other is this item or lies below it.
    bool Contains(const ZTreeItem* other) const;

    const Children& GetChildren();
    // Whether the row gets an expander. A lazy item overrides it to answer without loading.
    virtual bool HasChildren() { return !GetChildren().empty(); }
    // The first child with the name, else the first whose name differs only in case and accents, else null.
    ZTreeItem* FindChild(const ZString& name);

    // Makes the last child from the constructor's arguments.
    template <class Item = ZTreeItem, class... Arguments> Item& Add(Arguments&&... arguments)
    {
        return static_cast<Item&>(Adopt(std::make_unique<Item>(std::forward<Arguments>(arguments)...)));
    }
    void RemoveChild(const ZTreeItem& child);
    // A lazy item loads its children again when they are next needed.
    void ClearChildren();
    // isBefore(a, b) gets two children. Equal ones keep their order.
    template <class Item = ZTreeItem, class IsBefore> void SortChildren(IsBefore isBefore)
    {
        std::ranges::stable_sort(m_children, isBefore, [](auto& child) -> Item& { return static_cast<Item&>(*child); });
    }

protected:
    // A lazy item, such as a folder, starts closed, has children only from when they are first needed, and drops them
    // when it is closed.
    struct Lazy { };
    ZTreeItem(ZCaption caption, Lazy);
    // Adds the children of a lazy item.
    virtual void LoadChildren() { }
    bool AreChildrenLoaded() const { return m_areChildrenLoaded; }

private:
    friend class ZTreeControl;

    ZTreeItem& Adopt(std::unique_ptr<ZTreeItem> child);
    // Calls visit(item) for this item and then for the loaded items below it.
    template <class Visit> void ForEachLoaded(const Visit& visit)
    {
        visit(*this);
        for (const auto& child : m_children)
            child->ForEachLoaded(visit);
    }

    ZTreeControl* m_tree = nullptr;
    ZTreeItem* m_parent = nullptr;
    Children m_children;
    bool m_isOpen = true;
    bool m_isLazy = false;
    bool m_areChildrenLoaded = true;
    // A posted record of the tree may point to this item.
    bool m_wasPosted = false;
};
