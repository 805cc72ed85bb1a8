#include "install/apply/file_status.h"
#include "data/file/file.h"
#include "data/file/system_path.h"
#include "data/package/package.h"
#include "data/stream/stream.h"
#include "foundation/text/format.h"
#include "install/apply/file_mark.h"
#include "platform/file.h"
#include "platform/system.h"
#include <algorithm>

bool IsLink(const ZString& path)
{
    platform::FileStatus status;
    return platform::GetStatus(ToSystemPath(path), status, platform::Links::Stay) == 0 && status.isLink;
}

bool IsOthers(const ZString& path)
{
    return platform::BelongsToOthers(ToSystemPath(path));
}

bool CanReplace(const ZString& path)
{
    return platform::CanReplace(ToSystemPath(path));
}

ZString ResolveLinks(const ZString& path)
{
    return ZString::FromFileName(platform::ResolveLinks(ToSystemPath(path)));
}

ZString DescribeKeptFile(const ZString& path, const ZString& name)
{
    return ZFormat("\"{0}\" was not the installed file, and is kept as \"{1}\".", path, name);
}

ZString DescribeOthers(const ZString& path)
{
    if (!IsOthers(path))
        return ZFormat("\"{0}\" holds another user's files, and stays.", path);
    const ZString owner = ZString::FromFileName(platform::GetOwner(ToSystemPath(path)));
    const ZString folder = GetDirectory(path);
    const ZString wayBack = DescribeWayBack(owner, folder);
    // One command serves all plug-ins there.
    return wayBack.IsEmpty() ? ZFormat("\"{0}\" belongs to {1}, and stays.", path, owner)
                             : ZFormat("Plugins in \"{0}\" belong to {1}, and stay.", folder, owner) + wayBack;
}

ZString DescribeWayBack(const ZString& owner, const ZString& folder)
{
    const bool hasAccount = !std::ranges::all_of(owner, [](char16_t c) { return c >= '0' && c <= '9'; });
    if (owner != "root" && hasAccount)
        return {};
    ZString place = ResolveLinks(folder);
    place.ReplaceAll(u"'", u"'\\''");
    return ZFormat(
        " If these are your own files, this command gives them back to you: sudo chown -R --from={0} {1} '{2}'", owner,
        ZString::FromFileName(platform::UserName()), place);
}

ZFileMark ReadIfSame(const ZString& path, const ZPackage& package, const ZXmlItem& item)
{
    if (!ZFile::IsFile(path) || ZFile::GetSize(path) != item.GetAttributeInt64("filesize"))
        return {};
    const ZFileMark mark = ZFileMark::Read(path);
    return mark.IsKnown() && mark.digest == ReadDigest(*package.OpenItem(item)) ? mark : ZFileMark();
}
