#pragma once
#include "foundation/cpu_level.h"
#include "install/download_item.h"
#include "install/installer_package.h"
#include "install/path_variables.h"
#include "install/plugin_row.h"
#include "install/settings.h"
#include <deque>

// Everything the manager knows: what the server offers, what is installed, and what the user has chosen. The window
// shows it, a silent run does without. All of it belongs to the main thread; whoever works elsewhere takes copies
// along.
class ZInstallModel {
public:
    // The folder for settings, packages and removal records. Without a VST folder only VST3 plug-ins are installed.
    explicit ZInstallModel(const ZString& dataFolder, bool readVstFolder = true);

    const ZString dataFolder;
    // The record of a package's installation, which its removal needs.
    ZString GetStatePath(const ZInstallerPackage& package) const;
    // Where the package's file is kept. Throws when the catalogue leads elsewhere.
    ZString GetPackagePath(const ZInstallerPackage& package) const;
    // An installation that failed may have left something, too.
    bool IsAnythingInstalled(const ZInstallerPackage& package) const;
    ZInstallerSettings settings;
    ZInstallOptions options;

    // --- What the server offers ---

    // Categories with their plug-ins, folders, and the packages ("files").
    ZXmlItem definition;
    ZXmlItem addonList;
    // The versions of each package.
    ZXmlItem database;
    bool HasDatabase() const { return database.GetSubItemCount() || !database.GetAttributes().empty(); }

    // Each makes its part anew from the trees above; a required attribute that is missing throws. Rows and packages
    // keep their addresses until then.
    void BuildPathVariables();
    void BuildRows();
    void BuildPackages(int32_t instructionSetLevel = GetInstructionSetLevel());
    void BuildVersionList();
    void BuildAddons();

    // Of a package's item "files" in the definition: its folder on the server and below the data folder.
    static ZString GetPackageFolder(const ZXmlItem& files);

    ZPathVariables pathVariables;
    std::deque<ZPluginRow> rows;
    std::deque<ZInstallerPackage> packages;
    std::deque<ZDownloadItem> addons;

    ZPluginRow* FindRow(const ZString& name);
    // These are null when the catalogue has none.
    ZInstallerPackage* FindPackage(const ZString& name);
    ZInstallerPackage* GetBinaryPackage();
    bool IsAnyRowInstalled() const;
    bool IsAnyPackageInstalled() const;

    // --- What the user sees and selects ---

    // In the order of the definition; the categories of one name are shown and hidden together.
    struct Category {
        ZString name;
        // Appears only on request, and without a switch of its own.
        bool hidden = false;
        bool isOn = true;
    };
    std::vector<Category> categories;
    void SwitchCategory(const ZString& name, bool isOn);
    void ShowHiddenCategories();
    // Shows the plug-ins whose name holds the text; empty for all.
    void Search(const ZString& text);
    // Its title stands above its plug-ins.
    bool IsCategoryShown(int32_t index) const;

    // These leave alone what the selected version doesn't include. The first two select only what is shown.
    void SelectAll();
    void SelectBundle(int32_t id);
    void SelectNone();
    int32_t GetSelectedCount() const;

    // The products that addons are for. Those of a product that is off can't be installed, unless they are for another
    // one, too.
    struct AddonType {
        ZString name;
        bool isOn = true;
    };
    std::vector<AddonType> addonTypes;
    bool IsAddonEnabled(const ZDownloadItem& addon) const;

    // --- The version of the plug-ins ---

    // Fixed versions, then "Latest" and "Latest + beta", which follow the server.
    ZStringArray versions;
    int32_t selectedVersion = 0;
    bool IsBetaSelected() const { return selectedVersion == int32_t(versions.size()) - 1; }
    // Empty when the selected one follows the server.
    ZString GetFixedVersion() const;
    // Of the shared core that all plug-ins need.
    ZString GetKernelVersion() const;
    // Whether the selected version includes the plug-in; remembered in the row.
    bool UpdateAvailability(ZPluginRow& row) const;

    // --- Saving ---

    // Nothing is to be done any more.
    void ClearRequests();
    void Save();

private:
    void UpdateShown();
    template <class Matches> void SelectShown(Matches&& matches);
    ZString ReadVersionChoice();

    ZString m_searchText;
};
