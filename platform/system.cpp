#include "platform/system.h"
#include <algorithm>
#include <cerrno>
#include <csignal>
#include <fcntl.h>
#include <fstream>
#include <pwd.h>
#include <sched.h>
#include <sys/file.h>
#include <sys/resource.h>
#include <thread>
#include <unistd.h>
#include <xmmintrin.h>

namespace platform {

int LogicalProcessorCount()
{
    return std::max(1, int(std::thread::hardware_concurrency()));
}

int32_t CurrentThreadId()
{
    return gettid();
}

int SetThreadPriority(int32_t threadId, int level)
{
    static constexpr int nice[] = {19, 10, 5, 0, -5, -10, -15};
    return setpriority(PRIO_PROCESS, id_t(threadId), nice[std::clamp(level, 0, 6)]) ? errno : 0;
}

void PinToFastCores()
{
    // Where cores differ, those with two hardware threads are the fast ones.
    cpu_set_t allowed, fast;
    if (sched_getaffinity(0, sizeof(allowed), &allowed))
        return;
    CPU_ZERO(&fast);
    for (int cpu = 0; cpu < CPU_SETSIZE; ++cpu) {
        if (!CPU_ISSET(cpu, &allowed))
            continue;
        std::ifstream file("/sys/devices/system/cpu/cpu" + std::to_string(cpu) + "/topology/thread_siblings_list");
        std::string siblings;
        std::getline(file, siblings);
        if (siblings.find_first_of(",-") != std::string::npos)
            CPU_SET(cpu, &fast);
    }
    if (CPU_COUNT(&fast) > 0)
        sched_setaffinity(0, sizeof(fast), &fast);
}

void SetDenormalsAreZero(bool zero)
{
    constexpr unsigned standard = 0x1F80, flushAndZero = 0x8040;
    _mm_setcsr(zero ? _mm_getcsr() | flushAndZero : standard);
}

void IgnoreBrokenPipes()
{
    std::signal(SIGPIPE, SIG_IGN);
}

std::string AccountName(uint32_t number)
{
    const passwd* account = getpwuid(number);
    return account ? account->pw_name : std::to_string(number);
}

std::string UserName()
{
    return AccountName(geteuid());
}

bool InstanceLock::Acquire(const std::string& path, int* error)
{
    Release();
    m_handle = open(path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
    if (m_handle < 0 && error)
        *error = errno;
    if (m_handle >= 0 && (flock(m_handle, LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK))
        return true;
    Release();
    return false;
}

void InstanceLock::Release()
{
    if (m_handle >= 0)
        close(m_handle);
    m_handle = -1;
}

}
