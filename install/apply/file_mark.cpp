#include "install/apply/file_mark.h"
#include "data/file/file_stream.h"
#include "data/file/system_path.h"
#include "data/stream/md5.h"
#include "data/tree/xml_item.h"
#include "foundation/text/exception.h"
#include "platform/main_thread.h"
#include <cerrno>
#include <cstdlib>

ZFileMark ZFileMark::Load(const ZXmlItem& recordItem)
{
    return {recordItem.GetAttributeInt64("size", -1), recordItem.GetAttributeInt64("time"),
        recordItem.GetAttributeText("md5")};
}

static void ThrowIfClosing()
{
    if (platform::main_thread::refusesCalls())
        throw ZException("The check of a file has been interrupted.");
}

ZString ReadDigest(ZStream& content)
{
    ZMd5Stream digest;
    while (content.CopyTo(digest, 1 << 20))
        ThrowIfClosing();
    return digest.GetDigestText();
}

void ZFileMark::Store(ZXmlItem& recordItem) const
{
    if (!IsKnown())
        return;
    recordItem.SetAttribute("size", size);
    recordItem.SetAttribute("time", time);
    if (!digest.IsEmpty())
        recordItem.SetAttribute("md5", digest);
}

ZFileMark ZFileMark::Read(const ZString& path)
{
    ZFileMark mark;
    Attempt("Read file", [&] {
        // Asked before the content is read: what changes that meanwhile gives the file another time.
        platform::FileStatus status;
        platform::GetStatus(ToSystemPath(path), status);
        ZFileStream file(path);
        mark = {status.size, status.writeTime, ReadDigest(file)};
    });
    ThrowIfClosing();
    return mark;
}

bool ZFileMark::MatchesStatus(const ZString& path) const
{
    platform::FileStatus status;
    if (platform::GetStatus(ToSystemPath(path), status) || status.isFolder)
        return false;
    if (status.size == 0)
        return true;
    // FAT drives keep every other second.
    return status.size == size && std::abs(status.writeTime - time) <= 1;
}

bool ZFileMark::Recognize(const ZString& path)
{
    if (MatchesStatus(path))
        return true;
    platform::FileStatus status;
    if (const int error = platform::GetStatus(ToSystemPath(path), status))
        return error != ENOENT && error != ENOTDIR;
    if (digest.IsEmpty() || status.size != size)
        return false;
    const ZFileMark read = Read(path);
    if (read.digest != digest)
        return false;
    time = read.time;
    return true;
}
