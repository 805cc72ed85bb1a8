#include "platform/folder_exchange.h"
#include "platform/own_links.h"
#include <cerrno>
#include <cstdio>
#include <fcntl.h>
#include <filesystem>
#include <unistd.h>

namespace platform {

static int CheckAccess(const std::filesystem::path& folder)
{
    if (access(folder.c_str(), R_OK | W_OK | X_OK) < 0)
        return errno;
    std::error_code error;
    for (std::filesystem::directory_iterator entry(folder, error), end; entry != end; entry.increment(error))
        if (is_directory(entry->symlink_status(error)))
            if (const int denied = CheckAccess(entry->path()))
                return denied;
    return error.value();
}

bool CanChangeFolder(const std::string& path)
{
    return CheckAccess(path) == 0;
}

int CloneFolder(const std::string& path, const std::string& newPath)
{
    using enum std::filesystem::copy_options;
    std::error_code error;
    if (!is_directory(std::filesystem::symlink_status(path, error)))
        return ENOTDIR;
    if (const int refused = CheckWayTo(newPath))
        return refused;
    if (const int denied = CheckAccess(path))
        return denied;
    std::filesystem::copy(path, newPath, recursive | create_hard_links | copy_symlinks, error);
    return error.value();
}

int Exchange(const std::string& path, const std::string& other)
{
    for (const std::string& each : {path, other})
        if (const int refused = CheckWayTo(each))
            return refused;
    return renameat2(AT_FDCWD, path.c_str(), AT_FDCWD, other.c_str(), RENAME_EXCHANGE) < 0 ? errno : 0;
}

}
