#pragma once
#include "foundation/text/string.h"

// Quantities as people read them.

// "1 days, 1 hours", "1 hours, 0 min", "0 min, 59 sec"
ZString FormatTimeSpan(int64_t seconds);
// "2047 B", "2 kB", "2 MB", "2 GB": the next unit begins at two of it.
ZString FormatByteSize(int64_t bytes);
// "0.50 ms", "50 ms"
ZString FormatMilliseconds(double seconds);
// For an axis: "2 s", "1,5", or "1500ms" where milliseconds are allowed.
ZString FormatMillisecondsLabel(int32_t milliseconds, bool allowMilliseconds);
// "0.50%", "50.0%"; 1 is 100%.
ZString FormatPercent(double fraction);
// "-6.02 dB", "silence"
ZString FormatGain(double linearGain);
// "440.0 Hz", "12.3 kHz"
ZString FormatFrequency(double hertz);
double ParseFrequency(const ZString& text);
// "A4 (0 cents)"; empty below 1 Hz.
ZString FormatNote(double hertz);
// "50% left"; -1 is left, 1 right.
ZString FormatPan(double position);
// "90° (25.0%)"; 1 is a whole cycle.
ZString FormatPhase(double fraction);
// The signal generator's shapes, from 0 to 15: "Sine" for 5, "75% Sine, 25% Harmonics" for 5.25.
ZString FormatSignalShape(double shape);

// Whether the version is greater than the other, number by number as far as both go: "1.10" is greater than "1.9", but
// "1.2.1" not than "1.2".
bool CompareVersion(const ZString& version, const ZString& other);
