#include "install/apply/tree_installer.h"
#include "data/file/file.h"
#include "data/file/system_path.h"
#include "data/package/package.h"
#include "data/stream/memory_stream.h"
#include "foundation/text/entities.h"
#include "foundation/text/exception.h"
#include "foundation/text/fold.h"
#include "foundation/text/format.h"
#include "install/apply/file_status.h"
#include "install/apply/preset_file_merger.h"
#include "runtime/folders.h"
#include "runtime/log.h"
#include <algorithm>
#include <set>

using Kind = ZInstallStep::Kind;

ZString DescribeUnmerged(const ZString& path, const ZString& problem)
{
    return ZFormat("The new presets are missing in \"{0}\": {1}", path, problem);
}

// Work is counted in bytes. Folders take no time worth showing, and an empty file takes some.
static constexpr double WorkOfAFile = 4096;

static double GetWork(const ZInstallStep& step)
{
    if (step.kind == Kind::WriteFile)
        return WorkOfAFile + double(step.item->GetAttributeInt64("filesize"));
    return step.kind == Kind::DeleteFile ? WorkOfAFile : 0;
}

// The user has moved the plug-in, and left a link to it. Where none of its files is, somebody else may have moved the
// link.
static bool IsMoved(const ZInstallStep& step)
{
    return step.IsProgram() && IsLink(step.GetPlace()) && ZFile::IsFile(step.path);
}

ZTreeInstaller::ZTreeInstaller(
    const ZPackage* package, const ZPackageJob& job, ZDialogs& dialogs, DownloadProgress& progress)
    : m_package(package)
    , m_job(job)
    , m_dialogs(dialogs)
    , m_progress(progress)
{
}

void ZTreeInstaller::InstallTree(const ZInstallPlan& plan)
{
    std::set<ZString> bundles;
    // The folders of the plan, and whether links may lead out of them.
    std::map<ZString, bool> roots;
    for (const ZInstallStep& step : plan) {
        m_totalWork += GetWork(step);
        roots[step.root] |= IsMoved(step);
        // What a killed run has left would keep the folder around it.
        if (!step.bundle.IsEmpty() && bundles.insert(step.bundle).second)
            Attempt("Delete draft", [&] { ZBundleDraft::DeleteRemains(step.bundle); });
    }
    for (const auto& [root, isOpen] : roots)
        if (!isOpen)
            m_confined.emplace_back(ToSystemPath(root));
    for (const ZInstallStep& step : plan) {
        Do(step);
        // A file that is being unpacked counts its bytes itself.
        m_doneWork += m_queuedStep == &step ? WorkOfAFile : GetWork(step);
    }
    PublishAll();
    // Beside a successor, what is left of a bundle does no harm.
    if (!m_package)
        for (const ZString& bundle : bundles)
            TryToDelete([&] { ZBundleDraft::DeleteRemains(bundle); });
    // The new files are all there.
    if (m_package)
        m_unwritten.insert(m_unwritten.end(), m_failures.begin(), m_failures.end());
    else if (!m_failures.empty())
        throw ZException(Join(m_failures, u"\n"));
}

void ZTreeInstaller::Do(const ZInstallStep& step)
{
    if (step.path != step.root) {
        const bool isFile = step.kind == Kind::WriteFile || step.kind == Kind::DeleteFile;
        WriteToLog(ZFormat("{0} \"{1}\" operation {2}", isFile ? "FILE" : "DIRECTORY", step.path,
            step.item ? step.item->GetAttributeText("op") : "delete"));
    }
    switch (step.kind) {
    case Kind::CreateFolder:
        if (ZFile::IsFolder(Locate(step)))
            break;
        WriteToLog("    Creating directory " + step.path);
        TryUntilDone(step.path, [&] { ZFile::CreatePath(LocateForChange(step)); });
        break;
    case Kind::WriteFile: InstallFileItem(step); break;
    case Kind::DeleteFile: DeleteFile(step); break;
    case Kind::LeaveFile: break;
    case Kind::RemoveFolder: RemoveFolder(step); break;
    }
}

// --- Writing ---

void ZTreeInstaller::InstallFileItem(const ZInstallStep& step)
{
    ShowProgress("Installing ", step.path);
    m_queue.Finish(Locate(step));
    // The path may have been a bundle.
    if (m_drafts.contains(step.path))
        PublishAll();
    ZDateTime time;
    if (const ZVariant* text = step.item->FindAttribute("time"))
        time = ZDateTime::Parse(text->ToText());
    else
        WriteToLog("    File " + step.path + " does NOT include time!");

    // What can't be looked at may be the user's.
    const bool exists = !IsGone(Locate(step));
    const bool isDatabase = HasExtension(step.path, u"presets");
    if (exists && !isDatabase && IsUnchanged(step, time))
        return;
    const bool merges = IsOnlyMerged(step) && (exists || isDatabase);
    if (merges && exists && step.hasVersion && !m_job.repairs)
        return WriteToLog("    The presets of this version are there. What the user has changed since stays.");
    WriteToLog(ZFormat("    File exists={0} rewritable={1} mergepresets={2}", int(exists && !IsStateFile(step.path)),
        int(step.rewritable), int(merges)));
    if (merges)
        MergePresets(step, time);
    else if (!exists || ReplacesFile(step))
        WriteFile(step, time, exists);
}

bool ZTreeInstaller::IsUnchanged(const ZInstallStep& step, const ZDateTime& time) const
{
    const ZString path = Locate(step);
    const int64_t installedSize = ZFile::GetSize(path);
    if (installedSize < 0 || !step.hasVersion
        || (m_job.repairs && !IsStateFile(step.path) && !GetFileName(step.path).ContainsNoCase(u"presets.xml"))
        || m_enforced.contains(step.path) || ZFile::GetTimes(path).lastWrite.ToSeconds() != time.ToSeconds())
        return false;
    WriteToLog(ZFormat("    File {0} has identical timestamp ({1}). Ignoring.", step.path, time.ToText()));
    const int64_t size = step.item->GetAttributeInt64("filesize");
    if (installedSize != size)
        WriteToLog(ZFormat(
            "        Note: file size is not matching, installed {0}, current {1}. Proceeding with installation.",
            installedSize, size));
    return installedSize == size;
}

void ZTreeInstaller::MergePresets(const ZInstallStep& step, const ZDateTime& time)
{
    ZMemoryStream content;
    m_package->OpenItem(*step.item)->CopyTo(content);
    ZString problem;
    const auto merge = [&] {
        const ZString path = LocateForChange(step);
        ZFile::CreatePath(GetDirectory(path));
        content.Seek(0);
        problem = MergePresetFile(path, content, time, m_dialogs, [this] { TellOfAnswer(); });
    };
    if (!m_job.silent) {
        TryUntilDone(step.path, merge);
    } else {
        try {
            merge();
        } catch (const ZException& exception) {
            problem = exception.GetMessage();
        }
    }
    if (problem.IsEmpty())
        return;
    m_ignored.insert(step.path);
    if (m_job.silent)
        m_unwritten.push_back(DescribeUnmerged(step.path, problem));
}

void ZTreeInstaller::WriteFile(const ZInstallStep& step, const ZDateTime& time, bool exists)
{
    WriteToLog("    Rewriting file " + step.path);
    ZUnpackingQueue::Target target = {.time = time};
    if (!TryUntilDone(step.path, [&] { target.path = LocateForChange(step); }))
        return WriteToLog("ERROR: File not open!");
    // Not even a power cut may cost an old file, or leave a host with a part of a plug-in.
    target.waitsForDisk = exists || step.IsProgram();
    target.onProgress = [&](int64_t count) {
        m_doneWork += double(count);
        ShowProgress("Installing ", step.path);
    };
    target.retryOpening = [&, isInstalledFont = exists && HasExtension(step.path, u"ttf")](const auto& open) {
        // It may be in use.
        if (isInstalledFont)
            m_ignored.insert(step.path);
        const bool isOpen = !isInstalledFont && TryUntilDone(step.path, open);
        if (!isOpen)
            WriteToLog("ERROR: File not open!");
        return isOpen;
    };
    target.onWritten = [&](const ZString& digest) {
        ZFileMark& mark = m_written[step.path] = GetMark(*step.item);
        mark.digest = digest;
        WriteToLog("    Success, closing the file " + step.path);
        if (const auto enforced = m_enforced.find(step.path); enforced != m_enforced.end())
            enforced->second = true;
    };
    m_queuedStep = &step;
    m_queue.Add(*m_package, *step.item, std::move(target));
}

// False when the user goes on without it.
bool ZTreeInstaller::TryUntilDone(const ZString& path, const std::function<void()>& action)
{
    for (;;) {
        ZString error;
        ZErrorCode code = ZErrorCode::General;
        try {
            action();
            return true;
        } catch (const ZException& exception) {
            error = exception.GetMessage();
            code = exception.GetCode();
        }
        WriteToLog("ERROR: " + error);
        const ZDialogs::Retry answer = m_dialogs.AskRetry(ZFormat(
            "<b>Could not rewrite file</b><p><p singleline=1>{0}<p><p>Make sure all applications have been closed. Try "
            "switching off your DAW or restarting your computer and trying again.<p><p>Click <cred>Try again</cred> to "
            "retry installing the file.<p>Click <cred>Ignore</cred> to continue without installing the file.<p>Click "
            "<cred>Cancel</cred> to abort the installation.<p><p>Consider cancelling the installation and running the "
            "installer and installation again. You can also try to use the repair installation function. If it won't "
            "help, please contact our support.<p><p><i>Error: {1}",
            EscapeXmlText(path), EscapeXmlText(error)));
        if (answer == ZDialogs::Retry::Cancel) {
            WriteToLog("    File could NOT been created. Terminating.");
            throw ZException("Installation has been cancelled. " + error, code);
        }
        TellOfAnswer();
        if (answer == ZDialogs::Retry::Ignore) {
            WriteToLog("    File could NOT been created. Ignoring.");
            m_ignored.insert(path);
            m_unwritten.push_back(ZFormat("\"{0}\" could not be written: {1}", path, error));
            return false;
        }
    }
}

void ZTreeInstaller::TellOfAnswer()
{
    // Half of a bundle that is changed in place may be new.
    const auto isInPlace = [](const auto& draft) { return draft.second.Locate(draft.first) == draft.first; };
    if (std::ranges::none_of(m_drafts, isInPlace))
        onAnswered();
}

// --- Deleting ---

void ZTreeInstaller::DeleteFile(const ZInstallStep& step)
{
    ShowProgress("Uninstalling ", step.path);
    WriteToLog("    Trying to delete " + step.path);
    m_queue.Commit();
    // A folder of that name is not the file.
    if (IsGone(Locate(step)) || ZFile::IsFolder(Locate(step)))
        return;
    if (MayHoldUsersPresets(step))
        return WriteToLog("    Not deleting the file, since it is a presets file");
    WriteToLog("    Deleting file " + step.path);
    TryToDelete([&] { ZFile::Delete(LocateForChange(step)); });
}

// A failure is told after all other steps.
void ZTreeInstaller::TryToDelete(const std::function<void()>& action)
{
    try {
        action();
    } catch (const ZException& exception) {
        WriteToLog("ERROR: " + exception.GetMessage());
        m_failures.push_back(exception.GetMessage());
    }
}

static bool HasFiles(const ZString& folder)
{
    bool hasFiles = false;
    ZFile::WalkTree(folder, [&](const ZString&, bool isFolder) { hasFiles |= !isFolder; });
    return hasFiles;
}

static bool IsSystemFolder(const ZString& path)
{
    for (int32_t i = 0; i < int32_t(ZFolder::Temporary); ++i)
        if (path == GetSystemPath(ZFolder(i)))
            return true;
    return false;
}

void ZTreeInstaller::RemoveFolder(const ZInstallStep& step)
{
    // Without a "Desktop", the whole home folder would be the desktop.
    if (IsSystemFolder(step.path))
        return;
    WriteToLog("    Deleting directory " + step.path);
    const bool isInBundle = !step.bundle.IsEmpty();
    if (isInBundle)
        m_queue.Commit();
    else
        PublishAll();
    try {
        if (IsGone(Locate(step)))
            return;
        // The user has moved the bundle, and left a link to it.
        const bool isLinked = step.path == step.bundle && IsLink(step.path);
        const ZString present = isLinked ? ResolveLinks(step.path) : Locate(step);
        // The folder may hold what others have put there. A bundle must go with the empty folders in it, since hosts
        // take it for a broken plug-in.
        if (isInBundle ? HasFiles(present) : !ZFile::GetEntries(present).empty())
            return;
        const ZString folder = isLinked ? present : LocateForChange(step);
        if (isLinked)
            ZFile::Delete(step.path);
        ZFile::WalkTree(folder, [](const ZString& path, bool isFolder) {
            if (isFolder)
                ZFile::RemoveFolder(path);
        });
    } catch (const ZException& exception) {
        WriteToLog("    " + exception.GetMessage());
        if (isInBundle && !ZFile::IsFile(Locate(step)))
            m_failures.push_back(exception.GetMessage());
    }
}

// --- What is not yet to be seen ---

ZString ZTreeInstaller::Locate(const ZInstallStep& step) const
{
    const auto draft = m_drafts.find(step.bundle);
    return draft == m_drafts.end() ? step.path : draft->second.Locate(step.path);
}

ZString ZTreeInstaller::LocateForChange(const ZInstallStep& step)
{
    if (!step.bundle.IsEmpty())
        m_drafts.try_emplace(step.bundle, step.bundle);
    return Locate(step);
}

void ZTreeInstaller::PublishAll()
{
    m_queue.Commit();
    for (auto& [bundle, draft] : m_drafts) {
        if (m_package)
            draft.Publish();
        else
            TryToDelete([&] { draft.Publish(); });
    }
    m_drafts.clear();
}

void ZTreeInstaller::ShowProgress(const char* what, const ZString& path)
{
    m_progress.ThrowIfClosing();
    const double done = m_totalWork > 0 ? std::clamp(m_doneWork / m_totalWork, 0.0, 1.0) : 0;
    m_progress.Show(what + path, m_job.progressStart + (m_job.progressEnd - m_job.progressStart) * done);
}
