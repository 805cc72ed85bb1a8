#include "install/apply/file_status.h"
#include "data/file/file.h"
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

ZString DescribeKeptFile(const ZString& path, const ZString& name)
{
    return ZFormat("\"{0}\" was not the installed file, and is kept as \"{1}\".", path, name);
}

ZString DescribeOthers(const ZString& path)
{
    return ZFormat("\"{0}\" is another user's, and stays.", path);
}

ZString ReadDigest(const ZPackage& package, const ZXmlItem& item)
{
    return ReadDigest(*package.OpenItem(item));
}

ZFileMark ReadIfSame(const ZString& path, const ZPackage& package, const ZXmlItem& item)
{
    if (!ZFile::IsFile(path) || ZFile::GetSize(path) != item.GetAttributeInt64("filesize"))
        return {};
    const ZFileMark mark = ZFileMark::Read(path);
    return mark.IsKnown() && mark.digest == ReadDigest(package, item) ? mark : ZFileMark();
}
