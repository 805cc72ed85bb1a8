#pragma once
#include <functional>
#include <memory>
#include <thread>

namespace qelt
{

/** Calls a function on the message thread, again and again. Each period starts when the last call has ended, so a slow
    message thread gets fewer calls, not a flood of them. */
class RefreshThread
{
public:
    static constexpr int lowestRate = 5, highestRate = 100;

    /** The first call comes a period after the first setRate. */
    explicit RefreshThread (std::function<void()> tick);
    ~RefreshThread()                            { stop(); }

    /** Limited to the rates above; a negative one means the highest. */
    void setRate (int ticksPerSecond);
    int getRate() const                         { return rate; }

    /** For good, from any thread. Waits for a call that is running; those still in the queue do nothing. */
    void stop();

private:
    struct Shared;

    const std::shared_ptr<Shared> shared;       // with the messages, which may outlive this object
    std::thread thread;
    int rate = 0;
};

} // namespace qelt
