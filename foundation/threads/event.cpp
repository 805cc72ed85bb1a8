#include "foundation/threads/event.h"
#include "foundation/text/exception.h"
#include "foundation/threads/global_lock.h"
#include <algorithm>
#include <deque>

namespace {

struct Posted {
    ZEventBase* event;
    std::shared_ptr<void> args;
};

// Guarded by ZGlobalLock.
std::deque<Posted>& PostedRecords()
{
    static auto& records = *new std::deque<Posted>;
    return records;
}
void (*g_waker)() = nullptr;

}

void ZEventTarget::DisconnectAll()
{
    ZGlobalLock lock;
    while (!m_events.empty())
        m_events.back()->RemoveHandlersOf(*this);
}

ZEventBase::~ZEventBase()
{
    ZGlobalLock lock;
    DiscardPending();
    for (Pass* pass : m_passes)
        pass->eventGone = true;
    for (const Handler& handler : m_handlers)
        std::erase(handler.target->m_events, this);
}

void ZEventBase::Connect(const Handler& handler, bool once)
{
    ZGlobalLock lock;
    auto same = [&](const Handler& other) {
        return other.object == handler.object && other.call == handler.call
            && std::memcmp(other.method, handler.method, sizeof(handler.method)) == 0;
    };
    if (once && std::any_of(m_handlers.begin(), m_handlers.end(), same))
        return;
    m_handlers.push_back(handler);
    auto& events = handler.target->m_events;
    if (std::find(events.begin(), events.end(), this) == events.end())
        events.push_back(this);
}

void ZEventBase::RemoveHandlersOf(ZEventTarget& target)
{
    ZGlobalLock lock;
    for (size_t i = m_handlers.size(); i-- > 0;) {
        if (m_handlers[i].target != &target)
            continue;
        m_handlers.erase(m_handlers.begin() + ptrdiff_t(i));
        for (Pass* pass : m_passes) {
            pass->next -= i < pass->next;
            pass->end -= i < pass->end;
        }
    }
    std::erase(target.m_events, this);
}

bool ZEventBase::HasHandlers() const
{
    ZGlobalLock lock;
    return !m_handlers.empty();
}

void ZEventBase::DiscardPending()
{
    ZGlobalLock lock;
    if (m_pending > 0)
        std::erase_if(PostedRecords(), [this](const Posted& posted) { return posted.event == this; });
    m_pending = 0;
}

bool ZEventBase::PostRecord(std::shared_ptr<void> args)
{
    ZGlobalLock lock;
    if (m_handlers.empty())
        return false;
    PostedRecords().push_back({this, std::move(args)});
    ++m_pending;
    if (g_waker)
        g_waker();
    return true;
}

bool ZEventBase::Execute(void* args)
{
    ZGlobalLock lock;
    return Execute(args, lock, "ZEvent::ExecuteImmediately");
}

bool ZEventBase::Execute(void* args, ZGlobalLock& lock, const char* label)
{
    bool handled = false;
    Pass pass{0, m_handlers.size(), false};
    m_passes.push_back(&pass);
    while (!pass.eventGone && pass.next < pass.end) {
        Handler handler = m_handlers[pass.next++];
        lock.Unlock();
        handled |= Guard(label, [&] { handler.call(handler, args); });
        handler.lambda.reset();
        lock.Lock();
    }
    if (!pass.eventGone)
        std::erase(m_passes, &pass);
    return handled;
}

void ZEventQueue::SetWaker(void (*waker)())
{
    ZGlobalLock lock;
    g_waker = waker;
}

void ZEventQueue::Run()
{
    auto& records = PostedRecords();
    size_t count;
    {
        ZGlobalLock lock;
        count = records.size();
    }
    for (; count > 0; --count) {
        // The record and its handlers are taken in one locked step: the event can't go in between.
        ZGlobalLock lock;
        if (records.empty())
            return;
        Posted posted = std::move(records.front());
        records.pop_front();
        --posted.event->m_pending;
        posted.event->Execute(posted.args.get(), lock, "ZEvent::ExecutePendingEvent");
    }
}
