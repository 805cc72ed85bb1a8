/*
 * Provides what a program can use without defining it: the Math object, the methods of arrays and
 * a few global names. Machine's constructor calls addLibrary(), so all of it is there before a
 * program runs. Functions of one number are stored as plain MathFunctions. The others get the
 * machine, their this and their arguments, and convert the arguments themselves where they need
 * numbers. Methods that call back into the program go through callForItems().
 */
#include "lumen/script/Machine.h"
#include <algorithm>
#include <cmath>
#include <functional>
#include <numbers>
#include <random>

namespace qelt::script
{

// A missing argument counts as NaN, just as undefined does, so Math.pow (2) gives NaN instead of
// failing.
static double getNumber (Machine& m, Arguments arguments, std::size_t index)
{
    return index < arguments.size() ? m.toNumber (arguments[index]) : NAN;
}

// The array that a method is called on.
static std::pmr::vector<Value>& getItems (Machine& m, const Value& self)
{
    auto* array = self.as<Array>();

    if (array == nullptr)
        m.fail ("This is not an array");

    return array->items;
}

/** Math.min and Math.max. One argument that is not a number makes the result so. */
template <typename IsBetter>
static Value findBest (Machine& m, Arguments arguments, double best)
{
    // Once best is NaN, no comparison with it is true, so later numbers can't replace it: max (1,
    // NaN, 5) goes from -Infinity to 1, then to NaN, and stays there. Without arguments the
    // starting value comes back.
    for (const auto& value : arguments)
        if (const auto number = m.toNumber (value); std::isnan (number) || IsBetter() (number, best))
            best = number;

    return best;
}

static void addMath (Machine& m, Object& math)
{
    // Call can run these without the stack, as they take and give one double; what needs more
    // arguments is added below as a native function. round moves halves up, so -2.5 gives floor
    // (-2.0) = -2, and sign hands back 0 and NaN as they are.
    static constexpr struct { const char* name; MathFunction function; } functions[]
    {
        { "abs",       [] (double x) { return std::abs (x); } },
        { "sign",      [] (double x) { return x > 0.0 ? 1.0 : x < 0.0 ? -1.0 : x; } },
        { "floor",     [] (double x) { return std::floor (x); } },
        { "ceil",      [] (double x) { return std::ceil (x); } },
        { "round",     [] (double x) { return std::floor (x + 0.5); } },
        { "trunc",     [] (double x) { return std::trunc (x); } },
        { "sqr",       [] (double x) { return x * x; } },
        { "sqrt",      [] (double x) { return std::sqrt (x); } },
        { "cbrt",      [] (double x) { return std::cbrt (x); } },
        { "exp",       [] (double x) { return std::exp (x); } },
        { "log",       [] (double x) { return std::log (x); } },
        { "log10",     [] (double x) { return std::log10 (x); } },
        { "log2",      [] (double x) { return std::log2 (x); } },
        { "sin",       [] (double x) { return std::sin (x); } },
        { "cos",       [] (double x) { return std::cos (x); } },
        { "tan",       [] (double x) { return std::tan (x); } },
        { "asin",      [] (double x) { return std::asin (x); } },
        { "acos",      [] (double x) { return std::acos (x); } },
        { "atan",      [] (double x) { return std::atan (x); } },
        { "sinh",      [] (double x) { return std::sinh (x); } },
        { "cosh",      [] (double x) { return std::cosh (x); } },
        { "tanh",      [] (double x) { return std::tanh (x); } },
        { "asinh",     [] (double x) { return std::asinh (x); } },
        { "acosh",     [] (double x) { return std::acosh (x); } },
        { "atanh",     [] (double x) { return std::atanh (x); } },
        { "toDegrees", [] (double x) { return x * 180.0 / std::numbers::pi; } },
        { "toRadians", [] (double x) { return x * std::numbers::pi / 180.0; } },
    };
    for (const auto& f : functions)
        m.addMethod (math, f.name, f.function);

    static constexpr struct { const char* name; double value; } constants[]
    {
        { "PI", std::numbers::pi },         { "E", std::numbers::e },
        { "SQRT2", std::numbers::sqrt2 },   { "SQRT1_2", 0.5 * std::numbers::sqrt2 },
        { "LN2", std::numbers::ln2 },       { "LN10", std::numbers::ln10 },
        { "LOG2E", std::numbers::log2e },   { "LOG10E", std::numbers::log10e },
    };
    for (const auto& c : constants)
        math.set (m.getName (c.name), c.value);

    m.addMethod (math, "pow", [] (Machine& machine, const Value&, Arguments a) -> Value
    {
        return std::pow (getNumber (machine, a, 0), getNumber (machine, a, 1));
    });
    m.addMethod (math, "atan2", [] (Machine& machine, const Value&, Arguments a) -> Value
    {
        return std::atan2 (getNumber (machine, a, 0), getNumber (machine, a, 1));
    });
    // Holds a value between two bounds: range (12, 0, 10) is min (max (12, 0), 10) = 10. std::max
    // and std::min return their first operand when the comparison is false, so a NaN value stays
    // NaN and a missing bound doesn't limit. Swapping operands would change that.
    m.addMethod (math, "range", [] (Machine& machine, const Value&, Arguments a) -> Value
    {
        return std::min (std::max (getNumber (machine, a, 0), getNumber (machine, a, 1)), getNumber (machine, a, 2));
    });
    m.addMethod (math, "hypot", [] (Machine& machine, const Value&, Arguments a) -> Value
    {
        double sum = 0.0;
        for (const auto& value : a)
            sum += machine.toNumber (value) * machine.toNumber (value);
        return std::sqrt (sum);
    });
    m.addMethod (math, "min", [] (Machine& machine, const Value&, Arguments a) -> Value
    {
        return findBest<std::less<>> (machine, a, INFINITY);
    });
    m.addMethod (math, "max", [] (Machine& machine, const Value&, Arguments a) -> Value
    {
        return findBest<std::greater<>> (machine, a, -INFINITY);
    });
    m.addMethod (math, "random", [] (Machine&, const Value&, Arguments) -> Value
    {
        // The thread has one generator, seeded at its first use and shared by all machines that
        // run there. Results start at 0 and stay below 1.
        static thread_local std::mt19937 generator { std::random_device()() };
        return std::uniform_real_distribution<double>() (generator);
    });
}

/** Calls the first argument with each item and its index. It may change the array meanwhile. */
template <typename TakeResult>
static void callForItems (Machine& m, const Value& self, Arguments arguments, TakeResult takeResult)
{
    const auto& items = getItems (m, self);
    const auto function = arguments.empty() ? Value() : arguments[0];

    // The count is taken once, but the size is read again each round: items added meanwhile aren't
    // visited, and a shrinking array ends the loop early. With three items and a function that
    // pops one each time, there are two calls.
    for (std::size_t i = 0, count = items.size(); i < std::min (count, items.size()); ++i)
    {
        const Value itemAndIndex[] { items[i], double (i) };
        takeResult (m.call (function, itemAndIndex));
    }
}

static void addArrayMethods (Machine& m, Object& methods)
{
    m.addMethod (methods, "push", [] (Machine& machine, const Value& self, Arguments a) -> Value
    {
        auto& items = getItems (machine, self);
        items.insert (items.end(), a.begin(), a.end());
        return double (items.size());
    });
    m.addMethod (methods, "pop", [] (Machine& machine, const Value& self, Arguments) -> Value
    {
        auto& items = getItems (machine, self);

        if (items.empty())
            return {};

        const auto last = items.back();
        items.pop_back();
        return last;
    });
    m.addMethod (methods, "slice", [] (Machine& machine, const Value& self, Arguments a) -> Value
    {
        const auto& items = getItems (machine, self);
        const auto size = double (items.size());

        // Negative positions count from the end.
        const auto getPosition = [&] (std::size_t index, double otherwise)
        {
            // An explicit undefined counts as not given, so slice (1, undefined) runs to the end.
            const auto isGiven = index < a.size() && a[index].type != Value::Type::undefined;
            const auto position = isGiven ? std::trunc (machine.toNumber (a[index])) : otherwise;
            // NaN is replaced before the cast, which has no defined result for it. The clamp
            // brings infinities and far positions back into the array.
            return std::ptrdiff_t (
                std::isnan (position) ? 0.0 : std::clamp (position < 0.0 ? size + position : position, 0.0, size));
        };

        // An end before the start gives an empty part and not a reversed range. With five items,
        // slice (-3, -1) becomes 2 and 4, which copies items 2 and 3.
        const auto start = getPosition (0, 0.0), end = std::max (start, getPosition (1, size));
        auto* part = machine.makeArray();
        machine.spend (std::size_t (end - start));
        part->items.assign (items.begin() + start, items.begin() + end);
        return part;
    });
    m.addMethod (methods, "map", [] (Machine& machine, const Value& self, Arguments a) -> Value
    {
        auto* results = machine.makeArray();
        callForItems (machine, self, a, [results] (const Value& result) { results->items.push_back (result); });
        return results;
    });
    m.addMethod (methods, "forEach", [] (Machine& machine, const Value& self, Arguments a) -> Value
    {
        callForItems (machine, self, a, [] (const Value&) {});
        return {};
    });
}

void Machine::addLibrary()
{
    // Setting this takes away the undeclared mark, so that reading the name gives a value instead
    // of a failure.
    setGlobal ("undefined", {});
    setGlobal ("NaN", NAN);
    setGlobal ("Infinity", INFINITY);

    auto* math = makeObject();
    addMath (*this, *math);
    setGlobal ("Math", math);

    // makeArray() hands this object to the arrays it makes, so it has to be in place before the
    // first of them.
    arrayMethods = makeObject();
    addArrayMethods (*this, *arrayMethods);

    setGlobal ("Array", makeFunction ([] (Machine& machine, const Value&, Arguments a) -> Value
    {
        auto* array = machine.makeArray();

        // A single number is a length: Array (3) has three undefined items, while Array (3, 4)
        // holds 3 and 4. Going through setItem() brings its checks and charges, so Array (1.5)
        // fails.
        if (a.size() == 1 && a[0].isNumber())
            machine.setItem (array, Value (std::string_view ("length")), a[0]);
        else
            array->items.assign (a.begin(), a.end());

        return array;
    }));
    // The argument is converted first, so isNaN ("x") and isNaN () are true, while isNaN ("5") is
    // false.
    setGlobal ("isNaN", makeFunction ([] (Machine& machine, const Value&, Arguments a) -> Value
    {
        return Value (std::isnan (getNumber (machine, a, 0)));
    }));
    setGlobal ("isFinite", makeFunction ([] (Machine& machine, const Value&, Arguments a) -> Value
    {
        return Value (std::isfinite (getNumber (machine, a, 0)));
    }));
}

} // namespace qelt::script
