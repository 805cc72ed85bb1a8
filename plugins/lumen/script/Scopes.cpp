#include "lumen/script/Scopes.h"

namespace qelt::script
{

Scopes::Scopes (Machine& m) : machine (m)
{
    open (nullptr);
}

void Scopes::declare (Name name, Reach reach)
{
    auto* scope = current;

    while (reach == Reach::function && scope->outer != nullptr && scope->outer->function == scope->function)
        scope = scope->outer;

    if (scope->variables.contains (name))
        return;

    Address address;

    if (scope->function != nullptr)
    {
        address.kind = Address::Kind::stack;
        address.slot = scope->function->localCount++;
    }
    else
    {
        // A variable of a block outside of all functions is a global that has no name.
        address.global = scope->outer == nullptr ? machine.getGlobal (name) : machine.make<Value>();

        if (address.global->type == Value::Type::undeclared)
            *address.global = {};
    }

    scope->variables[name] = { scope->function, address };
}

Scopes::Declared* Scopes::find (const Use& use)
{
    for (auto* scope = use.scope; scope != nullptr; scope = scope->outer)
        if (const auto found = scope->variables.find (use.name); found != scope->variables.end())
            return &found->second;

    return nullptr;
}

void Scopes::resolve()
{
    // A variable that an inner function uses must outlive the call of its own: it moves off the stack.
    for (const auto& use : uses)
    {
        auto* variable = find (use);

        if (variable != nullptr && variable->address.kind == Address::Kind::stack
            && variable->owner != use.scope->function)
            variable->address = { .kind = Address::Kind::captured, .slot = variable->owner->capturedCount++ };
    }

    // Only now is it known which functions have an environment.
    for (const auto& use : uses)
    {
        const auto* variable = find (use);
        auto& address = *use.address;
        address = variable != nullptr ? variable->address : Address { .global = machine.getGlobal (use.name) };

        if (address.kind == Address::Kind::captured)
            for (const auto* function = use.scope->function; function != variable->owner; function = function->outer)
                address.environmentsOut += function->capturedCount > 0 ? 1 : 0;
    }
}

} // namespace qelt::script
