/*
 * Runs a program and keeps it within its limits. run() has the Parser make a function of the whole
 * program and calls it; the tree's nodes then come back here for calls, globals, conversions and
 * members. A call finds its arguments on the stack, puts its own frame in place of the caller's,
 * and restores both at its end. What the program makes lies in memory that frees nothing early, so
 * pointers to names, globals and objects may be kept. Failures throw from fail() and leave frame
 * and stack as they were at that moment.
 */
#include "lumen/script/Machine.h"
#include "lumen/script/Parser.h"
#include <algorithm>
#include <charconv>
#include <cmath>
#include <ctime>

namespace qelt::script
{

// The depth of all trees that are being walked at a time: each level takes about 150 bytes of the host's stack.
static constexpr int maxDepth = 3000;
// The size must stay fixed: top, the frames' locals and places found by expressions point into the
// vector, and growing it would leave them dangling.
static constexpr std::size_t stackSize = 10000;     // in values

// With these, no single step takes long, and reading the program doesn't either.
static constexpr std::size_t maxProgramLength = 256 << 10, maxTextLength = 1000;

// A busy computer doesn't advance it, so no sound program is ended because others have had the processor.
static double getThreadSeconds()
{
    timespec time {};
    clock_gettime (CLOCK_THREAD_CPUTIME_ID, &time);
    return double (time.tv_sec) + 1.0e-9 * double (time.tv_nsec);
}

void* Machine::LimitedMemory::do_allocate (std::size_t size, std::size_t alignment)
{
    // Compared before subtracting, as left is unsigned and would wrap. Requests come in whole
    // blocks, so unused room in a block counts too.
    if (size > left)
        machine.fail ("Out of memory");

    left -= size;
    return std::pmr::new_delete_resource()->allocate (size, alignment);
}

void Machine::LimitedMemory::do_deallocate (void* block, std::size_t size, std::size_t alignment)
{
    std::pmr::new_delete_resource()->deallocate (block, size, alignment);
}

Machine::Machine (const Limits& limits)
    : maxSteps (limits.steps), deadline (getThreadSeconds() + limits.seconds), limitedMemory (*this, limits.bytes),
      stack (stackSize), top (stack.data())
{
    lengthName = getName ("length");
    addLibrary();
}

// nextCheck starts at 0, so the first charge checks, and later ones do so about every 8192 steps.
// A program may thus pass its limit a little: after a check at 19,999,000 steps, the next comes
// beyond 20,007,192.
void Machine::checkLimits()
{
    static constexpr int stepsBetweenChecks = 8192;

    if (stepsTaken > maxSteps || getThreadSeconds() > deadline)
        fail ("Execution timed-out");

    nextCheck = stepsTaken + stepsBetweenChecks;
}

void Machine::fail (const std::string& message) const
{
    throw Error (line, message);
}

void Machine::run (std::string_view program)
{
    if (program.size() > maxProgramLength)
        fail ("The program is too long");

    call (*makeFunction (Parser (*this, program).parseProgram()), {}, top);
    // A later call from the host may fail before any statement runs, and then mustn't name the
    // program's last line.
    line = 0;
}

// Asking for an unknown name adds it for good, which takes memory and can fail. The pointer stays
// valid and shows later assignments.
const Value* Machine::findGlobal (std::string_view name)
{
    const auto* value = getGlobal (getName (name));
    return value->type == Value::Type::undeclared ? nullptr : value;
}

// Equal texts get the same pointer, so names can be compared by address, as with lengthName. The
// text is copied first because the map's key must outlive the caller's characters.
Name Machine::getName (std::string_view text)
{
    if (const auto known = names.find (text); known != names.end())
        return known->second;

    const auto* name = make<const std::string_view> (makeText (text).getText());
    return names[*name] = name;
}

// A global has one Value at a fixed place, made at the first mention and marked undeclared until
// something is assigned.
Value* Machine::getGlobal (Name name)
{
    auto*& value = globals[name];

    if (value == nullptr)
        value = make<Value> (Value::Type::undeclared);

    return value;
}

Value Machine::makeText (std::string_view first, std::string_view second)
{
    const auto length = first.size() + second.size();

    if (length > maxTextLength)
        fail ("A text is too long");

    auto* characters = static_cast<char*> (memory.allocate (length, 1));
    std::copy (second.begin(), second.end(), std::copy (first.begin(), first.end(), characters));
    return Value (std::string_view (characters, length));
}

// Keeps the environment of the running call, so the function still reaches that call's captured
// variables after it has returned.
Function* Machine::makeFunction (const FunctionCode* code)
{
    auto* function = make<Function> (memory);
    function->code = code;
    function->environment = frame.environment;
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

Value Machine::call (const Value& function, Arguments arguments)
{
    const auto* callee = function.as<Function>();

    if (callee == nullptr)
        fail ("This is not a function");

    spend (1 + arguments.size());
    auto* const first = top;

    for (const auto& argument : arguments)
        push (argument);

    return call (*callee, {}, first);
}

Value Machine::call (const Function& function, const Value& self, Value* arguments)
{
    // One of code, native and math must be set, as math is taken without a check. Without an
    // argument it gets undefined, thus NaN.
    const auto value = function.code != nullptr   ? callCode (function, self, arguments)
                     : function.native != nullptr ? function.native (*this, self, { arguments, top })
                     : Value (function.math (toNumber (arguments < top ? *arguments : Value())));
    top = arguments;
    return value;
}

Value Machine::callCode (const Function& function, const Value& self, Value* arguments)
{
    static constexpr int heightOfACall = 2;
    const auto& code = *function.code;
    const auto caller = frame;
    // The body's whole height counts before any of it runs. If that is 8, a recursive call adds
    // 10, so starting from depth 0, 300 nested calls just reach 3000 and one more fails.
    frame = { arguments, function.environment, self, caller.depth + heightOfACall + code.body->height };

    if (frame.depth > maxDepth)
        fail ("Too much recursion");

    // The arguments become the first locals. Those too many are dropped; all other locals start undefined.
    spend (std::size_t (code.localCount));
    // With two parameters and three locals, four arguments are cut to two and one undefined is
    // pushed. The pushes matter, because the places above may still hold values of earlier calls.
    top = arguments + std::min (top - arguments, std::ssize (code.parameters));

    while (top - arguments < code.localCount)
        push ({});

    if (code.capturedCount > 0)
        openEnvironment (code);

    // This has to follow openEnvironment(), as makeFunction() stores frame.environment. It comes
    // before the body, so functions can be called above their declaration.
    for (const auto& declaration : code.functions)
        declaration.variable->get (*this) = makeFunction (declaration.code);

    const auto completion = code.body->run (*this);
    frame = caller;
    // returned may still hold the value of an inner call, so it counts only if this body itself
    // ended with a return.
    return completion == Completion::returns ? returned : Value();
}

// A fresh environment for each call keeps the closures of different calls apart. It isn't on the
// stack, since closures can outlive the call. The former frame.environment becomes its outer one.
void Machine::openEnvironment (const FunctionCode& code)
{
    const auto count = std::size_t (code.capturedCount);
    auto* values = static_cast<Value*> (memory.allocate (count * sizeof (Value), alignof (Value)));
    std::uninitialized_value_construct_n (values, count);
    frame.environment = make<Environment> (Environment { frame.environment, values });

    // Captured parameters move in; the others are copied onto themselves.
    for (std::size_t i = 0; i < code.parameters.size(); ++i)
        code.parameters[i]->get (*this) = frame.locals[i];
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
    // In a text of blanks alone nothing is found, and min turns npos into the full length, so that
    // all of it goes.
    text.remove_prefix (std::min (text.find_first_not_of (blanks), text.size()));
    text = text.substr (0, text.find_last_not_of (blanks) + 1);

    if (text.empty())
        return 0.0;

    if (text.front() == '+')
        text.remove_prefix (1);

    double number = 0.0;
    const auto end = std::from_chars (text.data(), text.data() + text.size(), number);
    // The whole text must be used up: "12" gives 12, but "12px" stops at the p and gives NaN. A
    // number out of range gives NaN too.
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

    const auto number = value.number + 0.0;     // no -0
    const auto isPlain = number == 0.0 || (std::abs (number) >= 1.0e-6 && std::abs (number) < 1.0e21);
    // The longest plain form has a sign, "0.", five zeros and 17 digits, 25 characters in all.
    char characters[32];
    const auto end = std::to_chars (characters, std::end (characters), number,
                                    isPlain ? std::chars_format::fixed : std::chars_format::scientific);
    return makeText ({ characters, end.ptr }).getText();
}

//=========================================================================================================== members

// An index into a list of that size, or the size when there is no such item.
static std::size_t getIndex (const Value& key, std::size_t size)
{
    // The negated form catches NaN as well, and the range is checked before a cast that is
    // undefined for numbers that don't fit. Below, 2.5 is cut to 2, differs from the key and so
    // counts as missing.
    if (! (key.isNumber() && key.number >= 0.0 && key.number < double (size)))
        return size;

    const auto index = std::size_t (key.number);
    return double (index) == key.number ? index : size;
}

Value Machine::getMember (const Value& owner, Name name, std::uint32_t& hint)
{
    if (owner.isObject())
    {
        if (name == lengthName)
            if (const auto* array = owner.as<Array>())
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
    if (const auto* array = owner.as<Array>(); array != nullptr && key.isNumber())
    {
        const auto index = getIndex (key, array->items.size());
        return index < array->items.size() ? array->items[index] : Value();
    }

    if (owner.isText() && key.isNumber())
    {
        const auto index = getIndex (key, owner.length);
        return index < owner.length ? Value (owner.getText().substr (index, 1)) : Value();
    }

    // Other keys become names. A finite number as the key of a plain object makes a new text at
    // each access, which uses up memory.
    std::uint32_t hint = 0;
    return getMember (owner, getName (toText (key)), hint);
}

void Machine::setItem (const Value& owner, const Value& key, const Value& value)
{
    if (! owner.isObject())
        fail (std::string (toText (owner)) + " has no members");

    auto* array = owner.as<Array>();

    if (array != nullptr && key.isNumber())
    {
        // Writing past the end fills the gap: with one item, index 3 makes the length 4 and leaves
        // items 1 and 2 undefined. Negative numbers and fractions fail here.
        const auto index = toArraySize (key);

        if (index >= array->items.size())
            resize (*array, index + 1);

        array->items[index] = value;
        return;
    }

    const auto name = getName (toText (key));

    if (array != nullptr && name == lengthName)
        resize (*array, toArraySize (value));
    else
        owner.object->set (name, value);
}

std::size_t Machine::toArraySize (const Value& value) const
{
    static constexpr std::size_t tooMany = 1 << 24;
    // getIndex() returns the limit itself for whatever doesn't fit, so the greatest number that
    // passes is 16,777,215.
    const auto size = getIndex (value, tooMany);

    if (size == tooMany)
        fail ("An array can't have this length or index");

    return size;
}

void Machine::resize (Array& array, std::size_t size)
{
    // Growth alone is charged: going from 2 items to 10 costs 8 steps, from 10 to 2 none. The min
    // keeps the unsigned difference from wrapping.
    spend (size - std::min (size, array.items.size()));
    array.items.resize (size);
}

} // namespace qelt::script
