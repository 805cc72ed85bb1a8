/*
 * Checks the values read and the number of characters used, then the rounding. Many cases end in
 * characters that must not be read.
 */
#include "foundation/text/number.h"
#include <gtest/gtest.h>

TEST(Number, ReadsIntegers)
{
    // "7b:" in base 12 is 7 * 12 + 11 = 95. The last number is one above the greatest int64_t and
    // wraps to the smallest.
    const struct {
        const char16_t* text;
        uint32_t base;
        int64_t expected;
        size_t read;
    } cases[] = {
        {u"12abc", 10, 12, 2},
        {u"-5", 10, -5, 2},
        {u"-", 10, 0, 1},
        {u"", 10, 0, 0},
        {u" 5", 10, 0, 0},
        {u"1Fg", 16, 31, 2},
        {u"-fF", 16, -255, 3},
        {u"1012", 2, 5, 3},
        {u"7b:", 12, 95, 2},
        {u"7c", 12, 7, 1},
        {u"9223372036854775808", 10, INT64_MIN, 19},
    };
    for (auto& c : cases) {
        size_t read;
        EXPECT_EQ(ParseInt(c.text, c.base, &read), c.expected);
        EXPECT_EQ(read, c.read);
    }
    // 300 - 256 = 44: the cast keeps the low eight bits.
    EXPECT_EQ(int8_t(ParseInt(u"300")), 44);
}

TEST(Number, ReadsNumbers)
{
    const double infinity = std::numeric_limits<double>::infinity();
    // In "1,234.5" the comma is the decimal point, so the second point ends the number after five
    // characters. "2e" has no exponent digits, so only "2" is read.
    const struct {
        const char16_t* text;
        double expected;
        size_t read;
    } cases[] = {
        {u"3,5", 3.5, 3},
        {u"1,234.5", 1.234, 5},
        {u"", 0, 0},
        {u" \t+.5dB", 0.5, 5},
        {u"-1e3x", -1000, 4},
        {u"2e", 2, 1},
        {u"+-2", 0, 0},
        {u"inf", 0, 0},
        {u"nan", 0, 0},
        {u"0x10", 0, 1},
        {u"-1e999", -infinity, 6},
        {u"1e-999", 0, 6},
        {u"1E+99999999999", infinity, 14},
        {u"1e-99999999999", 0, 14},
        {u"\u0661", 0, 0},
    };
    for (auto& c : cases) {
        size_t read;
        EXPECT_EQ(ParseDouble(c.text, &read), c.expected);
        EXPECT_EQ(read, c.read);
    }
    // Too great by its digits alone, without an exponent.
    EXPECT_EQ(ParseDouble(std::u16string(400, u'9')), infinity);
}

TEST(Number, Rounds)
{
    // Ties go to the even neighbour, so 2.5 goes down and -3.5 goes to -4.
    EXPECT_EQ(RoundToInt(2.5), 2);
    EXPECT_EQ(RoundToInt(-3.5), -4);
    EXPECT_EQ(RoundToInt(2147483647.4), 2147483647);
    EXPECT_EQ(RoundToInt(3e9), 0);
    EXPECT_EQ(RoundToInt(-1e300), 0);
    EXPECT_EQ(RoundToInt(std::nan("")), 0);
}
