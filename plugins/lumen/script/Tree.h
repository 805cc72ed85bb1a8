#pragma once
#include "lumen/script/Machine.h"
#include <cmath>

namespace qelt::script
{

/** An expression of a program. Numbers and conditions have ways of their own, past the general value. */
struct Expression
{
    virtual Value evaluate (Machine&) const = 0;
    virtual double getNumber (Machine& m) const             { return m.toNumber (evaluate (m)); }
    virtual bool isTrue (Machine& m) const                  { return m.toBoolean (evaluate (m)); }

    /** Also gives the object that a function from it is called on. */
    virtual Value evaluateWithSelf (Machine& m, Value&) const   { return evaluate (m); }

    int height = 1;     // of its tree
};

enum class Completion { normal, breaks, continues, returns };

struct Statement
{
    Completion run (Machine& m) const
    {
        m.line = line;
        m.spend (cost);
        return execute (m);
    }

    int height = 1;
    int line = 0;
    std::size_t cost = 1;   // about how many expressions it evaluates

protected:
    virtual Completion execute (Machine&) const = 0;
};

template <typename T>
using List = std::span<const T* const>;

/** A variable, and where its value is: that is certain when the whole program has been read. */
struct VariableInfo
{
    Name name;
    FunctionCode* owner;            // null for a global
    Value* global;
    int slot;                       // on the stack
    int capturedSlot = -1;          // in the environment, if functions inside use it

    Value& getIn (Machine& m) const     // while its owner runs
    {
        return global != nullptr ? *global
             : capturedSlot >= 0 ? m.environment->values[std::size_t (capturedSlot)]
             : m.locals[slot];
    }
};

struct FunctionCode
{
    struct Declaration
    {
        const VariableInfo* variable;
        const FunctionCode* code;
    };

    FunctionCode* outer = nullptr;
    std::span<const VariableInfo* const> parameters;
    std::span<const Declaration> functions;     // they are there before the first statement runs
    const Statement* body = nullptr;
    int localCount = 0, capturedCount = 0;
};

//======================================================================================================== expressions

struct Number final : Expression
{
    explicit Number (double n) : number (n) {}
    Value evaluate (Machine&) const override            { return number; }
    double getNumber (Machine&) const override          { return number; }

    const double number;
};

struct Constant final : Expression
{
    explicit Constant (const Value& v) : value (v) {}
    Value evaluate (Machine&) const override            { return value; }

    const Value value;
};

struct Self final : Expression
{
    Value evaluate (Machine& m) const override          { return m.self; }
};

/** What can stand on the left of an assignment. */
struct Target : Expression
{
    /** The variable, or null if it belongs to an object. Then the object and the key are given. */
    virtual Value* locate (Machine&, Value& owner, Value& key) const = 0;
};

struct Variable final : Target
{
    explicit Variable (Name n) : name (n) {}

    Value& get (Machine& m) const
    {
        if (global != nullptr)
            return *global;

        if (hops < 0)
            return m.locals[slot];

        auto* environment = m.environment;

        for (int i = 0; i < hops; ++i)
            environment = environment->outer;

        return environment->values[std::size_t (slot)];
    }

    Value evaluate (Machine& m) const override
    {
        const auto& value = get (m);

        if (value.type == Value::Type::undeclared)
            m.fail (std::string (*name) + " is not defined");

        return value;
    }

    double getNumber (Machine& m) const override
    {
        const auto& value = get (m);
        return value.isNumber() ? value.number : m.toNumber (evaluate (m));
    }

    Value* locate (Machine& m, Value&, Value&) const override   { return &get (m); }

    const Name name;
    Value* global = nullptr;
    int slot = 0, hops = -1;        // hops: environments to go out, -1 for the stack
};

struct Member final : Target
{
    Member (const Expression* o, Name n) : owner (o), name (n) {}

    Value evaluate (Machine& m) const override          { return m.getMember (owner->evaluate (m), name, hint); }

    Value evaluateWithSelf (Machine& m, Value& self) const override
    {
        self = owner->evaluate (m);
        return m.getMember (self, name, hint);
    }

    Value* locate (Machine& m, Value& object, Value& key) const override
    {
        object = owner->evaluate (m);
        key = Value (*name);
        return nullptr;
    }

    const Expression* const owner;
    const Name name;
    mutable std::uint32_t hint = 0;
};

struct Item final : Target
{
    Item (const Expression* o, const Expression* k) : owner (o), key (k) {}

    Value evaluate (Machine& m) const override
    {
        Value self;
        return evaluateWithSelf (m, self);
    }

    Value evaluateWithSelf (Machine& m, Value& self) const override
    {
        self = owner->evaluate (m);
        return m.getItem (self, key->evaluate (m));
    }

    Value* locate (Machine& m, Value& object, Value& itemKey) const override
    {
        object = owner->evaluate (m);
        itemKey = key->evaluate (m);
        return nullptr;
    }

    const Expression* const owner;
    const Expression* const key;
};

struct Call final : Expression
{
    Call (const Expression* f, List<Expression> a, int l) : function (f), arguments (a), line (l) {}

    Value evaluate (Machine& m) const override
    {
        Value self;
        const auto& callee = getFunction (m, self);
        return callee.math != nullptr && ! arguments.empty() ? Value (callee.math (arguments[0]->getNumber (m)))
                                                             : call (m, callee, self);
    }

    double getNumber (Machine& m) const override
    {
        Value self;
        const auto& callee = getFunction (m, self);
        return callee.math != nullptr && ! arguments.empty() ? callee.math (arguments[0]->getNumber (m))
                                                             : m.toNumber (call (m, callee, self));
    }

    const Function& getFunction (Machine& m, Value& self) const
    {
        const auto value = function->evaluateWithSelf (m, self);

        if (! (value.isObject() && value.object->kind == Object::Kind::function))
            m.fail ("This is not a function");

        return static_cast<const Function&> (*value.object);
    }

    Value call (Machine& m, const Function& callee, const Value& self) const
    {
        auto* const first = m.top;

        for (const auto* argument : arguments)
            m.push (argument->evaluate (m));

        const auto value = m.call (callee, self, first);
        m.line = line;
        return value;
    }

    const Expression* const function;
    const List<Expression> arguments;
    const int line;
};

struct New final : Expression
{
    explicit New (const Call* c) : constructor (c) {}

    Value evaluate (Machine& m) const override
    {
        Value self;
        const auto& function = constructor->getFunction (m, self);
        self = m.makeObject();
        const auto value = constructor->call (m, function, self);
        return value.isObject() ? value : self;
    }

    const Call* const constructor;
};

struct ArrayLiteral final : Expression
{
    explicit ArrayLiteral (List<Expression> i) : items (i) {}

    Value evaluate (Machine& m) const override
    {
        auto* array = m.makeArray();
        array->items.reserve (items.size());

        for (const auto* item : items)
            array->items.push_back (item->evaluate (m));

        return array;
    }

    const List<Expression> items;
};

struct ObjectLiteral final : Expression
{
    ObjectLiteral (std::span<const Name> n, List<Expression> v) : names (n), values (v) {}

    Value evaluate (Machine& m) const override
    {
        auto* object = m.makeObject();

        for (std::size_t i = 0; i < names.size(); ++i)
            object->set (names[i], values[i]->evaluate (m));

        return object;
    }

    const std::span<const Name> names;
    const List<Expression> values;
};

struct FunctionLiteral final : Expression
{
    explicit FunctionLiteral (const FunctionCode* c) : code (c) {}
    Value evaluate (Machine& m) const override          { return m.makeFunction (code); }

    const FunctionCode* const code;
};

//========================================================================================================== operators

enum class Operator
{
    add, subtract, multiply, divide, remainder, power,
    bitAnd, bitOr, bitXor, shiftLeft, shiftRight, shiftRightUnsigned,
    less, lessOrEqual, greater, greaterOrEqual, equal, notEqual, same, notSame
};

constexpr bool isComparison (Operator op)       { return op >= Operator::less; }

std::int32_t toInteger (double);
bool areEqual (Machine&, const Value&, const Value&, bool ofOneType);

template <Operator op>
double calculate (double a, double b)
{
    using enum Operator;
    const auto shift = [&] { return toInteger (b) & 31; };

    if constexpr (op == add)                        return a + b;
    else if constexpr (op == subtract)              return a - b;
    else if constexpr (op == multiply)              return a * b;
    else if constexpr (op == divide)                return a / b;
    else if constexpr (op == remainder)             return std::fmod (a, b);
    else if constexpr (op == power)                 return std::pow (a, b);
    else if constexpr (op == bitAnd)                return toInteger (a) & toInteger (b);
    else if constexpr (op == bitOr)                 return toInteger (a) | toInteger (b);
    else if constexpr (op == bitXor)                return toInteger (a) ^ toInteger (b);
    else if constexpr (op == shiftLeft)             return std::int32_t (std::uint32_t (toInteger (a)) << shift());
    else if constexpr (op == shiftRight)            return toInteger (a) >> shift();
    else if constexpr (op == shiftRightUnsigned)    return std::uint32_t (toInteger (a)) >> shift();
    else if constexpr (op == less)                  return a < b;
    else if constexpr (op == lessOrEqual)           return a <= b;
    else if constexpr (op == greater)               return a > b;
    else if constexpr (op == greaterOrEqual)        return a >= b;
    else if constexpr (op == equal || op == same)   return a == b;
    else                                            return a != b;
}

template <Operator op>
Value apply (Machine& m, const Value& a, const Value& b)
{
    using enum Operator;

    if (! (a.isNumber() && b.isNumber()))
    {
        if constexpr (op >= equal)
            return Value (areEqual (m, a, b, op >= same) == (op == equal || op == same));

        if constexpr (op == add)
            if (a.isText() || b.isText() || a.isObject() || b.isObject())
                return m.makeText (m.toText (a), m.toText (b));

        if constexpr (isComparison (op))
            if (a.isText() && b.isText())
                return Value (calculate<op> (a.getText().compare (b.getText()), 0) != 0.0);
    }

    const auto number = calculate<op> (m.toNumber (a), m.toNumber (b));

    if constexpr (isComparison (op))
        return Value (number != 0.0);
    else
        return number;
}

template <Operator op>
struct Binary final : Expression
{
    Binary (const Expression* a, const Expression* b) : left (a), right (b) {}

    Value evaluate (Machine& m) const override
    {
        if constexpr (needsValues)
        {
            const auto a = left->evaluate (m);
            return apply<op> (m, a, right->evaluate (m));
        }
        else
        {
            return getNumber (m);
        }
    }

    double getNumber (Machine& m) const override
    {
        if constexpr (needsValues)
        {
            const auto a = left->evaluate (m), b = right->evaluate (m);
            return a.isNumber() && b.isNumber() ? calculate<op> (a.number, b.number) : m.toNumber (apply<op> (m, a, b));
        }
        else
        {
            const auto a = left->getNumber (m);
            return calculate<op> (a, right->getNumber (m));
        }
    }

    bool isTrue (Machine& m) const override
    {
        if constexpr (isComparison (op))
            return getNumber (m) != 0.0;
        else
            return Expression::isTrue (m);
    }

    static constexpr bool needsValues = op == Operator::add || isComparison (op);    // texts have them too
    const Expression* const left;
    const Expression* const right;
};

struct Negative final : Expression
{
    explicit Negative (const Expression* o) : operand (o) {}
    Value evaluate (Machine& m) const override          { return getNumber (m); }
    double getNumber (Machine& m) const override        { return -operand->getNumber (m); }

    const Expression* const operand;
};

struct ToNumber final : Expression
{
    explicit ToNumber (const Expression* o) : operand (o) {}
    Value evaluate (Machine& m) const override          { return getNumber (m); }
    double getNumber (Machine& m) const override        { return operand->getNumber (m); }

    const Expression* const operand;
};

struct Not final : Expression
{
    explicit Not (const Expression* o) : operand (o) {}
    Value evaluate (Machine& m) const override          { return Value (isTrue (m)); }
    bool isTrue (Machine& m) const override             { return ! operand->isTrue (m); }

    const Expression* const operand;
};

struct TypeOf final : Expression
{
    explicit TypeOf (const Expression* o) : operand (o) {}
    Value evaluate (Machine&) const override;

    const Expression* const operand;
};

/** a && b, a || b */
template <bool isAnd>
struct Logic final : Expression
{
    Logic (const Expression* a, const Expression* b) : left (a), right (b) {}

    Value evaluate (Machine& m) const override
    {
        const auto a = left->evaluate (m);
        return m.toBoolean (a) == isAnd ? right->evaluate (m) : a;
    }

    bool isTrue (Machine& m) const override             { return left->isTrue (m) == isAnd ? right->isTrue (m) : ! isAnd; }

    const Expression* const left;
    const Expression* const right;
};

struct Conditional final : Expression
{
    Conditional (const Expression* c, const Expression* a, const Expression* b) : condition (c), yes (a), no (b) {}

    Value evaluate (Machine& m) const override          { return (condition->isTrue (m) ? yes : no)->evaluate (m); }
    double getNumber (Machine& m) const override        { return (condition->isTrue (m) ? yes : no)->getNumber (m); }

    const Expression* const condition;
    const Expression* const yes;
    const Expression* const no;
};

/** a, b */
struct Comma final : Expression
{
    Comma (const Expression* a, const Expression* b) : first (a), second (b) {}

    Value evaluate (Machine& m) const override
    {
        first->evaluate (m);
        return second->evaluate (m);
    }

    const Expression* const first;
    const Expression* const second;
};

struct Assignment final : Expression
{
    Assignment (const Target* t, const Expression* v) : target (t), value (v) {}

    Value evaluate (Machine& m) const override
    {
        Value owner, key;

        if (auto* variable = target->locate (m, owner, key))
            return *variable = value->evaluate (m);

        const auto result = value->evaluate (m);
        m.setItem (owner, key, result);
        return result;
    }

    const Target* const target;
    const Expression* const value;
};

/** a += b and its kind. */
template <Operator op>
struct Update final : Expression
{
    Update (const Target* t, const Expression* v, bool old) : target (t), value (v), givesOldNumber (old) {}

    Value evaluate (Machine& m) const override
    {
        Value owner, key;
        auto* variable = target->locate (m, owner, key);

        if (variable != nullptr && variable->type == Value::Type::undeclared)
            target->evaluate (m);       // fails

        const auto before = variable != nullptr ? *variable : m.getItem (owner, key);
        const auto after = apply<op> (m, before, value->evaluate (m));

        if (variable != nullptr)
            *variable = after;
        else
            m.setItem (owner, key, after);

        return givesOldNumber ? Value (m.toNumber (before)) : after;
    }

    const Target* const target;
    const Expression* const value;
    const bool givesOldNumber;      // a++ and a--
};

//========================================================================================================= statements

struct Evaluation final : Statement
{
    explicit Evaluation (const Expression* e) : expression (e) {}

    Completion execute (Machine& m) const override
    {
        if (expression != nullptr)
            expression->evaluate (m);

        return Completion::normal;
    }

    const Expression* const expression;     // null for an empty statement
};

struct Block final : Statement
{
    explicit Block (List<Statement> s) : statements (s) {}

    Completion execute (Machine& m) const override
    {
        for (const auto* statement : statements)
            if (const auto completion = statement->run (m); completion != Completion::normal)
                return completion;

        return Completion::normal;
    }

    const List<Statement> statements;
};

struct If final : Statement
{
    If (const Expression* c, const Statement* a, const Statement* b) : condition (c), yes (a), no (b) {}

    Completion execute (Machine& m) const override
    {
        if (condition->isTrue (m))
            return yes->run (m);

        return no != nullptr ? no->run (m) : Completion::normal;
    }

    const Expression* const condition;
    const Statement* const yes;
    const Statement* const no;
};

/** for, while and do; what a loop hasn't got is null. */
struct Loop final : Statement
{
    Loop (const Statement* s, const Expression* c, const Expression* u, const Statement* b, bool first)
        : start (s), condition (c), update (u), body (b), runsFirst (first) {}

    Completion execute (Machine& m) const override
    {
        if (start != nullptr)
            start->run (m);

        for (bool tests = ! runsFirst;; tests = true)
        {
            if (tests && condition != nullptr && ! condition->isTrue (m))
                return Completion::normal;

            const auto completion = body->run (m);

            if (completion == Completion::breaks)
                return Completion::normal;

            if (completion == Completion::returns)
                return completion;

            m.spend (cost);

            if (update != nullptr)
                update->evaluate (m);
        }
    }

    const Statement* const start;
    const Expression* const condition;
    const Expression* const update;
    const Statement* const body;
    const bool runsFirst;
};

struct Return final : Statement
{
    explicit Return (const Expression* v) : value (v) {}

    Completion execute (Machine& m) const override
    {
        m.result = value != nullptr ? value->evaluate (m) : Value();
        return Completion::returns;
    }

    const Expression* const value;
};

struct Jump final : Statement
{
    explicit Jump (Completion c) : completion (c) {}
    Completion execute (Machine&) const override        { return completion; }

    const Completion completion;
};

struct Throw final : Statement
{
    explicit Throw (const Expression* v) : value (v) {}
    Completion execute (Machine& m) const override      { m.fail (std::string (m.toText (value->evaluate (m)))); }

    const Expression* const value;
};

} // namespace qelt::script
