/*
 * Checks the delays and the two limits of ZRetry with made-up times, so that no test has to wait.
 */
#include "install/download/retry.h"
#include <gtest/gtest.h>

using namespace std::chrono_literals;

TEST(Retry, WaitsLongerEachTimeUntilNewBytesCome)
{
    ZRetry retry;
    const ZRetry::Clock::time_point now = ZRetry::Clock::now();
    int failures = 0;
    // The eighth delay would be 500 ms * 128 = 64 s and is cut to 60 s.
    for (const auto pause : {500ms, 1000ms, 2000ms, 4000ms, 8000ms, 16000ms, 32000ms, 60000ms, 60000ms}) {
        retry.OnFailed(100, now);
        EXPECT_EQ(retry.GetNextTry() - now, pause);
        EXPECT_EQ(retry.IsHopeless(), ++failures >= 5);
    }
    // What is fetched a second time isn't new.
    retry.OnFailed(0, now);
    // The highest count stays at 100 after the report of 0, so only 101 resets the failures.
    retry.OnFailed(100, now);
    EXPECT_TRUE(retry.IsHopeless());
    retry.OnFailed(101, now);
    EXPECT_FALSE(retry.IsHopeless());
    EXPECT_EQ(retry.GetNextTry() - now, 500ms);
}

TEST(Retry, SlowFailuresAreHopelessSooner)
{
    ZRetry retry;
    const ZRetry::Clock::time_point start = ZRetry::Clock::now();
    retry.OnFailed(0, start + 1h);
    retry.OnFailed(0, start + 1h + 60s);
    EXPECT_FALSE(retry.IsHopeless());
    // Only the third failure, but 91 s after the first.
    retry.OnFailed(0, start + 1h + 91s);
    EXPECT_TRUE(retry.IsHopeless());
}
