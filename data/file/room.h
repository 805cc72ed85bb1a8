#pragma once
#include "foundation/text/exception.h"
#include <vector>

// How much a disk can still take. A folder stands for its disk, and need not exist yet.

// What stays free, for the songs, settings and logs that are saved there next.
inline constexpr int64_t SpareRoom = 10 << 20;

struct ZNewFile {
    // Neither the file nor its folder need exist yet.
    ZString path;
    // What is still to be written of it.
    int64_t size;
    // A file of that name stays until all new ones are complete. Otherwise it goes as soon as its successor is.
    bool keepsFormer = false;
};

// To be called before the files are written, one after the other: what doesn't fit isn't begun. Throws with
// ZErrorCode::NoRoom, and a text for the user, when a disk has no room for them and the spare room. A disk that tells 0
// is full, or doesn't know, and some set this user a limit of his own: there the writing fails with the same code.
//
//     RequireRoom({{path, size}}, "addon Brass");
void RequireRoom(const std::vector<ZNewFile>& files, const ZString& what);

// A disk tells that it lacks room. It has the folder.
class ZLackOfRoom : public ZException {
public:
    ZLackOfRoom(ZString message, ZString folder)
        : ZException(std::move(message), ZErrorCode::NoRoom)
        , m_folder(std::move(folder))
    {
    }

    const ZString& GetFolder() const { return m_folder; }

private:
    ZString m_folder;
};

// For sizes that the user compares. With whole gigabytes, 2.9 that are needed would look like 2.1 that are free.
ZString FormatRoom(int64_t bytes);

// Throws a ZLackOfRoom, whose text is for the user, when so many new bytes would leave less than the spare room. Where
// the disk doesn't tell, or sets this user a limit of his own, only the writing finds out, and fails with
// ZErrorCode::NoRoom, too.
//
//     RequireRoom(folder, size, "addon Brass");
void RequireRoom(const ZString& folder, int64_t bytes, const ZString& what);
// What is deleted in one folder frees room in the other.
bool AreOnOneDisk(const ZString& folder, const ZString& other);
