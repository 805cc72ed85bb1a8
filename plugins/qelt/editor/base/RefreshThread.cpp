#include "qelt/editor/base/RefreshThread.h"
#include <condition_variable>
#include <juce_events/juce_events.h>

namespace qelt
{

using namespace std::chrono_literals;

/** When the last tick of any editor ended. */
static std::atomic<juce::uint32> lastTickMilliseconds;

struct RefreshThread::Shared : std::enable_shared_from_this<Shared>
{
    void run()
    {
        const auto isStopped = [this] { return stopped.load(); };
        std::unique_lock lock (waitLock);

        while (! changed.wait_for (lock, period.load(), isStopped))
        {
            // Keeps the ticks of several editors apart.
            if (juce::Time::getMillisecondCounter() - lastTickMilliseconds < 2
                && changed.wait_for (lock, 2ms, isStopped))
                return;

            handled = false;
            lock.unlock();
            juce::MessageManager::callAsync ([self = shared_from_this()] { self->handleMessage(); });
            lock.lock();

            changed.wait_for (lock, 500ms, [this] { return handled || stopped; });
            lastTickMilliseconds = juce::Time::getMillisecondCounter();
        }
    }

    void handleMessage()
    {
        if (const std::scoped_lock lock (tickLock); ! stopped)
            tick();

        const std::scoped_lock lock (waitLock);
        handled = true;
        changed.notify_one();
    }

    std::function<void()> tick;
    std::recursive_mutex tickLock;              // held during a tick, and for stopping

    std::mutex waitLock;
    std::condition_variable changed;
    std::atomic<std::chrono::milliseconds> period;
    std::atomic<bool> stopped { false };
    bool handled = false;
};

RefreshThread::RefreshThread (std::function<void()> tick) : shared (std::make_shared<Shared>())
{
    shared->tick = std::move (tick);
}

void RefreshThread::setRate (int ticksPerSecond)
{
    rate = ticksPerSecond < 0 ? highestRate : juce::jlimit (lowestRate, highestRate, ticksPerSecond);
    shared->period = 1000ms / rate;

    if (! thread.joinable() && ! shared->stopped)
        thread = std::thread (&Shared::run, shared.get());
}

void RefreshThread::stop()
{
    {
        const std::scoped_lock noTick (shared->tickLock);
        const std::scoped_lock lock (shared->waitLock);
        shared->stopped = true;
        shared->changed.notify_one();
    }

    if (thread.joinable())
        thread.join();
}

} // namespace qelt
