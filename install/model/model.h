#pragma once
#include "foundation/cpu_level.h"
#include "foundation/text/name_map.h"
#include "install/apply/path_variables.h"
#include "install/model/addon.h"
#include "install/model/catalogue.h"
#include "install/model/installer_package.h"
#include "install/model/plugin_row.h"
#include "install/model/settings.h"
#include <deque>
#include <set>

struct ZInstalledPackage;

// Everything the manager knows: what the server offers, what is installed, and what the user has chosen. The window
// shows it, a silent run does without. The model belongs to the main thread; jobs of the worker get copies of what they
// need.
class ZInstallModel {
public:
    // The data folder holds settings and packages, and the records unless they have a folder of their own. Without
    // readVstFolder only VST3 plug-ins are installed.
    explicit ZInstallModel(const ZString& dataFolder, bool readVstFolder = true, const ZString& recordFolder = {});

    const ZString dataFolder;
    const ZString recordFolder;
    // The record of a package's installation: what it says about the package is the truth.
    ZString GetStatePath(const ZString& package) const;
    // The names of all packages that have a record, whatever the catalogue has.
    ZStringArray FindRecordedPackages() const;
    // Where packages go now, for a run that installs these formats.
    ZInstallTarget GetTarget(const ZPluginFormats& formats) const;
    // How to fetch that version of the package into the data folder. Throws when the catalogue leads elsewhere.
    ZDownload GetDownload(const ZInstallerPackage& package, const ZString& version) const;
    // The package cache, which need not exist.
    ZString GetPackageCache() const;
    // Where the pictures of the tiles are kept.
    ZString GetPluginPictureFolder() const;
    ZString GetAddonPictureFolder() const { return dataFolder; }

    ZInstallerSettings settings;
    ZInstallOptions options;

    // --- What the server offers ---

    // Builds all rows, packages and addons anew: pointers to the former ones become invalid. What is selected stays so.
    // Throws when the catalogue lacks something that is required; the former one then holds again.
    void SetCatalogue(ZCatalogue catalogue, ZInstructionSet instructionSetLevel = GetInstructionSetLevel());
    const ZCatalogue& GetCatalogue() const { return m_catalogue; }
    // Changes with each call of SetCatalogue: whoever shows rows, addons, filters, bundles or versions then begins
    // anew.
    int32_t GetRevision() const { return m_revision; }

    ZPathVariables pathVariables;
    std::deque<ZPluginRow> rows;
    std::deque<ZInstallerPackage> packages;
    std::deque<ZAddon> addons;
    // The newest version of ZHarborkeep on the server; empty when the server was not asked, or has no setup.
    ZString newestManagerVersion;

    // Both give null when there is no such row or package.
    ZPluginRow* FindRow(const ZString& name);
    ZInstallerPackage* FindPackage(const ZString& name);

    // --- What is installed ---

    // The name of the binary package, from the catalogue or else from the records. Empty when there is none.
    ZString FindBinaries() const;
    // Takes what the package's record says, or what a look at the disk has found. SetCatalogue takes what all records
    // say: the plug-ins may have been deleted since.
    void SetInstalled(const ZString& package, const ZInstalledPackage& installed);
    bool IsAnyRowInstalled() const;
    // The installed packages that belong to the plug-in, but not to all: with the same flags, or its name in theirs.
    std::set<ZString> FindOwnPackages(const ZPluginRow& row) const;
    // The version line of the installed package "Kernel", or else of the one with the plug-ins. Without a catalogue,
    // the line that the settings have.
    ZString GetInstalledVersion() const;

    // --- What the user sees and selects ---

    // In the order of the definition; the categories of one name are shown and hidden together.
    struct Category {
        ZString name;
        int32_t columns = 0;
        // A hidden category has no filter box, and appears only after ShowHiddenCategories.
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
    // Whether the category's title is shown.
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

    // These three change only selectable tiles. SelectAll and SelectBundle also skip rows that aren't shown.
    void SelectAll();
    void SelectBundle(int32_t id);
    void SelectNone();
    // Counts the selected tiles; retired rows have none.
    int32_t GetSelectedCount() const;

    // One filter for each product that addons are for. An addon passes when one of its products is switched on.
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
    // The target version of the package "Kernel", the core that all plug-ins share.
    ZString GetKernelVersion() const;

    // --- Saving ---

    // Ends the requests of all packages, and may select what is installed.
    void ClearRequests(bool selectsInstalled = false);
    void Save();

private:
    void Build(ZInstructionSet instructionSetLevel);
    void DetectDestinations();
    void BuildRows();
    void DetectArchitecture(ZInstructionSet instructionSetLevel);
    void BuildPackages();
    void FindInstalledPlugins();
    void AddRow(const ZXmlItem& definition, int32_t categoryIndex);
    ZPluginRow* FindRenamed(const ZStringArray& files);
    void FillVersionList();
    void BuildAddons();
    template <class Matches> void SelectShown(Matches&& matches);

    ZCatalogue m_catalogue;
    // An item for each plug-in that is installed, but not in the catalogue.
    ZXmlItem m_retired;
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
