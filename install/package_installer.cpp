#include "install/package_installer.h"
#include "data/atomic_file.h"
#include "data/file.h"
#include "data/memory_stream.h"
#include "data/package.h"
#include "data/safe_path.h"
#include "data/system_path.h"
#include "data/tree_file.h"
#include "foundation/entities.h"
#include "foundation/exception.h"
#include "foundation/fold.h"
#include "foundation/format.h"
#include "install/install_plan.h"
#include "platform/error.h"
#include "platform/process.h"
#include "runtime/folders.h"
#include "runtime/log.h"
#include <algorithm>
#include <memory>

using Kind = ZInstallStep::Kind;

namespace {

bool IsPresetName(const ZString& path, std::u16string_view part)
{
    return GetFileName(path).FindNoCase(part) >= 0;
}

bool HasExtension(const ZString& path, std::u16string_view extension)
{
    return EqualNoCaseFolded(GetExtension(path), extension);
}

// Carries out a plan.
class Execution {
public:
    // The package is null for a removal.
    Execution(const ZPackage* package, const ZPackageJob& job, ZPresetMerger* presets, ZDialogs& dialogs,
        DownloadProgress& progress)
        : m_package(package)
        , m_job(job)
        , m_presets(presets)
        , m_dialogs(dialogs)
        , m_progress(progress)
    {
    }
    // An unfinished bundle goes.
    ~Execution()
    {
        if (!m_bundle.IsEmpty())
            Guard("Remove bundle", [&] { ZFile::DeleteFolder(m_bundlePart); });
    }

    // The programs are never taken for unchanged.
    void Run(const ZInstallPlan& plan, const ZStringArray& programs = {})
    {
        m_programs = programs;
        // Folders take no time worth showing, and an empty file takes some.
        for (const ZInstallStep& step : plan)
            m_total += GetWeight(step);
        for (const ZInstallStep& step : plan) {
            Do(step);
            m_done += GetWeight(step);
        }
        ReplaceFiles();
    }

    // What could not be deleted is still there: the job isn't done.
    void ThrowFailures() const
    {
        if (!m_failures.empty())
            throw ZException(Join(m_failures, u"\n"));
    }

private:
    static constexpr double FileWeight = 4096;

    static double GetWeight(const ZInstallStep& step)
    {
        if (step.kind == Kind::DeleteFile)
            return FileWeight;
        return step.kind == Kind::WriteFile ? FileWeight + double(step.item->GetAttributeInt64("filesize")) : 0;
    }

    void ShowProgress(const char* what, const ZString& path, int64_t bytes = 0)
    {
        const double done = m_total > 0 ? std::clamp((m_done + double(bytes)) / m_total, 0.0, 1.0) : 0;
        m_progress.Show(what + path, m_job.progressStart + (m_job.progressEnd - m_job.progressStart) * done);
    }

    void Do(const ZInstallStep& step)
    {
        switch (step.kind) {
        case Kind::CreateFolder:
            WriteToLog(ZFormat("DIRECTORY \"{0}\" operation create", step.path));
            TryUntilDone(step.path, [&] { ZFile::CreatePath(GetCurrentPath(step.path)); });
            break;
        case Kind::BeginBundle: BeginBundle(step.path); break;
        case Kind::EndBundle: EndBundle(); break;
        case Kind::WriteFile:
            WriteToLog(ZFormat("FILE \"{0}\" operation create", step.path));
            ShowProgress("Installing ", step.path);
            WriteFile(step);
            break;
        case Kind::DeleteFile:
            WriteToLog(ZFormat("FILE \"{0}\" operation delete", step.path));
            ShowProgress("Uninstalling ", step.path);
            ReplaceFiles();
            DeleteFile(step.path);
            break;
        case Kind::RemoveFolder:
            WriteToLog(ZFormat("DIRECTORY \"{0}\" operation delete", step.path));
            // It may hold what others have put there.
            Guard("Remove folder", [&] {
                DeleteBundlePart(step.path);
                ZFile::RemoveFolder(step.path);
            });
            break;
        }
    }

    // False when the user goes on without it.
    template <class Action> bool TryUntilDone(const ZString& path, Action&& action)
    {
        for (;;) {
            ZString error;
            try {
                action();
                return true;
            } catch (const ZException& exception) {
                error = exception.GetMessage();
            }
            WriteToLog("ERROR: " + error);
            const ZDialogs::Retry answer
                = m_dialogs.AskRetry(ZFormat("<b>Could not rewrite file</b><p><p singleline=1>{0}<p><p>Make sure all "
                                             "applications have been closed. Try "
                                             "switching off your DAW or restarting your computer and trying "
                                             "again.<p><p>Click <cred>Try again</cred> to "
                                             "retry installing the file.<p>Click <cred>Ignore</cred> to continue "
                                             "without installing the file.<p>Click "
                                             "<cred>Cancel</cred> to abort the installation.<p><p>Consider cancelling "
                                             "the installation and running the "
                                             "installer and installation again. You can also try to use the repair "
                                             "installaton function. If it won't "
                                             "help, please contact our support.<p><p><i>Error: {1}",
                    EscapeXmlText(path), EscapeXmlText(error)));
            if (answer == ZDialogs::Retry::Cancel)
                throw ZException("Installation has been cancelled. " + error);
            if (answer == ZDialogs::Retry::Ignore) {
                WriteToLog("    File could NOT been created. Ignoring.");
                return false;
            }
        }
    }

    // --- Bundles ---

    // A new bundle is made complete under a name that hosts don't look at, and then gets its own.
    void BeginBundle(const ZString& path)
    {
        if (ZFile::Exists(path))
            return;
        DeleteBundlePart(path);
        m_bundle = path;
        m_bundlePart = GetBundlePart(path);
    }

    static ZString GetBundlePart(const ZString& path)
    {
        return GetDirectory(path) + "/." + GetFileName(path) + ".part";
    }

    // A run that was killed may have left one.
    static void DeleteBundlePart(const ZString& path)
    {
        if (ZFile::Exists(GetBundlePart(path)))
            ZFile::DeleteFolder(GetBundlePart(path));
    }

    void EndBundle()
    {
        if (m_bundle.IsEmpty())
            return;
        if (ZFile::Exists(m_bundlePart))
            ZFile::Rename(m_bundlePart, m_bundle);
        m_bundle.Clear();
    }

    // Where the file or folder is while its bundle is being made.
    ZString GetCurrentPath(const ZString& path) const
    {
        const bool isInBundle = !m_bundle.IsEmpty() && path.StartsWith(m_bundle);
        return isInBundle ? m_bundlePart + path.Mid(m_bundle.Length()) : path;
    }

    // --- Files ---

    void WriteFile(const ZInstallStep& step)
    {
        const ZXmlItem& item = *step.item;
        ZString path = GetCurrentPath(step.path);
        if (HasExtension(path, u"aaxplugin"))
            path += "/Contents/x64/" + GetFileName(path);
        ZDateTime time;
        if (const ZVariant* text = item.FindAttribute("time"))
            time = ZDateTime::Parse(text->ToText());

        const bool exists = ZFile::Exists(path);
        const bool isDatabase = HasExtension(path, u"presets");
        if (exists && !isDatabase && IsUnchanged(path, item, time)) {
            WriteToLog("    It is there already.");
            return;
        }
        // What the plug-ins write themselves: the package's file is always taken.
        const bool isState = HasExtension(path, u"zActivePreset") || HasExtension(path, u"zDevice")
            || HasExtension(path, u"zTonewright") || HasExtension(path, u"zXXX");
        if (isDatabase || (exists && !isState && IsPresetName(path, u"presets.xml")))
            MergePresets(path, item, time, exists);
        else if (!exists || isState || step.rewritable)
            WriteContent(path, item, time);
    }

    bool IsUnchanged(const ZString& path, const ZXmlItem& item, const ZDateTime& time) const
    {
        return ZFile::GetSize(path) == item.GetAttributeInt64("filesize")
            && ZFile::GetTimes(path).lastWrite.ToSeconds() == time.ToSeconds()
            && std::find(m_programs.begin(), m_programs.end(), path) == m_programs.end();
    }

    void MergePresets(const ZString& path, const ZXmlItem& item, const ZDateTime& time, bool exists)
    {
        if (!m_presets) {
            if (!exists)
                WriteContent(path, item, time);
            return;
        }
        ZMemoryStream content;
        m_package->OpenItem(item)->CopyTo(content);
        TryUntilDone(path, [&] {
            content.Seek(0);
            ZFile::CreatePath(GetDirectory(path));
            m_presets->MergeFile(path, content, time, m_dialogs);
        });
    }

    // Until the new file is complete the old one stays.
    void WriteContent(const ZString& path, const ZXmlItem& item, const ZDateTime& time)
    {
        const bool exists = ZFile::Exists(path);
        std::unique_ptr<ZAtomicFileStream> file;
        const bool isOpen = TryUntilDone(path, [&] {
            ZFile::CreatePath(GetDirectory(path));
            file = std::make_unique<ZAtomicFileStream>(path);
        });
        if (!isOpen)
            return;
        const std::unique_ptr<ZStream> content = m_package->OpenItem(item);
        int64_t written = 0;
        while (const int64_t count = content->Read(m_buffer.data(), int64_t(m_buffer.size()))) {
            file->Write(m_buffer.data(), count);
            written += count;
            ShowProgress("Installing ", path, written);
        }
        file->SetLastWrite(time);
        if (!exists)
            return file->Commit(ZDurability::System);
        m_replacements.push_back(std::move(file));
        m_replacementBytes += written;
        // They are open, and lie on the disk beside the old ones.
        if (m_replacements.size() >= 200 || m_replacementBytes >= 200'000'000)
            ReplaceFiles();
    }

    void ReplaceFiles()
    {
        ZAtomicFileStream::Commit(m_replacements);
        m_replacements.clear();
        m_replacementBytes = 0;
    }

    void DeleteFile(const ZString& path)
    {
        if (IsPresetName(path, u"presets")) {
            WriteToLog("    Not deleting the file, since it is a presets file");
            return;
        }
        try {
            if (HasExtension(path, u"aaxplugin") && ZFile::Exists(path))
                ZFile::DeleteFolder(path);
            else if (ZFile::Exists(path))
                ZFile::Delete(path);
        } catch (const ZException& exception) {
            WriteToLog("ERROR: " + exception.GetMessage());
            m_failures.push_back(exception.GetMessage());
        }
    }

    const ZPackage* m_package;
    const ZPackageJob& m_job;
    ZPresetMerger* m_presets;
    ZDialogs& m_dialogs;
    DownloadProgress& m_progress;

    double m_total = 0;
    double m_done = 0;
    ZStringArray m_programs;
    ZStringArray m_failures;
    // Complete, but not yet in the places of the old files.
    std::vector<std::unique_ptr<ZAtomicFileStream>> m_replacements;
    int64_t m_replacementBytes = 0;
    std::vector<uint8_t> m_buffer = std::vector<uint8_t>(1 << 20);
    // Empty when none is being made.
    ZString m_bundle;
    ZString m_bundlePart;
};

// --- Components that are installed once ---

ZString GetOnceKey(const ZXmlItem& script)
{
    ZString name = script.GetAttributeText("name");
    name.KeepAlphanumeric();
    return script.GetAttributeBool("onlyonce") ? name : ZString();
}

ZXmlItem LoadOnceRecord()
{
    ZXmlItem record;
    Guard("Load components", [&] { record.LoadFromFile(GetDataPath_File_User("InstallerComponents.xml")); });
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
    Guard("Save components", [&] { SaveXmlToFile(record, GetDataPath_File_User("InstallerComponents.xml")); });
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

void Start(const Program& program)
{
    WriteToLog("Executing " + program.path);
    std::vector<std::string> parameters;
    for (const ZString& parameter : program.parameters)
        parameters.push_back(parameter.ToUtf8());
    int exitCode = 0;
    if (int error = platform::StartProgram(
            ToSystemPath(program.path), parameters, &exitCode, ToSystemPath(GetDirectory(program.path))))
        throw ZException(ZFormat("Could not execute file \"{0}\". {1}", program.path, platform::ErrorText(error)));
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

// They lay beside the folder for our data. What that has already is never replaced.
void MoveFormerFiles(const ZInstallPlan& plan)
{
    const ZString folder = GetSystemPath(ZFolder::UserData);
    const bool isUsed = std::any_of(plan.begin(), plan.end(),
        [&](const ZInstallStep& step) { return step.kind == Kind::CreateFolder && step.path == folder; });
    if (!isUsed)
        return;
    const ZString parent = GetDirectory(folder);
    auto move = [&](const ZString& name, const ZString& newName) {
        Guard("Move preset files", [&] { ZFile::Rename(parent + u'/' + name, folder + u'/' + newName); });
    };
    for (const ZString& name : ZFile::GetFileList(parent, parent, {})) {
        const bool hasPrefix = name.StartsWith(u"z") || name.StartsWith(u"Z");
        if (hasPrefix && (name.FindNoCase(u"presets.xml") > 0 || name.FindNoCase(u"presets.active") > 0))
            move(name, name);
        else if (EqualNoCaseFolded(name, u"RadiRariraripresets.xml"))
            move(name, "Z" + name);
    }
    for (const char* name : {"ZTexturedStyles", "Corvinta IR"})
        if (ZFile::Exists(parent + u'/' + name))
            move(name, name);
}

}

void InstallPackage(const ZPackageJob& job, const ZInstallTarget& target, ZDialogs& dialogs, DownloadProgress& progress)
{
    progress.Report(ZFormat("Installing package {0}...", job.packagePath));
    ZPackage package;
    package.Open(job.packagePath);
    const ZString name = GetFileTitle(job.statePath);
    if (EqualNoCaseFolded(name, u"USER_PRESETS_BYPLUGIN")) {
        package.SetAttribute("detectitems", job.plugins.empty() ? 0 : 1);
        if (!job.plugins.empty())
            package.SetAttribute("detectitemsnoMBpostfix", 1);
    }
    ResolveDestinations(package, target, false);
    const ZInstallPlan plan = PlanPackage(package, job.plugins, false);
    const std::vector<Program> programs = GetPrograms(package, plan);
    // Before the first file, so that whatever happens can be taken back.
    ZFile::CreatePath(GetDirectory(job.statePath));
    SaveXmlToFile(package, job.statePath);
    if (IsInstalledForGood(package)) {
        WriteToLog("    It has been installed before, and once is enough.");
        return;
    }

    MoveFormerFiles(plan);
    ZStringArray programPaths;
    for (const Program& program : programs)
        programPaths.push_back(program.path);
    Execution execution(&package, job, target.presets, dialogs, progress);
    execution.Run(plan, programPaths);
    for (const Program& program : programs)
        Start(program);
    SyncToDisk(package);
    execution.ThrowFailures();
    RememberComponent(package);
    progress.Report(ZFormat("Package {0} installed sucessfully.", name), job.progressEnd);
}

void UninstallPackage(
    const ZPackageJob& job, const ZInstallTarget& target, ZDialogs& dialogs, DownloadProgress& progress)
{
    const ZString name = GetFileTitle(job.statePath);
    progress.Report(ZFormat("Uninstalling package {0}...", name));
    ZXmlItem script;
    {
        ZFileStream file(job.statePath);
        script.LoadXmlText(file);
    }
    if (IsInstalledForGood(script)) {
        WriteToLog("    Other programs may need it, so it stays.");
        return;
    }
    ResolveDestinations(script, target, true);
    Execution execution(nullptr, job, nullptr, dialogs, progress);
    execution.Run(PlanPackage(script, job.plugins, true));
    execution.ThrowFailures();
    progress.Report(ZFormat("Package {0} uninstalled sucessfully.", name), job.progressEnd);
}
