#include "platform/gui.h"
#include <gtest/gtest.h>
#include <stdexcept>
#include <string>
#include <thread>
#include <vector>

using namespace platform;
using namespace std::chrono_literals;

TEST(Gui, PostsAndCallsRunOnTheMainThread)
{
    std::string order;
    std::atomic<bool> done = false;
    std::string thrown;
    std::thread worker([&] {
        EXPECT_FALSE(gui::isMainThread());
        for (char c : {'a', 'b', 'c'})
            gui::post([&order, c] { order += gui::isMainThread() ? c : '?'; });
        int answer = 0;
        EXPECT_TRUE(gui::call([&] { answer = gui::isMainThread() ? 42 : 0; }));
        EXPECT_EQ(answer, 42);
        try {
            gui::call([] { throw std::runtime_error("no"); });
        } catch (const std::runtime_error& error) {
            thrown = error.what();
        }
        done = true;
        gui::wake();
    });
    EXPECT_TRUE(gui::serveUntil([&] { return done.load(); }));
    worker.join();
    EXPECT_EQ(order, "abc");
    EXPECT_EQ(thrown, "no");
}

TEST(Gui, AWaitServesCallsButNoPosts)
{
    bool posted = false, called = false;
    std::thread worker([&] {
        gui::post([&] { posted = true; });
        gui::call([&] { called = true; });
    });
    while (!called)
        gui::waitForWake(gui::wakeTicket(), gui::Forever);
    EXPECT_FALSE(posted);
    worker.join();
    gui::serve();
    EXPECT_TRUE(posted);
}

TEST(Gui, RefusedCallsEndAtOnce)
{
    std::atomic<int> ran = 0, refused = 0;
    std::vector<std::thread> workers;
    for (int i = 0; i < 4; ++i)
        workers.emplace_back([&] { ++(gui::call([&] { ++ran; }) ? ran : refused); });
    gui::refuseCalls(true);
    for (auto& worker : workers)
        worker.join();
    gui::refuseCalls(false);
    EXPECT_EQ(ran, 0);
    EXPECT_EQ(refused, 4);
}

TEST(Gui, TimersTickMergeAndMayDestroyThemselves)
{
    int ticks = 0;
    gui::Timer fast([&] { ++ticks; });
    fast.start(1h);
    fast.start(2ms);
    EXPECT_TRUE(gui::serveUntil([&] { return ticks >= 3; }, gui::Clock::now() + 10s));

    // A long pause is one tick, not many.
    ticks = 0;
    std::this_thread::sleep_for(30ms);
    gui::serve();
    EXPECT_EQ(ticks, 1);
    fast.stop();

    // A tick with a loop of its own, in which its timer goes on until it destroys itself.
    std::unique_ptr<gui::Timer> timer;
    std::string order;
    timer = std::make_unique<gui::Timer>([&, text = std::string("kept alive")] {
        order += order.empty() ? "outer " : "inner ";
        if (order == "outer ")
            gui::serveUntil([&] { return !timer; }, gui::Clock::now() + 10s);
        else
            timer.reset();
        order += text + " ";
    });
    timer->start(1ms);
    EXPECT_TRUE(gui::serveUntil([&] { return !timer; }, gui::Clock::now() + 10s));
    EXPECT_EQ(order, "outer inner kept alive kept alive ");
    EXPECT_EQ(gui::nextTimer(), gui::Forever);
    EXPECT_FALSE(gui::serveUntil([] { return false; }, gui::Clock::now() + 5ms));
}
