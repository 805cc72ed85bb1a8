#include "data/file/room.h"
#include "data/file/file_support.h"
#include "foundation/text/units.h"

ZString FormatRoom(int64_t bytes)
{
    constexpr int64_t GiB = 1 << 30;
    return bytes < 2 * GiB ? FormatByteSize(bytes) : ZFormat("{0} MB", bytes >> 20);
}

void RequireRoom(const ZString& folder, int64_t bytes, const ZString& what)
{
    int64_t free = 0;
    const auto mayFit = [&] {
        free = platform::GetFreeSpace(ToSystemPath(folder));
        // A disk that tells 0 may be full, or not know.
        return bytes <= 0 || free <= 0 || bytes <= free - SpareRoom;
    };
    if (mayFit())
        return;
    // The user may just have made room.
    platform::FinishDeletions(ToSystemPath(folder));
    if (mayFit())
        return;
    throw ZLackOfRoom(
        ZFormat("There is not enough room in \"{0}\" for {1}: {2} is needed, and {3} more for your own files, "
                "but only {4} is free.",
            folder, what, FormatRoom(bytes), FormatRoom(SpareRoom), FormatRoom(free)),
        folder);
}

bool LacksSpareRoom(const ZString& folder)
{
    const int64_t free = platform::GetFreeSpace(ToSystemPath(folder));
    return free > 0 && free < SpareRoom;
}

bool MayBeFull(const ZString& folder)
{
    return platform::GetFreeSpace(ToSystemPath(folder)) == 0;
}

bool AreOnOneDisk(const ZString& folder, const ZString& other)
{
    return platform::GetMountPoint(ToSystemPath(folder)) == platform::GetMountPoint(ToSystemPath(other));
}
