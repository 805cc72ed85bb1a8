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

    /** The innermost function, or null at the top level. */
    const FunctionCode* getFunction() const             { return current->function; }

    enum class Reach { block, function };               // block for let and const, function for var
    void declare (Name, Reach);

    /** Notes a use of the name in the current scope; resolve fills in the address. */
    void use (Name name, Address& address)              { uses.push_back ({ name, current, &address }); }

    /** Fills in the addresses of all uses. A name that nothing declares is a global. */
    void resolve();

private:
    struct Declared
    {
        FunctionCode* owner;
        Address address;        // as seen from the function that owns the variable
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

    void open (FunctionCode* function)    { current = &scopes.emplace_back (Scope { current, function }); }
    static Declared* find (const Use&);

    Machine& machine;
    std::deque<Scope> scopes;   // all, also those that are closed
    Scope* current = nullptr;
    std::vector<Use> uses;
};

} // namespace qelt::script
