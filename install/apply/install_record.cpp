#include "install/apply/install_record.h"
#include "data/file/file.h"
#include "data/file/file_stream.h"
#include "data/file/safe_path.h"
#include "data/file/system_path.h"
#include "data/tree/tree_file.h"
#include "foundation/text/exception.h"
#include "foundation/text/format.h"
#include "foundation/text/name_map.h"
#include "install/apply/file_status.h"
#include "install/apply/once_only.h"
#include "install/apply/package_installer.h"
#include "install/apply/package_programs.h"
#include "install/apply/users_files.h"
#include "runtime/log.h"
#include <algorithm>

using Kind = ZInstallStep::Kind;

// The item of the script's root that holds the record's own part.
static constexpr const char* ListName = "installed";

// --- Reading and writing ---

static void AddNames(ZStringArray& names, const ZStringArray& more)
{
    for (const ZString& name : more)
        if (std::ranges::find(names, name) == names.end())
            names.push_back(name);
}

static ZInstalledPackage ReadSummary(const ZXmlItem& list)
{
    ZInstalledPackage installed = {.version = list.GetAttributeText("version")};
    for (const ZXmlItem& item : list.SubItems("plugin")) {
        ZStringArray files;
        Split(item.GetAttributeText("files"), u';', files);
        AddNames(installed.plugins[item.GetAttributeText("name")], files);
    }
    return installed;
}

ZInstallRecord ZInstallRecord::OpenForRemoval(const ZString& path)
{
    ZInstallRecord record(path);
    try {
        record.Load();
    } catch (const ZException& exception) {
        throw ZException(
            ZFormat("The record \"{0}\" of what was installed can't be read. Install or repair the plugins "
                    "again, which writes it anew, and then remove them. {1}",
                path, exception.GetMessage()));
    }
    record.TakeNames({});
    return record;
}

ZInstallRecord ZInstallRecord::OpenForInstallation(const ZString& path)
{
    ZInstallRecord record(path);
    if (IsGone(path))
        return record;
    ZFileStream(path).Close();
    if (Attempt("Read record", [&] { record.Load(); }))
        return record;
    WriteToLog("  The record " + path + " is damaged, and is written anew.");
    return ZInstallRecord(path);
}

void ZInstallRecord::Load()
{
    const ZXmlItem stored = LoadCheckedFromFile(m_path);
    const ZXmlItem* list = stored.FindSubItem(ListName);
    if (!list)
        throw ZException("It doesn't list what was installed.", ZErrorCode::CorruptContent);
    m_installed = ReadSummary(*list);
    for (const ZXmlItem& item : list->SubItems("folder")) {
        const ZRecordedFolder folder(item, "path");
        const ZString& root = folder.GetPath();
        m_folders.insert_or_assign(root, Folder{folder, item.GetAttributeBool("remove")});
        for (const ZXmlItem& entry : item.SubItems("file")) {
            File& file = m_files[JoinUntrustedPath(root, entry.GetAttributeText("path"))];
            file.root = root;
            file.version = entry.GetAttributeText("version");
            file.stays = entry.GetAttributeBool("stays");
            if (const ZFileMark mark = ZFileMark::Load(entry); mark.IsKnown())
                file.marks.push_back(mark);
        }
    }
    SetScript(stored);
}

// No package may bring a list of its own.
void ZInstallRecord::SetScript(const ZXmlItem& script)
{
    m_script = script;
    while (ZXmlItem* list = m_script.FindSubItem(ListName))
        list->Remove();
}

void ZInstallRecord::Save() const
{
    // The list stands before the script, so that a reader finds it soon. Of the root's name, the package may have made
    // one that XML can't hold.
    ZXmlItem stored("Package");
    ZXmlItem& list = stored.AddSubItem(ListName);
    stored.MergeFrom(m_script);
    if (!m_installed.version.IsEmpty())
        list.SetAttribute("version", m_installed.version);
    for (const auto& [name, files] : m_installed.plugins) {
        ZXmlItem& item = list.AddSubItem("plugin");
        item.SetAttribute("name", name);
        item.SetAttribute("files", Join(files, u";"));
    }
    std::map<ZString, ZXmlItem*> folders;
    const auto getFolder = [&](const ZString& root) -> ZXmlItem& {
        ZXmlItem*& item = folders[root];
        if (!item) {
            const Folder& folder = m_folders.at(root);
            item = &list.AddSubItem("folder");
            folder.folder.Store(*item, "path");
            if (folder.isOurs)
                item->SetAttribute("remove", 1);
        }
        return *item;
    };
    for (const auto& [path, file] : m_files) {
        const auto add = [&, &path = path, &file = file](const ZFileMark& mark) {
            ZXmlItem& item = getFolder(file.root).AddSubItem("file");
            item.SetAttribute("path", path.Mid(file.root.Length() + 1));
            if (!file.version.IsEmpty())
                item.SetAttribute("version", file.version);
            if (file.stays)
                item.SetAttribute("stays", 1);
            mark.Store(item);
        };
        if (file.marks.empty())
            add({});
        std::ranges::for_each(file.marks, add);
    }
    // Another user's plug-ins may be in the others, whose drives must be known, too.
    if (!m_installed.plugins.empty())
        for (const auto& [root, folder] : m_folders)
            getFolder(root);
    ZFile::CreatePath(GetDirectory(m_path));
    SaveXmlToFile(stored, m_path);
}

// --- What is installed ---

ZInstalledPackage ZInstallRecord::ReadInstalled(const ZString& path)
{
    ZInstalledPackage installed;
    if (!IsGone(path))
        Attempt("Read record", [&] { installed = ReadSummary(LoadCheckedFromFile(path).GetSubItem(ListName)); });
    return installed;
}

// The files that are there or out of reach. Another user's are only in the script, and those of former versions only on
// record.
static ZInstallPlan FindPresentFiles(const ZInstallRecord& record)
{
    const ZStringArray plugins = record.GetInstalled().plugins.GetFileNames();
    const ZPluginFilter filter(record.GetScript(), plugins);
    ZInstallPlan files = record.PlanRemoval([&](const ZInstallStep& step) { return filter.Wants(step); });
    Attempt("Plan package", [&] {
        for (ZInstallStep& step : PlanPackage(record.GetScript(), plugins))
            files.push_back(std::move(step));
    });
    std::erase_if(files, [&](const ZInstallStep& step) {
        return (step.kind != Kind::WriteFile && step.kind != Kind::DeleteFile)
            || (IsGone(step.path) && record.FindProblem(step).IsEmpty());
    });
    return files;
}

ZInstalledPackage ZInstallRecord::FindInstalled(const ZString& path)
{
    ZInstallRecord record(path);
    if (IsGone(path) || !Attempt("Read record", [&] { record.Load(); }))
        return {};
    ZStringArray present;
    for (const ZInstallStep& step : FindPresentFiles(record))
        present.push_back(step.GetRelativePath());
    for (const ZString& name : record.FindPluginsWithout(present))
        if (!record.m_installed.plugins.at(name).empty())
            record.m_installed.plugins.erase(name);
    return record.m_installed;
}

std::set<ZString, ZNameLess> ZInstallRecord::FindPluginsWithout(const ZStringArray& files) const
{
    const ZStringArray lacking = ZPluginFilter(m_script, m_installed.plugins.GetFileNames()).FindLacking(files);
    const std::set<ZString> gone(lacking.begin(), lacking.end());
    std::set<ZString, ZNameLess> plugins;
    for (const auto& [name, parts] : m_installed.plugins)
        if (files.empty() || std::ranges::all_of(parts, [&](const ZString& part) { return gone.contains(part); }))
            plugins.insert(name);
    return plugins;
}

void ZInstallRecord::RenamePlugin(const ZString& path, const ZString& name, const ZString& newName)
{
    ZXmlItem stored = LoadCheckedFromFile(path);
    if (ZXmlItem* plugin = stored.GetSubItem(ListName).FindSubItemWhere("plugin", "name", name))
        plugin->SetAttribute("name", newName);
    SaveXmlToFile(stored, path);
}

std::set<ZString> ZInstallRecord::FindUsedFolders(const ZString& path)
{
    ZInstallRecord record(path);
    std::set<ZString> folders;
    if (!IsGone(path) && Attempt("Read record", [&] { record.Load(); }))
        for (const ZInstallStep& step : FindPresentFiles(record))
            folders.insert(step.root);
    return folders;
}

ZString ZInstallRecord::FindFolderProblem(const ZString& path, const ZString& folder)
{
    ZInstallRecord record(path);
    if (IsGone(path) || !Attempt("Read record", [&] { record.Load(); }) || !record.m_folders.contains(folder))
        return {};
    return record.m_folders.at(folder).folder.GetProblem();
}

bool ZInstallRecord::ListsFiles(const ZString& path)
{
    if (IsGone(path))
        return false;
    ZXmlItem list;
    bool listsFiles = !Attempt("Read record", [&] { list = LoadCheckedFromFile(path).GetSubItem(ListName); })
        || list.HasAttribute("version");
    for (const ZXmlItem& item : list.Tree())
        listsFiles |= item.GetName() == "file" && !item.GetAttributeBool("stays");
    return listsFiles;
}

ZPluginFilter ZInstallRecord::MakeFilter(const ZPluginFiles& plugins) const
{
    // Former versions may have had other files.
    ZStringArray names = plugins.GetFileNames();
    ZStringArray others;
    for (const auto& [name, files] : m_installed.plugins)
        AddNames(plugins.contains(name) ? names : others, files);
    return {m_script, names, others};
}

bool ZInstallRecord::HasInstalled(const ZString& path, const ZString& version, const ZStringArray& plugins,
    const ZInstallTarget& target, std::set<ZString>* notes)
{
    if (IsGone(path))
        return false;
    bool isAsWanted = false;
    Attempt("Read record", [&] {
        ZInstallRecord record(path);
        record.Load();
        ZXmlItem& script = record.m_script;
        UpdateSelectedComponentsAndPaths(script, target);
        const ZInstallPlan plan = PlanPackage(script, plugins);
        record.TakeNames(plan);
        // These may have done their work, such as the setup of something else.
        std::set<ZString> programs;
        for (const ZPackageProgram& program : GetPrograms(script, plugins, plan))
            programs.insert(program.path);
        const bool isInstalledForGood = IsInstalledForGood(script);
        const bool hasAll = std::ranges::all_of(plan, [&](const ZInstallStep& step) {
            if (step.kind != Kind::WriteFile)
                return true;
            if (!LeadsToOthers(step))
                return record.HasVersion(step.path, version)
                    && (isInstalledForGood || programs.contains(step.path) || IsLeftToUser(step) || !IsGone(step.path));
            if (notes && !GetMark(*step.item).MatchesStatus(step.path))
                notes->insert(DescribeOthers(step.GetPlace()));
            return true;
        });
        if (!hasAll)
            return;
        Unwanted unwanted = record.FindUnwanted(plugins, target);
        isAsWanted = unwanted.removal.empty();
        if (notes)
            notes->merge(unwanted.notes);
    });
    return isAsWanted;
}

bool ZInstallRecord::HasVersion(const ZString& path, const ZString& version) const
{
    const auto file = m_files.find(path);
    return file != m_files.end() && file->second.version == version && !version.IsEmpty();
}

// --- What is ours ---

bool ZInstallRecord::HasWritten(const ZString& path) const
{
    const auto file = m_files.find(path);
    if (file == m_files.end())
        return false;
    std::vector<ZFileMark>& marks = file->second.marks;
    // If one fits by its time, the file needn't be read for another.
    const bool isUnchanged = marks.empty()
        ? !IsGone(path) && !ZFile::IsFolder(path)
        : std::ranges::any_of(marks, [&](const ZFileMark& mark) { return mark.MatchesStatus(path); })
            || std::ranges::any_of(marks, [&](ZFileMark& mark) { return mark.Recognize(path); });
    return isUnchanged && !IsOthers(path);
}

bool ZInstallRecord::IsOurs(const ZString& place) const
{
    if (HasWritten(place))
        return true;
    if (IsOthers(place))
        return false;
    const auto isOurs = [this](const ZString& path) {
        return HasWritten(path)
            || std::ranges::any_of(GetOthers(), [&](const ZInstallRecord& other) { return other.HasWritten(path); });
    };
    if (ZFile::IsFolder(place) && !IsBundleName(place)) {
        // Only the folder is read in an attempt: a check that closing has ended must not pass for an answer.
        ZStringArray files;
        const auto add = [&](const ZString& path, bool isFolder) {
            if (!isFolder)
                files.push_back(path);
        };
        return Attempt("Read folder", [&] {
            ZFile::WalkTree(place, add);
        }) && std::ranges::all_of(files, [&](const ZString& path) {
            return isOurs(path) && !MayHoldUsersPresets(MakeRemovalStep(Kind::DeleteFile, GetDirectory(place), path));
        });
    }
    ZStringArray files = FindFiles(place);
    if (files.empty())
        for (const ZInstallRecord& other : GetOthers())
            if (files.empty())
                files = other.FindFiles(place);
    return !files.empty() && std::ranges::all_of(files, isOurs);
}

// Those on record that are the place or lie in it, and are there.
ZStringArray ZInstallRecord::FindFiles(const ZString& place) const
{
    ZStringArray files;
    if (m_files.contains(place))
        files.push_back(place);
    const ZString prefix = place + u'/';
    for (auto file = m_files.lower_bound(prefix); file != m_files.end() && file->first.StartsWith(prefix); ++file)
        files.push_back(file->first);
    std::erase_if(files, [](const ZString& path) { return IsGone(path) || ZFile::IsFolder(path); });
    return files;
}

const std::vector<ZInstallRecord>& ZInstallRecord::GetOthers() const
{
    if (m_others)
        return *m_others;
    m_others.emplace();
    for (const ZString& path : ZFile::GetFileList(GetDirectory(m_path), {}, {}))
        if (HasExtension(path, u"state") && path != m_path)
            Attempt("Read record", [&] {
                ZInstallRecord other(path);
                other.Load();
                m_others->push_back(std::move(other));
            });
    return *m_others;
}

// A file may have moved to another package.
bool ZInstallRecord::IsInOtherPackage(const ZString& path) const
{
    return std::ranges::any_of(GetOthers(), [&](const ZInstallRecord& other) { return other.m_files.contains(path); });
}

ZString ZInstallRecord::FindProblem(const ZInstallStep& step) const
{
    if (const auto folder = m_folders.find(step.root); folder != m_folders.end()) {
        const auto [problem, isNew] = m_problems.try_emplace(step.root);
        if (isNew)
            problem->second = folder->second.folder.GetProblem();
        if (!problem->second.IsEmpty())
            return problem->second;
    }
    const ZString link = FindDeadLink(step.path);
    if (link.IsEmpty())
        return {};
    const auto below = m_files.lower_bound(link + u'/');
    const bool isOnRecord = m_files.contains(link) || (below != m_files.end() && below->first.StartsWith(link + u'/'));
    return isOnRecord || IsOnlyMerged(step) ? DescribeOutOfReach(link) : ZString();
}

// --- Removal ---

void ZInstallRecord::TakeNames(const ZInstallPlan& plan)
{
    std::set<ZString> names;
    for (const ZInstallStep& step : plan)
        names.insert(step.root);
    for (const auto& [root, folder] : std::map(m_folders)) {
        if (names.contains(root))
            continue;
        const auto name = std::ranges::find_if(names, [&](const ZString& known) { return ZFile::IsSame(known, root); });
        if (name == names.end()) {
            names.insert(root);
            continue;
        }
        m_folders.erase(root);
        m_folders.insert({*name, {ZRecordedFolder(*name), folder.isOurs}});
        for (auto& [path, file] : std::map(m_files)) {
            if (file.root != root)
                continue;
            m_files.erase(path);
            File& renamed = m_files[*name + path.Mid(root.Length())];
            file.marks.insert(file.marks.end(), renamed.marks.begin(), renamed.marks.end());
            file.root = *name;
            renamed = file;
        }
    }
}

// Files first, then the folders of bundles, then all other folders; inner folders before outer ones.
ZInstallPlan ZInstallRecord::PlanRemoval(const Wants& wants) const
{
    ZInstallPlan plan;
    std::map<ZString, ZString> folders;
    for (const auto& [path, file] : m_files) {
        ZInstallStep step = MakeRemovalStep(Kind::DeleteFile, file.root, path);
        if (file.stays || !wants(step))
            continue;
        plan.push_back(std::move(step));
        for (ZString folder = GetDirectory(path); folder.Length() > file.root.Length(); folder = GetDirectory(folder))
            folders.emplace(folder, file.root);
        if (m_folders.at(file.root).isOurs)
            folders.emplace(file.root, file.root);
    }
    for (const bool isInBundle : {true, false})
        for (auto folder = folders.rbegin(); folder != folders.rend(); ++folder)
            if (ZInstallStep step = MakeRemovalStep(Kind::RemoveFolder, folder->second, folder->first);
                step.bundle.IsEmpty() != isInBundle)
                plan.push_back(std::move(step));
    return plan;
}

ZInstallRecord::Wants ZInstallRecord::MakeFormerFilter(
    const ZStringArray& plugins, ZInstallTarget target, std::set<ZString>& notes) const
{
    // Without a folder for VST plug-ins, theirs would count as a former one.
    if (!IsPluginPackage(m_script) || target.vstFolder.IsEmpty())
        return [](const ZInstallStep&) { return false; };
    const auto getName = [](const ZInstallStep& step) { return step.GetPlace().Mid(step.root.Length()); };
    std::multimap<ZString, ZString> installed;
    std::set<ZString> others;
    for (const ZInstallStep& step : PlanPackage(m_script, plugins)) {
        if (step.kind == Kind::WriteFile)
            installed.emplace(getName(step), step.GetPlace());
        if (LeadsToOthers(step))
            others.insert(getName(step));
    }
    // A format that is switched off stays where it is, and two may share a folder.
    target.formats = {};
    ZXmlItem script = m_script;
    UpdateSelectedComponentsAndPaths(script, target);
    std::set<ZString> wanted;
    for (const ZInstallStep& step : PlanPackage(script, plugins))
        wanted.insert(step.GetPlace());
    return [=, &notes](const ZInstallStep& step) {
        const auto [first, last] = installed.equal_range(getName(step));
        // A link that the user has left in a former folder may lead to the new copy.
        if (first == last || wanted.contains(step.GetPlace())
            || std::any_of(first, last, [&](const auto& item) { return ZFile::IsSame(item.second, step.GetPlace()); }))
            return false;
        if (!others.contains(getName(step)))
            return true;
        if (!IsGone(step.path))
            notes.insert(ZFormat("The chosen folder has another user's plugins. Your own copies in \"{0}\" stay, and "
                                 "aren't updated.",
                step.root));
        return false;
    };
}

// What is missing may have a draft.
ZInstallRecord::Wants ZInstallRecord::MakeLeftOverFilter() const
{
    return [this, installed = ZPluginFilter(m_script, m_installed.plugins.GetFileNames())](const ZInstallStep& step) {
        return m_files.at(step.path).version.IsEmpty() && !installed.Wants(step)
            && (HasWritten(step.path) || (IsGone(step.path) && FindProblem(step).IsEmpty()))
            && !IsInOtherPackage(step.path);
    };
}

ZInstallRecord::Unwanted ZInstallRecord::FindUnwanted(
    const ZStringArray& plugins, const ZInstallTarget& target, bool hasAll) const
{
    Unwanted unwanted;
    const Wants isFormer = MakeFormerFilter(plugins, target, unwanted.notes);
    const Wants isLeftOver = MakeLeftOverFilter();
    unwanted.removal
        = PlanRemoval([&](const ZInstallStep& step) { return (hasAll && isFormer(step)) || isLeftOver(step); });
    std::erase_if(unwanted.removal, [&](const ZInstallStep& step) {
        const ZString problem = FindProblem(step);
        if (problem.IsEmpty())
            return false;
        if (step.kind != Kind::DeleteFile)
            return true;
        unwanted.filesOutOfReach.push_back(step.path);
        if (!m_files.at(step.path).version.IsEmpty())
            unwanted.notes.insert(problem + " The next installation of plugins then removes the former copies there.");
        return true;
    });
    return unwanted;
}

void ZInstallRecord::RemovePlugins(const ZPackageJob& job, const Wants& wants)
{
    ZStringArray left;
    for (const ZInstallStep& step : PlanRemoval(wants))
        if (step.kind == Kind::DeleteFile && !IsOnlyMerged(step) && !IsGone(step.path) && FindProblem(step).IsEmpty())
            left.push_back(step.GetRelativePath());
    for (const ZString& name : FindPluginsWithout(left))
        if (job.removesAll || job.plugins.contains(name))
            m_installed.plugins.erase(name);
    if (m_installed.plugins.empty() && left.empty())
        m_installed.version = {};
}

// --- Installation ---

// What is obsolete goes last: an update that fails, as on a full disk, then takes nothing from a bundle that is changed
// in place. Only what is in the way of something new goes first.
void ZInstallRecord::AddCleanup(
    ZInstallPlan& installation, const std::set<ZString>& dropped, const std::set<ZString>& left)
{
    // A removal leaves them, but the package itself takes them back.
    for (const ZString& path : dropped)
        if (const auto file = m_files.find(path); file != m_files.end() && !IsInOtherPackage(path))
            file->second.stays = false;
    std::set<ZString> written, neededFolders, bundles;
    // On some disks, names that differ only in case are one.
    std::set<ZString, ZNameLess> files, folders;
    ZInstallPlan formerFolders;
    for (const ZInstallStep& step : installation) {
        const bool isFile = step.kind == Kind::WriteFile;
        if (isFile) {
            written.insert(step.path);
            files.insert(step.path);
            if (ZFile::IsFolder(step.path))
                formerFolders.push_back(MakeRemovalStep(Kind::RemoveFolder, step.root, step.path));
        }
        neededFolders.insert(step.root);
        for (ZString folder = isFile ? GetDirectory(step.path) : step.path;
            folder.Length() > step.root.Length() && neededFolders.insert(folder).second; folder = GetDirectory(folder))
            folders.insert(folder);
        if (!step.bundle.IsEmpty())
            bundles.insert(step.bundle);
    }
    const auto isInTheWay = [&](const ZInstallStep& step) {
        bool isBelowFile = false;
        for (ZString path = step.path; path.Length() > step.root.Length(); path = GetDirectory(path))
            isBelowFile |= files.contains(path);
        return isBelowFile || folders.contains(step.path);
    };
    const auto isObsolete = [&](const ZInstallStep& step) {
        return !written.contains(step.path) && !left.contains(step.path)
            && (bundles.contains(step.bundle) || dropped.contains(step.path) || isInTheWay(step))
            && HasWritten(step.path) && !IsInOtherPackage(step.path);
    };
    ZInstallPlan plan;
    const auto addCleanup = [&](bool comesFirst) {
        for (ZInstallStep& step :
            PlanRemoval([&](const ZInstallStep& file) { return isObsolete(file) && isInTheWay(file) == comesFirst; }))
            if (step.kind == Kind::DeleteFile || !neededFolders.contains(step.path))
                plan.push_back(std::move(step));
    };
    addCleanup(true);
    plan.insert(plan.end(), formerFolders.begin(), formerFolders.end());
    plan.insert(plan.end(), installation.begin(), installation.end());
    addCleanup(false);
    installation = std::move(plan);
}

void ZInstallRecord::Begin(
    const ZXmlItem& script, const ZInstallPlan& installation, const ZString& version, const ZInstallTarget& target)
{
    SetScript(script);
    for (const ZInstallStep& step : installation) {
        // Another package may have made it.
        const auto isOurs = [&](const ZInstallRecord& other) {
            const auto folder = other.m_folders.find(step.root);
            return folder != other.m_folders.end() && folder->second.isOurs;
        };
        if (!m_folders.contains(step.root))
            m_folders.insert({step.root,
                {ZRecordedFolder(step.root),
                    script.GetAttributeBool("createpath", true)
                        && (IsGone(step.root) || target.Owns(step.root) || std::ranges::any_of(GetOthers(), isOurs))}});
        if (step.kind != Kind::WriteFile || HasVersion(step.path, version))
            continue;
        File& file = m_files[step.path];
        file.root = step.root;
        file.stays = step.stays;
        file.version = {};
        // Only one of the marks of an installation that was interrupted can be right.
        std::erase_if(file.marks, [&](const ZFileMark& mark) { return !mark.MatchesStatus(step.path); });
        // Otherwise a changed setting would make the whole bundle the user's.
        if (IsStateFile(step.path) || (IsLeftToUser(step) && !step.bundle.IsEmpty()))
            file.marks.clear();
        else
            file.marks.push_back(GetMark(*step.item));
    }
}

void ZInstallRecord::AddPlugins(const ZPackageJob& job, const ZStringArray& lacking)
{
    m_installed.version = job.version;
    const std::set<ZString> missing(lacking.begin(), lacking.end());
    for (const auto& [name, files] : job.plugins)
        if (!std::ranges::all_of(files, [&](const ZString& file) { return missing.contains(file); }))
            // A removal also takes the parts that only former versions had.
            AddNames(m_installed.plugins[name], files);
        else if (job.separatePlugins.contains(name))
            m_installed.plugins[name].clear();
}

void ZInstallRecord::SetVersion(const ZString& path, const ZString& version, const ZFileMark* mark)
{
    File& file = m_files.at(path);
    file.version = version;
    if (mark && !file.marks.empty())
        file.marks = {*mark};
}
