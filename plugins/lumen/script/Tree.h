#pragma once
#include "lumen/script/Machine.h"

// A program is a tree of nodes that run themselves. Here is what all nodes share; the nodes are in Expressions.h,
// Operators.h and Statements.h. They lie in the machine's memory and are never destroyed, so they own nothing.

namespace qelt::script
{

struct Node
{
    int height = 1;     // of the tree from here down: running it takes that many levels of the host's stack
};

template <typename T>
using List = std::span<const T* const>;

struct Expression : Node
{
    virtual Value evaluate (Machine&) const = 0;

    // Fast paths that avoid making a general Value. Most of the machine's speed comes from them.
    virtual double getNumber (Machine& m) const                 { return m.toNumber (evaluate (m)); }
    virtual bool isTrue (Machine& m) const                      { return m.toBoolean (evaluate (m)); }

    /** Like evaluate, and also gives the object that the value was taken from, which is `this` in a method call. */
    virtual Value evaluateWithSelf (Machine& m, Value&) const   { return evaluate (m); }
};

/** How a statement has ended. */
enum class Completion { normal, breaks, continues, returns };

struct Statement : Node
{
    Completion run (Machine& m) const
    {
        m.line = line;
        m.spend (cost);
        return execute (m);
    }

    int line = 0;
    std::size_t cost = 1;   // in steps: one, and one for each of its own expressions

protected:
    virtual Completion execute (Machine&) const = 0;
};

/** Where a variable's value is, seen from one function. Scopes::resolve fills it in. */
struct Address
{
    enum class Kind
    {
        global,
        stack,          // among the locals of the running call
        captured        // in an Environment, because nested functions use the variable
    };

    Value& get (Machine& m) const
    {
        if (kind == Kind::stack)
            return m.frame.locals[slot];

        if (kind == Kind::global)
            return *global;

        auto* environment = m.frame.environment;

        for (int i = 0; i < environmentsOut; ++i)
            environment = environment->outer;

        return environment->values[slot];
    }

    Kind kind = Kind::global;
    Value* global = nullptr;
    int slot = 0;
    int environmentsOut = 0;
};

/** A function as it is written, or the whole program. */
struct FunctionCode
{
    struct Declaration
    {
        const Address* variable;
        const FunctionCode* code;
    };

    const FunctionCode* outer = nullptr;
    List<Address> parameters;
    std::span<const Declaration> functions;     // hoisted: defined before the first statement runs
    const Statement* body = nullptr;
    int localCount = 0;                         // the parameters come first
    int capturedCount = 0;                      // without any, a call needs no Environment
};

} // namespace qelt::script
