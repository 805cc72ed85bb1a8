#pragma once
#include <csignal>
#include <cstdint>
#include <cstdio>
#include <fcntl.h>
#include <filesystem>
#include <string>
#include <sys/mount.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

// Full disks, kills and missing rights, for tests.
namespace platform::testing {

// While it lives, no file can grow beyond the size, as on a full disk.
class FullDisk {
public:
    explicit FullDisk(int64_t size)
    {
        getrlimit(RLIMIT_FSIZE, &m_before);
        const rlimit limit = {rlim_t(size), m_before.rlim_max};
        setrlimit(RLIMIT_FSIZE, &limit);
    }
    ~FullDisk() { setrlimit(RLIMIT_FSIZE, &m_before); }

private:
    rlimit m_before;
};

// While it lives, the folder is a disk of that size. Only root can do that.
class SmallDisk {
public:
    SmallDisk(const std::string& folder, int64_t size)
        : m_folder(folder)
        , m_isMounted(!mount("tmpfs", folder.c_str(), "tmpfs", 0, ("size=" + std::to_string(size)).c_str()))
    {
    }
    ~SmallDisk()
    {
        if (m_isMounted)
            umount2(m_folder.c_str(), MNT_DETACH);
    }
    SmallDisk(const SmallDisk&) = delete;
    SmallDisk& operator=(const SmallDisk&) = delete;

    bool IsMounted() const { return m_isMounted; }
    void MakeReadOnly() const { mount(nullptr, m_folder.c_str(), nullptr, MS_REMOUNT | MS_RDONLY, nullptr); }
    void MakeWritable() const { mount(nullptr, m_folder.c_str(), nullptr, MS_REMOUNT, nullptr); }

private:
    const std::string m_folder;
    const bool m_isMounted;
};

// Runs the function in a process of its own that is killed right after it. Here and in RunAsUser no other thread may be
// at work: its locks would stay locked in that process.
template <class Function> void RunAndKill(Function&& function)
{
    const pid_t child = fork();
    if (child == 0) {
        function();
        kill(getpid(), SIGKILL);
    }
    waitpid(child, nullptr, 0);
}

// Runs the function in a process of its own, as a user without rights when this one is root. Gives what it returns.
template <class Function> bool RunAsUser(Function&& function)
{
    const pid_t child = fork();
    if (child == 0) {
        const bool isUser = getuid() != 0 || setuid(65534) == 0;
        _exit(isUser && function() ? 0 : 1);
    }
    int status = 1;
    waitpid(child, &status, 0);
    return WIFEXITED(status) && WEXITSTATUS(status) == 0;
}

// Above the highest number that the system gives a process.
constexpr int NoProcess = 4194305;

inline int ThisProcess()
{
    return getpid();
}

// Gives a further name, or its first, to the file that this process has open in the folder.
inline bool NameOpenFile(const std::string& folder, const std::string& path)
{
    std::error_code ignored;
    for (const auto& handle : std::filesystem::directory_iterator("/proc/self/fd"))
        if (std::filesystem::equivalent(std::filesystem::read_symlink(handle, ignored).parent_path(), folder, ignored))
            return linkat(AT_FDCWD, handle.path().c_str(), AT_FDCWD, path.c_str(), AT_SYMLINK_FOLLOW) == 0;
    return false;
}

inline void SetAccess(const char* path, int mode)
{
    chmod(path, mode_t(mode));
}

inline int GetAccess(const std::string& path)
{
    struct stat status;
    return stat(path.c_str(), &status) ? -1 : int(status.st_mode & 07777);
}

inline void MakeLink(const char* target, const char* path)
{
    [[maybe_unused]] const int error = symlink(target, path);
}

// Makes a link that belongs to another user. Only root can do that.
inline bool MakeForeignLink(const char* target, const char* path, uid_t owner = 12345)
{
    return symlink(target, path) == 0 && lchown(path, owner, owner) == 0;
}

// Gives the file to another user. Only root can do that.
inline bool GiveAway(const char* path)
{
    return chown(path, 12345, 12345) == 0;
}

// Another user who exchanges the folder for a link to the target, and back, as long as this object lives. He needs the
// right to write where the folder lies. Only root can start him.
class LinkAttack {
public:
    LinkAttack(const std::string& folder, const std::string& target)
    {
        const std::string link = folder + ".link";
        const pid_t test = getpid();
        if (getuid() != 0 || (m_process = fork()) != 0)
            return;
        if (setuid(65534) == 0 && symlink(target.c_str(), link.c_str()) == 0)
            while (getppid() == test)
                renameat2(AT_FDCWD, folder.c_str(), AT_FDCWD, link.c_str(), RENAME_EXCHANGE);
        _exit(0);
    }
    ~LinkAttack()
    {
        if (!IsGoingOn())
            return;
        kill(m_process, SIGKILL);
        waitpid(m_process, nullptr, 0);
    }
    LinkAttack(const LinkAttack&) = delete;
    LinkAttack& operator=(const LinkAttack&) = delete;

    bool IsGoingOn() const { return m_process > 0; }

private:
    pid_t m_process = 0;
};

}
