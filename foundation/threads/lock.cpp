/*
 * Locks that keep who holds them in plain fields, guarded by a mutex that is held only for the
 * length of a call; the critical section alone holds its mutex throughout. A blocking Acquire
 * repeats the test that a single attempt makes, and Release wakes waiters to run it again. The
 * condition at the end lets the main thread wait in its own way, so that it can go on serving
 * calls.
 */
#include "foundation/threads/lock.h"
#include "foundation/text/exception.h"
#include <algorithm>

bool ZCriticalSection::Acquire(bool wait, bool)
{
    if (!wait)
        return m_mutex.try_lock();
    m_mutex.lock();
    return true;
}

void ZCriticalSection::Release(bool)
{
    m_mutex.unlock();
}

bool ZSemaphore::Acquire(bool wait, bool)
{
    std::unique_lock lock(m_mutex);
    if (wait)
        m_released.wait(lock, [this] { return m_permits > 0; });
    if (m_permits <= 0)
        return false;
    --m_permits;
    return true;
}

void ZSemaphore::Release(bool)
{
    std::lock_guard lock(m_mutex);
    ++m_permits;
    m_released.notify_one();
}

std::vector<ZReadWriteLock::Reader>::iterator ZReadWriteLock::FindReader()
{
    return std::find_if(m_readers.begin(), m_readers.end(),
        [self = std::this_thread::get_id()](const Reader& reader) { return reader.thread == self; });
}

// The caller's own read entry doesn't count against it: if it is the sole reader, 1 > 1 is false
// and it may write. One foreign reader gives 1 > 0 and refuses.
bool ZReadWriteLock::TryWrite()
{
    const auto self = std::this_thread::get_id();
    const bool othersRead = m_readers.size() > (FindReader() == m_readers.end() ? 0 : 1);
    if (m_writerDepth > 0 ? m_writer != self : othersRead)
        return false;
    m_writer = self;
    ++m_writerDepth;
    return true;
}

bool ZReadWriteLock::TryRead()
{
    const auto self = std::this_thread::get_id();
    const bool writes = m_writerDepth > 0 && m_writer == self;
    auto reader = FindReader();
    // Tested before the waiting writers are: a reader sent to wait behind a writer that waits for
    // this very reader would block both.
    if (reader != m_readers.end()) {
        ++reader->depth;
        return true;
    }
    if (!writes && (m_writerDepth > 0 || (m_writersWaiting > 0 && m_readersTurn == 0)))
        return false;
    if (!writes && m_readersTurn > 0)
        --m_readersTurn;
    m_readers.push_back({self, 1});
    return true;
}

bool ZReadWriteLock::Acquire(bool wait, bool exclusive)
{
    std::unique_lock lock(m_mutex);
    auto attempt = [&] { return exclusive ? TryWrite() : TryRead(); };
    if (attempt())
        return true;
    if (!wait)
        return false;
    int32_t& waiting = exclusive ? m_writersWaiting : m_readersWaiting;
    ++waiting;
    // The attempt takes the lock itself when it gives true, so nothing is left to take afterwards.
    m_released.wait(lock, attempt);
    --waiting;
    // Readers may have waited for this writer to stop waiting.
    if (exclusive)
        m_released.notify_all();
    return true;
}

void ZReadWriteLock::Release(bool exclusive)
{
    std::lock_guard lock(m_mutex);
    if (exclusive) {
        // Readers that wait now get a pass each: with 3 of them, 3 may enter ahead of waiting
        // writers.
        if (--m_writerDepth == 0)
            m_readersTurn = m_readersWaiting;
    } else if (auto reader = FindReader(); reader != m_readers.end() && --reader->depth == 0) {
        m_readers.erase(reader);
    }
    m_released.notify_all();
}

ZLockGuard::ZLockGuard(ZLockable& lock, bool wait, bool exclusive)
    : m_lock(lock)
    , m_exclusive(exclusive)
{
    if (!lock.Acquire(wait, exclusive))
        throw ZException("Could not acquire lock.");
}

void ZCondition::WaitOnce(std::unique_lock<std::mutex>& lock, uint64_t ticket, Clock::time_point until)
{
    if (platform::main_thread::isMainThread()) {
        // Whoever is to change the tested state needs this lock, so it is given up during the
        // wait.
        lock.unlock();
        platform::main_thread::waitForWake(ticket, until);
        lock.lock();
    } else if (until == platform::main_thread::Forever) {
        m_changed.wait(lock);
    } else {
        m_changed.wait_until(lock, until);
    }
}

void ZCondition::Notify()
{
    m_changed.notify_all();
    platform::main_thread::wake();
}
