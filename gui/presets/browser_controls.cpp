/*
 * Builds the browser window and connects its controls to the commands. A button's command goes
 * through Run, which hands it to the manager and refreshes the window afterwards if it still
 * exists; a switch has a flag of the window and only refreshes. Buttons are collected in groups
 * that ListPresets enables or disables, and in lists that ShowControlsForNames shows or hides.
 * While a preset is dragged over the tree, the tree's selection follows the pointer, and
 * m_listedNode remembers the folder that the list still shows.
 */
#include "foundation/random.h"
#include "foundation/text/entities.h"
#include "foundation/text/format.h"
#include "gui/controls/button.h"
#include "gui/controls/edit.h"
#include "gui/controls/list_box.h"
#include "gui/controls/splitter.h"
#include "gui/controls/tree_control.h"
#include "gui/core/caption_button.h"
#include "gui/core/layout.h"
#include "gui/presets/browser.h"
#include "gui/presets/exchange_dialog.h"
#include "gui/presets/folder_node.h"
#include "gui/presets/preset_manager.h"

using Window = ZPresetManagerWindow;

// Given to the list only. The tree doesn't look at the format of a drop; it compares the source
// with this window's own list.
constexpr const char* DragFormat = "preset";
// With more folders, "Auto-open" starts switched on.
constexpr int32_t ManyFolders = 19;
// In design pixels: lower screens have room for either presets or their information, which "Rename" shows, too.
constexpr int32_t MinScreenHeightForInformation = 500;

// Shows the number of presets in each folder, and takes presets that are dragged from the list.
class ZPresetManagerWindow::FolderTree : public ZTreeControl {
public:
    FolderTree(ZControl* parent, Window& window)
        : ZTreeControl(parent, "tree")
        , m_browser(window)
    {
    }

    bool CanAcceptDrop(ZControl& source, const ZString&, ZPoint point) override
    {
        ZTreeItem* target = FindTarget(source, point);
        // Selecting marks the folder under the pointer, while the list keeps showing m_listedNode.
        // That works only as long as SelectItem doesn't set off a Refresh by itself, which would
        // list the target and lose the dragged row.
        SelectItem(target);
        return target;
    }

    bool AcceptDrop(ZControl& source, const ZString&, ZPoint point) override
    {
        const ZPresetFolderNode* target = FindTarget(source, point);
        if (!target)
            return false;
        // The tree goes back to the listed folder before the command runs. Otherwise the refresh
        // at the end of Run would list the target instead of the folder that the preset came from.
        SelectItem(m_browser.m_listedNode);
        // The lambda holds the target by reference and the node may be replaced by the refresh, so
        // the command has to be finished when RunCommand returns, and nothing below may use the
        // target.
        m_browser.Run([&](Window& window) { window.MovePreset(window.GetSelectedPreset(), *target->folder.element); });
        return true;
    }

protected:
    ZCaption GetItemCaption(ZTreeItem& item) override
    {
        const ZPresetIndex::Folder& folder = static_cast<ZPresetFolderNode&>(item).folder;
        // The caption is markup, so a folder name with < or & must be escaped or it would be read
        // as tags. The root shows a fixed title instead of its name.
        const ZString title = item.GetParent() ? EscapeXmlText(item.GetName()) : "Root";
        // Without a search text only the total appears, as in "Bass (12)"; with one it is "Bass (3
        // of 12)". The counts change with a search, which is why Refresh invalidates the tree.
        const auto [found, total] = m_browser.m_index->Count(folder);
        return ZCaption::FromMarkup(m_browser.m_searchText.IsEmpty()
                ? ZFormat("<p singleline=1>{0} <alpha value=120><i>({1})", title, total)
                : ZFormat("<p singleline=1>{0} <alpha value=120><i>({1} of {2})", title, found, total));
    }

private:
    // Another browser's list has another selection, and may have another database.
    ZPresetFolderNode* FindTarget(const ZControl& source, ZPoint point) const
    {
        const bool isOver = &source == m_browser.m_list && GetClientRect().Contains(point);
        return isOver ? static_cast<ZPresetFolderNode*>(GetRowItem(HitTest(point))) : nullptr;
    }

    Window& m_browser;
};

class ZPresetManagerWindow::PresetList : public ZListBox {
public:
    PresetList(ZControl* parent, Window& window)
        : ZListBox(parent, "listbox")
        , m_browser(window)
    {
    }

    void OnDragFinished(ZControl* target, const ZString& format, ZPoint point, bool accepted) override
    {
        ZListBox::OnDragFinished(target, format, point, accepted);
        // Hovering may have left any folder selected, even if the drag was given up. After a drop
        // on the tree the nodes may be new, but the refresh in Run has set m_listedNode to one of
        // them.
        m_browser.m_tree->SelectItem(m_browser.m_listedNode);
        // A drag that ends elsewhere leaves the order of the rows as it was.
        if (!Contains(target))
            m_browser.Refresh();
    }

private:
    Window& m_browser;
};

ZPresetManagerWindow::ZPresetManagerWindow(ZPresetManager& manager, ZControl* owner)
    : ZControl(nullptr, "Presets_" + manager.GetProductName())
    , m_manager(manager)
    , m_database(manager.GetDatabase())
{
    MakeTopLevelWindow(owner, manager.caption);
    SetHelpText("<name>Preset management window</name> provides management for your presets.");
    AddBarButton(*this, "Backup", "Backup", &Window::BackupAllPresets,
        "<name>Backup</name> button lets you backup presets for all Corvinta software into a single file, so you can "
        "transfer it to a different machine and restore the presets there for example.");
    AddBarButton(*this, "Restore", "Restore from backup", &Window::RestoreAllPresets,
        "<name>Restore from backup</name> button lets you restore presets for all Corvinta software from a single file "
        "created by the <reference>Backup</reference> button.");

    const ZPresetRef root = m_database->GetRoot();
    // Counts only the folders directly below the root: 19 leave the switch off, 20 turn it on. It
    // must be known before RebuildFolderTree, which opens these folders only without "Auto-open".
    m_autoOpen = root->CountSubItems("Directory") > ManyFolders;
    auto& splitter = *new ZSplitter(this, "splitter");
    splitter.SetColumns(2);
    SetClientControl(&splitter);
    // The order matters from here on. RebuildFolderTree puts its nodes into the tree and makes the
    // index, and Refresh reads the tree, the list, the search field and the information, so
    // nothing may refresh before all four exist.
    AddTree(splitter);
    RebuildFolderTree(root);
    AddList(splitter);
    splitter.SetCellControl(0, 0, m_tree);
    splitter.SetCellControl(1, 0, m_list);
    AddSearchAndInformation();
    AddCloseButton(*this);
    // Only now are the lists of controls for names complete; a control added to them later would
    // keep its own visibility.
    ShowControlsForNames(m_index->HasNames());

    m_database->OnChange.AddHandler(this, &Window::FollowDatabase);
    // Calls the manager directly instead of Run: Run ends with a Refresh, which posts this event
    // again, so the two would keep each other going without end.
    m_onRefreshed.AddHandler(this, [this] { m_manager.RunCommand(this, [this] { RepairNames(); }); });
    // Makes the first Refresh, which fills the list. Until then m_listedNode is null, and
    // RepairNames and the drop handlers rely on it.
    SelectCurrentPreset();
    m_list->SetFocus();
}

void ZPresetManagerWindow::ShowControlsForNames(bool areShown)
{
    // ListPresets reads this flag too: without names, the favourites filter and the sorting are
    // ignored even if their switches are on.
    m_hasNames = areShown;
    const ZLayoutPause pause(*this);
    for (ZControl* control : m_controlsForNames)
        control->SetVisible(areShown);
    for (ZCaptionButton* button : m_barButtonsForNames)
        button->SetShown(areShown);
    // The information depends on the screen as well, so it isn't in m_controlsForNames. A work
    // area 500 design pixels high is enough, one of 499 isn't. The height is read only here, not
    // when the screen changes.
    m_info->SetVisible(areShown && GetWorkAreaSizeScaled().height >= MinScreenHeightForInformation);
}

void ZPresetManagerWindow::Run(const Command& command)
{
    // A command may open a dialog during which the window is deleted; the pointer then turns null
    // and no member is touched. If the window lives, the refresh comes after every command, so the
    // commands needn't show their own changes.
    const ZControlPtr self(this);
    m_manager.RunCommand(this, [&] { command(*this); });
    if (self)
        Refresh();
}

ZControl* ZPresetManagerWindow::AddButton(
    ZLayout& row, const char* name, ZCaption caption, Command command, const char* help)
{
    auto& button = row.Add<ZButton>(name, std::move(caption));
    button.SetHelpText(help);
    // The handler keeps its own copy of the command, since the parameter ends with this method.
    // The button is returned so that callers can put it into a group.
    button.OnClick.AddHandler(this, [this, command] { Run(command); });
    return &button;
}

ZCaptionButton* ZPresetManagerWindow::AddBarButton(
    ZControl& parent, const char* name, ZCaption caption, Command command, const char* help)
{
    auto button = std::make_unique<ZCaptionButton>(name, std::move(caption));
    button->helpText = help;
    button->OnClick.AddHandler(this, [this, command] { Run(command); });
    // The parent takes over the button; the returned pointer only refers to it and lasts as long
    // as the parent keeps it.
    return &parent.AddCaptionButton(std::move(button));
}

ZCaptionButton* ZPresetManagerWindow::AddSwitch(
    ZControl& parent, const char* name, ZCaption caption, bool& state, const char* help)
{
    // The button gets the flag's address, so the flag must live as long as the button; the callers
    // pass members of the window. No code here changes the flag on a click: Refresh counts on the
    // button having done that before OnClick.
    auto button = std::make_unique<ZCaptionButton>(name, std::move(caption), &state);
    button->helpText = help;
    // There is no command to run, so Refresh is called without the manager; it reads the flags
    // anew each time.
    button->OnClick.AddHandler(this, &Window::Refresh);
    return &parent.AddCaptionButton(std::move(button));
}

// Also below the scroll bar.
static ZLayout& AddLowestRow(ZControl& pane)
{
    ZLayout& row = pane.AddLayout<ZSideLayout>(ZSide::Bottom);
    // Each new row goes in front of the earlier ones and so takes the lowest place. Callers
    // therefore add the upper row first and the lower one after it.
    pane.MoveLayoutToFront(row);
    return row;
}

void ZPresetManagerWindow::AddTree(ZControl& parent)
{
    m_tree = new FolderTree(&parent, *this);
    m_tree->SetCaption("Folders", ZCaptionType::Normal);
    m_tree->SetHelpText(
        "<name>Folders tree</name> lets you organize your presets into any number of folders. Use the buttons at the "
        "bottom of the window to create, rename or delete sub-folders. Note that these are not actual files & folders "
        "on disk, but are records in the preset database.");
    m_tree->layoutRatio.x = 1;
    // A click on a folder gets its presets listed this way. Code that selects a folder itself
    // calls Refresh afterwards and doesn't count on this event.
    m_tree->OnSelectionChange.AddHandler(this, &Window::Refresh);

    AddSwitch(*m_tree, "AutoOpen", "Auto-open", m_autoOpen,
        "<name>Auto-open</name> switch makes the tree automatically open selected items, so that all sub-folders are "
        "visible, whenever you select one. This makes it easier to browse through large structures containing many "
        "folders. The switch also makes the browser show all presets available in the selected folder including all "
        "sub-folders (except when you select the root folder).");
    // A lambda is needed here because OpenAllFolders takes an argument, while a command takes only
    // the window.
    AddBarButton(
        *m_tree, "OpenAll", "Open all", [](Window& window) { window.OpenAllFolders(true); },
        "<name>Open all</name> button expands the whole tree, so you can see all of the folders. This may be handy "
        "when editing large preset structures.");
    AddBarButton(
        *m_tree, "CloseAll", "Close all", [](Window& window) { window.OpenAllFolders(false); },
        "<name>Close all</name> button collapses the whole tree except for the root folder. This may be handy when "
        "editing large preset structures.");

    ZLayout& upper = AddLowestRow(*m_tree);
    ZLayout& lower = AddLowestRow(*m_tree);
    m_fillButtons.push_back(
        AddButton(upper, "add", "Add", &Window::AddFolder, "<name>Add</name> button creates a new folder in the tree"));
    m_folderButtons.push_back(AddButton(upper, "rename", "Rename", &Window::RenameFolder,
        "<name>Rename</name> button lets you rename the selected folder."));
    m_folderButtons.push_back(AddButton(upper, "delete", "Delete", &Window::DeleteFolder,
        "<name>Delete</name> button deletes the folder including all the presets and subfolders in it."));
    // In no group, so it stays enabled for the root and for the exchange's folder as well.
    AddButton(lower, "export", "Export", &Window::ExportFolder,
        "<name><img icon=export> Export</name> button lets you export the selected folder including all presets and "
        "sub-folders into a file, which you can then transfer to any computer. Or just use as a back-up.");
    m_fillButtons.push_back(AddButton(lower, "import", "Import", &Window::ImportFolder,
        "<name><img icon=import> Import</name> button lets you import a file containing presets and sub-folders and "
        "add it to the selected folder. The importer will ask you whether to destroy the original contents, so that "
        "the new presets replace previous ones, or to keep both."));
    // Ends the method for ordinary users. A button meant for everyone has to be added above this
    // line.
    if (!HasSecretFeatures())
        return;
    AddButton(lower, "importall", "Import all", &Window::ImportAllFiles,
        "<name><img icon=import> Import all</name> button lets you import all files from the specified directory and "
        "add them to the selected folder.");
    AddButton(lower, "authors", "Authors", &Window::ShowAuthors,
        "<name><img icon=analyse> Authors</name> displays a report of the authors creating the presets.");
}

void ZPresetManagerWindow::AddList(ZControl& parent)
{
    m_list = new PresetList(&parent, *this);
    m_list->SetCaption("Presets", ZCaptionType::Normal);
    m_list->SetHelpText(
        "<name>Presets list</name> contains all presets available in the selected folder. "
        "<control>Double-click</control> on a preset or use <control>Load</control> button to load a preset. Use the "
        "buttons at the bottom of the list to perform additional changes. Please note that these are not actual files "
        "& folders on disk, but are records in the preset database.");
    m_list->minimalClientSize = {150, 300};
    m_list->computeColumnCount = true;
    m_list->dragFormat = DragFormat;
    // Updates only the information. A full Refresh would clear and refill the rows while the user
    // is clicking on them.
    m_list->OnSelectionChange.AddHandler(this, &Window::ShowSelectedPresetInfo);
    m_list->OnActivate.AddHandler(this, [this] { Run(&Window::LoadSelectedPreset); });
    m_list->OnDoubleClick.AddHandler(this, [this] {
        // A double click may also land beside the rows, on a scroll bar or in the space below the
        // last one. HitTest gives a negative number where there is no row, and then nothing is
        // loaded.
        const ZPoint point = m_list->GetCursorPosition();
        if (m_list->GetClientRect().Contains(point) && m_list->HitTest(point) >= 0)
            Run(&Window::LoadSelectedPreset);
    });
    // The event carries the old and the new position of the row. ListPresets allows moving only
    // while rows and stored presets are in the same order, so the positions hold for the folder
    // too.
    m_list->OnItemMoveEnd.AddHandler(this,
        [this](ZEventArgs& args) { Run([&](Window& window) { window.OnPresetsReordered(args.value, args.value2); }); });

    AddListBar();
    AddListButtons();
}

void ZPresetManagerWindow::AddListBar()
{
    // A braced list is evaluated from left to right, so the buttons are added to the bar in the
    // order written here. They have a list of their own because caption buttons are hidden with
    // SetShown, not SetVisible.
    m_barButtonsForNames = {
        AddBarButton(*m_list, "Favourite", ZStdIcon::HeartFull, &Window::ToggleFavourite,
            "<name><img icon=heartfull> Favourite</name> button toggles the 'favourite' indicator for the selected "
            "preset."),
        AddSwitch(*m_list, "ShowFavourite", {"Show", ZStdIcon::HeartFull}, m_showFavouritesOnly,
            "<name><img icon=heartfull> Show</name> button shows only the favourite presets and hides the others."),
        AddSwitch(*m_list, "Sort", "Sort", m_showSorted,
            "<name><img icon=rotate> Sort</name> button shows the presets sorted alphabetically."),
    };
    // Passes the random number as it is, not limited to the number of rows, so bringing it into
    // range is left to LoadRow.
    AddBarButton(
        *m_list, "RandomPreset", ZStdIcon::Randomize,
        [](Window& window) { window.LoadRow(ZRandomState::Shared().Next()); },
        "<name><img icon=randomize> Random</name> button selects and loads a random preset from the current folder. "
        "This way you can quickly browse the presets in the folder in a completely random order.");
    // From the first row this asks for row -1, and "Next" asks from the last row for one past the
    // end; LoadRow has to deal with both.
    AddBarButton(
        *m_list, "Previous", ZStdIcon::LeftTriangle,
        [](Window& window) { window.LoadRow(window.m_list->GetCurrentIndex() - 1); },
        "<name><img icon=lefttriangle> Previous</name> button selects and loads the previous preset from the current "
        "folder.");
    AddBarButton(
        *m_list, "Next", ZStdIcon::RightTriangle,
        [](Window& window) { window.LoadRow(window.m_list->GetCurrentIndex() + 1); },
        "<name><img icon=righttriangle> Next</name> button selects and loads the next preset from the current folder.");
}

void ZPresetManagerWindow::AddListButtons()
{
    ZLayout& upper = AddLowestRow(*m_list);
    ZLayout& lower = AddLowestRow(*m_list);
    m_presetButtons.push_back(AddButton(upper, "load", "Load", &Window::LoadSelectedPreset,
        "<name>Load</name> button loads the specified preset. Please note that you can do the same thing by "
        "double-clicking the preset itself or pressing the Enter key."));
    // Not in m_presetButtons, because a preset can be added to an empty list too.
    AddButton(upper, "add", "Add", &Window::AddPreset,
        "<name>Add</name> button creates a new preset using the current settings.");
    if (HasSecretFeatures())
        AddButton(upper, "randomadd", {"Random", ZStdIcon::Add}, &Window::AddRandomPreset,
            "<name><img icon=add> Add</name> button saves a new preset with a random name.");
    if (HasSecretFeatures())
        m_controlsForNames.push_back(AddButton(upper, "randomrename", {"Random", ZStdIcon::Pencil},
            &Window::RandomRenamePreset,
            "<name><img icon=pencil> Random rename</name> button changes the name of the preset to a random name."));
    m_presetButtons.push_back(AddButton(upper, "rename", "Rename", &Window::RenamePreset,
        "<name>Rename</name> button lets you rename the selected preset."));
    // "Rename" is in two collections: it is enabled only with a preset in the list and shown only
    // with names. back() must directly follow the push_back it refers to.
    m_controlsForNames.push_back(m_presetButtons.back());
    m_presetButtons.push_back(AddButton(upper, "replace", "Replace", &Window::ReplacePreset,
        "<name><img icon=replace> Replace</name> button replaces the selected preset by one with current settings."));
    m_presetButtons.push_back(AddButton(
        upper, "delete", "Delete", &Window::DeletePreset, "<name>Delete</name> button deletes the selected preset."));
    if (HasSecretFeatures()) {
        // Unlike the switch "Sort" in the bar, which only changes the view, this command changes
        // the stored order. Its group is therefore disabled while the list mixes presets of
        // several folders.
        m_sortButtons.push_back(AddButton(upper, "sort", "Sort", &Window::SortPresets,
            "<name><img icon=rotate> Sort</name> button sorts the presets by name. Please note that this change is "
            "permanent."));
        m_controlsForNames.push_back(m_sortButtons.back());
    }

    m_presetButtons.push_back(AddButton(lower, "submit", "Submit preset", &Window::SubmitPreset,
        "<name><img icon=network> Submit preset</name> button submits the selected preset to the online exchange "
        "servers and retrieves all the presets currently in the database. This feature serves as an online database of "
        "presets available for all the user community. Please do not submit garbage presets."));
    // Needs no selected preset, so it is in no group and works with an empty list. The refresh in
    // Run then shows what has arrived.
    AddButton(
        lower, "download", "Download presets",
        [](Window& window) { OnlinePresetExchange(window.m_manager, &window, nullptr); },
        "<name><img icon=network> Download presets</name> button retrieves all the presets currently in the database. "
        "This feature serves as an online database of presets available for all the user community. Please consider "
        "participating by submitting your presets as well.");
}

void ZPresetManagerWindow::AddSearchAndInformation()
{
    // Created first but attached to a layout only after the search row has its place at the
    // bottom.
    m_info = new ZEdit(this, "info", ZString(), false);
    auto& searchRow = AddLayout<ZSideLayout>(ZSide::Bottom);
    m_search = new ZEdit(this, "Search");
    AddLabeledControl(*this, "Search", *m_search).layoutRatio = {0, 0};
    m_search->SetHelpText("<name>Search</name> filters the list of available presets to those containing the keywords "
                          "in name or information.");
    m_search->layoutBorder.y = 8;
    m_search->colorize = ZColor::Rgb(0x7F, 0, 0);
    // A saved search would open the window with part of the presets hidden.
    m_search->enableSaveState = false;
    // Runs for each change of the text. Refresh compares the text with m_searchText and searches
    // the index only if they differ.
    m_search->OnChange.AddHandler(this, &Window::Refresh);
    // After typing, Enter moves on to the list, where the keyboard can pick and load a preset.
    m_search->OnEnter.AddHandler(this, [this] { m_list->SetFocus(); });
    // Even if setting the text raised no event, the refresh at the end of Run would notice the
    // empty field and list everything again.
    ZControl* clear = AddButton(
        searchRow, "Clear", "Clear", [](Window& window) { window.m_search->SetText({}); },
        "<name>Clear</name> button deletes all text in the search field.");
    clear->layoutRatio = {0, 0};

    AddLayout<ZSideLayout>(ZSide::Bottom).AttachControl(*m_info);
    m_info->SetCaption("Preset information", ZCaptionType::Normal);
    m_info->SetHelpText("<name>Preset information</name> field contains optional information about the preset, which "
                        "you can edit when creating or renaming the preset.");
    m_info->SetMultiLine(true);
    // The text is only a view of the selected preset, replaced by ShowSelectedPresetInfo; changes
    // go through the "Edit" button. For the same reason it isn't saved with the window's state.
    m_info->SetReadOnly(true);
    m_info->layoutRatio.y = 100;
    m_info->minimalClientSize.height = 80;
    m_info->enableSaveState = false;
    AddBarButton(*m_info, "Edit", "Edit", &Window::EditPresetInformation, "");
    // Appended, because AddListButtons has already put its buttons there. Without names the search
    // field is hidden together with its "Clear" button.
    m_controlsForNames.insert(m_controlsForNames.end(), {m_search, clear});
}
