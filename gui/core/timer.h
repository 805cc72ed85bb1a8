#pragma once
#include "foundation/threads/event.h"
#include "platform/main_thread.h"

// Executes an event on the main thread again and again, inside whichever loop runs. A handler may destroy the timer.
class ZTimer : public ZEventTarget {
public:
    // Also gives a running timer a new interval.
    void Start(int32_t milliseconds)
    {
        m_isRunning = true;
        m_timer.start(std::chrono::milliseconds(milliseconds));
    }
    void Stop()
    {
        m_isRunning = false;
        m_timer.stop();
    }
    bool IsRunning() const { return m_isRunning; }

    ZEvent OnTick;

private:
    platform::main_thread::Timer m_timer{[this] { OnTick.ExecuteImmediately({this}); }};
    bool m_isRunning = false;
};
