/*
 * Checks the counters from both sides: a table of small jobs must each raise the counter named
 * beside it, and a try-lock or another thread's work must raise none. Whatever a job needs is made
 * before its watch starts, so that only the job itself is counted.
 */
#include "RealtimeCheck.h"

#include <gtest/gtest.h>
#include <juce_audio_basics/juce_audio_basics.h>
#include <juce_events/juce_events.h>

#include <fstream>
#include <iostream>
#include <semaphore>
#include <shared_mutex>
#include <thread>

using namespace std::chrono_literals;

// A watch that sees nothing would let every other test pass.
TEST (RealtimeCheck, SeesWhatTheAudioThreadMustNotDo)
{
    // An alignment of 64 is more than plain new guarantees, so this type goes through the aligned
    // allocation functions instead of malloc.
    struct alignas (64) Wide { char bytes[64]; };
    std::unique_ptr<Wide> wide;
    std::vector<float> grown;
    // Holds text on the heap, so that emptying it in the "release" case has something to free.
    juce::String old (1234);
    juce::CriticalSection section;
    std::mutex mutex;
    std::timed_mutex timed;
    std::shared_mutex shared;
    // Starts at 0, so the attempt can't succeed at once and has to wait.
    std::binary_semaphore semaphore (0);
    const juce::TemporaryFile file;
    const auto path = file.getFile().getFullPathName().toStdString();
    std::ofstream log (path);

    constexpr auto allocations = &RealtimeUse::allocations, locks = &RealtimeUse::locks, files = &RealtimeUse::files;

    struct { const char* name; int RealtimeUse::* counter; std::function<void()> work; } cases[] = {
        { "growing vector", allocations, [&] { grown.resize (100); } },
        { "aligned object", allocations, [&] { wide = std::make_unique<Wide>(); } },
        { "audio buffer", allocations, [] { juce::AudioBuffer<float> (2, 512); } },
        { "release", allocations, [&] { old = {}; } },
        { "critical section", locks, [&] { const juce::ScopedLock lock (section); } },
        { "mutex", locks, [&] { const std::lock_guard lock (mutex); } },
        { "timed mutex", locks, [&] { const std::unique_lock lock (timed, 1ms); } },
        { "shared mutex", locks, [&] { const std::shared_lock lock (shared); } },
        { "semaphore", locks, [&] { semaphore.try_acquire_for (1ms); } },
        { "sleep", locks, [] { std::this_thread::sleep_for (1us); } },
        { "message", locks, [] { juce::MessageManager::callAsync ([] { }); } },
        { "JUCE's file", files, [&] { file.getFile().replaceWithText ("text"); } },
        { "opened stream", files, [&] { std::ifstream { path }; } },
        { "flushed stream", files, [&] { log << "text" << std::endl; } },
        { "terminal", files, [] { std::cerr << '\n'; } },
        { "printf", files, [&] { std::printf ("%.0s", path.c_str()); } },
    };

    // Only the row's own counter is checked, and only for being above 0: a job may take several
    // operations, and writing a file allocates as well.
    for (const auto& c : cases)
        EXPECT_GT (watchRealtime (c.work).*c.counter, 0) << c.name;
}

TEST (RealtimeCheck, LeavesTheRestAlone)
{
    juce::CriticalSection section;
    EXPECT_EQ (watchRealtime ([&] { const juce::ScopedTryLock lock (section); }), RealtimeUse());

    // Other threads are free to do all of it.
    juce::WaitableEvent start, done;
    // The string work lies between the two signals, so it happens while the main thread is being
    // watched. Starting the thread allocates and therefore stays outside the watch. Only
    // allocations are compared, as waiting for the signal itself counts as a lock.
    std::thread other ([&] { start.wait(); juce::String (1234) + "5"; done.signal(); });
    EXPECT_EQ (watchRealtime ([&] { start.signal(); done.wait(); }).allocations, 0);
    other.join();
}
