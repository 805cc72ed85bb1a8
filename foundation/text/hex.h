/*
 * Turns one hexadecimal digit of either case into its value.
 */
#pragma once
#include "foundation/text/exception.h"

// 0 to 15; throws for every other character.
inline uint8_t HexDigitValue(char16_t digit)
{
    if (digit >= '0' && digit <= '9')
        return uint8_t(digit - '0');
    // Bit 32 makes capitals small: "F" becomes "f", which gives 15.
    char16_t lower = digit | 32;
    if (digit < 128 && lower >= 'a' && lower <= 'f')
        return uint8_t(lower - 'a' + 10);
    throw ZException("Invalid character to be converted to a number.");
}
