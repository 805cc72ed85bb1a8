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
    // How to fetch that version of the package into the data folder. Throws when the catalogue leads elsewhere.
    ZDownload GetDownload(const ZInstallerPackage& package, const ZString& version) const;
    // The package is marked as installed, or its record lists files, as after an installation that failed.
    bool IsAnythingInstalled(const ZInstallerPackage& package) const;
    // The package cache, which need not exist.
    ZString GetPackageCache() const;
    // Where the pictures of the tiles are kept.
    ZString GetPluginPictureFolder() const;
    ZString GetAddonPictureFolder() const { return dataFolder; }

    ZInstallerSettings settings;
    ZInstallOptions options;

    // --- What the server offers ---

    // Makes everything below anew, so that no row, package or addon keeps its address. Throws when the catalogue lacks
    // something that is required; the former one then holds again.
    void SetCatalogue(ZCatalogue catalogue, ZInstructionSet instructionSetLevel = GetInstructionSetLevel());
    const ZCatalogue& GetCatalogue() const { return m_catalogue; }
    // Changes with each call of SetCatalogue: whoever shows rows, addons, filters, bundles or versions then begins
    // anew.
    int32_t GetRevision() const { return m_revision; }

    ZPathVariables pathVariables;
    std::deque<ZPluginRow> rows;
    std::deque<ZInstallerPackage> packages;
    // Packages that have a record, but are not in the catalogue. They can only be removed.
    std::deque<ZInstallerPackage> retiredPackages;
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
    const std::vector<Category>& GetCategories() const { return m_categories; }
    // One check box of a filter row.
    struct Filter {
        ZString name;
        bool isOn;
        bool operator==(const Filter&) const = default;
    };
    // In the order of their boxes.
    std::vector<Filter> GetCategoryFilters() const;
    void SwitchCategory(const ZString& name, bool isOn);
    void ShowHiddenCategories();
    // Shows the plug-ins whose name holds the text; empty for all.
    void Search(const ZString& text);
    // Its title stands above its plug-ins.
    bool IsCategoryShown(int32_t index) const;

    // Neither its category's switch nor the search hides the row.
    bool IsShown(const ZPluginRow& row) const;
    // The chosen version of the plug-ins includes the row's plug-in.
    bool IsSelectable(const ZPluginRow& row) const;

    struct Bundle {
        ZString name;
        int32_t id;
        bool isHighlighted;
    };
    const std::vector<Bundle>& GetBundles() const { return m_bundles; }

    // These leave alone what the selected version doesn't include. The first two select only what is shown.
    void SelectAll();
    void SelectBundle(int32_t id);
    void SelectNone();
    // Of the rows that have a tile: retired ones don't count.
    int32_t GetSelectedCount() const;

    // The products that addons are for. Those of a product that is off can't be installed, unless they are for another
    // one, too.
    std::vector<Filter> GetAddonFilters() const;
    void SwitchAddonType(const ZString& type, bool isOn);
    bool PassesAddonFilter(const ZAddon& addon) const;

    // --- The version of the plug-ins ---

    // Fixed versions, then "Latest" and "Latest + beta", which follow the server.
    const std::vector<ZVersionChoice>& GetVersionChoices() const { return m_versionChoices; }
    int32_t GetVersionIndex() const { return m_versionIndex; }
    const ZVersionChoice& GetVersionChoice() const { return m_versionChoices[m_versionIndex]; }
    // -1 when there is no choice of that name.
    int32_t FindVersionChoice(const ZString& name) const;
    // Only remembers the choice; ZInstaller::ChangePluginVersion makes the packages follow it.
    void SetVersionIndex(int32_t index) { m_versionIndex = index; }
    // Of the shared core that all plug-ins need.
    ZString GetKernelVersion() const;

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
    void BuildRetiredPackages();
    void FillVersionList();
    void BuildAddons();
    template <class Matches> void SelectShown(Matches&& matches);

    ZCatalogue m_catalogue;
    int32_t m_revision = 0;
    ZNameMap<ZPluginRow*> m_rowsByName;
    std::vector<const ZInstallerPackage*> m_kernels;
    std::vector<Category> m_categories;
    std::vector<Bundle> m_bundles;
    ZString m_searchText;
    ZNameMap<bool> m_addonTypes;
    std::vector<ZVersionChoice> m_versionChoices = {ZVersionChoice::LatestWithBeta()};
    int32_t m_versionIndex = 0;
};
