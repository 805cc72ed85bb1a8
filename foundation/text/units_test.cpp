#include "foundation/text/units.h"
#include <cmath>
#include <gtest/gtest.h>

TEST(Units, FormatsQuantities)
{
    const struct {
        ZString text;
        const char16_t* expected;
    } cases[] = {
        {FormatTimeSpan(59), u"0 min, 59 sec"},
        {FormatTimeSpan(3600), u"1 hours, 0 min"},
        {FormatTimeSpan(90061), u"1 days, 1 hours"},
        {FormatByteSize(2047), u"2047 B"},
        {FormatByteSize(2048), u"2 kB"},
        {FormatByteSize(2097151), u"2047 kB"},
        {FormatByteSize(2097152), u"2 MB"},
        {FormatByteSize(2147483648), u"2 GB"},
        {FormatMilliseconds(0), u"0 ms"},
        {FormatMilliseconds(0.00005), u"0.050 ms"},
        {FormatMilliseconds(0.0005), u"0.50 ms"},
        {FormatMilliseconds(0.005), u"5.0 ms"},
        {FormatMilliseconds(0.05), u"50 ms"},
        {FormatMillisecondsLabel(0, true), u"0 s"},
        {FormatMillisecondsLabel(1500, false), u"1,5"},
        {FormatMillisecondsLabel(1250, false), u"1,25"},
        {FormatMillisecondsLabel(1005, false), u"1,005"},
        {FormatMillisecondsLabel(-250, false), u"-0,25"},
        {FormatMillisecondsLabel(1500, true), u"1500ms"},
        {FormatMillisecondsLabel(20000, true), u"20 s"},
        {FormatPercent(0.005), u"0.50%"},
        {FormatPercent(0.5), u"50.0%"},
        {FormatGain(1), u"0.00 dB"},
        {FormatGain(0.5), u"-6.02 dB"},
        {FormatGain(0.1), u"-20.0 dB"},
        {FormatGain(0), u"silence"},
        {FormatFrequency(0), u"0 Hz"},
        {FormatFrequency(0.5), u"0.5000 Hz"},
        {FormatFrequency(440), u"440.0 Hz"},
        {FormatFrequency(999.99999999995), u"1000 Hz"},
        {FormatFrequency(-12345), u"-12.3 kHz"},
        {FormatNote(440), u"A4 (0 cents)"},
        {FormatNote(261.63), u"C4 (0 cents)"},
        {FormatNote(450), u"A4 (+39 cents)"},
        {FormatNote(0.5), u""},
        {FormatNote(NAN), u""},
        {FormatPan(-0.5), u"50% left"},
        {FormatPan(0), u"center"},
        {FormatPan(0.254), u"25% right"},
        {FormatPhase(0), u"0\u00B0 (0%)"},
        {FormatPhase(0.25), u"90\u00B0 (25.0%)"},
    };
    for (auto& c : cases)
        EXPECT_EQ(c.text, c.expected);
    EXPECT_EQ(ParseFrequency("1.5 KHZ"), 1500);
    EXPECT_EQ(ParseFrequency("440 Hz"), 440);
}

TEST(Units, ComparesVersions)
{
    const struct {
        const char* version;
        const char* other;
        bool expected;
    } cases[] = {
        {"1.10", "1.9", true},
        {"1.9", "1.10", false},
        {"1.2", "1.2", false},
        {"1.2.1", "1.2", false},
        {"2", "1.9", true},
    };
    for (auto& c : cases)
        EXPECT_EQ(CompareVersion(c.version, c.other), c.expected) << c.version << " over " << c.other;
}
