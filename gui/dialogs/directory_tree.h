#pragma once
#include "gui/controls/tree_control.h"
#include "gui/dialogs/folder_model.h"

// A folder in a ZDirectoryTree. It lists its subfolders each time it is opened.
class ZDirectoryTreeItem : public ZTreeItem {
public:
    ZDirectoryTreeItem(ZFolderEntry entry, bool withIcons);

    // Empty for the machine.
    const ZString& GetFullPath() const { return m_entry.path; }
    ZString GetName() const override { return m_entry.name; }
    bool HasChildren() override;

    // The subfolder with exactly this name, which is added if the listing lacks it: a hidden or a new one. Else the
    // first whose name sorts as equal, else null.
    ZDirectoryTreeItem* FindSubfolder(const ZString& name);
    // A row in italics for a subfolder that doesn't exist yet. It goes with the next listing.
    ZDirectoryTreeItem& AddPlannedSubfolder(const ZString& name);
    // After the folder was renamed on the disk.
    void SetFullPath(const ZString& path);

protected:
    void LoadChildren() override;

private:
    ZDirectoryTreeItem& AddInOrder(ZFolderEntry entry);

    ZFolderEntry m_entry;
    const bool m_withIcons;
    std::optional<bool> m_hasSubfolders;
};

// The folders below a root folder, or below the machine: its drives and the personal folders. Paths that it takes are
// absolute or relative to the root, and may begin with "~".
class ZDirectoryTree : public ZTreeControl {
public:
    // A tree that is made with a root folder never leaves it.
    ZDirectoryTree(ZControl* parent, ZString name, const ZString& rootFolder = {}, bool withIcons = true);

    bool HasFixedRoot() const { return m_hasFixedRoot; }
    // Empty for the machine.
    const ZString& GetRootPath() const { return GetRootItem().GetFullPath(); }
    // The root's row shows the path. With notify, OnChange and OnSelectionChange are posted.
    void SetRootPath(const ZString& path, bool notify = false);

    // The full path; the root's while nothing is selected.
    const ZString& GetSelectedPath() const { return GetSelectedFolder().GetFullPath(); }
    ZString GetSelectedRelativePath() const;
    // Whether SelectPath gets all the way there.
    bool CanSelectPath(const ZString& path) const;
    // Selects the deepest folder of the path that exists. For a path outside its root, a tree without a fixed root goes
    // back to the machine, and one with a fixed root selects that.
    void SelectPath(const ZString& path, bool notify = false);
    // The same, but the folders of the path that don't exist yet get rows too, so that the whole path is selected.
    void SelectPlannedPath(const ZString& path);

    // "Create", "Rename" and "Delete"; without a fixed root also the personal folders, "Drives" and "Favourites".
    void CreateCommandBar();

    // Executes OnStateRestored.
    void LoadWindowState(const ZXmlItem& item) override;

protected:
    ZSize GetContentMinimalSize() override;

private:
    ZDirectoryTreeItem& GetRootItem() const { return static_cast<ZDirectoryTreeItem&>(*GetRoot()); }
    ZDirectoryTreeItem& GetSelectedFolder() const;
    // The deepest item of an absolute path.
    ZDirectoryTreeItem& FindItem(const ZString& path) const;

    // directory_tree_commands.cpp
    void AddPlaceButtons();
    void UpdateCommands();
    bool CanChangeSelectedFolder() const;
    void OnCreateDirectory();
    void OnRenameDirectory();
    void OnDeleteDirectory();
    void OnDrives();
    void OnFavourites();
    void OpenFavourite(const ZString& folder);

    const bool m_hasFixedRoot;
    const bool m_withIcons;
    // Null without a command bar.
    ZControl* m_create = nullptr;
    ZControlGroup m_renameAndDelete;
    // Null without their buttons.
    ZControl* m_places = nullptr;
};
