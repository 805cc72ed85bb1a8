/*
 * Checks which handlers a key reaches and that either the event or its listener may be destroyed
 * first. Handlers append their payload to a string, so its letters show who ran and in what order.
 * Nothing runs until the test itself runs the event queue.
 */
#include "foundation/threads/pending_event.h"
#include <functional>
#include <gtest/gtest.h>
#include <optional>
#include <string>

namespace {

struct Listener : ZEventTarget {
    void OnKey(ZShortcutArgs& args)
    {
        EXPECT_EQ(args.modifiers & 7, 0);
        notes += std::any_cast<char>(args.payload);
        if (then)
            then();
    }

    std::string notes;
    std::function<void()> then;
};

}

TEST(PendingEvent, EachHandlerGetsItsOwnKeysAndPayload)
{
    Listener listener;
    ZPendingEvent event;
    event.AddHandler({'A', 0x18}, &listener, &Listener::OnKey, 'e');
    event.AddHandler({'A', 0x18, true}, &listener, &Listener::OnKey, 's');
    event.AddHandler({'A', 0x18, false, ZKeyStage::First}, &listener, &Listener::OnKey, 'f');
    // 0x1F is 0x18 plus the three mouse bits, so it counts as 0x18. 0x38 has one modifier too many
    // for the exact entry, and 0x10 has one too few for both.
    const struct {
        int32_t key;
        uint8_t modifiers;
        ZKeyStage stage;
        std::string expected;
    } cases[] = {
        {'A', 0x18, ZKeyStage::Unhandled, "es"},
        {'A', 0x1F, ZKeyStage::Unhandled, "es"},
        {'A', 0x38, ZKeyStage::Unhandled, "s"},
        {'A', 0x10, ZKeyStage::Unhandled, ""},
        {'B', 0x18, ZKeyStage::Unhandled, ""},
        {'A', 0x18, ZKeyStage::First, "f"},
    };
    for (auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        ZShortcutArgs args;
        args.key = c.key;
        args.modifiers = c.modifiers;
        args.stage = c.stage;
        listener.notes.clear();
        EXPECT_EQ(event.Matches(args), !c.expected.empty());
        EXPECT_EQ(event.Post(args), !c.expected.empty());
        // Post has only queued the records so far.
        EXPECT_EQ(listener.notes, "");
        ZEventQueue::Run();
        EXPECT_EQ(listener.notes, c.expected);
    }
}

TEST(PendingEvent, EitherSideMayGo)
{
    std::optional<ZPendingEvent> event(std::in_place);
    Listener listener;
    {
        // This listener dies while its handler is still registered.
        Listener gone;
        event->AddHandler({}, &gone, &Listener::OnKey, 'g');
    }
    event->AddHandler({}, &listener, &Listener::OnKey, 'r');
    event->RemoveHandlersOf(listener);
    // An empty record equals the empty shortcut in key, modifiers and stage, so only the lack of
    // handlers can make this false.
    EXPECT_FALSE(event->Matches({}));

    event->AddHandler({}, &listener, &Listener::OnKey, 'a');
    event->AddHandler({}, &listener, &Listener::OnKey, 'b');
    EXPECT_TRUE(event->Post({}));
    event->DiscardPending();
    ZEventQueue::Run();
    EXPECT_EQ(listener.notes, "");

    // The first handler destroys the event while the record for 'b' is still queued, and that
    // record must then go undelivered.
    listener.then = [&] { event.reset(); };
    EXPECT_TRUE(event->Post({}));
    ZEventQueue::Run();
    EXPECT_EQ(listener.notes, "a");
}
