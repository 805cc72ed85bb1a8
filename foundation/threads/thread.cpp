/*
 * Wraps a system thread that can be started again after each run. The exit code doubles as the
 * state: Start sets it to Running, Main replaces it with the result under the mutex, and Wait
 * tests it. The system thread lives a little longer than that, so Wait or the next Start joins it.
 */
#include "foundation/threads/thread.h"
#include "foundation/text/exception.h"
#include "platform/system.h"
#include <system_error>

static ZCondition::Clock::time_point In(uint32_t milliseconds)
{
    return milliseconds == ZThread::Infinite ? platform::main_thread::Forever
                                             : ZCondition::Clock::now() + std::chrono::milliseconds(milliseconds);
}

ZThread::~ZThread()
{
    Stop();
}

void ZThread::Start()
{
    std::lock_guard lock(m_mutex);
    if (IsRunning())
        return;
    // A run that ended without a Wait is still joinable, and assigning to a joinable std::thread
    // ends the program.
    if (m_thread.joinable())
        m_thread.join();
    m_terminateRequests = 0;
    // Set before the thread exists, so that a Wait right after Start doesn't take it for ended.
    m_exitCode = Running;
    try {
        m_thread = std::thread([this] { Main(); });
    } catch (const std::system_error&) {
        m_exitCode = NotStarted;
        throw ZException("Could not create system thread.");
    }
}

void ZThread::Main()
{
    platform::SetDenormalsAreZero(false);
    m_systemId = platform::CurrentThreadId();
    if (m_priority != 3)
        platform::SetThreadPriority(m_systemId, m_priority);
    if (m_pinned)
        platform::PinToFastCores();

    int32_t result = 0;
    // A stop requested before this point skips the work, AfterRun and OnFinished, and leaves the
    // result 0.
    const bool runs = !IsTerminateRequested();
    if (runs) {
        const bool ended = Guard("ZThreadProc", [&] {
            OnStarted.ExecuteImmediately({this});
            result = Run();
        });
        if (!ended)
            result = -1;
        if (!Guard("ZThreadProc", [&] { AfterRun(); }))
            result = -1;
    }
    {
        std::lock_guard lock(m_mutex);
        m_systemId = 0;
        m_exitCode = result;
        m_changed.Notify();
    }
    // Whoever destroys this object now still waits for the thread itself.
    if (runs)
        OnFinished.Post({this});
}

int32_t ZThread::Run()
{
    return m_function ? m_function() : -1;
}

void ZThread::RequestTerminate()
{
    std::lock_guard lock(m_mutex);
    ++m_terminateRequests;
    m_changed.Notify();
}

bool ZThread::SleepUntilTerminated(uint32_t milliseconds)
{
    std::unique_lock lock(m_mutex);
    return m_changed.Wait(lock, [this] { return IsTerminateRequested(); }, In(milliseconds));
}

bool ZThread::Wait(uint32_t milliseconds)
{
    std::unique_lock lock(m_mutex);
    if (!m_changed.Wait(lock, [this] { return !IsRunning(); }, In(milliseconds)))
        return false;
    if (m_thread.joinable())
        m_thread.join();
    return true;
}

void ZThread::SetPriority(int32_t level)
{
    // The level is stored before the id is read, while Main stores the id before it reads the
    // level. So at least one of the two sees the other's value.
    m_priority = level;
    if (int32_t id = m_systemId)
        platform::SetThreadPriority(id, level);
}
