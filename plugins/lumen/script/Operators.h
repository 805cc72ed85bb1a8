#pragma once
#include "lumen/script/Expressions.h"
#include <cmath>

// The operators without side effects. Those with an assignment form, such as +=, offer `apply` for that form.

namespace qelt::script
{

/** A number's lowest 32 bits, as the operators on bits see it. */
std::int32_t toInteger (double);

// Operations for which the standard library has no function object.
struct Remainder  { double operator() (double a, double b) const  { return std::fmod (a, b); } };
struct Power      { double operator() (double a, double b) const  { return std::pow (a, b); } };
struct BitAnd     { double operator() (double a, double b) const  { return toInteger (a) & toInteger (b); } };
struct BitOr      { double operator() (double a, double b) const  { return toInteger (a) | toInteger (b); } };
struct BitXor     { double operator() (double a, double b) const  { return toInteger (a) ^ toInteger (b); } };
struct ShiftLeft  { double operator() (double a, double b) const  { return toInteger (a) << (toInteger (b) & 31); } };
struct ShiftRight { double operator() (double a, double b) const  { return toInteger (a) >> (toInteger (b) & 31); } };

struct ShiftRightUnsigned
{
    double operator() (double a, double b) const  { return std::uint32_t (toInteger (a)) >> (toInteger (b) & 31); }
};

//======================================================================================================== one operand

struct Unary : Expression
{
    explicit Unary (const Expression* o) : operand (o) {}

    const Expression* const operand;
};

/** -a */
struct Negative final : Unary
{
    using Unary::Unary;
    Value evaluate (Machine& m) const override          { return getNumber (m); }
    double getNumber (Machine& m) const override        { return -operand->getNumber (m); }
};

/** +a */
struct ToNumber final : Unary
{
    using Unary::Unary;
    Value evaluate (Machine& m) const override          { return operand->getNumber (m); }
};

/** ~a */
struct Complement final : Unary
{
    using Unary::Unary;
    Value evaluate (Machine& m) const override          { return double (~toInteger (operand->getNumber (m))); }
};

/** !a */
struct Not final : Unary
{
    using Unary::Unary;
    Value evaluate (Machine& m) const override          { return Value (isTrue (m)); }
    bool isTrue (Machine& m) const override             { return ! operand->isTrue (m); }
};

/** typeof a, which also takes a variable that doesn't exist. */
struct TypeOf final : Unary
{
    using Unary::Unary;
    Value evaluate (Machine&) const override;
};

//======================================================================================================= two operands

/** The left operand is evaluated first, always. */
struct Binary : Expression
{
    Binary (const Expression* a, const Expression* b) : left (a), right (b) {}

    const Expression* const left;
    const Expression* const right;
};

/** a - b, a * b, a & b and all others that make numbers of their operands. */
template <typename Calculate>
struct Arithmetic final : Binary
{
    using Binary::Binary;

    static Value apply (Machine& m, const Value& a, const Value& b)
    {
        return Calculate() (m.toNumber (a), m.toNumber (b));
    }

    Value evaluate (Machine& m) const override          { return getNumber (m); }

    double getNumber (Machine& m) const override
    {
        const auto a = left->getNumber (m);
        return Calculate() (a, right->getNumber (m));
    }
};

/** a + b, which also joins texts. */
struct Addition final : Binary
{
    using Binary::Binary;

    static Value apply (Machine& m, const Value& a, const Value& b)
    {
        return a.isNumber() && b.isNumber() ? Value (a.number + b.number) : applyToOthers (m, a, b);
    }

    static Value applyToOthers (Machine&, const Value&, const Value&);

    Value evaluate (Machine& m) const override
    {
        const auto a = left->evaluate (m);
        return apply (m, a, right->evaluate (m));
    }

    double getNumber (Machine& m) const override        { return m.toNumber (evaluate (m)); }
};

/** a < b and its kind, of numbers or of two texts. */
template <typename Compare>
struct Comparison final : Binary
{
    using Binary::Binary;

    Value evaluate (Machine& m) const override          { return Value (isTrue (m)); }

    bool isTrue (Machine& m) const override
    {
        const auto a = left->evaluate (m), b = right->evaluate (m);
        return a.isText() && b.isText() ? Compare() (a.getText(), b.getText())
                                        : Compare() (m.toNumber (a), m.toNumber (b));
    }
};

/** a === b */
bool areSame (Machine&, const Value&, const Value&);

/** a == b, which converts. */
bool areEqual (Machine&, const Value&, const Value&);

/** a == b or a === b, or their negations. */
template <auto test, bool wanted>
struct Equality final : Binary
{
    using Binary::Binary;

    Value evaluate (Machine& m) const override          { return Value (isTrue (m)); }

    bool isTrue (Machine& m) const override
    {
        const auto a = left->evaluate (m);
        return test (m, a, right->evaluate (m)) == wanted;
    }
};

/** a && b */
struct And final : Binary
{
    using Binary::Binary;

    Value evaluate (Machine& m) const override
    {
        const auto a = left->evaluate (m);
        return m.toBoolean (a) ? right->evaluate (m) : a;
    }

    bool isTrue (Machine& m) const override             { return left->isTrue (m) && right->isTrue (m); }
};

/** a || b */
struct Or final : Binary
{
    using Binary::Binary;

    Value evaluate (Machine& m) const override
    {
        const auto a = left->evaluate (m);
        return m.toBoolean (a) ? a : right->evaluate (m);
    }

    bool isTrue (Machine& m) const override             { return left->isTrue (m) || right->isTrue (m); }
};

/** a, b */
struct Comma final : Binary
{
    using Binary::Binary;

    Value evaluate (Machine& m) const override
    {
        left->evaluate (m);
        return right->evaluate (m);
    }
};

//===================================================================================================== three operands

/** a ? b : c */
struct Conditional final : Expression
{
    Conditional (const Expression* c, const Expression* a, const Expression* b) : condition (c), yes (a), no (b) {}

    Value evaluate (Machine& m) const override          { return (condition->isTrue (m) ? yes : no)->evaluate (m); }
    double getNumber (Machine& m) const override        { return (condition->isTrue (m) ? yes : no)->getNumber (m); }

    const Expression* const condition;
    const Expression* const yes;
    const Expression* const no;
};

} // namespace qelt::script
