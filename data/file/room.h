#pragma once
#include "foundation/text/string.h"

// What stays free on a disk, for the songs, settings and logs that are saved there next.
inline constexpr int64_t SpareRoom = 10 << 20;

// Throws a ZException of ZErrorCode::NoRoom, whose text is for the user, when so many new bytes would leave less than
// the spare room on the disk with the folder, which may not exist yet. Where the disk doesn't tell, or sets this user a
// limit of his own, only the writing finds out, and fails with the same code.
//
//     RequireRoom(folder, size, "addon Brass");
void RequireRoom(const ZString& folder, int64_t bytes, const ZString& what);
