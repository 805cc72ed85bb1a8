/*
 * Checks the script machine from the outside: each case is a whole program, and its result or
 * error is compared as text. A helper runs the program in a machine of its own and reads the
 * global r, so a case hands over its answer by assigning to r. The tests go through results, then
 * error messages with their lines, then programs that run into a limit. The last one turns the
 * limits around, so that time decides and not the number of steps.
 */
#include "lumen/script/Machine.h"
#include <gtest/gtest.h>

using namespace qelt::script;

namespace
{

/** What the expression or program gives as the global variable r, as a text; or the error. */
std::string run (const std::string& program,
                 const Limits& limits = { .steps = 1'000'000, .seconds = 1000.0, .bytes = 4 << 20 })
{
    // Errors of parsing and of running both come back as text. Other types of exception pass
    // through to gtest, which fails the test.
    try
    {
        Machine machine (limits);
        machine.run (program);
        // A program without a global r gives "nothing", which keeps it apart from an r that holds
        // undefined. The result is copied into a std::string while the machine still exists.
        const auto* result = machine.findGlobal ("r");
        return result != nullptr ? std::string (machine.toText (*result)) : "nothing";
    }
    catch (const Error& error)
    {
        return error.what();
    }
}

std::string repeat (const std::string& text, int count)
{
    std::string repeated;

    while (count-- > 0)
        repeated += text;

    return repeated;
}

} // namespace

// In the case that gives 534, 2 ** 3 ** 2 groups from the right to 512, -7 % 4 keeps the sign of
// its left side and gives -3, and the operators on bits add 9 and 16. In '5' * 2 + '1' + 2 the
// product is the number 10, but each + after it meets a text and joins.
TEST (Script, Computes)
{
    // Some cases pin the order of evaluation. In a[i++] = i the index 0 is worked out before the
    // right side, which then sees 1, so a[0] + a[1] is 1 + 2. The undeclared x after || must stay
    // unread, or the case would end in an error. Each counter keeps its own n: a goes from 1 to 3
    // and 5, b from 10 to 12 and 14, which makes 19.
    struct { const char* program; const char* expected; } cases[] = {
        { "r = 1 + 2 * 3 - 4 / 8",                                      "6.5" },
        { "r = 2 ** 3 ** 2 + -7 % 4 + (5 & 3 | 8) + (1 << 4)",          "534" },
        { "r = -1 >>> 0",                                               "4294967295" },
        { "r = .5e1 + 0x10 + 1.",                                       "22" },
        { "r = '5' * 2 + '1' + 2",                                      "1012" },
        { "r = 1 < 2 && 'a' < 'b' && !(3 <= 2) || x",                   "true" },
        { "r = ''; [1 == '1', 1 === '1', null == undefined, null == 0, 1 != 2, 1 !== 1].forEach(x => r += +x)",
          "101010" },
        { "var a = [1, 2, 3].map((x, i) => x * i).slice(-2); r = a[0] + '/' + a[1] + '/' + a.slice('x').length",
          "2/6/2" },
        { "r = 100000 + '/' + Math.min(NaN, 1) + '/' + ~5 + '/' + { 1.0: 'a\\'b' }[1]", "100000/NaN/-6/a'b" },
        { "\xef\xbb\xbfvar\xc2\xa0r\xc2\xa0= 1",                        "1" },
        { "r = 0 || 'or'",                                              "or" },
        { "r = typeof x + typeof 1 + typeof 'a' + typeof [] + typeof Math.sin",
          "undefinednumberstringobjectfunction" },
        { "var i = 1; r = i++ + ++i; r = r * 10 + i--; r -= 3",         "40" },
        { "var a = [1, 2,]; a[3] = 4; a.push(5); a[0] += 10; r = a[0] + a.length + '/' + a[2]", "16/undefined" },
        { "var a = [1, 2, 3], i = 0; a[i++] = i; r = a[0] + a[1]",      "3" },
        { "var o = { x: 1, 'y z': 2, f: function() { return this.x } }; o.q = 5; r = o.x + o['y z'] + o.q + o.f()",
          "9" },
        { "function P(x) { this.x = x } r = new P(4).x + new Array(3).length", "7" },
        { "r = Math.max(1, 7, 3) + Math.min(2, 1) + Math.pow(2, 3) + Math.round(2.5) + Math.abs(-1)", "20" },
        { "r = ''; [Math.cos, Math.tan, Math.asin, Math.acos, Math.atan, Math.sinh, Math.cosh, Math.tanh, Math.asinh, "
          "Math.atanh, Math.toDegrees, Math.toRadians].forEach(f => r += ' ' + Math.round(f(0.5) * 1000))",
          " 878 546 524 1047 464 521 1128 462 481 549 28648 9" },
        { "r = ''; [Math.ceil, Math.acosh, Math.log10, Math.log2].forEach(f => r += ' ' + Math.round(f(1.5) * 1000))",
          " 2000 962 176 585" },
        { "r = ''; [Math.sign, Math.floor, Math.trunc, Math.sqr, Math.cbrt].forEach(f => r += ' ' + "
          "Math.round(f(-1.5) * 1000))", " -1000 -2000 -1000 2250 -1145" },
        { "r = [3, 7].pop() + '/' + Math.hypot(3, 4) + '/' + Math.range(9, 1, 6) + '/' + Math.atan2(0, -1) / Math.PI",
          "7/5/6/1" },
        { "r = '' + isNaN(NaN) + isFinite(Infinity) + (Math.random() < 1)", "truefalsetrue" },
        { "r = 0; for (var i = 0; i < 10; i++) { if (i == 2) continue; if (i > 4) break; r += i }", "8" },
        { "r = 0; while (r < 5) r++; do r++; while (r < 3)",            "6" },
        { "let x = 1; { let x = 2; } for (let x = 5; x < 6; x++); r = x",  "1" },
        { "r = f(5); function f(n) { return n < 2 ? 1 : n * f(n - 1) }",   "120" },
        { "function f(a, b) { var c; c = a; return b === undefined && c } r = f(3)", "3" },
        { "function f(a) { var b; return b } r = f(1, 2, 3)",           "undefined" },
        // Variables that outlive their call, two functions deep.
        { "function counter(n) { var step = 2; return () => { return () => n += step } } "
          "var a = counter(1)(), b = counter(10)(); a(); b(); r = a() + b()", "19" },
        { "function outer(x) { function inner() { return x * 2 } x = 4; return inner() } r = outer(1)", "8" },
        { "r = 1 // a comment\nr = r + /* 2 */ 3\n;r += 1\r\n",          "5" },
        { "function f() { return\n 5 } r = f()",                       "undefined" },
        { "if (0) r = 1; else if (1) r = 2; else r = 3",                "2" },
    };
    for (const auto& c : cases)
        EXPECT_EQ (run (c.program), c.expected) << c.program;
}

TEST (Script, SaysWhatIsWrongAndWhere)
{
    struct { std::string program; const char* expected; } cases[] = {
        { "r = 1;\nr = x;",                             "Line 2: x is not defined" },
        { "\n\nvar = 5",                                "Line 3: Found = when expecting a name" },
        { "function f( {",                              "Line 1: Found { when expecting a name" },
        { "if (1) {\n",                                 "Line 2: Found the end when expecting }" },
        { "r = 'abc\n'",                                "Line 1: This text has no end" },
        { "/* abc",                                     "Line 1: This comment has no end" },
        { "1 = 2",                                      "Line 1: This can't be assigned to" },
        { "try { } catch (e) { }",                      "Line 1: Unexpected try" },
        { "var a;\na.b = 1",                            "Line 2: undefined has no members" },
        { "var a;\nr = a.b",                            "Line 2: undefined has no b" },
        { "r = Math.foo(1)",                            "Line 1: foo is not a function" },
        { "for (var i = 0; i < 2; i.a.b)\n{\n i++ }",   "Line 1: undefined has no b" },
        { "for (;;) { function f() { break } }",        "Line 1: break stands outside of a loop" },
        { "r = 1e999",                                  "Line 1: This number can't be read" },
        { "r = 1 +",                                    "Line 1: The program ends too early" },
        { "function f() {\n throw 'oh ' + 1 }\nf()",    "Line 2: oh 1" },
    };
    for (const auto& c : cases)
        EXPECT_EQ (run (c.program), c.expected) << c.program;
}

// The default limits of run allow 1,000,000 steps but 1000 seconds, so the steps run out long
// before the clock does.
TEST (Script, EndsProgramsThatWouldHarmTheHost)
{
    // f(60) is at most 61 calls deep but would need over 2 to the power of 60 calls, so the steps
    // stop it and not the recursion limit. Memory runs out even where the program keeps nothing,
    // as with the discarded [1, 2, 3]. A chain of 10000 additions doesn't nest the parser's calls,
    // yet makes a tree 10000 nodes deep, hence a message other than that for 2**, which recurses
    // while parsing.
    struct { std::string program; const char* expected; } cases[] = {
        { "while (true);",                              "Line 1: Execution timed-out" },
        { "for (;;) { }",                               "Line 1: Execution timed-out" },
        { "var f = n => f(n - 1) + f(n - 1)\nf(1)",     "Line 1: Too much recursion" },
        { "var f = n => n < 1 ? 1 : f(n - 1) + f(n - 1)\nf(60)",     "Line 1: Execution timed-out" },
        { "function f() { [1].map(f) } f()",            "Line 1: Too much recursion" },
        { "var a = Array(20000); for (;;) a.forEach(Math.sin)",      "Line 1: Execution timed-out" },
        { "var a = [0]; for (;;) a.push(1, 2, 3, 4)",   "Line 1: Out of memory" },
        { "var o = {}; for (var i = 0;; i++) o[i]",     "Line 1: Out of memory" },
        { "var s = 'ab'; for (;;) s += s",              "Line 1: A text is too long" },
        { "for (;;) [1, 2, 3]",                         "Line 1: Out of memory" },
        { "var a = []; a[1e9] = 1",                     "Line 1: An array can't have this length or index" },
        { repeat ("(", 100000),                         "Line 1: This is too deeply nested" },
        { repeat ("!", 100000) + "1",                   "Line 1: This is too deeply nested" },
        { repeat ("{", 100000),                         "Line 1: This is too deeply nested" },
        { repeat ("x=>", 80000) + "1",                  "Line 1: This is too deeply nested" },
        { repeat ("2**", 80000) + "2",                  "Line 1: This is too deeply nested" },
        { repeat ("1+", 10000) + "1",                   "Line 1: This is too long or too deeply nested" },
        { repeat (";", 1000000),                        "The program is too long" },
    };
    // Some programs have up to a million characters, so a failure shows just the first 100.
    for (const auto& c : cases)
        EXPECT_EQ (run (c.program), c.expected) << c.program.substr (0, 100);
}

// Some steps take a thousand times as long as most. With no end to the steps, only the clock can end these.
TEST (Script, EndsProgramsOfSlowSteps)
{
    // bytes gets what Limits itself provides and not the 4 MiB of run, since the braces make a new
    // Limits. The quotient of 1e308 and 3e-308 would be near 3e615, beyond the range of a double,
    // and fmod still has to find the exact remainder.
    for (const auto* program : { "for (;;) 1e308 % 3e-308", "var o = {}; for (var i = 0;; i++) o[i] = 1" })
        EXPECT_EQ (run (program, { .steps = INT64_MAX, .seconds = 0.02 }), "Line 1: Execution timed-out") << program;
}
