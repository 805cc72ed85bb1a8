#include "platform/folder_exchange.h"
#include <cerrno>
#include <cstdio>
#include <fcntl.h>
#include <filesystem>

namespace platform {

int CloneFolder(const std::string& path, const std::string& newPath)
{
    using enum std::filesystem::copy_options;
    std::error_code error;
    if (!is_directory(std::filesystem::symlink_status(path, error)))
        return ENOTDIR;
    std::filesystem::copy(path, newPath, recursive | create_hard_links | copy_symlinks, error);
    return error.value();
}

int Exchange(const std::string& path, const std::string& other)
{
    return renameat2(AT_FDCWD, path.c_str(), AT_FDCWD, other.c_str(), RENAME_EXCHANGE) < 0 ? errno : 0;
}

}
