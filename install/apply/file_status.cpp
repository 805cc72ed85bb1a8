#include "install/apply/file_status.h"
#include "data/file/file.h"
#include "data/file/file_stream.h"
#include "data/file/system_path.h"
#include "data/package/package.h"
#include "data/stream/md5.h"
#include "foundation/text/exception.h"
#include "foundation/text/format.h"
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

ZString ResolveLinks(const ZString& path)
{
    return ZString::FromFileName(platform::ResolveLinks(ToSystemPath(path)));
}

ZString DescribeKeptFile(const ZString& path, const ZString& name)
{
    return ZFormat("\"{0}\" was not the installed file, and is kept as \"{1}\".", path, name);
}

bool HasContent(const ZString& path, const ZPackage& package, const ZXmlItem& item)
{
    if (!ZFile::IsFile(path) || ZFile::GetSize(path) != item.GetAttributeInt64("filesize"))
        return false;
    ZMd5Stream present, packed;
    if (!Attempt("Read file", [&] { ZFileStream(path).CopyTo(present); }))
        return false;
    package.OpenItem(item)->CopyTo(packed);
    return present.GetDigestText() == packed.GetDigestText();
}
