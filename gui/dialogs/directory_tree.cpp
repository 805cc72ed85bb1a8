/*
 * Shows folders as a tree whose items list their subfolders when these are first needed. A path is
 * resolved first, then followed name by name from the root to the deepest folder that can be
 * found, and that item is selected. SelectPlannedPath goes on from there with rows for folders
 * that don't exist yet. SetRootPath builds a new root item, so pointers to earlier items must not
 * be kept across it.
 */
#include "gui/dialogs/directory_tree.h"
#include "gui/dialogs/places.h"

// --- ZDirectoryTreeItem ---

ZDirectoryTreeItem::ZDirectoryTreeItem(ZFolderEntry entry, bool withIcons)
    : ZTreeItem(entry.caption, Lazy())
    , m_entry(std::move(entry))
    , m_withIcons(withIcons)
{
}

bool ZDirectoryTreeItem::HasChildren()
{
    // Once loaded, the children decide. Until then the disk is asked once and the answer kept; a
    // mount point counts as having subfolders without being looked into.
    if (AreChildrenLoaded())
        m_hasSubfolders = !GetChildren().empty();
    else if (!m_hasSubfolders)
        m_hasSubfolders = m_entry.isMountPoint || HasSubfolders(m_entry.path);
    return *m_hasSubfolders;
}

void ZDirectoryTreeItem::LoadChildren()
{
    for (ZFolderEntry& entry : ListFolders(m_entry.path, m_withIcons))
        Add<ZDirectoryTreeItem>(std::move(entry), m_withIcons);
}

ZDirectoryTreeItem* ZDirectoryTreeItem::FindSubfolder(const ZString& name)
{
    const auto findChild = [&](auto matches) {
        const auto found = std::ranges::find_if(GetChildren(), matches, &ZTreeItem::GetName);
        return found == GetChildren().end() ? nullptr : static_cast<ZDirectoryTreeItem*>(found->get());
    };
    // The exact name goes first, so that two listed folders with the same key stay apart.
    if (ZDirectoryTreeItem* listed = findChild([&](const ZString& other) { return other == name; }))
        return listed;
    // A folder can exist without being listed, for instance if it was made after the listing; it
    // gets a row of its own.
    if (const ZString path = ZFile::CombinePath(m_entry.path, name); ZFile::IsAccessibleFolder(path))
        return &AddInOrder(DescribeFolder(path, m_withIcons));
    // Last, a listed name that differs in spelling but has the same key. Null if there is none
    // either.
    return findChild([key = MakeFileNameKey(name)](const ZString& other) { return MakeFileNameKey(other) == key; });
}

ZDirectoryTreeItem& ZDirectoryTreeItem::AddPlannedSubfolder(const ZString& name)
{
    ZFolderEntry entry = DescribeFolder(ZFile::CombinePath(m_entry.path, name), m_withIcons);
    entry.caption.font = ZStdFont::Italic;
    ZDirectoryTreeItem& added = AddInOrder(std::move(entry));
    // Keeps HasChildren from asking the disk about a folder that isn't there. When a planned
    // folder is added below this one, the loaded children decide instead.
    added.m_hasSubfolders = false;
    return added;
}

ZDirectoryTreeItem& ZDirectoryTreeItem::AddInOrder(ZFolderEntry entry)
{
    // The listing comes first.
    GetChildren();
    // Add appends at the end, so the children are sorted again. They are held by pointer, which
    // keeps the reference good while they change places.
    auto& added = Add<ZDirectoryTreeItem>(std::move(entry), m_withIcons);
    SortChildren<ZDirectoryTreeItem>([](auto& a, auto& b) { return IsFolderBefore(a.m_entry, b.m_entry); });
    return added;
}

void ZDirectoryTreeItem::SetFullPath(const ZString& path)
{
    m_entry = DescribeFolder(path, m_withIcons);
    caption = m_entry.caption;
    // The children hold full paths below the old folder and can't be kept.
    ClearChildren();
}

// --- ZDirectoryTree ---

ZDirectoryTree::ZDirectoryTree(ZControl* parent, ZString name, const ZString& rootFolder, bool withIcons)
    : ZTreeControl(parent, std::move(name))
    , m_hasFixedRoot(!rootFolder.IsEmpty())
    , m_withIcons(withIcons)
{
    if (withIcons)
        itemHeight = 18;
    SetRootPath(rootFolder);
    GetRootItem().caption.SetText("Root");
    OnSelectionChange.AddHandler(this, &ZDirectoryTree::UpdateCommands);
}

void ZDirectoryTree::SetRootPath(const ZString& path, bool notify)
{
    const ZString folder = ResolveTypedPath(path, {});
    // An empty path stands for the machine, with the drives below it.
    ZFolderEntry root{folder, folder, GetShownName(folder.IsEmpty() ? "Root" : folder)};
    root.caption.font = ZStdFont::Italic;
    CreateRoot<ZDirectoryTreeItem>(std::move(root), m_withIcons);
    Refresh();
    UpdateCommands();
    if (notify) {
        OnChange.Post({this});
        OnSelectionChange.Post({this});
    }
}

ZDirectoryTreeItem& ZDirectoryTree::GetSelectedFolder() const
{
    // The root stands in when nothing is selected, so callers need no check for null.
    return GetSelectedItem() ? static_cast<ZDirectoryTreeItem&>(*GetSelectedItem()) : GetRootItem();
}

ZString ZDirectoryTree::GetSelectedRelativePath() const
{
    return GetPathBelow(GetRootPath(), GetSelectedPath()).value_or(ZString());
}

ZDirectoryTreeItem& ZDirectoryTree::FindItem(const ZString& path) const
{
    ZStringArray names;
    Split(GetPathBelow(GetRootPath(), path).value_or(ZString()), u'/', names);
    // Stops at the first name without a folder. For /a/b/c with only /a/b on disk it returns the
    // item of b, which is where SelectPlannedPath starts to add rows.
    ZDirectoryTreeItem* item = &GetRootItem();
    for (const ZString& name : names) {
        // Below the machine the path is absolute: its first name is empty and stands for the drive "/".
        ZDirectoryTreeItem* child = item->FindSubfolder(name.IsEmpty() ? "/" : name);
        if (!child)
            break;
        item = child;
    }
    return *item;
}

bool ZDirectoryTree::CanSelectPath(const ZString& path) const
{
    const ZString folder = ResolveTypedPath(path, GetRootPath());
    // A fixed root confines the choice to what lies below it. Otherwise an accessible folder
    // anywhere will do, since SelectPath can change the root.
    return (!m_hasFixedRoot || GetPathBelow(GetRootPath(), folder)) && ZFile::IsAccessibleFolder(folder);
}

void ZDirectoryTree::SelectPath(const ZString& path, bool notify)
{
    const ZString folder = ResolveTypedPath(path, GetRootPath());
    // A personal folder has two rows; the one that is selected stays.
    if (folder == GetSelectedPath())
        return EnsureItemVisible(GetSelectedItem());
    // The folder can't be reached from the present root, so the tree goes back to the whole
    // machine before the search.
    if (!m_hasFixedRoot && !GetPathBelow(GetRootPath(), folder))
        SetRootPath({}, notify);
    ZDirectoryTreeItem& item = FindItem(folder);
    // The search may have added rows, so the tree is refreshed before one is selected.
    Refresh();
    SelectItem(&item, notify);
    UpdateCommands();
}

void ZDirectoryTree::SelectPlannedPath(const ZString& path)
{
    SelectPath(path);
    // SelectPath has stopped at the deepest existing folder; what remains is to be planned. For
    // /a/b/c/d with /a/b on disk this is c/d.
    const ZString missing = GetPathBelow(GetSelectedPath(), ResolveTypedPath(path, GetRootPath())).value_or(ZString());
    if (missing.IsEmpty())
        return;
    ZStringArray names;
    Split(missing, u'/', names);
    ZDirectoryTreeItem* item = &GetSelectedFolder();
    // Each planned folder goes below the one before it, and the last is selected.
    for (const ZString& name : names)
        item = &item->AddPlannedSubfolder(name);
    Refresh();
    SelectItem(item);
    UpdateCommands();
}

void ZDirectoryTree::LoadWindowState(const ZXmlItem& item)
{
    ZTreeControl::LoadWindowState(item);
    // Comes after the base class has restored its part, so that handlers find the restored tree.
    OnStateRestored.ExecuteImmediately({this});
}
