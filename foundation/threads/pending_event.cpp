/*
 * Keeps a list of entries, each with a shortcut, a payload and an event of its own, and queues a
 * key's record on every entry that fits. An entry whose handler has gone stops matching, but stays
 * in the list until the next one is added.
 */
#include "foundation/threads/pending_event.h"
#include <algorithm>

static uint8_t WithoutMouseButtons(uint8_t modifiers)
{
    return uint8_t(modifiers & ~7);
}

bool ZPendingEvent::Entry::Matches(const ZShortcutArgs& args) const
{
    // With 0x18 wanted, 0x1F becomes 0x18 and fits. 0x38 fits only a subset entry, where 0x38 &
    // 0x18 gives 0x18.
    const uint8_t down = WithoutMouseButtons(args.modifiers);
    return args.key == shortcut.key && args.stage == shortcut.stage
        && (shortcut.subset ? down & shortcut.modifiers : down) == shortcut.modifiers && event.HasHandlers();
}

ZEventOf<ZShortcutArgs>& ZPendingEvent::AddEntry(const ZShortcut& shortcut, std::any payload)
{
    m_entries.remove_if([](const Entry& entry) { return !entry.event.HasHandlers(); });
    Entry& entry = m_entries.emplace_back();
    entry.shortcut = shortcut;
    entry.payload = std::move(payload);
    return entry.event;
}

bool ZPendingEvent::Matches(const ZShortcutArgs& args) const
{
    ZGlobalLock lock;
    return std::ranges::any_of(m_entries, [&](const Entry& entry) { return entry.Matches(args); });
}

bool ZPendingEvent::Post(ZShortcutArgs args)
{
    ZGlobalLock lock;
    args.modifiers = WithoutMouseButtons(args.modifiers);
    bool posted = false;
    for (Entry& entry : m_entries) {
        if (!entry.Matches(args))
            continue;
        // One record serves all entries in turn, so its payload is replaced before each is posted.
        args.payload = entry.payload;
        posted |= entry.event.Post(args);
    }
    return posted;
}

void ZPendingEvent::DiscardPending()
{
    ZGlobalLock lock;
    for (Entry& entry : m_entries)
        entry.event.DiscardPending();
}

void ZPendingEvent::RemoveHandlersOf(ZEventTarget& target)
{
    ZGlobalLock lock;
    for (Entry& entry : m_entries)
        entry.event.RemoveHandlersOf(target);
}
