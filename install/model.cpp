/*
 * Turns the loaded XML trees of the server into the rows, packages, addons, versions and path
 * variables that the manager works with. Rows, packages and addons are paired by name with an item
 * of the settings, which is added when missing, so their state is found again after a rebuild or a
 * restart. What is shown follows from the category switches and the search text and is worked out
 * anew when either changes. Whether a plug-in can be selected depends on the kernel package and
 * the chosen version, so packages and versions have to be built before anything is selected.
 */
#include "install/model.h"
#include "data/file.h"
#include "data/safe_path.h"
#include "foundation/format.h"
#include "foundation/name_map.h"
#include "foundation/units.h"
#include "runtime/folders.h"
#include "runtime/log.h"
#include <algorithm>

namespace {

// The items of one element name by their attribute "name"; catalogues have thousands.
class ItemsByName {
public:
    // Reads the names once, so a lookup doesn't go through the whole tree. The map points into the
    // parent, so the parent must outlive it, and items added to the tree by other means aren't
    // found. Of two items with one name the first counts.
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
        // For a new name this puts a null pointer into the map and refers to it, so the assignment
        // below also fills the map. Asking twice for one name thus gives the same item rather than
        // a second one.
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

ZInstallModel::ZInstallModel(const ZString& folder, bool readVstFolder)
    : dataFolder(folder)
    , settings(folder)
{
    // The options have no tree of their own but are attributes of the packages' settings, where
    // Save puts them back.
    options.Load(settings.packages, readVstFolder);
}

// --- Folders ---

ZString ZInstallModel::GetStatePath(const ZInstallerPackage& package) const
{
    return ZFile::CombinePath(dataFolder, "Uninstall/" + package.GetName() + ".state");
}

ZString ZInstallModel::GetPackagePath(const ZInstallerPackage& package) const
{
    // Folder and file name come from the catalogue, so they aren't simply appended to the data
    // folder as the fixed "Uninstall" folder is above.
    return JoinUntrustedPath(dataFolder, package.GetLocalPath() + u'/' + package.GetFileName());
}

bool ZInstallModel::IsAnythingInstalled(const ZInstallerPackage& package) const
{
    return package.installed || ZFile::Exists(GetStatePath(package));
}

void ZInstallModel::BuildPathVariables()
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
    // The index is used as a ZFolder, so the names must stay in the order of that enumeration.
    // Each folder gets three names for one path: "data32", "data" and "data64".
    for (int32_t i = 0; i < int32_t(std::size(names)); ++i)
        for (const char* suffix : {"32", "", "64"})
            pathVariables.Add(ZString(names[i]) + suffix, GetSystemPath(ZFolder(i)));
    pathVariables.Add(".exe", "");

    for (const ZXmlItem& directory : definition.SubItems("directory")) {
        // A directory without this attribute counts as one for Windows and is kept.
        if (!directory.GetAttributeBool("windows", true))
            continue;
        ZString path = directory.GetAttribute("default").ToText();
        const ZString prefix = directory.GetAttribute("defaultprefix").ToText();
        ZString folder = prefix;
        pathVariables.Substitute(folder);
        // Variables are replaced in the prefix alone, and the result takes its place in the path.
        // With the default P/Presets and a prefix P that stands for /home/me, the path becomes
        // /home/me/Presets. If the prefix is empty or doesn't occur, the path stays as it is.
        const int32_t at = prefix.IsEmpty() ? -1 : path.FindNoCase(prefix);
        if (at >= 0)
            path.Replace(at, prefix.Length(), folder);
        const ZString id = directory.GetAttribute("id").ToText();
        if (EqualNoCaseFolded(id, u"destination"))
            path = ZFile::CombinePath(GetSystemPath(ZFolder::Programs), "Corvinta");
        // Added at the end of each pass, so the prefix of a later directory can refer to this one,
        // but not the other way round. The order in the definition matters.
        pathVariables.Add(id, path);
    }
}

// --- Plug-ins ---

void ZInstallModel::BuildRows()
{
    rows.clear();
    categories.clear();
    ItemsByName states(settings.plugins, "item");
    for (const ZXmlItem& category : definition.SubItems("category")) {
        // The category is added after its plug-ins, so the current size is the index it is about
        // to get. A plug-in listed in two categories has two rows that share one state.
        for (const ZXmlItem& item : category.SubItems("item"))
            rows.emplace_back(item, states.FindOrAdd(item.GetAttribute("name").ToText()), int32_t(categories.size()));
        // The attribute's presence decides, not its value. A hidden category starts switched off,
        // the others on, so a rebuild undoes earlier switching while the search text stays.
        const bool hidden = category.HasAttribute("hidden");
        categories.push_back({category.GetAttribute("name").ToText(), hidden, !hidden});
    }
    UpdateShown();
}

ZPluginRow* ZInstallModel::FindRow(const ZString& name)
{
    auto row
        = std::find_if(rows.begin(), rows.end(), [&](const ZPluginRow& r) { return EqualNoCaseFolded(r.name, name); });
    return row == rows.end() ? nullptr : &*row;
}

bool ZInstallModel::IsAnyRowInstalled() const
{
    return std::any_of(rows.begin(), rows.end(), [](const ZPluginRow& row) { return row.installed; });
}

// --- Selection ---

void ZInstallModel::SwitchCategory(const ZString& name, bool isOn)
{
    // Hidden categories are passed over, so once ShowHiddenCategories has switched them on they
    // stay on until the next BuildRows.
    for (Category& category : categories)
        if (!category.hidden && EqualNoCaseFolded(category.name, name))
            category.isOn = isOn;
    UpdateShown();
}

void ZInstallModel::ShowHiddenCategories()
{
    for (Category& category : categories)
        category.isOn |= category.hidden;
    UpdateShown();
}

void ZInstallModel::Search(const ZString& text)
{
    m_searchText = text;
    UpdateShown();
}

void ZInstallModel::UpdateShown()
{
    for (ZPluginRow& row : rows)
        row.shown
            = categories[row.categoryIndex].isOn && (m_searchText.IsEmpty() || row.name.FindNoCase(m_searchText) >= 0);
}

bool ZInstallModel::IsCategoryShown(int32_t index) const
{
    // Without a search a category that is on keeps its title even if it has no plug-ins. With one,
    // the title goes when none of its rows match. This reads row.shown, so UpdateShown must have
    // run since the last change.
    return categories[index].isOn && (m_searchText.IsEmpty() || std::any_of(rows.begin(), rows.end(), [&](auto& row) {
        return row.categoryIndex == index && row.shown;
    }));
}

template <class Matches> void ZInstallModel::SelectShown(Matches&& matches)
{
    // Availability is asked last and refreshed for the matching rows alone. Rows that don't match
    // keep their selection, so several calls add up.
    for (ZPluginRow& row : rows)
        if (row.shown && matches(row) && UpdateAvailability(row))
            row.selected = true;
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
    // Goes through the rows that aren't shown, too, so a search doesn't limit what is cleared.
    for (ZPluginRow& row : rows)
        if (UpdateAvailability(row))
            row.selected = false;
}

int32_t ZInstallModel::GetSelectedCount() const
{
    return int32_t(std::count_if(rows.begin(), rows.end(), [](const ZPluginRow& row) { return row.selected; }));
}

// --- Packages ---

// Of the variants of a package, each for a range of processors, marks the one that this machine can run. Gives whether
// it is this one; a package without variants is for all.
static bool SelectVariant(ZXmlItem& files, int32_t level)
{
    // Gives false without setting "archenabled", so these packages count neither as variants nor
    // as fitting ones in BuildPackages.
    if (files.GetAttributeBool("mac") || !(files.HasAttribute("archmin") || files.HasAttribute("archmax")))
        return false;
    // The lower bound belongs to the range, the upper one doesn't. For a pair with archmax=avx2
    // and archmin=avx2, a machine at exactly the avx2 level therefore gets the second and not
    // both. An empty upper bound means there is none.
    const bool hasMax = !files.GetAttributeText("archmax").IsEmpty();
    const bool fits = ParseInstructionSetName(files.GetAttributeText("archmin")) <= level
        && (!hasMax || level < ParseInstructionSetName(files.GetAttributeText("archmax")));
    files.SetAttribute("archenabled", fits);
    WriteToLog(
        ZFormat("\n{0} kernel type: {1}", fits ? "Using" : "Disabling", hasMax ? "archmax=avx2" : "archmin=avx2"));
    return fits;
}

// No variant fits, or several do: the one for older processors runs everywhere.
static void SelectSafeVariant(ZXmlItem& definition)
{
    for (ZXmlItem& files : definition.SubItems("files")) {
        // Other packages keep the marks that SelectVariant gave them. Of the Kernel pair the one
        // with archmax=avx2 is left enabled, whether none or both had fitted before.
        if (files.GetAttributeBool("mac") || !EqualNoCaseFolded(files.GetAttributeText("name"), u"Kernel"))
            continue;
        if (EqualNoCaseFolded(files.GetAttributeText("archmax"), u"avx2"))
            files.SetAttribute("archenabled", true);
        else if (EqualNoCaseFolded(files.GetAttributeText("archmin"), u"avx2"))
            files.SetAttribute("archenabled", false);
    }
}

ZString ZInstallModel::GetPackageFolder(const ZXmlItem& files)
{
    // For example, "BINEffects/binx64" becomes "PKG/BINEffects/binx64", while "Data/Common" stays
    // as it is.
    const ZString path = files.GetAttribute("path").ToText();
    return path.FindNoCase(u"BINEffects") >= 0 ? "PKG/" + path : path;
}

void ZInstallModel::BuildPackages(int32_t instructionSetLevel)
{
    WriteToLog(ZFormat("\nDetected architecture index: {0}", instructionSetLevel));
    WriteToLog(GetInstructionSetReport());
    int32_t variants = 0;
    int32_t fitting = 0;
    for (ZXmlItem& files : definition.SubItems("files")) {
        // The variants have to be marked before the packages are made below, because those are
        // asked whether their architecture is enabled.
        fitting += SelectVariant(files, instructionSetLevel);
        variants += files.HasAttribute("archenabled");
    }
    // A catalogue without variants is in order and needs no fallback. With variants exactly one
    // has to fit; 0 or 2 lead to the safe one.
    if (variants && fitting != 1) {
        WriteToLog(ZFormat("{0} executables match the architecture of this machine. Trying to use most suitable "
                           "executables for this machine.",
            fitting));
        SelectSafeVariant(definition);
    }

    packages.clear();
    ItemsByName states(settings.packages, "item");
    // Used for finding only, so the database doesn't grow. A package that it doesn't list gets a
    // null pointer for its versions.
    const ItemsByName versionLists(database, "packages");
    for (ZXmlItem& files : definition.SubItems("files")) {
        const ZString folder = GetPackageFolder(files);
        ZString name = folder;
        // The name is the folder without "PKG/", with underscores for slashes:
        // "PKG/BINEffects/binx64" gives "BINEffects_binx64". It is the key in the settings and in
        // the database, so a change here would lose the stored states.
        for (int32_t at; (at = name.FindNoCase(u"PKG/")) >= 0;)
            name.Erase(at, 4);
        name.ReplaceChar(u'/', u'_');
        ZInstallerPackage& package
            = packages.emplace_back(files, states.FindOrAdd(name), versionLists.Find(name), name, folder);
        // The settings may call a variant installed that this machine no longer uses, as after a
        // change of processor. The mark is taken back so that it doesn't count as installed; its
        // files and its removal record aren't touched here.
        if (!package.IsArchitectureEnabled() && package.installed)
            package.SetInstalled(false);
    }
}

template <class Matches>
static ZInstallerPackage* FindPackageIf(std::deque<ZInstallerPackage>& packages, Matches&& matches)
{
    auto package = std::find_if(packages.begin(), packages.end(), matches);
    return package == packages.end() ? nullptr : &*package;
}

ZInstallerPackage* ZInstallModel::FindPackage(const ZString& name)
{
    return FindPackageIf(packages, [&](auto& package) { return EqualNoCaseFolded(package.GetName(), name); });
}

ZInstallerPackage* ZInstallModel::GetBinaryPackage()
{
    return FindPackageIf(packages, [](auto& package) { return package.IsBinaryPackage(); });
}

bool ZInstallModel::IsAnyPackageInstalled() const
{
    return std::any_of(
        packages.begin(), packages.end(), [](const ZInstallerPackage& package) { return package.installed; });
}

// --- Addons ---

void ZInstallModel::BuildAddons()
{
    // The types are gathered from the addons in the order of their first appearance, spellings
    // that differ in case counting as one. They all start switched on, so a rebuild forgets which
    // were off.
    addons.clear();
    ItemsByName states(settings.addons, "item");
    addonTypes.clear();
    for (const ZXmlItem& item : addonList.SubItems("item")) {
        const ZString type = addons.emplace_back(item, states.FindOrAdd(item.GetAttribute("name").ToText())).GetType();
        if (std::none_of(
                addonTypes.begin(), addonTypes.end(), [&](auto& t) { return EqualNoCaseFolded(t.name, type); }))
            addonTypes.push_back({type});
    }
}

bool ZInstallModel::IsAddonEnabled(const ZDownloadItem& addon) const
{
    // Besides its own type, an addon can name further ones by attributes that are true. One of
    // type A with such an attribute B stays enabled while B is on, even if A is off. Without any
    // types no addon is enabled.
    return std::any_of(addonTypes.begin(), addonTypes.end(), [&](const AddonType& type) {
        return type.isOn
            && (EqualNoCaseFolded(type.name, addon.GetType()) || addon.GetDefinition().GetAttributeBool(type.name));
    });
}

// --- Versions ---

void ZInstallModel::BuildVersionList()
{
    // The order is a rule that others count on: "Latest + beta" is last, and with a database
    // "Latest" stands just before it. GetFixedVersion and IsBetaSelected go by these positions,
    // not by the names.
    versions.clear();
    if (const ZXmlItem* list = database.FindSubItem("versions"))
        for (const ZXmlItem& version : *list)
            if (!version.GetAttributeBool("beta"))
                versions.push_back(version.GetAttribute("name").ToText());
    if (HasDatabase())
        versions.push_back("Latest");
    versions.push_back("Latest + beta");

    const ZString choice = ReadVersionChoice();
    // A stored choice that the list lacks falls back to the last entry. With 17.01, 17.02, Latest
    // and Latest + beta, the choice "17.02" gives 1 and an unknown one gives 3.
    selectedVersion = int32_t(versions.size()) - 1;
    for (size_t i = 0; i < versions.size(); ++i)
        if (EqualNoCaseFolded(versions[i], choice))
            selectedVersion = int32_t(i);
}

ZString ZInstallModel::ReadVersionChoice()
{
    // An older setting, which had no fixed versions.
    ZString otherwise = "Latest + beta";
    if (const ZVariant* beta = settings.packages.FindAttribute("CheckBeta")) {
        if (!beta->ToBool())
            otherwise = "Latest";
        // Removed after its value has been read, as the pointer refers to this attribute. The old
        // setting merely supplies the default below, so a stored version choice takes precedence
        // over it.
        settings.packages.RemoveAttribute("CheckBeta");
    }
    return settings.packages.GetAttributeText("ZSwitcherPluginVersion", otherwise);
}

ZString ZInstallModel::GetFixedVersion() const
{
    // The size is made signed before the subtraction. A list with nothing but "Latest + beta"
    // gives 1 - 2 = -1, and index 0 isn't below that, so the result is empty; unsigned, it would
    // wrap to a huge number. With four entries, indices 0 and 1 are fixed versions.
    return selectedVersion < int32_t(versions.size()) - 2 ? versions[selectedVersion] : ZString();
}

ZString ZInstallModel::GetKernelVersion() const
{
    // Stands in when no kernel package has a version, so that plug-ins can still be compared with
    // something. If several have one, the last in the definition counts.
    ZString version = "17.00.00";
    for (const ZInstallerPackage& package : packages)
        if (package.IsKernel() && package.HasVersion())
            version = package.targetVersion;
    return version;
}

bool ZInstallModel::UpdateAvailability(ZPluginRow& row) const
{
    // A beta plug-in also needs "Latest + beta" to be chosen. The answer holds for the present
    // packages and version, so it has to be asked again when either changes.
    row.selectable = !CompareVersion(row.GetMinKernelVersion(), GetKernelVersion()) && (!row.beta || IsBetaSelected());
    return row.selectable;
}

// --- Saving ---

void ZInstallModel::ClearRequests()
{
    for (ZInstallerPackage& package : packages)
        package.SetRequest(ZInstallerPackage::Request::None);
    // Refresh comes after both flags are cleared, so it doesn't see a request that is over.
    for (ZPluginRow& row : rows) {
        row.installRequested = false;
        row.uninstallRequested = false;
        row.Refresh();
    }
}

void ZInstallModel::Save()
{
    // The options and the version choice are kept outside the settings while the manager runs, so
    // both are written back into the tree before it is saved. If BuildVersionList hasn't run, the
    // list is empty and no choice is stored.
    options.Store(settings.packages);
    // Without a database the list lacks the fixed versions, and the user's choice may be one of them.
    if (HasDatabase() || !settings.packages.HasAttribute("ZSwitcherPluginVersion"))
        if (!versions.empty())
            settings.packages.SetAttribute("ZSwitcherPluginVersion", versions[selectedVersion]);
    settings.Save();
}
