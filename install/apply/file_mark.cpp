#include "install/apply/file_mark.h"
#include "data/file/file.h"
#include "data/file/file_stream.h"
#include "data/file/system_path.h"
#include "data/stream/md5.h"
#include "data/tree/xml_item.h"
#include "foundation/text/exception.h"
#include "platform/file.h"
#include <cerrno>
#include <cstdlib>

ZFileMark ZFileMark::Load(const ZXmlItem& recordItem)
{
    return {recordItem.GetAttributeInt64("size", -1), recordItem.GetAttributeInt64("time"),
        recordItem.GetAttributeText("md5"), recordItem.GetAttributeBool("others"),
        recordItem.GetAttributeInt64("before")};
}

bool HasDigest(const ZString& path, const ZString& digest)
{
    ZMd5Stream content;
    return Attempt("Read file", [&] { ZFileStream(path).CopyTo(content); }) && content.GetDigestText() == digest;
}

ZFileMark ZFileMark::Find(const ZString& path)
{
    const std::string systemPath = ToSystemPath(path);
    const ZString digest = ZString::FromUtf8(platform::GetLabel(systemPath));
    platform::FileStatus status;
    if (digest.IsEmpty() || platform::GetStatus(systemPath, status) || !HasDigest(path, digest))
        return {};
    return {status.size, status.writeTime, digest, platform::BelongsToOthers(systemPath)};
}

void ZFileMark::RemoveLabels(const ZString& path)
{
    Attempt("Remove labels", [&] {
        ZFile::WalkTree(path, [](const ZString& entry, bool isFolder) {
            const std::string systemPath = ToSystemPath(entry);
            platform::File file;
            if (!isFolder && !platform::GetLabel(systemPath).empty()
                && file.Open(systemPath, platform::File::Mode::Read) == 0)
                file.SetLabel({});
        });
    });
}

void ZFileMark::Store(ZXmlItem& recordItem) const
{
    if (before)
        recordItem.SetAttribute("before", before);
    if (!IsKnown())
        return;
    recordItem.SetAttribute("size", size);
    if (time || !size)
        recordItem.SetAttribute("time", time);
    if (!digest.IsEmpty())
        recordItem.SetAttribute("md5", digest);
    if (isOthers)
        recordItem.SetAttribute("others", 1);
}

bool ZFileMark::MatchesStatus(const ZString& path) const
{
    platform::FileStatus status;
    if (platform::GetStatus(ToSystemPath(path), status) || status.isFolder)
        return false;
    if (status.size == 0)
        return true;
    if (!IsKnown())
        return status.changeTime <= before;
    // FAT drives keep every other second.
    return status.size == size && (before ? status.writeTime <= before : std::abs(status.writeTime - time) <= 1);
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
