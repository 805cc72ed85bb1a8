#include "install/apply/package_installer.h"
#include "data/file/file.h"
#include "data/file/file_stream.h"
#include "data/file/kept_copy.h"
#include "data/file/safe_path.h"
#include "data/file/system_path.h"
#include "data/package/package.h"
#include "data/tree/tree_file.h"
#include "foundation/text/exception.h"
#include "foundation/text/fold.h"
#include "foundation/text/format.h"
#include "install/apply/file_status.h"
#include "install/apply/install_record.h"
#include "install/apply/tree_installer.h"
#include "platform/error.h"
#include "platform/process.h"
#include "runtime/folders.h"
#include "runtime/log.h"
#include <algorithm>
#include <set>

using Kind = ZInstallStep::Kind;

namespace {

// --- Components that are installed once ---

ZString GetOnceKey(const ZXmlItem& script)
{
    ZString name = script.GetAttributeText("name");
    name.KeepAlphanumeric();
    return script.GetAttributeBool("onlyonce") && script.GetAttributeBool("enabled") ? name : ZString();
}

// Throws when the file can't be opened: a new one must not replace it.
ZXmlItem LoadOnceRecord()
{
    ZXmlItem record;
    if (const ZString path = GetDataPath_File_User("InstallerComponents.xml"); !IsGone(path))
        record.LoadFromFile(path);
    record.SetName("InstalledComponents");
    return record;
}

bool IsInstalledForGood(const ZXmlItem& script)
{
    const ZString key = GetOnceKey(script);
    return !key.IsEmpty() && LoadOnceRecord().GetAttributeBool(key);
}

void RememberComponent(const ZXmlItem& script)
{
    const ZString key = GetOnceKey(script);
    if (key.IsEmpty())
        return;
    Attempt("Save components", [&] {
        ZXmlItem record = LoadOnceRecord();
        record.SetAttribute(key, 1);
        SaveXmlToFile(record, GetDataPath_File_User("InstallerComponents.xml"));
    });
}

// --- Programs of a package ---

struct Program {
    ZString path;
    ZStringArray parameters;
};

// Only what the package itself brings is started.
std::vector<Program> GetPrograms(const ZXmlItem& script, const ZInstallPlan& plan)
{
    std::vector<Program> programs;
    if (!script.GetAttributeBool("enabled"))
        return programs;
    for (const ZXmlItem& item : script.SubItems("execute")) {
        Program program{JoinUntrustedPath(script.GetAttribute("currentpath").ToText(), item.GetValue().ToText()), {}};
        const bool isOwn = std::any_of(plan.begin(), plan.end(), [&](const ZInstallStep& step) {
            return step.kind == Kind::WriteFile && step.path == program.path && step.rewritable;
        });
        if (!isOwn)
            throw ZException(ZFormat("The package starts \"{0}\", which it doesn't bring.", program.path),
                ZErrorCode::CorruptContent);
        Split(item.GetAttributeText("params"), u' ', program.parameters);
        programs.push_back(std::move(program));
    }
    return programs;
}

void Start(const Program& program, DownloadProgress& progress)
{
    WriteToLog("Executing " + program.path);
    progress.Show(ZFormat("Waiting for {0}...", program.path), progress.GetStatus().value);
    std::vector<std::string> parameters;
    for (const ZString& parameter : program.parameters)
        parameters.push_back(parameter.ToUtf8());
    int exitCode = 0;
    bool isStopped = false;
    if (int error = platform::StartProgram(ToSystemPath(program.path), parameters, &exitCode,
            ToSystemPath(GetDirectory(program.path)), [&] { return isStopped = progress.IsAbortRequested(); }))
        throw ZException(ZFormat("Could not execute file \"{0}\". {1}", program.path, platform::ErrorText(error)));
    if (isStopped)
        throw ZException(ZFormat("The program \"{0}\" has been stopped.", program.path));
    // Installers have codes of their own for "already there" and "restart".
    WriteToLog(ZFormat("    Its exit code is {0}.", exitCode));
}

// Each folder may be on a disk of its own.
void SyncToDisk(const ZXmlItem& script)
{
    auto sync = [](const ZXmlItem& component) {
        const ZString folder = component.GetAttributeText("currentpath");
        if (component.GetAttributeBool("enabled") && ZFile::Exists(folder))
            ZFile::SyncToDisk(folder);
    };
    sync(script);
    for (const ZXmlItem& copy : script.SubItems("copy"))
        sync(copy);
}

// --- The user's own files ---

// Gives what is in an installation's way, and isn't ours, another name that hosts don't load. What gets no successor
// after all, since the installation has failed or had only to delete it, goes back to its place.
class UsersFiles {
public:
    UsersFiles(const ZInstallRecord& record, const ZPackage& package)
        : m_record(record)
        , m_package(package)
    {
    }
    ~UsersFiles()
    {
        for (const auto& [place, name] : m_kept)
            if (IsGone(place))
                Attempt("Put back", [&] { ZFile::Rename(name, place); });
    }
    UsersFiles(const UsersFiles&) = delete;
    UsersFiles& operator=(const UsersFiles&) = delete;

    // Those that have a successor now.
    ZStringArray Describe() const
    {
        ZStringArray notes;
        for (const auto& [place, name] : m_kept)
            if (!IsGone(place))
                notes.push_back(DescribeKeptFile(place, name));
        return notes;
    }

    // For the steps of one kind, that write or delete files.
    void MakeRoom(const ZInstallPlan& plan, Kind kind)
    {
        std::set<ZString> places;
        for (const ZInstallStep& step : plan) {
            if (step.kind != kind || step.isOthers || places.contains(step.bundle))
                continue;
            const ZString place = m_record.FindForeignPlace(step);
            if (!place.IsEmpty() && !places.contains(place) && !IsWelcome(step, place))
                places.insert(place);
        }
        for (const ZString& place : places) {
            // A file may have gone with its bundle.
            if (IsGone(place))
                continue;
            const ZString name = SetAside(place);
            // The installation may be killed before it can tell.
            WriteToLog(ZFormat("    Keeping \"{0}\" as \"{1}\"", place, name));
            // An older version of ours that the user puts back would be replaced if the record were lost by then.
            ZFileMark::RemoveLabels(name);
            m_kept.emplace_back(place, name);
        }
    }

private:
    bool IsWelcome(const ZInstallStep& step, const ZString& place)
    {
        const bool isItself = place == step.path;
        if (step.kind == Kind::DeleteFile ? MayHoldUsersPresets(step) : isItself && !ReplacesFile(step))
            return true;
        if (step.kind == Kind::WriteFile && !IsLink(place) && HasContent(step.path, m_package, *step.item))
            return true;
        // Packages may have files in common.
        return std::ranges::any_of(
            m_record.GetOthers(), [&](const ZInstallRecord& other) { return other.Owns(place, step); });
    }

    const ZInstallRecord& m_record;
    const ZPackage& m_package;
    std::vector<std::pair<ZString, ZString>> m_kept;
};

ZFileMark GetOthersMark(const ZInstallStep& step)
{
    ZFileMark mark = GetMark(*step.item);
    mark.time = ZFile::GetTimes(step.path).lastWrite.ToSeconds() - ZDateTime::SecondsAt1970;
    mark.isOthers = true;
    return mark;
}

// In a folder that several users share, one may have installed the same plug-in already. His copy serves both, and only
// a whole bundle will do.
void FindOthersFiles(ZInstallPlan& plan, const ZInstallRecord& record, const ZPackage& package)
{
    std::set<ZString> lackingBundles;
    for (ZInstallStep& step : plan) {
        if (step.kind != Kind::WriteFile)
            continue;
        step.isOthers = ReplacesFile(step) && !lackingBundles.contains(step.bundle) && IsOthers(step.path)
            && !record.HasWritten(step.path) && HasContent(step.path, package, *step.item);
        if (!step.isOthers && !step.bundle.IsEmpty())
            lackingBundles.insert(step.bundle);
    }
    for (ZInstallStep& step : plan)
        step.isOthers = step.isOthers && !lackingBundles.contains(step.bundle);
}

// --- One package ---

void LogChoices(const ZXmlItem& script, const ZPackageJob& job, const ZPluginFormats& formats)
{
    WriteToLog("  UpdateSelectedComponentsAndPaths");
    WriteToLog(ZFormat("  VST Enabled: {0}", int(formats.vst)));
    WriteToLog(ZFormat("  VST3 Enabled: {0}", int(formats.vst3)));
    WriteToLog(ZFormat("  AAX Enabled: {0}", int(formats.aax)));
    if (!script.GetAttributeBool("detectitems"))
        return;
    WriteToLog("   Items enabled to : " + Join(job.plugins.GetFileNames(), u";"));
    WriteToLog("   Detect items postfix : " + script.GetAttributeText("detectitemspostfix"));
}

// The bundles and single programs that the plan deals with and that are there.
std::set<ZString> FindPrograms(const ZInstallPlan& plan)
{
    std::set<ZString> programs;
    for (const ZInstallStep& step : plan)
        if (const ZString& place = step.bundle.IsEmpty() ? step.path : step.bundle;
            (!step.bundle.IsEmpty() || HasExtension(place, u"so")) && !IsGone(place))
            programs.insert(place);
    return programs;
}

// Whatever could not be removed stays on record.
void Remove(ZInstallRecord& record, ZInstallPlan plan, const ZPackageJob& job, ZDialogs& dialogs,
    DownloadProgress& progress, ZPackageResult& result)
{
    ZStringArray failures = record.LeaveOutOfReach(plan);
    for (ZString& note : record.LeaveForeignFiles(plan))
        result.notes.push_back(std::move(note));
    const std::set<ZString> programs = FindPrograms(plan);
    try {
        ZTreeInstaller(nullptr, job, dialogs, progress).InstallTree(plan);
    } catch (const ZException& exception) {
        failures.push_back(exception.GetMessage());
        std::erase_if(
            plan, [](const ZInstallStep& step) { return !IsGone(step.path) || ZBundleDraft::HasRemains(step.bundle); });
    }
    record.Forget(plan);
    record.Save();
    if (!failures.empty())
        throw ZException(Join(failures, u"\n"));
    std::ranges::copy_if(programs, std::back_inserter(result.removed), IsGone);
}

// The user's presets may be on a drive that is away, which holds up nothing else. Gives the files that lack new ones.
std::set<ZString> LeavePresetsOutOfReach(
    ZInstallPlan& plan, const ZInstallRecord& record, const ZPackageJob& job, ZPackageResult& result)
{
    std::set<ZString> lacking;
    std::erase_if(plan, [&](const ZInstallStep& step) {
        const ZString problem = IsOnlyMerged(step) ? record.FindProblem(step) : ZString();
        if (!problem.IsEmpty() && step.kind == Kind::WriteFile
            && (job.repairs || !record.HasVersion(step, job.version))) {
            lacking.insert(step.path);
            result.failures.push_back(DescribeUnmerged(step.path, problem));
        }
        return !problem.IsEmpty();
    });
    return lacking;
}

void RunScript(const ZPackage& package, ZInstallPlan plan, const ZPackageJob& job, const ZInstallTarget& target,
    ZDialogs& dialogs, DownloadProgress& progress, ZPackageResult& result)
{
    const std::vector<Program> programs = GetPrograms(package, plan);
    ZInstallRecord record = ZInstallRecord::OpenForInstallation(job, package, target);
    const bool isInstalledForGood = IsInstalledForGood(package);
    // A folder that seems empty would get the files on another drive, and its own would stay behind.
    if (const ZStringArray problems = record.LeaveOutOfReach(plan); !problems.empty())
        throw ZException(Join(problems, u"\n"));
    std::set<ZString> ignored;
    if (!isInstalledForGood)
        ignored = LeavePresetsOutOfReach(plan, record, job, result);
    record.FindInstalledFiles(plan);
    // A package deletes only what an earlier version of it has brought.
    std::erase_if(plan, [&](const ZInstallStep& step) {
        return (step.kind == Kind::DeleteFile || step.kind == Kind::RemoveFolder) && !record.Lists(step.path);
    });
    // A program that has to start must be written.
    if (programs.empty())
        FindOthersFiles(plan, record, package);
    UsersFiles usersFiles(record, package);
    // Before the record lists their places, or a kill would make them ours.
    if (!isInstalledForGood)
        usersFiles.MakeRoom(plan, Kind::WriteFile);
    // Before the first file, so that whatever happens can be taken back.
    record.BeginInstallation(job, package, target);
    for (const ZInstallStep& step : plan)
        if (step.isOthers)
            record.SetMark(step.path, GetOthersMark(step));
    record.Save();
    WriteToLog("Performing installation");
    if (isInstalledForGood) {
        WriteToLog("    It has been installed before, and once is enough.");
        plan.clear();
    } else {
        for (ZInstallStep& step : plan)
            step.hasVersion = record.HasVersion(step, job.version);
        plan = record.AddCleanup(plan);
        usersFiles.MakeRoom(plan, Kind::DeleteFile);
        ZTreeInstaller installer(&package, job, dialogs, progress);
        // What merely looks like the package's program is never started.
        for (const Program& program : programs)
            installer.Enforce(program.path);
        installer.InstallTree(plan);
        for (const Program& program : programs)
            if (installer.HasWritten(program.path))
                Start(program, progress);
        SyncToDisk(package);
        RememberComponent(package);
        ignored.insert(installer.GetIgnored().begin(), installer.GetIgnored().end());
        result.failures.insert(result.failures.end(), installer.GetUnmerged().begin(), installer.GetUnmerged().end());
        for (const auto& [path, mark] : installer.GetWritten())
            record.SetMark(path, mark);
        ZInstallPlan written = plan;
        std::erase_if(written, [&](const ZInstallStep& step) { return !installer.GetWritten().contains(step.path); });
        const std::set<ZString> places = FindPrograms(written);
        result.installed.assign(places.begin(), places.end());
    }
    record.EndInstallation(job, plan, ignored);
    record.AddPlugins(job, result.lacking);
    record.Save();

    // Hosts would go on finding them.
    ZInstallPlan olderCopies = ignored.empty() ? record.PlanOlderCopies(plan, job, target) : ZInstallPlan();
    record.LeaveOutOfReach(olderCopies);
    result.notes = usersFiles.Describe();
    if (!olderCopies.empty())
        Remove(record, std::move(olderCopies), job, dialogs, progress, result);
}

}

ZPluginFiles::ZPluginFiles(std::initializer_list<const char*> names)
{
    for (const char* name : names)
        emplace(name, ZStringArray{name});
}

ZStringArray ZPluginFiles::GetFileNames() const
{
    ZStringArray names;
    for (const auto& [plugin, files] : *this)
        names.insert(names.end(), files.begin(), files.end());
    return names;
}

ZStringArray GetOwnFolders()
{
    const ZString home = GetSystemPath(ZFolder::Home);
    ZStringArray folders = {GetSystemPath(ZFolder::Data), GetSystemPath(ZFolder::UserData),
        ZFile::CombinePath(home, ".vst/Corvinta"), ZFile::CombinePath(home, ".vst3/Corvinta")};
    // What has that name directly in the home folder is the user's, and in the temporary one anybody's.
    for (int32_t i = 0; i < ZFolderCount; ++i) {
        const ZFolder shared = ZFolder(i);
        if (shared == ZFolder::Temporary || shared == ZFolder::OwnTemporary)
            continue;
        if (const ZString path = GetSystemPath(shared); !path.IsEmpty() && path != home)
            folders.push_back(ZFile::CombinePath(path, "Corvinta"));
    }
    return folders;
}

bool ZInstallTarget::Owns(const ZString& path) const
{
    return std::ranges::any_of(
        ownFolders, [&](const ZString& own) { return path == own || path.StartsWith(own + u'/'); });
}

ZPackageResult InstallPackage(
    const ZPackageJob& job, const ZInstallTarget& target, ZDialogs& dialogs, DownloadProgress& progress)
{
    WriteToLog("  INSTALLING package " + job.packagePath);
    progress.Report(ZFormat("Installing package {0}...", job.packagePath));
    ZPackage package;
    package.Open(job.packagePath);
    const ZString name = GetFileTitle(job.statePath);
    if (EqualNoCaseFolded(name, u"USER_PRESETS_BYPLUGIN")) {
        package.SetAttribute("detectitems", job.plugins.empty() ? 0 : 1);
        if (!job.plugins.empty())
            package.SetAttribute("detectitemsnoMBpostfix", 1);
    }
    LogChoices(package, job, target.formats);
    UpdateSelectedComponentsAndPaths(package, target, false);
    ZInstallPlan plan = PlanPackage(package, job.plugins.GetFileNames(), false);
    ZPackageResult result;
    ZStringArray files;
    for (const ZInstallStep& step : plan)
        if (step.kind == Kind::WriteFile)
            files.push_back(step.GetRelativePath());
    result.lacking = ZPluginFilter(package, job.plugins.GetFileNames()).FindLacking(files);
    RunScript(package, std::move(plan), job, target, dialogs, progress, result);
    progress.Report(ZFormat("Package {0} installed successfully.", name), job.progressEnd);
    WriteToLog("  success");
    progress.Report(ZFormat("Installation of {0} package finished successfully.", job.packagePath));
    return result;
}

ZPackageResult UninstallPackage(
    const ZPackageJob& job, const ZInstallTarget& target, ZDialogs& dialogs, DownloadProgress& progress)
{
    const ZString name = GetFileTitle(job.statePath);
    WriteToLog("\nSTARTING UNINSTALL FOR ITEM " + name);
    WriteToLog("  UNINSTALLING package " + name);
    progress.Report(ZFormat("Uninstalling package {0}...", name));
    ZInstallRecord record = ZInstallRecord::OpenForRemoval(job, target);
    ZInstallPlan plan = record.PlanRemoval(job.removesAll ? nullptr : &job.plugins);
    if (IsInstalledForGood(record.GetScript())) {
        WriteToLog("    Other programs may need it, so it stays.");
        record.Forget(std::exchange(plan, {}));
    }
    ZPackageResult result;
    Remove(record, std::move(plan), job, dialogs, progress, result);
    record.RemovePlugins(job);
    record.Save();
    progress.Report(ZFormat("Package {0} uninstalled successfully.", name), job.progressEnd);
    WriteToLog("  success");
    progress.Report(ZFormat("Uninstallation of {0} package finished successfully.", name));
    return result;
}
