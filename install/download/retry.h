#pragma once
#include "foundation/text/exception.h"
#include "platform/main_thread.h"
#include <algorithm>

// Schedules the tries of a failing download: after half a second, then after twice as long each time, up to a minute. A
// try that has fetched new bytes resets the delay.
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
    // Whether another try may succeed. Otherwise somebody has to do something about it first, such as make room, and
    // no try follows by itself before the next start.
    static bool CanHelp(ZErrorCode failure) { return failure != ZErrorCode::NoRoom && failure != ZErrorCode::Refused; }
    // Schedules no further try.
    void GiveUp() { m_nextTry = platform::main_thread::Forever; }

    // For the status line.
    static ZString Describe(const ZString& name, const ZString& error)
    {
        return "The download of " + name + " has failed and will be tried again: " + error;
    }

    Clock::time_point GetNextTry() const { return m_nextTry; }
    // Tells a silent run when to give up: after five failures, or after 90 seconds of them, as with a stalled server.
    bool IsHopeless() const { return m_failures >= 5 || m_lastFailure - m_firstFailure > std::chrono::seconds(90); }

private:
    int32_t m_failures = 0;
    int64_t m_bytesOnDisk = 0;
    Clock::time_point m_firstFailure{};
    Clock::time_point m_lastFailure{};
    Clock::time_point m_nextTry{};
};
