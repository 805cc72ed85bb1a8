/*
 * Keeps the ownership and the lazy loading of the items. Each item owns its children and has plain
 * pointers to its parent and its tree, which Adopt sets. Children of a lazy item come through
 * GetChildren and go when it is closed, so pointers to them last only until then.
 */
#include "gui/controls/tree_item.h"
#include "foundation/text/fold.h"
#include "gui/controls/tree_control.h"

ZTreeItem::ZTreeItem(ZCaption caption)
    : caption(std::move(caption))
{
}

ZTreeItem::ZTreeItem(ZCaption caption, Lazy)
    : caption(std::move(caption))
    , m_isOpen(false)
    , m_isLazy(true)
    , m_areChildrenLoaded(false)
{
}

ZTreeItem::~ZTreeItem()
{
    // Members are destroyed after this body, so an item is forgotten before its children.
    if (m_tree)
        m_tree->ForgetItem(*this);
}

void ZTreeItem::SetOpen(bool isOpen)
{
    m_isOpen = isOpen;
    if (m_isLazy && !isOpen)
        ClearChildren();
}

bool ZTreeItem::Contains(const ZTreeItem* other) const
{
    while (other && other != this)
        other = other->m_parent;
    return other;
}

const ZTreeItem::Children& ZTreeItem::GetChildren()
{
    // The flag is set first because Add, called by LoadChildren, comes back here through Adopt.
    if (!std::exchange(m_areChildrenLoaded, true))
        LoadChildren();
    return m_children;
}

ZTreeItem* ZTreeItem::FindChild(const ZString& name)
{
    if (name.IsEmpty())
        return nullptr;
    ZTreeItem* similar = nullptr;
    for (const auto& child : GetChildren()) {
        const ZString childName = child->GetName();
        if (childName.View() == name.View())
            return child.get();
        // Only remembered, since an exact match may follow: "Kick" finds "Kick" even behind
        // "kick".
        if (!similar && EqualNoCaseFolded(childName, name))
            similar = child.get();
    }
    return similar;
}

ZTreeItem& ZTreeItem::Adopt(std::unique_ptr<ZTreeItem> child)
{
    // Loads a lazy item's own children first, so that the new one is the last.
    GetChildren();
    child->m_parent = this;
    child->ForEachLoaded([&](ZTreeItem& item) { item.m_tree = m_tree; });
    return *m_children.emplace_back(std::move(child));
}

void ZTreeItem::RemoveChild(const ZTreeItem& child)
{
    const auto found = std::ranges::find(m_children, &child, &std::unique_ptr<ZTreeItem>::get);
    if (found != m_children.end())
        m_children.erase(found);
}

void ZTreeItem::ClearChildren()
{
    m_children.clear();
    m_areChildrenLoaded = !m_isLazy;
}
