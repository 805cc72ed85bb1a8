#include "platform/folder_exchange.h"
#include "platform/error.h"
#include "platform/file.h"
#include "platform/own_links.h"
#include <cerrno>
#include <cstdio>
#include <dirent.h>
#include <fcntl.h>
#include <filesystem>
#include <memory>
#include <string_view>
#include <sys/stat.h>
#include <unistd.h>

namespace platform {

// Whether we may change the folder and all folders in it.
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

std::string GetDraftPath(const std::string& path)
{
    const std::string folder = FolderOf(path);
    return folder + "/.corvinta-" + std::to_string(geteuid()) + path.substr(path.rfind('/')) + ".part";
}

int PrepareDraft(const std::string& draft)
{
    Place place;
    if (const int refused = place.Find(FolderOf(draft)))
        return refused;
    if (mkdirat(place.GetFolder(), place.GetName(), 0700) == 0)
        return 0;
    return errno != EEXIST ? errno : BelongsToOthers(FolderOf(draft)) ? EACCES : 0;
}

// Goes from folder to folder by their handles: whoever can write there, too, can't lead it to others meanwhile.
static int Clone(int parent, const char* name, int newParent, const char* newName)
{
    const auto open = [](int folder, const char* entry) {
        const int handle = openat(folder, entry, O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC);
        const auto closeFolder = [](DIR* folder) { closedir(folder); };
        return std::unique_ptr<DIR, decltype(closeFolder)>(handle < 0 ? nullptr : fdopendir(handle));
    };
    struct stat status;
    const auto source = open(parent, name);
    if (!source || fstat(dirfd(source.get()), &status) < 0 || mkdirat(newParent, newName, status.st_mode & 07777) < 0)
        return errno;
    const auto target = open(newParent, newName);
    if (!target)
        return errno;
    const int from = dirfd(source.get());
    const int to = dirfd(target.get());
    for (;;) {
        errno = 0;
        const dirent* entry = readdir(source.get());
        if (!entry)
            return errno;
        const char* each = entry->d_name;
        if (each == std::string_view(".") || each == std::string_view(".."))
            continue;
        if (fstatat(from, each, &status, AT_SYMLINK_NOFOLLOW) < 0)
            return errno;
        int error = 0;
        char first = 0;
        if (S_ISDIR(status.st_mode))
            error = Clone(from, each, to, each);
        else if (S_ISLNK(status.st_mode) && readlinkat(from, each, &first, 1) == 1 && first == '.')
            error = ELOOP;
        else if (linkat(from, each, to, each, 0) < 0)
            error = errno;
        if (error)
            return error;
    }
}

int CloneFolder(const std::string& path, const std::string& newPath)
{
    Place place, newPlace;
    if (const int refused = place.Find(path))
        return refused;
    if (const int refused = newPlace.Find(newPath))
        return refused;
    if (const int denied = CheckAccess(path))
        return denied;
    return Clone(place.GetFolder(), place.GetName(), newPlace.GetFolder(), newPlace.GetName());
}

int Exchange(const std::string& path, const std::string& other)
{
    Place place, otherPlace;
    if (const int refused = place.Find(path))
        return refused;
    if (const int refused = otherPlace.Find(other))
        return refused;
    const auto move = [&](unsigned flags) {
        return renameat2(otherPlace.GetFolder(), otherPlace.GetName(), place.GetFolder(), place.GetName(), flags) == 0;
    };
    return move(RENAME_EXCHANGE) || (errno == ENOENT && move(RENAME_NOREPLACE)) ? 0 : errno;
}

}
