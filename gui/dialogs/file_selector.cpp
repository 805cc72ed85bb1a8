/*
 * Couples a directory tree with a file list: the folder selected in the tree is the one that the
 * list shows. When the user selects a folder, FollowTree refills the list, and then the selector's
 * own events are posted. Calls by the program take the same path without posting, so step buttons
 * and drops, which also use silent calls, post afterwards themselves. The filters are kept here
 * and handed to the list with each listing.
 */
#include "gui/dialogs/file_selector.h"
#include "foundation/random.h"
#include "foundation/text/exception.h"
#include "gui/controls/button.h"
#include "gui/controls/control_help.h"
#include "gui/controls/splitter.h"
#include "gui/core/layout.h"
#include "gui/dialogs/directory_tree.h"
#include "gui/dialogs/file_list_box.h"
#include "gui/dialogs/places.h"

ZFileSelector::ZFileSelector(ZControl* parent, ZString name, const ZString& rootFolder, ZFileFilterList filters,
    const ZFileSelectorOptions& options)
    : ZPanel(parent, std::move(name), false)
    , m_filters(std::move(filters))
{
    // A failure here doesn't stop the construction.
    if (!rootFolder.IsEmpty())
        Attempt("ZFileSelector::ZFileSelector create root path", [&] { ZFile::CreatePath(rootFolder); });
    acceptsFiles = true;
    // In a window that is open, a layout before both children exist would reach OnPlacementChanged.
    const ZLayoutPause pause(*this);

    using Icons = ZFileSelectorOptions::Icons;
    // With a single extension, such as "wav", all rows would have the same icon, so
    // UnlessOneExtension leaves it out.
    const bool withFileIcons = options.fileIcons == Icons::Always
        || (options.fileIcons == Icons::UnlessOneExtension && GetOnlyExtension(m_filters).IsEmpty());
    ZSplitter* splitter = options.tree ? new ZSplitter(this, "splitter") : nullptr;
    ZControl* holder = splitter ? static_cast<ZControl*>(splitter) : this;
    // The tree is made even when options.tree is false, and then hidden. It still holds the root
    // and the selected folder, so the other methods need no null check.
    m_tree = new ZDirectoryTree(holder, "DirectoryTree", rootFolder, options.treeIcons);
    m_list = new ZFileListBox(holder, "FileList", withFileIcons);
    m_tree->minVisibleRows = m_list->minVisibleRows = 4;
    m_tree->SetVisible(options.tree);
    if (splitter) {
        splitter->SetColumns(2);
        splitter->SetCellControl(0, 0, m_tree);
        splitter->SetCellControl(1, 0, m_list);
    }
    SetClientControl(splitter ? static_cast<ZControl*>(splitter) : m_list);

    if (options.captions) {
        m_tree->SetCaption("Directory tree", ZCaptionType::Small);
        m_list->SetCaption("Available files", ZCaptionType::Small);
    }
    if (options.treeCommands)
        m_tree->CreateCommandBar();
    if (options.fileCommands)
        m_list->AddFileButtons();
    if (options.stepButtons)
        AddStepButtons();

    // The tree's state is loaded before the list's, which so finds the rows of the restored folder.
    m_tree->OnStateRestored.AddHandler(this, &ZFileSelector::FollowTree);
    // The list is refilled before anything is posted, so that handlers find the rows of the new
    // folder.
    m_tree->OnSelectionChange.AddHandler(this, [this] {
        FollowTree();
        OnFolderChanged.Post({this});
        OnChange.Post({this});
    });
    m_list->OnSelectionChange.AddHandler(this, [this] {
        OnFileSelected.Post({this});
        OnChange.Post({this});
    });
    m_list->OnActivate.AddHandler(this, [this] { OnFileActivated.Post({this}); });
    // Fills the list for the first time. FollowTree wouldn't do, as it skips the listing while
    // both paths are still empty. The qualified name says that no override runs during
    // construction.
    ZFileSelector::Refresh();
}

void ZFileSelector::AddStepButtons()
{
    ZLayout& bar = m_list->AddLayout<ZSideLayout>(ZSide::Top);
    const auto add = [&](const char* text, ZStdIcon icon, auto findRow) {
        bar.Add<ZButton>(text, ZCaption(text, icon)).OnClick.AddHandler(this, [this, findRow] {
            // Must come before findRow: in an empty list Random would divide by zero, and the
            // clamp would have an upper bound of -1.
            if (m_list->GetCount() < 2)
                return;
            // At the last of two rows Next asks for row 2 and gets row 1, which is activated once
            // more.
            m_list->SelectFile(std::clamp(findRow(), 0, m_list->GetCount() - 1));
            PostActivation();
        });
    };
    const auto step = [this](int32_t distance) {
        // The returned function outlives this call, so it holds the distance by value. Without a
        // selection both directions start at row 0.
        return [=, this] { return m_list->GetSelectedName().IsEmpty() ? 0 : m_list->GetCurrentIndex() + distance; };
    };
    add("Previous", ZStdIcon::LeftTriangle, step(-1));
    add("Random", ZStdIcon::Randomize,
        [this] { return int32_t(ZRandomState::Shared().Next() % uint32_t(m_list->GetCount())); });
    add("Next", ZStdIcon::RightTriangle, step(1));
    m_list->MoveLayoutToFront(bar);
}

void ZFileSelector::PostActivation()
{
    // OnFileSelected isn't posted for a step or a drop; a listener for every change needs
    // OnChange.
    OnChange.Post({this});
    OnFileActivated.Post({this});
}

void ZFileSelector::FollowTree()
{
    // For the same folder the rows and their selection are left alone. A change of filters
    // therefore goes through Refresh.
    if (m_list->GetFolder() != m_tree->GetSelectedPath())
        m_list->SetFolder(m_tree->GetSelectedPath(), m_filters);
}

void ZFileSelector::Refresh()
{
    // Read first, because SetFolder clears the selection. If the file is gone or no longer passes
    // the filters, nothing is selected afterwards.
    const ZString selected = m_list->GetSelectedName();
    m_list->SetFolder(m_tree->GetSelectedPath(), m_filters);
    m_list->SelectFile(selected);
}

void ZFileSelector::SetFilters(ZFileFilterList filters)
{
    m_filters = std::move(filters);
    Refresh();
}

void ZFileSelector::SetRootPath(const ZString& path)
{
    if (path == m_tree->GetRootPath())
        return;
    m_tree->SetRootPath(path);
    FollowTree();
}

void ZFileSelector::NavigateTo(const ZString& folder)
{
    m_tree->SelectPath(folder);
    // The list takes the folder that the tree has reached, which may be only part of the way to
    // the one asked for.
    FollowTree();
}

bool ZFileSelector::ShowFile(const ZString& path)
{
    const bool isFolder = ZFile::IsAccessibleFolder(path);
    const ZString folder = isFolder ? path : GetDirectory(path);
    // A file outside the filters has no row and can't be shown, even though it exists.
    const bool isListed = ZFile::Exists(path) && (m_filters.GetFilters().empty() || m_filters.Matches(path));
    // All checks come before the tree is touched, so a refusal leaves folder and selection as they
    // were.
    if (!(isFolder || isListed) || !m_tree->CanSelectPath(folder))
        return false;
    m_tree->SelectPath(folder);
    // Also the same folder is listed anew, since the file may be newer than the rows.
    m_list->SetFolder(m_tree->GetSelectedPath(), m_filters);
    if (!isFolder)
        m_list->SelectFile(GetFileName(path));
    // Reading the selection back covers a file that has no row after all, for instance because the
    // folder can't be listed.
    return isFolder || m_list->GetSelectedName() == GetFileName(path);
}

bool ZFileSelector::AcceptFiles(const ZStringArray& files, ZPoint)
{
    // Of several dropped files only the first counts.
    if (files.empty() || !ShowFile(files.front()))
        return false;
    OnFolderChanged.Post({this});
    // A dropped folder leaves no file selected, so it is a change but no activation.
    if (m_list->GetSelectedName().IsEmpty())
        OnChange.Post({this});
    else
        PostActivation();
    return true;
}

void ZFileSelector::OnPlacementChanged()
{
    // Handed down before the base class does its part. Both children must exist by then.
    m_tree->colorize = m_list->colorize = colorize;
    ZPanel::OnPlacementChanged();
}

void ZFileSelector::WriteHelpInfo(ZXmlItem& item) const
{
    ZPanel::WriteHelpInfo(item);
    WriteControlHelp(item, "File selector",
        "File selector contains a directory tree that you use to move across the file system. In many cases the range "
        "is limited to a sub-tree to maintain better organisation. Next to the tree you can see the list of files "
        "present in the selected directory. There is a splitter between both of them that you can use to change the "
        "width of both of the lists.");
}
