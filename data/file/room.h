#pragma once
#include "foundation/text/exception.h"
#include <vector>

// What stays free, for the songs, settings and logs that are saved there next.
inline constexpr int64_t SpareRoom = 10 << 20;

struct ZNewFile {
    // Neither the file nor its folder need exist yet.
    ZString path;
    // What is still to be written of it.
    int64_t size;
    // What has that name stays until all files are complete, such as a program, or the part of a download that has
    // come. Otherwise it goes some time after its successor is complete.
    bool keepsFormer = false;
};

// To be called before the files are written, one after the other: what doesn't fit isn't begun. Throws with
// ZErrorCode::NoRoom, and a text for the user, when a disk has no room for them and the spare room. A disk that tells 0
// is full, or doesn't know, and some set this user a limit of his own: there the writing fails with the same code.
//
//     RequireRoom({{path, size}}, "addon Brass");
void RequireRoom(const std::vector<ZNewFile>& files, const ZString& what);
