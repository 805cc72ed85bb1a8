#pragma once
#include "lumen/script/Value.h"
#include <span>
#include <stdexcept>
#include <string>
#include <unordered_map>
#include <utility>

namespace qelt::script
{

class Machine;
struct FunctionCode;

/** Why a program has ended early, with the line. */
struct Error : std::runtime_error
{
    using std::runtime_error::runtime_error;
};

using NativeFunction = Value (*) (Machine&, const Value& self, std::span<const Value> arguments);
using MathFunction = double (*) (double);

/** The variables of a call that functions inside of it use. */
struct Environment
{
    Environment* outer;
    std::span<Value> values;
};

/** Has one of code, native and math. */
struct Function : Object
{
    explicit Function (std::pmr::memory_resource& memory) : Object (memory, Kind::function) {}

    const FunctionCode* code = nullptr;
    Environment* environment = nullptr;
    NativeFunction native = nullptr;
    MathFunction math = nullptr;
};

/** Runs a program in a subset of JavaScript: numbers, texts, arrays, objects and functions with if, for, while and do.

    It can't harm its host: steps, memory and the depth of calls are limited, and whatever goes wrong throws an Error,
    after which the machine is of no more use. Memory is freed with the machine, not before. */
class Machine
{
public:
    Machine();
    Machine (const Machine&) = delete;

    /** Runs what stands outside of the program's functions. */
    void run (std::string_view program);

    /** Null when nothing was assigned to a global variable of that name. */
    const Value* findGlobal (std::string_view name);

    Value call (const Value& function, std::span<const Value> arguments);

    // For those who add objects and functions of their own:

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

    /** Made in the machine's memory and never destroyed. */
    template <typename T, typename... Arguments>
    T* make (Arguments&&... arguments)
    {
        return new (memory.allocate (sizeof (T), alignof (T))) T (std::forward<Arguments> (arguments)...);
    }

    double toNumber (const Value& value)    { return value.isNumber() ? value.number : convertToNumber (value); }
    bool toBoolean (const Value&);
    std::string_view toText (const Value&);

    /** Takes steps off what the program has left. */
    void spend (std::size_t steps)
    {
        if ((stepsLeft -= std::int64_t (steps)) < 0)
            fail ("Execution timed-out");
    }

    [[noreturn]] void fail (const std::string& message) const;

    // For the program's tree:

    Value* getGlobal (Name);
    Value getMember (const Value& owner, Name, std::uint32_t& hint);
    Value getItem (const Value& owner, const Value& key);
    void setItem (const Value& owner, const Value& key, const Value&);
    Function* makeFunction (const FunctionCode*);

    /** The arguments are what the stack holds from a place on; they are taken off. */
    Value call (const Function&, const Value& newSelf, Value* arguments);

    void push (const Value& value)
    {
        if (top == stack.data() + stack.size())
            fail ("Too much recursion");

        *top++ = value;
    }

private:
    /** Fails when a program wants too much. */
    struct LimitedMemory : std::pmr::memory_resource
    {
        explicit LimitedMemory (const Machine& m) : machine (m) {}
        void* do_allocate (std::size_t size, std::size_t alignment) override;
        void do_deallocate (void*, std::size_t size, std::size_t alignment) override;
        bool do_is_equal (const memory_resource& other) const noexcept override     { return this == &other; }

        const Machine& machine;
        std::size_t left = 64 << 20;
    };

    double convertToNumber (const Value&);
    void addLibrary();

    LimitedMemory limitedMemory { *this };

public:
    std::pmr::monotonic_buffer_resource memory { 1 << 15, &limitedMemory };

    // The running function's own:
    int line = 0;
    Value* locals = nullptr;
    Value* top = nullptr;               // the stack's next free place
    Value self;
    Environment* environment = nullptr;
    Value result;                       // of its return statement

private:
    std::vector<Value> stack;
    int depth = 0;                      // how far the calls may have gone down their trees, in all
    std::int64_t stepsLeft = 20'000'000;
    std::unordered_map<std::string_view, Name> names;
    std::unordered_map<Name, Value*> globals;
    Object* arrayMethods = nullptr;
    Name lengthName = nullptr;
};

} // namespace qelt::script
