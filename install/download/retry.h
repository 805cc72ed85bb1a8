#pragma once
#include "platform/main_thread.h"
#include <algorithm>

// When to try again what has failed: after half a second, then after twice as long each time, up to a minute. New bytes
// count as a new beginning.
class ZRetry {
public:
    using Clock = platform::main_thread::Clock;

    void OnFailed(int64_t bytesOnDisk, Clock::time_point now = Clock::now())
    {
        using namespace std::chrono_literals;
        if (bytesOnDisk > m_bytesOnDisk)
            m_failures = 0;
        m_bytesOnDisk = std::max(m_bytesOnDisk, bytesOnDisk);
        m_lastFailure = now;
        if (!m_failures)
            m_firstFailure = now;
        m_nextTry = now + std::min<Clock::duration>(500ms * (1 << std::min(m_failures, 7)), 60s);
        ++m_failures;
    }
    // Only the user can begin again.
    void GiveUp() { m_nextTry = platform::main_thread::Forever; }

    Clock::time_point GetNextTry() const { return m_nextTry; }
    // For when nobody is there to end it: five failures, or fewer that took long, as those of a stalled server do.
    bool IsHopeless() const { return m_failures >= 5 || m_lastFailure - m_firstFailure > std::chrono::seconds(20); }

private:
    int32_t m_failures = 0;
    int64_t m_bytesOnDisk = 0;
    Clock::time_point m_firstFailure{};
    Clock::time_point m_lastFailure{};
    Clock::time_point m_nextTry{};
};
