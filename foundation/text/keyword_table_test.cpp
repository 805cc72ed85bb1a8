/*
 * Looks words up by text and reads one back by its value.
 */
#include "foundation/text/keyword_table.h"
#include <gtest/gtest.h>

TEST(KeywordTable, FindsWords)
{
    static constexpr const char* names[] = {"normal", "bold", "Normal", ""};
    constexpr ZKeywordTable table(names);
    // "NORMAL" finds 0, the first of two equal words. U+0462 ends in the byte of "b" but must not
    // match it.
    const struct {
        const char16_t* text;
        int32_t expected;
    } cases[] = {
        {u"BoLD", 1},
        {u"b\u00F6ld", 1},
        {u"bolder", -1},
        {u"bol", -1},
        {u"NORMAL", 0},
        {u"", 3},
        {u"\u0462old", -1},
    };
    for (auto& c : cases)
        EXPECT_EQ(table.Find(c.text), c.expected) << ZString(c.text).ToUtf8();
    EXPECT_STREQ(table[1], "bold");
}
