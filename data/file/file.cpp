#include "data/file/file.h"
#include "data/file/atomic_file.h"
#include "data/file/file_support.h"
#include "foundation/text/fold.h"
#include <cerrno>

using namespace file_support;

namespace {

ZString WithoutEndSeparators(ZString path)
{
    while (path.Length() > 1 && path.EndsWith(u"/"))
        path.Erase(path.Length() - 1, 1);
    return path;
}

void CopyFile(const ZString& source, const ZString& destination, ZDurability durability)
{
    ZFileStream input(source);
    ZAtomicFileStream output(destination);
    output.CopyFrom(input);
    output.Commit(durability);
}

void CopyLink(const ZString& source, const ZString& destination)
{
    if (int error = platform::CopyLink(ToSystemPath(source), ToSystemPath(destination)))
        Fail(error, "Could not create path \"{0}\".", destination);
}

void CopyEntries(const ZString& source, const ZString& destination)
{
    ZFile::CreatePath(destination);
    for (const ZFileEntry& entry : ZFile::GetEntries(source)) {
        const ZString from = EntryPath(source, entry.name);
        const ZString to = EntryPath(destination, entry.name);
        FileStatus status;
        GetStatus(from, status, Links::Stay);
        if (status.isLink)
            CopyLink(from, to);
        else if (status.isFolder)
            CopyEntries(from, to);
        else
            ZFile::Copy(from, to);
    }
}

void MoveTree(const ZString& source, const ZString& destination)
{
    FileStatus status;
    GetStatus(source, status, Links::Stay);
    if (status.isFolder) {
        // What doesn't exist yet can take the whole folder at once.
        if (platform::Rename(ToSystemPath(source), ToSystemPath(destination)) == 0)
            return;
        ZFile::CreatePath(destination);
        for (const ZFileEntry& entry : ZFile::GetEntries(source))
            MoveTree(EntryPath(source, entry.name), EntryPath(destination, entry.name));
        platform::RemoveFolder(ToSystemPath(source));
        return;
    }
    if (platform::Replace(ToSystemPath(source), ToSystemPath(destination)) == 0)
        return;
    if (status.isLink)
        CopyLink(source, destination);
    else
        CopyFile(source, destination, ZDurability::Disk);
    // The file has arrived; a source that can't be deleted is no reason to say otherwise.
    platform::DeleteFile(ToSystemPath(source));
}

// A folder copied or moved into itself would never end.
void CheckDestination(const ZString& source, const ZString& destination)
{
    const auto toFolder = [](const ZString& path) { return EntryPath(ZFile::NormalizePath(path), {}); };
    if (source.IsEmpty() || destination.IsEmpty() || toFolder(destination).StartsWith(toFolder(source)))
        Fail(EINVAL, "Could not create path \"{0}\".", destination);
}

// The last possible day stands in for one that the month doesn't have.
int64_t ToFileTime(ZDateTime time, const ZString& path)
{
    time.microsecond = 0;
    for (int lowered = 0; lowered <= 3 && time.month >= 1 && time.month <= 12; ++lowered, --time.day) {
        const int64_t seconds = time.ToSeconds();
        if (ZDateTime::FromSeconds(seconds) == time)
            return seconds - ZDateTime::SecondsAt1970;
    }
    Fail(EINVAL, "Could not set system times to {0}.", path);
}

}

bool ZFile::Exists(const ZString& path)
{
    FileStatus status;
    return path.IsEmpty() || GetStatus(path, status) == 0;
}

bool ZFile::IsFolder(const ZString& path)
{
    return (path.Length() == 2 && IsDrive(path)) || IsAccessibleFolder(path);
}

bool ZFile::IsAccessibleFolder(const ZString& path)
{
    FileStatus status;
    return path.IsEmpty() || (GetStatus(path, status) == 0 && status.isFolder);
}

bool ZFile::IsFile(const ZString& path)
{
    return Exists(path) && !IsFolder(path);
}

bool ZFile::IsSame(const ZString& path, const ZString& other)
{
    FileStatus status, otherStatus;
    return GetStatus(path, status) == 0 && GetStatus(other, otherStatus) == 0 && IsSameFile(status, otherStatus);
}

bool ZFile::IsHiddenEntry(const ZString& folder, const ZString& name)
{
    return !folder.IsEmpty() && (name.IsEmpty() || name.StartsWith(u"."));
}

void ZFile::SetCurrentFolder(const ZString& path)
{
    platform::SetCurrentFolder(ToSystemPath(path));
}

bool ZFile::CreateFolder(const ZString& path, platform::Rights rights)
{
    if (IsFolder(path))
        return false;
    const int error = platform::CreateFolder(ToSystemPath(path), rights);
    // Another thread or program may have been quicker.
    if (error && !IsFolder(path)) {
        FileStatus status;
        if (error == EEXIST && GetStatus(path, status))
            throw ZException(ZFormat("Could not create path \"{0}\". It is a link to a folder that can't be reached. "
                                     "Mount its drive and try again.",
                path));
        Fail(error, "Could not create path \"{0}\".", path);
    }
    return !error;
}

bool ZFile::CreatePath(const ZString& path, platform::Rights rights)
{
    if (IsFolder(path))
        return false;
    bool isCreated = false;
    for (int32_t i = 0; i <= path.Length(); ++i)
        if (i == path.Length() || path[i] == '/')
            isCreated |= CreateFolder(path.Left(i), rights);
    return isCreated;
}

void ZFile::Delete(const ZString& path)
{
    if (int error = platform::DeleteFile(ToSystemPath(path)))
        Fail(error, "Could not delete file \"{0}\".", path);
}

void ZFile::RemoveFolder(const ZString& path)
{
    if (int error = platform::RemoveFolder(ToSystemPath(path)))
        Fail(error, "Could not remove directory \"{0}\".", path);
}

void ZFile::WalkTree(const ZString& path, const Visit& visit, bool skipRoot)
{
    // With a "/" at its end a link would stand for the folder that it leads to.
    const ZString entry = WithoutEndSeparators(path);
    FileStatus status;
    GetStatus(entry, status, Links::Stay);
    if (!status.isFolder)
        return visit(entry, false);
    for (const ZFileEntry& inner : GetEntries(entry))
        WalkTree(EntryPath(entry, inner.name), visit);
    if (!skipRoot)
        visit(entry, true);
}

void ZFile::DeleteFolder(const ZString& path)
{
    // None of them can be removed, but the attempt would empty a folder that nobody has named.
    const ZString name = GetFileName(WithoutEndSeparators(path));
    if (name.IsEmpty() || name == u"." || name == u"..")
        Fail(EPERM, "Could not remove directory \"{0}\".", path);
    WalkTree(path, [](const ZString& entry, bool isFolder) { isFolder ? RemoveFolder(entry) : Delete(entry); });
}

void ZFile::Rename(const ZString& path, const ZString& newPath, bool skipEqual)
{
    if (skipEqual && CompareAccentInsensitive(path, newPath) == 0)
        return;
    if (int error = platform::Rename(ToSystemPath(path), ToSystemPath(newPath)))
        Fail(error, "Could not rename file \"{0}\" to \"{1}\".", path, newPath);
}

void ZFile::Copy(const ZString& source, const ZString& destination)
{
    CopyFile(source, destination, ZDurability::System);
}

void ZFile::CopyToFolder(const ZString& file, const ZString& folder)
{
    Copy(file, CombinePath(folder, GetFileName(file)));
}

void ZFile::CopyFolder(const ZString& source, const ZString& destination)
{
    if (!IsFolder(source))
        return Copy(source, destination);
    CheckDestination(source, destination);
    CopyEntries(source, destination);
}

void ZFile::Move(const ZString& source, const ZString& destination)
{
    const ZString from = WithoutEndSeparators(source);
    if (IsSame(from, destination))
        return;
    CheckDestination(from, destination);
    MoveTree(from, destination);
}

void ZFile::SyncToDisk(const ZString& folder)
{
    if (int error = platform::SyncToDisk(ToSystemPath(folder)))
        Fail(error, "Could not write all files in \"{0}\" to the disk.", folder);
}

int64_t ZFile::GetSize(const ZString& path)
{
    FileStatus status;
    return GetStatus(path, status) == 0 && !status.isFolder ? status.size : -1;
}

ZFileTimes ZFile::GetTimes(const ZString& path)
{
    FileStatus status;
    const int error = GetStatus(path, status);
    if (error || status.isFolder)
        Fail(error ? error : EISDIR, "Cannot retrieve file time of  \"{0}\".", path);
    const auto convert = [](int64_t time) { return ZDateTime::FromSeconds(time + ZDateTime::SecondsAt1970); };
    return {convert(status.creationTime), convert(status.writeTime), convert(status.accessTime)};
}

void ZFile::SetTimes(const ZString& path, const ZDateTime* lastWrite, const ZDateTime* lastAccess)
{
    FileStatus status;
    int error = GetStatus(path, status);
    if (error || status.isFolder)
        Fail(error ? error : EISDIR, "Cannot change file time for \"{0}\".", path);
    const int64_t writeTime = lastWrite ? ToFileTime(*lastWrite, path) : 0;
    const int64_t accessTime = lastAccess ? ToFileTime(*lastAccess, path) : 0;
    error
        = platform::SetTimes(ToSystemPath(path), lastWrite ? &writeTime : nullptr, lastAccess ? &accessTime : nullptr);
    if (error)
        Fail(error, "Could not set system times to {0}.", path);
}
