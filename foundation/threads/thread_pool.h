#pragma once
#include "foundation/text/string.h"
#include "foundation/threads/thread.h"
#include <memory>

class ZThreadPool;

// A unit of work. It belongs to its maker, who may destroy it as soon as it is idle, and to one pool at a time.
class ZTask {
public:
    virtual ~ZTask() = default;

    // An exception's message goes to GetErrorText.
    virtual void Run() = 0;
    // May the task be taken now? Asked again whenever a task is added or ends, and every few milliseconds. The pool is
    // locked meanwhile: answer at once and don't call it.
    virtual bool IsReady() { return true; }
    // Tells tasks apart in messages: the address in 16 hexadecimal digits, unless a kind of task knows better.
    virtual ZString GetIdentityText() const;

    bool IsIdle() const { return m_state == State::Idle; }
    // Until the task neither waits nor runs. A task of the same pool that waits here runs a queued task itself, and so
    // does anybody when the pool has no threads: nothing waits for ever.
    void WaitUntilIdle();
    // Keeps a task that is still queued from running.
    void Cancel() { m_cancelled = true; }

    // The task to queue when this one has run; a cancelled run drops it. Throws "Next task already set." for a second
    // one.
    void SetNext(ZTask* task);

    // Messages of all failed runs, a line each. For an idle task.
    const ZString& GetErrorText() const { return m_errorText; }

private:
    friend class ZThreadPool;

    enum class State : uint8_t { Idle, Queued, Running };

    void SetSuccessor(ZTask* task);

    ZTask* m_previous = nullptr;
    ZTask* m_next = nullptr;
    ZTask* m_successor = nullptr;
    std::atomic<ZThreadPool*> m_pool = nullptr;
    std::atomic<State> m_state = State::Idle;
    std::atomic<bool> m_cancelled = false;
    uint8_t m_priority = 0;
    bool m_awaited = false;
    ZString m_errorText;
};

// Runs tasks on a set of threads, those of the highest priority first, equal ones in the order of their arrival.
class ZThreadPool {
public:
    static constexpr int32_t PriorityCount = 5;
    // Otherwise no pool pins new threads.
    static inline std::atomic<bool> usesPerformanceCores = true;

    ZThreadPool() = default;
    ~ZThreadPool() { Stop(); }
    ZThreadPool(const ZThreadPool&) = delete;
    ZThreadPool& operator=(const ZThreadPool&) = delete;

    // Call it before each batch: it does nothing when the number is right already. -1 is one thread for each logical
    // processor, at least 8. Running tasks end first, queued ones stay queued. Not from a task.
    void SetThreadCount(int32_t count = -1, bool pin = false);
    int32_t GetThreadCount() const { return m_threadCount; }
    // As in ZThread::SetPriority.
    void SetPriority(int32_t level);

    // Priority 0 to 4, 4 is served first. False when the task is queued already. A running task is queued again after
    // this run when chain is set, otherwise that is false, too.
    bool AddTask(ZTask& task, int32_t priority = 2, bool chain = false);

    // Waits for the running tasks, ends all threads, and makes the tasks that are still queued idle without a run.
    void Stop();

private:
    friend class ZTask;

    struct Queue {
        ZTask* first = nullptr;
        ZTask* last = nullptr;
    };

    int32_t WorkerMain();
    // Gives the lock, since with a count of 0 whoever waits for a queued task runs it himself.
    std::unique_lock<std::mutex> EndThreads();

    // The following are called with the lock held.
    void Append(ZTask& task, int32_t priority);
    void Unlink(ZTask& task);
    ZTask* FindReadyTask();
    // Takes the task out of its queue and runs it, without the lock.
    void RunTask(ZTask& task, std::unique_lock<std::mutex>& lock);
    // True when the caller is to wake a thread.
    bool ClaimSleeper();

    // Held around changes of the number of threads.
    std::mutex m_sizeMutex;
    std::vector<std::unique_ptr<ZThread>> m_threads;
    std::atomic<int32_t> m_threadCount = 0;
    int32_t m_priority = 3;

    std::mutex m_mutex;
    std::condition_variable m_added;
    ZCondition m_idle;
    Queue m_queues[PriorityCount];
    int32_t m_queued = 0;
    int32_t m_sleeping = 0;
    // A thread has been woken and doesn't run yet. When it finds work, it wakes the next one for the rest: many short
    // tasks thus keep few threads awake.
    bool m_waking = false;
    bool m_stopping = false;
};
