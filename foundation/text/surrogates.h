#pragma once

// The two halves by which UTF-16 writes a character beyond 16 bits.
constexpr char16_t GetHighSurrogate(char32_t codePoint)
{
    return char16_t(0xD7C0 + (codePoint >> 10));
}
constexpr char16_t GetLowSurrogate(char32_t codePoint)
{
    return char16_t(0xDC00 | (codePoint & 0x3FF));
}
