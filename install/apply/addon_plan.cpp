#include "install/apply/addon_plan.h"
#include "data/file/file.h"
#include "data/file/system_path.h"
#include "data/package/package.h"
#include "foundation/text/exception.h"
#include "install/apply/file_status.h"
#include <ranges>

using StepKind = ZAddonStep::Kind;

namespace {

class AddonPlanner {
public:
    AddonPlanner(const ZPackage& package, ZAddonFolder& folder, const ZAddonList& list)
        : m_package(package)
        , m_folder(folder)
        , m_list(list)
    {
    }

    ZAddonPlan Plan(const ZXmlItem& items, bool mergesPresets)
    {
        for (const ZXmlItem& item : items.SubItems("dir"))
            if (const ZString path = GetAddonPath(item); FindObstacle(path, true).IsEmpty())
                m_plan.push_back({StepKind::CreateFolder, path, {}, &item});
        ZAddonPlan merged;
        for (const ZXmlItem& item : items.SubItems("file")) {
            const ZString path = GetAddonPath(item);
            // A list that an addon brings could claim any sound of the user's.
            if (IsAmongAddonLists(path))
                continue;
            if (mergesPresets && HasExtension(path, u"presets"))
                merged.push_back({StepKind::Merge, path, {}, &item});
            else
                m_plan.push_back(PlanFile(path, item));
        }
        // When all the rest has come: an installation that fails is tried again.
        m_plan.insert(m_plan.end(), merged.begin(), merged.end());
        return std::move(m_plan);
    }

private:
    ZAddonStep PlanFile(const ZString& path, const ZXmlItem& item)
    {
        const ZFoundFile found = m_folder.Identify(path);
        const ZString obstacle = found.owner == ZFileOwner::Addon ? ZString() : FindObstacle(path, false);
        if (obstacle.IsEmpty())
            return {StepKind::Write, path, found.mark, &item};
        const ZFileMark same = ReadIfSame(m_folder.Locate(path), m_package, item);
        if (!same.IsKnown())
            return {StepKind::Leave, path, {}, nullptr, obstacle};
        // On a drive that takes no times, a killed installation has left files that no mark fits.
        const bool isAddons = found.owner == ZFileOwner::OtherUser || m_list.isRebuilt || m_list.HasBrought(path);
        if (isAddons && !m_folder.LeadsOut(path))
            return {StepKind::Keep, path, same};
        return {StepKind::Leave, path};
    }

    // What keeps a new file or folder from its place; empty when nothing does, or when that gives way.
    ZString FindObstacle(const ZString& path, bool needsFolder)
    {
        // Without the link, an installation would bring the file.
        if (m_folder.LeadsOut(path))
            return m_folder.FindLink(path);
        ZString inTheWay = path;
        while (!inTheWay.IsEmpty() && IsGone(m_folder.Locate(inTheWay)))
            inTheWay = GetDirectory(inTheWay);
        if (inTheWay.IsEmpty())
            return {};
        const ZString place = m_folder.Locate(inTheWay);
        const bool isFolder = ZFile::IsFolder(place);
        needsFolder |= inTheWay != path;
        if (isFolder && needsFolder)
            return {};
        return isFolder != needsFolder && GivesWay(inTheWay) ? ZString() : place;
    }

    // An addon's file gives way to a folder, and a folder to a file if it has nothing but sounds of this addon.
    bool GivesWay(const ZString& path)
    {
        const auto [known, isNew] = m_givesWay.try_emplace(path, true);
        if (!isNew)
            return known->second;
        const ZString root = m_folder.Locate(path);
        ZAddonPlan steps;
        ZFile::WalkTree(root, [&](const ZString& place, bool isFolder) {
            const ZString part = path + place.Mid(root.Length());
            known->second &= isFolder
                || (m_folder.Identify(part).owner == ZFileOwner::Addon
                    && (part == path || !m_folder.IsShared(part, m_list)));
            steps.push_back({isFolder ? StepKind::RemoveFolder : StepKind::Delete, part});
        });
        if (known->second)
            m_plan.insert(m_plan.end(), steps.begin(), steps.end());
        return known->second;
    }

    const ZPackage& m_package;
    ZAddonFolder& m_folder;
    const ZAddonList& m_list;
    ZAddonPlan m_plan;
    std::map<ZString, bool> m_givesWay;
};

}

ZAddonPlan PlanInstallation(
    const ZPackage& package, const ZXmlItem& items, ZAddonPart part, ZAddonFolder& folder, const ZAddonList& list)
{
    return AddonPlanner(package, folder, list).Plan(items, part == ZAddonPart::Devices);
}

ZAddonPlan PlanRemoval(ZAddonFolder& folder, const ZAddonList& list)
{
    ZAddonPlan plan;
    std::set<ZString> folders;
    const auto addWithThoseAround = [&](ZString path) {
        while (!path.IsEmpty() && folders.insert(path).second)
            path = GetDirectory(path);
    };
    for (const ZString& path : list.folders)
        addWithThoseAround(path);
    for (auto file = list.files.begin(); file != list.files.end(); file = list.files.upper_bound(file->first)) {
        const ZString& path = file->first;
        addWithThoseAround(GetDirectory(path));
        const ZFoundFile found = folder.Identify(path);
        if (found.owner == ZFileOwner::Nobody)
            continue;
        ZAddonStep step = {StepKind::Leave, path, found.mark};
        if (found.owner != ZFileOwner::User && folder.IsShared(path, list))
            step.kind = StepKind::Keep;
        else if (found.owner == ZFileOwner::Addon)
            step.kind = StepKind::Delete;
        else
            step.obstacle = folder.Locate(path);
        plan.push_back(std::move(step));
    }
    // The inner ones first.
    for (const ZString& path : std::views::reverse(folders))
        if (!folder.LeadsOut(path))
            plan.push_back({StepKind::RemoveFolder, path});
    return plan;
}

bool Delete(const ZAddonStep& step, const ZAddonFolder& folder)
{
    if (step.kind == StepKind::RemoveFolder)
        Attempt("Remove folder", [&] { ZFile::RemoveFolder(folder.Locate(step.path)); });
    if (step.kind != StepKind::Delete || IsGone(folder.Locate(step.path)))
        return false;
    ZFile::Delete(folder.Locate(step.path));
    return true;
}
