#include "platform/process.h"
#include <cerrno>
#include <chrono>
#include <csignal>
#include <cstring>
#include <fcntl.h>
#include <spawn.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

extern char** environ;

namespace platform {

namespace {

// Packages carry no access rights: what is a program by its first bytes may be started.
void AllowStart(const std::string& program)
{
    struct stat status;
    if (stat(program.c_str(), &status) < 0 || !S_ISREG(status.st_mode) || status.st_mode & S_IXUSR)
        return;
    int handle = open(program.c_str(), O_RDONLY | O_CLOEXEC);
    if (handle < 0)
        return;
    char start[4] = {};
    if (read(handle, start, 4) >= 2
        && (memcmp(start,
                "\x7F"
                "ELF",
                4)
                == 0
            || memcmp(start, "#!", 2) == 0))
        fchmod(handle, status.st_mode | S_IXUSR);
    close(handle);
}

int WaitForEnd(pid_t child)
{
    int status = 0;
    while (waitpid(child, &status, 0) < 0 && errno == EINTR) { }
    return WIFSIGNALED(status) ? 128 + WTERMSIG(status) : WEXITSTATUS(status);
}

int WaitForEndWhileWanted(pid_t child, const std::function<bool()>& isUnwanted)
{
    siginfo_t end = {};
    while (waitid(P_PID, id_t(child), &end, WEXITED | WNOHANG | WNOWAIT) == 0 && !end.si_pid) {
        if (isUnwanted()) {
            kill(-child, SIGTERM);
            std::thread(WaitForEnd, child).detach();
            return 128 + SIGTERM;
        }
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
    }
    return WaitForEnd(child);
}

// With an output handle below 0 the child writes where this process does.
int Spawn(pid_t& child, const std::string& program, const std::vector<std::string>& arguments,
    const std::string& workingFolder, int output, bool hasOwnGroup = false)
{
    if (program.find('/') != std::string::npos)
        AllowStart(program);
    // Whoever started this process may have left that signal ignored: the system would then throw exit codes away.
    [[maybe_unused]] static const auto inherited = signal(SIGCHLD, SIG_DFL);
    std::vector<char*> texts = {const_cast<char*>(program.c_str())};
    for (const std::string& argument : arguments)
        texts.push_back(const_cast<char*>(argument.c_str()));
    texts.push_back(nullptr);

    // What this process ignores or blocks is its own matter.
    posix_spawnattr_t attributes;
    posix_spawnattr_init(&attributes);
    sigset_t signals;
    sigemptyset(&signals);
    posix_spawnattr_setsigmask(&attributes, &signals);
    sigaddset(&signals, SIGPIPE);
    sigaddset(&signals, SIGXFSZ);
    posix_spawnattr_setsigdefault(&attributes, &signals);
    posix_spawnattr_setflags(
        &attributes, short(POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSIGDEF | (hasOwnGroup ? POSIX_SPAWN_SETPGROUP : 0)));
    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    // Nobody would answer it.
    posix_spawn_file_actions_addopen(&actions, STDIN_FILENO, "/dev/null", O_RDONLY, 0);
    if (!workingFolder.empty())
        posix_spawn_file_actions_addchdir_np(&actions, workingFolder.c_str());
    if (output >= 0)
        posix_spawn_file_actions_adddup2(&actions, output, STDOUT_FILENO);
    int error = posix_spawnp(&child, program.c_str(), &actions, &attributes, texts.data(), environ);
    posix_spawn_file_actions_destroy(&actions);
    posix_spawnattr_destroy(&attributes);
    return error;
}

}

int StartProgram(const std::string& program, const std::vector<std::string>& arguments, int* exitCode,
    const std::string& workingFolder, const std::function<bool()>& isUnwanted)
{
    pid_t child;
    if (int error = Spawn(child, program, arguments, workingFolder, -1, bool(isUnwanted)))
        return error;
    if (exitCode)
        *exitCode = isUnwanted ? WaitForEndWhileWanted(child, isUnwanted) : WaitForEnd(child);
    else
        std::thread(WaitForEnd, child).detach();
    return 0;
}

int ReadProgramOutput(const std::string& program, const std::vector<std::string>& arguments, std::string& output)
{
    int ends[2];
    if (pipe2(ends, O_CLOEXEC) < 0)
        return errno;
    pid_t child;
    const int error = Spawn(child, program, arguments, {}, ends[1]);
    close(ends[1]);
    char block[4096];
    while (const ssize_t count = read(ends[0], block, sizeof block)) {
        if (count > 0)
            output.append(block, size_t(count));
        else if (errno != EINTR)
            break;
    }
    close(ends[0]);
    if (!error)
        WaitForEnd(child);
    return error;
}

int OpenDocument(const std::string& address, int* exitCode)
{
    return StartProgram("xdg-open", {address}, exitCode);
}

}
