#include "foundation/text/units.h"
#include "foundation/text/format.h"
#include "foundation/text/number.h"
#include <algorithm>

ZString FormatTimeSpan(int64_t seconds)
{
    const int64_t days = seconds / 86400;
    const int64_t hours = seconds % 86400 / 3600;
    const int64_t minutes = seconds % 3600 / 60;
    if (seconds >= 86400)
        return ZFormat("{0} days, {1} hours", days, hours);
    if (seconds >= 3600)
        return ZFormat("{0} hours, {1} min", hours, minutes);
    return ZFormat("{0} min, {1} sec", minutes, seconds % 60);
}

ZString FormatByteSize(int64_t bytes)
{
    if (bytes < 2 << 10)
        return ZFormat("{0} B", bytes);
    if (bytes < 2 << 20)
        return ZFormat("{0} kB", bytes >> 10);
    if (bytes < int64_t(2) << 30)
        return ZFormat("{0} MB", bytes >> 20);
    return ZFormat("{0} GB", bytes >> 30);
}

ZString FormatMilliseconds(double seconds)
{
    const double size = std::abs(seconds);
    if (size < 1e-10)
        return "0 ms";
    const int decimals = size < 0.0001 ? 3 : size < 0.001 ? 2 : size < 0.01 ? 1 : 0;
    return ZString::FromDouble(seconds * 1000, decimals) + " ms";
}

ZString FormatMillisecondsLabel(int32_t milliseconds, bool allowMilliseconds)
{
    const int32_t rest = std::abs(milliseconds % 1000);
    if (rest == 0)
        return ZFormat("{0} s", milliseconds / 1000);
    if (allowMilliseconds)
        return ZFormat("{0}ms", milliseconds);
    ZString label = ZFormat("{0}{1},{2;03}", milliseconds < 0 ? "-" : "", std::abs(milliseconds / 1000), rest);
    while (label.EndsWith(u"0"))
        label.Resize(label.Length() - 1);
    return label;
}

ZString FormatPercent(double fraction)
{
    return ZFormat(std::abs(fraction) < 0.01 ? "{0.2}%" : "{0.1}%", fraction * 100);
}

ZString FormatGain(double linearGain)
{
    if (linearGain < 1e-10)
        return "silence";
    const double decibels = std::log(linearGain) * 8.685889638065037;
    return ZString::FromDouble(decibels, std::abs(decibels) < 10 ? 2 : 1) + " dB";
}

ZString FormatFrequency(double hertz)
{
    const double size = std::abs(hertz);
    if (size < 9.9999e-6)
        return "0 Hz";
    if (size >= 9999.9999999999)
        return ZString::FromDouble(hertz * 0.001, 1) + " kHz";
    const int decimals = size < 0.9999999999 ? 4
        : size < 9.9999999999                ? 3
        : size < 99.9999999999               ? 2
        : size < 999.9999999999              ? 1
                                             : 0;
    return ZString::FromDouble(hertz, decimals) + " Hz";
}

double ParseFrequency(const ZString& text)
{
    return ParseDouble(text) * (text.ContainsNoCase(u"kHz") ? 1000 : 1);
}

ZString FormatNote(double hertz)
{
    static constexpr const char* names[] = {"C", "C#", "D", "D#", "E", "F", "F#", "G", "G#", "A", "A#", "B"};
    if (!(hertz >= 1))
        return {};
    // 100 octaves up, so that every audible note is positive.
    const double note = 12 * std::log2(hertz / 440) + 69 + 1200;
    const int32_t nearest = RoundToInt(note);
    return ZFormat("{0}{1} ({2+} cents)", names[nearest % 12], nearest / 12 - 101, RoundToInt((note - nearest) * 100));
}

ZString FormatPan(double position)
{
    if (std::abs(position) < 1e-10)
        return "center";
    return ZString::FromDouble(std::abs(position) * 100, 0) + (position < 0 ? "% left" : "% right");
}

ZString FormatPhase(double fraction)
{
    if (std::abs(fraction) < 1e-10)
        return u"0\u00B0 (0%)";
    return ZFormat(u"{0}\u00B0 ({1.1}%)", RoundToInt(fraction * 360), fraction * 100);
}

ZString FormatSignalShape(double shape)
{
    static constexpr const char* names[] = {"Exponential", "Triangle", "Sine power 8", "Sine power 4", "Sine square",
        "Sine", "Harmonics", "More harmonics", "Disharmonics", "Sine square root", "Sine 4-root", "Rectangle",
        "Rect-saw", "Saw", "Noise", "Mess"};
    shape = shape > 0 ? std::min(shape, double(std::size(names) - 1)) : 0;
    const auto first = size_t(shape);
    const int32_t percent = RoundToInt((shape - double(first)) * 100);
    if (percent == 0 || percent == 100)
        return names[first + (percent == 100)];
    return ZFormat("{0}% {1}, {2}% {3}", 100 - percent, names[first], percent, names[first + 1]);
}

bool CompareVersion(const ZString& version, const ZString& other)
{
    ZStringArray parts;
    ZStringArray otherParts;
    Split(version, u'.', parts);
    Split(other, u'.', otherParts);
    for (size_t i = 0; i < std::min(parts.size(), otherParts.size()); ++i) {
        const int64_t part = ParseInt(parts[i]);
        const int64_t otherPart = ParseInt(otherParts[i]);
        if (part != otherPart)
            return part > otherPart;
    }
    return false;
}
