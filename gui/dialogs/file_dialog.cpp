#include "gui/dialogs/file_dialog.h"
#include "data/file/file.h"
#include "data/file/system_path.h"
#include "data/tree/xml_item.h"
#include "foundation/text/entities.h"
#include "foundation/text/format.h"
#include "gui/controls/button.h"
#include "gui/controls/edit.h"
#include "gui/controls/popup_menu.h"
#include "gui/core/layout.h"
#include "gui/dialogs/directory_tree.h"
#include "gui/dialogs/file_list_box.h"
#include "gui/dialogs/folder_model.h"
#include "gui/dialogs/message_box.h"
#include "gui/dialogs/places.h"

ZFileDialog::ZFileDialog(ZControl* owner, const ZString& name, Mode mode, const ZString& title, ZFileFilterList filters,
    const ZString& rootFolder, const ZFileSelectorOptions& options)
    : ZControl(nullptr, "File_" + name)
    , m_filters(std::move(filters))
{
    MakeTopLevelWindow(owner, title, {.size = {840, 0}});
    minimalClientSize.width = 600;
    saveSubcontrolState = false;
    windowFlags.saveOnlyWhenAccepted = true;
    SetHelpText(
        "<name>File selection window</name> serves to select a file to save or load data. You can see a file selector "
        "in the middle of the window. The file selector contains a directory tree that you use to move across the file "
        "system. In many cases the range is limited to a sub-tree to maintain better organisation. Next to the tree "
        "you can see the list of files present in the selected directory. There is a splitter between both of them "
        "that you can use to change the width of both of the lists.");

    AddPathRow(options.tree);
    m_selector = new ZFileSelector(this, "fileselector", rootFolder, m_filters, options);
    m_selector->GetTree().minVisibleRows = m_selector->GetList().minVisibleRows = 16;
    // The window saves the name itself.
    m_selector->GetList().enableSaveState = false;
    m_selector->OnFolderChanged.AddHandler(this, &ZFileDialog::UpdatePathEdit);
    m_selector->OnFileSelected.AddHandler(this, &ZFileDialog::OnFileSelected);
    m_selector->OnFileActivated.AddHandler(this, [this] {
        OnFileSelected();
        OnOk();
    });
    SetClientControl(m_selector);
    AddBottomRows(mode);

    if (m_filterButton)
        ApplyFilter(0);
    if (m_nameEdit)
        m_nameEdit->SetFocus();
    else
        m_selector->GetList().SetFocus();
}

void ZFileDialog::AddPathRow(bool isShown)
{
    ZLayout& row = AddLayout<ZSideLayout>(ZSide::Top);
    m_pathEdit = new ZEdit(this, "path");
    AddLabeledControl(*this, "Path", *m_pathEdit);
    m_pathEdit->layoutBorder.y = 4;
    m_pathEdit->SetHelpText(
        "<name>Path</name> contains the current path. Write a different one and press Enter to jump into it.");
    m_pathEdit->OnEnter.AddHandler(this, [this] { ShowFolder(m_pathEdit->GetText()); });
    m_pathEdit->SetVisible(isShown);
    if (!isShown)
        return;

    auto& locate = row.Add<ZButton>(ZString(), ZStdIcon::Search);
    locate.layoutRatio.x = 0;
    locate.minimalClientSize.width = 50;
    locate.SetHelpText(
        "<name><img icon=search> Locate</name> button shows the selected folder in system explorer/finder.");
    locate.OnClick.AddHandler(this, [this] {
        const ZString& folder = m_selector->GetTree().GetSelectedPath();
        ZFile::ExecuteWWW(folder.IsEmpty() ? "/" : folder);
    });
}

// The controls are made in the order of the Tab key, the rows from the bottom up.
void ZFileDialog::AddBottomRows(Mode mode)
{
    const auto addRow = [&]() -> ZLayout& { return AddLayout<ZSideLayout>(ZSide::Bottom); };
    ZLayout &buttonRow = addRow(), &customRow = addRow(), &filterRow = addRow(), &nameRow = addRow();

    if (mode == Mode::Save) {
        nameRow.Add<ZLabel>("filenamelabel", "Filename");
        m_nameEdit = &nameRow.Add<ZEdit>("filename");
        m_nameEdit->layoutBorder = {4, 4};
        m_nameEdit->SetHelpText(
            "<name>Filename</name> contains the current filename into which to save data. It is modified automatically "
            "when you select an existing file or you can modify it manually.");
    }
    if (m_filters.GetFilters().size() > 1) {
        m_filterButton = &filterRow.Add<ZButton>("filter", "Filter");
        m_filterButton->SetHelpText("<name>Filter</name> button changes the current filter, which modifies the set of "
                                    "files shown in the file list based on their extension.");
        m_filterButton->OnClick.AddHandler(this, &ZFileDialog::OnFilterButton);
    }
    m_custom = &customRow.Add<ZPanel>("custom", false);

    auto& ok = buttonRow.Add<ZButton>("ok", ZStdButton::Ok);
    ok.modalValue = ZModal_None;
    ok.MakeDefault();
    ok.OnClick.AddHandler(this, &ZFileDialog::OnOk);
    buttonRow.Add<ZButton>("cancel", ZStdButton::Cancel);
}

void ZFileDialog::AllowMultipleFiles()
{
    m_selector->GetList().multiSelect = true;
}

bool ZFileDialog::AcceptFiles(const ZStringArray& files, ZPoint point)
{
    return m_selector->AcceptFiles(files, point - m_selector->GetWindowPosition());
}

// --- Filters ---

ZString ZFileDialog::GetFilterCaption(size_t index) const
{
    const ZFileFilter& filter = m_filters.GetFilters()[index];
    const ZString extensions = Join(filter.extensions, u";");
    return extensions.IsEmpty() ? filter.name : ZFormat("{0} ({1})", filter.name, extensions).GetText();
}

ZFileFilterList ZFileDialog::GetCurrentFilter() const
{
    if (m_filters.GetFilters().empty())
        return {};
    const ZFileFilter& filter = m_filters.GetFilters()[m_filterIndex];
    // Each extension ends with its own ";", so that an empty one counts, too.
    return {filter.name, filter.extensions.empty() ? ZString() : Join(filter.extensions, u";") + u';'};
}

void ZFileDialog::ApplyFilter(size_t index)
{
    m_filterIndex = index < m_filters.GetFilters().size() ? index : 0;
    m_selector->SetFilters(GetCurrentFilter());
    m_filterButton->SetCaption(GetFilterCaption(m_filterIndex));
}

void ZFileDialog::OnFilterButton()
{
    ZPopupMenu& menu = ZPopupMenu::Create(*this);
    for (size_t i = 0; i < m_filters.GetFilters().size(); ++i)
        menu.AddItem(GetFilterCaption(i), int64_t(i));
    menu.OnResult.AddHandler(this, [this](ZEventArgs& args) { ApplyFilter(size_t(args.value)); });
    menu.ShowCenteredAtCursor();
}

// --- Folder and name ---

bool ZFileDialog::SetPath(const ZString& folder)
{
    const bool isShown = ShowFolder(folder);
    m_isPathExplicit |= isShown;
    return isShown;
}

bool ZFileDialog::ShowFolder(const ZString& folder)
{
    if (!m_selector->GetTree().CanSelectPath(folder))
        return false;
    m_selector->NavigateTo(folder);
    UpdatePathEdit();
    return true;
}

void ZFileDialog::UpdatePathEdit()
{
    m_shownPath = m_selector->GetTree().GetSelectedRelativePath();
    m_pathEdit->AssignText(m_shownPath);
    m_pathEdit->SetCursorPos(m_pathEdit->GetText().Length());
}

void ZFileDialog::SetFileName(const ZString& fileName)
{
    m_explicitFileName = fileName;
    ShowFileName(fileName);
}

void ZFileDialog::ShowFileName(const ZString& fileName)
{
    m_selector->GetList().SelectFile(fileName);
    if (!m_nameEdit)
        return;
    m_nameEdit->AssignText(HideExtension(fileName, GetOnlyExtension(GetCurrentFilter())));
    m_nameEdit->SelectAll();
}

void ZFileDialog::OnFileSelected()
{
    // The later choice counts, not a path that was typed before.
    UpdatePathEdit();
    if (const ZString selected = m_selector->GetList().GetSelectedName(); m_nameEdit && !selected.IsEmpty())
        ShowFileName(selected);
}

ZString ZFileDialog::GetFileName() const
{
    const ZString selected = m_selector->GetList().GetSelectedName();
    if (!m_nameEdit)
        return selected;
    const ZString& typed = m_nameEdit->GetText();
    const ZString extension = GetOnlyExtension(GetCurrentFilter());
    if (typed.IsEmpty() || extension.IsEmpty())
        return typed;
    // "Song.WAV" is shown as "Song", and stays that file.
    return HideExtension(selected, extension) == typed ? selected : typed + u'.' + extension;
}

ZString ZFileDialog::GetPath() const
{
    const ZString& folder = m_selector->GetList().GetFolder();
    const ZString fileName = GetFileName();
    return folder.IsEmpty() || fileName.IsEmpty() ? ZString() : ZFile::CombinePath(folder, fileName);
}

ZStringArray ZFileDialog::GetSelectedFiles() const
{
    return m_selector->GetList().GetSelectedFiles();
}

void ZFileDialog::OnOk()
{
    // A second press may have been posted before the first ended the window.
    if (!IsVisible() || GetModalResult() != ZModal_None || !IsInputAllowed())
        return;
    // A folder that stands in "Path" counts without Enter, too.
    const ZString typed = m_pathEdit->GetText();
    if (typed != m_shownPath && !ShowFolder(typed) && !typed.IsEmpty())
        return ShowInformationMessage(this, "You have to select a file.");
    // With the filter's extension it would become a hidden file in that folder.
    if (m_nameEdit && m_nameEdit->GetText().EndsWith(u"/")) {
        if (!ShowFolder(ResolveTypedPath(m_nameEdit->GetText(), m_selector->GetList().GetFolder())))
            return ShowInformationMessage(this, "You have to select a file.");
        return m_nameEdit->AssignText({});
    }
    const ZString path = GetPath();
    if (path.IsEmpty() && !GetFileName().IsEmpty())
        return ShowInformationMessage(this, "You have to select a file. Please choose its folder, too.");
    if (ZFile::IsFolder(path) || !(m_nameEdit || ZFile::Exists(path)))
        return ShowInformationMessage(this, "You have to select a file.");
    if (m_nameEdit && !IsGone(path)) {
        const ZString question = m_selector->GetList().multiSelect
            ? "Are you sure you want to rewrite selected files?"
            : ZFormat("Are you sure you want to rewrite the file?<p><p singleline=1><cred>{0}</cred>",
                  EscapeXmlText(GetShownName(path)))
                  .GetText();
        if (!AskYesNo(this, ZCaption::FromMarkup(question)))
            return;
    }
    const ZControlPtr self(this);
    OnChange.ExecuteImmediately({this});
    if (self)
        EndModal(ZModal_Ok);
}

// --- Saved state ---

bool ZFileDialog::SaveWindowState(ZXmlItem& item)
{
    const ZDirectoryTree& tree = m_selector->GetTree();
    ZControl::SaveWindowState(item);
    m_selector->SaveWindowState(item.GetOrAddSubItem("Selector"));
    m_custom->SaveWindowState(item.GetOrAddSubItem("Custom"));
    if (m_filterButton)
        item.SetAttribute("filterindex", int32_t(m_filterIndex));
    if (!tree.HasFixedRoot())
        item.SetAttribute("RootPath", tree.GetRootPath());
    item.SetAttribute("Path", tree.GetSelectedRelativePath());
    item.SetAttribute("FileName", GetFileName());
    return true;
}

// Each step builds on those before it: filter, root, the tree's open folders, path, name.
void ZFileDialog::LoadWindowState(const ZXmlItem& item)
{
    ZDirectoryTree& tree = m_selector->GetTree();
    ZControl::LoadWindowState(item);
    if (m_filterButton)
        ApplyFilter(size_t(item.GetAttributeInt("filterindex")));

    const ZString root = tree.HasFixedRoot() ? tree.GetRootPath() : item.GetAttributeText("RootPath");
    const bool restoresFolder = !m_isPathExplicit && ZFile::IsAccessibleFolder(root);
    if (restoresFolder)
        m_selector->SetRootPath(root);
    if (const ZXmlItem* state = item.FindSubItem("Selector")) {
        tree.enableSaveState = restoresFolder;
        m_selector->LoadWindowState(*state);
        tree.enableSaveState = true;
    }
    if (restoresFolder)
        m_selector->NavigateTo(ZFile::CombinePath(root, item.GetAttributeText("Path")));
    UpdatePathEdit();

    if (const ZXmlItem* state = item.FindSubItem("Custom"))
        m_custom->LoadWindowState(*state);
    ShowFileName(m_explicitFileName.value_or(item.GetAttributeText("FileName")));
}
