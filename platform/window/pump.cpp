#include "platform/window/desktop.h"
#include <algorithm>
#include <atomic>
#include <poll.h>
#include <sys/eventfd.h>
#include <utility>

namespace platform::window {

namespace {

constexpr int MaxEventsInPump = 1024;

// A wake-up stays in the descriptor until a sleep has seen it, so none is lost while the main thread is at work.
int g_wakeDescriptor = -1;
std::atomic<bool> g_isWoken = false;

void wakeSleeper()
{
    if (!g_isWoken.exchange(true))
        eventfd_write(g_wakeDescriptor, 1);
}

void prepareSleep()
{
    if (g_wakeDescriptor >= 0)
        return;
    g_wakeDescriptor = eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK);
    main_thread::setWaker(wakeSleeper);
}

bool needsPaint(const std::shared_ptr<Window::State>& state)
{
    return state->isVisible && !state->invalid.isEmpty();
}

// False when the window system is known to have nothing new: asking it is most of what an idle program would do.
bool sleepUntil(Clock::time_point until)
{
    Desktop& desktop = Desktop::get();
    if (desktop.heir || std::ranges::any_of(desktop.windows, needsPaint))
        return true;
    const auto eventTime = desktop.backend ? desktop.backend->nextEventTime() : main_thread::Forever;
    until = std::min({until, main_thread::nextTimer(), eventTime});

    const auto now = Clock::now();
    const std::chrono::nanoseconds time = std::max(until, now) - now;
    const timespec timeout{time.count() / 1'000'000'000, time.count() % 1'000'000'000};
    pollfd sources[] = {{g_wakeDescriptor, POLLIN}, {desktop.backend ? desktop.backend->descriptor() : -1, POLLIN}};
    if (ppoll(sources, 2, until == main_thread::Forever ? nullptr : &timeout, nullptr) > 0 && sources[0].revents) {
        eventfd_t count;
        eventfd_read(g_wakeDescriptor, &count);
        g_isWoken = false;
    }
    return sources[1].revents || Clock::now() >= eventTime;
}

int pumpOnce(WindowId onlyFor, const std::function<bool()>& done, int maxEvents = MaxEventsInPump)
{
    Desktop& desktop = Desktop::get();
    // A loop inside a handler: that handler's event is the past now.
    desktop.pointerOfEvent.reset();
    int count = 0;
    for (; count < maxEvents && desktop.backend && !(done && done()); ++count) {
        if (desktop.heir)
            desktop.activate(std::exchange(desktop.heir, 0));
        auto event = desktop.backend ? desktop.backend->nextEvent() : std::nullopt;
        if (!event)
            break;
        desktop.route(std::move(*event), onlyFor);
    }

    if (onlyFor)
        main_thread::serveCalls();
    else
        main_thread::serve();

    for (const auto& state : std::vector(desktop.windows))
        if (needsPaint(state))
            desktop.paint(state->id);
    return count;
}

}

int pump()
{
    return pumpOnce(0, nullptr);
}

int pumpFor(Window& window)
{
    return pumpOnce(idOf(window), nullptr);
}

bool pumpUntil(const std::function<bool()>& done, Clock::time_point until)
{
    prepareSleep();
    for (bool mayHaveEvents = true;;) {
        pumpOnce(0, done, mayHaveEvents ? MaxEventsInPump : 0);
        if (done())
            return true;
        if (Clock::now() >= until)
            return false;
        mayHaveEvents = sleepUntil(until);
    }
}

}
