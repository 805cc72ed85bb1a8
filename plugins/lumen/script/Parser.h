#pragma once
#include "lumen/script/Expressions.h"
#include "lumen/script/Scopes.h"
#include "lumen/script/TreeBuilder.h"

namespace qelt::script
{

/** Reads a program into a tree in the machine's memory, by recursive descent: one function for each rule of the
    grammar. Throws an Error at the first mistake. */
class Parser
{
public:
    Parser (Machine& m, std::string_view program) : machine (m), tokens (program), scopes (m), tree (m, tokens) {}

    const FunctionCode* parseProgram();

private:
    /** Counts the depth of recursion and fails when it is too deep, which protects the host's stack. Every cycle of the
        grammar's rules passes through a Nesting. */
    struct Nesting
    {
        static constexpr int deepest = 400;

        explicit Nesting (Parser& p) : parser (p)
        {
            if (++parser.nesting > deepest)
                parser.tokens.fail ("This is too deeply nested");
        }

        ~Nesting()      { --parser.nesting; }

        Parser& parser;
    };

    /** The state of the function that is being parsed. */
    struct FunctionState
    {
        std::vector<FunctionCode::Declaration> functions;
        int openLoops = 0;
    };

    /** Reads items with commas between them, up to a closing sign and past it. */
    template <typename ParseItem>
    void parseItems (std::string_view closing, ParseItem parseItem)
    {
        while (! tokens.takeIf (closing))
        {
            parseItem();

            if (! tokens.peek().is (closing))
                tokens.expect (",");
        }
    }

    // ParseStatements.cpp
    const Statement* parseStatement();
    Statement* parseBareStatement();
    Statement* parseBlock();
    Statement* parseIf();
    Statement* parseFor();
    Statement* parseWhile();
    Statement* parseDo();
    Statement* parseSimpleStatement();
    Statement* parseVariables();
    Statement* parseReturn();
    Statement* parseJump();
    Statement* parseFunctionDeclaration();
    const Statement* parseLoopBody();
    const Expression* parseCondition();
    const FunctionCode* parseFunction (bool isArrow);
    const Address* parseDeclaredName();
    Name parseName();

    // ParseExpressions.cpp, from the loosest binding to the tightest
    const Expression* parseExpression();
    const Expression* parseAssignment();
    const Expression* parseBinary (int lowestPrecedence);
    const Expression* parseUnary();
    const Expression* parsePostfix();
    const Expression* parsePrimary();
    const Expression* parseObject();
    const Call* parseCall (const Expression* function);
    List<Expression> parseList (std::string_view closing);
    bool isAtArrowFunction() const;
    const Target* asTarget (const Expression*) const;
    const Expression* makeStep (const Expression* target, bool upwards, Update::Gives);
    const Variable* makeVariable (Name);

    Machine& machine;
    Tokens tokens;
    Scopes scopes;
    TreeBuilder tree;
    FunctionState current;
    int nesting = 0;
};

} // namespace qelt::script
