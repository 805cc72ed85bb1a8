#pragma once
#include "foundation/text/string.h"

// How much a disk can still take. A folder stands for its disk, and need not exist yet.

// What stays free, for the songs, settings and logs that are saved there next.
inline constexpr int64_t SpareRoom = 10 << 20;

// Throws a ZException of ZErrorCode::NoRoom, whose text is for the user, when so many new bytes would leave less than
// the spare room. Where the disk doesn't tell, or sets this user a limit of his own, only the writing finds out, and
// fails with the same code.
//
//     RequireRoom(folder, size, "addon Brass");
void RequireRoom(const ZString& folder, int64_t bytes, const ZString& what);
// The disk tells that it has less than the spare room.
bool LacksSpareRoom(const ZString& folder);
// The disk tells 0. Where it doesn't know, there is room all the same.
bool MayBeFull(const ZString& folder);

// What is deleted in one folder frees room in the other.
bool AreOnOneDisk(const ZString& folder, const ZString& other);
