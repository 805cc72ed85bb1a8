#pragma once
#include "platform/main_thread.h"
#include <condition_variable>
#include <cstdint>
#include <mutex>
#include <thread>
#include <vector>

// Everything that can be held by a ZLockGuard.
class ZLockable {
public:
    virtual ~ZLockable() = default;

    // True when the lock is now held. Without wait it is a single attempt. Only a ZReadWriteLock tells exclusive (to
    // write) from shared (to read).
    virtual bool Acquire(bool wait = true, bool exclusive = true) = 0;
    // Gives back what Acquire took with the same exclusive value.
    virtual void Release(bool exclusive = true) = 0;
};

// A lock that its holder may take again.
class ZCriticalSection final : public ZLockable {
public:
    bool Acquire(bool wait = true, bool exclusive = true) override;
    void Release(bool exclusive = true) override;

private:
    std::recursive_mutex m_mutex;
};

// Counts permits: Release adds one, Acquire takes one and waits while there is none.
class ZSemaphore final : public ZLockable {
public:
    explicit ZSemaphore(int32_t permits = 0)
        : m_permits(permits)
    {
    }

    bool Acquire(bool wait = true, bool exclusive = true) override;
    void Release(bool exclusive = true) override;

private:
    std::mutex m_mutex;
    std::condition_variable m_released;
    int32_t m_permits;
};

// Many readers or one writer. A thread may take again what it holds; a writer may also read, and a reader may write
// once no other thread reads (two readers that both ask for that wait for each other for ever). Readers and writers
// that wait take turns.
class ZReadWriteLock final : public ZLockable {
public:
    bool Acquire(bool wait = true, bool exclusive = true) override;
    void Release(bool exclusive = true) override;

private:
    struct Reader {
        std::thread::id thread;
        int32_t depth;
    };

    bool TryWrite();
    bool TryRead();
    std::vector<Reader>::iterator FindReader();

    std::mutex m_mutex;
    std::condition_variable m_released;
    std::vector<Reader> m_readers;
    std::thread::id m_writer;
    int32_t m_writerDepth = 0;
    int32_t m_writersWaiting = 0;
    int32_t m_readersWaiting = 0;
    // How many readers may still pass the waiting writers.
    int32_t m_readersTurn = 0;
};

// Holds a lock for a scope. Throws "Could not acquire lock." when it can't have it: without wait that means busy.
class ZLockGuard {
public:
    explicit ZLockGuard(ZLockable& lock, bool wait = true, bool exclusive = true);
    ~ZLockGuard() { m_lock.Release(m_exclusive); }
    ZLockGuard(const ZLockGuard&) = delete;
    ZLockGuard& operator=(const ZLockGuard&) = delete;

private:
    ZLockable& m_lock;
    bool m_exclusive;
};

// What a thread waits on for another one: use it wherever the main thread may be the one that waits, since it goes on
// serving the other threads' calls meanwhile.
//
//     std::unique_lock lock(mutex);
//     changed.Wait(lock, [&] { return ready; });
class ZCondition {
public:
    using Clock = platform::main_thread::Clock;

    // The lock is held at the start, whenever done is called, and at the end. False when the time is up before done
    // gives true.
    template <class Done>
    bool Wait(std::unique_lock<std::mutex>& lock, Done&& done, Clock::time_point until = platform::main_thread::Forever)
    {
        for (;;) {
            uint64_t ticket = platform::main_thread::wakeTicket();
            if (done())
                return true;
            if (Clock::now() >= until)
                return false;
            WaitOnce(lock, ticket, until);
        }
    }

    // Call it after changing what a waiter tests; with the lock held if a waiter may then destroy this object.
    void Notify();

private:
    void WaitOnce(std::unique_lock<std::mutex>& lock, uint64_t ticket, Clock::time_point until);

    std::condition_variable m_changed;
};
