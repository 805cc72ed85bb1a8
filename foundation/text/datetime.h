#pragma once
#include "foundation/text/string.h"

// A date and a clock time, without a time zone. Nothing checks the fields.
class ZDateTime {
public:
    int16_t year = 1980;
    int8_t month = 1;
    int8_t day = 1;
    int8_t hour = 0;
    int8_t minute = 0;
    int8_t second = 0;
    int32_t microsecond = 0;

    // From the system's clock, to the millisecond.
    static ZDateTime Now();
    static ZDateTime NowUtc();

    // Since 0001-01-01 00:00:00. Seconds drop the microseconds.
    int64_t ToMicroseconds() const;
    int64_t ToSeconds() const;
    static ZDateTime FromSeconds(int64_t seconds);
    // What ToSeconds() gives for 1970-01-01 00:00:00, where the system's file times begin.
    static constexpr int64_t SecondsAt1970 = 62'135'596'800;

    // "2024-03-01 09:05:00"
    ZString ToText() const { return DateToText() + u' ' + TimeToText(); }
    ZString DateToText() const;
    // Microseconds follow as a plain number: 5 of them are "12:30:45.5".
    ZString TimeToText(bool withMicroseconds = false) const;

    // Throws without a blank between date and time. Fields that can't be read keep their defaults.
    static ZDateTime Parse(ZString text);
    void ParseDate(const ZString& text);
    void ParseTime(const ZString& text);

    bool operator==(const ZDateTime&) const = default;
};
