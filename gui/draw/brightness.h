#pragma once
#include "foundation/color.h"
#include <algorithm>

// The largest of red, green and blue.
inline int32_t GetBrightness(ZColor color)
{
    return std::max({color.red, color.green, color.blue});
}

// Adds to the brightness and scales all three channels alike; black becomes a gray. Alpha stays.
inline ZColor Brightened(ZColor color, int32_t amount)
{
    const int32_t brightness = GetBrightness(color);
    const int32_t target = std::clamp(brightness + amount, 0, 255);
    const auto scale = [&](uint8_t channel) { return uint8_t(brightness ? channel * target / brightness : target); };
    return ZColor::Rgb(scale(color.red), scale(color.green), scale(color.blue), color.alpha);
}
