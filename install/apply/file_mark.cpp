#include "install/apply/file_mark.h"
#include "data/file/file.h"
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

bool HasDigest(const ZString& path, const ZString& digest)
{
    bool hasDigest = false;
    Attempt("Read file", [&] {
        ZFileStream file(path);
        hasDigest = ReadDigest(file) == digest;
    });
    ThrowIfClosing();
    return hasDigest;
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

bool ZFileMark::Matches(const ZString& path) const
{
    if (MatchesStatus(path))
        return true;
    platform::FileStatus status;
    if (const int error = platform::GetStatus(ToSystemPath(path), status); error && error != ENOENT && error != ENOTDIR)
        return true;
    return !digest.IsEmpty() && ZFile::GetSize(path) == size && HasDigest(path, digest);
}

bool ZFileMark::Recognize(const ZString& path)
{
    if (MatchesStatus(path))
        return true;
    // Asked before the file is read: what changes it meanwhile gives it another time.
    platform::FileStatus status;
    const int error = platform::GetStatus(ToSystemPath(path), status);
    if (!Matches(path))
        return false;
    if (!error)
        time = status.writeTime;
    return true;
}
