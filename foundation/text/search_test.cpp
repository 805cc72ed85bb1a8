/*
 * Runs tables of patterns and filter expressions against texts, covering accents, letter case,
 * start positions and empty input. The rows are independent, and a failure prints its pattern or
 * expression with the text.
 */
#include "foundation/text/search.h"
#include <gtest/gtest.h>

TEST(Search, FindsPatterns)
{
    // The Cyrillic letters share their low bytes with "0", "1" and "2" but must not match them.
    // For "aba" in "ababa" from 1, the window at 1 fails, and the "a" behind it moves the search
    // on by 1.
    const struct {
        const char16_t* pattern;
        bool caseSensitive;
        const char16_t* text;
        int32_t start, expected;
    } cases[] = {
        {u"cafe", false, u"Grand CAF\u00C9", 0, 6},
        {u"Caf\u00E9", true, u"CAF\u00C9", 0, -1},
        {u"Stra\u00DFe", false, u"strasse stra\u00DFe", 0, 8},
        {u"Stra\u00DFe", false, u"STRASSE", 0, -1},
        {u"\u0430\u0431\u0432", false, u"x \u0430\u0431\u0432", 0, 2},
        {u"\u0430\u0431\u0432", false, u"012", 0, -1},
        {u"", false, u"abc", 2, 2},
        {u"", false, u"abc", 4, -1},
        {u"abc", false, u"ab", 0, -1},
        {u"aba", false, u"ababa", 1, 2},
        {u"aba", false, u"ababa", 3, -1},
    };
    for (auto& c : cases)
        EXPECT_EQ(ZSearchPattern(c.pattern, c.caseSensitive).Find(c.text, c.start), c.expected)
            << ZString(c.pattern).ToUtf8() << " in " << ZString(c.text).ToUtf8();
}

TEST(Search, Filters)
{
    // A lone "&" gives one empty term, which is found in every text.
    const struct {
        const char* expression;
        const char* text;
        bool expected;
    } cases[] = {
        {"bass&warm|pad", "Warm Bass 2", true},
        {"bass&warm|pad", "Soft Pad", true},
        {"bass&warm|pad", "Warm Lead", false},
        {"", "anything", true},
        {"|x", "anything", false},
        {"a&&x", "a", false},
        {"&", "anything", true},
    };
    for (auto& c : cases)
        EXPECT_EQ(ZSearchFilter(c.expression).Matches(ZString(c.text)), c.expected) << c.expression << " on " << c.text;
}
