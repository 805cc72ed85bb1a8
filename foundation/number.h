#pragma once
#include <cmath>
#include <cstdint>

// The nearest integer, ties to even; 0 for what is no number or doesn't fit.
inline int32_t RoundToInt(double value)
{
    const long rounded = std::lrint(value);
    return rounded == int32_t(rounded) ? int32_t(rounded) : 0;
}
