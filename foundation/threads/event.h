#pragma once
#include <cstdint>
#include <cstring>
#include <memory>
#include <type_traits>
#include <vector>

// Events are the framework's notifications. An event lives in the object that fires it; others connect member
// functions or lambdas:
//
//     ZEvent OnClick;                                            // in the button
//     button.OnClick.AddHandler(this, &ZDialog::OnOkClick);      // in the dialog, a ZEventTarget
//     button.OnClick.AddHandler(this, [this] { Close(); });      // the lambda lives as long as its target
//     OnClick.ExecuteImmediately({this});                        // when it happens
//
// A handler takes the event's record by reference or nothing. Whichever side is destroyed first, the other forgets it,
// also while the event runs: a handler may remove handlers, destroy its own object or the event's owner.

class ZEventBase;
class ZGlobalLock;

// Base of every object whose member functions are handlers. Its destructor removes them from all events.
class ZEventTarget {
public:
    ZEventTarget() = default;
    // Connections belong to one object and are not copied.
    ZEventTarget(const ZEventTarget&) { }
    ZEventTarget& operator=(const ZEventTarget&) { return *this; }
    virtual ~ZEventTarget() { DisconnectAll(); }

protected:
    // For a destructor that runs handlers itself. Handlers that have begun on another thread aren't waited for.
    void DisconnectAll();

private:
    friend class ZEventBase;

    // The events that have handlers of this object, each listed once.
    std::vector<ZEventBase*> m_events;
};

// What a handler is told. An event with more to tell has a record of its own, derived from this one.
struct ZEventArgs {
    // By convention the owner of the event.
    ZEventTarget* sender = nullptr;
    // An index or a code, as the event says.
    int64_t value = 0;
    int64_t value2 = 0;
    // The record went through the queue. Set by Post.
    bool posted = false;
};

// The posted records of all events, first in, first out. The main thread's loop runs them at every tick.
class ZEventQueue {
public:
    // Main thread: runs the records that are there now; what is posted meanwhile waits for the next call.
    static void Run();
    // Called for each post, on the posting thread and under ZGlobalLock, so that an idle loop needn't keep looking.
    static void SetWaker(void (*waker)());
};

// What all events have in common; use ZEvent or ZEventOf.
class ZEventBase : public ZEventTarget {
public:
    ~ZEventBase() override;

    // Drops the posted records that haven't run yet.
    void DiscardPending();
    void RemoveHandlersOf(ZEventTarget& target);
    bool HasHandlers() const;

protected:
    struct Handler {
        ZEventTarget* target = nullptr;
        void* object = nullptr;
        void (*call)(const Handler& handler, void* args) = nullptr;
        // The member function pointer, whose type only call knows.
        alignas(void*) unsigned char method[2 * sizeof(void*)] = {};
        // Owns a lambda, which is then the object. Shared, so that a running lambda outlives its own removal.
        std::shared_ptr<void> lambda;
    };

    void Connect(const Handler& handler, bool once);
    bool PostRecord(std::shared_ptr<void> args);
    bool Execute(void* args);

private:
    friend class ZEventQueue;
    friend class ZEventTarget;

    // One pass over the handlers, on the stack of the thread that makes it. All of it changes under ZGlobalLock.
    struct Pass {
        size_t next;
        size_t end;
        bool eventGone;
    };

    bool Execute(void* args, ZGlobalLock& lock, const char* label);

    std::vector<Handler> m_handlers;
    std::vector<Pass*> m_passes;
    int32_t m_pending = 0;
};

template <class Args> class ZEventOf : public ZEventBase {
public:
    // At the end of the list, also when the same handler is there already: it then runs twice.
    template <class Target, class Method> void AddHandler(Target* target, Method method)
    {
        Connect(MakeHandler(target, std::move(method)), false);
    }
    // Does nothing when the target's method is connected already.
    template <class Target, class Method> void AddHandlerOnce(Target* target, Method method)
    {
        static_assert(std::is_member_function_pointer_v<Method>, "Two lambdas are never the same.");
        Connect(MakeHandler(target, method), true);
    }

    // Queues a copy of the record for the main thread; from any thread. False when the event has no handler.
    bool Post(const Args& args)
    {
        if (!HasHandlers())
            return false;
        auto copy = std::make_shared<Args>(args);
        copy->posted = true;
        return PostRecord(std::move(copy));
    }

    // Runs the handlers now, in the order in which they were added, on this thread: it must be that of their targets.
    // Handlers may change the record; their exceptions are dropped. Gives whether any handler ended normally.
    bool ExecuteImmediately(Args& args) { return Execute(&args); }
    bool ExecuteImmediately(Args&& args) { return Execute(&args); }

    // A handler for another event of this kind: passes its records on the way they came, posted or at once.
    void Forward(Args& args)
    {
        Args copy = args;
        if (args.posted)
            Post(copy);
        else
            ExecuteImmediately(copy);
    }

private:
    template <class Target, class Method>
        requires std::is_member_function_pointer_v<Method>
    static Handler MakeHandler(Target* target, Method method)
    {
        static_assert(sizeof(method) <= sizeof(Handler::method));
        Handler handler;
        handler.target = target;
        handler.object = target;
        std::memcpy(handler.method, &method, sizeof(method));
        handler.call = [](const Handler& called, void* args) {
            Method function;
            std::memcpy(&function, called.method, sizeof(function));
            Target* object = static_cast<Target*>(called.object);
            if constexpr (std::is_invocable_v<Method, Target*, Args&>)
                (object->*function)(*static_cast<Args*>(args));
            else
                (object->*function)();
        };
        return handler;
    }

    template <class Lambda>
        requires std::is_class_v<Lambda>
    static Handler MakeHandler(ZEventTarget* target, Lambda lambda)
    {
        Handler handler;
        handler.target = target;
        handler.lambda = std::make_shared<Lambda>(std::move(lambda));
        handler.object = handler.lambda.get();
        handler.call = [](const Handler& called, void* args) {
            Lambda& function = *static_cast<Lambda*>(called.object);
            if constexpr (std::is_invocable_v<Lambda&, Args&>)
                function(*static_cast<Args*>(args));
            else
                function();
        };
        return handler;
    }
};

using ZEvent = ZEventOf<ZEventArgs>;
