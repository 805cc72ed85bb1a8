#include "install/apply/addon_removal.h"
#include "data/file/file.h"
#include "data/file/safe_path.h"
#include "data/file/system_path.h"
#include "foundation/text/exception.h"
#include "foundation/text/format.h"
#include "runtime/log.h"
#include <algorithm>
#include <set>

using Whereabouts = ZAddonFolder::Whereabouts;

static ZString DescribeMissing(const ZString& folder)
{
    return ZFormat("Files of the addon are missing in the folder \"{0}\". If they are on another drive, mount the "
                   "right one.",
        folder);
}

namespace {

class AddonRemoval {
public:
    AddonRemoval(const ZAddonRemovalJob& job, const ZAddonTarget& target, DownloadProgress& progress)
        : m_job(job)
        , m_target(target)
        , m_progress(progress)
        , m_value(job.progressStart)
    {
        int32_t count = 0;
        for (const ZString& path : job.records) {
            const ZAddonRecord& record = m_records.emplace_back(path, target);
            if (!record.problem.IsEmpty())
                throw ZException(
                    ZFormat("The record \"{0}\" of what was installed can't be read. Install the addon again, which "
                            "writes it anew, and then remove it. {1}",
                        path, record.problem));
            count += record.CountFiles();
        }
        m_step = (job.progressEnd - job.progressStart) / std::max(count, 1);
        FindEmptiedFolders();
    }

    ZStringArray Run()
    {
        std::set<ZString> lostFolders;
        for (ZAddonRecord& record : m_records) {
            for (ZAddonFolder& folder : record.folders) {
                const bool isExchanged = folder.whereabouts == Whereabouts::Exchanged;
                const bool hasFiles = folder.HasFiles();
                // What was there before the addon needs no drive.
                const auto isLost = [&](const ZString& problem) {
                    return !hasFiles || IsLost({folder.place->GetPath(), folder.drive}, problem);
                };
                if (folder.whereabouts == Whereabouts::Replaced
                    || (isExchanged && hasFiles && IsCopied(record, folder))) {
                    // Nobody may ever bring back the other drive. If somebody does, it may still have them.
                    lostFolders.insert(isExchanged ? folder.place->GetPath() + ", on the drive that was there before"
                                                   : folder.place->GetPath());
                } else if (!folder.place) {
                    m_failures.insert("The folder of the files is not known any more.");
                } else if (const ZString& path = folder.place->GetPath(); folder.whereabouts == Whereabouts::Away) {
                    if (isLost(DescribeOutOfReach(path)))
                        folder.entries.clear();
                } else {
                    const bool mayBeLost = isExchanged || m_emptiedFolders.contains(path);
                    if (!mayBeLost || isLost(DescribeMissing(path)))
                        RemoveFiles(folder);
                }
            }
        }
        if (!m_failures.empty()) {
            // What is gone is off the record: whoever makes a file of that name now keeps it.
            for (const ZAddonRecord& record : m_records)
                Attempt("Save installation log", [&] { record.Save(); });
            throw ZException(Join({m_failures.begin(), m_failures.end()}, u"\n"));
        }
        const ZString name = m_records.front().name;
        for (const ZAddonRecord& record : m_records)
            ZFile::Delete(record.path);
        m_progress.Report(ZFormat("Uninstallation of {0} completed successfully.", name), 0);
        std::erase_if(m_keptFiles, IsGone);
        m_keptFiles.merge(lostFolders);
        for (const ZString& path : m_keptFiles)
            WriteToLog(ZFormat("    Leaving \"{0}\", which may be the user's or can't be reached", path));
        return {m_keptFiles.begin(), m_keptFiles.end()};
    }

private:
    // Another drive may be mounted in the place of theirs.
    void FindEmptiedFolders()
    {
        std::map<ZString, ZAddonEntries> entries;
        for (const ZAddonRecord& record : m_records)
            for (const ZAddonFolder& folder : record.folders)
                if (folder.whereabouts == Whereabouts::Here && !folder.place->IsOnHomeDrive())
                    for (const ZAddonEntry& entry : folder.entries)
                        entries[folder.place->GetPath()].emplace(folder.Locate(entry), &entry);
        for (const auto& [folder, listed] : entries)
            if (AreMostMissing(listed))
                m_emptiedFolders.insert(folder);
    }

    // Whether the folder has a copy of what is on the mounted drive, or the other way round.
    static bool IsCopied(const ZAddonRecord& record, const ZAddonFolder& folder)
    {
        return folder.isCopy || std::ranges::any_of(record.folders, [](const ZAddonFolder& other) {
            return other.isCopy && other.whereabouts == Whereabouts::Here;
        });
    }

    // Otherwise the removal fails with the problem.
    bool IsLost(const ZMissingFolder& folder, const ZString& problem)
    {
        if (m_job.isLost && m_job.isLost(folder))
            return true;
        m_failures.insert(problem);
        return false;
    }

    // What is still there, or may be, stays in the folder's list.
    void RemoveFiles(ZAddonFolder& folder)
    {
        const ZString& root = folder.place->GetPath();
        ZAddonFiles& filesOfOthers = m_filesOfOthers.try_emplace(root, root, m_target, m_job.records).first->second;
        const auto leave = [&](const ZString& path) {
            if (!filesOfOthers.Contains(path))
                m_keptFiles.insert(path);
        };
        // The user may have moved the files to the present folder, and its drive may be away.
        const bool isPresentAway = folder.HasOtherPresent() && !folder.present->GetProblem().IsEmpty();
        const ZString awayFolder = isPresentAway ? folder.present->GetPath() : ZString();
        std::set<ZString> subfolders;
        std::vector<ZAddonEntry> rest;
        bool hasHandedOver = false;
        for (const ZAddonEntry& entry : folder.entries) {
            const ZString path = folder.Locate(entry);
            if (entry.kind == ZAddonEntry::Kind::Folder) {
                subfolders.insert(path);
            } else if (entry.kind != ZAddonEntry::Kind::File) {
                rest.push_back(entry);
                if (entry.kind == ZAddonEntry::Kind::Found)
                    leave(path);
            } else {
                subfolders.insert(GetDirectory(path));
                // Copies in the present folder are his.
                if (folder.HasOtherPresent())
                    leave(JoinUntrustedPath(folder.present->GetPath(), entry.path));
                if (!filesOfOthers.Contains(path)) {
                    if (!RemoveFile(path, entry.mark, awayFolder))
                        rest.push_back(entry);
                } else if (!filesOfOthers.FindInstalled(path) && entry.mark.Matches(path)) {
                    // The other addon's installation was interrupted before it replaced the file.
                    filesOfOthers.UpdateMark(path, entry.mark);
                    hasHandedOver = true;
                }
            }
        }
        if (hasHandedOver) {
            filesOfOthers.Save();
            // Those for other folders have the same records as they were.
            m_filesOfOthers.clear();
        }
        // Of a drive that was pulled out meanwhile nobody knows what is left on it.
        if (const ZString problem = folder.place->GetProblem(); !problem.IsEmpty()) {
            m_failures.insert(problem);
            return;
        }
        folder.entries = std::move(rest);
        // The inner ones first, and upwards as long as nothing else is there.
        for (auto path = subfolders.rbegin(); path != subfolders.rend(); ++path)
            for (ZString empty = *path; empty.Length() > root.Length(); empty = GetDirectory(empty))
                if (!Attempt("Remove folder", [&] { ZFile::RemoveFolder(empty); }))
                    break;
    }

    // False when the file is still there, or may be on a drive that is away.
    bool RemoveFile(const ZString& path, const ZFileMark& mark, const ZString& awayFolder)
    {
        // The record then keeps the rest for the next removal.
        if (m_progress.IsClosing()) {
            m_failures.insert("The removal has been interrupted.");
            return false;
        }
        m_progress.Show(ZFormat("Uninstalling {0}...", m_records.front().name), m_value += m_step);
        if (IsGone(path)) {
            const ZString deadLink = FindDeadLink(path);
            const ZString& place = deadLink.IsEmpty() ? awayFolder : deadLink;
            return place.IsEmpty() || IsLost({place}, DescribeOutOfReach(place));
        }
        if (!mark.Matches(path)) {
            // Another of its marks may still remove it.
            m_keptFiles.insert(path);
        } else if (!HasExtension(path, u"presets")) {
            // Older records name files into which presets were only merged.
            try {
                ZFile::Delete(path);
                if (m_job.onDeleted)
                    m_job.onDeleted();
            } catch (const ZException& exception) {
                m_failures.insert(exception.GetMessage());
                return false;
            }
        }
        return true;
    }

    const ZAddonRemovalJob& m_job;
    const ZAddonTarget& m_target;
    DownloadProgress& m_progress;
    std::deque<ZAddonRecord> m_records;
    std::set<ZString> m_emptiedFolders;
    std::map<ZString, ZAddonFiles> m_filesOfOthers;
    double m_value;
    double m_step = 0;
    std::set<ZString> m_failures;
    std::set<ZString> m_keptFiles;
};

}

ZStringArray UninstallAddon(const ZAddonRemovalJob& job, const ZAddonTarget& target, DownloadProgress& progress)
{
    return AddonRemoval(job, target, progress).Run();
}
