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

namespace {

class AddonRemoval {
public:
    AddonRemoval(
        const ZString& recordPath, const ZAddonTarget& target, DownloadProgress& progress, double start, double end)
        : m_target(target)
        , m_record(recordPath, target)
        , m_progress(progress)
        , m_value(start)
        , m_step((end - start) / std::max(m_record.CountFiles(), 1))
    {
        if (!m_record.problem.IsEmpty())
            throw ZException(
                ZFormat("The record \"{0}\" of what was installed can't be read. Install the addon again, which "
                        "writes it anew, and then remove it. {1}",
                    recordPath, m_record.problem));
    }

    ZStringArray Run()
    {
        std::set<ZString> lostFolders;
        for (ZAddonFolder& folder : m_record.folders) {
            if (folder.whereabouts == Whereabouts::Here) {
                RemoveFiles(folder);
            } else if (folder.whereabouts == Whereabouts::Replaced) {
                // Nobody may ever bring back the former drive. If somebody does, it may still have them.
                lostFolders.insert(folder.place->GetPath());
                folder.entries.clear();
            } else {
                m_failures.insert(folder.place ? DescribeOutOfReach(folder.place->GetPath())
                                               : ZString("The folder of the files is not known any more."));
            }
        }
        if (!m_failures.empty()) {
            // What is gone is off the record: whoever makes a file of that name now keeps it.
            Attempt("Save installation log", [&] { m_record.Save(); });
            throw ZException(Join({m_failures.begin(), m_failures.end()}, u"\n"));
        }
        ZFile::Delete(m_record.path);
        m_progress.Report(ZFormat("Uninstallation of {0} completed successfully.", m_record.name), 0);
        std::erase_if(m_keptFiles, IsGone);
        m_keptFiles.merge(lostFolders);
        for (const ZString& path : m_keptFiles)
            WriteToLog(ZFormat("    Leaving \"{0}\", which may be the user's or can't be reached", path));
        return {m_keptFiles.begin(), m_keptFiles.end()};
    }

private:
    // What is still there, or may be, stays in the folder's list.
    void RemoveFiles(ZAddonFolder& folder)
    {
        const ZString& root = folder.place->GetPath();
        const ZAddonFiles filesOfOthers(root, m_target, m_record.path);
        const auto leave = [&](const ZString& path) {
            if (!filesOfOthers.Contains(path))
                m_keptFiles.insert(path);
        };
        // The user may have moved the files to the present folder, and its drive may be away.
        const ZString presentProblem = folder.HasOtherPresent() ? folder.present->GetProblem() : ZString();
        std::set<ZString> subfolders;
        std::vector<ZAddonEntry> rest;
        for (const ZAddonEntry& entry : folder.entries) {
            const ZString path = folder.Locate(entry);
            if (entry.kind == ZAddonEntry::Kind::Folder) {
                subfolders.insert(path);
            } else if (entry.kind == ZAddonEntry::Kind::Found) {
                rest.push_back(entry);
                leave(path);
            } else {
                subfolders.insert(GetDirectory(path));
                // Copies in the present folder are his.
                if (folder.HasOtherPresent())
                    leave(JoinUntrustedPath(folder.present->GetPath(), entry.path));
                if (!filesOfOthers.Contains(path) && !RemoveFile(path, entry.mark, presentProblem))
                    rest.push_back(entry);
            }
        }
        folder.entries = std::move(rest);
        // The inner ones first, and upwards as long as nothing else is there.
        for (auto path = subfolders.rbegin(); path != subfolders.rend(); ++path)
            for (ZString empty = *path; empty.Length() > root.Length(); empty = GetDirectory(empty))
                if (!Attempt("Remove folder", [&] { ZFile::RemoveFolder(empty); }))
                    break;
    }

    // False when the file is still there, or may be on a drive that is away.
    bool RemoveFile(const ZString& path, const ZFileMark& mark, const ZString& presentProblem)
    {
        m_progress.ThrowIfClosing();
        m_progress.Show(ZFormat("Uninstalling {0}...", m_record.name), m_value += m_step);
        ZString problem;
        if (IsGone(path)) {
            const ZString deadLink = FindDeadLink(path);
            problem = deadLink.IsEmpty() ? presentProblem : DescribeOutOfReach(deadLink);
        } else if (!mark.Matches(path)) {
            // Another of its marks may still remove it.
            m_keptFiles.insert(path);
        } else if (!HasExtension(path, u"presets")) {
            // Older records name files into which presets were only merged.
            try {
                ZFile::Delete(path);
            } catch (const ZException& exception) {
                problem = exception.GetMessage();
            }
        }
        if (!problem.IsEmpty())
            m_failures.insert(problem);
        return problem.IsEmpty();
    }

    const ZAddonTarget& m_target;
    ZAddonRecord m_record;
    DownloadProgress& m_progress;
    double m_value;
    const double m_step;
    std::set<ZString> m_failures;
    std::set<ZString> m_keptFiles;
};

}

ZStringArray UninstallAddon(const ZString& recordPath, const ZAddonTarget& target, DownloadProgress& progress,
    double progressStart, double progressEnd)
{
    return AddonRemoval(recordPath, target, progress, progressStart, progressEnd).Run();
}
