#pragma once
#include "lumen/script/Error.h"
#include "lumen/script/Value.h"
#include <unordered_map>
#include <utility>

namespace qelt::script
{

/** The resources that a machine may use during its whole life. */
struct Limits
{
    /** About one step for each statement and expression that is run; the default takes a tenth of a second at most, as
        a rule. Unlike a time limit, a step limit ends the same programs on every computer. */
    std::int64_t steps = 20'000'000;

    /** The thread's processor time, as a limit for programs whose steps are slow. */
    double seconds = 0.5;

    /** Nothing is freed before the machine's end, so all that a program has ever made counts. */
    std::size_t bytes = 64 << 20;
};

/** Runs a program in a subset of JavaScript: numbers, texts, arrays, objects and functions, with if, for, while, do and
    throw. Library.cpp has what it can call. Where the subset differs:

    - a const can be assigned to, and all rounds of a loop share their let variables;
    - an arrow function has its own `this`;
    - arrays and objects are not a number, and "[object]" as a text; texts are bytes.

    A program can't harm its host. Beyond the limits, and whatever else goes wrong, an Error is thrown, after which the
    machine is of no more use. All calls come from one thread.

    The way of a program: Tokens, then Parser with Scopes and TreeBuilder, then the nodes of Tree.h, which run on
    this. */
class Machine
{
public:
    explicit Machine (const Limits& = {});
    Machine (const Machine&) = delete;

    /** Runs what stands outside of the program's functions. */
    void run (std::string_view program);

    /** Null when nothing was assigned to a global variable of that name. */
    const Value* findGlobal (std::string_view name);

    Value call (const Value& function, Arguments);

    double toNumber (const Value& value)    { return value.isNumber() ? value.number : convertToNumber (value); }
    bool toBoolean (const Value&);
    std::string_view toText (const Value&);

    //==============================================================================
    // For code that adds native objects and functions.

    void setGlobal (std::string_view name, const Value& value)      { *getGlobal (getName (name)) = value; }

    template <typename AnyFunction>
    void addMethod (Object& object, std::string_view name, AnyFunction function)
    {
        object.set (getName (name), makeFunction (function));
    }

    Name getName (std::string_view text);
    Object* makeObject()                                            { return make<Object> (memory); }
    Array* makeArray()                                              { return make<Array> (memory, arrayMethods); }
    Function* makeFunction (NativeFunction);
    Function* makeFunction (MathFunction);
    Value makeText (std::string_view first, std::string_view second = {});

    /** Constructs an object in the machine's memory. Its destructor never runs. */
    template <typename T, typename... Parts>
    T* make (Parts&&... parts)
    {
        return new (memory.allocate (sizeof (T), alignof (T))) T (std::forward<Parts> (parts)...);
    }

    std::pmr::memory_resource& getMemory()                          { return memory; }

    /** Charges steps against the limit. Code that works through a list calls it with the list's length. */
    void spend (std::size_t steps)
    {
        if ((stepsTaken += std::int64_t (steps)) > nextCheck)
            checkLimits();
    }

    /** Throws an Error with the line that is running. */
    [[noreturn]] void fail (const std::string& message) const;

    //==============================================================================
    // For the nodes of the program's tree.

    Value* getGlobal (Name);
    Value getMember (const Value& owner, Name, std::uint32_t& hint);
    Value getItem (const Value& owner, const Value& key);
    void setItem (const Value& owner, const Value& key, const Value&);
    Function* makeFunction (const FunctionCode*);

    /** The stack's next free place. */
    Value* getTop() const                                           { return top; }

    void push (const Value& value)
    {
        if (top == stack.data() + stack.size())
            fail ("Too much recursion");

        *top++ = value;
    }

    /** Calls a function with the values on the stack from `arguments` to the top, and pops them. */
    Value call (const Function&, const Value& self, Value* arguments);

    /** The state of the running call. */
    struct Frame
    {
        Value* locals = nullptr;            // on the stack
        Environment* environment = nullptr;
        Value self;
        int depth = 0;                      // the heights of the trees of this call and of all its callers
    };

    Frame frame;
    int line = 0;
    Value returned;                         // by the last return statement

private:
    /** A memory resource that throws an Error when the limit of bytes is passed. */
    struct LimitedMemory : std::pmr::memory_resource
    {
        LimitedMemory (const Machine& m, std::size_t bytes) : machine (m), left (bytes) {}
        void* do_allocate (std::size_t size, std::size_t alignment) override;
        void do_deallocate (void*, std::size_t size, std::size_t alignment) override;
        bool do_is_equal (const memory_resource& other) const noexcept override     { return this == &other; }

        const Machine& machine;
        std::size_t left;
    };

    void checkLimits();
    Value callCode (const Function&, const Value& self, Value* arguments);
    void openEnvironment (const FunctionCode&);
    void resize (Array&, std::size_t size);
    std::size_t toArraySize (const Value&) const;
    double convertToNumber (const Value&);
    void addLibrary();

    const std::int64_t maxSteps;
    const double deadline;                  // in the thread's processor time
    std::int64_t stepsTaken = 0, nextCheck = 0;

    LimitedMemory limitedMemory;
    std::pmr::monotonic_buffer_resource memory { 1 << 15, &limitedMemory };
    std::pmr::unordered_map<std::string_view, Name> names { &memory };
    std::pmr::unordered_map<Name, Value*> globals { &memory };

    std::vector<Value> stack;
    Value* top = nullptr;
    Object* arrayMethods = nullptr;
    Name lengthName = nullptr;
};

} // namespace qelt::script
