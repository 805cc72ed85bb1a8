#include "install/apply/users_files.h"
#include "data/file/file.h"
#include "data/file/kept_copy.h"
#include "data/file/system_path.h"
#include "foundation/text/exception.h"
#include "foundation/text/format.h"
#include "install/apply/file_status.h"
#include "install/apply/install_record.h"
#include "runtime/log.h"
#include <algorithm>
#include <ranges>
#include <set>

using Kind = ZInstallStep::Kind;

// Whether the package has the same at this place, which is a bundle or a file.
static bool HasPackageContent(const ZString& place, const ZInstallPlan& plan, const ZPackage& package)
{
    return std::ranges::all_of(plan, [&](const ZInstallStep& step) {
        return step.kind != Kind::WriteFile || (step.bundle != place && step.path != place)
            || ReadIfSame(step.path, package, *step.item).IsKnown();
    });
}

bool LeadsToOthers(const ZInstallStep& step)
{
    const bool isPart = !step.bundle.IsEmpty() || (step.kind == Kind::WriteFile && !IsLeftToUser(step));
    return isPart && (IsOthers(step.path) || (!step.bundle.IsEmpty() && IsOthers(step.bundle)));
}

ZStringArray LeaveToOthers(ZInstallPlan& plan, const ZPackage& package)
{
    std::set<ZString> places;
    for (const ZInstallStep& step : plan)
        if (LeadsToOthers(step))
            places.insert(step.GetPlace());
    std::set<ZString> notes;
    for (const ZString& place : places)
        if (!HasPackageContent(place, plan, package))
            notes.insert(DescribeOthers(place, "press INSTALL / CHANGE"));
    std::erase_if(plan, [&](const ZInstallStep& step) { return places.contains(step.GetPlace()); });
    return {notes.begin(), notes.end()};
}

ZUsersFiles::~ZUsersFiles()
{
    for (const auto& [place, name] : m_kept)
        if (IsGone(place))
            Attempt("Put back", [&] { ZFile::Rename(name, place); });
}

ZStringArray ZUsersFiles::Describe() const
{
    ZStringArray notes;
    std::set<ZString> plugins;
    for (const auto& [place, name] : m_kept) {
        if (IsGone(place))
            continue;
        if (HasExtension(place, u"vst3") || HasExtension(place, u"so"))
            plugins.insert(GetFileTitle(place));
        else
            notes.push_back(ZFormat("\"{0}\" was not the installed file, and is kept as \"{1}\".", place, name));
    }
    if (!plugins.empty())
        notes.push_back(
            ZFormat("Other versions of these plugins were there: {0}. They are kept beside the new ones, with "
                    "\".backup\" at the end of their names, and you can delete them.",
                Join({plugins.begin(), plugins.end()}, u", ")));
    return notes;
}

static bool IsEmptyFolder(const ZString& path)
{
    return ZFile::IsFolder(path) && ZFile::GetFileList(path, {}, {.recursive = true}).empty();
}

void ZUsersFiles::MakeRoom(const ZInstallPlan& plan, const ZInstallRecord& record, const ZPackage& package)
{
    std::set<ZString> known;
    for (const ZInstallStep& step : plan) {
        ZStringArray way;
        for (ZString path = step.path; path.Length() > step.root.Length(); path = GetDirectory(path))
            way.push_back(path);
        // From the outside: what is kept takes all that it holds with it.
        for (const ZString& path : std::views::reverse(way)) {
            const bool isNewFile = step.kind == Kind::WriteFile && path == step.path;
            if (!isNewFile && !known.insert(path).second)
                continue;
            if (IsGone(path))
                break;
            const bool isFolder = ZFile::IsFolder(path);
            // Another folder on the way is as good as ours, and so is a file that is merged or left as it is.
            if (isNewFile ? !isFolder && IsLeftToUser(step) : isFolder && path != step.bundle)
                continue;
            const bool canBeSame = (path == step.bundle || (isNewFile && !isFolder)) && !IsLink(path);
            if (record.IsOurs(path) || (path == step.bundle && IsEmptyFolder(path))
                || (canBeSame && HasPackageContent(path, plan, package)))
                continue;
            const ZString name = SetAside(path);
            // The installation may be killed before it can tell.
            WriteToLog(ZFormat("    Keeping \"{0}\" as \"{1}\"", path, name));
            m_kept.emplace_back(path, name);
            break;
        }
    }
}
