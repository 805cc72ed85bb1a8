#include "lumen/script/Machine.h"
#include "lumen/script/Parser.h"
#include "lumen/script/Tree.h"
#include <algorithm>
#include <charconv>

namespace qelt::script
{

// Of all trees that are being walked at a time, so that the host's stack holds: each level takes about 150 bytes of it.
static constexpr int maxDepth = 3000;

void* Machine::LimitedMemory::do_allocate (std::size_t size, std::size_t alignment)
{
    if (size > left)
        machine.fail ("Out of memory");

    left -= size;
    return std::pmr::new_delete_resource()->allocate (size, alignment);
}

void Machine::LimitedMemory::do_deallocate (void* block, std::size_t size, std::size_t alignment)
{
    std::pmr::new_delete_resource()->deallocate (block, size, alignment);
}

Machine::Machine() : stack (10000)
{
    top = locals = stack.data();
    lengthName = getName ("length");
    addLibrary();
}

void Machine::fail (const std::string& message) const
{
    throw Error (line > 0 ? "Line " + std::to_string (line) + ": " + message : message);
}

void Machine::run (std::string_view program)
{
    Function function (memory);
    function.code = Parser (*this, program).parseProgram();
    call (function, {}, top);
}

const Value* Machine::findGlobal (std::string_view name)
{
    const auto* value = getGlobal (getName (name));
    return value->type == Value::Type::undeclared ? nullptr : value;
}

Name Machine::getName (std::string_view text)
{
    if (const auto known = names.find (text); known != names.end())
        return known->second;

    const auto* name = make<const std::string_view> (makeText (text).getText());
    return names[*name] = name;
}

Value* Machine::getGlobal (Name name)
{
    auto*& value = globals[name];

    if (value == nullptr)
    {
        value = make<Value>();
        value->type = Value::Type::undeclared;
    }

    return value;
}

Value Machine::makeText (std::string_view first, std::string_view second)
{
    const auto length = first.size() + second.size();
    spend (length / 16);
    auto* characters = static_cast<char*> (memory.allocate (length, 1));
    std::copy (second.begin(), second.end(), std::copy (first.begin(), first.end(), characters));
    return Value (std::string_view (characters, length));
}

Function* Machine::makeFunction (const FunctionCode* code)
{
    auto* function = make<Function> (memory);
    function->code = code;
    function->environment = environment;
    return function;
}

Function* Machine::makeFunction (NativeFunction native)
{
    auto* function = make<Function> (memory);
    function->native = native;
    return function;
}

Function* Machine::makeFunction (MathFunction math)
{
    auto* function = make<Function> (memory);
    function->math = math;
    return function;
}

//============================================================================================================== calls

Value Machine::call (const Value& function, std::span<const Value> arguments)
{
    if (! (function.isObject() && function.object->kind == Object::Kind::function))
        fail ("This is not a function");

    auto* const first = top;

    for (const auto& argument : arguments)
        push (argument);

    return call (static_cast<const Function&> (*function.object), {}, first);
}

Value Machine::call (const Function& function, const Value& newSelf, Value* arguments)
{
    const std::span given (arguments, top);

    if (function.code == nullptr)
    {
        const auto value = function.native != nullptr ? function.native (*this, newSelf, given)
                                                      : Value (function.math (given.empty() ? NAN : toNumber (given[0])));
        top = arguments;
        return value;
    }

    const auto& code = *function.code;
    const auto oldDepth = depth;
    const auto oldLocals = std::exchange (locals, arguments);
    const auto oldSelf = std::exchange (self, newSelf);
    const auto oldEnvironment = std::exchange (environment, function.environment);

    if ((depth += code.body->height + 2) > maxDepth)
        fail ("Too much recursion");

    // Parameters that weren't given and all other variables start undefined; arguments too many are dropped.
    top = arguments + std::min (given.size(), code.parameters.size());

    while (top < arguments + code.localCount)
        push ({});

    if (code.capturedCount > 0)
    {
        const auto count = std::size_t (code.capturedCount);
        auto* values = static_cast<Value*> (memory.allocate (count * sizeof (Value), alignof (Value)));
        std::uninitialized_value_construct_n (values, count);
        environment = make<Environment> (environment, std::span (values, count));

        for (const auto* parameter : code.parameters)
            if (parameter->capturedSlot >= 0)
                parameter->getIn (*this) = locals[parameter->slot];
    }

    for (const auto& declaration : code.functions)
        declaration.variable->getIn (*this) = makeFunction (declaration.code);

    const auto value = code.body->run (*this) == Completion::returns ? result : Value();
    depth = oldDepth;
    top = arguments;
    locals = oldLocals;
    self = oldSelf;
    environment = oldEnvironment;
    return value;
}

//======================================================================================================= conversions

double Machine::convertToNumber (const Value& value)
{
    switch (value.type)
    {
        case Value::Type::null:         return 0.0;
        case Value::Type::boolean:      return value.boolean ? 1.0 : 0.0;
        case Value::Type::number:       return value.number;
        case Value::Type::text:         break;
        default:                        return NAN;
    }

    constexpr auto blanks = " \t\r\n";
    auto text = value.getText();
    text.remove_prefix (std::min (text.find_first_not_of (blanks), text.size()));
    text = text.substr (0, text.find_last_not_of (blanks) + 1);

    if (text.empty())
        return 0.0;

    if (text.front() == '+')
        text.remove_prefix (1);

    double number = 0.0;
    const auto end = std::from_chars (text.data(), text.data() + text.size(), number);
    return end.ec == std::errc() && end.ptr == text.data() + text.size() ? number : NAN;
}

bool Machine::toBoolean (const Value& value)
{
    switch (value.type)
    {
        case Value::Type::boolean:      return value.boolean;
        case Value::Type::number:       return value.number != 0.0 && ! std::isnan (value.number);
        case Value::Type::text:         return value.length > 0;
        case Value::Type::object:       return true;
        default:                        return false;
    }
}

std::string_view Machine::toText (const Value& value)
{
    switch (value.type)
    {
        case Value::Type::null:         return "null";
        case Value::Type::boolean:      return value.boolean ? "true" : "false";
        case Value::Type::text:         return value.getText();
        case Value::Type::object:       return "[object]";
        case Value::Type::number:       break;
        default:                        return "undefined";
    }

    if (! std::isfinite (value.number))
        return std::isnan (value.number) ? "NaN" : value.number > 0.0 ? "Infinity" : "-Infinity";

    char characters[32];
    const auto end = std::to_chars (characters, std::end (characters), value.number + 0.0);
    return makeText ({ characters, end.ptr }).getText();
}

//=========================================================================================================== members

// An index into a list of that size, or the size when there is no such item.
static std::size_t getIndex (const Value& key, std::size_t size)
{
    if (! (key.isNumber() && key.number >= 0.0 && key.number < double (size)))
        return size;

    const auto index = std::size_t (key.number);
    return double (index) == key.number ? index : size;
}

static Array* asArray (const Value& value)
{
    return value.isObject() && value.object->kind == Object::Kind::array ? static_cast<Array*> (value.object) : nullptr;
}

Value Machine::getMember (const Value& owner, Name name, std::uint32_t& hint)
{
    if (owner.isObject())
    {
        if (name == lengthName)
            if (const auto* array = asArray (owner))
                return double (array->items.size());

        const auto* value = owner.object->find (name, hint);
        return value != nullptr ? *value : Value();
    }

    if (owner.isNothing())
        fail (std::string (toText (owner)) + " has no " + std::string (*name));

    return owner.isText() && name == lengthName ? Value (double (owner.length)) : Value();
}

Value Machine::getItem (const Value& owner, const Value& key)
{
    if (const auto* array = asArray (owner); array != nullptr && key.isNumber())
    {
        const auto index = getIndex (key, array->items.size());
        return index < array->items.size() ? array->items[index] : Value();
    }

    if (owner.isText() && key.isNumber())
    {
        const auto index = getIndex (key, owner.length);
        return index < owner.length ? Value (owner.getText().substr (index, 1)) : Value();
    }

    std::uint32_t hint = 0;
    return getMember (owner, getName (toText (key)), hint);
}

void Machine::setItem (const Value& owner, const Value& key, const Value& value)
{
    if (! owner.isObject())
        fail (std::string (toText (owner)) + " has no members");

    auto* array = asArray (owner);
    const auto name = array != nullptr && key.isNumber() ? nullptr : getName (toText (key));

    if (array == nullptr || (name != nullptr && name != lengthName))
        return owner.object->set (name, value);

    // An item, or the length.
    constexpr std::size_t maxSize = 1 << 24;
    const auto oldSize = array->items.size();
    const auto index = getIndex (name == nullptr ? key : value, maxSize);

    if (index == maxSize)
        fail ("An array can't have this length or index");

    const auto size = name == nullptr ? std::max (oldSize, index + 1) : index;

    if (size != oldSize)
    {
        spend (size > oldSize ? size - oldSize : 0);
        array->items.resize (size);
    }

    if (name == nullptr)
        array->items[index] = value;
}

} // namespace qelt::script
