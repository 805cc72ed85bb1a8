#pragma once
#include "lumen/script/Tokens.h"
#include "lumen/script/Tree.h"
#include <algorithm>
#include <memory>

namespace qelt::script
{

/** Makes nodes in the machine's memory and keeps the figures that its limits rest on: each node's height, and each
    statement's cost. */
class TreeBuilder
{
public:
    TreeBuilder (Machine& m, const Tokens& t) : machine (m), tokens (t) {}

    template <typename T, typename... Parts>
    T* make (const Parts&... parts)
    {
        auto* node = machine.make<T> (parts...);
        node->height = 1 + std::max ({ 0, getHeight (parts)... });

        // A long sum is high, too: each + is a level.
        if (node->height > maxHeight)
            tokens.fail ("This is too long or too deeply nested");

        if constexpr (std::derived_from<T, Expression>)
            ++unchargedExpressions;

        return node;
    }

    /** Calls `parse` to read a statement, and sets the statement's cost from the expressions made meanwhile. The
        expressions of nested statements don't count. */
    template <typename Parse>
    const Statement* makeStatement (Parse parse)
    {
        const auto line = tokens.peek().line;
        const auto ofOuterStatement = std::exchange (unchargedExpressions, 0);
        Statement* statement = parse();
        statement->line = line;
        statement->cost = 1 + std::exchange (unchargedExpressions, ofOuterStatement);
        return statement;
    }

    /** Copies a list into the machine's memory, where it lasts as long as the tree. */
    template <typename T>
    std::span<const T> keep (const std::vector<T>& items)
    {
        auto* copy = static_cast<T*> (machine.getMemory().allocate (items.size() * sizeof (T), alignof (T)));
        std::uninitialized_copy (items.begin(), items.end(), copy);
        return { copy, items.size() };
    }

private:
    static constexpr int maxHeight = 500;

    /** The height of a node, or the greatest one in a list of nodes. 0 for null and for any other part of a node. */
    template <typename Part>
    static int getHeight (const Part& part)
    {
        int height = 0;

        if constexpr (std::convertible_to<Part, const Node*>)
        {
            if (const Node* node = part)
                height = node->height;
        }
        else if constexpr (std::same_as<Part, List<Expression>> || std::same_as<Part, List<Statement>>)
        {
            for (const auto* node : part)
                height = std::max (height, node->height);
        }

        return height;
    }

    Machine& machine;
    const Tokens& tokens;
    std::size_t unchargedExpressions = 0;
};

} // namespace qelt::script
