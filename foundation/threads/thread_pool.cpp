/*
 * Keeps queued tasks in one linked list for each priority, from which workers, and sometimes those
 * who wait for a task, take what is ready. The pool's mutex guards the lists and the changes of
 * state, but is released while a task's own work runs. After the work the successor is queued,
 * then the task becomes idle and its waiters are told. Changing the number of threads ends them
 * all and leaves the lists as they are.
 */
#include "foundation/threads/thread_pool.h"
#include "foundation/text/exception.h"
#include "platform/system.h"
#include <algorithm>

// The pool whose thread this is.
static thread_local const ZThreadPool* currentPool = nullptr;

ZString ZTask::GetIdentityText() const
{
    return ZString::FromUInt(reinterpret_cast<uintptr_t>(this), 16, 16, u'0');
}

void ZTask::WaitUntilIdle()
{
    // Has to come first: a task that was never added has no pool to lock.
    if (IsIdle())
        return;
    ZThreadPool& pool = *m_pool;
    std::unique_lock lock(pool.m_mutex);
    // A worker that merely blocked here might be the only one left to run the task.
    const bool nobodyElse = currentPool == &pool || pool.m_threadCount == 0;
    while (nobodyElse && m_state == State::Queued) {
        // If this task isn't ready, another one may be what it depends on, so that is run instead.
        ZTask* task = IsReady() ? this : pool.FindReadyTask();
        if (!task)
            break;
        pool.RunTask(*task, lock);
    }
    pool.m_idle.Wait(lock, [this] {
        // Noted under the lock, so that RunTask knows whether anybody has to be told.
        m_awaited = !IsIdle();
        return !m_awaited;
    });
}

void ZTask::SetNext(ZTask* task)
{
    std::unique_lock<std::mutex> lock;
    // An idle task is in no worker's hands, and may have no pool yet.
    if (!IsIdle())
        lock = std::unique_lock(m_pool.load()->m_mutex);
    SetSuccessor(task);
}

void ZTask::SetSuccessor(ZTask* task)
{
    // Setting the same task twice is allowed. Null doesn't clear a successor: it throws, too, when
    // one is set.
    if (m_successor && m_successor != task)
        throw ZException("Next task already set.");
    m_successor = task;
}

void ZThreadPool::SetThreadCount(int32_t count, bool pin)
{
    std::lock_guard sizeLock(m_sizeMutex);
    if (count < 0)
        count = std::max(8, platform::LogicalProcessorCount());
    // A different pin value alone therefore changes nothing.
    if (count == m_threadCount)
        return;
    EndThreads();
    while (m_threadCount < count) {
        auto thread = std::make_unique<ZThread>([this] { return WorkerMain(); });
        thread->SetPinned(pin && usesPerformanceCores);
        thread->SetPriority(m_priority);
        thread->Start();
        m_threads.push_back(std::move(thread));
        ++m_threadCount;
    }
}

void ZThreadPool::SetPriority(int32_t level)
{
    std::lock_guard sizeLock(m_sizeMutex);
    m_priority = level;
    for (auto& thread : m_threads)
        thread->SetPriority(level);
}

std::unique_lock<std::mutex> ZThreadPool::EndThreads()
{
    std::unique_lock lock(m_mutex);
    m_stopping = true;
    m_added.notify_all();
    // Clearing the list waits for the workers, and they need this mutex to see that they are to
    // stop.
    lock.unlock();
    m_threads.clear();
    lock.lock();
    m_threadCount = 0;
    m_stopping = false;
    return lock;
}

void ZThreadPool::Stop()
{
    std::lock_guard sizeLock(m_sizeMutex);
    // Kept until the queues are empty. Otherwise somebody in WaitUntilIdle could see a count of 0
    // and start to run a task that is about to be dropped.
    const auto lock = EndThreads();
    for (Queue& queue : m_queues) {
        while (ZTask* task = queue.first) {
            Unlink(*task);
            task->m_successor = nullptr;
            // Comes last, as the owner may destroy the task once it reads as idle.
            task->m_state = ZTask::State::Idle;
        }
    }
    m_idle.Notify();
}

bool ZThreadPool::AddTask(ZTask& task, int32_t priority, bool chain)
{
    std::unique_lock lock(m_mutex);
    switch (task.m_state) {
    case ZTask::State::Queued: return false;
    case ZTask::State::Running:
        if (chain)
            task.SetSuccessor(&task);
        return chain;
    case ZTask::State::Idle: break;
    }
    Append(task, priority);
    const bool wake = ClaimSleeper();
    lock.unlock();
    if (wake)
        m_added.notify_one();
    return true;
}

void ZThreadPool::Append(ZTask& task, int32_t priority)
{
    task.m_pool = this;
    // A Cancel from before the task was queued thus has no effect on this run.
    task.m_cancelled = false;
    task.m_state = ZTask::State::Queued;
    task.m_priority = uint8_t(std::clamp(priority, 0, PriorityCount - 1));
    Queue& queue = m_queues[task.m_priority];
    task.m_previous = queue.last;
    (queue.last ? queue.last->m_next : queue.first) = &task;
    queue.last = &task;
    ++m_queued;
}

void ZThreadPool::Unlink(ZTask& task)
{
    Queue& queue = m_queues[task.m_priority];
    (task.m_previous ? task.m_previous->m_next : queue.first) = task.m_next;
    (task.m_next ? task.m_next->m_previous : queue.last) = task.m_previous;
    task.m_previous = task.m_next = nullptr;
    --m_queued;
}

// Allows one wake-up at a time. If three tasks arrive while all threads sleep, only the first
// wakes one; that thread finds more queued and wakes the next.
bool ZThreadPool::ClaimSleeper()
{
    if (m_waking || m_sleeping == 0)
        return false;
    m_waking = true;
    return true;
}

ZTask* ZThreadPool::FindReadyTask()
{
    for (int32_t priority = PriorityCount; priority-- > 0;)
        for (ZTask* task = m_queues[priority].first; task; task = task->m_next)
            if (task->IsReady())
                return task;
    return nullptr;
}

void ZThreadPool::RunTask(ZTask& task, std::unique_lock<std::mutex>& lock)
{
    Unlink(task);
    task.m_state = ZTask::State::Running;
    // Read once: a Cancel during the run neither stops it nor drops the successor.
    const bool cancelled = task.m_cancelled;
    lock.unlock();
    if (!cancelled) {
        auto addError = [&](const ZString& message) {
            if (!task.m_errorText.IsEmpty())
                task.m_errorText += u'\n';
            task.m_errorText += message;
        };
        try {
            task.Run();
        } catch (const ZException& exception) {
            addError(exception.GetMessage());
        } catch (const std::bad_alloc&) {
            addError("Not enough memory.");
        } catch (const std::exception& exception) {
            addError(exception.what());
        } catch (...) {
            addError("Unknown error.");
        }
    }
    lock.lock();
    ZTask* next = cancelled ? nullptr : task.m_successor;
    task.m_successor = nullptr;
    // The successor is queued before the task counts as idle, for those who wait for one after the other.
    if (next == &task || (next && next->IsIdle())) {
        Append(*next, 2);
        if (ClaimSleeper())
            m_added.notify_one();
    } else if (next && next->m_state == ZTask::State::Running && !next->m_successor) {
        // The successor is in the middle of a run that began before this task ended, so it is made
        // to run once more. One that is queued already needs nothing.
        next->m_successor = next;
    }
    // Append has set the state to Queued, which must not be overwritten with Idle.
    if (next == &task)
        return;
    const bool awaited = task.m_awaited;
    // From here on the task may be gone.
    task.m_state = ZTask::State::Idle;
    if (awaited)
        m_idle.Notify();
}

int32_t ZThreadPool::WorkerMain()
{
    using namespace std::chrono_literals;
    currentPool = this;
    std::unique_lock lock(m_mutex);
    bool woken = false;
    while (!m_stopping) {
        if (ZTask* task = FindReadyTask()) {
            // The count still includes the task about to be taken, so more than 1 means work for
            // another thread.
            if (woken && m_queued > 1 && ClaimSleeper())
                m_added.notify_one();
            woken = false;
            RunTask(*task, lock);
            continue;
        }
        ++m_sleeping;
        // A task that isn't ready yet has no way to tell when it is.
        if (m_queued > 0)
            m_added.wait_for(lock, 5ms);
        else
            m_added.wait(lock);
        --m_sleeping;
        m_waking = false;
        woken = true;
    }
    return 1;
}
