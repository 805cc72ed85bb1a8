/*
 * Computes the result of blending one colour into one target pixel, with the mode chosen at
 * compile time. Apply is the entry for single pixels: it settles Copy and transparent targets
 * itself, then sends the rest to ApplyToChannel or ApplyToColor, depending on IsChannelMode. Most
 * formulas compute a full-strength result and let Mix weigh it against the target by e; a few work
 * e into the formula instead. Channels and e must be within 0 to 255 for the products to fit.
 */
#pragma once
#include "foundation/hsv.h"
#include "gui/draw/geometry.h"

// What each blend mode makes of one pixel; the formulas are here and nowhere else.
//
// d is a channel of the target, s one of the colour, and e how much the colour counts, 0 to 255 (EffectiveAlpha).
// The formulas work on single numbers and on vectors of them. Products are divided by 256, so mixing loses a little:
// 255 with 255 at e = 128 is 254.
//
// All functions are static, since blend_rows.cpp is compiled for several instruction sets.

static inline uint32_t EffectiveAlpha(uint32_t alpha, uint32_t coverage)
{
    // Adding 1 makes alpha 255 return the coverage exactly; alpha 128 with coverage 255 gives
    // 32895 >> 8 = 128.
    return ((alpha + 1) * coverage) >> 8;
}

// Modes that treat blue, green and red alike and need no more than 16 bits.
template <ZBlendMode mode>
constexpr bool IsChannelMode = mode < ZBlendMode::Color || (mode >= ZBlendMode::Copy && mode < ZBlendMode::Lighten)
    || mode == ZBlendMode::Difference;

// Where the target is transparent, these modes take over the colour itself.
template <ZBlendMode mode> constexpr bool FillsTransparent = mode == ZBlendMode::Overlay || mode == ZBlendMode::Average;

// All other modes leave a pixel as it is where e is 0.
template <ZBlendMode mode> constexpr bool WritesAtZero = mode == ZBlendMode::Copy || FillsTransparent<mode>;

template <class Channel> static inline Channel Mix(Channel d, Channel result, Channel e)
{
    // Subtracting gives a zero of the right type for a number as well as for a vector.
    const Channel zero = d - d;
    const Channel rest = 255 - e;
    // A weight of 255 is raised to 256, so e = 0 returns d and e = 255 returns the result, both
    // without loss. The sum is at most 255 * 256 = 65280, which still fits 16 unsigned bits.
    return (d * (rest + (rest == 255 ? zero + 1 : zero)) + result * (e + (e == 255 ? zero + 1 : zero))) >> 8;
}

// Copy has no branch here although IsChannelMode includes it, so callers must handle it before.
template <ZBlendMode mode, class Channel> static inline Channel ApplyToChannel(Channel d, Channel s, Channel e)
{
    using enum ZBlendMode;
    const Channel zero = d - d;
    const Channel full = zero + 255;
    // A target of 255 gives s and a target of 0 gives 0. Screen is the counterpart: 0 gives s and
    // 255 stays 255.
    const Channel product = ((d + 1) * s) >> 8;
    const Channel screen = 255 - (((256 - d) * (255 - s)) >> 8);
    if constexpr (mode == AlphaBlend || mode == Overlay) {
        return Mix<Channel>(d, s, e);
    } else if constexpr (mode == Combine) {
        // Only used from d = 128 up, where the product fits 16 bits. The halves meet in the
        // middle: with s = 200, d = 127 gives 2 * 100 and d = 128 gives 255 - 55, both 200.
        const Channel light = 255 - (((255 - s) * (512 - 2 * d)) >> 8);
        return Mix<Channel>(d, d < 128 ? 2 * product : light, e);
    } else if constexpr (mode == Modulate) {
        return Mix<Channel>(d, product, e);
    } else if constexpr (mode == Screen) {
        return Mix<Channel>(d, screen, e);
    } else if constexpr (mode == ModulateScreen) {
        // The target is also the inner weight: dark channels lean to the product, bright ones to
        // the screen. The next mode swaps the two.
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
        // Compared before subtracting, since an unsigned difference below zero would wrap to a
        // large number.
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

template <class Number> struct Channels {
    Number blue, green, red;
};

// The other modes, in 32 bits.
template <ZBlendMode mode, class Number>
static inline Channels<Number> ApplyToColor(Channels<Number> pixel, Channels<Number> color, Number e)
{
    using enum ZBlendMode;
    const Number zero = e - e;
    const Number full = zero + 255;
    const auto largestOf = [](const Channels<Number>& channels) {
        const Number larger = channels.blue > channels.green ? channels.blue : channels.green;
        return larger > channels.red ? larger : channels.red;
    };
    const auto limit = [&](Number value) {
        const Number positive = value > 0 ? value : zero;
        return positive < 255 ? positive : full;
    };
    // Hands the formula the pixel's channel first and the other one second.
    const auto forEach = [&](const Channels<Number>& other, auto formula) {
        return Channels<Number>{
            formula(pixel.blue, other.blue), formula(pixel.green, other.green), formula(pixel.red, other.red)};
    };

    if constexpr (mode < Copy) {
        Number hue, saturation, value, colorHue, colorSaturation, colorValue;
        ConvertToHsv<Number>(pixel.red, pixel.green, pixel.blue, hue, saturation, value);
        ConvertToHsv<Number>(color.red, color.green, color.blue, colorHue, colorSaturation, colorValue);
        // CopyV replaces only the value and CopyS only the saturation; the remaining modes here
        // take the colour's hue.
        if constexpr (mode == CopyV)
            value = colorValue;
        else if constexpr (mode != CopyS)
            hue = colorHue;
        if constexpr (mode == ColorWithSaturation || mode == CopyS)
            saturation = colorSaturation;
        if constexpr (mode == ColorMulSaturation)
            saturation = ((colorSaturation + 1) * saturation) >> 8;
        Channels<Number> result;
        ConvertFromHsv<Number>(hue, saturation, value, result.red, result.green, result.blue);
        // Mixes in blue, green and red, not in HSV, so e = 0 returns the pixel exactly, whatever
        // the conversions round.
        return forEach(result, [&](Number d, Number s) { return Mix<Number>(d, s, e); });
    } else if constexpr (mode == Lighten || mode == Darken) {
        const Number largest = largestOf(pixel);
        const Number own = largestOf(color);
        // The new largest channel. Lightening 40, 100, 200 by a colour whose largest is 99, at e =
        // 128, adds 50, so the target is 250 and the channels become 50, 125, 250.
        const Number target
            = limit(mode == Lighten ? largest + (((own + 1) * e) >> 8) : largest - (((256 - own) * e) >> 8));
        return forEach(pixel, [&](Number d, Number) {
            // Black has no proportions to keep and becomes a grey of the target. The divisor is
            // replaced as well, because with vectors both sides are computed for each element.
            return largest == 0 ? target : DivideNumbers<Number>(d * target, largest == 0 ? full : largest);
        });
    } else {
        return forEach(color, [&](Number d, Number s) {
            if constexpr (mode == IncContrast) {
                // The contrast factor runs from 17 at s = 0 down to 1 at s = 255. With s = 0, a
                // channel of 130 becomes 3 * 17 + 127 = 178.
                const Number result = DivideNumbers<Number>((4335 - 16 * s) * (d - 127), full) + 127;
                return Mix<Number>(d, limit(result), e);
            } else if constexpr (mode == DecContrast) {
                // Scales the distance from 127 by s / 255, so the result cannot leave 0 to 255 and
                // needs no limit.
                return Mix<Number>(d, DivideNumbers<Number>((d - 127) * s, full) + 127, e);
            } else if constexpr (mode == LightenByContrast) {
                const Number rest = 255 - (((s + 1) * e) >> 8);
                // With s = 204 and e = 255, rest is 51, so 20 becomes 100 and 60 is limited to
                // 255. At e = 0 rest is 255 and d stays, so no Mix is needed.
                return rest == 0 ? full : limit(DivideNumbers<Number>(d * 255, rest == 0 ? full : rest));
            } else {
                static_assert(mode == DarkenByContrast);
                const Number rest = 255 - (((256 - s) * e) >> 8);
                // White stays white, as 255 leaves rest * 255 / rest. With rest = 51, 235 becomes
                // 31 * 5 = 155, and 204 or less becomes 0.
                return rest == 0 ? zero : limit(DivideNumbers<Number>((d + rest - 255) * 255, rest == 0 ? full : rest));
            }
        });
    }
}

// The colour's own alpha is not read, so it must already be part of e.
template <ZBlendMode mode> static inline ZColor Apply(ZColor pixel, ZColor color, uint32_t e)
{
    if (mode == ZBlendMode::Copy || (FillsTransparent<mode> && pixel.alpha == 0))
        return {color.blue, color.green, color.red, uint8_t(e)};
    if constexpr (IsChannelMode<mode> && mode != ZBlendMode::Copy) {
        const auto apply = [e](uint32_t d, uint32_t s) { return uint8_t(ApplyToChannel<mode, uint32_t>(d, s, e)); };
        // Overlay adds to the target's opacity, up to 255: 200 with e = 100 gives 255. The other
        // channel modes here keep the target's alpha.
        const uint32_t alpha = mode == ZBlendMode::Overlay ? pixel.alpha + e : pixel.alpha;
        return {apply(pixel.blue, color.blue), apply(pixel.green, color.green), apply(pixel.red, color.red),
            uint8_t(alpha < 255 ? alpha : 255)};
    } else if constexpr (mode != ZBlendMode::Copy) {
        const Channels<int32_t> result = ApplyToColor<mode, int32_t>(
            {pixel.blue, pixel.green, pixel.red}, {color.blue, color.green, color.red}, int32_t(e));
        return {uint8_t(result.blue), uint8_t(result.green), uint8_t(result.red), pixel.alpha};
    } else {
        // Compiled for Copy alone, which has already returned above.
        return pixel;
    }
}
