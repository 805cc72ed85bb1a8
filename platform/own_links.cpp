#include "platform/own_links.h"
#include "platform/error.h"
#include "platform/file.h"
#include "platform/folders.h"
#include <algorithm>
#include <cerrno>
#include <climits>
#include <fcntl.h>
#include <filesystem>
#include <linux/openat2.h>
#include <mutex>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

namespace platform {

// In a container root's files may seem to be somebody else's, as "/" does. On a home from a server the user's own may,
// as the home folder does.
static bool IsTrusted(const struct stat& link)
{
    static const uid_t root = [] {
        struct stat status;
        return lstat("/", &status) == 0 ? status.st_uid : 0;
    }();
    const uid_t user = geteuid();
    if (link.st_uid == user || link.st_uid == 0 || link.st_uid == root)
        return true;
    // By "sudo -E", root has the home of somebody else.
    struct stat home;
    return user != 0 && stat(HomeFolder().c_str(), &home) == 0 && link.st_uid == home.st_uid
        && link.st_dev == home.st_dev;
}

static int ReadOwnLink(const std::string& path, std::string& target)
{
    // Opened, so that nobody exchanges it between the two questions.
    const int handle = open(path.c_str(), O_PATH | O_NOFOLLOW | O_CLOEXEC);
    if (handle < 0)
        return errno;
    char text[PATH_MAX];
    struct stat status;
    ssize_t length = -1;
    if (fstat(handle, &status) == 0)
        length = readlinkat(handle, "", text, sizeof text);
    const int error = length < 0 ? errno : IsTrusted(status) ? 0 : ForeignLink;
    close(handle);
    if (!error)
        target.assign(text, size_t(length));
    return error;
}

// Gives a handle, or fails when any part of the path is a link.
static int OpenFolderWithoutLinks(const std::string& path)
{
    constexpr int flags = O_PATH | O_DIRECTORY | O_CLOEXEC;
    open_how how = {};
    how.flags = flags;
    how.resolve = RESOLVE_NO_SYMLINKS;
    auto handle = int(syscall(SYS_openat2, AT_FDCWD, path.c_str(), &how, sizeof how));
    if (handle >= 0 || (errno != ENOSYS && errno != EPERM))
        return handle;
    // Older systems lack the call, and some containers forbid it. Then it goes step by step.
    handle = open(path.starts_with('/') ? "/" : ".", flags);
    for (size_t start = 0; handle >= 0 && start < path.size();) {
        const size_t end = std::min(path.find('/', start), path.size());
        const std::string part = path.substr(start, end - start);
        start = end + 1;
        if (part.empty())
            continue;
        const int next = openat(handle, part.c_str(), flags | O_NOFOLLOW);
        const int error = errno;
        close(handle);
        errno = error;
        handle = next;
    }
    return handle;
}

// Gives the path without links; its last part, or more, needn't exist.
static int FollowOwnLinks(const std::string& path, std::string& result)
{
    constexpr int maxLinks = 40;
    std::string rest = path;
    result = path.starts_with('/') ? "/" : "";
    for (int links = 0; !rest.empty();) {
        const size_t length = std::min(rest.find('/'), rest.size());
        const std::string part = rest.substr(0, length);
        rest.erase(0, length + 1);
        if (part.empty() || part == ".")
            continue;
        const std::string next = result + (result.empty() || result.ends_with('/') ? "" : "/") + part;
        struct stat status;
        if (lstat(next.c_str(), &status) < 0) {
            // Whoever goes on from here meets the same error.
            result = rest.empty() ? next : next + "/" + rest;
            return 0;
        }
        if (!S_ISLNK(status.st_mode)) {
            result = next;
            continue;
        }
        std::string target;
        if (int error = ++links > maxLinks ? ELOOP : ReadOwnLink(next, target))
            return error;
        if (target.starts_with('/'))
            result = "/";
        rest = target + "/" + rest;
    }
    if (result.empty() && !path.empty())
        result = ".";
    return 0;
}

static std::mutex confinedFoldersMutex;
static auto& confinedFolders = *new std::vector<const ConfinedFolder*>;

ConfinedFolder::ConfinedFolder(const std::string& path)
    : m_path(path)
    , m_place([&] {
        std::error_code error;
        return std::filesystem::weakly_canonical(path, error).string();
    }())
{
    const std::lock_guard lock(confinedFoldersMutex);
    confinedFolders.push_back(this);
}

ConfinedFolder::~ConfinedFolder()
{
    const std::lock_guard lock(confinedFoldersMutex);
    std::erase(confinedFolders, this);
}

bool ConfinedFolder::LeadsOut(const std::string& path, int opened)
{
    const auto isIn = [](const std::string& path, const std::string& folder) {
        return path == folder || path.starts_with(folder + "/");
    };
    std::error_code error;
    const std::string place = std::filesystem::read_symlink("/proc/self/fd/" + std::to_string(opened), error).string();
    const std::lock_guard lock(confinedFoldersMutex);
    return std::ranges::any_of(confinedFolders, [&](const ConfinedFolder* folder) {
        return (isIn(path, folder->m_path) || isIn(path, folder->m_place)) && !isIn(place, folder->m_place)
            && IsOpenToOthers(folder->m_place);
    });
}

std::string FolderOf(const std::string& path)
{
    const size_t separator = path.rfind('/');
    return separator == std::string::npos ? "." : separator == 0 ? "/" : path.substr(0, separator);
}

void Place::Close()
{
    if (m_folder >= 0)
        close(m_folder);
    m_folder = -1;
}

int Place::Find(const std::string& path)
{
    Close();
    if (path.empty())
        return ENOENT;
    // A "/" at the end belongs to the name: it tells the system that only a folder will do.
    const size_t start = path.rfind('/', path.find_last_not_of('/')) + 1;
    m_name = start < path.size() ? path.substr(start) : ".";
    m_way = FolderOf(path.substr(0, start));
    // Nearly always at once.
    m_folder = OpenFolderWithoutLinks(m_way);
    if (m_folder >= 0)
        return 0;
    const std::string way = m_way;
    if (const int error = FollowOwnLinks(way, m_way))
        return error;
    m_folder = OpenFolderWithoutLinks(m_way);
    // A link that has come since the last look isn't the user's.
    if (m_folder < 0)
        return errno == ELOOP ? ForeignLink : errno;
    return ConfinedFolder::LeadsOut(way, m_folder) ? ForeignLink : 0;
}

int Place::FindTarget(const std::string& path)
{
    if (const int error = Find(path))
        return error;
    struct stat status;
    if (fstatat(m_folder, m_name.c_str(), &status, AT_SYMLINK_NOFOLLOW) < 0 || !S_ISLNK(status.st_mode))
        return 0;
    std::string target;
    if (const int error = FollowOwnLinks(path, target))
        return error;
    const int error = Find(target);
    return error ? error : ConfinedFolder::LeadsOut(path, m_folder) ? ForeignLink : 0;
}

}
