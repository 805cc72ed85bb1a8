/*
 * Converts date and time fields to and from a count of seconds, fills them from the system's
 * clock, and writes and reads them as text. Now and NowUtc differ only in the C function they hand
 * to FromClock. ToSeconds counts the days by its own formula, while FromSeconds goes back through
 * the calendar of <chrono>. Parse splits its text at the first blank and leaves the halves to
 * ParseDate and ParseTime.
 */
#include "foundation/text/datetime.h"
#include "foundation/text/exception.h"
#include "foundation/text/format.h"
#include "foundation/text/scanner.h"
#include <algorithm>
#include <chrono>
#include <ctime>

// The conversion is localtime_r or gmtime_r, which write to the caller's fields and not to a
// buffer shared by threads.
static ZDateTime FromClock(std::tm* (*convert)(const std::time_t*, std::tm*))
{
    using namespace std::chrono;
    // Read once, so that the seconds and the milliseconds below belong to the same moment.
    const auto now = system_clock::now().time_since_epoch();
    const std::time_t seconds = floor<std::chrono::seconds>(now).count();
    std::tm fields = {};
    convert(&seconds, &fields);
    ZDateTime time;
    // A tm counts years from 1900 and months from 0: 124 and 2 are March 2024.
    time.year = int16_t(fields.tm_year + 1900);
    time.month = int8_t(fields.tm_mon + 1);
    time.day = int8_t(fields.tm_mday);
    time.hour = int8_t(fields.tm_hour);
    time.minute = int8_t(fields.tm_min);
    time.second = int8_t(fields.tm_sec);
    time.microsecond = int32_t(floor<milliseconds>(now).count() % 1000 * 1000);
    return time;
}

ZDateTime ZDateTime::Now()
{
    return FromClock(localtime_r);
}

ZDateTime ZDateTime::NowUtc()
{
    return FromClock(gmtime_r);
}

int64_t ZDateTime::ToSeconds() const
{
    static constexpr int16_t daysBefore[] = {0, 31, 59, 90, 120, 151, 181, 212, 243, 273, 304, 334};
    const bool isLeapYear = year > 0 && year % 4 == 0 && (year % 100 != 0 || year % 400 == 0);
    const int y = year;
    // Keeps the index into daysBefore valid: month 0 counts as January, 13 as December.
    const int m = std::clamp<int>(month, 1, 12);
    // Leap days are counted up to the year before; isLeapYear adds this year's once February is
    // over. The 366 makes the first day 0: for 0001-01-01 the sum is 365 + 1 - 366.
    const int64_t days
        = 365 * y + (y - 1) / 4 + (1 - y) / 100 + (y - 1) / 400 + daysBefore[m - 1] + (isLeapYear && m > 2) + day - 366;
    return days * 86400 + hour * 3600 + minute * 60 + second;
}

int64_t ZDateTime::ToMicroseconds() const
{
    return ToSeconds() * 1'000'000 + microsecond;
}

ZDateTime ZDateTime::FromSeconds(int64_t seconds)
{
    using namespace std::chrono;
    const sys_seconds time{std::chrono::seconds(seconds - SecondsAt1970)};
    // Rounds down, not toward zero, so the clock time is never negative: one second before 1970 is
    // 1969-12-31 23:59:59.
    const auto midnight = floor<days>(time);
    const year_month_day date = midnight;
    const hh_mm_ss clock{time - midnight};
    ZDateTime result;
    result.year = int16_t(int(date.year()));
    result.month = int8_t(unsigned(date.month()));
    result.day = int8_t(unsigned(date.day()));
    result.hour = int8_t(clock.hours().count());
    result.minute = int8_t(clock.minutes().count());
    result.second = int8_t(clock.seconds().count());
    return result;
}

ZString ZDateTime::DateToText() const
{
    return ZFormat("{0:04}-{1:02}-{2:02}", year, month, day);
}

ZString ZDateTime::TimeToText(bool withMicroseconds) const
{
    if (withMicroseconds)
        return ZFormat("{0:02}:{1:02}:{2:02}.{3}", hour, minute, second, microsecond);
    return ZFormat("{0:02}:{1:02}:{2:02}", hour, minute, second);
}

void ZDateTime::ParseDate(const ZString& text)
{
    ZTextScanner("{0}-{1}-{2}", text).GetInt(year).GetInt(month).GetInt(day);
}

void ZDateTime::ParseTime(const ZString& text)
{
    ZTextScanner("{0}:{1}:{2}.{3}", text).GetInt(hour).GetInt(minute).GetInt(second).GetInt(microsecond);
}

ZDateTime ZDateTime::Parse(ZString text)
{
    // Has to come first, or a blank at the start would be taken for the one between date and time.
    text.Trim();
    const int32_t blank = text.Find(u' ');
    if (blank < 0)
        throw ZException("Invalid datetime format.");
    ZDateTime time;
    time.ParseDate(text.Left(blank));
    time.ParseTime(text.Mid(blank + 1));
    return time;
}
