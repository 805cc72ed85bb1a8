#include "platform/main_thread.h"
#include <gtest/gtest.h>
#include <stdexcept>
#include <string>
#include <thread>
#include <vector>

using namespace platform;
using namespace std::chrono_literals;

TEST(MainThread, PostsAndCallsRunOnTheMainThread)
{
    std::string order;
    std::atomic<bool> done = false;
    std::string thrown;
    std::thread worker([&] {
        EXPECT_FALSE(main_thread::isMainThread());
        for (char c : {'a', 'b', 'c'})
            main_thread::post([&order, c] { order += main_thread::isMainThread() ? c : '?'; });
        int answer = 0;
        EXPECT_TRUE(main_thread::call([&] { answer = main_thread::isMainThread() ? 42 : 0; }));
        EXPECT_EQ(answer, 42);
        try {
            main_thread::call([] { throw std::runtime_error("no"); });
        } catch (const std::runtime_error& error) {
            thrown = error.what();
        }
        done = true;
        main_thread::wake();
    });
    EXPECT_TRUE(main_thread::serveUntil([&] { return done.load(); }));
    worker.join();
    EXPECT_EQ(order, "abc");
    EXPECT_EQ(thrown, "no");
}

TEST(MainThread, AWaitServesCallsButNoPosts)
{
    bool posted = false, called = false;
    std::thread worker([&] {
        main_thread::post([&] { posted = true; });
        main_thread::call([&] { called = true; });
    });
    while (!called)
        main_thread::waitForWake(main_thread::wakeTicket(), main_thread::Forever);
    EXPECT_FALSE(posted);
    worker.join();
    main_thread::serve();
    EXPECT_TRUE(posted);
}

TEST(MainThread, RefusedCallsEndAtOnce)
{
    std::atomic<int> ran = 0, refused = 0;
    std::vector<std::thread> workers;
    for (int i = 0; i < 4; ++i)
        workers.emplace_back([&] { ++(main_thread::call([&] { ++ran; }) ? ran : refused); });
    main_thread::refuseCalls(true);
    for (auto& worker : workers)
        worker.join();
    main_thread::refuseCalls(false);
    EXPECT_EQ(ran, 0);
    EXPECT_EQ(refused, 4);
}

TEST(MainThread, TimersTickMergeAndMayDestroyThemselves)
{
    int ticks = 0;
    main_thread::Timer fast([&] { ++ticks; });
    fast.start(1h);
    fast.start(2ms);
    EXPECT_TRUE(main_thread::serveUntil([&] { return ticks >= 3; }, main_thread::Clock::now() + 10s));

    // A long pause is one tick, not many.
    ticks = 0;
    std::this_thread::sleep_for(30ms);
    main_thread::serve();
    EXPECT_EQ(ticks, 1);
    fast.stop();

    // A tick with a loop of its own, in which its timer goes on until it destroys itself.
    std::unique_ptr<main_thread::Timer> timer;
    std::string order;
    timer = std::make_unique<main_thread::Timer>([&, text = std::string("kept alive")] {
        order += order.empty() ? "outer " : "inner ";
        if (order == "outer ")
            main_thread::serveUntil([&] { return !timer; }, main_thread::Clock::now() + 10s);
        else
            timer.reset();
        order += text + " ";
    });
    timer->start(1ms);
    EXPECT_TRUE(main_thread::serveUntil([&] { return !timer; }, main_thread::Clock::now() + 10s));
    EXPECT_EQ(order, "outer inner kept alive kept alive ");
    EXPECT_EQ(main_thread::nextTimer(), main_thread::Forever);
    EXPECT_FALSE(main_thread::serveUntil([] { return false; }, main_thread::Clock::now() + 5ms));
}
