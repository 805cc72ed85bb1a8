/*
 * Splits a program's text into tokens, all at once in the constructor, before the parser asks for
 * the first. Each round there measures a blank or comment at the front of the rest, or else reads
 * one token, then cuts that much off and counts its line breaks. The tokens are views into the
 * program's text, not copies. Afterwards only the position moves: peek looks, take steps on, and
 * the other functions build on these two.
 */
#include "lumen/script/Tokens.h"
#include <algorithm>
#include <charconv>
#include <cstdint>

namespace qelt::script
{

// Also those of JavaScript's that mean nothing here, so that a program that uses them is refused.
static constexpr std::string_view reservedWords[]
{
    "break", "case", "catch", "class", "const", "continue", "default", "delete", "do", "else", "false",
    "finally", "for", "function", "if", "in", "instanceof", "let", "new", "null", "return", "switch", "this", "throw",
    "true", "try", "typeof", "var", "void", "while", "with"
};

// The longest first. Any other character is a sign by itself.
static constexpr std::string_view longSigns[]
{
    ">>>=", "===", "!==", "**=", "<<=", ">>=", ">>>", "=>", "==", "!=", "<=", ">=", "&&", "||", "++", "--",
    "+=", "-=", "*=", "/=", "%=", "&=", "|=", "^=", "<<", ">>", "**"
};

// The no-break space and the byte order mark come unseen with text from web pages and files.
static constexpr std::string_view blanks[] { " ", "\t", "\r", "\n", "\xc2\xa0", "\xef\xbb\xbf" };

static bool isDigit (char c)        { return c >= '0' && c <= '9'; }
// In UTF-8 every byte of a character beyond ASCII has its high bit set, so such characters count
// as letters.
static bool isLetter (char c)       { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c & 0x80) != 0; }
static bool isWordPart (char c)     { return isLetter (c) || isDigit (c) || c == '_' || c == '$'; }

//==============================================================================
// Each of these says how many characters at the start of the rest of a program are its kind of thing.

template <std::size_t count>
static std::size_t measureAnyOf (const std::string_view (&candidates)[count], std::string_view rest)
{
    const auto found = std::ranges::find_if (candidates, [rest] (auto candidate)
    {
        return rest.starts_with (candidate);
    });
    return found != std::end (candidates) ? found->size() : 0;
}

static std::size_t measureBlankOrComment (std::string_view rest, int line)
{
    // The line break stays in the rest and is read as a blank in the next round. Without one, find
    // gives npos and the comment runs to the end.
    if (rest.starts_with ("//"))
        return std::min (rest.find ('\n'), rest.size());

    if (! rest.starts_with ("/*"))
        return measureAnyOf (blanks, rest);

    // The search starts behind the opening sign, so that its star can't also serve as part of the
    // closing one.
    const auto end = rest.find ("*/", 2);

    if (end == rest.npos)
        throw Error (line, "This comment has no end");

    return end + 2;
}

static std::size_t measureWord (std::string_view rest)
{
    std::size_t length = 1;

    // The bytes of the no-break space and the byte order mark pass for letters, so each step has
    // to look for a blank first.
    while (length < rest.size() && isWordPart (rest[length]) && measureAnyOf (blanks, rest.substr (length)) == 0)
        ++length;

    return length;
}

static std::size_t measureText (std::string_view rest, int line)
{
    // A backslash takes the next character along, so an escaped quote or line break doesn't end
    // the text. In 'a\'b' i goes 1, 2, 4, 5 and the length is 6.
    for (std::size_t i = 1; i < rest.size() && rest[i] != '\n'; i += rest[i] == '\\' ? 2 : 1)
        if (rest[i] == rest.front())
            return i + 1;

    throw Error (line, "This text has no end");
}

static std::size_t measureNumber (std::string_view rest, int line, double& number)
{
    const auto* const end = rest.data() + rest.size();
    std::from_chars_result result;

    if (rest.starts_with ("0x") || rest.starts_with ("0X"))
    {
        std::uint64_t whole = 0;
        // from_chars accepts no 0x prefix, so it starts behind it. With no digit there, or a
        // number beyond 64 bits, it reports an error, which throws below.
        result = std::from_chars (rest.data() + 2, end, whole, 16);
        number = double (whole);
    }
    else
    {
        result = std::from_chars (rest.data(), end, number);
    }

    if (result.ec != std::errc())
        throw Error (line, "This number can't be read");

    return std::size_t (result.ptr - rest.data());
}

static Token readToken (std::string_view rest, int line)
{
    const auto first = rest.front();

    // Comes before the test for words, because isWordPart accepts digits, too. A point needs a
    // digit behind it: .5 is a number, but the point in a.b is a sign.
    if (isDigit (first) || (first == '.' && rest.size() > 1 && isDigit (rest[1])))
    {
        double number = 0.0;
        const auto length = measureNumber (rest, line, number);
        return { Token::Kind::number, rest.substr (0, length), number };
    }

    if (isWordPart (first))
        return { Token::Kind::word, rest.substr (0, measureWord (rest)) };

    if (first == '"' || first == '\'')
        return { Token::Kind::text, rest.substr (0, measureText (rest, line)) };

    // For a character that begins no long sign the measure is 0. The minimum of 1 makes it a token
    // and keeps the constructor's loop moving.
    return { Token::Kind::sign, rest.substr (0, std::max (measureAnyOf (longSigns, rest), std::size_t (1))) };
}

//==============================================================================
bool Token::isName() const
{
    return kind == Kind::word && std::ranges::count (reservedWords, characters) == 0;
}

std::string Token::getText() const
{
    std::string text;

    for (std::size_t i = 1; i + 1 < characters.size(); ++i)
    {
        auto c = characters[i];

        if (c == '\\')
        {
            // This can't run past the closing quote, since measureText never ends a text at an
            // escaped one. Apart from n, t and r, an escaped character stands for itself.
            c = characters[++i];
            c = c == 'n' ? '\n' : c == 't' ? '\t' : c == 'r' ? '\r' : c;
        }

        text += c;
    }

    return text;
}

//==============================================================================
Tokens::Tokens (std::string_view rest)
{
    int line = 1;

    while (! rest.empty())
    {
        auto length = measureBlankOrComment (rest, line);

        if (length == 0)
        {
            auto token = readToken (rest, line);
            token.line = line;
            // A line break inside a comment between the two tokens counts as well.
            token.startsLine = tokens.empty() || tokens.back().line < line;
            tokens.push_back (token);
            length = token.characters.size();
        }

        // Runs after the token has its line, which is therefore the one where it begins, even if a
        // text goes on over several.
        line += int (std::ranges::count (rest.substr (0, length), '\n'));
        rest.remove_prefix (length);
    }

    tokens.push_back ({ .kind = Token::Kind::end, .characters = "the end", .line = line, .startsLine = true });
}

const Token& Tokens::take()
{
    const auto& token = peek();

    // The end token is never passed, so position stays a valid index however often this is called.
    if (token.kind != Token::Kind::end)
        ++position;

    return token;
}

bool Tokens::takeIf (std::string_view wordOrSign)
{
    // A text's characters include its quotes, so a quoted bracket doesn't match the sign.
    if (! peek().is (wordOrSign))
        return false;

    take();
    return true;
}

void Tokens::expect (std::string_view wordOrSign)
{
    if (! takeIf (wordOrSign))
        failExpecting (wordOrSign);
}

void Tokens::fail (const std::string& message) const
{
    throw Error (peek().line, message);
}

void Tokens::failExpecting (std::string_view wanted) const
{
    static constexpr std::size_t mostShown = 40;
    fail ("Found " + std::string (peek().characters.substr (0, mostShown)) + " when expecting " + std::string (wanted));
}

} // namespace qelt::script
