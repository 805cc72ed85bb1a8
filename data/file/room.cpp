#include "data/file/room.h"
#include "data/file/file.h"
#include "data/file/file_support.h"
#include "foundation/text/units.h"
#include <algorithm>
#include <map>

void RequireRoom(const std::vector<ZNewFile>& files, const ZString& what)
{
    struct Disk {
        // Has all files that go there.
        ZString folder;
        int64_t taken = 0;
        // A file lies beside its predecessor until it is complete.
        int64_t mostTaken = 0;
    };
    std::map<std::string, Disk> disks;
    // Any folder may be a link to another disk.
    std::map<ZString, Disk*> folders;
    for (const ZNewFile& file : files) {
        const auto [folder, isNew] = folders.try_emplace(GetDirectory(file.path));
        if (isNew)
            folder->second
                = &disks.try_emplace(platform::GetMountPoint(ToSystemPath(folder->first)), Disk{folder->first})
                       .first->second;
        Disk& disk = *folder->second;
        while (!file.path.StartsWith(file_support::EntryPath(disk.folder, {})))
            disk.folder = GetDirectory(disk.folder);
        disk.mostTaken = std::max(disk.mostTaken, disk.taken + file.size);
        disk.taken += file.size - (file.keepsFormer ? 0 : std::max<int64_t>(ZFile::GetSize(file.path), 0));
    }
    constexpr int64_t MB = 1 << 20;
    for (const auto& [mountPoint, disk] : disks) {
        const int64_t free = platform::GetFreeSpace(mountPoint);
        const int64_t needed = disk.mostTaken + SpareRoom;
        if (disk.mostTaken > 0 && free > 0 && needed > free)
            throw ZException(ZFormat("There is not enough room in \"{0}\" for {1}: {2} MB must be free, but only {3} "
                                     "MB is.",
                                 disk.folder, what, (needed + MB - 1) / MB, free / MB),
                ZErrorCode::NoRoom);
    }
}

ZString FormatRoom(int64_t bytes)
{
    constexpr int64_t GiB = 1 << 30;
    return bytes < 2 * GiB ? FormatByteSize(bytes) : ZFormat("{0} MB", bytes >> 20);
}

void RequireRoom(const ZString& folder, int64_t bytes, const ZString& what)
{
    const int64_t free = platform::GetFreeSpace(ToSystemPath(folder));
    if (bytes <= 0 || free <= 0 || bytes <= free - SpareRoom)
        return;
    throw ZLackOfRoom(
        ZFormat("There is not enough room in \"{0}\" for {1}: {2} is needed, and {3} more for your own files, "
                "but only {4} is free.",
            folder, what, FormatRoom(bytes), FormatRoom(SpareRoom), FormatRoom(free)),
        folder);
}

bool AreOnOneDisk(const ZString& folder, const ZString& other)
{
    return platform::GetMountPoint(ToSystemPath(folder)) == platform::GetMountPoint(ToSystemPath(other));
}
