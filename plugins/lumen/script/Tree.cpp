/*
 * Settles three of the language's rules for values: how a number becomes a 32-bit integer, when
 * two values are equal, and which word typeof gives.
 */
#include "lumen/script/Tree.h"

using namespace std::string_view_literals;

namespace qelt::script
{

std::int32_t toInteger (double number)
{
    // The remainder is taken first, because casting a double that is out of the integer's range is
    // undefined. The casts then wrap: 4294967295 becomes -1. NaN and the infinities give 0.
    return std::isfinite (number) ? std::int32_t (std::uint32_t (std::int64_t (std::fmod (std::trunc (number), 4294967296.0)))) : 0;
}

bool areEqual (Machine& m, const Value& a, const Value& b, bool ofOneType)
{
    using enum Value::Type;

    if (a.type != b.type)
    {
        if (ofOneType || a.isObject() || b.isObject())
            return false;

        // Null and undefined equal each other but no other type, so null == 0 is false. The
        // remaining pairs compare as numbers.
        return a.isNothing() || b.isNothing() ? a.isNothing() && b.isNothing() : m.toNumber (a) == m.toNumber (b);
    }

    switch (a.type)
    {
        case number:    return a.number == b.number;
        case boolean:   return a.boolean == b.boolean;
        case text:      return a.getText() == b.getText();
        case object:    return a.object == b.object;
        default:        return true;
    }
}

Value TypeOf::evaluate (Machine& m) const
{
    const auto* variable = dynamic_cast<const Variable*> (operand);
    const auto value = variable != nullptr ? variable->get (m) : operand->evaluate (m);

    switch (value.type)
    {
        case Value::Type::boolean:      return Value ("boolean"sv);
        case Value::Type::number:       return Value ("number"sv);
        case Value::Type::text:         return Value ("string"sv);
        case Value::Type::null:         return Value ("object"sv);
        case Value::Type::object:       return Value (value.object->kind == Object::Kind::function ? "function"sv : "object"sv);
        // Covers undeclared globals as well as undefined.
        default:                        return Value ("undefined"sv);
    }
}

} // namespace qelt::script
