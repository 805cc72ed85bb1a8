#include "data/file/room.h"
#include "data/file/atomic_file.h"
#include "data/file/file.h"
#include "data/file/file_support.h"
#include <algorithm>
#include <map>

void RequireRoom(const std::vector<ZNewFile>& files, const ZString& what)
{
    struct Disk {
        // Has all files that go there.
        ZString folder;
        int64_t growth = 0;
        int64_t besideFormer = 0;
        int64_t largest = 0;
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
        const int64_t former = file.keepsFormer ? 0 : std::max<int64_t>(ZFile::GetSize(file.path), 0);
        disk.growth += file.size - former;
        disk.besideFormer += std::min(file.size, former);
        disk.largest = std::max(disk.largest, file.size);
    }
    constexpr int64_t MB = 1 << 20;
    for (const auto& [mountPoint, disk] : disks) {
        // Many new files are written before the first old one goes.
        const int64_t taken = std::max<int64_t>(disk.growth, 0)
            + std::min(disk.besideFormer, ZFileReplacements::MaxBytes + disk.largest);
        const int64_t needed = taken + SpareRoom;
        const int64_t free = platform::GetFreeSpace(mountPoint);
        if (taken > 0 && free > 0 && needed > free)
            throw ZException(ZFormat("There is not enough room in \"{0}\" for {1}: {2} MB must be free, but only {3} "
                                     "MB is.",
                                 disk.folder, what, (needed + MB - 1) / MB, free / MB),
                ZErrorCode::NoRoom);
    }
}
