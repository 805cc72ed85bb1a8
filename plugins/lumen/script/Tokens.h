#pragma once
#include "lumen/script/Error.h"
#include <string_view>
#include <vector>

namespace qelt::script
{

struct Token
{
    enum class Kind { end, number, text, word, sign };

    /** Whether the token is this word or sign. */
    bool is (std::string_view wanted) const     { return characters == wanted; }

    /** A word that the language hasn't reserved. */
    bool isName() const;

    /** What a text token stands for: its characters without the quotes and escapes. */
    std::string getText() const;

    Kind kind = Kind::end;
    std::string_view characters;        // as they stand in the program, a text's with the quotes
    double number = 0.0;
    int line = 0;
    bool startsLine = false;            // a semicolon may be left out before it
};

/** Hands out a program's tokens one by one. The program's text must outlive this object. After the last token every
    further one is the end token. */
class Tokens
{
public:
    explicit Tokens (std::string_view program);

    const Token& peek (std::size_t ahead = 0) const   { return tokens[std::min (position + ahead, tokens.size() - 1)]; }
    const Token& getLastTaken() const                   { return tokens[position - 1]; }

    const Token& take();
    bool takeIf (std::string_view wordOrSign);

    /** Takes the next token if it is this word or sign, or else throws an Error. */
    void expect (std::string_view wordOrSign);

    // Both throw an Error with the next token's line.
    [[noreturn]] void fail (const std::string& message) const;
    [[noreturn]] void failExpecting (std::string_view wanted) const;

private:
    std::vector<Token> tokens;
    std::size_t position = 0;
};

} // namespace qelt::script
