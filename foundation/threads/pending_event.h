#pragma once
#include "foundation/threads/event.h"
#include "foundation/threads/global_lock.h"
#include <any>
#include <list>

// When a key is offered: to the control's shortcuts first, or only when nothing else has taken it.
enum class ZKeyStage : uint8_t { Unhandled, First };

struct ZShortcutArgs : ZEventArgs {
    int32_t key = 0;
    // The low three bits are the mouse buttons, which don't count and don't reach the handler.
    uint8_t modifiers = 0;
    ZKeyStage stage = ZKeyStage::Unhandled;
    // Where the mouse was.
    int32_t x = 0;
    int32_t y = 0;
    // The payload that was given to AddHandler.
    std::any payload;
};

struct ZShortcut {
    int32_t key = 0;
    uint8_t modifiers = 0;
    // Further modifiers may be down, too.
    bool subset = false;
    ZKeyStage stage = ZKeyStage::Unhandled;
};

// A control's keyboard shortcuts: an event that is only ever posted, and whose handlers each wait for one key.
class ZPendingEvent {
public:
    template <class Target, class Method>
    void AddHandler(const ZShortcut& shortcut, Target* target, Method method, std::any payload = {})
    {
        ZGlobalLock lock;
        AddEntry(shortcut, std::move(payload)).AddHandler(target, method);
    }

    // Whether a handler waits for the key. The key's release then goes to no other control either.
    bool Matches(const ZShortcutArgs& args) const;
    // Queues the record for each handler that waits for the key. False when none does: the key goes on to others.
    bool Post(ZShortcutArgs args);

    void DiscardPending();
    void RemoveHandlersOf(ZEventTarget& target);

private:
    struct Entry {
        bool Matches(const ZShortcutArgs& args) const;

        ZShortcut shortcut;
        std::any payload;
        // Holds the entry's handler, for as long as the handler's target lives.
        ZEventOf<ZShortcutArgs> event;
    };

    ZEventOf<ZShortcutArgs>& AddEntry(const ZShortcut& shortcut, std::any payload);

    // Guarded by ZGlobalLock.
    std::list<Entry> m_entries;
};
