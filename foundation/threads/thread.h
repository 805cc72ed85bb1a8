#pragma once
#include "foundation/threads/event.h"
#include "foundation/threads/lock.h"
#include <atomic>
#include <functional>
#include <thread>

// One thread that can be asked to stop and be started again. Its work is the function given to it, or Run of a derived
// class, which then calls Stop in its own destructor: when this class's destructor waits, the derived part is gone.
class ZThread : public ZEventTarget {
public:
    static constexpr int32_t NotStarted = -2147483647;
    static constexpr int32_t Running = -2147483647 - 1;
    static constexpr uint32_t Infinite = 0xFFFFFFFF;

    explicit ZThread(std::function<int32_t()> function = {})
        : m_function(std::move(function))
    {
    }
    // Asks a running thread to stop and waits for it.
    ~ZThread() override;

    // Does nothing while the thread runs. Throws "Could not create system thread.".
    void Start();

    // Only sets a flag: the thread's work polls IsTerminateRequested, or sleeps with SleepUntilTerminated.
    void RequestTerminate();
    bool IsTerminateRequested() const { return m_terminateRequests > 0; }
    // For the thread's own work: gives true at once when a stop is requested, false after the time.
    bool SleepUntilTerminated(uint32_t milliseconds);

    // True when the thread is not running or ends within the time. The main thread serves other threads' calls
    // meanwhile. A thread can't wait for itself.
    bool Wait(uint32_t milliseconds = Infinite);
    void Stop()
    {
        RequestTerminate();
        Wait();
    }

    bool IsRunning() const { return m_exitCode == Running; }
    // NotStarted, Running, or the result of the last run: -1 when it threw.
    int32_t GetExitCode() const { return m_exitCode; }

    // 0 (only when nothing else wants to run) to 6 (before everything else); 3 is normal. A wish: the system may refuse
    // to raise a priority. For this run and the following ones.
    void SetPriority(int32_t level);
    // Keeps the thread on the processor's fast cores, where there are slower ones. Takes effect at the next start.
    void SetPinned(bool pin) { m_pinned = pin; }

    // Runs on the new thread.
    ZEvent OnStarted;
    // Posted to the main thread.
    ZEvent OnFinished;

protected:
    virtual int32_t Run();
    // After every run, also after one that threw.
    virtual void AfterRun() { }

private:
    void Main();

    std::function<int32_t()> m_function;
    std::mutex m_mutex;
    ZCondition m_changed;
    std::thread m_thread;
    std::atomic<int32_t> m_exitCode = NotStarted;
    std::atomic<int32_t> m_terminateRequests = 0;
    std::atomic<int32_t> m_systemId = 0;
    std::atomic<int32_t> m_priority = 3;
    bool m_pinned = false;
};
