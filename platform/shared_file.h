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

// Waits until no other program holds the folder's lock. The lock leaves no file behind and ends with its process. A
// folder that is missing, or whose file system knows no locks, isn't locked.
class FolderLock {
public:
    explicit FolderLock(const std::string& folder);
    ~FolderLock();
    FolderLock(const FolderLock&) = delete;
    FolderLock& operator=(const FolderLock&) = delete;

private:
    const int m_handle;
};

}
