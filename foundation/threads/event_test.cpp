#include "foundation/threads/event.h"
#include "foundation/text/exception.h"
#include "tools/testing/expected_drops.h"
#include <gtest/gtest.h>
#include <optional>
#include <stdexcept>
#include <string>
#include <thread>

namespace {

// Notes what it is told, then does what the test wants.
struct Listener : ZEventTarget {
    explicit Listener(std::string& notes, char name = 'a')
        : notes(notes)
        , name(name)
    {
    }

    void OnEvent(ZEventArgs& args)
    {
        notes += name;
        notes += char('0' + args.value);
        auto kept = then;
        if (kept)
            kept();
    }
    void OnPlain() { notes += name; }

    std::string& notes;
    char name;
    std::function<void()> then;
};

}

TEST(Event, HandlersRunInOrderWhateverTheyThrow)
{
    ExpectedDrops drops;
    std::string notes;
    ZEvent event;
    EXPECT_FALSE(event.ExecuteImmediately({}));
    Listener a(notes, 'a'), b(notes, 'b'), c(notes, 'c');
    event.AddHandler(&a, &Listener::OnEvent);
    event.AddHandler(&b, &Listener::OnEvent);
    event.AddHandler(&c, &Listener::OnPlain);
    event.AddHandlerOnce(&c, &Listener::OnPlain);
    event.AddHandlerOnce(&c, &Listener::OnEvent);
    a.then = [] { throw ZException("ignored"); };
    b.then = [] { throw std::runtime_error("traced"); };
    EXPECT_TRUE(event.ExecuteImmediately({nullptr, 1}));
    EXPECT_EQ(notes, "a1b1cc1");
}

TEST(Event, HandlersMayRemoveAddAndDestroy)
{
    std::string notes;
    std::optional<ZEvent> event;
    std::optional<Listener> a, b, c, d;
    struct {
        const char* name;
        std::function<void()> inB;
        const char* expected;
    } cases[] = {
        {"nothing", [] {}, "a0b0c0"},
        {"removes an earlier one", [&] { a.reset(); }, "a0b0c0"},
        {"removes a later one", [&] { c.reset(); }, "a0b0"},
        {"removes itself", [&] { event->RemoveHandlersOf(*b); }, "a0b0c0"},
        {"destroys itself", [&] { b.reset(); }, "a0b0c0"},
        {"destroys the event", [&] { event.reset(); }, "a0b0"},
        {"adds one", [&] { event->AddHandler(&*d, &Listener::OnEvent); }, "a0b0c0"},
        {"fires again, then destroys the event",
            [&] {
                b->then = nullptr;
                event->ExecuteImmediately({nullptr, 1});
                event.reset();
            },
            "a0b0a1b1c1"},
    };
    for (auto& test : cases) {
        SCOPED_TRACE(test.name);
        notes.clear();
        event.emplace();
        a.emplace(notes, 'a');
        b.emplace(notes, 'b');
        c.emplace(notes, 'c');
        d.emplace(notes, 'd');
        for (auto* listener : {&a, &b, &c})
            event->AddHandler(&**listener, &Listener::OnEvent);
        b->then = test.inB;
        event->ExecuteImmediately({});
        EXPECT_EQ(notes, test.expected);
    }
}

TEST(Event, PostedRecordsRunLaterAndInOrder)
{
    std::string notes;
    Listener a(notes, 'a'), b(notes, 'b');
    ZEvent first, second, third;
    EXPECT_FALSE(first.Post({}));
    first.AddHandler(&a, &Listener::OnEvent);
    second.AddHandler(&b, &Listener::OnEvent);
    third.AddHandler(&b, &Listener::OnEvent);
    {
        ZEvent gone;
        gone.AddHandler(&a, &Listener::OnEvent);
        EXPECT_TRUE(gone.Post({nullptr, 9}));
        EXPECT_TRUE(first.Post({nullptr, 1}));
        EXPECT_TRUE(third.Post({nullptr, 8}));
        EXPECT_TRUE(second.Post({nullptr, 2}));
        EXPECT_TRUE(first.Post({nullptr, 3}));
    }
    third.DiscardPending();
    a.then = [&] {
        a.then = nullptr;
        first.Post({nullptr, 4});
    };
    EXPECT_EQ(notes, "");
    ZEventQueue::Run();
    EXPECT_EQ(notes, "a1b2a3");
    ZEventQueue::Run();
    EXPECT_EQ(notes, "a1b2a3a4");
}

TEST(Event, ForwardsTheWayTheRecordCame)
{
    std::string notes;
    Listener a(notes);
    ZEvent source, target;
    source.AddHandler(&target, &ZEvent::Forward);
    target.AddHandler(&a, &Listener::OnEvent);
    source.ExecuteImmediately({nullptr, 1});
    EXPECT_EQ(notes, "a1");
    source.Post({nullptr, 2});
    ZEventQueue::Run();
    EXPECT_EQ(notes, "a1");
    ZEventQueue::Run();
    EXPECT_EQ(notes, "a1a2");
}

TEST(Event, ThreadsPostWhileTargetsComeAndGo)
{
    ZEvent event;
    std::string notes;
    Listener steady(notes);
    event.AddHandler(&steady, &Listener::OnPlain);
    std::vector<std::thread> threads;
    std::atomic<int> running = 4;
    for (int i = 0; i < 4; ++i)
        threads.emplace_back([&] {
            for (int n = 0; n < 500; ++n)
                event.Post({nullptr, n});
            --running;
        });
    while (running > 0) {
        std::string passing;
        Listener other(passing);
        event.AddHandler(&other, &Listener::OnPlain);
        ZEventQueue::Run();
    }
    for (auto& thread : threads)
        thread.join();
    ZEventQueue::Run();
    EXPECT_EQ(notes.size(), 2000u);
}

TEST(Event, ALambdaLivesAsLongAsItsTarget)
{
    ZEvent event;
    auto target = std::make_unique<ZEventTarget>();
    auto sum = std::make_shared<int64_t>(0);
    event.AddHandler(target.get(), [sum](ZEventArgs& args) { *sum += args.value; });
    event.AddHandler(target.get(), [sum, &target] {
        target.reset();
        *sum += 100;
    });
    EXPECT_TRUE(event.ExecuteImmediately({.value = 5}));
    EXPECT_FALSE(event.ExecuteImmediately({.value = 5}));
    EXPECT_EQ(*sum, 105);
    EXPECT_EQ(sum.use_count(), 1);
}
