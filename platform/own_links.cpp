#include "platform/own_links.h"
#include "platform/error.h"
#include <algorithm>
#include <cerrno>
#include <climits>
#include <fcntl.h>
#include <linux/openat2.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

namespace platform {

// In a container root's files may seem to be somebody else's, as "/" does.
static bool IsTrusted(uid_t owner)
{
    static const uid_t root = [] {
        struct stat status;
        return lstat("/", &status) == 0 ? status.st_uid : 0;
    }();
    return owner == geteuid() || owner == 0 || owner == root;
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
    const int error = length < 0 ? errno : IsTrusted(status.st_uid) ? 0 : ForeignLink;
    close(handle);
    if (!error)
        target.assign(text, size_t(length));
    return error;
}

// Whether the path exists and no part of it is a link. False also when the system can't tell.
static bool IsWithoutLinks(const std::string& path)
{
    open_how how = {};
    how.flags = O_PATH | O_CLOEXEC;
    how.resolve = RESOLVE_NO_SYMLINKS;
    const auto handle = int(syscall(SYS_openat2, AT_FDCWD, path.c_str(), &how, sizeof how));
    return handle >= 0 && close(handle) == 0;
}

int FollowOwnLinks(const std::string& path, std::string& result)
{
    // Nearly always, and one question in place of one for each folder.
    struct stat entry;
    if (!path.empty() && !path.ends_with('/') && IsWithoutLinks(FolderOf(path))
        && (lstat(path.c_str(), &entry) < 0 || !S_ISLNK(entry.st_mode))) {
        result = path;
        return 0;
    }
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
    return 0;
}

int CheckWayTo(const std::string& entry)
{
    std::string ignored;
    return FollowOwnLinks(FolderOf(entry), ignored);
}

std::string FolderOf(const std::string& path)
{
    const size_t separator = path.rfind('/');
    return separator == std::string::npos ? "." : separator == 0 ? "/" : path.substr(0, separator);
}

}
