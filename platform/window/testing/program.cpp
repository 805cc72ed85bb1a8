/*
 * Runs another program as a child process and gathers its standard output in a memory file. The
 * constructor returns once the program has started and throws if it could not. After that the exit
 * code and output can be polled without blocking, and the destructor kills a child that is still
 * running.
 */
#include "platform/window/testing/virtual_display.h"
#include <csignal>
#include <cstring>
#include <fcntl.h>
#include <stdexcept>
#include <sys/mman.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

namespace platform::window::testing {

Program::Program(const std::vector<std::string>& command)
    : m_outputFile(memfd_create("output", MFD_CLOEXEC))
{
    std::vector<char*> arguments;
    for (const std::string& word : command)
        arguments.push_back(const_cast<char*>(word.c_str()));
    arguments.push_back(nullptr);

    // A successful start closes the pipe; a failed one writes its error number there.
    int failure[2];
    if (pipe2(failure, O_CLOEXEC) != 0 || (m_id = fork()) < 0)
        throw std::runtime_error(std::string("No process: ") + std::strerror(errno));
    if (m_id == 0) {
        // The kernel kills the child when the thread that forked it ends, so a crashed parent
        // leaves no stray process.
        prctl(PR_SET_PDEATHSIG, SIGKILL);
        dup2(m_outputFile, STDOUT_FILENO);
        execvp(arguments[0], arguments.data());
        const int error = errno;
        _exit(write(failure[1], &error, sizeof error) > 0 ? 127 : 126);
    }
    // While the parent held this end open, the read below would never meet the end of the pipe.
    close(failure[1]);
    int error = 0;
    const bool hasFailed = read(failure[0], &error, sizeof error) > 0;
    close(failure[0]);
    if (hasFailed) {
        // No destructor runs after a throwing constructor, so the child is reaped and the file
        // closed here.
        waitpid(m_id, nullptr, 0);
        close(m_outputFile);
        throw std::runtime_error(command[0] + " could not be started: " + std::strerror(error));
    }
}

Program::~Program()
{
    if (!exitCode()) {
        kill(m_id, SIGKILL);
        waitpid(m_id, nullptr, 0);
    }
    close(m_outputFile);
}

std::optional<int> Program::exitCode()
{
    // A child can be reaped just once, so the result is kept. Death by signal 9 gives 128 + 9 =
    // 137.
    if (int status; !m_exitCode && waitpid(m_id, &status, WNOHANG) == m_id)
        m_exitCode = WIFEXITED(status) ? WEXITSTATUS(status) : 128 + WTERMSIG(status);
    return m_exitCode;
}

const std::string& Program::output()
{
    char block[4096];
    // The child shares the file's offset for its writes. Reading at an explicit position leaves
    // that alone and continues after what m_output already holds.
    for (ssize_t count; (count = pread(m_outputFile, block, sizeof block, off_t(m_output.size()))) > 0;)
        m_output.append(block, size_t(count));
    return m_output;
}

}
