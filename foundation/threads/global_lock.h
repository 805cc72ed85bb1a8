#pragma once
#include <mutex>

// The framework-wide lock over the handlers and pending records of all events. Handlers run without it.
class ZGlobalLock {
public:
    ZGlobalLock()
        : m_lock(Mutex())
    {
    }
    // For a part of the scope that runs without the lock.
    void Unlock() { m_lock.unlock(); }
    void Lock() { m_lock.lock(); }

private:
    // Never destroyed: other static objects have events, too.
    static std::recursive_mutex& Mutex()
    {
        static std::recursive_mutex& mutex = *new std::recursive_mutex;
        return mutex;
    }

    std::unique_lock<std::recursive_mutex> m_lock;
};
