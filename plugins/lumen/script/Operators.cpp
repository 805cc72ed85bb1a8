/*
 * Does the operators' work that is shared or less common: cutting a number to 32 bits, adding
 * operands that aren't both numbers, comparing, and naming a type. Addition::apply comes here only
 * when an operand isn't a number. areEqual leaves like types and objects to areSame, settles null
 * and undefined, and compares the rest as numbers.
 */
#include "lumen/script/Operators.h"

using namespace std::string_view_literals;

namespace qelt::script
{

std::int32_t toInteger (double number)
{
    // The remainder lies within 2 to the power of 32 either way, so it fits 64 bits, and narrowing
    // keeps the lowest 32: 4294967295 becomes -1. NaN and the infinities have no integer to
    // convert to and give 0.
    return std::isfinite (number) ? std::int32_t (std::int64_t (std::fmod (number, 0x1p32))) : 0;
}

Value Addition::applyToOthers (Machine& m, const Value& a, const Value& b)
{
    if (a.isText() || b.isText() || a.isObject() || b.isObject())
        return m.makeText (m.toText (a), m.toText (b));

    return m.toNumber (a) + m.toNumber (b);
}

bool areSame (Machine&, const Value& a, const Value& b)
{
    if (a.type != b.type)
        return false;

    switch (a.type)
    {
        case Value::Type::number:       return a.number == b.number;
        case Value::Type::boolean:      return a.boolean == b.boolean;
        case Value::Type::text:         return a.getText() == b.getText();
        case Value::Type::object:       return a.object == b.object;
        default:                        return true;
    }
}

bool areEqual (Machine& m, const Value& a, const Value& b)
{
    // An object equals only itself, so against another type the answer is false without
    // converting.
    if (a.type == b.type || a.isObject() || b.isObject())
        return areSame (m, a, b);

    if (a.isNothing() || b.isNothing())
        return a.isNothing() && b.isNothing();

    return m.toNumber (a) == m.toNumber (b);
}

Value TypeOf::evaluate (Machine& m) const
{
    // Evaluating a variable that doesn't exist would throw, so a variable is read through its
    // address instead.
    const auto* variable = dynamic_cast<const Variable*> (operand);
    const auto value = variable != nullptr ? variable->address.get (m) : operand->evaluate (m);

    switch (value.type)
    {
        case Value::Type::boolean:      return Value ("boolean"sv);
        case Value::Type::number:       return Value ("number"sv);
        case Value::Type::text:         return Value ("string"sv);
        case Value::Type::null:         return Value ("object"sv);
        case Value::Type::object:       return Value (value.as<Function>() != nullptr ? "function"sv : "object"sv);
        default:                        return Value ("undefined"sv);
    }
}

} // namespace qelt::script
