#pragma once
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <string_view>

// Numbers without the locale: every text becomes a number here. ZString::FromInt and FromDouble make the texts.

// The nearest integer, ties to even; 0 for what is no number or doesn't fit.
inline int32_t RoundToInt(double value)
{
    const long rounded = std::lrint(value);
    return rounded == int32_t(rounded) ? int32_t(rounded) : 0;
}

// An optional minus sign and the digits of that base, from 2 to 16, at the beginning of the text; 0 without digits. Too
// great a number wraps, and so does the result when it is cast to a narrower type. Gives the number of characters read,
// if asked.
int64_t ParseInt(std::u16string_view text, uint32_t base = 10, size_t* read = nullptr);

// The longest beginning that is a decimal number, after white space; 0 when there is none. "," counts as the decimal
// point, too.
double ParseDouble(std::u16string_view text, size_t* read = nullptr);
