#pragma once

// How ZColor converts to hue, saturation and value and back; see there for their ranges. A Number is an int32_t, or a
// vector of them for many colours at a time. Static, since kernels are compiled for several instruction sets.

// Toward zero. Exact below 2^24.
template <class Number> static inline Number DivideNumbers(Number a, Number b)
{
    if constexpr (sizeof(Number) == 4) {
        return a / b;
    } else {
        typedef float Floats __attribute__((vector_size(sizeof(Number))));
        return __builtin_convertvector(__builtin_convertvector(a, Floats) / __builtin_convertvector(b, Floats), Number);
    }
}

template <class Number>
static inline void ConvertToHsv(Number red, Number green, Number blue, Number& hue, Number& saturation, Number& value)
{
    const Number larger = green > blue ? green : blue;
    const Number smaller = green > blue ? blue : green;
    value = red > larger ? red : larger;
    const Number range = value - (red < smaller ? red : smaller);
    const Number zero = range - range;
    const Number distance = red == value ? green - blue : green == value ? blue - red : red - green;
    const Number start = red == value ? zero : green == value ? zero + 85 : zero + 170;
    hue = (DivideNumbers<Number>(255 * distance, range == 0 ? zero + 1 : 6 * range) + start) & 255;
    saturation = DivideNumbers<Number>(255 * range, value == 0 ? zero + 1 : value);
}

template <class Number>
static inline void ConvertFromHsv(Number hue, Number saturation, Number value, Number& red, Number& green, Number& blue)
{
    const Number sector = (hue * 6) >> 8;
    const Number fraction = (hue * 6) & 255;
    const Number least = ((255 - saturation) * (value + 1)) >> 8;
    const Number falling = ((255 - ((fraction * (saturation + 1)) >> 8)) * (value + 1)) >> 8;
    const Number rising = ((255 - (((255 - fraction) * (saturation + 1)) >> 8)) * (value + 1)) >> 8;
    red = (sector == 0) | (sector == 5) ? value : sector == 1 ? falling : sector == 4 ? rising : least;
    green = (sector == 1) | (sector == 2) ? value : sector == 3 ? falling : sector == 0 ? rising : least;
    blue = (sector == 3) | (sector == 4) ? value : sector == 5 ? falling : sector == 2 ? rising : least;
}
