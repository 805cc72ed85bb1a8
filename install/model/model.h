#pragma once
#include "foundation/cpu_level.h"
#include "foundation/text/name_map.h"
#include "install/model/catalogue.h"
#include "install/model/addon.h"
#include "install/model/installer_package.h"
#include "install/apply/path_variables.h"
#include "install/model/plugin_row.h"
#include "install/model/settings.h"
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

    // Makes everything below anew, so that no row, package or addon keeps its address. Throws when the catalogue lacks
    // something that is required; the former one then holds again.
    void SetCatalogue(ZCatalogue catalogue, ZInstructionSet instructionSetLevel = GetInstructionSetLevel());
    const ZCatalogue& GetCatalogue() const { return m_catalogue; }

    ZPathVariables pathVariables;
    std::deque<ZPluginRow> rows;
    std::deque<ZInstallerPackage> packages;
    std::deque<ZAddon> addons;
    // Of this program; empty when the server was not asked, or has no setup.
    ZString newestManagerVersion;

    // These are null when there is none.
    ZPluginRow* FindRow(const ZString& name);
    ZInstallerPackage* FindPackage(const ZString& name);
    ZInstallerPackage* GetBinaryPackage();
    bool IsAnyRowInstalled() const;
    bool IsAnyPackageInstalled() const;

    // --- What the user sees and selects ---

    // In the order of the definition; the categories of one name are shown and hidden together.
    struct Category {
        ZString name;
        int32_t columns = 0;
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
    ZNameMap<bool> addonTypeMap;
    bool PassesAddonFilter(const ZAddon& addon) const;

    // --- The version of the plug-ins ---

    // Fixed versions, then "Latest" and "Latest + beta", which follow the server.
    ZStringArray versions;
    int32_t selectedVersion = 0;
    bool IsBetaSelected() const { return selectedVersion == int32_t(versions.size()) - 1; }
    // Empty when the selected one follows the server.
    ZString GetFixedVersion() const;
    // Of the shared core that all plug-ins need.
    ZString GetKernelVersion() const;
    // Marks in each row whether the selected version includes its plug-in.
    void UpdateAvailability();

    // --- Saving ---

    // Nothing is to be done any more.
    void ClearRequests();
    void Save();

private:
    void Build(ZInstructionSet instructionSetLevel);
    void DetectDestinations();
    void BuildRows();
    void DetectArchitecture(ZInstructionSet instructionSetLevel);
    void BuildPackages();
    void FillVersionList();
    void BuildAddons();
    void UpdateShown();
    template <class Matches> void SelectShown(Matches&& matches);

    ZCatalogue m_catalogue;
    ZNameMap<ZPluginRow*> m_rowsByName;
    ZString m_searchText;
};
