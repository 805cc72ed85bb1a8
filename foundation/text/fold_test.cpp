/*
 * Checks folding and the three orders with tables of cases. Names and natural order are also
 * compared with their arguments swapped, which must turn the sign round.
 */
#include "foundation/text/fold.h"
#include <gtest/gtest.h>

TEST(Fold, RemovesAccents)
{
    // 0x1D5 loses two marks at once, while letters such as 0xC6 and 0xDF are their own base and
    // stay.
    const struct {
        char16_t character, base;
    } cases[] = {
        {0x41, 'A'},
        {0xC0, 'A'},
        {0xC5, 'A'},
        {0xC6, 0xC6},
        {0xDF, 0xDF},
        {0x1D5, 'U'},
        {0x1EA0, 'A'},
        {0x385, 0xA8},
        {0x1E9B, 0x17F},
        {0x2260, '='},
        {0x3CE, 0x3C9},
        {0xFB4E, 0x5E4},
        {0x212B, 0x212B},
        {0x344, 0x344},
        {0xAC01, 0xAC01},
        {0xFFFF, 0xFFFF},
    };
    for (auto& c : cases)
        EXPECT_EQ(FoldAccent(c.character), c.base) << int(c.character);
    // Accents go but case stays, so the last letter is a capital "E".
    EXPECT_EQ(FoldAccents(u"R\u00E9sum\u00C9"), "ResumE");
}

// The comparisons promise only a sign, not a size, so results are reduced to -1, 0 or 1.
static int Sign(int32_t value)
{
    return (value > 0) - (value < 0);
}

TEST(Fold, ComparesNames)
{
    // Without accents "e" still comes after "E", hence 1 for "RESUME". The two Greek letters
    // differ in case, which only counts as equal for ASCII.
    const struct {
        const char16_t *a, *b;
        int noCase, accents;
    } cases[] = {
        {u"R\u00E9sum\u00E9", u"RESUME", 0, 1},
        {u"R\u00E9sum\u00E9", u"Resume", 0, 0},
        {u"abc", u"abcd", -1, -1},
        {u"", u"a", -1, -1},
        {u"Stra\u00DFe", u"STRASSE", 1, 1},
        {u"\u03AC", u"\u0386", 1, 1},
        {u"", u"", 0, 0},
    };
    for (auto& c : cases) {
        SCOPED_TRACE(ZString(c.a).ToUtf8() + " and " + ZString(c.b).ToUtf8());
        EXPECT_EQ(Sign(CompareNoCaseFolded(c.a, c.b)), c.noCase);
        EXPECT_EQ(Sign(CompareNoCaseFolded(c.b, c.a)), -c.noCase);
        EXPECT_EQ(EqualNoCaseFolded(c.a, c.b), c.noCase == 0);
        EXPECT_EQ(Sign(CompareAccentInsensitive(c.a, c.b)), c.accents);
    }
}

TEST(Fold, ComparesNaturally)
{
    // In "abc9" the digits belong to a word, so "9" is compared with "1" and comes later. The long
    // rows of nines wrap to the same value. "2 01 " comes after "2 1" only by its last blank.
    const struct {
        const char16_t *a, *b;
        int expected;
    } cases[] = {
        {u"Preset 9", u"Preset 10", -1},
        {u"Preset 010", u"preset 10", 0},
        {u"abc9", u"abc10", 1},
        {u"10 b", u"10b", 0},
        {u"\u00C4pfel", u"apfel", 0},
        {u"2", u"2a", -1},
        {u"a - b", u"a + b", 1},
        {u"", u"a", -1},
        {u"2 1", u"2 01 ", -1},
        {u"99999999999999999999999", u"99999999999999999999999", 0},
        {u"\u00C4ther 2", u"B", -1},
    };
    for (auto& c : cases) {
        SCOPED_TRACE(ZString(c.a).ToUtf8() + " and " + ZString(c.b).ToUtf8());
        EXPECT_EQ(Sign(CompareNatural(c.a, c.b)), c.expected);
        EXPECT_EQ(Sign(CompareNatural(c.b, c.a)), -c.expected);
    }
}
