#include "platform/file.h"
#include "platform/error.h"
#include "platform/own_links.h"
#include "platform/system.h"
#include <algorithm>
#include <atomic>
#include <cerrno>
#include <climits>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <dirent.h>
#include <fcntl.h>
#include <fstream>
#include <linux/magic.h>
#include <memory>
#include <mutex>
#include <sstream>
#include <sys/file.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <sys/statfs.h>
#include <sys/sysmacros.h>
#include <sys/xattr.h>
#include <unistd.h>
#include <unordered_set>

namespace platform {

namespace {

// Gives errno of a failed call, 0 otherwise.
int Check(int64_t result)
{
    return result < 0 ? errno : 0;
}

template <class Call> auto RetryInterrupted(Call&& call)
{
    auto result = call();
    while (result < 0 && errno == EINTR)
        result = call();
    return result;
}

int OpenHandle(int folder, const char* name, int flags)
{
    // A file beyond the user's limit is a failure to report like a full disk, not a reason to end the program.
    if ((flags & O_ACCMODE) != O_RDONLY) {
        [[maybe_unused]] static const auto previous = signal(SIGXFSZ, SIG_IGN);
    }
    return RetryInterrupted([&] { return openat(folder, name, flags | O_CLOEXEC, 0666); });
}

int OpenHandle(const std::string& path, int flags)
{
    return OpenHandle(AT_FDCWD, path.c_str(), flags);
}

bool GetStatusOf(const Place& place, struct stat& status)
{
    return fstatat(place.GetFolder(), place.GetName(), &status, AT_SYMLINK_NOFOLLOW) == 0;
}

// Leads to what was opened, wherever that is by now.
std::string PathOf(int handle)
{
    return "/proc/self/fd/" + std::to_string(handle);
}

// Opens the folder itself, not what somebody may have put in its place.
int OpenFolder(const Place& place)
{
    return OpenHandle(place.GetFolder(), place.GetName(), O_RDONLY | O_DIRECTORY | O_NOFOLLOW);
}

// Then the group's rights are only its limit.
bool HasAccessList(int handle)
{
    return getxattr(PathOf(handle).c_str(), "system.posix_acl_access", nullptr, 0) >= 0;
}

// Whether others may write to the folder. An access list's default entries pass themselves on to what is new.
bool IsShared(int folder, const struct stat& status)
{
    return status.st_mode & (S_IWGRP | S_IWOTH) && !HasAccessList(folder);
}

// Rights::AsAround, for what has just been created in the folder.
void Share(int handle, int folder)
{
    struct stat around, status;
    if (fstat(folder, &around) || fstat(handle, &status) || !IsShared(folder, around))
        return;
    // The group first, or its rights would go to another one. A group that the user can't give gets what all others
    // have.
    const bool hasGroup = status.st_gid == around.st_gid || !fchown(handle, uid_t(-1), around.st_gid);
    const mode_t others = around.st_mode & 07;
    const mode_t rights = (status.st_mode & 0700) | (hasGroup ? around.st_mode & 070 : others << 3) | others;
    fchmod(handle, S_ISDIR(status.st_mode) ? rights | (around.st_mode & (S_ISGID | S_ISVTX)) : rights & 0744);
}

// Drives of other systems and of other machines may give all files one owner, whoever writes them.
bool KnowsOwners(int handle)
{
    struct statfs disk;
    if (fstatfs(handle, &disk))
        return false;
    constexpr uint32_t withoutOwners[]
        = {MSDOS_SUPER_MAGIC, EXFAT_SUPER_MAGIC, FUSE_SUPER_MAGIC, SMB_SUPER_MAGIC, SMB2_SUPER_MAGIC, CIFS_SUPER_MAGIC,
            NFS_SUPER_MAGIC, V9FS_MAGIC, 0x786f4256 /* VirtualBox */, 0x5346544e /* NTFS */, 0x7366746e /* NTFS3 */};
    return std::ranges::find(withoutOwners, uint32_t(disk.f_type)) == std::end(withoutOwners);
}

// Whether another user owns what was opened, as far as its disk knows owners. Elsewhere, what this user may not write
// is another's.
bool IsOthers(int handle)
{
    struct stat data;
    return !fstat(handle, &data) && data.st_uid != geteuid()
        && (KnowsOwners(handle) || (faccessat(handle, "", W_OK, AT_EACCESS | AT_EMPTY_PATH) && errno == EACCES));
}

int Sync(int handle)
{
    int error = Check(RetryInterrupted([&] { return fsync(handle); }));
    // Some file systems can't do it, and have nothing to wait for.
    return error == EINVAL || error == EROFS ? 0 : error;
}

// For what may not be readable: then the system writes it in its own time.
int SyncPath(const std::string& path)
{
    int handle = OpenHandle(path, O_RDONLY | O_NOFOLLOW | O_NONBLOCK);
    if (handle < 0)
        return 0;
    int error = Sync(handle);
    close(handle);
    return error;
}

std::string TemporaryName(pid_t process, uint32_t number)
{
    return ".corvinta-" + std::to_string(process) + "-" + std::to_string(number) + ".part";
}

std::string NewTemporaryName()
{
    static std::atomic<uint32_t> counter = 0;
    return TemporaryName(getpid(), counter++);
}

// Whether this is a temporary file of a process that is gone. One in another container or on another computer seems to
// be gone, but holds the file's lock.
bool IsLeftOver(const std::string& folder, const std::string& name)
{
    pid_t process;
    uint32_t number;
    if (sscanf(name.c_str(), ".corvinta-%9d-%9u", &process, &number) != 2 || name != TemporaryName(process, number))
        return false;
    if (process <= 0 || Check(kill(process, 0)) != ESRCH)
        return false;
    const int handle = OpenHandle(folder + "/" + name, O_RDONLY | O_NOFOLLOW | O_NONBLOCK);
    if (handle < 0)
        return false;
    const bool isFree = flock(handle, LOCK_SH | LOCK_NB) == 0;
    close(handle);
    return isFree;
}

// Looks at each folder only once, so that saving many files doesn't read it for each.
void RemoveLeftovers(const std::string& folder)
{
    static auto& mutex = *new std::mutex;
    static auto& seen = *new std::unordered_set<std::string>;
    if (std::lock_guard lock(mutex); !seen.insert(folder).second)
        return;
    std::vector<FolderEntry> entries;
    ReadFolder(folder, entries);
    for (const FolderEntry& entry : entries)
        if (IsLeftOver(folder, entry.name))
            DeleteFile(folder + "/" + entry.name);
}

}

int GetStatus(const std::string& path, FileStatus& status, Links links)
{
    struct statx data;
    const int flags = links == Links::Stay ? AT_SYMLINK_NOFOLLOW : 0;
    if (statx(AT_FDCWD, path.c_str(), flags, STATX_BASIC_STATS | STATX_BTIME, &data) < 0)
        return errno;
    status.isFolder = S_ISDIR(data.stx_mode);
    status.isLink = S_ISLNK(data.stx_mode);
    status.size = int64_t(data.stx_size);
    status.writeTime = data.stx_mtime.tv_sec;
    status.accessTime = data.stx_atime.tv_sec;
    status.creationTime = data.stx_mask & STATX_BTIME ? data.stx_btime.tv_sec : status.writeTime;
    status.device = makedev(data.stx_dev_major, data.stx_dev_minor);
    status.inode = data.stx_ino;
    return 0;
}

int File::Open(const std::string& path, Mode mode)
{
    Close();
    Place place;
    struct stat status;
    bool isNew = false;
    if (mode == Mode::Read) {
        // Nothing waits for the other end of a pipe, should the file be one.
        m_handle = OpenHandle(path, O_RDONLY | O_NONBLOCK);
    } else {
        if (int error = place.FindTarget(path))
            return error;
        if (mode == Mode::Create) {
            // A new file in place of the old one: others may have that one mapped, and it may be read-only.
            if (GetStatusOf(place, status) && S_ISREG(status.st_mode))
                unlinkat(place.GetFolder(), place.GetName(), 0);
            m_handle = OpenHandle(place.GetFolder(), place.GetName(), O_RDWR | O_NOFOLLOW | O_CREAT | O_EXCL);
            isNew = IsOpen();
        }
        // A device, or a file that this user may write but not delete.
        if (!isNew && (mode == Mode::Edit || errno == EEXIST))
            m_handle = OpenHandle(place.GetFolder(), place.GetName(), O_RDWR | O_NOFOLLOW);
    }
    if (m_handle < 0)
        return errno;
    int error = Check(fstat(m_handle, &status));
    if (!error && S_ISDIR(status.st_mode))
        error = EISDIR;
    else if (!error && !S_ISREG(status.st_mode))
        error = mode == Mode::Create ? 0 : EINVAL;
    else if (!error && mode != Mode::Read && !isNew && IsOthers(m_handle))
        error = ForeignFile;
    else if (!error && mode == Mode::Create && !isNew)
        error = SetSize(0);
    if (error)
        Close();
    return error;
}

int File::Close()
{
    if (!IsOpen())
        return 0;
    // Interrupted or not, the handle is gone afterwards.
    int error = Check(close(m_handle));
    m_handle = -1;
    return error == EINTR ? 0 : error;
}

int File::Read(int64_t position, void* buffer, int64_t count, int64_t& delivered)
{
    delivered = 0;
    while (delivered < count) {
        ssize_t result = RetryInterrupted([&] {
            return pread(
                m_handle, static_cast<char*>(buffer) + delivered, size_t(count - delivered), position + delivered);
        });
        if (result < 0)
            return errno;
        if (result == 0)
            break;
        delivered += result;
    }
    return 0;
}

int File::Write(int64_t position, const void* bytes, int64_t count)
{
    // For more at once the kernel looks for large connected memory, which can take ten times as long as the writing.
    constexpr int64_t maxPiece = 128 * 1024;
    for (int64_t written = 0; written < count;) {
        ssize_t result = RetryInterrupted([&] {
            return pwrite(m_handle, static_cast<const char*>(bytes) + written,
                size_t(std::min(count - written, maxPiece)), position + written);
        });
        if (result < 0)
            return errno;
        if (result == 0)
            return ENOSPC;
        written += result;
    }
    return 0;
}

int File::GetSize(int64_t& size)
{
    struct stat status;
    if (fstat(m_handle, &status) < 0)
        return errno;
    size = status.st_size;
    return 0;
}

bool File::BelongsToOthers() const
{
    return IsOthers(m_handle);
}

void File::KeepToOwner()
{
    struct stat status;
    if (!fstat(m_handle, &status))
        fchmod(m_handle, status.st_mode & 0755);
}

int File::SetSize(int64_t size)
{
    return Check(RetryInterrupted([&] { return ftruncate(m_handle, size); }));
}

int File::SetWriteTime(int64_t time)
{
    // Some drivers for exFAT and NTFS ignore a call that leaves one of both times as it is.
    const timespec times[] = {{0, UTIME_NOW}, {time, 0}};
    const int error = Check(futimens(m_handle, times));
    // Only the owner may set them, and on many a network drive that is another user, whoever writes the file.
    return error == EPERM ? 0 : error;
}

int File::CopyFrom(File& source)
{
    // The kernel copies by itself, or only shares the blocks. Where it can't, or stops early, the loop below goes on
    // and meets the error, if there is one.
    int64_t position = 0;
    for (;;) {
        off_t from = position, to = position;
        ssize_t count = copy_file_range(source.m_handle, &from, m_handle, &to, size_t(1) << 30, 0);
        if (count <= 0)
            break;
        position += count;
    }
    constexpr int64_t pieceSize = 262144;
    auto piece = std::make_unique_for_overwrite<char[]>(pieceSize);
    for (int64_t count = pieceSize; count == pieceSize; position += count) {
        if (int error = source.Read(position, piece.get(), pieceSize, count))
            return error;
        if (int error = Write(position, piece.get(), count))
            return error;
    }
    return 0;
}

int TemporaryFile::Open(const std::string& target, File& file, Rights rights)
{
    Discard();
    file.Close();
    Place place;
    if (int error = place.FindTarget(target))
        return error;
    m_target = place.GetPath();
    struct stat status;
    const bool exists = GetStatusOf(place, status);
    if (exists && !S_ISREG(status.st_mode))
        return S_ISDIR(status.st_mode) ? EISDIR : EINVAL;

    RemoveLeftovers(FolderOf(m_target));
    // A file without a name gets one through /proc.
    if (access("/proc/self/fd", F_OK) == 0)
        file.m_handle = OpenHandle(place.GetFolder(), ".", O_RDWR | O_TMPFILE);
    while (!file.IsOpen()) {
        const std::string name = NewTemporaryName();
        file.m_handle = OpenHandle(place.GetFolder(), name.c_str(), O_RDWR | O_CREAT | O_EXCL);
        if (file.IsOpen())
            m_name = name;
        else if (errno != EEXIST)
            return errno;
    }
    // For IsLeftOver. Where there are no locks, nothing counts as left over.
    flock(file.m_handle, LOCK_EX | LOCK_NB);
    // Disks made for other systems have no rights to set, and refuse. Another user would go on writing with his.
    if (exists)
        fchmod(file.m_handle, status.st_mode & (status.st_uid == geteuid() ? 0777 : 0755));
    if (rights == Rights::AsAround)
        Share(file.m_handle, place.GetFolder());
    return 0;
}

int TemporaryFile::Publish(File& file, bool sync)
{
    struct stat status;
    const bool replaces = lstat(m_target.c_str(), &status) == 0;
    if (sync || replaces) {
        if (int error = Sync(file.m_handle))
            return error;
    }
    const int error = GiveName(file, replaces);
    return error || !sync ? error : SyncPath(FolderOf(m_target));
}

int TemporaryFile::PublishSynced(File& file)
{
    struct stat status;
    return GiveName(file, lstat(m_target.c_str(), &status) == 0);
}

int TemporaryFile::GiveName(File& file, bool replaces)
{
    Place place;
    if (int error = place.Find(m_target))
        return error;
    const std::string handle = PathOf(file.m_handle);
    // Network disks, where a file has a name from the start, may tell only now that writing failed. Any other file
    // stays open, and so locked, until it is in its place.
    if (int error = m_name.empty() ? 0 : file.Close())
        return error;
    // Where nothing is to be replaced, the file gets its final name at once.
    std::string name = replaces ? NewTemporaryName() : place.GetName();
    while (m_name.empty()) {
        if (linkat(AT_FDCWD, handle.c_str(), place.GetFolder(), name.c_str(), AT_SYMLINK_FOLLOW) == 0)
            m_name = name;
        else if (errno != EEXIST)
            return errno;
        else
            name = NewTemporaryName();
    }
    if (m_name != place.GetName()
        && renameat(place.GetFolder(), m_name.c_str(), place.GetFolder(), place.GetName()) < 0)
        return errno;
    m_name.clear();
    return file.Close();
}

void TemporaryFile::Discard()
{
    if (!m_name.empty())
        DeleteFile(FolderOf(m_target) + "/" + m_name);
    m_name.clear();
}

MappedFile::Step MappedFile::Open(const std::string& path, int& error)
{
    Close();
    File file;
    error = file.Open(path, File::Mode::Read);
    if (error)
        return Step::Open;
    error = file.GetSize(m_size);
    if (error)
        return Step::Size;
    void* data = mmap(nullptr, size_t(m_size), PROT_READ, MAP_PRIVATE, file.m_handle, 0);
    if (data == MAP_FAILED) {
        error = errno;
        m_size = 0;
        return Step::Map;
    }
    m_data = static_cast<const uint8_t*>(data);
    return Step::None;
}

void MappedFile::Close()
{
    if (m_data)
        munmap(const_cast<uint8_t*>(m_data), size_t(m_size));
    m_data = nullptr;
    m_size = 0;
}

int ReadFolder(const std::string& path, std::vector<FolderEntry>& entries)
{
    entries.clear();
    auto closeFolder = [](DIR* open) { closedir(open); };
    std::unique_ptr<DIR, decltype(closeFolder)> folder(opendir(path.c_str()));
    if (!folder)
        return errno;
    for (;;) {
        errno = 0;
        const dirent* entry = readdir(folder.get());
        if (!entry)
            break;
        std::string name = entry->d_name;
        if (name == "." || name == "..")
            continue;
        bool isFolder = entry->d_type == DT_DIR;
        if (entry->d_type == DT_LNK || entry->d_type == DT_UNKNOWN) {
            struct stat status;
            isFolder = fstatat(dirfd(folder.get()), entry->d_name, &status, 0) == 0 && S_ISDIR(status.st_mode);
        }
        entries.push_back({std::move(name), isFolder});
    }
    int error = errno;
    std::sort(
        entries.begin(), entries.end(), [](const FolderEntry& a, const FolderEntry& b) { return a.name < b.name; });
    return error;
}

int CreateFolder(const std::string& path, Rights rights)
{
    Place place;
    if (const int error = place.Find(path))
        return error;
    if (mkdirat(place.GetFolder(), place.GetName(), 0777) < 0)
        return errno;
    const int folder = rights == Rights::AsAround ? OpenFolder(place) : -1;
    if (folder >= 0) {
        Share(folder, place.GetFolder());
        close(folder);
    }
    return 0;
}

int MakeFolderPrivate(const std::string& path)
{
    Place place;
    if (const int error = place.FindTarget(path))
        return error;
    const int folder = OpenFolder(place);
    if (folder < 0)
        return errno;
    const int error = Check(fchmod(folder, 0700));
    close(folder);
    return error;
}

int RemoveFolder(const std::string& path)
{
    Place place;
    const int error = place.Find(path);
    return error ? error : Check(unlinkat(place.GetFolder(), place.GetName(), AT_REMOVEDIR));
}

int DeleteFile(const std::string& path)
{
    Place place;
    const int error = place.Find(path);
    return error ? error : Check(unlinkat(place.GetFolder(), place.GetName(), 0));
}

int Rename(const std::string& path, const std::string& newPath)
{
    Place from, to;
    if (int error = from.Find(path))
        return error;
    if (int error = to.Find(newPath))
        return error;
    if (renameat2(from.GetFolder(), from.GetName(), to.GetFolder(), to.GetName(), RENAME_NOREPLACE) == 0)
        return 0;
    if (errno != EINVAL && errno != ENOSYS)
        return errno;
    // The file system can't promise it. A second name for a file replaces nothing either; the rest has to be tested.
    if (linkat(from.GetFolder(), from.GetName(), to.GetFolder(), to.GetName(), 0) == 0)
        return Check(unlinkat(from.GetFolder(), from.GetName(), 0));
    struct stat status;
    if (GetStatusOf(to, status))
        return EEXIST;
    return Check(renameat(from.GetFolder(), from.GetName(), to.GetFolder(), to.GetName()));
}

int Replace(const std::string& path, const std::string& newPath)
{
    Place from, to;
    if (int error = from.Find(path))
        return error;
    if (int error = to.Find(newPath))
        return error;
    if (int error = SyncPath(path))
        return error;
    return Check(renameat(from.GetFolder(), from.GetName(), to.GetFolder(), to.GetName()));
}

int CopyLink(const std::string& link, const std::string& newPath)
{
    Place place;
    if (int error = place.Find(newPath))
        return error;
    char target[PATH_MAX];
    ssize_t length = readlink(link.c_str(), target, sizeof(target) - 1);
    if (length < 0)
        return errno;
    target[length] = 0;
    const std::string name = NewTemporaryName();
    if (symlinkat(target, place.GetFolder(), name.c_str()) < 0)
        return errno;
    int error = Check(renameat(place.GetFolder(), name.c_str(), place.GetFolder(), place.GetName()));
    if (error)
        unlinkat(place.GetFolder(), name.c_str(), 0);
    return error;
}

int SetTimes(const std::string& path, const int64_t* writeTime, const int64_t* accessTime)
{
    auto convert = [](const int64_t* time) { return time ? timespec{*time, 0} : timespec{0, UTIME_OMIT}; };
    const timespec times[] = {convert(accessTime), convert(writeTime)};
    return Check(utimensat(AT_FDCWD, path.c_str(), times, 0));
}

int SyncToDisk(const std::string& folder)
{
    // Nothing waits for the other end of a pipe, should it be one.
    int handle = OpenHandle(folder, O_RDONLY | O_DIRECTORY);
    if (handle < 0)
        return errno;
    int error = Check(syncfs(handle));
    close(handle);
    return error;
}

int SyncToDisk(const std::vector<const File*>& files)
{
    std::vector<dev_t> disks;
    for (const File* file : files) {
        struct stat status;
        if (fstat(file->m_handle, &status) < 0)
            return errno;
        if (std::find(disks.begin(), disks.end(), status.st_dev) != disks.end())
            continue;
        if (int error = Check(syncfs(file->m_handle)))
            return error;
        disks.push_back(status.st_dev);
    }
    return 0;
}

std::string GetCurrentFolder()
{
    std::unique_ptr<char, decltype(&free)> folder(getcwd(nullptr, 0), &free);
    return folder ? folder.get() : "";
}

int SetCurrentFolder(const std::string& path)
{
    return Check(chdir(path.c_str()));
}

std::vector<std::string> GetDrives(const std::string& mountTable)
{
    auto isBelow = [](const std::string& path, auto&... folders) {
        return ((path == folders || path.starts_with(std::string(folders) + "/")) || ...);
    };
    std::vector<std::string> drives;
    std::ifstream table(mountTable);
    for (std::string line; std::getline(table, line);) {
        std::string device, path, type;
        std::istringstream(line) >> device >> path >> type;
        // Blanks and the like are written as three octal digits.
        for (size_t i = 0; (i = path.find('\\', i)) != std::string::npos && i + 3 < path.size(); ++i)
            path.replace(i, 4, 1, char(std::stoi(path.substr(i + 1, 3), nullptr, 8)));
        bool isDisk = device.starts_with("/dev/") && !device.starts_with("/dev/loop");
        bool isRemote = type.starts_with("nfs") || type == "cifs" || type == "smb3" || type == "fuse.sshfs";
        bool isForUsers = isBelow(path, "/media", "/run/media", "/mnt");
        bool isForSystem = isBelow(
            path, "/boot", "/dev", "/efi", "/etc", "/nix", "/proc", "/run", "/snap", "/sys", "/tmp", "/usr", "/var");
        if (path != "/" && (isForUsers || ((isDisk || isRemote) && !isForSystem)))
            drives.push_back(path);
    }
    std::sort(drives.begin(), drives.end());
    drives.erase(std::unique(drives.begin(), drives.end()), drives.end());
    drives.insert(drives.begin(), "/");
    return drives;
}

std::string ResolveLinks(const std::string& path)
{
    std::unique_ptr<char, decltype(&free)> resolved(realpath(path.c_str(), nullptr), &free);
    return resolved ? resolved.get() : "";
}

// Without links. Of a path that doesn't exist, its nearest folder.
static std::string ResolveNearest(std::string path)
{
    while (ResolveLinks(path).empty() && path != "/" && path != ".")
        path = FolderOf(path);
    return ResolveLinks(path);
}

std::string GetMountPoint(std::string path)
{
    path = ResolveNearest(path);
    FileStatus status, parent;
    GetStatus(path, status);
    while (path != "/" && GetStatus(FolderOf(path), parent) == 0 && parent.device == status.device)
        path = FolderOf(path);
    return path;
}

bool BelongsToOthers(const std::string& path)
{
    const int handle = OpenHandle(path, O_PATH | O_NOFOLLOW);
    if (handle < 0)
        return false;
    const bool isOthers = IsOthers(handle);
    close(handle);
    return isOthers;
}

bool IsOpenToOthers(const std::string& folder)
{
    const int handle = OpenHandle(folder, O_RDONLY | O_DIRECTORY);
    if (handle < 0)
        return false;
    struct stat status = {};
    fstat(handle, &status);
    // On most systems the user is alone in his own group.
    const bool isForGroup = status.st_gid != getegid() || HasAccessList(handle);
    const bool isOpen = IsOthers(handle) || status.st_mode & (isForGroup ? S_IWGRP | S_IWOTH : S_IWOTH);
    close(handle);
    return isOpen;
}

bool IsClosed(const std::string& folder)
{
    return BelongsToOthers(folder) && faccessat(AT_FDCWD, folder.c_str(), W_OK | X_OK, AT_EACCESS) && errno == EACCES;
}

bool CanReplace(const std::string& path)
{
    Place place;
    struct stat folder, status;
    if (place.Find(path) || fstat(place.GetFolder(), &folder) || !GetStatusOf(place, status))
        return false;
    const uid_t user = geteuid();
    const bool isFree = !(folder.st_mode & S_ISVTX) || !user || status.st_uid == user || folder.st_uid == user;
    return isFree && !faccessat(place.GetFolder(), "", W_OK, AT_EACCESS | AT_EMPTY_PATH);
}

std::string GetOwner(const std::string& path)
{
    struct stat data;
    return lstat(path.c_str(), &data) ? "" : AccountName(data.st_uid);
}

std::string FindRefusal(const std::string& path)
{
    const std::string folder = ResolveNearest(FolderOf(path));
    return BelongsToOthers(path) ? path : IsClosed(folder) ? folder : "";
}

int64_t GetFreeSpace(const std::string& path)
{
    struct statfs disk;
    return statfs(ResolveNearest(path).c_str(), &disk) ? 0 : int64_t(disk.f_bavail) * int64_t(disk.f_frsize);
}

int64_t ReadConsole(void* buffer, int64_t count)
{
    return int64_t(fread(buffer, 1, size_t(count), stdin));
}

int WriteConsole(const void* bytes, int64_t count)
{
    return int64_t(fwrite(bytes, 1, size_t(count), stdout)) == count ? 0 : errno;
}

int FlushConsole()
{
    return fflush(stdout) ? errno : 0;
}

}
