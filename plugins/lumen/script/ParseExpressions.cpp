/*
 * Turns tokens into expression nodes by recursive descent, from the loosest binding to the
 * tightest. Control falls from commas through assignments, binary operators, signs and calls down
 * to single operands, where brackets lead back up. Each level returns the node it has built and
 * leaves the first token it can't use to its caller. One table of signs drives the binary
 * operators and also their assignment forms, such as +=. The nodes come from the tree builder, and
 * names and texts from the machine.
 */
#include "lumen/script/Operators.h"
#include "lumen/script/Parser.h"
#include <functional>

namespace qelt::script
{

namespace
{

// One row of the table. The rows need a plain function pointer to make their nodes, since each
// node is of another type.
struct BinaryOperator
{
    std::string_view sign;
    int precedence;                     // the higher, the tighter it binds
    const Expression* (*makeNode) (TreeBuilder&, const Expression* left, const Expression* right);
    Update::Operation apply = nullptr;  // if the sign followed by "=" assigns
};

template <typename NodeType>
const Expression* makeNode (TreeBuilder& tree, const Expression* left, const Expression* right)
{
    return tree.make<NodeType> (left, right);
}

// Takes the node and the assignment form from the same Calculate, so that a - b and a -= b can't
// drift apart.
template <typename Calculate>
constexpr BinaryOperator arithmetic (std::string_view sign, int precedence)
{
    return { sign, precedence, makeNode<Arithmetic<Calculate>>, Arithmetic<Calculate>::apply };
}

// Rows without a third function have no assignment form. The order of the rows is free, since a
// sign is compared as a whole and < can't match <<.
constexpr BinaryOperator binaryOperators[]
{
    { "||",  1, makeNode<Or> },
    { "&&",  2, makeNode<And> },
    arithmetic<BitOr> ("|", 3),
    arithmetic<BitXor> ("^", 4),
    arithmetic<BitAnd> ("&", 5),
    { "==",  6, makeNode<Equality<areEqual, true>> },
    { "!=",  6, makeNode<Equality<areEqual, false>> },
    { "===", 6, makeNode<Equality<areSame, true>> },
    { "!==", 6, makeNode<Equality<areSame, false>> },
    { "<",   7, makeNode<Comparison<std::less<>>> },
    { "<=",  7, makeNode<Comparison<std::less_equal<>>> },
    { ">",   7, makeNode<Comparison<std::greater<>>> },
    { ">=",  7, makeNode<Comparison<std::greater_equal<>>> },
    arithmetic<ShiftLeft> ("<<", 8),
    arithmetic<ShiftRight> (">>", 8),
    arithmetic<ShiftRightUnsigned> (">>>", 8),
    { "+",   9, makeNode<Addition>, Addition::apply },
    arithmetic<std::minus<>> ("-", 9),
    arithmetic<std::multiplies<>> ("*", 10),
    arithmetic<std::divides<>> ("/", 10),
    arithmetic<Remainder> ("%", 10),
    arithmetic<Power> ("**", 11),
};

const BinaryOperator* findBinaryOperator (std::string_view sign)
{
    const auto found = std::ranges::find (binaryOperators, sign, &BinaryOperator::sign);
    return found != std::end (binaryOperators) ? found : nullptr;
}

/** What += and its kind do; null for any other token. */
Update::Operation findUpdate (const Token& token)
{
    const auto sign = token.characters;
    // For >>= this finds >> and its function. <= also ends in = and leads to <, but that row has
    // no function, so the result is null and <= isn't taken for an assignment.
    const auto* found = sign.ends_with ('=') ? findBinaryOperator (sign.substr (0, sign.size() - 1)) : nullptr;
    return found != nullptr ? found->apply : nullptr;
}

} // namespace

//========================================================================================================== operators

const Expression* Parser::parseExpression()
{
    const auto* expression = parseAssignment();

    while (tokens.takeIf (","))
        expression = tree.make<Comma> (expression, parseAssignment());

    return expression;
}

const Expression* Parser::parseAssignment()
{
    // Counts the nesting of calls, so that a long run of brackets ends in an error before the
    // stack is used up. parseBinary and parseUnary have their own guards because they also call
    // themselves directly, for 2**2**2 and for !!!a.
    const Nesting guard (*this);

    // This has to come first, or the x of x => 1 would be read as a variable.
    if (isAtArrowFunction())
        return tree.make<FunctionLiteral> (parseFunction (true));

    const auto* left = parseBinary (0);

    if (tokens.takeIf ("?"))
    {
        const auto* yes = parseAssignment();
        tokens.expect (":");
        // Both branches are parsed as assignments, so a ? b : c ? d : e groups from the right.
        return tree.make<Conditional> (left, yes, parseAssignment());
    }

    if (tokens.takeIf ("="))
    {
        const auto* target = asTarget (left);
        // Recursing for the right side makes a = b = 1 assign to b first.
        return tree.make<Assignment> (target, parseAssignment());
    }

    if (const auto operation = findUpdate (tokens.peek()))
    {
        // Checked before the sign is taken, so that an error reports the line where the target
        // ends.
        const auto* target = asTarget (left);
        tokens.take();
        return tree.make<Update> (target, operation, parseAssignment(), Update::Gives::newValue);
    }

    return left;
}

const Expression* Parser::parseBinary (int lowestPrecedence)
{
    const Nesting guard (*this);
    const auto* left = parseUnary();

    for (;;)
    {
        const auto* op = findBinaryOperator (tokens.peek().characters);

        if (op == nullptr || op->precedence < lowestPrecedence)
            return left;

        // The right side may take only tighter operators, so that equal ones group from the left:
        // in 10 - 4 - 3 the first - asks for at least 10, the second has 9 and stays for this
        // loop, which gives 3. For ** the same precedence is allowed, so 2 ** 3 ** 2 becomes 2 **
        // 9.
        const auto groupsFromTheRight = tokens.take().is ("**");
        left = op->makeNode (tree, left, parseBinary (groupsFromTheRight ? op->precedence : op->precedence + 1));
    }
}

const Expression* Parser::parseUnary()
{
    const Nesting guard (*this);

    // Signs bind tighter than the binary operators, so -7 % 4 is (-7) % 4.
    if (tokens.takeIf ("-"))        return tree.make<Negative> (parseUnary());
    if (tokens.takeIf ("+"))        return tree.make<ToNumber> (parseUnary());
    if (tokens.takeIf ("!"))        return tree.make<Not> (parseUnary());
    if (tokens.takeIf ("~"))        return tree.make<Complement> (parseUnary());
    if (tokens.takeIf ("typeof"))   return tree.make<TypeOf> (parseUnary());
    if (tokens.takeIf ("++"))       return makeStep (parseUnary(), true, Update::Gives::newValue);
    if (tokens.takeIf ("--"))       return makeStep (parseUnary(), false, Update::Gives::newValue);

    const auto* expression = parsePostfix();

    // At the start of a line they belong to the next statement.
    if (! tokens.peek().startsLine)
    {
        if (tokens.takeIf ("++"))   return makeStep (expression, true, Update::Gives::oldNumber);
        if (tokens.takeIf ("--"))   return makeStep (expression, false, Update::Gives::oldNumber);
    }

    return expression;
}

/** ++ and --. Both subtract, since that makes a number of a text where adding would join. */
const Expression* Parser::makeStep (const Expression* target, bool upwards, Update::Gives gives)
{
    // With i = '5', i++ works out '5' - -1 and stores 6, while the expression itself gives the old
    // number 5.
    const Update::Operation subtract = Arithmetic<std::minus<>>::apply;
    return tree.make<Update> (asTarget (target), subtract, tree.make<Number> (upwards ? -1.0 : 1.0), gives);
}

const Target* Parser::asTarget (const Expression* expression) const
{
    // Parentheses leave no node behind, so (a) = 1 passes as well as a = 1.
    const auto* target = dynamic_cast<const Target*> (expression);

    if (target == nullptr)
        throw Error (tokens.getLastTaken().line, "This can't be assigned to");

    return target;
}

//================================================================================================== members and calls

const Expression* Parser::parsePostfix()
{
    // The first parentheses after the members belong to new, later ones are plain calls: new
    // a.b(1).c makes an a.b with 1 and then reads its c.
    auto awaitsConstructor = tokens.takeIf ("new");
    const auto* expression = parsePrimary();

    for (;;)
    {
        if (tokens.takeIf ("."))
        {
            if (tokens.peek().kind != Token::Kind::word)
                tokens.failExpecting ("a name");

            expression = tree.make<Member> (expression, machine.getName (tokens.take().characters));
        }
        else if (tokens.takeIf ("["))
        {
            const auto* key = parseExpression();
            tokens.expect ("]");
            expression = tree.make<Item> (expression, key);
        }
        else if (std::exchange (awaitsConstructor, false))
        {
            // The exchange clears the flag, so this branch runs once at most, even when no
            // parentheses follow.
            expression = tree.make<New> (parseCall (expression));
        }
        else if (tokens.peek().is ("("))
        {
            // There is no check for a new line here, so a parenthesis that starts the next line
            // still makes a call.
            expression = parseCall (expression);
        }
        else
        {
            return expression;
        }
    }
}

/** After new, the parentheses may be left out. */
const Call* Parser::parseCall (const Expression* function)
{
    const auto& last = tokens.getLastTaken();
    // The name is for messages: Math.foo(1) ends in the word foo, as in "foo is not a function".
    // After a[0] the last token is ], so "This" stands in.
    const auto name = machine.getName (last.kind == Token::Kind::word ? last.characters : "This");
    const auto arguments = tokens.takeIf ("(") ? parseList (")") : List<Expression>();
    return tree.make<Call> (function, name, arguments, last.line);
}

List<Expression> Parser::parseList (std::string_view closing)
{
    std::vector<const Expression*> items;
    // Items are parsed below the level of the comma, or f(1, 2) would get a single argument.
    parseItems (closing, [&] { items.push_back (parseAssignment()); });
    return tree.keep (items);
}

//=========================================================================================================== operands

const Expression* Parser::parsePrimary()
{
    if (tokens.peek().isName())
        return makeVariable (parseName());

    const auto& token = tokens.take();

    if (token.kind == Token::Kind::number)      return tree.make<Number> (token.number);
    if (token.kind == Token::Kind::text)        return tree.make<Constant> (machine.makeText (token.getText()));
    if (token.is ("true"))                      return tree.make<Constant> (Value (true));
    if (token.is ("false"))                     return tree.make<Constant> (Value (false));
    if (token.is ("null"))                      return tree.make<Constant> (Value (Value::Type::null));
    if (token.is ("this"))                      return tree.make<Self>();
    if (token.is ("["))                         return tree.make<ArrayLiteral> (parseList ("]"));
    if (token.is ("{"))                         return parseObject();

    if (token.is ("("))
    {
        // Here the comma operator is allowed, so (1, 2) gives 2.
        const auto* expression = parseExpression();
        tokens.expect (")");
        return expression;
    }

    if (token.is ("function"))
    {
        // A name here declares nothing.
        if (tokens.peek().isName())
            tokens.take();

        return tree.make<FunctionLiteral> (parseFunction (false));
    }

    throw Error (token.line, token.kind == Token::Kind::end ? "The program ends too early"
                                                            : "Unexpected " + std::string (token.characters));
}

const Expression* Parser::parseObject()
{
    // Both lists grow by one for each member, so a name and its value share an index.
    std::vector<Name> names;
    std::vector<const Expression*> values;

    parseItems ("}", [&]
    {
        switch (const auto& key = tokens.peek(); key.kind)
        {
            case Token::Kind::word:     names.push_back (machine.getName (key.characters)); break;
            case Token::Kind::text:     names.push_back (machine.getName (key.getText())); break;
            // The key is the text of the number, not its spelling, so { 1.0: 'a' }[1] finds its
            // member.
            case Token::Kind::number:   names.push_back (machine.getName (machine.toText (key.number))); break;
            default:                    tokens.failExpecting ("a name");
        }

        tokens.take();
        tokens.expect (":");
        values.push_back (parseAssignment());
    });

    return tree.make<ObjectLiteral> (tree.keep (names), tree.keep (values));
}

const Variable* Parser::makeVariable (Name name)
{
    // The node is made first because the scopes work with the address inside it.
    auto* variable = tree.make<Variable> (name);
    scopes.use (name, variable->address);
    return variable;
}

/** x => or (x, y) => */
bool Parser::isAtArrowFunction() const
{
    if (! tokens.peek().is ("("))
        return tokens.peek (1).is ("=>");

    std::size_t end = 1;

    // Looks ahead without taking a token. For () => it stops at once, at the closing parenthesis;
    // for (a, b) + 1 it gets there too, but finds + in place of the arrow, and the parentheses are
    // parsed as an operand. The end of the program is neither a word nor a comma, so the loop
    // stops there.
    while (tokens.peek (end).kind == Token::Kind::word || tokens.peek (end).is (","))
        ++end;

    return tokens.peek (end).is (")") && tokens.peek (end + 1).is ("=>");
}

} // namespace qelt::script
