#pragma once
#include "gui/draw/geometry.h"

// What each blend mode makes of one pixel; the formulas are here and nowhere else.
//
// d is a channel of the target, s one of the colour, and e how much the colour counts, 0 to 255 (EffectiveAlpha).
// The channel formulas work on numbers and, where 16 bits are enough, on vectors of them. Products are divided by 256,
// so mixing loses a little: 255 with 255 at e = 128 is 254.
//
// All functions are static, since blend_rows.cpp is compiled for several instruction sets.

static inline uint32_t EffectiveAlpha(uint32_t alpha, uint32_t coverage)
{
    return ((alpha + 1) * coverage) >> 8;
}

// Modes that treat blue, green and red alike and need no more than 16 bits.
template <ZBlendMode mode>
constexpr bool IsChannelMode = mode < ZBlendMode::Color || (mode >= ZBlendMode::Copy && mode < ZBlendMode::Lighten)
    || mode == ZBlendMode::Difference;

template <ZBlendMode mode>
constexpr bool IsHueMode = mode >= ZBlendMode::Color && mode < ZBlendMode::Copy;

// Where the target is transparent, these modes take over the colour itself.
template <ZBlendMode mode>
constexpr bool FillsTransparent = mode == ZBlendMode::Overlay || mode == ZBlendMode::Average;

// The others leave a pixel as it is where e is 0.
template <ZBlendMode mode>
constexpr bool WritesAtZero = mode == ZBlendMode::Copy || FillsTransparent<mode>;

template <class Channel>
static inline Channel Mix(Channel d, Channel result, Channel e)
{
    const Channel zero = d - d;
    const Channel rest = 255 - e;
    return (d * (rest + (rest == 255 ? zero + 1 : zero)) + result * (e + (e == 255 ? zero + 1 : zero))) >> 8;
}

template <ZBlendMode mode, class Channel>
static inline Channel ApplyToChannel(Channel d, Channel s, Channel e)
{
    using enum ZBlendMode;
    const Channel zero = d - d;
    const Channel full = zero + 255;
    const Channel product = ((d + 1) * s) >> 8;
    const Channel screen = 255 - (((256 - d) * (255 - s)) >> 8);
    if constexpr (mode == AlphaBlend || mode == Overlay) {
        return Mix<Channel>(d, s, e);
    } else if constexpr (mode == Combine) {
        const Channel light = 255 - (((255 - s) * (512 - 2 * d)) >> 8);
        return Mix<Channel>(d, d < 128 ? 2 * product : light, e);
    } else if constexpr (mode == Modulate) {
        return Mix<Channel>(d, product, e);
    } else if constexpr (mode == Screen) {
        return Mix<Channel>(d, screen, e);
    } else if constexpr (mode == ModulateScreen) {
        return Mix<Channel>(d, Mix<Channel>(product, screen, d), e);
    } else if constexpr (mode == ScreenModulate) {
        return Mix<Channel>(d, Mix<Channel>(screen, product, d), e);
    } else if constexpr (mode == Invert) {
        return Mix<Channel>(d, 255 - d, e);
    } else if constexpr (mode == Add) {
        const Channel sum = d + (((s + 1) * e) >> 8);
        return sum < full ? sum : full;
    } else if constexpr (mode == Subtract) {
        const Channel amount = ((s + 1) * e) >> 8;
        return d > amount ? d - amount : zero;
    } else if constexpr (mode == Average) {
        return Mix<Channel>(d, (s + d) >> 1, e);
    } else if constexpr (mode == Min) {
        return Mix<Channel>(d, s < d ? s : d, e);
    } else if constexpr (mode == Max) {
        return Mix<Channel>(d, s > d ? s : d, e);
    } else {
        static_assert(mode == Difference);
        return Mix<Channel>(d, s > d ? s - d : zero, e);
    }
}

// The other modes that treat the channels alike.
template <ZBlendMode mode>
static inline int32_t ApplyContrast(int32_t d, int32_t s, int32_t e)
{
    using enum ZBlendMode;
    if constexpr (mode == IncContrast) {
        const int32_t distance = (4335 - 16 * s) * (d - 127) / 255;
        return Mix(d, (distance < -127 ? -127 : distance > 128 ? 128 : distance) + 127, e);
    } else if constexpr (mode == DecContrast) {
        return Mix(d, (d - 127) * s / 255 + 127, e);
    } else if constexpr (mode == LightenByContrast) {
        const int32_t amount = ((s + 1) * e) >> 8;
        const int32_t result = amount == 255 ? 255 : d * 255 / (255 - amount);
        return result < 255 ? result : 255;
    } else {
        static_assert(mode == DarkenByContrast);
        const int32_t amount = ((256 - s) * e) >> 8;
        return amount == 255 || d <= amount ? 0 : (d - amount) * 255 / (255 - amount);
    }
}

static inline int32_t LargestChannel(ZColor color)
{
    const int32_t largest = color.blue > color.green ? color.blue : color.green;
    return largest > color.red ? largest : color.red;
}

// The colour's conversion is asked of the caller, who mostly draws many pixels with one colour. Only the hue modes need it.
template <ZBlendMode mode>
static inline ZColor Apply(ZColor pixel, ZColor color, ZHsv colorHsv, uint32_t e)
{
    using enum ZBlendMode;
    const auto forChannels = [pixel](ZColor other, auto formula) {
        return ZColor{uint8_t(formula(pixel.blue, other.blue)), uint8_t(formula(pixel.green, other.green)),
                      uint8_t(formula(pixel.red, other.red)), pixel.alpha};
    };
    if constexpr (mode == Copy) {
        return {color.blue, color.green, color.red, uint8_t(e)};
    } else if constexpr (IsHueMode<mode>) {
        ZHsv hsv = pixel.ToHsv();
        if constexpr (mode == ColorMulSaturation)
            hsv.saturation = uint8_t(((colorHsv.saturation + 1) * hsv.saturation) >> 8);
        if constexpr (mode == ColorWithSaturation || mode == CopyS)
            hsv.saturation = colorHsv.saturation;
        if constexpr (mode == CopyV)
            hsv.value = colorHsv.value;
        else if constexpr (mode != CopyS)
            hsv.hue = colorHsv.hue;
        return forChannels(ZColor::FromHsv(hsv), [e](uint32_t d, uint32_t s) { return Mix(d, s, e); });
    } else if constexpr (mode == Lighten || mode == Darken) {
        const int32_t largest = LargestChannel(pixel);
        const int32_t own = LargestChannel(color);
        const int32_t moved = mode == Lighten ? largest + ((own + 1) * int32_t(e) >> 8) : largest - ((256 - own) * int32_t(e) >> 8);
        const int32_t target = moved < 0 ? 0 : moved > 255 ? 255 : moved;
        return forChannels(pixel, [=](int32_t d, int32_t) { return largest == 0 ? target : d * target / largest; });
    } else if constexpr (!IsChannelMode<mode>) {
        return forChannels(color, [e](int32_t d, int32_t s) { return ApplyContrast<mode>(d, s, int32_t(e)); });
    } else {
        if (FillsTransparent<mode> && pixel.alpha == 0)
            return {color.blue, color.green, color.red, uint8_t(e)};
        ZColor result = forChannels(color, [e](uint32_t d, uint32_t s) { return ApplyToChannel<mode, uint32_t>(d, s, e); });
        if constexpr (mode == Overlay)
            result.alpha = uint8_t(pixel.alpha + e < 255 ? pixel.alpha + e : 255);
        return result;
    }
}
