#include "lumen/script/Machine.h"
#include <gtest/gtest.h>

using namespace qelt::script;

namespace
{

/** What the expression or program gives as the global variable r, as a text; or the error. */
std::string run (const std::string& program)
{
    try
    {
        Machine machine;
        machine.run (program);
        const auto* result = machine.findGlobal ("r");
        return result != nullptr ? std::string (machine.toText (*result)) : "nothing";
    }
    catch (const Error& error)
    {
        return error.what();
    }
}

} // namespace

TEST (Script, Computes)
{
    struct { const char* program; const char* expected; } cases[] = {
        { "r = 1 + 2 * 3 - 4 / 8",                                      "6.5" },
        { "r = 2 ** 3 ** 2 + -7 % 4 + (5 & 3 | 8) + (1 << 4)",          "534" },
        { "r = -1 >>> 0",                                               "4294967295" },
        { "r = .5e1 + 0x10 + 1.",                                       "22" },
        { "r = '5' * 2 + '1' + 2",                                      "1012" },
        { "r = 1 < 2 && 'a' < 'b' && !(3 <= 2) || x",                   "true" },
        { "r = [1 == '1', 1 === '1', null == undefined, null == 0].map(x => x ? 1 : 0).slice(0, 4).length", "4" },
        { "r = 0 || 'or'",                                              "or" },
        { "r = typeof x + typeof 1 + typeof 'a' + typeof [] + typeof Math.sin",    "undefinednumberstringobjectfunction" },
        { "var i = 1; r = i++ + ++i; r = r * 10 + i--; r -= 3",         "40" },
        { "var a = [1, 2,]; a[3] = 4; a.push(5); a[0] += 10; r = a[0] + a.length + '/' + a[2]", "16/undefined" },
        { "var a = [1, 2, 3], i = 0; a[i++] = i; r = a[0] + a[1]",      "3" },
        { "var o = { x: 1, 'y z': 2, f: function() { return this.x } }; o.q = 5; r = o.x + o['y z'] + o.q + o.f()", "9" },
        { "function P(x) { this.x = x } r = new P(4).x + new Array(3).length", "7" },
        { "r = Math.max(1, 7, 3) + Math.min(2, 1) + Math.pow(2, 3) + Math.round(2.5) + Math.abs(-1)", "20" },
        { "r = 0; for (var i = 0; i < 10; i++) { if (i == 2) continue; if (i > 4) break; r += i }", "8" },
        { "r = 0; while (r < 5) r++; do r++; while (r < 3)",            "6" },
        { "let x = 1; { let x = 2; } for (let x = 5; x < 6; x++); r = x",  "1" },
        { "r = f(5); function f(n) { return n < 2 ? 1 : n * f(n - 1) }",   "120" },
        { "function f(a, b) { var c; c = a; return b === undefined && c } r = f(3)", "3" },
        { "function f(a) { var b; return b } r = f(1, 2, 3)",           "undefined" },
        // Variables that outlive their call, two functions deep.
        { "function counter(n) { var step = 2; return () => { return () => n += step } } var a = counter(1)(), b = counter(10)(); a(); b(); r = a() + b()", "19" },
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
        { "r = Math.foo(1)",                            "Line 1: This is not a function" },
        { "function f() {\n throw 'oh ' + 1 }\nf()",    "Line 2: oh 1" },
        { "while (true);",                              "Line 1: Execution timed-out" },
        { "for (;;) { }",                               "Line 1: Execution timed-out" },
        { "var f = n => f(n - 1) + f(n - 1)\nf(1)",     "Line 1: Too much recursion" },
        { "var f = n => n < 1 ? 1 : f(n - 1) + f(n - 1)\nf(60)",     "Line 1: Execution timed-out" },
        { "function f() { [1].map(f) } f()",            "Line 1: Too much recursion" },
        { "var a = [0]; a.forEach(x => a.push(x))",     "Line 1: Out of memory" },
        { "var s = 'ab'; for (;;) s += s",              "Line 1: Out of memory" },
        { "for (;;) [1, 2, 3]",                         "Line 1: Out of memory" },
        { "var a = []; a[1e9] = 1",                     "Line 1: An array can't have this length or index" },
        { std::string (100000, '('),                    "Line 1: This is too deeply nested" },
        { std::string (100000, '-') + "1",              "Line 1: This is too deeply nested" },
        { std::string (100000, '{'),                    "Line 1: This is too deeply nested" },
    };
    for (const auto& c : cases)
        EXPECT_EQ (run (c.program), c.expected) << c.program.substr (0, 100);

    std::string sum = "r = 1";
    for (int i = 0; i < 10000; ++i)
        sum += " + 1";
    EXPECT_EQ (run (sum), "Line 1: This is too long or too deeply nested");
}
