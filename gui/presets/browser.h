#pragma once
#include "gui/core/control.h"
#include "presets/preset_index.h"

class ZEdit;
class ZListBox;
class ZListItem;
class ZPresetFolderNode;
class ZPresetManager;
class ZTreeControl;

// The preset browser: the folders of a manager's database, the presets of one of them, and all commands on both. It
// belongs to its manager (see ShowManagerWindow), and follows what other windows store in the database.
class ZPresetManagerWindow : public ZControl {
public:
    ZPresetManagerWindow(ZPresetManager& manager, ZControl* owner);

    // Shows the database's present version, with the same folder and preset selected where they still exist.
    void Refresh() override;
    void LoadWindowState(const ZXmlItem& item) override;

private:
    class FolderTree;
    class PresetList;
    using Command = std::function<void(ZPresetManagerWindow&)>;

    // --- The controls (browser_controls.cpp) ---

    void AddTree(ZControl& parent);
    void AddList(ZControl& parent);
    void AddListBar();
    void AddListButtons();
    void AddSearchAndInformation();
    ZControl* AddButton(ZLayout& row, const char* name, ZCaption caption, Command command, const char* help);
    ZCaptionButton* AddBarButton(
        ZControl& parent, const char* name, ZCaption caption, Command command, const char* help);
    ZCaptionButton* AddSwitch(ZControl& parent, const char* name, ZCaption caption, bool& state, const char* help);
    void ShowControlsForNames(bool areShown);
    void Run(const Command& command);

    // --- What they show (browser.cpp) ---

    void FollowDatabase();
    void RebuildFolderTree(ZPresetRef root);
    void MakeRows();
    void ListPresets();
    void RepairNames();
    void ShowSelectedPresetInfo();
    void SelectFolder(const ZXmlItem& folder);
    void SelectSubfolder(const ZXmlItem& parent, int32_t place);
    void SelectListedPreset(const ZXmlItem& preset);
    void SelectCurrentPreset();
    ZPresetFolderNode& GetSelectedNode() const;
    ZPresetRef GetSelectedFolder() const;
    // Null in an empty list.
    ZPresetRef GetSelectedPreset() const;
    ZPresetRef GetPreset(int64_t index) const { return m_index->Share(*m_index->GetPresets()[size_t(index)].element); }

    // --- Commands. The window may be deleted during any dialog. A question is then answered with "Cancel"; what
    // follows a message uses no member without a look at a ZControlPtr. ---

    // browser_presets.cpp
    void LoadSelectedPreset();
    void LoadRow(int64_t row);
    void ChangePreset(const ZPresetRef& preset, const std::function<void(ZXmlItem& stored)>& change);
    void EditPreset(const ZPresetRef& preset, const std::function<bool()>& ask,
        const std::function<void(ZXmlItem& stored)>& change);
    void ToggleFavourite();
    void OnPresetsReordered(int64_t from, int64_t to);
    void MovePreset(const ZPresetRef& preset, const ZXmlItem& folder);
    void AddPreset();
    void AddRandomPreset();
    void SaveAndClose(const std::function<bool()>& save);
    void RenamePreset();
    void RandomRenamePreset();
    void ReplacePreset();
    void DeletePreset();
    void SortPresets();
    void EditPresetInformation();
    void SubmitPreset();

    // browser_folders.cpp
    void AddFolder();
    void RenameFolder();
    void DeleteFolder();
    void OpenAllFolders(bool isOpen);
    void ExportFolder();
    void ImportFolder();
    void ImportAllFiles();
    void ShowAuthors();
    void BackupAllPresets();
    void RestoreAllPresets();

    ZPresetManager& m_manager;
    const std::shared_ptr<ZPresetDatabase> m_database;
    // The version that is shown. The tree's nodes and the list's rows point into it.
    std::unique_ptr<ZPresetIndex> m_index;
    // One for each preset of the index, made ahead so that a search only picks. The userValue is the preset's index.
    std::vector<std::shared_ptr<ZListItem>> m_rows;
    // As of the last Refresh: a drag moves the rows and the tree's selection away from these.
    std::vector<int32_t> m_listed;
    ZPresetFolderNode* m_listedNode = nullptr;
    ZString m_searchText;
    // The last folder that was searched for repeated names.
    ZPresetRef m_repairedFolder;
    // Posted by Refresh, for what may show a message.
    ZEvent m_onRefreshed;

    // Whether any version that the window has shown had presets with names.
    bool m_hasNames = false;
    bool m_autoOpen = false;
    bool m_showFavouritesOnly = false;
    bool m_showSorted = false;

    ZTreeControl* m_tree;
    ZListBox* m_list;
    ZEdit* m_search;
    ZEdit* m_info;
    // Shown only with m_hasNames.
    std::vector<ZControl*> m_controlsForNames;
    std::vector<ZCaptionButton*> m_barButtonsForNames;
    // Enabled outside the exchange's folder; below the root; with a preset; with the presets of one folder.
    ZControlGroup m_fillButtons, m_folderButtons, m_presetButtons, m_sortButtons;
};
