#include "install/apply/file_status.h"
#include "data/file/file.h"
#include "data/file/foreign_file.h"
#include "data/file/system_path.h"
#include "data/package/package.h"
#include "data/stream/stream.h"
#include "foundation/text/format.h"
#include "install/apply/file_mark.h"
#include "platform/file.h"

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

ZString DescribeOthers(const ZString& path, const char* next)
{
    if (!IsOthers(path))
        return ZFormat("\"{0}\" holds another user's files, and stays.", path);
    const ZString owner = ZString::FromFileName(platform::GetOwner(ToSystemPath(path)));
    const ZString folder = GetDirectory(path);
    const ZString wayBack = DescribeWayBack(owner, folder, next);
    // One command serves all plug-ins there.
    return wayBack.IsEmpty() ? ZFormat("\"{0}\" belongs to {1}, and stays.", path, owner)
                             : ZFormat("Plugins in \"{0}\" belong to {1}, and stay.", folder, owner) + wayBack;
}

ZFileMark ReadIfSame(const ZString& path, const ZPackage& package, const ZXmlItem& item)
{
    if (!ZFile::IsFile(path) || ZFile::GetSize(path) != item.GetAttributeInt64("filesize"))
        return {};
    const ZFileMark mark = ZFileMark::Read(path);
    return mark.IsKnown() && mark.digest == ReadDigest(*package.OpenItem(item)) ? mark : ZFileMark();
}
