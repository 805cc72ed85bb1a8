#include "install/apply/addon_removal.h"
#include "data/file/file.h"
#include "data/file/foreign_file.h"
#include "data/file/system_path.h"
#include "foundation/text/exception.h"
#include "foundation/text/format.h"
#include "install/apply/addon_plan.h"
#include "install/apply/file_status.h"
#include "runtime/log.h"
#include <algorithm>
#include <deque>

using StepKind = ZAddonStep::Kind;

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
        for (Part& part : m_parts) {
            part.plan = PlanRemoval(part.folder, part.list);
            for (const ZAddonStep& step : part.plan)
                if (!step.obstacle.IsEmpty())
                    RefuseClosedFolder(GetDirectory(step.obstacle));
        }

        // A removal that is killed or interrupted leaves less than a version.
        SaveVersions(false);
        for (Part& part : m_parts)
            if (m_failures.empty() || m_hasDeleted)
                CarryOut(part);
        if (!m_failures.empty()) {
            // While nothing has gone, the addon stays installed. At first the disk may have been full.
            SaveVersions(!m_hasDeleted);
            throw ZException(Join({m_failures.begin(), m_failures.end()}, u"\n"));
        }
        // Last: a folder on record without its list would count as another drive's.
        for (const Part& part : m_parts)
            part.list.Delete();
        m_record.Delete();
        m_progress.Report(ZFormat("Uninstallation of {0} completed successfully.", m_record.GetName()), 0);
        for (const ZString& path : m_result.keptFiles)
            WriteToLog(ZFormat("    Leaving \"{0}\"", path));
        return m_result;
    }

private:
    // What goes from one folder.
    struct Part {
        Part(const ZRecordedFolder& place, const ZString& file)
            : place(place)
            , folder(place.GetPath())
            , list(folder.GetList(file))
            , version(list.version)
        {
        }

        const ZRecordedFolder place;
        ZAddonFolder folder;
        ZAddonList& list;
        const int32_t version;
        ZAddonPlan plan;
        bool isListSaved = false;
    };

    // --- Where the addon is ---

    // The folder that is chosen now, or else the last one on record: by an older copy nobody would notice that the
    // drive in use is away. What is in the others stays.
    void FindFolder(ZAddonPart part)
    {
        std::vector<ZRecordedFolder> folders = m_record.GetFolders(part);
        if (folders.empty())
            return;
        ZRecordedFolder found = folders.back();
        if (part != ZAddonPart::Devices && m_target.HasFolder(part))
            folders.push_back(m_target.GetFolder(part));
        if (HasList(folders.back()))
            found = folders.back();
        if (HasList(found))
            AddPart(found);
        else if (!IsLost(found))
            m_result.missingFolders.insert(found.GetPath());
        for (const ZRecordedFolder& folder : folders)
            if (folder.GetPath() != found.GetPath() && !ZFile::IsSame(folder.GetPath(), found.GetPath())
                && !IsLost(folder) && (HasList(folder) || !folder.GetProblem().IsEmpty()))
                (HasList(folder) ? m_result.copies : m_result.possibleCopies).insert(folder.GetPath());
    }

    bool HasList(const ZRecordedFolder& folder) const
    {
        return folder.GetProblem().IsEmpty() && HasAddonList(folder.GetPath(), m_job.file);
    }

    // Or deleted, where no drive can be missing.
    bool IsLost(const ZRecordedFolder& folder) const
    {
        return m_job.lostFolders.contains(folder.GetPath())
            || (IsGone(folder.GetPath()) && folder.GetProblem().IsEmpty() && folder.IsOnHomeDrive());
    }

    void AddPart(const ZRecordedFolder& place)
    {
        // Samples and drums may be in one folder.
        const auto isSame = [&](const Part& part) { return ZFile::IsSame(part.place.GetPath(), place.GetPath()); };
        if (std::ranges::any_of(m_parts, isSame))
            return;
        const ZAddonList& list = m_parts.emplace_back(place, m_job.file).list;
        if (IsOthers(list.GetPath())) {
            m_result.othersAddons.insert(list.DescribeOwner());
            m_parts.pop_back();
        } else if (!list.GetProblem().IsEmpty()) {
            throw ZException(ZFormat("The list \"{0}\" of what was installed can't be read. Install the addon again, "
                                     "which writes it anew, and then remove it. {1}",
                list.GetPath(), list.GetProblem()));
        }
    }

    // --- What goes ---

    void SaveVersions(bool isInstalled)
    {
        for (Part& part : m_parts) {
            part.list.version = isInstalled ? part.version : 0;
            part.isListSaved = part.place.GetProblem().IsEmpty() && Attempt("Save list", [&] { part.list.Save(); });
        }
        m_record.SetVersion(isInstalled ? m_version : 0);
        Attempt("Save installation log", [&] { m_record.Save(); });
    }

    void CarryOut(Part& part)
    {
        double done = 0;
        for (const ZAddonStep& step : part.plan) {
            // The list keeps the rest for the next removal.
            if (m_progress.IsClosing())
                throw ZException("The removal has been interrupted.");
            const double share = done++ / double(part.plan.size());
            m_progress.Show(ZFormat("Uninstalling {0}...", m_record.GetName()),
                m_job.progressStart + share * (m_job.progressEnd - m_job.progressStart));
            if (!step.obstacle.IsEmpty())
                m_result.keptFiles.insert(step.obstacle);
            if (step.kind == StepKind::Keep)
                part.folder.Share(step.path, step.mark, part.list);
            try {
                m_hasDeleted |= Delete(step, part.folder);
            } catch (const ZException& exception) {
                m_failures.insert(exception.GetMessage());
                // The drive is read-only, and each file would fail alike.
                if (!part.isListSaved)
                    break;
            }
        }
        if (m_failures.empty())
            part.folder.SaveShared();
        // Of a drive that was pulled out meanwhile nobody knows what is left on it.
        const ZString problem = part.place.GetProblem();
        if (!problem.IsEmpty())
            m_failures.insert(problem);
    }

    const ZAddonRemovalJob& m_job;
    const ZAddonTarget& m_target;
    DownloadProgress& m_progress;
    ZAddonRecord m_record;
    const int32_t m_version = m_record.GetVersion();
    std::deque<Part> m_parts;
    std::set<ZString> m_failures;
    bool m_hasDeleted = false;
    ZAddonRemovalResult m_result;
};

}

ZAddonRemovalResult UninstallAddon(const ZAddonRemovalJob& job, const ZAddonTarget& target, DownloadProgress& progress)
{
    return AddonRemoval(job, target, progress).Run();
}
