#pragma once
#include <chrono>
#include <cstdint>
#include <functional>
#include <memory>

// The main thread as the owner of everything that can be seen: other threads hand it their work here. Nothing in this
// file needs a window or a display; a window system sets a waker and calls serve() from its own loop.
namespace platform::main_thread {

using Clock = std::chrono::steady_clock;
constexpr Clock::time_point Forever = Clock::time_point::max();

bool isMainThread();

// Runs the function on the main thread when that next serves its queue, in the order of the posts. Returns at once, on
// the main thread, too. The function must not throw.
void post(std::function<void()> function);

// Runs the function on the main thread and waits for its end; what it throws comes out here. On the main thread it runs
// at once. A call may overtake functions that were posted before it.
// False when the main thread takes no more calls: the function did not and will not run.
// Never call this while holding a lock: the main thread may be waiting for it.
bool call(const std::function<void()>& function);

// After refuseCalls(true) every call gives false at once, also those that are waiting already. For an owner that closes
// down and is about to wait for its threads. Long work on those asks refusesCalls now and then, and ends.
void refuseCalls(bool refuse);
bool refusesCalls();

// Main thread: runs the calls, the posts and the timers that are due, each at most once, and returns.
void serve();
// As serve, but runs neither posts nor timers.
void serveCalls();

// Main thread: serves until done gives true or the time is up; gives what done gave last. done is looked at again after
// everything served and after every wake().
bool serveUntil(const std::function<bool()>& done, Clock::time_point until = Forever);

// Any thread: something changed that the main thread may be waiting for.
void wake();

// Set by a window system whose loop waits for something else than this queue: the function must end that wait. It is
// called from any thread, for every post, call and wake().
void setWaker(void (*waker)());

// When the next timer is due; Forever without one.
Clock::time_point nextTimer();

// Calls a function on the main thread again and again. Ticks that come late merge into one. The function may destroy
// its timer, and may run a loop of its own, in which all timers go on, this one as well. Used on the main thread only.
class Timer {
public:
    explicit Timer(std::function<void()> tick);
    ~Timer() { stop(); }
    Timer(const Timer&) = delete;
    Timer& operator=(const Timer&) = delete;

    // Also gives a running timer a new interval.
    void start(std::chrono::milliseconds interval);
    void stop();

    struct State;

private:
    std::shared_ptr<State> m_state;
};

// How the main thread waits for another thread without letting that thread's calls wait. Take the ticket before
// looking at what you wait for, then wait: it ends with the first wake() after the ticket, when a call was served, or
// when the time is up.
uint64_t wakeTicket();
void waitForWake(uint64_t ticket, Clock::time_point until);

}
