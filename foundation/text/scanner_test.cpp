/*
 * Checks how texts are split and how reading goes on or stops at a field without digits.
 */
#include "foundation/text/scanner.h"
#include "foundation/text/exception.h"
#include <gtest/gtest.h>

TEST(TextScanner, SplitsByThePattern)
{
    // In "0.25;0.5" no comma ends the first field, so it takes the whole text, and ParseDouble
    // stops at the semicolon.
    const struct {
        const char* pattern;
        const char* text;
        int32_t count;
        std::vector<double> values;
    } cases[] = {
        {"{0},{1}", "0.25,0.5", 2, {0.25, 0.5}},
        {"{0},{1}", "0.25;0.5", 1, {0.25}},
        {"{0} {1}", "12 \t  34", 2, {12, 34}},
        {"{0} {1}", "12 ", 1, {12}},
        {"{1}/{0}", "1/2", 2, {2, 1}},
        {"{0:04}-{1:02}-{2:02}", "2024-03-01", 3, {2024, 3, 1}},
        {"{0:02}:{1:02}:{2:02}.{3}", "12:30:45.5", 4, {12, 30, 45, 5}},
        {"x={0}", "y=5", 0, {}},
        {"{{{0}}}", "{5}", 1, {5}},
        {"{0} dB  ", "5 dB ", 1, {5}},
        {"{0}", "", 0, {}},
    };
    for (auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.pattern << " on " << c.text);
        ZTextScanner scanner(c.pattern, c.text);
        EXPECT_EQ(scanner.GetFieldCount(), c.count);
        for (double expected : c.values) {
            // A value no case expects, so a field that stores nothing is noticed.
            double value = -1;
            scanner.GetDouble(value);
            EXPECT_EQ(value, expected);
        }
    }
    EXPECT_THROW(ZTextScanner("{0", "5"), ZException);
}

TEST(TextScanner, ReadsIntegers)
{
    // 7 shows where nothing was stored: "abc" gives 0 and ends the reading, so the second number
    // keeps it.
    int32_t first = 7;
    int8_t second = 7;
    ZTextScanner words("{0},{1}", "abc,5");
    words.GetInt(first).GetInt(second);
    EXPECT_EQ(first, 0);
    EXPECT_EQ(second, 7);
    EXPECT_EQ(words.GetFieldCount(), 0);

    ZTextScanner("{0x},{1}", "1F,300").GetInt(first).GetInt(second);
    EXPECT_EQ(first, 31);
    EXPECT_EQ(second, 44);
    // A lone minus sign counts as something read, so the reading goes on.
    ZTextScanner("{0},{1}", "-,12abc").GetInt(first).GetInt(second);
    EXPECT_EQ(first, 0);
    EXPECT_EQ(second, 12);

    int64_t wide[] = {7, 7};
    // GetInt64 doesn't stop at "abc", and the second number needs more than 32 bits.
    ZTextScanner("{0},{1}", "abc,5000000000").GetInt64(wide[0]).GetInt64(wide[1]);
    EXPECT_EQ(wide[0], 0);
    EXPECT_EQ(wide[1], 5'000'000'000);
}
