#pragma once
#include "lumen/script/Tree.h"

namespace qelt::script
{

/** An expression as a statement. Declarations of variables become assignments. */
struct Evaluation final : Statement
{
    explicit Evaluation (const Expression* e) : expression (e) {}

    Completion execute (Machine& m) const override
    {
        expression->evaluate (m);
        return Completion::normal;
    }

    const Expression* const expression;
};

/** { ... }. An empty block also stands for any statement that does nothing. */
struct Block final : Statement
{
    explicit Block (List<Statement> s = {}) : statements (s) {}

    Completion execute (Machine& m) const override
    {
        for (const auto* statement : statements)
            if (const auto completion = statement->run (m); completion != Completion::normal)
                return completion;

        return Completion::normal;
    }

    const List<Statement> statements;
};

struct If final : Statement
{
    If (const Expression* c, const Statement* a, const Statement* b) : condition (c), yes (a), no (b) {}

    Completion execute (Machine& m) const override
    {
        if (condition->isTrue (m))
            return yes->run (m);

        return no != nullptr ? no->run (m) : Completion::normal;
    }

    const Expression* const condition;
    const Statement* const yes;
    const Statement* const no;          // or null
};

/** for, while and do. The parts that a loop doesn't have are null. */
struct Loop final : Statement
{
    enum class Tests { first, last };

    Loop (const Statement* s, const Expression* c, const Expression* u, const Statement* b, Tests t)
        : start (s), condition (c), update (u), body (b), tests (t) {}

    Completion execute (Machine& m) const override
    {
        if (start != nullptr)
            start->run (m);

        if (tests == Tests::first && ! goesOn (m))
            return Completion::normal;

        do
        {
            const auto completion = body->run (m);

            if (completion == Completion::returns)
                return completion;

            if (completion == Completion::breaks)
                break;

            // Each round evaluates the loop's own expressions anew.
            m.line = line;
            m.spend (cost);

            if (update != nullptr)
                update->evaluate (m);
        }
        while (goesOn (m));

        return Completion::normal;
    }

    bool goesOn (Machine& m) const      { return condition == nullptr || condition->isTrue (m); }

    const Statement* const start;
    const Expression* const condition;
    const Expression* const update;
    const Statement* const body;
    const Tests tests;
};

/** break and continue */
struct Jump final : Statement
{
    explicit Jump (Completion c) : completion (c) {}
    Completion execute (Machine&) const override        { return completion; }

    const Completion completion;
};

struct Return final : Statement
{
    explicit Return (const Expression* v) : value (v) {}

    Completion execute (Machine& m) const override
    {
        m.returned = value->evaluate (m);
        return Completion::returns;
    }

    const Expression* const value;
};

/** throw. There is no catch, so it ends the program, with the value as the error message. */
struct Throw final : Statement
{
    explicit Throw (const Expression* v) : value (v) {}
    Completion execute (Machine& m) const override      { m.fail (std::string (m.toText (value->evaluate (m)))); }

    const Expression* const value;
};

} // namespace qelt::script
