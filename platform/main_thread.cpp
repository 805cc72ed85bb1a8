#include "platform/main_thread.h"
#include <atomic>
#include <condition_variable>
#include <deque>
#include <exception>
#include <mutex>
#include <unistd.h>
#include <vector>

namespace platform::main_thread {

struct Timer::State {
    std::function<void()> tick;
    std::chrono::milliseconds interval{};
    Clock::time_point due{};
};

namespace {

struct Call {
    enum class State { Waiting, Running, Done, Refused };

    const std::function<void()>& function;
    State state = State::Waiting;
    std::exception_ptr error;
};

struct Queue {
    std::mutex mutex;
    std::condition_variable somethingToDo;
    std::condition_variable callEnded;
    std::deque<std::function<void()>> posts;
    std::deque<Call*> calls;
    bool refusesCalls = false;

    std::atomic<uint64_t> ticket = 0;
    std::atomic<bool> mainThreadWaits = false;
    std::atomic<void (*)()> waker = nullptr;

    // The main thread's own.
    std::vector<std::shared_ptr<Timer::State>> timers;
};

Queue& TheQueue()
{
    static Queue& queue = *new Queue;
    return queue;
}

void wakeMainThread()
{
    Queue& queue = TheQueue();
    queue.somethingToDo.notify_one();
    if (auto waker = queue.waker.load())
        waker();
}

void servePosts()
{
    Queue& queue = TheQueue();
    std::unique_lock lock(queue.mutex);
    // One at a time: a function that runs a loop of its own finds the following ones there.
    for (size_t count = queue.posts.size(); count > 0 && !queue.posts.empty(); --count) {
        auto function = std::move(queue.posts.front());
        queue.posts.pop_front();
        lock.unlock();
        function();
        function = nullptr;
        lock.lock();
    }
}

void serveTimers()
{
    auto& timers = TheQueue().timers;
    const auto now = Clock::now();
    for (;;) {
        std::shared_ptr<Timer::State> next;
        for (auto& timer : timers)
            if (timer->due <= now && (!next || timer->due < next->due))
                next = timer;
        if (!next)
            return;
        next->due += next->interval;
        if (next->due <= now)
            next->due = now + next->interval;
        next->tick();
    }
}

void wait(uint64_t ticket, Clock::time_point until, bool forPosts)
{
    Queue& queue = TheQueue();
    std::unique_lock lock(queue.mutex);
    queue.mainThreadWaits = true;
    auto ready = [&] { return queue.ticket != ticket || !queue.calls.empty() || (forPosts && !queue.posts.empty()); };
    if (until == Forever)
        queue.somethingToDo.wait(lock, ready);
    else
        queue.somethingToDo.wait_until(lock, until, ready);
    queue.mainThreadWaits = false;
}

}

bool isMainThread()
{
    static thread_local const bool isMain = getpid() == gettid();
    return isMain;
}

void post(std::function<void()> function)
{
    Queue& queue = TheQueue();
    {
        std::lock_guard lock(queue.mutex);
        queue.posts.push_back(std::move(function));
    }
    wakeMainThread();
}

bool call(const std::function<void()>& function)
{
    if (isMainThread()) {
        function();
        return true;
    }
    Queue& queue = TheQueue();
    Call call{function};
    std::unique_lock lock(queue.mutex);
    if (queue.refusesCalls)
        return false;
    queue.calls.push_back(&call);
    lock.unlock();
    wakeMainThread();
    lock.lock();
    queue.callEnded.wait(lock, [&] { return call.state == Call::State::Done || call.state == Call::State::Refused; });
    if (call.error)
        std::rethrow_exception(call.error);
    return call.state == Call::State::Done;
}

void refuseCalls(bool refuse)
{
    Queue& queue = TheQueue();
    std::lock_guard lock(queue.mutex);
    queue.refusesCalls = refuse;
    if (!refuse)
        return;
    for (Call* call : queue.calls)
        call->state = Call::State::Refused;
    queue.calls.clear();
    queue.callEnded.notify_all();
}

bool refusesCalls()
{
    Queue& queue = TheQueue();
    std::lock_guard lock(queue.mutex);
    return queue.refusesCalls;
}

void serveCalls()
{
    Queue& queue = TheQueue();
    std::unique_lock lock(queue.mutex);
    for (size_t count = queue.calls.size(); count > 0 && !queue.calls.empty(); --count) {
        Call& call = *queue.calls.front();
        queue.calls.pop_front();
        call.state = Call::State::Running;
        lock.unlock();
        try {
            call.function();
        } catch (...) {
            call.error = std::current_exception();
        }
        lock.lock();
        call.state = Call::State::Done;
        queue.callEnded.notify_all();
    }
}

void serve()
{
    serveCalls();
    servePosts();
    serveTimers();
}

bool serveUntil(const std::function<bool()>& done, Clock::time_point until)
{
    for (;;) {
        uint64_t ticket = wakeTicket();
        serve();
        if (done())
            return true;
        if (Clock::now() >= until)
            return false;
        wait(ticket, std::min(until, nextTimer()), true);
    }
}

void wake()
{
    Queue& queue = TheQueue();
    ++queue.ticket;
    if (auto waker = queue.waker.load())
        waker();
    if (!queue.mainThreadWaits)
        return;
    // Not between the main thread's last look at the ticket and its sleep.
    {
        std::lock_guard lock(queue.mutex);
    }
    queue.somethingToDo.notify_one();
}

void setWaker(void (*waker)())
{
    TheQueue().waker = waker;
}

Clock::time_point nextTimer()
{
    auto next = Forever;
    for (auto& timer : TheQueue().timers)
        next = std::min(next, timer->due);
    return next;
}

Timer::Timer(std::function<void()> tick)
    : m_state(std::make_shared<State>())
{
    m_state->tick = std::move(tick);
}

void Timer::start(std::chrono::milliseconds interval)
{
    stop();
    m_state->interval = std::max(interval, std::chrono::milliseconds(1));
    m_state->due = Clock::now() + m_state->interval;
    TheQueue().timers.push_back(m_state);
}

void Timer::stop()
{
    std::erase(TheQueue().timers, m_state);
}

uint64_t wakeTicket()
{
    return TheQueue().ticket;
}

void waitForWake(uint64_t ticket, Clock::time_point until)
{
    wait(ticket, until, false);
    serveCalls();
}

}
