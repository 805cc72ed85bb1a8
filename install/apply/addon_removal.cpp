#include "install/apply/addon_removal.h"
#include "data/file/file.h"
#include "data/file/system_path.h"
#include "foundation/text/exception.h"
#include "foundation/text/format.h"
#include "install/apply/addon_list.h"
#include "install/apply/file_status.h"
#include "platform/file.h"
#include "runtime/log.h"

namespace {

class AddonRemoval {
public:
    AddonRemoval(const ZAddonRemovalJob& job, const ZAddonTarget& target, DownloadProgress& progress)
        : m_job(job)
        , m_target(target)
        , m_progress(progress)
        , m_record(job.file)
    {
    }

    ZAddonRemovalResult Run()
    {
        for (const ZAddonPart part : {ZAddonPart::Samples, ZAddonPart::Drums, ZAddonPart::Devices})
            FindFolder(part);
        if (!m_result.missingFolders.empty())
            return {m_result.missingFolders};
        for (const ZRecordedFolder& folder : m_folders)
            if (const ZAddonList list(folder.GetPath(), m_job.file); !list.GetProblem().IsEmpty())
                throw ZException(
                    ZFormat("The list \"{0}\" of what was installed can't be read. Install the addon again, "
                            "which writes it anew, and then remove it. {1}",
                        list.GetPath(), list.GetProblem()));

        // A removal that is killed leaves less than a version.
        const int32_t formerVersion = m_record.GetVersion();
        SaveVersion(0);
        for (const ZRecordedFolder& folder : m_folders) {
            RemoveFiles(folder);
            if (m_failures.empty() || m_hasRemoved)
                continue;
            // The addon lacks nothing then, and stays whole. Of a removal that was interrupted the rest is still to do.
            if (!m_progress.IsClosing())
                SaveVersion(formerVersion);
            break;
        }
        if (!m_failures.empty()) {
            // At first the disk may have been full.
            if (m_hasRemoved)
                SaveVersion(0);
            throw ZException(Join({m_failures.begin(), m_failures.end()}, u"\n"));
        }
        // Last: a folder on record without its list would count as another drive's.
        for (const ZRecordedFolder& folder : m_folders)
            ZAddonList(folder.GetPath(), m_job.file).Delete();
        m_record.Delete();
        m_progress.Report(ZFormat("Uninstallation of {0} completed successfully.", m_record.GetName()), 0);
        for (const ZString& path : m_result.keptFiles)
            WriteToLog(ZFormat("    Leaving \"{0}\", which may be the user's or a copy", path));
        return m_result;
    }

private:
    void SaveVersion(int32_t version)
    {
        m_record.SetVersion(version);
        Attempt("Save installation log", [&] { m_record.Save(); });
    }

    bool HasList(const ZRecordedFolder& folder) const
    {
        return folder.GetProblem().IsEmpty() && ZAddonList(folder.GetPath(), m_job.file).Exists();
    }

    void FindFolder(ZAddonPart part)
    {
        std::vector<ZRecordedFolder> folders = m_record.GetFolders(part);
        if (folders.empty())
            return;
        const size_t last = folders.size() - 1;
        if (part != ZAddonPart::Devices)
            folders.push_back(m_target.GetFolder(part));
        // The one that is chosen now, or else the last one on record: by an older copy nobody would notice that the
        // drive in use is away.
        const ZRecordedFolder* found = nullptr;
        for (size_t i = folders.size(); !found && i-- > last;)
            if (HasList(folders[i]))
                found = &folders[i];
        if (found && IsOthers(ZAddonList(found->GetPath(), m_job.file).GetPath()))
            Keep(*found);
        else if (found)
            m_folders.push_back(*found);
        // What others have removed, the user knows already, unless it is on another drive.
        else if (!IsLost(folders[last])
            && (part == ZAddonPart::Devices || !m_record.IsKnownLoss() || !folders[last].IsOnHomeDrive()))
            m_result.missingFolders.insert(folders[last].GetPath());
        for (const ZRecordedFolder& folder : folders)
            if (!(found && ZFile::IsSame(folder.GetPath(), found->GetPath())) && !IsLost(folder)
                && (HasList(folder) || !folder.GetProblem().IsEmpty()))
                Keep(folder);
    }

    void Keep(const ZRecordedFolder& folder)
    {
        const ZString list
            = folder.GetProblem().IsEmpty() ? ZAddonList(folder.GetPath(), m_job.file).GetPath() : ZString();
        if (IsOthers(list))
            m_result.othersAddons.insert(ZFormat("{0} in \"{1}\" belongs to {2}", m_record.GetName(), folder.GetPath(),
                ZString::FromFileName(platform::GetOwner(ToSystemPath(list)))));
        else
            m_result.keptFiles.insert(folder.GetPath());
    }

    // Or deleted, where no drive can be missing.
    bool IsLost(const ZRecordedFolder& folder) const
    {
        return m_job.lostFolders.contains(folder.GetPath())
            || (IsGone(folder.GetPath()) && folder.GetProblem().IsEmpty() && folder.IsOnHomeDrive());
    }

    void RemoveFiles(const ZRecordedFolder& place)
    {
        ZAddonFolder folder(place.GetPath());
        ZAddonList& list = folder.GetList(m_job.file);
        const int32_t formerVersion = std::exchange(list.version, 0);
        // A full disk only hinders this.
        const bool isSaved = Attempt("Save list", [&] { list.Save(); });
        std::set<ZString> subfolders = list.folders;
        auto files = list.files;
        files.insert(folder.GetLeftFiles().begin(), folder.GetLeftFiles().end());
        double done = 0;
        for (auto file = files.begin(); file != files.end(); file = files.upper_bound(file->first)) {
            // The list keeps the rest for the next removal.
            if (m_progress.IsClosing()) {
                m_failures.insert("The removal has been interrupted.");
                return;
            }
            const double share = done++ / double(files.size());
            m_progress.Show(ZFormat("Uninstalling {0}...", m_record.GetName()),
                m_job.progressStart + share * (m_job.progressEnd - m_job.progressStart));
            const ZString& path = file->first;
            subfolders.insert(GetDirectory(path));
            try {
                RemoveFile(folder, path, list);
            } catch (const ZException& exception) {
                m_failures.insert(exception.GetMessage());
                // The drive is read-only, and each file would fail alike.
                if (!isSaved)
                    break;
            }
        }
        // Of a drive that was pulled out meanwhile nobody knows what is left on it.
        const ZString problem = place.GetProblem();
        if (!problem.IsEmpty())
            m_failures.insert(problem);
        if (!m_failures.empty()) {
            // The addon lacks nothing then.
            if (!m_hasRemoved && problem.IsEmpty()) {
                list.version = formerVersion;
                Attempt("Save list", [&] { list.Save(); });
            }
            return;
        }
        folder.SaveOthers();
        m_hasRemoved = true;
        // The inner ones first, and upwards as long as nothing else is there.
        for (auto path = subfolders.rbegin(); path != subfolders.rend(); ++path)
            for (ZString empty = *path; !empty.IsEmpty() && !folder.LeadsOut(empty); empty = GetDirectory(empty))
                if (!Attempt("Remove folder", [&] { ZFile::RemoveFolder(folder.Locate(empty)); }))
                    break;
    }

    void RemoveFile(ZAddonFolder& folder, const ZString& path, const ZAddonList& list)
    {
        const ZString place = folder.Locate(path);
        if (!folder.LeadsOut(path) && IsGone(place))
            return;
        const ZFileMark* mark = folder.Recognize(path);
        if (!mark)
            m_result.keptFiles.insert(place);
        else if (!folder.LeaveToOthers(path, *mark, list)) {
            ZFile::Delete(place, platform::KnownFiles{mark->AsStatus()});
            m_hasRemoved = true;
        }
    }

    const ZAddonRemovalJob& m_job;
    const ZAddonTarget& m_target;
    DownloadProgress& m_progress;
    ZAddonRecord m_record;
    std::vector<ZRecordedFolder> m_folders;
    std::set<ZString> m_failures;
    bool m_hasRemoved = false;
    ZAddonRemovalResult m_result;
};

}

ZAddonRemovalResult UninstallAddon(const ZAddonRemovalJob& job, const ZAddonTarget& target, DownloadProgress& progress)
{
    return AddonRemoval(job, target, progress).Run();
}
