#pragma once
#include "lumen/script/Tree.h"
#include <deque>

namespace qelt::script
{

/** Reads a program into a tree in the machine's memory. */
class Parser
{
public:
    Parser (Machine&, std::string_view program);

    const FunctionCode* parseProgram();

private:
    struct Token
    {
        enum class Kind { end, number, text, name, sign };

        bool is (std::string_view s) const      { return kind >= Kind::name && characters == s; }

        Kind kind;
        std::string_view characters;        // a text's are unescaped
        double number;
        int line;
        bool startsLine;
    };

    /** What braces or a function enclose. */
    struct Scope
    {
        Scope (Scope* o, FunctionCode* f) : outer (o), function (f) {}

        Scope* outer;
        FunctionCode* function;         // null outside of all
        std::vector<VariableInfo*> variables;
    };

    /** Keeps the parser's own recursion within bounds. */
    struct Nesting
    {
        explicit Nesting (Parser&);
        ~Nesting()      { --parser.nesting; }

        Parser& parser;
    };

    void readTokens (std::string_view program);
    std::string_view readText (std::string_view program, std::size_t& next);
    void findVariables();

    const Token& peek (std::size_t ahead = 0) const     { return tokens[std::min (position + ahead, tokens.size() - 1)]; }
    const Token& take()                                 { return tokens[position + 1 < tokens.size() ? position++ : position]; }
    bool takeIf (std::string_view characters);
    void expect (std::string_view characters);
    Name takeName();
    void endStatement();
    [[noreturn]] void failAt (const Token&, const std::string& message);

    void openScope (FunctionCode* function)             { scope = &scopes.emplace_back (scope, function); }
    void closeScope()                                   { scope = scope->outer; }
    Scope& getFunctionScope();
    VariableInfo* declare (Name, Scope&);
    Variable* makeVariable (Name);

    /** Gives a statement its line and its cost. */
    template <typename Parse>
    const Statement* finish (Parse parse);

    const Statement* parseStatement();
    Statement* parseStatementBody();
    Statement* parseBlock();
    Statement* parseFor();
    Statement* parseVariables();
    const FunctionCode* parseFunction (bool isArrow);

    const Expression* parseExpression();
    const Expression* parseAssignment();
    const Expression* parseBinary (int lowestPrecedence);
    const Expression* parseUnary();
    const Expression* parsePostfix();
    const Expression* parsePrimary();
    List<Expression> parseList (std::string_view end);
    bool isArrowFunction() const;
    const Target* asTarget (const Expression*);

    /** A node of the tree from its parts. */
    template <typename T, typename... Parts>
    T* make (const Parts&... parts);

    template <template <Operator> typename Node, typename... Parts>
    const Expression* makeOperation (Operator, const Parts&... parts);

    /** A copy in the machine's memory. */
    template <typename T>
    std::span<const T> keep (const std::vector<T>&);

    Machine& machine;
    std::vector<Token> tokens;
    std::size_t position = 0;
    int nesting = 0;
    std::size_t uncharged = 0;                              // expressions that no statement has in its cost yet

    std::deque<Scope> scopes;                               // all, also those that have ended
    Scope* scope = nullptr;
    std::vector<std::pair<Variable*, Scope*>> uses;         // of variables, to be found when all are declared
    std::vector<FunctionCode::Declaration> functions;       // declared in the function that is being read
};

} // namespace qelt::script
