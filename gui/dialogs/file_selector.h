#pragma once
#include "data/file/file_filter.h"
#include "gui/controls/statics.h"

class ZDirectoryTree;
class ZFileListBox;

struct ZFileSelectorOptions {
    // "Directory tree" and "Available files".
    bool captions = false;
    // Otherwise the list fills the selector, and a file window has no path row.
    bool tree = true;
    bool treeCommands = true;
    bool treeIcons = true;
    // "Rename" and "Delete".
    bool fileCommands = true;
    enum class Icons { Never, UnlessOneExtension, Always } fileIcons = Icons::UnlessOneExtension;
    // "Previous", "Random" and "Next".
    bool stepButtons = false;
};

// A directory tree beside the files of its selected folder. A file that is dropped on it is shown and activated.
// OnChange is posted when the user selects another folder or file, and with OnFileActivated.
class ZFileSelector : public ZPanel {
public:
    // A missing root folder is created; without one the tree shows the whole machine. No filters means all files.
    ZFileSelector(ZControl* parent, ZString name, const ZString& rootFolder = {}, ZFileFilterList filters = {},
        const ZFileSelectorOptions& options = {});

    // All three are posted, for what the user does.
    ZEvent OnFolderChanged, OnFileSelected;
    // A double click, a step button or a drop.
    ZEvent OnFileActivated;

    ZDirectoryTree& GetTree() const { return *m_tree; }
    ZFileListBox& GetList() const { return *m_list; }

    // These post nothing.
    void SetFilters(ZFileFilterList filters);
    void SetRootPath(const ZString& path);
    // Goes as far towards the folder as the tree can; the folder is absolute, or relative to the root.
    void NavigateTo(const ZString& folder);
    // The full path of a file or a folder. False when the selector can't show it.
    bool ShowFile(const ZString& path);

    // Lists the folder anew.
    void Refresh() override;
    bool HasOwnHelp() const override { return true; }
    void WriteHelpInfo(ZXmlItem& item) const override;
    bool AcceptFiles(const ZStringArray& files, ZPoint point) override;

protected:
    void OnPlacementChanged() override;

private:
    void AddStepButtons();
    void FollowTree();
    void PostActivation();

    ZDirectoryTree* m_tree;
    ZFileListBox* m_list;
    ZFileFilterList m_filters;
};
