#include "install/model/model.h"
#include "data/file/file.h"
#include "data/file/safe_path.h"
#include "foundation/text/exception.h"
#include "foundation/text/format.h"
#include "foundation/text/units.h"
#include "install/apply/addon_record.h"
#include "install/apply/install_record.h"
#include "runtime/folders.h"
#include "runtime/log.h"
#include <algorithm>
#include <utility>

static constexpr const char* VersionChoice = "ZSwitcherPluginVersion";

namespace {

// The items of one element name by their attribute "name"; catalogues have thousands.
class ItemsByName {
public:
    ItemsByName(ZXmlItem& parent, const ZString& element)
        : m_parent(parent)
        , m_element(element)
    {
        for (ZXmlItem& item : parent.SubItems(element))
            m_items.emplace(item.GetAttributeText("name"), &item);
    }

    ZXmlItem* Find(const ZString& name) const
    {
        auto found = m_items.find(name);
        return found == m_items.end() ? nullptr : found->second;
    }
    ZXmlItem& FindOrAdd(const ZString& name)
    {
        ZXmlItem*& item = m_items[name];
        if (!item) {
            item = &m_parent.AddSubItem(m_element);
            item->SetAttribute("name", name);
        }
        return *item;
    }

private:
    ZXmlItem& m_parent;
    ZString m_element;
    ZNameMap<ZXmlItem*> m_items;
};

}

ZInstallModel::ZInstallModel(const ZString& folder, bool readVstFolder, const ZString& records)
    : dataFolder(folder)
    , recordFolder(records.IsEmpty() ? ZFile::CombinePath(folder, "Installed") : records)
    , settings(folder)
    , options(settings, readVstFolder)
{
    // An older setting, which had no fixed versions.
    if (const ZVariant* beta = settings.packages.FindAttribute("CheckBeta")) {
        if (!settings.packages.HasAttribute(VersionChoice))
            settings.packages.SetAttribute(
                VersionChoice, beta->ToBool() ? ZVersionChoice::LatestWithBeta().name : ZVersionChoice::Latest().name);
        settings.packages.RemoveAttribute("CheckBeta");
    }
}

void ZInstallModel::SetCatalogue(ZCatalogue catalogue, ZInstructionSet instructionSetLevel)
{
    ++m_revision;
    ZNameMap<bool> selection;
    for (const ZPluginRow& row : rows)
        selection.emplace(row.name, row.IsSelected());
    const auto build = [&] {
        Build(instructionSetLevel);
        for (const auto& [name, isSelected] : selection)
            if (ZPluginRow* row = FindRow(name))
                row->SetSelected(isSelected);
    };
    ZCatalogue former = std::exchange(m_catalogue, std::move(catalogue));
    try {
        build();
    } catch (const ZException&) {
        m_catalogue = std::move(former);
        build();
        throw;
    }
}

void ZInstallModel::Build(ZInstructionSet instructionSetLevel)
{
    DetectDestinations();
    BuildRows();
    packages.clear();
    m_kernels.clear();
    if (m_catalogue.HasDatabase()) {
        DetectArchitecture(instructionSetLevel);
        BuildPackages();
    }
    FindInstalledPlugins();
    FillVersionList();
    BuildAddons();
}

// --- Folders ---

ZString ZInstallModel::GetStatePath(const ZString& package) const
{
    return ZFile::CombinePath(recordFolder, package + ".state");
}

ZStringArray ZInstallModel::FindRecordedPackages() const
{
    ZStringArray names;
    for (const ZString& file : ZFile::GetFileList(recordFolder, {}, {}))
        if (HasExtension(file, u"state"))
            names.push_back(GetFileTitle(file));
    return names;
}

ZString ZInstallModel::GetPackageCache() const
{
    return ZFile::CombinePath(dataFolder, "PKG");
}

ZString ZInstallModel::GetPluginPictureFolder() const
{
    return ZFile::CombinePath(dataFolder, "PluginPictures");
}

ZDownload ZInstallModel::GetDownload(const ZInstallerPackage& package, const ZString& version) const
{
    const ZString path = package.GetFolder() + u'/' + package.GetFileName(version);
    return {
        .name = package.GetName(),
        .path = GetServerPath(path),
        .md5Path = GetServerPath(path + ".md5"),
        .localPath = JoinUntrustedPath(dataFolder, path),
        .size = package.GetSize(version),
    };
}

ZInstallTarget ZInstallModel::GetTarget(const ZPluginFormats& formats) const
{
    return {
        .variables = pathVariables,
        .formats = formats,
        .vstFolder = options.GetVstFolder(),
        .vst3Folder = options.GetVst3Folder(),
    };
}

// What a package names as a folder of the system. Only root can write to those of all users, and in the temporary one
// somebody else could exchange a program that is then started: the user's own takes their place.
static ZString GetDestination(ZFolder folder)
{
    switch (folder) {
    case ZFolder::StartMenu: return GetSystemPath(ZFolder::UserStartMenu);
    case ZFolder::StartMenuPrograms: return GetSystemPath(ZFolder::UserStartMenuPrograms);
    case ZFolder::SharedDesktop: return GetSystemPath(ZFolder::Desktop);
    case ZFolder::Fonts: return ZFile::CombinePath(GetDirectory(GetSystemPath(ZFolder::Data)), "fonts");
    case ZFolder::Temporary: return GetSystemPath(ZFolder::OwnTemporary);
    default: return GetSystemPath(folder);
    }
}

void ZInstallModel::DetectDestinations()
{
    // By the numbers of ZFolder.
    constexpr const char* names[] = {
        "data",
        "userdata",
        "user",
        "documents",
        "userdocuments",
        "programfiles",
        "components",
        "startmenu",
        "userstartmenu",
        "startmenuprograms",
        "userstartmenuprograms",
        "desktop",
        "userdesktop",
        "system",
        "lib",
        "fonts",
        "download",
        "mymusic",
        "myvideo",
        "mypictures",
        "temp",
    };
    pathVariables = {};
    for (int32_t i = 0; i < int32_t(std::size(names)); ++i) {
        const ZString folder = GetDestination(ZFolder(i));
        // "{system}/T" must not become "/T".
        if (folder.IsEmpty())
            continue;
        for (const char* suffix : {"32", "", "64"})
            pathVariables.Add(ZString(names[i]) + suffix, folder);
    }
    pathVariables.Add(".exe", "");

    for (const ZXmlItem& directory : m_catalogue.installerDefinition.SubItems("directory")) {
        if (!directory.GetAttributeBool("windows", true))
            continue;
        const ZString id = directory.GetAttribute("id").ToText();
        if (EqualNoCaseFolded(id, u"destination"))
            pathVariables.Add(id, ZFile::CombinePath(GetSystemPath(ZFolder::Programs), "Corvinta"));
        else
            pathVariables.AddPattern(id, directory.GetAttribute("default").ToText());
    }
}

// --- Plug-ins ---

void ZInstallModel::BuildRows()
{
    rows.clear();
    m_rowsByName.clear();
    m_categories.clear();
    for (const ZXmlItem& category : m_catalogue.installerDefinition.SubItems("category")) {
        for (const ZXmlItem& item : category.SubItems("item"))
            AddRow(item, int32_t(m_categories.size()));
        const bool hidden = category.HasAttribute("hidden");
        m_categories.push_back(
            {category.GetAttribute("name").ToText(), category.GetAttribute("columns").ToInt(), hidden, !hidden});
    }
    m_bundles.clear();
    for (const ZXmlItem& bundle : m_catalogue.installerDefinition.SubItems("bundle"))
        m_bundles.push_back(
            {bundle.GetAttributeText("name"), bundle.GetAttribute("id").ToInt(), bundle.GetAttributeBool("highlight")});
}

void ZInstallModel::AddRow(const ZXmlItem& definition, int32_t categoryIndex)
{
    ZPluginRow& row = rows.emplace_back(definition, categoryIndex);
    m_rowsByName.emplace(row.name, &row);
}

ZPluginRow* ZInstallModel::FindRow(const ZString& name)
{
    auto row = m_rowsByName.find(name);
    return row == m_rowsByName.end() ? nullptr : row->second;
}

// --- What is installed ---

// A plug-in that has only got another name is the one with its files. Its new name goes on record.
ZPluginRow* ZInstallModel::FindRenamed(const ZStringArray& files)
{
    const auto row = std::ranges::find_if(rows, [&](const ZPluginRow& row) {
        const ZStringArray& present = row.GetPackageNames();
        return !files.empty() && !row.IsRetired() && !row.all && std::ranges::all_of(files, [&](const ZString& file) {
            return std::ranges::find(present, file) != present.end();
        });
    });
    return row == rows.end() ? nullptr : &*row;
}

void ZInstallModel::FindInstalledPlugins()
{
    m_retired.ClearSubItems();
    const ZString binaries = FindBinaries();
    ZInstalledPackage installed = ZInstallRecord::ReadInstalled(GetStatePath(binaries));
    for (const auto& [name, files] : ZPluginFiles(installed.plugins)) {
        if (FindRow(name))
            continue;
        if (const ZPluginRow* renamed = FindRenamed(files)) {
            Attempt(
                "Rename plugin", [&] { ZInstallRecord::RenamePlugin(GetStatePath(binaries), name, renamed->name); });
            installed.plugins.insert({renamed->name, files});
            continue;
        }
        ZXmlItem& item = m_retired.AddSubItem("item");
        item.SetAttribute("name", name);
        item.SetValue(Join(files, u";"));
        AddRow(item, ZPluginRow::Retired);
    }
    SetInstalled(binaries, installed);
    // The settings may be lost, or have missed the end of a run.
    if (!IsAnyRowInstalled())
        options.installedVersion = ZInstallOptions::NoPlugins;
    else if (options.installedVersion == ZInstallOptions::NoPlugins)
        options.installedVersion = GetInstalledVersion();
}

ZString ZInstallModel::FindBinaries() const
{
    for (const ZInstallerPackage& package : packages)
        if (package.IsBinaryPackage() && package.IsArchitectureEnabled())
            return package.GetName();
    const ZStringArray recorded = FindRecordedPackages();
    const auto found = std::ranges::find_if(recorded, ZInstallerPackage::IsBinaryPackageName);
    return found == recorded.end() ? ZString() : *found;
}

void ZInstallModel::SetInstalled(const ZString& name, const ZInstalledPackage& installed)
{
    if (ZInstallerPackage* package = FindPackage(name); package && package->IsArchitectureEnabled())
        package->SetInstalledVersion(installed.version);
    if (ZInstallerPackage::IsBinaryPackageName(name))
        for (ZPluginRow& row : rows)
            row.SetInstalled(installed.plugins.contains(row.name));
}

bool ZInstallModel::IsAnyRowInstalled() const
{
    return std::ranges::any_of(rows, &ZPluginRow::IsInstalled);
}

std::set<ZString> ZInstallModel::FindOwnPackages(const ZPluginRow& row) const
{
    std::set<ZString> names;
    for (const ZInstallerPackage& package : packages) {
        const bool hasFlags = !row.flags.IsEmpty() && EqualNoCaseFolded(package.GetFlags(), row.flags);
        if (package.IsInstalled() && FindPackageGroup(package.GetFlags()) == ZPackageGroup::Some
            && (hasFlags || package.GetName().ContainsNoCase(row.name)))
            names.insert(package.GetName());
    }
    return names;
}

ZString ZInstallModel::GetInstalledVersion() const
{
    for (const ZInstallerPackage* kernel : m_kernels)
        if (kernel->IsInstalled())
            return kernel->GetInstalledVersion().Left(5);
    for (const ZInstallerPackage& package : packages)
        if (package.IsBinaryPackage() && package.IsInstalled())
            return package.GetInstalledVersion().Left(5);
    return options.installedVersion;
}

// --- Selection ---

// The boxes stand in the order of a hash table with 32 buckets, each sorted by name.
static std::vector<ZInstallModel::Filter> ListFilters(const ZNameMap<bool>& switches)
{
    std::vector<ZInstallModel::Filter> filters;
    for (const auto& [name, isOn] : switches)
        filters.push_back({name, isOn});
    std::ranges::stable_sort(
        filters, {}, [](const auto& filter) { return ZXmlKey::NameHash(FoldAccents(filter.name)) & 31; });
    return filters;
}

std::vector<ZInstallModel::Filter> ZInstallModel::GetCategoryFilters() const
{
    ZNameMap<bool> switches;
    for (const Category& category : m_categories)
        if (!category.hidden)
            switches.emplace(category.name, category.isOn);
    return ListFilters(switches);
}

void ZInstallModel::SwitchCategory(const ZString& name, bool isOn)
{
    for (Category& category : m_categories)
        if (!category.hidden && EqualNoCaseFolded(category.name, name))
            category.isOn = isOn;
}

void ZInstallModel::ShowHiddenCategories()
{
    for (Category& category : m_categories)
        category.isOn |= category.hidden;
}

void ZInstallModel::Search(const ZString& text)
{
    m_searchText = text;
}

bool ZInstallModel::IsShown(const ZPluginRow& row) const
{
    return !row.IsRetired() && m_categories[row.categoryIndex].isOn
        && (m_searchText.IsEmpty() || row.name.ContainsNoCase(m_searchText));
}

bool ZInstallModel::IsCategoryShown(int32_t index) const
{
    return m_categories[index].isOn && (m_searchText.IsEmpty() || std::any_of(rows.begin(), rows.end(), [&](auto& row) {
        return row.categoryIndex == index && IsShown(row);
    }));
}

template <class Matches> void ZInstallModel::SelectShown(Matches&& matches)
{
    for (ZPluginRow& row : rows)
        if (IsShown(row) && IsSelectable(row) && matches(row))
            row.SetSelected(true);
}

void ZInstallModel::SelectAll()
{
    SelectShown([](const ZPluginRow&) { return true; });
}

void ZInstallModel::SelectBundle(int32_t id)
{
    const ZString text = ZString::FromInt(id);
    SelectShown([&](const ZPluginRow& row) { return row.definition.GetAttributeText("bundles").Find(text) >= 0; });
}

void ZInstallModel::SelectNone()
{
    for (ZPluginRow& row : rows)
        if (IsSelectable(row) && !row.IsRetired())
            row.SetSelected(false);
}

int32_t ZInstallModel::GetSelectedCount() const
{
    return int32_t(std::count_if(
        rows.begin(), rows.end(), [](const ZPluginRow& row) { return row.IsSelected() && !row.IsRetired(); }));
}

// --- Packages ---

static bool IsVariant(const ZXmlItem& files)
{
    return !files.GetAttributeBool("mac") && (files.HasAttribute("archmin") || files.HasAttribute("archmax"));
}

// A variant of a package is for a range of processors. Marks and gives whether this machine's is among them.
static bool SelectKernelByArchitecture(ZXmlItem& files, ZInstructionSet level)
{
    const ZString max = files.GetAttributeText("archmax");
    const bool fits = ParseInstructionSetName(files.GetAttributeText("archmin")) <= level
        && (max.IsEmpty() || level < ParseInstructionSetName(max));
    files.SetAttribute("archenabled", fits);
    WriteToLog(ZFormat(
        "\n{0} kernel type: {1}", fits ? "Using" : "Disabling", max.IsEmpty() ? "archmin=avx2" : "archmax=avx2"));
    return fits;
}

// No variant fits, or several do: the one for older processors runs everywhere.
static void SelectExecutableForArchitecture(ZXmlItem& definition, int32_t fitting)
{
    WriteToLog(ZFormat("{0} Trying to use most suitable executables for this machine. Please contact our support via "
                       "{1} and send us information about this computer with this screenshot.\nSystem information:{2}",
        fitting ? "Internal installer error - more than one executable matches architecture of this machine."
                : "The installer couldn't find executables for the architecture of this machine.",
        CORVINTA_SUPPORT, GetInstructionSetReport()));
    for (ZXmlItem& files : definition.SubItems("files")) {
        if (!IsVariant(files) || !EqualNoCaseFolded(files.GetAttributeText("name").Left(6), u"Kernel"))
            continue;
        if (EqualNoCaseFolded(files.GetAttributeText("archmax"), u"avx2"))
            files.SetAttribute("archenabled", true);
        else if (EqualNoCaseFolded(files.GetAttributeText("archmin"), u"avx2"))
            files.SetAttribute("archenabled", false);
    }
}

void ZInstallModel::DetectArchitecture(ZInstructionSet instructionSetLevel)
{
    WriteToLog(ZFormat("\nDetected architecture index: {0}", int32_t(instructionSetLevel)));
    WriteToLog(GetInstructionSetReport());
    bool hasVariants = false;
    int32_t fitting = 0;
    for (ZXmlItem& files : m_catalogue.installerDefinition.SubItems("files")) {
        if (IsVariant(files)) {
            hasVariants = true;
            fitting += SelectKernelByArchitecture(files, instructionSetLevel);
        }
    }
    if (hasVariants && fitting != 1)
        SelectExecutableForArchitecture(m_catalogue.installerDefinition, fitting);
}

void ZInstallModel::BuildPackages()
{
    const ItemsByName versionLists(m_catalogue.installerDatabase, "packages");
    for (ZXmlItem& files : m_catalogue.installerDefinition.SubItems("files")) {
        const ZString name = GetPackageName(files);
        const ZXmlItem* versionList = versionLists.Find(name);
        ZInstallerPackage& package = packages.emplace_back(files, versionList, name, GetPackageFolder(files));
        if (package.IsArchitectureEnabled())
            package.SetInstalledVersion(ZInstallRecord::ReadInstalled(GetStatePath(name)).version);
        if (package.IsKernel())
            m_kernels.push_back(&package);
    }
}

ZInstallerPackage* ZInstallModel::FindPackage(const ZString& name)
{
    const auto package = std::ranges::find_if(
        packages, [&](const ZInstallerPackage& p) { return EqualNoCaseFolded(p.GetName(), name); });
    return package == packages.end() ? nullptr : &*package;
}

// --- Addons ---

void ZInstallModel::BuildAddons()
{
    addons.clear();
    ItemsByName states(settings.addons, "item");
    m_addonTypes.clear();
    std::map<ZString, int32_t> versions;
    for (const ZAddonRecord& record : FindAddonRecords())
        versions[record.GetFile()] = record.GetVersion();
    for (const ZXmlItem& item : m_catalogue.addonList.SubItems("item")) {
        ZAddon& addon = addons.emplace_back(item, states.FindOrAdd(item.GetAttribute("name").ToText()));
        if (const auto version = versions.find(addon.GetFirstFile()); version != versions.end() && !addon.IsQueued())
            addon.SetInstalledVersion(version->second);
        m_addonTypes.emplace(addon.GetType(), true);
    }
}

std::vector<ZInstallModel::Filter> ZInstallModel::GetAddonFilters() const
{
    return ListFilters(m_addonTypes);
}

void ZInstallModel::SwitchAddonType(const ZString& type, bool isOn)
{
    if (const auto found = m_addonTypes.find(type); found != m_addonTypes.end())
        found->second = isOn;
}

bool ZInstallModel::PassesAddonFilter(const ZAddon& addon) const
{
    return m_addonTypes.at(addon.GetType())
        || std::any_of(m_addonTypes.begin(), m_addonTypes.end(),
            [&](const auto& type) { return type.second && addon.GetDefinition().GetAttributeBool(type.first); });
}

// --- Versions ---

void ZInstallModel::FillVersionList()
{
    m_versionChoices.clear();
    if (const ZXmlItem* list = m_catalogue.installerDatabase.FindSubItem("versions"))
        for (const ZXmlItem& version : *list)
            if (!version.GetAttributeBool("beta"))
                m_versionChoices.push_back(ZVersionChoice::Fixed(version.GetAttribute("name").ToText()));
    if (m_catalogue.HasDatabase())
        m_versionChoices.push_back(ZVersionChoice::Latest());
    m_versionChoices.push_back(ZVersionChoice::LatestWithBeta());

    m_versionIndex = FindVersionChoice(settings.packages.GetAttributeText(VersionChoice));
    if (m_versionIndex < 0)
        m_versionIndex = int32_t(m_versionChoices.size()) - 1;
}

int32_t ZInstallModel::FindVersionChoice(const ZString& name) const
{
    for (size_t i = 0; i < m_versionChoices.size(); ++i)
        if (EqualNoCaseFolded(m_versionChoices[i].name, name))
            return int32_t(i);
    return -1;
}

ZString ZInstallModel::GetKernelVersion() const
{
    ZString version = "17.00.00";
    // Without the list of versions, what is installed can still be removed.
    if (!m_catalogue.HasDatabase() && options.installedVersion != ZInstallOptions::NoPlugins)
        version = options.installedVersion;
    for (const ZInstallerPackage* kernel : m_kernels)
        if (kernel->HasVersion())
            version = kernel->GetTargetVersion();
    return version;
}

bool ZInstallModel::IsSelectable(const ZPluginRow& row) const
{
    return !CompareVersion(row.GetMinKernelVersion(), GetKernelVersion())
        && (!row.beta || GetVersionChoice().HasBeta());
}

// --- Saving ---

void ZInstallModel::ClearRequests(bool selectsInstalled)
{
    for (ZInstallerPackage& package : packages)
        package.ClearRequest();
    for (ZPluginRow& row : rows)
        row.SetSelected(row.IsSelected() || (selectsInstalled && row.IsInstalled()));
}

void ZInstallModel::Save()
{
    options.Store();
    // Without a database the list lacks the fixed versions, and the user's choice may be one of them.
    if (m_catalogue.installerDatabase.HasSubItem("packages") || !settings.packages.HasAttribute(VersionChoice))
        settings.packages.SetAttribute(VersionChoice, GetVersionChoice().name);
    settings.Save();
}
