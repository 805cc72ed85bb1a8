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

bool HoldsProgram(int handle)
{
    char start[4] = {};
    return pread(handle, start, 4, 0) >= 2
        && (memcmp(start,
                "\x7F"
                "ELF",
                4)
                == 0
            || memcmp(start, "#!", 2) == 0);
}

// Packages carry no access rights: what is a program may be started.
void AllowStart(const std::string& program)
{
    struct stat status;
    if (stat(program.c_str(), &status) < 0 || !S_ISREG(status.st_mode) || status.st_mode & S_IXUSR)
        return;
    int handle = open(program.c_str(), O_RDONLY | O_CLOEXEC);
    if (handle < 0)
        return;
    if (HoldsProgram(handle))
        fchmod(handle, status.st_mode | S_IXUSR);
    close(handle);
}

constexpr const char* Opener = "xdg-open";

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

// The reading end of what a child writes.
class Pipe {
public:
    Pipe()
    {
        if (pipe2(m_ends, O_CLOEXEC) == 0)
            fcntl(m_ends[0], F_SETFL, O_NONBLOCK);
    }
    ~Pipe()
    {
        for (const int end : m_ends)
            if (end >= 0)
                close(end);
    }
    Pipe(const Pipe&) = delete;
    Pipe& operator=(const Pipe&) = delete;

    int GetWriter() const { return m_ends[1]; }
    // Appends what has arrived.
    void Read(std::string& text)
    {
        char block[4096];
        for (ssize_t count; (count = read(m_ends[0], block, sizeof block)) > 0;)
            text.append(block, size_t(count));
    }

private:
    int m_ends[2] = {-1, -1};
};

std::vector<char*> MakeArguments(const std::string& program, const std::vector<std::string>& arguments)
{
    std::vector<char*> texts = {const_cast<char*>(program.c_str())};
    for (const std::string& argument : arguments)
        texts.push_back(const_cast<char*>(argument.c_str()));
    texts.push_back(nullptr);
    return texts;
}

// With a handle below 0 the child writes where this process does. A group of its own can be ended with all that the
// child has started.
int Spawn(pid_t& child, const std::string& program, const std::vector<std::string>& arguments,
    const std::string& workingFolder, bool hasOwnGroup = false, int output = -1, int errors = -1)
{
    if (program.find('/') != std::string::npos)
        AllowStart(program);
    // Whoever started this process may have left that signal ignored: the system would then throw exit codes away.
    [[maybe_unused]] static const auto inherited = signal(SIGCHLD, SIG_DFL);
    std::vector<char*> texts = MakeArguments(program, arguments);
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
    if (errors >= 0)
        posix_spawn_file_actions_adddup2(&actions, errors, STDERR_FILENO);
    int error = posix_spawnp(&child, program.c_str(), &actions, &attributes, texts.data(), environ);
    posix_spawn_file_actions_destroy(&actions);
    posix_spawnattr_destroy(&attributes);
    return error;
}

}

bool IsProgram(const std::string& path)
{
    const int handle = open(path.c_str(), O_RDONLY | O_CLOEXEC);
    const bool isProgram = handle >= 0 && HoldsProgram(handle);
    if (handle >= 0)
        close(handle);
    return isProgram;
}

int StartProgram(const std::string& program, const std::vector<std::string>& arguments, int* exitCode,
    const std::string& workingFolder, const std::function<bool()>& isUnwanted)
{
    pid_t child;
    if (int error = Spawn(child, program, arguments, workingFolder, bool(isUnwanted)))
        return error;
    if (exitCode)
        *exitCode = isUnwanted ? WaitForEndWhileWanted(child, isUnwanted) : WaitForEnd(child);
    else
        std::thread(WaitForEnd, child).detach();
    return 0;
}

int RunProgram(const std::string& program, const std::vector<std::string>& arguments, ProgramResult& result,
    const std::function<bool()>& isUnwanted)
{
    Pipe output, errors;
    if (output.GetWriter() < 0 || errors.GetWriter() < 0)
        return EMFILE;
    pid_t child;
    if (int error = Spawn(child, program, arguments, {}, true, output.GetWriter(), errors.GetWriter()))
        return error;
    // The program's end counts, not that of the pipes: it may leave another program running.
    const auto read = [&] {
        output.Read(result.output);
        errors.Read(result.errors);
    };
    result.exitCode = WaitForEndWhileWanted(child, [&] {
        read();
        return isUnwanted && isUnwanted();
    });
    read();
    return 0;
}

int BecomeProgram(const std::string& program, const std::vector<std::string>& arguments)
{
    std::vector<char*> texts = MakeArguments(program, arguments);
    for (int ignored : {SIGPIPE, SIGXFSZ})
        signal(ignored, SIG_DFL);
    execv(program.c_str(), texts.data());
    return errno;
}

int OpenDocument(const std::string& address, int* exitCode)
{
    return StartProgram(Opener, {address}, exitCode);
}

}
