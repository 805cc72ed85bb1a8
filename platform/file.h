#pragma once
#include <cstdint>
#include <string>
#include <vector>

// Files and folders. Paths are the system's own bytes, UTF-8 by convention. What can fail gives the system's error
// number, or 0; ErrorText says what it means.
//
// Whatever writes, moves or deletes follows only the links of this user and of root. Otherwise anybody who can write to
// the folder too would choose the file.
namespace platform {

struct FileStatus {
    bool isFolder = false;
    bool isLink = false;
    int64_t size = 0;
    // Seconds since 1970, UTC.
    int64_t creationTime = 0;
    int64_t writeTime = 0;
    int64_t accessTime = 0;
    // Device and inode identify a file: two paths with the same pair lead to the same file.
    uint64_t device = 0;
    uint64_t inode = 0;
};

enum class Links { Follow, Stay };

// Who may use a new file or folder.
enum class Rights {
    // As the user's other programs make them.
    Usual,
    // Where others may write to the folder around it: whoever may use that. A file they can only read. Where a drive
    // has no rights to set, this isn't a failure.
    AsAround,
};

int GetStatus(const std::string& path, FileStatus& status, Links links = Links::Follow);

// While it lives, nothing is written, moved or deleted by way of a link that leads out of the folder, if others may
// write there: they can give one of this user's links any name in it. Links on the way to the folder are followed.
class ConfinedFolder {
public:
    explicit ConfinedFolder(const std::string& path);
    ~ConfinedFolder();
    ConfinedFolder(const ConfinedFolder&) = delete;
    ConfinedFolder& operator=(const ConfinedFolder&) = delete;

private:
    friend class Place;

    // Whether the path lies in a confined folder, but has led to a folder outside.
    static bool LeadsOut(const std::string& path, int opened);

    const std::string m_path;
    // The path without links. The folder may still be missing.
    const std::string m_place;
};

class File {
public:
    enum class Mode {
        Read,
        // Reads and writes a file that exists.
        Edit,
        // Reads and writes a new file; an old one of that name is removed first.
        Create,
    };

    File() = default;
    ~File() { Close(); }
    File(const File&) = delete;
    File& operator=(const File&) = delete;

    // Refuses folders, and to read what is no regular file either: a device may never end. Writes into no file of
    // another user (ForeignFile).
    int Open(const std::string& path, Mode mode);
    bool IsOpen() const { return m_handle >= 0; }
    int Close();

    // Reads up to count bytes; fewer only at the end of the file.
    int Read(int64_t position, void* buffer, int64_t count, int64_t& delivered);
    // Writes all bytes, or fails after some of them.
    int Write(int64_t position, const void* bytes, int64_t count);
    int GetSize(int64_t& size);
    // As the function of that name, for what was opened: whoever may write to its folder can exchange a path meanwhile.
    bool BelongsToOthers() const;
    // Takes the right to write to it from all others. Where a drive has no rights to set, this isn't a failure.
    void KeepToOwner();
    int SetSize(int64_t size);
    // Seconds since 1970, UTC. The next write changes it again. Some drives keep the time of writing.
    int SetWriteTime(int64_t time);
    // Copies all of the source to the beginning of this file, the quickest way the file system knows.
    int CopyFrom(File& source);

private:
    friend class TemporaryFile;
    friend class MappedFile;
    friend int SyncToDisk(const std::vector<const File*>& files);

    int m_handle = -1;
};

// A new file that will take another's place. Until then it has no name where the file system can do that, so that
// next to nothing is left behind when the program is killed. What is, the next program that saves a file in that folder
// removes.
class TemporaryFile {
public:
    TemporaryFile() = default;
    ~TemporaryFile() { Discard(); }
    TemporaryFile(const TemporaryFile&) = delete;
    TemporaryFile& operator=(const TemporaryFile&) = delete;

    // Opens the file in the target's folder, with the target's access rights. Of a link, its target counts. Refuses a
    // target that exists and is no ordinary file.
    int Open(const std::string& target, File& file, Rights rights = Rights::Usual);
    // Gives the file the target's name in one step and closes it. With sync it is on the disk then; a target that
    // exists is never replaced before its successor is on the disk.
    int Publish(File& file, bool sync);
    // As Publish, for a file whose content is on the disk already.
    int PublishSynced(File& file);
    void Discard();

private:
    int GiveName(File& file, bool replaces);

    std::string m_target;
    // In the target's folder. Empty while the temporary file has no name.
    std::string m_name;
};

// A whole file in memory, read-only.
class MappedFile {
public:
    enum class Step { None, Open, Size, Map };

    MappedFile() = default;
    ~MappedFile() { Close(); }
    MappedFile(const MappedFile&) = delete;
    MappedFile& operator=(const MappedFile&) = delete;

    // Tells which step failed, and why. An empty file can't be mapped.
    Step Open(const std::string& path, int& error);
    void Close();

    // Null when nothing is mapped.
    const uint8_t* GetData() const { return m_data; }
    int64_t GetSize() const { return m_size; }

private:
    const uint8_t* m_data = nullptr;
    int64_t m_size = 0;
};

struct FolderEntry {
    std::string name;
    // Also for a link to a folder.
    bool isFolder = false;
};

// All entries but "." and "..", sorted by their bytes.
int ReadFolder(const std::string& path, std::vector<FolderEntry>& entries);

int CreateFolder(const std::string& path, Rights rights = Rights::Usual);
// Takes all rights to a folder from everybody but its owner.
int MakeFolderPrivate(const std::string& path);
// Removes an empty folder.
int RemoveFolder(const std::string& path);
// Removes a file or a link, read-only ones too.
int DeleteFile(const std::string& path);
// Never replaces anything.
int Rename(const std::string& path, const std::string& newPath);
// Takes an existing file's place in one step, once the moved file is on the disk.
int Replace(const std::string& path, const std::string& newPath);
// Makes a symbolic link that leads where the given one does, in place of a file that may exist there.
int CopyLink(const std::string& link, const std::string& newPath);
// Seconds since 1970, UTC. A null pointer leaves that time as it is.
int SetTimes(const std::string& path, const int64_t* writeTime, const int64_t* accessTime);
// Returns when everything written so far to the folder's disk is there.
int SyncToDisk(const std::string& folder);
// As above, for the disks of open files.
int SyncToDisk(const std::vector<const File*>& files);

// Empty when there is none.
std::string GetCurrentFolder();
int SetCurrentFolder(const std::string& path);

// Where the user finds his disks: "/", then what is mounted from a disk, a stick or another computer, sorted.
std::vector<std::string> GetDrives(const std::string& mountTable = "/proc/self/mounts");
// The folder at which the disk with this path is mounted, with all links resolved. Of a path that doesn't exist, its
// nearest folder counts.
std::string GetMountPoint(std::string path);
// Whether it is there and another user's, as far as its disk knows owners.
bool BelongsToOthers(const std::string& path);
// Whether others may write to the folder, and so can have moved anything of this user's there.
bool IsOpenToOthers(const std::string& folder);
// Whether the folder is another user's, who lets this one create no files there.
bool IsClosed(const std::string& folder);
// Whether this user may replace or delete it. Somebody else's he may not in a folder with the sticky bit.
bool CanReplace(const std::string& path);
// The account that the file or folder belongs to; a number when that has no name.
std::string GetOwner(const std::string& path);
// The other user's file, or closed folder, that keeps this one from changing the path. Empty if there is none.
std::string FindRefusal(const std::string& path);
// How many bytes this user can still write to the disk with this path; also 0 when that is unknown. Of a path that
// doesn't exist, its nearest folder counts.
int64_t GetFreeSpace(const std::string& path);
// The path without links; empty when it leads nowhere.
std::string ResolveLinks(const std::string& path);

// From standard input; fewer bytes than asked for only at its end.
int64_t ReadConsole(void* buffer, int64_t count);
int WriteConsole(const void* bytes, int64_t count);
int FlushConsole();

}
