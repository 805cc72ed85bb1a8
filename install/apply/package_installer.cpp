#include "install/apply/package_installer.h"
#include "data/file/file.h"
#include "data/package/package.h"
#include "data/file/safe_path.h"
#include "data/file/system_path.h"
#include "data/tree/tree_file.h"
#include "foundation/text/exception.h"
#include "foundation/text/fold.h"
#include "foundation/text/format.h"
#include "foundation/text/name_map.h"
#include "install/apply/tree_installer.h"
#include "platform/error.h"
#include "platform/process.h"
#include "runtime/folders.h"
#include "runtime/log.h"
#include <algorithm>
#include "install/apply/install_record.h"

using Kind = ZInstallStep::Kind;

namespace {

// --- Components that are installed once ---

ZString GetOnceKey(const ZXmlItem& script)
{
    ZString name = script.GetAttributeText("name");
    name.KeepAlphanumeric();
    return script.GetAttributeBool("onlyonce") && script.GetAttributeBool("enabled") ? name : ZString();
}

ZXmlItem LoadOnceRecord()
{
    ZXmlItem record;
    Attempt("Load components", [&] { record.LoadFromFile(GetDataPath_File_User("InstallerComponents.xml")); });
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
    ZXmlItem record = LoadOnceRecord();
    record.SetAttribute(key, 1);
    Attempt("Save components", [&] { SaveXmlToFile(record, GetDataPath_File_User("InstallerComponents.xml")); });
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

// --- Files of former versions ---

// Whatever the destination has already stays, in both places.
void MoveWithoutReplacing(const ZString& source, const ZString& destination)
{
    if (!ZFile::IsFolder(source) || !ZFile::IsFolder(destination))
        return ZFile::Rename(source, destination);
    if (ZFile::IsSame(source, destination))
        return;
    for (const ZFileEntry& entry : ZFile::GetEntries(source))
        Attempt("Move standard folder",
            [&] { MoveWithoutReplacing(source + u'/' + entry.name, destination + u'/' + entry.name); });
    ZFile::RemoveFolder(source);
}

// Former versions kept presets, styles and impulses beside the folder for our data.
void MoveFormerFiles(const ZInstallPlan& plan)
{
    const ZString folder = GetSystemPath(ZFolder::UserData);
    if (std::ranges::none_of(plan, [&](const ZInstallStep& step) { return step.root == folder; }))
        return;
    const ZString parent = GetDirectory(folder);
    auto move = [&](const ZString& name, const ZString& newName) {
        Attempt("Move preset files", [&] { MoveWithoutReplacing(parent + u'/' + name, folder + u'/' + newName); });
    };
    for (const ZString& name : ZFile::GetFileList(parent, parent, {})) {
        const bool hasPrefix = name.StartsWith(u"z") || name.StartsWith(u"Z");
        if (hasPrefix && (name.FindNoCase(u"presets.xml") > 0 || name.FindNoCase(u"presets.active") > 0))
            move(name, name);
        else if (EqualNoCaseFolded(name, u"RadiRariraripresets.xml"))
            move(name, "Z" + name);
    }
    for (const char* name : {"ZTexturedStyles", "Corvinta IR"})
        move(name, name);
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
    WriteToLog("   Items enabled to : " + Join(job.plugins, u";"));
    WriteToLog("   Detect items postfix : " + script.GetAttributeText("detectitemspostfix"));
}

// The step's path and the folders on the way to it, from inside its bundle.
ZStringArray GetWay(const ZInstallStep& step)
{
    ZStringArray way;
    for (ZString path = step.path; path.Length() > step.bundle.Length(); path = GetDirectory(path))
        way.push_back(path);
    return way;
}

// What bundles lose goes last: an update that fails, as on a full disk, then takes nothing from one that is changed in
// place. Only what is in the way of something new goes first, also when that differs only in case: on some disks the
// two are one file.
ZInstallPlan AddCleanup(const ZInstallPlan& installation, ZInstallPlan cleanup)
{
    std::set<ZString, ZNameLess> files, folders;
    for (const ZInstallStep& step : installation)
        for (const ZString& path : GetWay(step))
            (step.kind == Kind::WriteFile && path == step.path ? files : folders).insert(path);
    const auto isInTheWay = [&](const ZInstallStep& step) {
        return (step.kind == Kind::DeleteFile && folders.contains(step.path))
            || std::ranges::any_of(GetWay(step), [&](const ZString& path) { return files.contains(path); });
    };
    const auto last = std::stable_partition(cleanup.begin(), cleanup.end(), isInTheWay);
    ZInstallPlan plan(cleanup.begin(), last);
    plan.insert(plan.end(), installation.begin(), installation.end());
    plan.insert(plan.end(), last, cleanup.end());
    return plan;
}

void RunScript(const ZPackage& package, ZInstallPlan plan, const ZPackageJob& job, const ZInstallTarget& target,
    ZDialogs& dialogs, DownloadProgress& progress)
{
    const std::vector<Program> programs = GetPrograms(package, plan);
    // Before the first file, so that whatever happens can be taken back.
    ZInstallRecord record = ZInstallRecord::OpenForInstallation(job, package, target);
    record.Save();
    WriteToLog("Performing installation");
    if (IsInstalledForGood(package)) {
        record.SetInstalled(job.version);
        record.Save();
        return WriteToLog("    It has been installed before, and once is enough.");
    }

    MoveFormerFiles(plan);
    const ZInstallPlan cleanup = record.PlanCleanup(plan);
    plan = AddCleanup(plan, cleanup);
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
    record.Forget(cleanup);
    record.SetInstalled(job.version);
    record.Save();
}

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

ZStringArray InstallPackage(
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
    ZInstallPlan plan = PlanPackage(package, job.plugins, false);
    const ZStringArray lacking = ZPluginFilter(package, job.plugins).FindLacking(plan);
    RunScript(package, std::move(plan), job, target, dialogs, progress);
    progress.Report(ZFormat("Package {0} installed sucessfully.", name), job.progressEnd);
    WriteToLog("  success");
    progress.Report(ZFormat("Installation of {0} package finished successfully.", job.packagePath));
    return lacking;
}

void UninstallPackage(
    const ZPackageJob& job, const ZInstallTarget& target, ZDialogs& dialogs, DownloadProgress& progress)
{
    const ZString name = GetFileTitle(job.statePath);
    WriteToLog("\nSTARTING UNINSTALL FOR ITEM " + name);
    WriteToLog("  UNINSTALLING package " + name);
    progress.Report(ZFormat("Uninstalling package {0}...", name));
    ZInstallRecord record = ZInstallRecord::OpenForRemoval(job.statePath, target);
    const ZPluginFilter filter(record.GetScript(), job.plugins);
    const ZInstallPlan plan = record.PlanRemoval(job.removesAll ? nullptr : &filter);
    if (IsInstalledForGood(record.GetScript())) {
        WriteToLog("    Other programs may need it, so it stays.");
    } else {
        MoveFormerFiles(plan);
        ZTreeInstaller(nullptr, job, dialogs, progress).InstallTree(plan);
    }
    record.Forget(plan);
    // The files are gone, even if a full disk leaves them on record.
    Attempt("Save record", [&] { record.Save(); });
    progress.Report(ZFormat("Package {0} uninstalled sucessfully.", name), job.progressEnd);
    WriteToLog("  success");
    progress.Report(ZFormat("Unistallation of {0} package finished successfully.", name));
}
