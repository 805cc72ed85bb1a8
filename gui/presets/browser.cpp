/*
 * Keeps the browser's tree, list and information in step with the database and the search text.
 * Refresh compares the root on show with the database's; if they differ, it rebuilds the index,
 * the tree and the rows together, because nodes and rows refer into the index. It then searches,
 * fills the list from the selected folder and selects the earlier preset again. Elements of an
 * older version are never looked up by address, but go through FindAgain first.
 */
#include "gui/presets/browser.h"
#include "gui/controls/edit.h"
#include "gui/controls/list_box.h"
#include "gui/controls/tree_control.h"
#include "gui/core/windows.h"
#include "gui/presets/folder_node.h"
#include "gui/presets/preset_manager.h"
#include "presets/preset_lookup.h"
#include "presets/preset_names.h"

// Measuring more would take longer than a frame.
constexpr size_t MaxMeasuredRows = 3000;

ZPresetFolderNode& ZPresetManagerWindow::GetSelectedNode() const
{
    ZTreeItem* selected = m_tree->GetSelectedItem();
    return static_cast<ZPresetFolderNode&>(selected ? *selected : *m_tree->GetRoot());
}

ZPresetRef ZPresetManagerWindow::GetSelectedFolder() const
{
    // The reference has to outlast the index: RebuildFolderTree uses it after replacing the index,
    // to find the folder in the next version.
    return m_index->Share(*GetSelectedNode().folder.element);
}

ZPresetRef ZPresetManagerWindow::GetSelectedPreset() const
{
    const ZListItem* row = m_list->GetCurrentItem();
    return row ? GetPreset(row->userValue) : nullptr;
}

// --- Refreshing ---

void ZPresetManagerWindow::Refresh()
{
    const ZPresetRef root = m_database->GetRoot();
    const ZPresetRef selected = GetSelectedPreset();
    const bool isNewVersion = root.get() != m_index->GetRoot().element;
    if (isNewVersion)
        RebuildFolderTree(root);
    if (!m_hasNames && m_index->HasNames())
        ShowControlsForNames(true);
    // The exchange must come first, so that the new text is stored even for a new version, where
    // || would skip it. A new index needs the search again even with the same text.
    if (std::exchange(m_searchText, m_search->GetText()) != m_searchText || isNewVersion)
        m_index->Search(m_searchText);
    m_tree->singleBranch = m_autoOpen;
    m_tree->Invalidate();

    ListPresets();
    if (const ZXmlItem* again = selected && isNewVersion ? FindAgain(*root, *selected) : selected.get())
        SelectListedPreset(*again);
    ShowSelectedPresetInfo();
    m_onRefreshed.Post({this});
}

// Not during a drag, which moves the tree's selection: a refresh would put another preset under the pointer.
void ZPresetManagerWindow::FollowDatabase()
{
    const bool isDragging = m_list->IsPressed() || ZWindows::Get().GetDragSource() == m_list;
    if (!isDragging && m_database->GetRoot().get() != m_index->GetRoot().element)
        Refresh();
}

static void CopyOpenStates(ZTreeItem& from, ZTreeItem& to)
{
    // Folders are matched by name, level by level; a new or renamed one keeps the state it was
    // given before.
    to.SetOpen(from.IsOpen());
    for (const auto& child : to.GetChildren())
        if (ZTreeItem* before = from.FindChild(child->GetName()))
            CopyOpenStates(*before, *child);
}

void ZPresetManagerWindow::RebuildFolderTree(ZPresetRef root)
{
    const ZPresetRef selected = m_index ? GetSelectedFolder() : root;
    auto index = std::make_unique<ZPresetIndex>(root, HasSecretFeatures());
    auto rootNode = std::make_unique<ZPresetFolderNode>(index->GetRoot());
    for (const auto& child : rootNode->GetChildren())
        child->SetOpen(!m_autoOpen);
    if (m_tree->GetRoot())
        CopyOpenStates(*m_tree->GetRoot(), *rootNode);
    // The new nodes refer into the new index, which keeps its address when the pointer moves. The
    // tree takes them before the old index is destroyed, so its nodes never outlive their index.
    m_tree->SetRoot(std::move(rootNode));
    m_index = std::move(index);
    MakeRows();

    const ZXmlItem* folder = selected.get();
    // Climbs to the nearest folder that still exists: if A/B is deleted while A/B/C is selected, A
    // is selected. The loop counts on FindAgain finding the root at the latest.
    while (!FindAgain(*root, *folder))
        folder = folder->GetParent();
    SelectFolder(*FindAgain(*root, *folder));
    m_tree->Refresh();
}

void ZPresetManagerWindow::MakeRows()
{
    const bool hasNames = m_index->HasNames();
    m_rows.clear();
    for (const ZPresetIndex::Preset& preset : m_index->GetPresets()) {
        m_rows.push_back(
            std::make_shared<ZListItem>(m_manager.GetPresetCaption(*preset.element, preset.isFavourite && hasNames)));
        // The list may be filtered or sorted, and this number leads a row back to its preset.
        m_rows.back()->userValue = std::ssize(m_rows) - 1;
    }
}

static std::shared_ptr<ZListItem> FindLongestRow(const ZListItemModel& rows)
{
    int32_t longest = 0, longestLength = 0;
    for (int32_t i = 0; i < rows.GetCount(); ++i)
        if (const int32_t length = rows[i].GetText().Length(); length > longestLength)
            std::tie(longest, longestLength) = std::pair(i, length);
    return rows.Share(longest);
}

void ZPresetManagerWindow::ListPresets()
{
    m_listedNode = &GetSelectedNode();
    const ZPresetIndex::Folder& folder = m_listedNode->folder;
    const bool isRoot = !m_listedNode->GetParent();
    const bool isSearching = !m_searchText.IsEmpty();
    // A search goes through the subfolders in any case; "Auto-open" alone does so only below the
    // root.
    const bool withSubfolders = (isSearching || (m_autoOpen && !isRoot)) && !folder.folders.empty();
    // The saved state may have turned a hidden switch on.
    const bool favouritesOnly = m_showFavouritesOnly && m_hasNames, isSorted = m_showSorted && m_hasNames;
    m_listed = m_index->List(folder, withSubfolders, favouritesOnly);

    m_list->items.Clear();
    for (const int32_t index : m_listed)
        m_list->items.Append(m_rows[size_t(index)]);
    // Sorts only the rows on show; m_listed and the stored order stay.
    if (isSorted)
        m_list->items.Sort(
            [](ZListItem& a, ZListItem& b) { return CompareNoCaseFolded(a.GetText(), b.GetText()) < 0; });
    m_list->sampleItem = m_listed.size() > MaxMeasuredRows ? FindLongestRow(m_list->items) : nullptr;
    // Rows may be moved only where they are one folder's presets in stored order, because a move
    // is passed on as row positions.
    m_list->itemMovable = !withSubfolders && !isSearching && !favouritesOnly && !isSorted;
    m_list->Refresh();

    m_fillButtons.SetEnabled(!EqualNoCaseFolded(m_listedNode->GetName(), ExchangeFolderName));
    m_folderButtons.SetEnabled(!isRoot);
    m_presetButtons.SetEnabled(!m_listed.empty());
    m_sortButtons.SetEnabled(!m_listed.empty() && !withSubfolders);
}

// Once for each folder of a version, so that a file that can't be written is reported once.
void ZPresetManagerWindow::RepairNames()
{
    if (!m_index->HasNames() || m_autoOpen || m_showFavouritesOnly || !m_searchText.IsEmpty())
        return;
    const ZPresetRef folder = m_index->Share(*m_listedNode->folder.element);
    // The folder is remembered even if it has no repeated names, so the next refresh doesn't check
    // it again.
    if (std::exchange(m_repairedFolder, folder) == folder || !HasRepeatedNames(*folder))
        return;

    m_manager.Reorganize([&](ZXmlItem& root) { MakeNamesUnique(GetAgain(root, *folder)); });
}

void ZPresetManagerWindow::ShowSelectedPresetInfo()
{
    const ZPresetRef preset = GetSelectedPreset();
    const ZString info = preset ? preset->GetAttributeText("info") : ZString();
    if (m_info->GetText() != info)
        m_info->AssignText(info);
}

// --- Selecting ---

void ZPresetManagerWindow::SelectFolder(const ZXmlItem& folder)
{
    m_tree->SelectItem(static_cast<ZPresetFolderNode&>(*m_tree->GetRoot()).FindByItem(&folder));
}

// In the database's present version, by its place in the file.
void ZPresetManagerWindow::SelectSubfolder(const ZXmlItem& parent, int32_t place)
{
    Refresh();
    const ZXmlItem* present = FindAgain(*m_index->GetRoot().element, parent);
    if (!present)
        return;
    // The place counts from 0, and the decrement goes on below 0 after the match: place 1 selects
    // the second folder, and a place beyond the last selects none.
    for (const ZXmlItem& folder : present->SubItems("Directory"))
        if (place-- == 0)
            SelectFolder(folder);
}

void ZPresetManagerWindow::SelectListedPreset(const ZXmlItem& preset)
{
    // Elements are compared by address, so the preset must be from the version on show. One that
    // the list leaves out changes nothing.
    for (int32_t row = 0; row < m_list->GetCount(); ++row)
        if (m_index->GetPresets()[size_t(m_list->items[row].userValue)].element == &preset)
            return m_list->SelectItem(row);
}

void ZPresetManagerWindow::SelectCurrentPreset()
{
    const ZPresetRef preset = m_manager.FindCurrentPreset();
    Refresh();
    if (!preset)
        return;
    SelectFolder(*preset->GetParent());
    // The rows must be those of the folder just selected before the preset can be found among
    // them.
    Refresh();
    SelectListedPreset(*preset);
    ShowSelectedPresetInfo();
}

// The list's state names a row, so it applies only once the tree's state and the switches have filled the list.
void ZPresetManagerWindow::LoadWindowState(const ZXmlItem& item)
{
    ZControl::LoadWindowState(item);
    Refresh();
    if (const ZXmlItem* splitter = item.FindSubItem(m_list->GetParent()->name))
        if (const ZXmlItem* list = splitter->FindSubItem(m_list->name))
            m_list->LoadWindowState(*list);
    // Comes last, so that the manager's current preset, if there is one, wins over the saved row.
    SelectCurrentPreset();
}
