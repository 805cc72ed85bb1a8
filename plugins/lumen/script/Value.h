#pragma once
#include <concepts>
#include <cstdint>
#include <memory_resource>
#include <span>
#include <string_view>
#include <vector>

namespace qelt::script
{

class Machine;
struct FunctionCode;
struct Object;

/** A property's name. Equal names have the same address; Machine::getName gives it. */
using Name = const std::string_view*;

/** What a variable holds. Texts and objects belong to the machine. */
struct Value
{
    enum class Type : std::uint8_t
    {
        undeclared,     // a global that nothing has been assigned to yet
        undefined, null, boolean, number, text, object
    };

    Value() : number (0.0) {}
    explicit Value (Type withoutContent) : type (withoutContent), number (0.0) {}
    Value (double n) : type (Type::number), number (n) {}
    Value (Object* o) : type (Type::object), object (o) {}
    explicit Value (std::same_as<bool> auto b) : type (Type::boolean), boolean (b) {}
    explicit Value (std::string_view text)
        : type (Type::text), length (std::uint32_t (text.size())), characters (text.data()) {}

    bool isNumber() const               { return type == Type::number; }
    bool isText() const                 { return type == Type::text; }
    bool isObject() const               { return type == Type::object; }

    /** Undefined or null. */
    bool isNothing() const              { return type <= Type::null; }

    std::string_view getText() const    { return { characters, length }; }

    /** The Array, Function or other object that the value holds; null if it holds no T. */
    template <typename T>
    T* as() const;

    Type type = Type::undefined;
    std::uint32_t length = 0;           // of a text
    union
    {
        double number;
        bool boolean;
        const char* characters;
        Object* object;
    };
};

/** An object with its properties, in their order. A property that it lacks is looked up in its prototype. */
struct Object
{
    enum class Kind : std::uint8_t { plain, array, function, host };     // host: one class of the machine's user

    struct Property
    {
        Name name;
        Value value;
    };

    explicit Object (std::pmr::memory_resource& memory, Kind k = Kind::plain, Object* p = nullptr)
        : kind (k), prototype (p), properties (&memory) {}

    /** Looks a property up. The hint caches the position at which the caller last found this name. */
    Value* find (Name name, std::uint32_t& hint)
    {
        for (auto* owner = this; owner != nullptr; owner = owner->prototype)
        {
            auto& all = owner->properties;

            if (hint < all.size() && all[hint].name == name)
                return &all[hint].value;

            for (std::uint32_t i = 0; i < all.size(); ++i)
            {
                if (all[i].name == name)
                {
                    hint = i;
                    return &all[i].value;
                }
            }
        }

        return nullptr;
    }

    void set (Name name, const Value& value)
    {
        for (auto& property : properties)
        {
            if (property.name == name)
            {
                property.value = value;
                return;
            }
        }

        properties.push_back ({ name, value });
    }

    const Kind kind;
    Object* const prototype;
    std::pmr::vector<Property> properties;
};

template <typename T>
T* Value::as() const
{
    return isObject() && object->kind == T::ownKind ? static_cast<T*> (object) : nullptr;
}

struct Array : Object
{
    static constexpr auto ownKind = Kind::array;

    Array (std::pmr::memory_resource& memory, Object* methods) : Object (memory, ownKind, methods), items (&memory) {}

    std::pmr::vector<Value> items;
};

/** Holds those variables of a call that nested functions capture. */
struct Environment
{
    Environment* outer;
    Value* values;
};

using Arguments = std::span<const Value>;
using NativeFunction = Value (*) (Machine&, const Value& self, Arguments);
using MathFunction = double (*) (double);

/** A function. Exactly one of code, native and math is set. */
struct Function : Object
{
    static constexpr auto ownKind = Kind::function;

    explicit Function (std::pmr::memory_resource& memory) : Object (memory, ownKind) {}

    const FunctionCode* code = nullptr;
    Environment* environment = nullptr;     // the environment in which the function was defined
    NativeFunction native = nullptr;
    MathFunction math = nullptr;
};

} // namespace qelt::script
