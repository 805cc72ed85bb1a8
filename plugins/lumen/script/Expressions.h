/*
 * Runs the expressions of a parsed program: each node works out its value by walking its children
 * with the Machine it is given. evaluate() gives a Value, while getNumber() lets numbers and
 * variables skip that step. Nodes that can be assigned to also have locate(), which finds a Place
 * that Assignment and Update then read and write. Calls push their arguments on the machine's
 * stack and hand over to Machine::call. Apart from Member's hint, running a node changes nothing
 * in the node itself.
 */
#pragma once
#include "lumen/script/Tree.h"

// Literals, variables, members, assignments and calls.

namespace qelt::script
{

//=========================================================================================================== literals

struct Number final : Expression
{
    explicit Number (double n) : number (n) {}
    Value evaluate (Machine&) const override            { return number; }
    double getNumber (Machine&) const override          { return number; }

    const double number;
};

/** A text, true, false, null. */
struct Constant final : Expression
{
    explicit Constant (const Value& v) : value (v) {}
    Value evaluate (Machine&) const override            { return value; }

    const Value value;
};

/** this */
struct Self final : Expression
{
    Value evaluate (Machine& m) const override          { return m.frame.self; }
};

/** [a, b] */
struct ArrayLiteral final : Expression
{
    explicit ArrayLiteral (List<Expression> i) : items (i) {}

    Value evaluate (Machine& m) const override
    {
        auto* array = m.makeArray();
        // Growing step by step would leave the outgrown blocks behind, as the machine's memory
        // takes nothing back before its end.
        array->items.reserve (items.size());

        for (const auto* item : items)
            array->items.push_back (item->evaluate (m));

        return array;
    }

    const List<Expression> items;
};

/** { x: a, y: b } */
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

/** function (x) { ... } and x => ... */
struct FunctionLiteral final : Expression
{
    explicit FunctionLiteral (const FunctionCode* c) : code (c) {}
    Value evaluate (Machine& m) const override          { return m.makeFunction (code); }

    const FunctionCode* const code;
};

//============================================================================================ what can be assigned to

/** A variable, or else a key of an object. It is found once, though a[i++] += 1 both reads and writes it. */
struct Place
{
    Value get (Machine& m) const        { return variable != nullptr ? *variable : m.getItem (owner, key); }

    void set (Machine& m, const Value& value) const
    {
        if (variable != nullptr)
            *variable = value;
        else
            m.setItem (owner, key, value);
    }

    // Points at the variable itself. The machine moves neither its stack nor its globals, so this
    // still holds after the right side of an assignment has run.
    Value* variable = nullptr;
    Value owner, key;
};

struct Target : Expression
{
    virtual Place locate (Machine&) const = 0;
};

/** x */
struct Variable final : Target
{
    explicit Variable (Name n) : name (n) {}

    Value evaluate (Machine& m) const override
    {
        const auto& value = address.get (m);

        if (value.type == Value::Type::undeclared)
            m.fail (std::string (*name) + " is not defined");

        return value;
    }

    // Reads a number straight from its place. Other values go through evaluate(), so an undeclared
    // variable still fails by name and the rest is converted.
    double getNumber (Machine& m) const override
    {
        const auto& value = address.get (m);
        return value.isNumber() ? value.number : m.toNumber (evaluate (m));
    }

    // An undeclared variable isn't refused here: x = 1 replaces the undeclared mark and so makes
    // the variable. Update, which reads first, checks for itself.
    Place locate (Machine& m) const override            { return { .variable = &address.get (m) }; }

    const Name name;
    Address address;
};

/** a.x */
struct Member final : Target
{
    Member (const Expression* o, Name n) : owner (o), name (n) {}

    Value evaluate (Machine& m) const override          { return m.getMember (owner->evaluate (m), name, hint); }

    // Keeps the owner in self so that Call can pass it on as this. In a.f (x), a is evaluated once
    // and serves both purposes.
    Value evaluateWithSelf (Machine& m, Value& self) const override
    {
        self = owner->evaluate (m);
        return m.getMember (self, name, hint);
    }

    // The name becomes a text key, so a write goes through Machine::setItem, where a.length = 0
    // empties an array instead of storing a member.
    Place locate (Machine& m) const override    { return { .owner = owner->evaluate (m), .key = Value (*name) }; }

    const Expression* const owner;
    const Name name;
    // Changes during evaluation although the methods are const, so two threads mustn't run one
    // tree at the same time.
    mutable std::uint32_t hint = 0;     // see Object::find
};

/** a[b] */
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

    Place locate (Machine& m) const override    { return { .owner = owner->evaluate (m), .key = key->evaluate (m) }; }

    const Expression* const owner;
    const Expression* const key;
};

//======================================================================================================== assignments

/** a = b */
struct Assignment final : Expression
{
    Assignment (const Target* t, const Expression* v) : target (t), value (v) {}

    Value evaluate (Machine& m) const override
    {
        // The place comes first, then the value: with i at 0, a[i] = ++i writes 1 to a[0].
        const auto place = target->locate (m);
        const auto result = value->evaluate (m);
        place.set (m, result);
        return result;
    }

    const Target* const target;
    const Expression* const value;
};

/** a += b, ++a, a++ and their kind. */
struct Update final : Expression
{
    using Operation = Value (*) (Machine&, const Value&, const Value&);
    // oldNumber is for a++, which gives the former value as a number: with "5" in a, the result is
    // the number 5.
    enum class Gives { newValue, oldNumber };

    Update (const Target* t, Operation o, const Expression* v, Gives g)
        : target (t), operation (o), value (v), gives (g) {}

    Value evaluate (Machine& m) const override
    {
        const auto place = target->locate (m);
        // A copy and not a reference: in x += f (), the former x counts even if f assigns to x.
        const auto before = place.get (m);

        if (before.type == Value::Type::undeclared)
            target->evaluate (m);       // fails with the variable's name

        const auto after = operation (m, before, value->evaluate (m));
        place.set (m, after);
        return gives == Gives::newValue ? after : Value (m.toNumber (before));
    }

    const Target* const target;
    const Operation operation;
    const Expression* const value;
    const Gives gives;
};

//============================================================================================================== calls

/** f (a, b) */
struct Call final : Expression
{
    Call (const Expression* f, Name n, List<Expression> a, int l) : function (f), name (n), arguments (a), line (l) {}

    Value evaluate (Machine& m) const override
    {
        Value self;
        const auto& callee = getFunction (m, self);

        // Math.log (x) and its kind need nothing of what a call sets up.
        if (callee.math != nullptr && arguments.size() == 1)
            return callee.math (arguments[0]->getNumber (m));

        return call (m, callee, self);
    }

    double getNumber (Machine& m) const override        { return m.toNumber (evaluate (m)); }

    const Function& getFunction (Machine& m, Value& self) const
    {
        const auto* callee = function->evaluateWithSelf (m, self).as<Function>();

        if (callee == nullptr)
            m.fail (std::string (*name) + " is not a function");

        return *callee;
    }

    Value call (Machine& m, const Function& callee, const Value& self) const
    {
        // The arguments lie side by side from here. A call inside an argument puts the top back
        // before its result is pushed, so f (1, g (2)) leaves 1 and g's result in a row.
        auto* const first = m.getTop();

        for (const auto* argument : arguments)
            m.push (argument->evaluate (m));

        const auto value = m.call (callee, self, first);
        // The callee's body may have moved the line on. Setting it back makes a later failure in
        // this expression name the line of the call.
        m.line = line;
        return value;
    }

    const Expression* const function;
    const Name name;                    // for the message
    const List<Expression> arguments;
    const int line;
};

/** new F (a, b) */
struct New final : Expression
{
    explicit New (const Call* c) : constructor (c) {}

    // The callee gets a fresh object as this, in place of the owner that getFunction() found. If
    // it returns an object, that one wins, as the array does in new Array (3); other results are
    // dropped.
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

} // namespace qelt::script
