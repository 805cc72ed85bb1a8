/*
 * Checks ZDateTime against known day counts, by converting back and forth, through text and
 * against the system's clock. The clock tests allow for the time that passes between two readings.
 */
#include "foundation/text/datetime.h"
#include "foundation/text/exception.h"
#include <ctime>
#include <gtest/gtest.h>

// The time stays at midnight, so differences between such dates are whole days.
static ZDateTime Date(int year, int month, int day)
{
    ZDateTime date;
    date.year = int16_t(year);
    date.month = int8_t(month);
    date.day = int8_t(day);
    return date;
}

TEST(DateTime, CountsDays)
{
    const int64_t day = 86400;
    EXPECT_EQ(Date(1, 1, 1).ToMicroseconds(), 0);
    EXPECT_EQ(Date(1, 1, 2).ToMicroseconds(), day * 1'000'000);
    EXPECT_EQ(Date(1980, 1, 1).ToSeconds(), 722814 * day);
    EXPECT_EQ(Date(2000, 3, 1).ToSeconds(), 730179 * day);
    // 2024 has a February 29, so two days lie between; 1900, a century not divisible by 400, has
    // none.
    EXPECT_EQ(Date(2024, 3, 1).ToSeconds() - Date(2024, 2, 28).ToSeconds(), 2 * day);
    EXPECT_EQ(Date(1900, 3, 1).ToSeconds() - Date(1900, 2, 28).ToSeconds(), day);
    // A month past the end counts as December.
    EXPECT_EQ(Date(2023, 13, 1).ToSeconds(), Date(2023, 12, 1).ToSeconds());
    EXPECT_EQ(Date(1970, 1, 1).ToSeconds(), ZDateTime::SecondsAt1970);
}

TEST(DateTime, CountsBack)
{
    // Steps of about 88.6 days over some 2505 years reach changing times of day as well as dates.
    for (int64_t seconds = 0; seconds < 2500ll * 366 * 86400; seconds += 7'654'321)
        ASSERT_EQ(ZDateTime::FromSeconds(seconds).ToSeconds(), seconds);
}

TEST(DateTime, ReadsAndWritesText)
{
    // Only the first blank separates. With three of them the time part still begins with blanks,
    // isn't read and stays 00:00:00.
    const struct {
        const char* text;
        const char* expected;
    } cases[] = {
        {"2024-03-01 09:05:00", "2024-03-01 09:05:00"},
        {" 2024-3-1 7:5:0 \n", "2024-03-01 07:05:00"},
        {"2024-03-01   09:05:07", "2024-03-01 00:00:00"},
        {"abc 12:30", "0000-01-01 12:30:00"},
    };
    for (auto& c : cases)
        EXPECT_EQ(ZDateTime::Parse(c.text).ToText(), c.expected);
    EXPECT_THROW(ZDateTime::Parse("2024-03-01"), ZException);

    ZDateTime time;
    time.ParseTime("12:30:45.5");
    EXPECT_EQ(time.microsecond, 5);
    EXPECT_EQ(time.TimeToText(true), "12:30:45.5");
}

TEST(DateTime, KnowsTheTime)
{
    const int64_t now = std::time(nullptr) + ZDateTime::SecondsAt1970;
    EXPECT_NEAR(double(ZDateTime::NowUtc().ToSeconds()), double(now), 2);
    // Time zones are whole quarters of an hour.
    const int64_t offset = ZDateTime::Now().ToSeconds() - now + 2;
    // The 2 added above turns a deviation of -2 to 2 seconds into 0 to 4. The second 900 is for
    // zones behind UTC: five hours behind and one second late is -17997, whose remainder -897
    // becomes 3.
    EXPECT_LE((offset % 900 + 900) % 900, 4);
}
