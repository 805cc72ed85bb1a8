#include "install/commands/worker.h"
#include "foundation/text/exception.h"
#include <atomic>
#include <future>
#include <gtest/gtest.h>

TEST(Worker, EachJobGetsItsOwnResult)
{
    std::vector<std::function<void()>> works = {
        [] { throw ZException("first", ZErrorCode::NoRoom); },
        [] {},
        [] { throw std::length_error("third"); },
        [] { throw ZException(""); },
    };
    ZWorker worker;
    size_t started = 0;
    ZStringArray results(works.size());
    std::vector<ZErrorCode> codes(works.size());
    size_t ended = 0;
    worker.AddSource([&]() -> std::optional<ZWorker::Job> {
        if (started == works.size())
            return {};
        const size_t number = started++;
        // As with a message box: the others run while this one's result is being taken.
        const auto done = [&, number](const ZWorker::Error& error) {
            ++ended;
            worker.Wake();
            platform::main_thread::serveUntil([&] { return ended == works.size(); });
            results[number] = error;
            codes[number] = error.code;
        };
        return ZWorker::Job{works[number], done};
    });
    worker.Wake();
    platform::main_thread::serveUntil([&] { return ended == works.size(); });
    EXPECT_EQ(results, (ZStringArray{"first", "", "third", "Unknown error."}));
    using enum ZErrorCode;
    EXPECT_EQ(codes, (std::vector{NoRoom, General, General, General}));
}

TEST(Worker, AJobBesideTheOthersHoldsUpNothing)
{
    using platform::main_thread::serveUntil;
    std::promise<void> drive;
    const std::shared_future<void> answer = drive.get_future().share();
    std::atomic<bool> isOver = false;
    {
        ZWorker worker;
        worker.RunBeside({[&, answer] {
                              answer.wait();
                              isOver = true;
                          },
            [](const ZString&) { ADD_FAILURE() << "The worker has gone."; }});
        ZString error;
        worker.RunBeside({[] { throw ZException("gone"); }, [&](const ZString& message) { error = message; }});
        serveUntil([&] { return !error.IsEmpty(); });
        bool isDone = false;
        worker.Run({[] {}, [&](const ZString&) { isDone = true; }}, [](auto& isOver) { serveUntil(isOver); });
        EXPECT_TRUE(isDone);
        EXPECT_EQ(worker.CountEndedJobs(), 2);
    }
    drive.set_value();
    // The post comes after the work.
    while (!isOver)
        std::this_thread::yield();
    ZWorker next;
    bool isNext = false;
    next.RunBeside({[] {}, [&](const ZString&) { isNext = true; }});
    serveUntil([&] { return isNext; });
}
