#include "install/apply/file_status.h"
#include "data/file/system_path.h"
#include "platform/file.h"
#include <cerrno>

bool IsGone(const ZString& path)
{
    platform::FileStatus status;
    const int error = platform::GetStatus(ToSystemPath(path), status, platform::Links::Stay);
    return error == ENOENT || error == ENOTDIR;
}

bool IsLink(const ZString& path)
{
    platform::FileStatus status;
    return platform::GetStatus(ToSystemPath(path), status, platform::Links::Stay) == 0 && status.isLink;
}

ZString ResolveLinks(const ZString& path)
{
    return ZString::FromFileName(platform::ResolveLinks(ToSystemPath(path)));
}
