/*
 * Checks where ZFormat puts its arguments, how it writes numbers and which patterns it refuses,
 * then how Guard and Attempt treat exceptions. The tables hold finished texts, since the
 * constructor of ZFormat already does all the work.
 */
#include "foundation/text/format.h"
#include "foundation/text/exception.h"
#include "tools/testing/expected_drops.h"
#include <gtest/gtest.h>

TEST(Format, PlacesItsArguments)
{
    // "{{{0}}}" is an escaped brace, a placeholder and another escaped brace. The last case shows
    // that an inserted argument isn't searched for placeholders.
    const struct {
        ZString text;
        const char* expected;
    } cases[] = {
        {ZFormat("{1} and {0}", "a", "b"), "b and a"},
        {ZFormat("{1}{0}", "a", "b"), "ba"},
        {ZFormat("{2}{0}{1}", "x", "y", "z"), "zxy"},
        {ZFormat("{{{0}}}", "key"), "{key}"},
        {ZFormat("a}}b"), "a}b"},
        {ZFormat("a}b"), "ab"},
        {ZFormat("ab}"), "ab"},
        {ZFormat("{0} and {1}", "a"), "a and "},
        {ZFormat("<{}>", "a"), "<a>"},
        {ZFormat("{0} {0}", "a"), " a"},
        {ZFormat("{0}{1}{0}", "a", "b"), "ba"},
        {ZFormat("{0} {2}", "a", "b", "c"), "a c"},
        {ZFormat("{0}", "{1}"), "{1}"},
    };
    for (auto& c : cases)
        EXPECT_EQ(c.text, c.expected);
}

TEST(Format, WritesNumbers)
{
    // A width is a minimum: 300 keeps its three digits "12C". A minus sign doesn't count towards
    // it either, as "-0005" shows.
    const struct {
        ZString text;
        const char* expected;
    } cases[] = {
        {ZFormat("{0:02}:{1:02}:{2:02}", 5, 7, 9), "05:07:09"},
        {ZFormat("{0:04}-{1:02}-{2:02}", 2024, 3, 1), "2024-03-01"},
        {ZFormat("{0x;02}", 10), "0A"},
        {ZFormat("{0x;02}", 300), "12C"},
        {ZFormat("{0x}", -255), "-FF"},
        {ZFormat("{0:04}", -5), "-0005"},
        {ZFormat("{0+:04}", 5), "+0005"},
        {ZFormat("{0: 4}", 5), "   5"},
        {ZFormat("{0:2}", 5), "5"},
        {ZFormat("{0+} {1+} {2+}", 0, 5, -5), "0 +5 -5"},
        {ZFormat("{0+}", 0.00000000005), "0.0000"},
        {ZFormat("{0.1}%", 12.345), "12.3%"},
        {ZFormat("{0}", 2.0), "2.0000"},
        {ZFormat("{0.0}", 2.5), "2"},
        {ZFormat("{0.2}", -0.0000001), "0.00"},
        {ZFormat("{0;+.02}", 1.5f), "+1.50"},
        {ZFormat("{0x;02}{1x;02}{2x;02}{3x;02}", 255u, 128u, 0u, uint8_t(255)), "FF8000FF"},
    };
    for (auto& c : cases)
        EXPECT_EQ(c.text, c.expected);
}

TEST(Format, RefusesBrokenPatterns)
{
    // The first three end before their "}", the others name an index outside 0 to 31.
    for (const char* pattern : {"abc{", "{0", "{0:02", "{32}", "{-1}"})
        EXPECT_THROW(ZFormat{pattern}, ZException) << pattern;
    // 31 is the last index allowed; without an argument its place stays empty.
    EXPECT_EQ(ZString(ZFormat("{31}")), "");
}

TEST(Exception, GuardStopsEverythingAndTracesTheForeign)
{
    // Static, because the lambda below captures nothing and couldn't reach a local text.
    static ZString traced;
    traced = {};
    SetSystemExceptionTrace([](const ZString& text) { traced += text; });
    ExpectedDrops drops;
    EXPECT_TRUE(Guard("a", [] { }));
    // Both calls return false for a ZException, but only Guard adds to the count of drops.
    EXPECT_FALSE(Attempt("b", [] { throw ZException("known"); }));
    EXPECT_EQ(drops.GetCount(), 0);
    EXPECT_FALSE(Guard("b", [] { throw ZException("known"); }));
    EXPECT_EQ(drops.GetCount(), 1);
    EXPECT_EQ(traced, "");
    // An int is no ZException, so it is traced together with the name given to Guard.
    EXPECT_FALSE(Guard("c", [] { throw 1; }));
    EXPECT_EQ(traced, "SYSTEM EXCEPTION! c");
    // Keeps later tests from writing into this one's text.
    SetSystemExceptionTrace(nullptr);
}
