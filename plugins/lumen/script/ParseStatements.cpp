/*
 * Reads the statements of a script from its tokens and builds a tree of them by recursive descent.
 * parseProgram loops over parseStatement, which goes through parseBareStatement to the method for
 * the kind at hand, and that comes back to parseStatement for the statements inside. Names go to
 * scopes, where blocks and functions open and close. The declared functions and the number of open
 * loops are kept in current, which parseFunction puts aside while it reads a function.
 */
#include "lumen/script/Operators.h"
#include "lumen/script/Parser.h"
#include "lumen/script/Statements.h"

namespace qelt::script
{

static bool startsVariables (const Token& token)  { return token.is ("var") || token.is ("let") || token.is ("const"); }
// Only looks and takes nothing. A line break ends a statement as well as a semicolon, so a = 1 and
// b = 2 may stand on two lines without one, but not on the same line.
static bool endsStatement (const Token& token)      { return token.is (";") || token.is ("}") || token.startsLine; }

const FunctionCode* Parser::parseProgram()
{
    std::vector<const Statement*> statements;

    while (tokens.peek().kind != Token::Kind::end)
        statements.push_back (parseStatement());

    auto* program = machine.make<FunctionCode>();
    program->body = tree.make<Block> (tree.keep (statements));
    program->functions = tree.keep (current.functions);
    // Has to wait for the last statement, as a function may use a name that is declared further
    // down.
    scopes.resolve();
    return program;
}

const Statement* Parser::parseStatement()
{
    const Nesting guard (*this);
    return tree.makeStatement ([this] { return parseBareStatement(); });
}

Statement* Parser::parseBareStatement()
{
    if (tokens.takeIf (";"))            return tree.make<Block>();
    if (tokens.takeIf ("{"))            return parseBlock();
    if (tokens.takeIf ("if"))           return parseIf();
    if (tokens.takeIf ("for"))          return parseFor();
    if (tokens.takeIf ("while"))        return parseWhile();
    if (tokens.takeIf ("do"))           return parseDo();
    if (tokens.takeIf ("function"))     return parseFunctionDeclaration();

    auto* statement = parseSimpleStatement();

    // A closing brace is left in place, since parseBlock needs it to find its own end. The kinds
    // above have returned already and need no semicolon.
    if (! endsStatement (tokens.peek()))
        tokens.failExpecting (";");

    tokens.takeIf (";");
    return statement;
}

//================================================================================ statements with others inside of them
// The first word or sign of each has been taken.

Statement* Parser::parseBlock()
{
    std::vector<const Statement*> statements;
    scopes.openBlock();

    // Stops at the end of the program too, so that a missing brace is reported by expect below.
    while (! tokens.peek().is ("}") && tokens.peek().kind != Token::Kind::end)
        statements.push_back (parseStatement());

    tokens.expect ("}");
    scopes.close();
    return tree.make<Block> (tree.keep (statements));
}

Statement* Parser::parseIf()
{
    const auto* condition = parseCondition();
    const auto* yes = parseStatement();
    // An else goes to the nearest if: in if (a) if (b) x; else y; the inner call meets the else
    // first and takes it.
    const auto* no = tokens.takeIf ("else") ? parseStatement() : nullptr;
    return tree.make<If> (condition, yes, no);
}

Statement* Parser::parseFor()
{
    const auto parseStart = [this]() -> Statement*
    {
        return startsVariables (tokens.peek()) ? parseVariables() : tree.make<Evaluation> (parseExpression());
    };

    scopes.openBlock();
    tokens.expect ("(");
    const auto* start = tokens.peek().is (";") ? nullptr : tree.makeStatement (parseStart);
    tokens.expect (";");
    const auto* condition = tokens.peek().is (";") ? nullptr : parseExpression();
    tokens.expect (";");
    const auto* update = tokens.peek().is (")") ? nullptr : parseExpression();
    tokens.expect (")");
    const auto* body = parseLoopBody();
    scopes.close();
    return tree.make<Loop> (start, condition, update, body, Loop::Tests::first);
}

Statement* Parser::parseWhile()
{
    const auto* condition = parseCondition();
    return tree.make<Loop> (nullptr, condition, nullptr, parseLoopBody(), Loop::Tests::first);
}

Statement* Parser::parseDo()
{
    const auto* body = parseLoopBody();
    tokens.expect ("while");
    const auto* condition = parseCondition();
    tokens.takeIf (";");
    return tree.make<Loop> (nullptr, condition, nullptr, body, Loop::Tests::last);
}

const Expression* Parser::parseCondition()
{
    tokens.expect ("(");
    const auto* condition = parseExpression();
    tokens.expect (")");
    return condition;
}

const Statement* Parser::parseLoopBody()
{
    // Counts just while the body is read, which lets parseJump refuse a break or continue outside
    // of a loop.
    ++current.openLoops;
    const auto* body = parseStatement();
    --current.openLoops;
    return body;
}

//============================================================================= statements that end with a semicolon

Statement* Parser::parseSimpleStatement()
{
    const auto& first = tokens.peek();

    if (startsVariables (first))                        return parseVariables();
    if (first.is ("return"))                            return parseReturn();
    if (first.is ("break") || first.is ("continue"))    return parseJump();
    if (tokens.takeIf ("throw"))                        return tree.make<Throw> (parseExpression());

    return tree.make<Evaluation> (parseExpression());
}

Statement* Parser::parseVariables()
{
    const auto reach = tokens.take().is ("var") ? Scopes::Reach::function : Scopes::Reach::block;
    const Expression* assignments = nullptr;

    do
    {
        const auto name = parseName();
        scopes.declare (name, reach);
        const auto hasValue = tokens.takeIf ("=");

        // A var keeps its value when a loop comes by again; a let begins anew.
        if (hasValue || reach == Scopes::Reach::block)
        {
            // A let without a value gets a default Value. So let a = 1, b; becomes two assignments
            // joined by one Comma, while var a; makes none and ends as an empty Block.
            const auto* value = hasValue ? parseAssignment() : tree.make<Constant> (Value());
            const Expression* assignment = tree.make<Assignment> (makeVariable (name), value);
            assignments = assignments != nullptr ? tree.make<Comma> (assignments, assignment) : assignment;
        }
    }
    while (tokens.takeIf (","));

    if (assignments == nullptr)
        return tree.make<Block>();

    return tree.make<Evaluation> (assignments);
}

Statement* Parser::parseReturn()
{
    if (scopes.getFunction() == nullptr)
        tokens.fail ("return stands outside of a function");

    tokens.take();
    // A line break after return ends it, so an expression on the next line is a statement of its
    // own.
    return tree.make<Return> (endsStatement (tokens.peek()) ? tree.make<Constant> (Value()) : parseExpression());
}

Statement* Parser::parseJump()
{
    if (current.openLoops == 0)
        tokens.fail (std::string (tokens.peek().characters) + " stands outside of a loop");

    return tree.make<Jump> (tokens.take().is ("break") ? Completion::breaks : Completion::continues);
}

//========================================================================================================== functions

Statement* Parser::parseFunctionDeclaration()
{
    const auto* variable = parseDeclaredName();
    const auto* code = parseFunction (false);
    current.functions.push_back ({ variable, code });
    return tree.make<Block>();
}

/** From the parameters on. */
const FunctionCode* Parser::parseFunction (bool isArrow)
{
    auto* code = machine.make<FunctionCode>();
    code->outer = scopes.getFunction();
    scopes.openFunction (*code);
    // A function starts with a fresh state, so a break in it is refused even if the function
    // itself stands in a loop.
    auto outerState = std::exchange (current, {});

    std::vector<const Address*> parameters;
    const auto parseParameter = [&] { parameters.push_back (parseDeclaredName()); };

    if (isArrow && ! tokens.peek().is ("("))
    {
        parseParameter();
    }
    else
    {
        tokens.expect ("(");
        parseItems (")", parseParameter);
    }

    // Declaring a name twice in one function adds no second local: (a, a) gives a localCount of 1
    // for 2 parameters. The check must stay before the body, whose variables count as well.
    if (code->localCount != int (parameters.size()))
        tokens.fail ("Two parameters have the same name");

    if (isArrow)
        tokens.expect ("=>");

    // An arrow followed by a brace has a body of statements, and otherwise one expression whose
    // value is returned. parseAssignment reads that, so a comma behind it is left to the
    // surrounding list.
    if (tokens.peek().is ("{"))
        code->body = parseStatement();
    else if (isArrow)
        code->body = tree.makeStatement ([this] { return tree.make<Return> (parseAssignment()); });
    else
        tokens.failExpecting ("{");

    code->parameters = tree.keep (parameters);
    code->functions = tree.keep (current.functions);
    current = std::move (outerState);
    scopes.close();
    return code;
}

/** The name of a function or a parameter. */
const Address* Parser::parseDeclaredName()
{
    const auto name = parseName();
    auto* address = machine.make<Address>();
    scopes.declare (name, Scopes::Reach::function);
    scopes.use (name, *address);
    return address;
}

Name Parser::parseName()
{
    if (! tokens.peek().isName())
        tokens.failExpecting ("a name");

    return machine.getName (tokens.take().characters);
}

} // namespace qelt::script
