#include "platform/shared_file.h"
#include <cerrno>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

namespace platform {

FileStamp GetFileStamp(const std::string& path)
{
    struct stat status;
    if (stat(path.c_str(), &status) != 0)
        return {};
    return {status.st_size, status.st_ino, status.st_ctim.tv_sec * 1'000'000'000 + status.st_ctim.tv_nsec};
}

UserLock::UserLock(const std::string& path)
    : m_handle(open(path.c_str(), O_RDWR | O_CREAT | O_NOFOLLOW | O_CLOEXEC, 0600))
{
    while (m_handle >= 0 && flock(m_handle, LOCK_EX) != 0 && errno == EINTR) { }
}

UserLock::~UserLock()
{
    if (m_handle >= 0)
        close(m_handle);
}

}
