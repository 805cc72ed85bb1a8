/*
 * Reads numbers from the beginning of a text. ParseInt does its own arithmetic, while ParseDouble
 * copies the characters a number may have into a plain form for std::from_chars and asks
 * OutOfRange when the value doesn't fit.
 */
#include "foundation/text/number.h"
#include <charconv>
#include <limits>
#include <string>

int64_t ParseInt(std::u16string_view text, uint32_t base, size_t* read)
{
    const bool negative = text.starts_with(u'-');
    size_t i = negative;
    // Unsigned, so that too many digits wrap instead of overflowing.
    uint64_t value = 0;
    for (; i < text.size(); ++i) {
        const char16_t c = text[i];
        const char16_t lower = c | 32;
        // What is no digit gets the value of the base and ends the loop, as does a digit too great
        // for it, such as "c" in base 12.
        const uint32_t digit = c >= '0' && c <= '9' ? c - u'0'
            : lower >= 'a' && lower <= 'f'          ? lower - u'a' + 10
                                                    : base;
        if (digit >= base)
            break;
        value = value * base + digit;
    }
    if (read)
        *read = i;
    return int64_t(negative ? 0 - value : value);
}

// What a number is that doesn't fit: infinite, or too small.
static double OutOfRange(std::string_view number)
{
    const size_t e = number.find('e');
    const std::string_view digits = number.substr(0, e);
    int exponent = 0;
    // from_chars takes no plus sign, so it is skipped. An exponent too long for an int leaves 0
    // behind, and its sign alone decides.
    const bool hugeExponent = e != number.npos
        && std::from_chars(number.data() + e + 1 + (number[e + 1] == '+'), number.data() + number.size(), exponent).ec
            == std::errc::result_out_of_range;
    const bool smallExponent = e != number.npos && number[e + 1] == '-';
    const size_t point = std::min(digits.find('.'), digits.size());
    // Estimates the magnitude from the first digit that isn't 0: "1e-999" gives 1 - 0 - 999, below
    // 0 and so too small.
    const bool small
        = hugeExponent ? smallExponent : int64_t(point) - int64_t(digits.find_first_of("123456789")) + exponent < 0;
    const double size = small ? 0.0 : std::numeric_limits<double>::infinity();
    return number[0] == '-' ? -size : size;
}

double ParseDouble(std::u16string_view text, size_t* read)
{
    size_t start = 0;
    while (start < text.size() && (text[start] == ' ' || (text[start] >= '\t' && text[start] <= '\r')))
        ++start;
    // from_chars refuses a leading plus. In "+-2" it is kept, so that the text stays no number.
    if (text.substr(start).starts_with(u'+') && !text.substr(start).starts_with(u"+-"))
        ++start;

    // One character for each one read, so a length here is also a length in the text.
    std::string number;
    for (char16_t c : text.substr(start)) {
        if ((c >= '0' && c <= '9') || c == '.' || c == '+' || c == '-')
            number += char(c);
        else if (c == ',')
            number += '.';
        else if (c == 'e' || c == 'E')
            number += 'e';
        else
            break;
    }
    double value = 0;
    const auto result = std::from_chars(number.data(), number.data() + number.size(), value);
    const auto length = size_t(result.ptr - number.data());
    if (result.ec == std::errc::result_out_of_range)
        value = OutOfRange(std::string_view(number).substr(0, length));
    // Skipped blanks don't count when no number follows.
    if (read)
        *read = length ? start + length : 0;
    return value;
}
