#pragma once
#include "lumen/script/Tree.h"
#include <deque>

namespace qelt::script
{

/** Follows the parser through blocks and functions, and works out which variable each name means and where its value
    will be. That has to wait for the end of the program: a name may be used before it is declared, and a function
    further down may yet capture a variable. */
class Scopes
{
public:
    /** Begins in the global scope. */
    explicit Scopes (Machine&);

    void openBlock()                                    { open (current->function); }
    void openFunction (FunctionCode& function)          { open (&function); }
    void close()                                        { current = current->outer; }

    /** The innermost one; null outside of all. */
    const FunctionCode* getFunction() const             { return current->function; }

    enum class Reach { block, function };               // that of let and const, that of var
    void declare (Name, Reach);

    /** Notes that the address is to say what the name means here. */
    void use (Name name, Address& address)              { uses.push_back ({ name, current, &address }); }

    /** Fills in all those addresses. A name that nothing declares is a global. */
    void resolve();

private:
    struct Declared
    {
        FunctionCode* owner;
        Address address;        // seen from its owner
    };

    struct Scope
    {
        Scope* outer;
        FunctionCode* function;
        std::unordered_map<Name, Declared> variables;
    };

    struct Use
    {
        Name name;
        Scope* scope;
        Address* address;
    };

    void open (FunctionCode* function)                  { current = &scopes.emplace_back (Scope { current, function }); }
    static Declared* find (const Use&);

    Machine& machine;
    std::deque<Scope> scopes;   // all, also those that are closed
    Scope* current = nullptr;
    std::vector<Use> uses;
};

} // namespace qelt::script
