#include "install/apply/install_record.h"
#include "data/file/file.h"
#include "data/file/file_stream.h"
#include "data/file/kept_copy.h"
#include "data/file/safe_path.h"
#include "data/file/system_path.h"
#include "data/tree/tree_file.h"
#include "foundation/text/exception.h"
#include "foundation/text/format.h"
#include "foundation/text/name_map.h"
#include "install/apply/file_status.h"
#include "install/apply/tree_installer.h"
#include "platform/folder_exchange.h"
#include "runtime/log.h"
#include "runtime/shared_folders.h"
#include <algorithm>

using Kind = ZInstallStep::Kind;

// The item of the script's root that holds the entries. The oldest records have the script alone.
static constexpr const char* ListName = "installed";
// Without this mark, the list may have files with the names of plug-ins that were never installed.
static constexpr const char* HasOnlyInstalled = "exact";
static constexpr const char* FormerPlace = "former";
// A plug-in that the user has chosen.
static constexpr const char* ChosenPlugin = "plugin";

// The script as it goes to the disk with these settings, in all formats, also those that are switched off.
static ZXmlItem ResolveAllFormats(ZXmlItem script, ZInstallTarget target)
{
    target.formats = {};
    UpdateSelectedComponentsAndPaths(script, target, true);
    return script;
}

static std::set<ZString> FindFolders(const ZXmlItem& script)
{
    std::set<ZString> folders = {script.GetAttributeText("currentpath")};
    for (const ZXmlItem& copy : script.SubItems("copy"))
        folders.insert(copy.GetAttributeText("currentpath"));
    folders.erase(ZString());
    return folders;
}

ZInstallRecord ZInstallRecord::OpenForRemoval(const ZPackageJob& job, const ZInstallTarget& target)
{
    ZInstallRecord record(job.statePath);
    try {
        const ZXmlItem stored = LoadCheckedFromFile(job.statePath);
        const ZXmlItem* list = stored.FindSubItem(ListName);
        if (list)
            record.ReadEntries(*list);
        else
            record.AdoptExistingFiles(job, stored, target);
        if (list && !list->GetAttributeBool(HasOnlyInstalled)) {
            const ZPluginFilter installed(stored, job.installedPlugins);
            std::erase_if(record.m_entries, [&](const auto& entry) { return !installed.Wants(entry.second.step); });
        }
        record.FindMarks(stored);
        record.SetScript(stored);
        record.TakeNames(FindFolders(ResolveAllFormats(stored, target)));
        record.m_isSound = list;
    } catch (const ZException& exception) {
        throw ZException(
            ZFormat("The record \"{0}\" of what was installed can't be read. Install or repair the plugins "
                    "again, which writes it anew, and then remove them. {1}",
                job.statePath, exception.GetMessage()));
    }
    return record;
}

ZInstallRecord ZInstallRecord::OpenForInstallation(
    const ZPackageJob& job, const ZXmlItem& script, const ZInstallTarget& target)
{
    ZInstallRecord record(job.statePath);
    if (IsGone(job.statePath)) {
        if (job.isInstalled)
            record.AdoptExistingFiles(job, script, target);
        record.FindMarks(script);
        return record;
    }
    // One that is merely out of reach must not be replaced.
    ZFileStream(job.statePath).Close();
    if (Attempt("Read record", [&] { record = OpenForRemoval(job, target); }))
        return record;
    // What the damage has spared may know of former folders.
    Attempt("Read damaged record", [&] {
        ZXmlItem stump;
        stump.LoadFromFile(job.statePath);
        WriteToLog("  The record " + job.statePath + " is damaged, and is written anew.");
        record.ReadEntries(stump.GetSubItem(ListName));
    });
    record.AdoptExistingFiles(job, script, target);
    record.FindMarks(script);
    return record;
}

bool ZInstallRecord::ListsFiles(const ZString& path)
{
    if (IsGone(path))
        return false;
    bool hasFiles = true;
    Attempt("Read record", [&] {
        const ZXmlItem stored = LoadCheckedFromFile(path);
        const ZXmlItem& list = stored.GetSubItem(ListName);
        hasFiles = list.HasAttribute("version") || list.CountSubItems("file") > 0;
    });
    return hasFiles;
}

bool ZInstallRecord::HasInstalled(
    const ZString& path, const ZString& version, const ZStringArray& plugins, const ZInstallTarget& target)
{
    bool hasAll = false;
    Attempt("Read record", [&] {
        ZXmlItem script = LoadCheckedFromFile(path);
        ZInstallRecord record(path);
        record.ReadEntries(script.GetSubItem(ListName));
        UpdateSelectedComponentsAndPaths(script, target, true);
        // Other files may have done their work, such as the setup of something else.
        const bool mustExist = IsPluginPackage(script);
        hasAll = std::ranges::all_of(PlanPackage(script, plugins, true), [&](const ZInstallStep& step) {
            return !BringsFile(step) || (record.HasVersion(step, version) && !(mustExist && IsGone(step.path)));
        });
    });
    return hasAll;
}

static void AddNames(ZStringArray& names, const ZStringArray& more)
{
    for (const ZString& name : more)
        if (std::ranges::find(names, name) == names.end())
            names.push_back(name);
}

static ZInstalledPackage ReadSummary(const ZXmlItem& list)
{
    ZInstalledPackage installed = {.version = list.GetAttributeText("version")};
    for (const ZXmlItem& item : list.SubItems(ChosenPlugin)) {
        ZStringArray files;
        Split(item.GetValue().ToText(), u';', files);
        AddNames(installed.plugins[item.GetAttributeText("name")], files);
    }
    return installed;
}

ZInstalledPackage ZInstallRecord::ReadInstalled(const ZString& path)
{
    ZInstalledPackage installed;
    if (!IsGone(path))
        Attempt("Read record", [&] { installed = ReadSummary(LoadCheckedFromFile(path).GetSubItem(ListName)); });
    return installed;
}

ZInstalledPackage ZInstallRecord::FindInstalled(const ZString& path)
{
    ZInstalledPackage installed;
    if (IsGone(path))
        return installed;
    Attempt("Find plugins", [&] {
        const ZXmlItem stored = LoadCheckedFromFile(path);
        ZInstallRecord record(path);
        record.ReadEntries(stored.GetSubItem(ListName));
        installed = record.m_installed;
        if (installed.plugins.empty())
            return;
        ZStringArray present;
        for (const auto& [key, entry] : record.m_entries)
            if (entry.step.kind == Kind::DeleteFile
                && (!IsGone(key.first) || !record.FindProblem(entry.step).IsEmpty()))
                present.push_back(entry.step.GetRelativePath());
        const ZStringArray lacking = ZPluginFilter(stored, installed.plugins.GetFileNames()).FindLacking(present);
        const std::set<ZString> gone(lacking.begin(), lacking.end());
        std::erase_if(installed.plugins, [&](const auto& plugin) {
            return present.empty()
                || std::ranges::all_of(plugin.second, [&](const ZString& file) { return gone.contains(file); });
        });
    });
    return installed;
}

void ZInstallRecord::RenamePlugin(const ZString& path, const ZString& name, const ZString& newName)
{
    ZXmlItem stored = LoadCheckedFromFile(path);
    if (ZXmlItem* plugin = stored.GetSubItem(ListName).FindSubItemWhere(ChosenPlugin, "name", name))
        plugin->SetAttribute("name", newName);
    SaveXmlToFile(stored, path);
}

const std::vector<ZInstallRecord>& ZInstallRecord::GetOthers() const
{
    if (m_others)
        return *m_others;
    std::vector<ZInstallRecord>& others = m_others.emplace();
    for (const ZString& path : ZFile::GetFileList(GetDirectory(m_path), {}, {}))
        if (HasExtension(path, u"state") && path != m_path)
            Attempt("Read record", [&] {
                const ZXmlItem stored = LoadCheckedFromFile(path);
                ZInstallRecord& other = others.emplace_back(ZInstallRecord(path));
                other.ReadEntries(stored.GetSubItem(ListName));
                other.FindMarks(stored);
            });
    return others;
}

void ZInstallRecord::SetScript(const ZXmlItem& script)
{
    m_script = script;
    // No package may bring entries of its own.
    while (ZXmlItem* list = m_script.FindSubItem(ListName))
        list->Remove();
}

// Throws for a damaged entry, but only after it has read all others.
void ZInstallRecord::ReadEntries(const ZXmlItem& list)
{
    ZString damage;
    const auto read = [&](auto&& action) {
        try {
            action();
        } catch (const ZException& exception) {
            damage = exception.GetMessage();
        }
    };
    for (const ZXmlItem& item : list.SubItems("folder")) {
        read([&] {
            const ZRecordedFolder folder(item, "path");
            const ZString& root = folder.GetPath();
            m_folders.try_emplace(root, folder);
            if (item.GetAttributeBool("remove"))
                Add({MakeRemovalStep(Kind::RemoveFolder, root, root)});
            for (const ZXmlItem& entry : item) {
                const Kind kind = entry.GetName() == "file" ? Kind::DeleteFile : Kind::RemoveFolder;
                read([&] {
                    Add({MakeRemovalStep(kind, root, JoinUntrustedPath(root, entry.GetAttributeText("path"))),
                        entry.GetAttributeText("version"), ZFileMark::Load(entry)});
                });
            }
        });
    }
    m_installed = ReadSummary(list);
    for (const ZXmlItem& item : list.SubItems(FormerPlace))
        m_formerPlaces.insert(FromStoredFolder(item.GetAttributeText("path")));
    if (!damage.IsEmpty())
        throw ZException(damage, ZErrorCode::CorruptContent);
}

// --- Entries ---

// The bundle that the step belongs to, or else its file or folder.
static const ZString& GetPlace(const ZInstallStep& step)
{
    return step.bundle.IsEmpty() ? step.path : step.bundle;
}

// The step's path and the folders on the way to it, from inside its root.
static ZStringArray GetWay(const ZInstallStep& step)
{
    ZStringArray way;
    for (ZString path = step.path; path.Length() > step.root.Length(); path = GetDirectory(path))
        way.push_back(path);
    return way;
}

ZInstallRecord::Key ZInstallRecord::GetKey(const ZInstallStep& step)
{
    return {step.path, step.kind == Kind::CreateFolder || step.kind == Kind::RemoveFolder};
}

void ZInstallRecord::Add(Entry entry)
{
    m_folders.try_emplace(entry.step.root, entry.step.root);
    entry.step.item = nullptr;
    const Key key = GetKey(entry.step);
    m_entries[key] = std::move(entry);
}

// An installation that was interrupted has replaced some of the files, and earlier programs kept no marks: the script
// tells the time and size, too.
void ZInstallRecord::FindMarks(const ZXmlItem& script)
{
    std::vector<Entry*> unsure;
    for (auto& [key, entry] : m_entries)
        if (entry.step.kind == Kind::DeleteFile && (entry.version.IsEmpty() || !entry.mark.IsKnown()))
            unsure.push_back(&entry);
    if (unsure.empty())
        return;
    // A first installation may have failed before it came to a file that another user has installed.
    for (Entry* entry : unsure)
        if (entry->mark.IsKnown() && entry->mark.digest.IsEmpty())
            entry->mark.isOthers = IsOthers(entry->step.path);
    ZXmlItem all = script;
    all.SetAttribute("allowall", 1);
    std::map<ZString, ZFileMark> marks;
    for (const ZInstallStep& step : PlanPackage(all, {}, true))
        if (BringsFile(step))
            marks[step.path] = GetMark(*step.item);
    for (Entry* entry : unsure)
        if (const auto mark = marks.find(entry->step.path); mark != marks.end()
            && !(entry->mark.IsKnown() && entry->mark.MatchesStatus(entry->step.path))
            && mark->second.MatchesStatus(entry->step.path)) {
            mark->second.isOthers = entry->mark.isOthers;
            entry->mark = mark->second;
        }
}

// A folder may be on record by another name, such as that of a link. The names in the settings are the ones to use.
void ZInstallRecord::TakeNames(const std::set<ZString>& folders)
{
    for (const auto& [root, recorded] : std::map(m_folders)) {
        const auto folder
            = std::ranges::find_if(folders, [&](const ZString& path) { return ZFile::IsSame(path, root); });
        if (folders.contains(root) || folder == folders.end())
            continue;
        for (const auto& [key, entry] : std::map(m_entries)) {
            if (entry.step.root != root)
                continue;
            m_entries.erase(key);
            Add({MakeRemovalStep(entry.step.kind, *folder, *folder + entry.step.path.Mid(root.Length())), entry.version,
                entry.mark});
        }
    }
}

bool ZInstallRecord::ListsFolder(const ZString& path) const
{
    const auto below = m_entries.lower_bound({path + u'/', false});
    return m_entries.contains({path, true}) || (below != m_entries.end() && below->first.first.StartsWith(path + u'/'));
}

bool ZInstallRecord::Lists(const ZString& path) const
{
    return m_entries.contains({path, false}) || ListsFolder(path);
}

bool ZInstallRecord::HasVersion(const ZInstallStep& step, const ZString& version) const
{
    const auto entry = m_entries.find(GetKey(step));
    return entry != m_entries.end() && entry->second.version == version && !version.IsEmpty();
}

// Whether any file in the bundle is still the one that we have written.
bool ZInstallRecord::HasOwnFiles(const ZString& bundle) const
{
    return std::ranges::any_of(m_entries, [&](const auto& item) {
        const Entry& entry = item.second;
        return entry.step.bundle == bundle && entry.step.kind == Kind::DeleteFile
            && entry.mark.Matches(entry.step.path);
    });
}

// Whether the folder is ours, and nothing that a removal would leave lies in it.
bool ZInstallRecord::CanClear(const ZString& root, const ZString& folder) const
{
    bool canClear = ListsFolder(folder);
    Attempt("Read folder", [&] {
        ZFile::WalkTree(folder, [&](const ZString& path, bool isFolder) {
            const auto entry = m_entries.find({path, false});
            canClear &= isFolder
                || (entry != m_entries.end() && entry->second.mark.Matches(path)
                    && !MayHoldUsersPresets(MakeRemovalStep(Kind::DeleteFile, root, path)));
        });
    });
    return canClear;
}

ZString ZInstallRecord::FindForeignPlace(const ZInstallStep& step) const
{
    // In a shared folder, another user's bundle can often be renamed, but not changed.
    if (step.kind == Kind::WriteFile && IsOthers(step.bundle) && !platform::CanChangeFolder(ToSystemPath(step.bundle)))
        return step.bundle;
    const auto entry = m_entries.find({step.path, false});
    const bool isListed = entry != m_entries.end();
    if (isListed && (IsStateFile(step.path) || entry->second.mark.Matches(step.path)))
        return {};
    const ZString& bundle = step.bundle;
    if (!bundle.IsEmpty() && !Lists(bundle))
        return IsGone(bundle) ? ZString() : bundle;
    // A bundle of this kind is on record as if it were one file.
    if (HasExtension(bundle, u"aaxplugin"))
        return {};
    // The user may have moved our bundle and left a link to it, or linked one of his own.
    const bool isForeignLink = IsLink(bundle) && !HasOwnFiles(bundle);
    if (IsGone(step.path)) {
        if (isForeignLink)
            return bundle;
        for (const ZString& path : step.kind == Kind::WriteFile ? GetWay(step) : ZStringArray())
            if (!IsGone(path) && !ZFile::IsFolder(path))
                return FindForeignPlace(MakeRemovalStep(Kind::DeleteFile, step.root, path));
        return {};
    }
    if (ZFile::IsFolder(step.path))
        return step.kind == Kind::DeleteFile || CanClear(step.root, step.path) ? ZString() : step.path;
    // The other files of a bundle may be changed without making it another plug-in.
    const bool isWhole = isListed && !bundle.IsEmpty()
        && (isForeignLink || HasExtension(step.path, u"so") || !entry->second.mark.IsKnown());
    return isWhole ? bundle : step.path;
}

bool ZInstallRecord::HasWritten(const ZString& path) const
{
    const auto entry = m_entries.find({path, false});
    return entry != m_entries.end() && !entry->second.mark.isOthers && entry->second.mark.Matches(path);
}

bool ZInstallRecord::Owns(const ZString& place, const ZInstallStep& step) const
{
    const auto entry = m_entries.find({step.path, false});
    return entry == m_entries.end() ? Lists(place) : entry->second.mark.Matches(step.path);
}

// In the folders that the script has gone to and in those that each format has now.
void ZInstallRecord::AdoptExistingFiles(const ZPackageJob& job, const ZXmlItem& script, const ZInstallTarget& target)
{
    const auto adopt = [&](const ZXmlItem& resolved) {
        for (ZInstallStep& step : PlanPackage(resolved, job.installedPlugins, true))
            if (!IsGone(step.path) && (step.kind == Kind::RemoveFolder || BringsFile(step)))
                Add({std::move(step)});
    };
    adopt(script);
    adopt(ResolveAllFormats(script, target));
}

// --- Installation ---

bool ZInstallRecord::IsPutBack(const ZString& place) const
{
    if (!m_isSound)
        return false;
    const bool isKnownPlace = Lists(place);
    const auto isPutBack = [&](const ZString& path) {
        const auto known = m_entries.find({path, false});
        if ((path != place && !HasExtension(path, u"so")) || IsOthers(path)
            || (known != m_entries.end() && known->second.mark.MatchesStatus(path)))
            return false;
        const ZFileMark file = ZFileMark::Find(path);
        if (!file.IsKnown())
            return false;
        // The user may have moved what is on record.
        if (!isKnownPlace
            && std::ranges::any_of(m_entries, [&](auto& item) { return item.second.mark.digest == file.digest; }))
            return false;
        if (!isKnownPlace && m_formerPlaces.contains(place))
            return true;
        // He may have chosen the folder in which he keeps it.
        return std::ranges::any_of(m_entries, [&](auto& item) {
            const ZString& installed = item.first.first;
            return file.time <= item.second.mark.time
                && (GetFileName(installed) == GetFileName(path) || installed.StartsWith(place + u'/'));
        });
    };
    bool isAny = false;
    Attempt("Find program", [&] {
        ZFile::WalkTree(place, [&](const ZString& path, bool isFolder) { isAny |= !isFolder && isPutBack(path); });
    });
    return isAny;
}

void ZInstallRecord::FindInstalledFiles(const ZInstallPlan& plan)
{
    // What is found must not decide on the rest.
    std::vector<Entry> found;
    const auto find = [&](const ZString& root, const ZString& path) {
        const auto known = m_entries.find({path, false});
        if ((known != m_entries.end() && known->second.mark.Recognize(path)) || !ZFile::IsFile(path))
            return;
        ZFileMark mark = ZFileMark::Find(path);
        if (!mark.IsKnown())
            return;
        // Packages may share a bundle.
        if (std::ranges::any_of(GetOthers(), [&](const ZInstallRecord& other) { return other.Lists(path); }))
            return;
        ZInstallStep step = MakeRemovalStep(Kind::DeleteFile, root, path);
        // The folders in a bundle are as much ours as its files.
        if (!step.bundle.IsEmpty())
            for (ZString folder = GetDirectory(path); folder.Length() >= step.bundle.Length();
                folder = GetDirectory(folder))
                found.push_back({MakeRemovalStep(Kind::RemoveFolder, root, folder)});
        found.push_back({std::move(step), {}, std::move(mark)});
    };
    // A former version may have had more files in a bundle.
    std::set<ZString> bundles;
    for (const ZInstallStep& step : plan) {
        if (step.kind != Kind::WriteFile || (!step.bundle.IsEmpty() && !bundles.insert(step.bundle).second)
            || IsPutBack(GetPlace(step)))
            continue;
        if (step.bundle.IsEmpty())
            find(step.root, step.path);
        else
            Attempt("Read bundle", [&] {
                ZFile::WalkTree(step.bundle, [&](const ZString& path, bool isFolder) {
                    if (!isFolder)
                        find(step.root, path);
                });
            });
    }
    for (Entry& entry : found)
        Add(std::move(entry));
}

void ZInstallRecord::BeginInstallation(const ZPackageJob& job, const ZXmlItem& script, const ZInstallTarget& target)
{
    SetScript(script);
    for (ZInstallStep& step : PlanPackage(script, job.plugins.GetFileNames(), true)) {
        // Until the installation has succeeded, nobody knows which version the file is of.
        const ZString version = HasVersion(step, job.version) ? job.version : ZString();
        const auto known = m_entries.find(GetKey(step));
        const bool isKnown = known != m_entries.end();
        // A folder that is there may be the user's, unless it has our name. A file makes room for the new folder.
        const bool isNew = step.kind == Kind::DeleteFile
            ? BringsFile(step)
            : IsGone(step.path) || ZFile::IsFile(step.path) || !step.bundle.IsEmpty() || target.Owns(step.path);
        if (!isKnown && !isNew)
            continue;
        // A file that is there keeps its mark until it has been replaced.
        ZFileMark mark = isKnown ? known->second.mark : ZFileMark();
        if (!mark.IsKnown() && BringsFile(step))
            mark = GetMark(*step.item);
        Add({std::move(step), version, std::move(mark), true});
    }
}

void ZInstallRecord::EndInstallation(const ZPackageJob& job, const ZInstallPlan& plan, const std::set<ZString>& ignored)
{
    Forget(plan);
    for (auto& [key, entry] : m_entries)
        if (entry.isCurrent && !ignored.contains(entry.step.path))
            entry.version = job.version;
}

void ZInstallRecord::AddPlugins(const ZPackageJob& job, const ZStringArray& lacking)
{
    m_installed.version = job.version;
    const std::set<ZString> missing(lacking.begin(), lacking.end());
    for (const auto& [name, files] : job.plugins)
        if (!std::ranges::all_of(files, [&](const ZString& file) { return missing.contains(file); }))
            // A removal also takes the parts that only former versions had.
            AddNames(m_installed.plugins[name], files);
}

void ZInstallRecord::RemovePlugins(const ZPackageJob& job)
{
    std::erase_if(
        m_installed.plugins, [&](const auto& plugin) { return job.removesAll || job.plugins.contains(plugin.first); });
    if (m_installed.plugins.empty())
        m_installed.version = {};
}

void ZInstallRecord::SetMark(const ZString& path, const ZFileMark& mark)
{
    if (const auto entry = m_entries.find({path, false}); entry != m_entries.end())
        entry->second.mark = mark;
}

// What is obsolete goes last: an update that fails, as on a full disk, then takes nothing from a bundle that is changed
// in place. Only what is in the way of something new goes first, in a bundle also when that differs only in case: on
// some disks the two are one file.
ZInstallPlan ZInstallRecord::AddCleanup(const ZInstallPlan& installation) const
{
    std::set<ZString, ZNameLess> files, folders;
    std::set<ZString> bundles;
    std::set<Key> keys;
    for (const ZInstallStep& step : installation) {
        keys.insert(GetKey(step));
        if (step.kind != Kind::WriteFile || step.isOthers)
            continue;
        files.insert(step.path);
        for (const ZString& folder : GetWay(step))
            if (folder != step.path && folder != step.bundle)
                folders.insert(folder);
        if (!step.bundle.IsEmpty())
            bundles.insert(step.bundle);
    }
    const auto isInTheWay = [&](const ZInstallStep& step) {
        const bool isFile = step.kind == Kind::DeleteFile;
        return (isFile && folders.contains(step.path)) || std::ranges::any_of(GetWay(step), [&](const ZString& path) {
            const bool isItself = isFile && step.bundle.IsEmpty() && path == step.path;
            return !isItself && files.contains(path);
        });
    };
    const auto isObsolete = [&](const ZInstallStep& step) {
        // A file may have been what is a bundle now.
        return step.path == step.bundle ? false
            : step.bundle.IsEmpty()     ? step.kind == Kind::DeleteFile && bundles.contains(step.path)
                                        : bundles.contains(step.bundle);
    };
    const auto isFormer = [&](const Entry& entry) { return !entry.isCurrent && !keys.contains(GetKey(entry.step)); };

    ZInstallPlan plan = Plan([&](const Entry& entry) { return isFormer(entry) && isInTheWay(entry.step); });
    ZInstallPlan obsolete = Plan(
        [&](const Entry& entry) { return isFormer(entry) && isObsolete(entry.step) && !isInTheWay(entry.step); });
    // A file may have moved to another package.
    std::erase_if(obsolete, [&](const ZInstallStep& step) {
        return std::ranges::any_of(GetOthers(), [&](const ZInstallRecord& other) { return other.Lists(step.path); });
    });
    plan.insert(plan.end(), installation.begin(), installation.end());
    plan.insert(plan.end(), obsolete.begin(), obsolete.end());
    return plan;
}

ZInstallPlan ZInstallRecord::PlanOlderCopies(
    const ZInstallPlan& installation, const ZPackageJob& job, const ZInstallTarget& target) const
{
    if (!IsPluginPackage(m_script))
        return {};
    // Two formats may share a folder.
    const ZXmlItem script = ResolveAllFormats(m_script, target);
    std::set<ZString> presentPlaces;
    for (const ZInstallStep& step : PlanPackage(script, job.plugins.GetFileNames(), true))
        presentPlaces.insert(GetPlace(step));
    const auto getName = [](const ZInstallStep& step) { return GetPlace(step).Mid(step.root.Length()); };
    std::set<ZString> names;
    for (const ZInstallStep& step : installation)
        if (step.kind == Kind::WriteFile)
            names.insert(getName(step));
    ZInstallPlan plan = Plan([&](const Entry& entry) {
        const ZInstallStep& step = entry.step;
        const bool isFolder = step.kind == Kind::RemoveFolder && step.bundle.IsEmpty();
        return !presentPlaces.contains(GetPlace(step)) && (isFolder || names.contains(getName(step)));
    });
    // A link that the user has left in a former folder may lead to the new copy.
    const auto getRealPath = [](const ZInstallStep& step) {
        return ResolveLinks(GetDirectory(step.path)) + u'/' + GetFileName(step.path);
    };
    std::set<ZString> written;
    for (const ZInstallStep& step : plan.empty() ? ZInstallPlan() : installation)
        if (step.kind == Kind::WriteFile)
            written.insert(getRealPath(step));
    std::erase_if(plan, [&](const ZInstallStep& step) { return written.contains(getRealPath(step)); });
    return plan;
}

// --- Removal ---

// Files first, then the folders of bundles, then all other folders; inner folders before outer ones.
template <class Matches> ZInstallPlan ZInstallRecord::Plan(Matches&& matches) const
{
    ZInstallPlan plan;
    for (auto entry = m_entries.rbegin(); entry != m_entries.rend(); ++entry)
        if (matches(entry->second))
            plan.push_back(entry->second.step);
    std::ranges::stable_sort(plan, {},
        [](const ZInstallStep& step) { return std::pair(step.kind == Kind::RemoveFolder, step.bundle.IsEmpty()); });
    return plan;
}

ZInstallPlan ZInstallRecord::PlanRemoval(const ZPluginFiles* plugins) const
{
    if (!plugins)
        return Plan([](const Entry&) { return true; });
    ZStringArray names = plugins->GetFileNames();
    ZStringArray others;
    for (const auto& [name, files] : m_installed.plugins)
        AddNames(plugins->contains(name) ? names : others, files);
    const ZPluginFilter filter(m_script, names, others);
    return Plan([&](const Entry& entry) { return filter.Wants(entry.step); });
}

ZString ZInstallRecord::FindProblem(const ZInstallStep& step) const
{
    const auto folder = m_folders.find(step.root);
    const ZString problem = folder == m_folders.end() ? ZString() : folder->second.GetProblem();
    const ZString link = problem.IsEmpty() ? FindDeadLink(step.path) : ZString();
    return link.IsEmpty() ? problem : DescribeOutOfReach(link);
}

ZStringArray ZInstallRecord::LeaveOutOfReach(ZInstallPlan& plan) const
{
    ZStringArray problems;
    for (const auto& [root, folder] : m_folders) {
        const ZString problem = folder.GetProblem();
        const auto isInside = [&](const ZInstallStep& step) { return step.root == root && !IsOnlyMerged(step); };
        const auto isFileInside = [&](const ZInstallStep& step) { return isInside(step) && !GetKey(step).second; };
        if (problem.IsEmpty())
            continue;
        if (std::ranges::any_of(plan, isFileInside))
            problems.push_back(problem);
        std::erase_if(plan, isInside);
    }

    // The user may have moved a plug-in or a folder of them to a drive, and left a link to it.
    std::set<ZString> deadLinks;
    std::erase_if(plan, [&](const ZInstallStep& step) {
        const ZString link = IsOnlyMerged(step) ? ZString() : FindDeadLink(step.path);
        const bool isLost = !link.IsEmpty() && Lists(link);
        if (isLost && !GetKey(step).second)
            deadLinks.insert(link);
        return isLost;
    });
    for (const ZString& link : deadLinks)
        problems.push_back(DescribeOutOfReach(link));
    return problems;
}

// What a record of an earlier program can't tell from ours goes on under another name, so that no host finds it.
ZStringArray ZInstallRecord::LeaveForeignFiles(ZInstallPlan& plan)
{
    ZStringArray notes;
    std::set<ZString> places;
    for (const ZInstallStep& step : plan) {
        if (step.kind != Kind::DeleteFile || MayHoldUsersPresets(step) || places.contains(step.bundle))
            continue;
        const ZFileMark& mark = m_entries.at(GetKey(step)).mark;
        if (mark.isOthers && IsOthers(step.path)) {
            notes.push_back(ZFormat("\"{0}\" is another user's, and stays.", GetPlace(step)));
            places.insert(GetPlace(step));
            continue;
        }
        const ZString place = FindForeignPlace(step);
        if (place.IsEmpty())
            continue;
        if (std::ranges::any_of(
                GetOthers(), [&](const ZInstallRecord& other) { return other.Owns(step.path, step); })) {
            places.insert(step.path);
            continue;
        }
        // An older version of ours would look like one whose record is lost.
        ZFileMark::RemoveLabels(place);
        if (mark.IsKnown() || IsLink(place))
            notes.push_back(ZFormat("\"{0}\" has been replaced since it was installed, and stays.", place));
        else
            notes.push_back(DescribeKeptFile(place, SetAside(place)));
        places.insert(place);
    }
    if (places.empty())
        return notes;
    m_formerPlaces.insert(places.begin(), places.end());
    const auto isForeign
        = [&](const ZInstallStep& step) { return places.contains(step.path) || places.contains(step.bundle); };
    std::erase_if(plan, isForeign);
    std::erase_if(m_entries, [&](const auto& entry) { return isForeign(entry.second.step); });
    return notes;
}

void ZInstallRecord::Forget(const ZInstallPlan& plan)
{
    for (const ZInstallStep& step : plan) {
        const bool isFile = step.kind == Kind::DeleteFile;
        // Preset files stay where they are.
        if (isFile && IsGone(step.path))
            m_formerPlaces.insert(GetPlace(step));
        // A folder that still holds something gets another chance.
        if (isFile || IsGone(step.path))
            m_entries.erase(GetKey(step));
    }
}

void ZInstallRecord::Save() const
{
    // The list stands before the script, so that as much of it as possible survives damage to the file's end.
    ZXmlItem stored(m_script.GetName());
    ZXmlItem& list = stored.AddSubItem(ListName);
    list.SetAttribute(HasOnlyInstalled, 1);
    if (!m_installed.version.IsEmpty())
        list.SetAttribute("version", m_installed.version);
    stored.MergeFrom(m_script);
    std::map<ZString, ZXmlItem*> folders;
    for (const auto& [key, entry] : m_entries) {
        const ZInstallStep& step = entry.step;
        ZXmlItem*& folder = folders[step.root];
        if (!folder) {
            folder = &list.AddSubItem("folder");
            m_folders.at(step.root).Store(*folder, "path");
        }
        if (step.path == step.root) {
            folder->SetAttribute("remove", 1);
            continue;
        }
        const bool isFile = step.kind == Kind::DeleteFile;
        ZXmlItem& item = folder->AddSubItem(isFile ? "file" : "dir");
        item.SetAttribute("path", step.GetRelativePath());
        if (isFile && !entry.version.IsEmpty())
            item.SetAttribute("version", entry.version);
        entry.mark.Store(item);
    }
    for (const auto& [name, files] : m_installed.plugins) {
        ZXmlItem& item = list.AddSubItem(ChosenPlugin);
        item.SetAttribute("name", name);
        item.SetValue(Join(files, u";"));
    }
    for (const ZString& place : m_formerPlaces)
        if (!Lists(place))
            list.AddSubItem(FormerPlace).SetAttribute("path", ToStoredFolder(place));
    ZFile::CreatePath(GetDirectory(m_path));
    SaveXmlToFile(stored, m_path);
}
