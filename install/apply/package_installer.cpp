#include "install/apply/package_installer.h"
#include "data/file/file.h"
#include "data/file/room.h"
#include "data/file/system_path.h"
#include "data/package/package.h"
#include "foundation/text/exception.h"
#include "foundation/text/fold.h"
#include "foundation/text/format.h"
#include "install/apply/file_status.h"
#include "install/apply/install_record.h"
#include "install/apply/once_only.h"
#include "install/apply/package_programs.h"
#include "install/apply/tree_installer.h"
#include "install/apply/users_files.h"
#include "runtime/log.h"
#include <algorithm>
#include <set>

using Kind = ZInstallStep::Kind;

namespace {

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

// --- One package ---

void LogChoices(const ZXmlItem& script, const ZPackageJob& job, const ZPluginFormats& formats)
{
    WriteToLog("  UpdateSelectedComponentsAndPaths");
    WriteToLog(ZFormat("  VST Enabled: {0}", int(formats.vst)));
    WriteToLog(ZFormat("  VST3 Enabled: {0}", int(formats.vst3)));
    if (!script.GetAttributeBool("detectitems"))
        return;
    WriteToLog("   Items enabled to : " + Join(job.plugins.GetFileNames(), u";"));
    WriteToLog("   Detect items postfix : " + script.GetAttributeText("detectitemspostfix"));
}

void Append(ZStringArray& list, const ZStringArray& more)
{
    list.insert(list.end(), more.begin(), more.end());
}

// The bundles and single programs with a file that the plan deals with and that is there.
std::set<ZString> FindPrograms(const ZInstallPlan& plan)
{
    std::set<ZString> programs;
    for (const ZInstallStep& step : plan)
        if (step.IsProgram() && !IsGone(step.path))
            programs.insert(step.GetPlace());
    return programs;
}

// Takes what isn't ours any more out of the plan and off the record, and tells the user of it.
void LeaveForeignFiles(ZInstallPlan& plan, ZInstallRecord& record, ZStringArray& notes)
{
    std::map<ZString, bool> places;
    std::erase_if(plan, [&](const ZInstallStep& step) {
        if (step.kind != Kind::DeleteFile || MayHoldUsersPresets(step) || IsGone(step.path))
            return false;
        const ZString& place = step.GetPlace();
        const auto [isOurs, isNew] = places.try_emplace(place);
        if (isNew) {
            isOurs->second = record.IsOurs(place);
            if (!isOurs->second)
                notes.push_back(IsOthers(place)
                        ? DescribeOthers(place)
                        : ZFormat("\"{0}\" has been replaced since it was installed, and stays.", place));
        }
        // Another package may have replaced the file.
        const bool isForeign = !isOurs->second || !record.HasWritten(step.path);
        if (isForeign)
            record.Forget(step.path);
        return isForeign;
    });
}

// What another user has installed in a shared folder was never on record, and is still there.
void NameOthersPlugins(const ZXmlItem& script, const ZPluginFiles& plugins, ZStringArray& notes)
{
    std::set<ZString> places;
    Attempt("Plan package", [&] {
        for (const ZInstallStep& step : PlanPackage(script, plugins.GetFileNames()))
            if (LeadsToOthers(step))
                places.insert(step.GetPlace());
    });
    for (const ZString& place : places)
        if (const ZString note = DescribeOthers(place); std::ranges::find(notes, note) == notes.end())
            notes.push_back(note);
}

// The record knows only the folders in which there is a file. Those that aren't empty yet stay until they are.
ZInstallPlan PlanFolderRemoval(const ZXmlItem& script, const ZPluginFiles& plugins)
{
    ZInstallPlan folders;
    Attempt("Plan package", [&] {
        for (const ZInstallStep& step : PlanPackage(script, plugins.GetFileNames()))
            if (step.kind == Kind::CreateFolder && step.path != step.root && step.bundle.IsEmpty() && !step.stays)
                folders.push_back(MakeRemovalStep(Kind::RemoveFolder, step.root, step.path));
    });
    std::ranges::reverse(folders);
    return folders;
}

// Whatever can't be removed stays on record. Throws for it, after all the rest. What is out of reach loses its version,
// as if it were left over from an installation that was killed: so the next one removes it.
void Remove(ZInstallRecord& record, ZInstallPlan plan, const ZPackageJob& job, ZDialogs& dialogs,
    DownloadProgress& progress, ZPackageResult& result)
{
    // With the names of the programs.
    std::map<ZString, std::set<ZString>> problems;
    std::erase_if(plan, [&](const ZInstallStep& step) {
        const ZString problem = IsOnlyMerged(step) ? ZString() : record.FindProblem(step);
        if (!problem.IsEmpty() && step.kind == Kind::DeleteFile) {
            record.SetVersion(step.path, {}, nullptr);
            std::set<ZString>& programs = problems[problem];
            if (step.IsProgram())
                programs.insert(GetFileName(step.GetPlace()));
        }
        return !problem.IsEmpty();
    });
    ZStringArray failures;
    for (const auto& [problem, programs] : problems)
        failures.push_back(programs.empty()
                ? problem
                : ZFormat(
                      "{0} The next installation of plugins, or \"Uninstall all\", then removes what is still there: "
                      "{1}.",
                      problem, Join(ZStringArray(programs.begin(), programs.end()), u", ")));
    LeaveForeignFiles(plan, record, result.notes);
    const std::set<ZString> programs = FindPrograms(plan);
    bool isDone = true;
    try {
        ZTreeInstaller(nullptr, job, dialogs, progress).InstallTree(plan);
    } catch (const ZException& exception) {
        failures.push_back(exception.GetMessage());
        isDone = false;
    }
    for (const ZInstallStep& step : plan)
        if (step.kind == Kind::DeleteFile
            && (isDone || (IsGone(step.GetPlace()) && !ZBundleDraft::HasRemains(step.bundle))))
            record.Forget(step.path);
    record.Save();
    for (const ZString& program : programs) {
        if (IsGone(program))
            result.removed.push_back(program);
        else if (isDone)
            result.notes.push_back(ZFormat("\"{0}\" holds other files, too, and stays.", program));
    }
    if (!failures.empty())
        throw ZException(Join(failures, u"\n"));
}

// Presets may be on a drive that is away, which holds up nothing else: they are left out. A folder that seems empty
// would get the files on another drive, and its own would stay behind. Gives the preset files that lack new ones.
std::set<ZString> CheckReach(ZInstallPlan& plan, const ZInstallRecord& record, const ZPackageJob& job,
    const ZInstallTarget& target, ZPackageResult& result)
{
    std::set<ZString> unmerged, problems;
    std::erase_if(plan, [&](const ZInstallStep& step) {
        const ZString problem = record.FindProblem(step);
        if (problem.IsEmpty() || step.kind != Kind::WriteFile)
            return !problem.IsEmpty();
        if (!IsOnlyMerged(step)) {
            problems.insert(step.root == target.vstFolder
                    ? problem + " Or choose another folder for VST plugins in Settings."
                    : problem);
        } else if (job.repairs || !step.hasVersion) {
            unmerged.insert(step.path);
            result.failures.push_back(DescribeUnmerged(step.path, problem));
        }
        return true;
    });
    if (!problems.empty())
        throw ZException(Join(ZStringArray(problems.begin(), problems.end()), u"\n"));
    return unmerged;
}

// Presets that are merged into a file don't count.
std::vector<ZNewFile> FindNewFiles(const ZInstallPlan& plan, const ZPackageJob& job)
{
    std::vector<ZNewFile> files;
    for (const ZInstallStep& step : plan) {
        if (step.kind != Kind::WriteFile)
            continue;
        const bool isThere = step.hasVersion && !job.repairs && GetMark(*step.item).MatchesStatus(step.path);
        if (IsGone(step.path) || (ReplacesFile(step) && !isThere))
            files.push_back({step.path, step.item->GetAttributeInt64("filesize"), step.IsProgram()});
    }
    return files;
}

// --- The installation ---

void RunScript(const ZPackage& package, ZInstallPlan plan, const ZPackageJob& job, const ZInstallTarget& target,
    ZDialogs& dialogs, DownloadProgress& progress, ZPackageResult& result)
{
    const std::vector<ZPackageProgram> programs = GetPrograms(package, job.plugins.GetFileNames(), plan);
    const auto takePaths = [&](Kind kind) {
        std::set<ZString> paths;
        std::erase_if(
            plan, [&](const ZInstallStep& step) { return step.kind == kind && (paths.insert(step.path), true); });
        return paths;
    };
    // A package deletes only what an earlier version of it has brought.
    const std::set<ZString> dropped = takePaths(Kind::DeleteFile);
    const std::set<ZString> left = takePaths(Kind::LeaveFile);
    ZInstallRecord record = ZInstallRecord::OpenForInstallation(job.statePath);
    record.TakeNames(plan);
    for (ZInstallStep& step : plan)
        step.hasVersion = record.HasVersion(step.path, job.version);
    std::set<ZString> ignored;
    ZUsersFiles usersFiles;
    const bool isInstalledForGood = IsInstalledForGood(package);
    if (!isInstalledForGood) {
        ignored = CheckReach(plan, record, job, target, result);
        // A killed installation may have left as much as this one needs, also where another user's plug-in is by now.
        for (const ZInstallStep& step : plan)
            Attempt("Delete draft", [&] { ZBundleDraft::DeleteRemains(step.bundle); });
        result.notes = LeaveToOthers(plan, package);
        RequireRoom(FindNewFiles(plan, job), "the new files");
        usersFiles.MakeRoom(plan, record, package);
        // Planned before the record lists the new files, and saved before the first of them, so that whatever happens
        // can be taken back.
        record.AddCleanup(plan, dropped, left);
    }
    record.Begin(package, plan, job.version, target);
    record.Save();

    WriteToLog("Performing installation");
    std::map<ZString, ZFileMark> written;
    if (isInstalledForGood) {
        WriteToLog("    It has been installed before, and once is enough.");
    } else {
        ZTreeInstaller installer(&package, job, dialogs, progress);
        installer.onAnswered = [&] { usersFiles.MakeRoom(plan, record, package); };
        // What merely looks like the package's program is never started.
        for (const ZPackageProgram& program : programs)
            installer.Enforce(program.path);
        try {
            installer.InstallTree(plan);
            for (const ZPackageProgram& program : programs)
                if (installer.HasWritten(program.path))
                    StartProgram(program, progress);
        } catch (const ZException& exception) {
            ZStringArray messages = {exception.GetMessage()};
            Append(messages, usersFiles.Describe());
            throw ZException(Join(messages, u"\n"), exception.GetCode());
        }
        SyncToDisk(package);
        RememberComponent(package);
        ignored.insert(installer.GetIgnored().begin(), installer.GetIgnored().end());
        Append(result.failures, installer.GetUnwritten());
        written = installer.GetWritten();
    }
    result.hasWritten = !written.empty();
    ZInstallPlan changed;
    for (const ZInstallStep& step : plan) {
        const auto mark = written.find(step.path);
        if (step.kind == Kind::DeleteFile
            && (result.failures.empty() || IsGone(step.path) || MayHoldUsersPresets(step)))
            record.Forget(step.path);
        else if (step.kind == Kind::WriteFile && !ignored.contains(step.path))
            record.SetVersion(step.path, job.version, mark == written.end() ? nullptr : &mark->second);
        if (mark != written.end())
            changed.push_back(step);
    }
    const std::set<ZString> places = FindPrograms(changed);
    result.installed.assign(places.begin(), places.end());
    record.AddPlugins(job, result.lacking);
    record.Save();

    Append(result.notes, usersFiles.Describe());
    try {
        ZInstallRecord::Unwanted unwanted = record.FindUnwanted(job.plugins.GetFileNames(), target, ignored.empty());
        Append(result.notes, {unwanted.notes.begin(), unwanted.notes.end()});
        // Without a version, the user is told only once: the drive may be gone for good.
        for (const ZString& path : unwanted.filesOutOfReach)
            record.SetVersion(path, {}, nullptr);
        if (!unwanted.filesOutOfReach.empty())
            record.Save();
        if (!unwanted.removal.empty())
            Remove(record, std::move(unwanted.removal), job, dialogs, progress, result);
    } catch (const ZException& exception) {
        // The package is installed all the same.
        result.failures.push_back("A copy that is no longer wanted could not be removed: " + exception.GetMessage());
    }
}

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
    if (package.GetAttributeBool("detectitems") && !package.HasAttribute(PluginNames))
        package.SetAttribute(PluginNames, Join(job.pluginNames, u";"));
    LogChoices(package, job, target.formats);
    UpdateSelectedComponentsAndPaths(package, target);
    ZInstallPlan plan = PlanPackage(package, job.plugins.GetFileNames());
    ZPackageResult result;
    ZStringArray files;
    for (const ZInstallStep& step : plan)
        if (step.kind == Kind::WriteFile || (step.kind == Kind::LeaveFile && !IsGone(step.path)))
            files.push_back(step.GetRelativePath());
    result.lacking = ZPluginFilter(package, job.plugins.GetFileNames()).FindLacking(files);
    RunScript(package, std::move(plan), job, target, dialogs, progress, result);
    progress.Report(ZFormat("Package {0} installed successfully.", name), job.progressEnd);
    WriteToLog("  success");
    progress.Report(ZFormat("Installation of {0} package finished successfully.", job.packagePath));
    return result;
}

ZPackageResult UninstallPackage(const ZPackageJob& job, ZDialogs& dialogs, DownloadProgress& progress)
{
    const ZString name = GetFileTitle(job.statePath);
    WriteToLog("\nSTARTING UNINSTALL FOR ITEM " + name);
    WriteToLog("  UNINSTALLING package " + name);
    progress.Report(ZFormat("Uninstalling package {0}...", name));
    ZInstallRecord record = ZInstallRecord::OpenForRemoval(job.statePath);
    const ZPluginFilter filter = record.MakeFilter(job.plugins);
    const ZPluginFiles plugins = job.removesAll ? record.GetInstalled().plugins : job.plugins;
    ZPackageResult result;
    const auto wants = [&](const ZInstallStep& step) { return job.removesAll || filter.Wants(step); };
    try {
        ZInstallPlan plan = PlanFolderRemoval(record.GetScript(), plugins);
        const ZInstallPlan files = record.PlanRemoval(wants);
        plan.insert(plan.end(), files.begin(), files.end());
        Remove(record, std::move(plan), job, dialogs, progress, result);
    } catch (const ZException& exception) {
        result.failures.push_back(exception.GetMessage());
    }
    NameOthersPlugins(record.GetScript(), plugins, result.notes);
    record.RemovePlugins(job, wants);
    record.Save();
    if (!result.failures.empty())
        return result;
    progress.Report(ZFormat("Package {0} uninstalled successfully.", name), job.progressEnd);
    WriteToLog("  success");
    progress.Report(ZFormat("Uninstallation of {0} package finished successfully.", name));
    return result;
}
