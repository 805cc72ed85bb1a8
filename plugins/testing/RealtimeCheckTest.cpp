#include "RealtimeCheck.h"

#include <gtest/gtest.h>
#include <juce_core/juce_core.h>

// A watch that sees nothing would let every other test pass.
TEST (RealtimeCheck, SeesWhatTheAudioThreadMustNotDo)
{
    EXPECT_EQ (watchRealtime ([] { }), RealtimeUse());
    EXPECT_EQ (watchRealtime ([] { juce::String (1234) + "5"; }).allocations, 2);

    juce::CriticalSection section;
    std::mutex mutex;
    EXPECT_EQ (watchRealtime ([&] { const juce::ScopedLock lock (section); }).locks, 1);
    EXPECT_EQ (watchRealtime ([&] { const juce::ScopedTryLock lock (section); }).locks, 0);
    EXPECT_EQ (watchRealtime ([&] { const std::lock_guard lock (mutex); }).locks, 1);

    const juce::TemporaryFile file;
    EXPECT_GT (watchRealtime ([&] { file.getFile().replaceWithText ("text"); }).files, 1);

    // Other threads are free to do all of it.
    juce::WaitableEvent start, done;
    std::thread other ([&] { start.wait(); juce::String (1234) + "5"; done.signal(); });
    EXPECT_EQ (watchRealtime ([&] { start.signal(); done.wait(); }).allocations, 0);
    other.join();
}
