#pragma once

namespace platform {

// Beside the system's error numbers: a link that another user has made, or can have moved, is never followed to write
// something.
constexpr int ForeignLink = -1;
// Nothing is written into another user's file either: he could change it afterwards.
constexpr int ForeignFile = -2;

// What the system says about an error number, in English, without a line break. Take errno right after the failing
// call: anything in between may change it.
const char* ErrorText(int error);

// Whether a file could not be written because the disk is full, the user's share of it is, or the disk takes no file of
// that size.
bool IsNoRoom(int error);

}
