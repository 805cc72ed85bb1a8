/*
 * Turns the text of a program into a tree of statements and expressions in the memory of a
 * Machine. The constructor splits the text into tokens, and parseProgram then reads these by
 * recursive descent, with operators grouped by precedence. Uses of names are gathered on the way
 * and get their places in findVariables at the end, when the declarations are all known. scope and
 * functions belong to the function being read, so parseFunction has to put the outer ones back.
 * Failures are reported through the machine, which is told the line first.
 */
#include "lumen/script/Parser.h"
#include <algorithm>
#include <charconv>

namespace qelt::script
{

// None of these can name a variable, a function or a parameter, but each may follow a dot or be a
// key of an object. Some, such as class and switch, start nothing that is read here and fail as
// unexpected.
static constexpr std::string_view reservedWords[]
{
    "break", "case", "catch", "class", "const", "continue", "default", "delete", "do", "else", "false", "finally", "for",
    "function", "if", "in", "instanceof", "let", "new", "null", "return", "switch", "this", "throw", "true", "try", "typeof",
    "var", "void", "while", "with"
};

// A higher number binds tighter. Levels 1 and 2 belong to || and &&, which parseBinary handles
// itself. Compound assignments use this table as well: parseAssignment looks up += as +.
static constexpr struct { std::string_view sign; int precedence; Operator op; } binaryOperators[]
{
    { "|", 3, Operator::bitOr },            { "^", 4, Operator::bitXor },               { "&", 5, Operator::bitAnd },
    { "==", 6, Operator::equal },           { "!=", 6, Operator::notEqual },
    { "===", 6, Operator::same },           { "!==", 6, Operator::notSame },
    { "<", 7, Operator::less },             { "<=", 7, Operator::lessOrEqual },
    { ">", 7, Operator::greater },          { ">=", 7, Operator::greaterOrEqual },
    { "<<", 8, Operator::shiftLeft },       { ">>", 8, Operator::shiftRight },          { ">>>", 8, Operator::shiftRightUnsigned },
    { "+", 9, Operator::add },              { "-", 9, Operator::subtract },
    { "*", 10, Operator::multiply },        { "/", 10, Operator::divide },              { "%", 10, Operator::remainder },
    { "**", 11, Operator::power }
};

// notSame has to stay the last Operator: makeOperation tries the numbers below this count, and an
// operator beyond them would give a null node.
static constexpr int operatorCount = int (Operator::notSame) + 1;

//============================================================================================================= tokens

static bool isDigit (char c)        { return c >= '0' && c <= '9'; }
// Setting bit 32 turns A to Z into a to z. Where char is signed, the bytes of UTF-8 beyond ASCII
// are below 0 and count as letters, so names with them stay in one piece.
static bool isLetter (char c)       { return ((c | 32) >= 'a' && (c | 32) <= 'z') || c == '_' || c == '$' || c < 0; }
static bool isNamePart (char c)     { return isLetter (c) || isDigit (c); }

Parser::Parser (Machine& m, std::string_view program) : machine (m)
{
    readTokens (program);
}

// Apart from those of texts, the characters of a token are a view into the program, which
// therefore has to stay alive while the tokens are in use.
void Parser::readTokens (std::string_view program)
{
    // The longest first.
    static constexpr std::string_view signs[]
    {
        ">>>=", "===", "!==", "**=", "<<=", ">>=", ">>>", "=>", "==", "!=", "<=", ">=", "&&", "||", "++", "--",
        "+=", "-=", "*=", "/=", "%=", "&=", "|=", "^=", "<<", ">>", "**"
    };

    int line = 1;
    bool startsLine = true;
    std::size_t next = 0;
    const auto at = [&] (std::size_t i)             { return i < program.size() ? program[i] : '\0'; };
    const auto skipTo = [&] (std::size_t end)
    {
        end = std::min (end, program.size());
        const auto lines = int (std::count (program.begin() + std::ptrdiff_t (next), program.begin() + std::ptrdiff_t (end), '\n'));
        startsLine |= lines > 0;
        line += lines;
        next = end;
    };

    while (next < program.size())
    {
        const auto rest = program.substr (next);
        const auto c = rest.front();
        Token token { Token::Kind::sign, {}, 0.0, line, startsLine };

        if (c == ' ' || c == '\t' || c == '\r' || c == '\n')
        {
            skipTo (next + 1);
            continue;
        }

        if (rest.starts_with ("//"))
        {
            skipTo (program.find ('\n', next));
            continue;
        }

        if (rest.starts_with ("/*"))
        {
            const auto end = program.find ("*/", next + 2);

            if (end == program.npos)
                failAt (token, "This comment has no end");

            skipTo (end + 2);
            continue;
        }

        // Has to come before the test for names, since isNamePart accepts digits too. In .5 the
        // dot starts a number, in a.b it is a sign.
        if (isDigit (c) || (c == '.' && isDigit (at (next + 1))))
        {
            token.kind = Token::Kind::number;
            auto* end = program.data() + program.size();

            // from_chars takes no prefix in base 16, so reading starts 2 characters on: 0x1F gives
            // 31.
            if (c == '0' && (at (next + 1) | 32) == 'x')
            {
                std::uint64_t number = 0;
                end = const_cast<char*> (std::from_chars (program.data() + next + 2, end, number, 16).ptr);
                token.number = double (number);
            }
            else
            {
                end = std::from_chars (program.data() + next, end, token.number).ptr;
            }

            token.characters = { program.data() + next, end };
            next += token.characters.size();
        }
        else if (isNamePart (c))
        {
            token.kind = Token::Kind::name;
            const auto end = std::find_if_not (rest.begin(), rest.end(), isNamePart);
            token.characters = { rest.begin(), end };
            next += token.characters.size();
        }
        else if (c == '"' || c == '\'')
        {
            token.kind = Token::Kind::text;
            token.characters = readText (program, next);
        }
        else
        {
            // The order of signs matters: with >> in front, >>>= would come out in pieces. A
            // character that starts none of them is a token by itself, such as ( or ;.
            const auto sign = std::find_if (std::begin (signs), std::end (signs), [&] (auto s) { return rest.starts_with (s); });
            token.characters = rest.substr (0, sign != std::end (signs) ? sign->size() : 1);
            next += token.characters.size();
        }

        tokens.push_back (token);
        startsLine = false;
    }

    // Gives looking ahead a place to stop. It counts as the start of a line, so endStatement
    // accepts the end of the program without a semicolon.
    tokens.push_back ({ Token::Kind::end, "the end", 0.0, line, true });
}

// Starts at the opening quote and leaves next behind the closing one. An escape makes the text
// differ from the program, so it is built apart and handed to the machine, as the token has only a
// view of it. After a backslash, characters other than n, t and r stand for themselves, so an
// escaped quote doesn't end the text.
std::string_view Parser::readText (std::string_view program, std::size_t& next)
{
    const auto quote = program[next++];
    std::string text;

    for (; next < program.size() && program[next] != '\n'; ++next)
    {
        auto c = program[next];

        if (c == quote)
        {
            ++next;
            return machine.makeText (text).getText();
        }

        if (c == '\\' && next + 1 < program.size())
        {
            c = program[++next];
            c = c == 'n' ? '\n' : c == 't' ? '\t' : c == 'r' ? '\r' : c;
        }

        text += c;
    }

    machine.line = int (std::count (program.begin(), program.begin() + std::ptrdiff_t (next), '\n')) + 1;
    machine.fail ("This text has no end");
}

void Parser::failAt (const Token& token, const std::string& message)
{
    machine.line = token.line;
    machine.fail (message);
}

bool Parser::takeIf (std::string_view characters)
{
    if (! peek().is (characters))
        return false;

    take();
    return true;
}

void Parser::expect (std::string_view characters)
{
    if (! takeIf (characters))
        failAt (peek(), "Found " + std::string (peek().characters) + " when expecting " + std::string (characters));
}

Name Parser::takeName()
{
    const auto& token = take();

    if (token.kind != Token::Kind::name || std::ranges::count (reservedWords, token.characters) > 0)
        failAt (token, "Found " + std::string (token.characters) + " when expecting a name");

    return machine.getName (token.characters);
}

// A semicolon may be left out before a line break or a closing brace, which stays for parseBlock.
// A line break alone doesn't cut an expression short, though: a ( on the next line has been read
// as a call by then.
void Parser::endStatement()
{
    if (! (peek().startsLine || peek().is ("}")))
        expect (";");
    else
        takeIf (";");
}

//=============================================================================================================== tree

template <typename T>
static int getHeight (const T& part)
{
    // A part is a node, a list of nodes or something without a height, such as a number. A null
    // node and an empty list count as 0.
    if constexpr (requires { part->height; })
        return part != nullptr ? part->height : 0;
    else if constexpr (requires { part[0]->height; })
        return part.empty() ? 0 : (*std::ranges::max_element (part, {}, [] (auto* p) { return p->height; }))->height;
    else
        return 0;
}

template <typename T, typename... Parts>
T* Parser::make (const Parts&... parts)
{
    auto* node = machine.make<T> (parts...);
    node->height = 1 + std::max ({ 0, getHeight (parts)... });

    // Nesting doesn't notice chains that are read in a loop. Each + in 1 + 1 + 1 puts the tree so
    // far one level deeper, so 500 of them reach height 501 and fail.
    if (node->height > 500)
        failAt (peek(), "This is too long or too deeply nested");

    if constexpr (std::derived_from<T, Expression>)
        ++uncharged;

    return node;
}

// Node wants its operator as a template argument, but the parser knows it only at run time. So op
// is compared with each number below operatorCount, and the one that matches makes the node.
template <template <Operator> typename Node, typename... Parts>
const Expression* Parser::makeOperation (Operator op, const Parts&... parts)
{
    const Expression* node = nullptr;
    const auto makeIf = [&]<int i> (std::integral_constant<int, i>)
    {
        if (int (op) == i)
            node = make<Node<Operator (i)>> (parts...);
    };
    [&]<int... i> (std::integer_sequence<int, i...>)
    {
        (makeIf (std::integral_constant<int, i>()), ...);
    } (std::make_integer_sequence<int, operatorCount>());
    return node;
}

template <typename T>
std::span<const T> Parser::keep (const std::vector<T>& items)
{
    // The vectors end with the methods that fill them, so the tree needs a copy that lives as long
    // as its nodes.
    auto* copy = static_cast<T*> (machine.memory.allocate (items.size() * sizeof (T), alignof (T)));
    std::uninitialized_copy (items.begin(), items.end(), copy);
    return { copy, items.size() };
}

// The 251st guard open at once fails. finish, parseAssignment and parseUnary hold one each, so a
// pair of parentheses takes two.
Parser::Nesting::Nesting (Parser& p) : parser (p)
{
    if (++parser.nesting > 250)
        parser.failAt (parser.peek(), "This is too deeply nested");
}

//========================================================================================================== variables

Parser::Scope& Parser::getFunctionScope()
{
    auto* found = scope;

    // Blocks carry the function they stand in, so this ends at the outermost scope of that
    // function, or of the program if it is null. A var goes there, out of the blocks around it.
    while (found->outer != nullptr && found->outer->function == found->function)
        found = found->outer;

    return *found;
}

VariableInfo* Parser::declare (Name name, Scope& owner)
{
    // Declaring a name again in the same scope gives the same variable, so var a; var a; makes
    // one. In an inner block, let a makes another.
    for (auto* variable : owner.variables)
        if (variable->name == name)
            return variable;

    Value* global = nullptr;

    if (owner.function == nullptr)
    {
        // Outside of functions a variable lives in a Value instead of a slot. The outermost scope
        // shares the machine's globals by name, and one that was declared before keeps its value.
        // A block gets a Value of its own.
        global = owner.outer == nullptr ? machine.getGlobal (name) : machine.make<Value>();

        if (global->type == Value::Type::undeclared)
            *global = {};
    }

    const auto slot = owner.function != nullptr ? owner.function->localCount++ : 0;
    return owner.variables.emplace_back (machine.make<VariableInfo> (name, owner.function, global, slot));
}

Variable* Parser::makeVariable (Name name)
{
    auto* variable = make<Variable> (name);
    // The scope is noted but not searched, because the name may be declared further down.
    // findVariables follows this pointer after the scope is closed, so closing must not destroy
    // it.
    uses.emplace_back (variable, scope);
    return variable;
}

void Parser::findVariables()
{
    // The first pass finds the variable of each use and gives a captured slot to those used by an
    // inner function. Places are set in a second pass, since an early use can't know of a later
    // capture: in a function with let a = 1; a; () => a; only the third use shows that a is
    // captured.
    std::vector<const VariableInfo*> found;

    for (const auto& [variable, usedIn] : uses)
    {
        VariableInfo* info = nullptr;

        for (auto* s = usedIn; s != nullptr && info == nullptr; s = s->outer)
            for (auto* candidate : s->variables)
                if (candidate->name == variable->name)
                    info = candidate;

        if (info != nullptr && info->owner != usedIn->function && info->global == nullptr && info->capturedSlot < 0)
            info->capturedSlot = info->owner->capturedCount++;

        found.push_back (info);
    }

    for (std::size_t i = 0; i < uses.size(); ++i)
    {
        auto& variable = *uses[i].first;
        const auto* info = found[i];

        if (info == nullptr || info->global != nullptr)
        {
            variable.global = info != nullptr ? info->global : machine.getGlobal (variable.name);
        }
        else if (info->capturedSlot < 0)
        {
            variable.slot = info->slot;
        }
        else
        {
            variable.slot = info->capturedSlot;
            variable.hops = 0;

            // Functions whose variables are never captured aren't counted. Say h stands in g, g in
            // f, and h uses a variable of f. If one of h's own is captured but none of g's, hops
            // is 1.
            for (const auto* f = uses[i].second->function; f != info->owner; f = f->outer)
                variable.hops += f->capturedCount > 0 ? 1 : 0;
        }
    }
}

//========================================================================================================= statements

const FunctionCode* Parser::parseProgram()
{
    openScope (nullptr);
    std::vector<const Statement*> statements;

    while (peek().kind != Token::Kind::end)
        statements.push_back (parseStatement());

    auto* program = machine.make<FunctionCode>();
    program->body = make<Block> (keep (statements));
    program->functions = keep (functions);
    findVariables();
    return program;
}

template <typename Parse>
const Statement* Parser::finish (Parse parse)
{
    // The outer count is put aside while this statement is read, so that expressions are charged
    // only to the innermost statement around them. a = b + 1; makes 5, the two variables, the
    // number, the sum and the assignment, and so costs 6.
    const Nesting guard (*this);
    const auto line = peek().line;
    const auto outerUncharged = std::exchange (uncharged, 0);
    Statement* statement = parse();
    statement->line = line;
    statement->cost = 1 + std::exchange (uncharged, outerUncharged);
    return statement;
}

const Statement* Parser::parseStatement()
{
    return finish ([this] { return parseStatementBody(); });
}

Statement* Parser::parseStatementBody()
{
    if (peek().is ("{"))
        return parseBlock();

    if (peek().is ("var") || peek().is ("let") || peek().is ("const"))
    {
        auto* statement = parseVariables();
        endStatement();
        return statement;
    }

    if (takeIf (";"))
        return make<Evaluation> (nullptr);

    if (takeIf ("function"))
    {
        auto* variable = declare (takeName(), getFunctionScope());
        // parseFunction has put the outer list back before this push, so the pair lands with the
        // surrounding function. The statement itself leaves just an empty Evaluation.
        functions.push_back ({ variable, parseFunction (false) });
        return make<Evaluation> (nullptr);
    }

    if (takeIf ("if"))
    {
        expect ("(");
        const auto* condition = parseExpression();
        expect (")");
        const auto* yes = parseStatement();
        const auto* no = takeIf ("else") ? parseStatement() : nullptr;
        return make<If> (condition, yes, no);
    }

    if (takeIf ("for"))
        return parseFor();

    if (takeIf ("while"))
    {
        expect ("(");
        const auto* condition = parseExpression();
        expect (")");
        return make<Loop> (nullptr, condition, nullptr, parseStatement(), false);
    }

    if (takeIf ("do"))
    {
        const auto* body = parseStatement();
        expect ("while");
        expect ("(");
        const auto* condition = parseExpression();
        expect (")");
        takeIf (";");
        return make<Loop> (nullptr, condition, nullptr, body, true);
    }

    // Still holds the word after it has been taken, which the choice between break and continue
    // relies on.
    const auto& first = peek();

    if (takeIf ("return"))
    {
        if (scope->function == nullptr)
            failAt (first, "return stands outside of a function");

        const auto isBare = peek().startsLine || peek().is (";") || peek().is ("}");
        const auto* value = isBare ? nullptr : parseExpression();
        endStatement();
        return make<Return> (value);
    }

    if (takeIf ("break") || takeIf ("continue"))
    {
        endStatement();
        return make<Jump> (first.is ("break") ? Completion::breaks : Completion::continues);
    }

    if (takeIf ("throw"))
    {
        const auto* value = parseExpression();
        endStatement();
        return make<Throw> (value);
    }

    const auto* expression = parseExpression();
    endStatement();
    return make<Evaluation> (expression);
}

Statement* Parser::parseBlock()
{
    expect ("{");
    openScope (scope->function);
    std::vector<const Statement*> statements;

    while (! takeIf ("}"))
    {
        // expect can't succeed here and is called for its message: Found the end when expecting }.
        if (peek().kind == Token::Kind::end)
            expect ("}");

        statements.push_back (parseStatement());
    }

    closeScope();
    return make<Block> (keep (statements));
}

Statement* Parser::parseFor()
{
    expect ("(");
    // Covers the whole loop, so a let in the start is known to the condition, the update and the
    // body, but not behind the loop.
    openScope (scope->function);
    const Statement* start = nullptr;

    if (peek().is ("var") || peek().is ("let") || peek().is ("const"))
        start = parseVariables();
    else if (! peek().is (";"))
        start = make<Evaluation> (parseExpression());

    expect (";");
    const auto* condition = peek().is (";") ? nullptr : parseExpression();
    expect (";");
    const auto* update = peek().is (")") ? nullptr : parseExpression();
    expect (")");
    const auto* body = parseStatement();
    closeScope();
    return make<Loop> (start, condition, update, body, false);
}

Statement* Parser::parseVariables()
{
    const auto isVar = take().is ("var");
    const Expression* all = nullptr;

    do
    {
        const auto name = takeName();
        declare (name, isVar ? getFunctionScope() : *scope);
        const Expression* value = nullptr;

        if (takeIf ("="))
            value = parseAssignment();
        else if (! isVar)
            value = make<Constant> (Value());   // anew in every round of a loop

        // var a = 1, b, c = 2 becomes one Comma of two assignments. b is declared but not
        // assigned, so it keeps its value when the statement runs again.
        if (value != nullptr)
        {
            const auto* assignment = make<Assignment> (makeVariable (name), value);
            all = all != nullptr ? make<Comma> (all, assignment) : static_cast<const Expression*> (assignment);
        }
    }
    while (takeIf (","));

    return make<Evaluation> (all);
}

const FunctionCode* Parser::parseFunction (bool isArrow)
{
    auto* code = machine.make<FunctionCode>();
    code->outer = scope->function;
    // Parameters are declared in this scope, while the braces of the body open another. So var a
    // in the body is the parameter a, but let a is a new variable.
    openScope (code);
    auto outerFunctions = std::exchange (functions, {});
    std::vector<const VariableInfo*> parameters;

    if (isArrow && ! peek().is ("("))
    {
        parameters.push_back (declare (takeName(), *scope));
    }
    else
    {
        expect ("(");

        while (! takeIf (")"))
        {
            parameters.push_back (declare (takeName(), *scope));

            if (! peek().is (")"))
                expect (",");
        }
    }

    if (isArrow)
        expect ("=>");

    // parseAssignment leaves a comma alone, so f (x => x, 1) passes 2 arguments. A brace is read
    // as the start of statements, so an object to be returned needs parentheses around it.
    if (isArrow && ! peek().is ("{"))
        code->body = finish ([this] { return make<Return> (parseAssignment()); });
    else
        code->body = parseStatement();

    code->parameters = keep (parameters);
    code->functions = keep (functions);
    functions = std::move (outerFunctions);
    closeScope();
    return code;
}

//======================================================================================================== expressions

const Expression* Parser::parseExpression()
{
    const auto* expression = parseAssignment();

    while (takeIf (","))
        expression = make<Comma> (expression, parseAssignment());

    return expression;
}

// Takes nothing, as (a) can start a plain expression too. In (a, b) => a the loop goes from 1 to
// 4, where the ) stands, and => is found at 5.
bool Parser::isArrowFunction() const
{
    if (peek().kind == Token::Kind::name)
        return peek (1).is ("=>");

    if (! peek().is ("("))
        return false;

    std::size_t end = 1;

    while (peek (end).kind == Token::Kind::name || peek (end).is (","))
        ++end;

    return peek (end).is (")") && peek (end + 1).is ("=>");
}

// The left side is read as an ordinary expression before its = is seen, so it is checked
// afterwards. Parentheses leave no node, so (a) = 1 passes while 1 = a fails.
const Target* Parser::asTarget (const Expression* expression)
{
    const auto* target = dynamic_cast<const Target*> (expression);

    if (target == nullptr)
        failAt (peek(), "This can't be assigned to");

    return target;
}

const Expression* Parser::parseAssignment()
{
    const Nesting guard (*this);

    if (isArrowFunction())
        return make<FunctionLiteral> (parseFunction (true));

    const auto* expression = parseBinary (0);

    if (takeIf ("?"))
    {
        const auto* yes = parseAssignment();
        expect (":");
        return make<Conditional> (expression, yes, parseAssignment());
    }

    if (takeIf ("="))
        return make<Assignment> (asTarget (expression), parseAssignment());

    if (peek().kind == Token::Kind::sign && peek().characters.ends_with ('='))
    {
        // Without its last character >>>= becomes >>>, which is in the table. Comparisons are
        // passed over, as <= is no assignment made with <.
        const auto sign = peek().characters.substr (0, peek().characters.size() - 1);

        for (const auto& candidate : binaryOperators)
        {
            if (candidate.sign == sign && ! isComparison (candidate.op))
            {
                const auto* target = asTarget (expression);
                take();
                return makeOperation<Update> (candidate.op, target, parseAssignment(), false);
            }
        }
    }

    return expression;
}

// Goes on as long as the next operator binds at least as tightly as lowestPrecedence, and makes
// each result the left side of the next one.
const Expression* Parser::parseBinary (int lowestPrecedence)
{
    const auto* left = parseUnary();

    for (;;)
    {
        if (lowestPrecedence <= 1 && takeIf ("||"))
        {
            left = make<Logic<false>> (left, parseBinary (2));
            continue;
        }

        if (lowestPrecedence <= 2 && takeIf ("&&"))
        {
            left = make<Logic<true>> (left, parseBinary (3));
            continue;
        }

        const auto found = std::ranges::find_if (binaryOperators, [this] (const auto& o) { return peek().is (o.sign); });

        if (found == std::end (binaryOperators) || found->precedence < lowestPrecedence)
            return left;

        take();
        // The right side starts one level higher, so 1 - 2 - 3 is (1 - 2) - 3. The power stays on
        // its level: 2 ** 3 ** 2 is 2 ** 9, or 512.
        const auto groupsRight = found->op == Operator::power;
        left = makeOperation<Binary> (found->op, left, parseBinary (found->precedence + (groupsRight ? 0 : 1)));
    }
}

const Expression* Parser::parseUnary()
{
    const Nesting guard (*this);

    if (takeIf ("-"))       return make<Negative> (parseUnary());
    if (takeIf ("+"))       return make<ToNumber> (parseUnary());
    if (takeIf ("!"))       return make<Not> (parseUnary());
    // Flipping all bits equals bitXor with -1: ~5 is 5 ^ -1, which is -6.
    if (takeIf ("~"))       return make<Binary<Operator::bitXor>> (parseUnary(), make<Number> (-1.0));
    if (takeIf ("typeof"))  return make<TypeOf> (parseUnary());

    // Subtracting makes a number of a text, too.
    if (takeIf ("++"))      return make<Update<Operator::subtract>> (asTarget (parseUnary()), make<Number> (-1.0), false);
    if (takeIf ("--"))      return make<Update<Operator::subtract>> (asTarget (parseUnary()), make<Number> (1.0), false);

    const auto* expression = parsePostfix();

    // A ++ on the next line belongs to what follows it, so a and ++b on two lines are two
    // statements.
    if (! peek().startsLine)
    {
        if (takeIf ("++"))  return make<Update<Operator::subtract>> (asTarget (expression), make<Number> (-1.0), true);
        if (takeIf ("--"))  return make<Update<Operator::subtract>> (asTarget (expression), make<Number> (1.0), true);
    }

    return expression;
}

const Expression* Parser::parsePostfix()
{
    // new goes with the first argument list behind it: new a.b (1).c calls a.b with 1 and reads c
    // from the result. Without parentheses, new a gets an empty list.
    auto isNew = takeIf ("new");
    const auto* expression = parsePrimary();

    for (;;)
    {
        const auto line = peek().line;

        if (takeIf ("."))
        {
            const auto& token = take();

            if (token.kind != Token::Kind::name)
                failAt (token, "Found " + std::string (token.characters) + " when expecting a name");

            expression = make<Member> (expression, machine.getName (token.characters));
        }
        else if (takeIf ("["))
        {
            const auto* key = parseExpression();
            expect ("]");
            expression = make<Item> (expression, key);
        }
        else if (isNew || peek().is ("("))
        {
            const auto* call = make<Call> (expression, takeIf ("(") ? parseList (")") : List<Expression>(), line);
            expression = isNew ? make<New> (call) : static_cast<const Expression*> (call);
            isNew = false;
        }
        else
        {
            return expression;
        }
    }
}

List<Expression> Parser::parseList (std::string_view end)
{
    // A comma before the end is allowed, so [1, 2,] has two items.
    std::vector<const Expression*> items;

    while (! takeIf (end))
    {
        items.push_back (parseAssignment());

        if (! peek().is (end))
            expect (",");
    }

    return keep (items);
}

const Expression* Parser::parsePrimary()
{
    const auto& token = take();

    if (token.kind == Token::Kind::number)      return make<Number> (token.number);
    if (token.kind == Token::Kind::text)        return make<Constant> (Value (token.characters));
    if (token.is ("true"))                      return make<Constant> (Value (true));
    if (token.is ("false"))                     return make<Constant> (Value (false));
    if (token.is ("this"))                      return make<Self>();
    if (token.is ("["))                         return make<ArrayLiteral> (parseList ("]"));

    if (token.is ("null"))
    {
        Value null;
        null.type = Value::Type::null;
        return make<Constant> (null);
    }

    if (token.is ("("))
    {
        const auto* expression = parseExpression();
        expect (")");
        return expression;
    }

    if (token.is ("function"))
    {
        if (peek().kind == Token::Kind::name)
            takeName();

        return make<FunctionLiteral> (parseFunction (false));
    }

    if (token.is ("{"))
    {
        std::vector<Name> names;
        std::vector<const Expression*> values;

        while (! takeIf ("}"))
        {
            // The key is whatever characters the token has, so a reserved word, a number or a
            // quoted text will do. names and values grow together, which keeps each key at the
            // index of its value.
            names.push_back (machine.getName (take().characters));
            expect (":");
            values.push_back (parseAssignment());

            if (! peek().is ("}"))
                expect (",");
        }

        return make<ObjectLiteral> (keep (names), keep (values));
    }

    // What is left has to be the name of a variable. 1 + ; gets here with the semicolon and fails
    // with Unexpected ;
    if (token.kind != Token::Kind::name || std::ranges::count (reservedWords, token.characters) > 0)
        failAt (token, "Unexpected " + std::string (token.characters));

    return makeVariable (machine.getName (token.characters));
}

} // namespace qelt::script
