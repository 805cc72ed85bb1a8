#include "install/commands/worker.h"
#include "foundation/text/exception.h"
#include <gtest/gtest.h>

TEST(Worker, EachJobGetsItsOwnResult)
{
    std::vector<std::function<void()>> works = {
        [] { throw ZException("first"); },
        [] {},
        [] { throw std::length_error("third"); },
        [] { throw ZException(""); },
    };
    ZWorker worker;
    size_t started = 0;
    ZStringArray results(works.size());
    size_t ended = 0;
    worker.AddSource([&]() -> std::optional<ZWorker::Job> {
        if (started == works.size())
            return {};
        const size_t number = started++;
        // As with a message box: the others run while this one's result is being taken.
        const auto done = [&, number](const ZString& error) {
            ++ended;
            worker.Wake();
            platform::main_thread::serveUntil([&] { return ended == works.size(); });
            results[number] = error;
        };
        return ZWorker::Job{works[number], done};
    });
    worker.Wake();
    platform::main_thread::serveUntil([&] { return ended == works.size(); });
    EXPECT_EQ(results, (ZStringArray{"first", "", "third", "Unknown error."}));
}
