#pragma once
#include <cstdint>
#include <string>

// For files that several programs change.
namespace platform {

// Tells one version of a file from the next, finer than FileStatus. All zero when there is no file.
struct FileStamp {
    int64_t size = 0;
    uint64_t inode = 0;
    int64_t changeNanoseconds = 0;

    bool operator==(const FileStamp&) const = default;
};
FileStamp GetFileStamp(const std::string& path);

// Waits until no other program of this user holds the lock that the path's file stands for. The file is made when it's
// missing, and only the user can open it, so nobody else keeps him waiting. The lock ends with its process. Where the
// file can't be made, or the file system knows no locks, nothing is locked.
class UserLock {
public:
    explicit UserLock(const std::string& path);
    ~UserLock();
    UserLock(const UserLock&) = delete;
    UserLock& operator=(const UserLock&) = delete;

private:
    const int m_handle;
};

}
