// Compiled twice, the second time for AVX2; see CMakeLists.txt.
#include "gui/raster/blend_rows.h"
#include "foundation/cpu_level.h"
#include "gui/raster/blend.h"
#include <cstring>
#include <immintrin.h>

#ifdef __AVX2__
#define SIMD(name) _mm256_##name
using Bytes = __m256i;
#else
#define SIMD(name) _mm_##name
using Bytes = __m128i;
#endif

// A block of pixels is worked on in two halves, each channel in 16 bits.
constexpr int32_t BlockSize = sizeof(Bytes) / sizeof(ZColor);
typedef uint16_t Lanes __attribute__((vector_size(sizeof(Bytes))));

static inline Bytes Load(const ZColor* pixels)
{
    Bytes bytes;
    std::memcpy(&bytes, pixels, sizeof bytes);
    return bytes;
}

static inline Bytes Repeat(ZColor pixel)
{
    int32_t bits;
    std::memcpy(&bits, &pixel, sizeof bits);
    return SIMD(set1_epi32)(bits);
}

// Each mask value as all four bytes of a pixel.
static inline Bytes Spread(const uint8_t* mask)
{
#ifdef __AVX2__
    int64_t values;
    std::memcpy(&values, mask, sizeof values);
    return _mm256_shuffle_epi8(_mm256_set1_epi64x(values),
        _mm256_setr_epi8(0, 0, 0, 0, 1, 1, 1, 1, 2, 2, 2, 2, 3, 3, 3, 3, 4, 4, 4, 4, 5, 5, 5, 5, 6, 6, 6, 6, 7, 7, 7, 7));
#else
    int32_t values;
    std::memcpy(&values, mask, sizeof values);
    const __m128i bytes = _mm_cvtsi32_si128(values);
    const __m128i pairs = _mm_unpacklo_epi8(bytes, bytes);
    return _mm_unpacklo_epi16(pairs, pairs);
#endif
}

// The halves aren't the left and right one, but Join puts everything back.
static inline Lanes FirstHalf(Bytes bytes) { return Lanes(SIMD(unpacklo_epi8)(bytes, Bytes{})); }
static inline Lanes SecondHalf(Bytes bytes) { return Lanes(SIMD(unpackhi_epi8)(bytes, Bytes{})); }
static inline Bytes Join(Lanes first, Lanes second) { return SIMD(packus_epi16)(Bytes(first), Bytes(second)); }

// Each pixel's alpha in all of its four lanes.
static inline Lanes AlphaOf(Lanes pixels)
{
    return Lanes(SIMD(shufflehi_epi16)(SIMD(shufflelo_epi16)(Bytes(pixels), 0xff), 0xff));
}

template <ZBlendMode mode>
static inline Lanes ApplyToLanes(Lanes pixels, Lanes color, Lanes e)
{
    const Lanes isAlpha = Lanes(SIMD(set1_epi64x)(int64_t(0xffff000000000000)));
    if constexpr (mode == ZBlendMode::Copy) {
        return (color & ~isAlpha) | (e & isAlpha);
    } else {
        // Nothing is mixed into the alpha channel.
        const Lanes result = ApplyToChannel<mode, Lanes>(pixels, color, e & ~isAlpha);
        if constexpr (!FillsTransparent<mode>) {
            return result;
        } else {
            const Lanes isTransparent = Lanes(AlphaOf(pixels) == 0);
            Lanes alpha = pixels + (mode == ZBlendMode::Overlay ? e : e & isTransparent);
            alpha = alpha < 255 ? alpha : Lanes{} + 255;
            return (((isTransparent & color) | (~isTransparent & result)) & ~isAlpha) | (alpha & isAlpha);
        }
    }
}

// Where a row's colours come from: one for all pixels, one through a mask, or one for each.

struct OneColor {
    const ZColor color;
    const uint32_t e;
    const ZHsv hsv;

    ZColor ColorAt(int32_t) const { return color; }
    ZHsv HsvAt(int32_t) const { return hsv; }
    uint32_t AlphaAt(int32_t) const { return e; }

    bool IsBlockInvisible(int32_t) const { return e == 0; }
    void GetBlock(int32_t, Lanes (&colors)[2], Lanes (&alphas)[2]) const
    {
        colors[0] = colors[1] = FirstHalf(Repeat(color));
        alphas[0] = alphas[1] = Lanes{} + uint16_t(e);
    }
};

struct MaskedColor {
    const ZColor color;
    const ZHsv hsv;
    const uint8_t* const mask;

    ZColor ColorAt(int32_t) const { return color; }
    ZHsv HsvAt(int32_t) const { return hsv; }
    uint32_t AlphaAt(int32_t i) const { return EffectiveAlpha(color.alpha, mask[i]); }

    bool IsBlockInvisible(int32_t i) const
    {
        static constexpr uint8_t none[BlockSize] = {};
        return std::memcmp(mask + i, none, sizeof none) == 0;
    }
    void GetBlock(int32_t i, Lanes (&colors)[2], Lanes (&alphas)[2]) const
    {
        const Bytes coverage = Spread(mask + i);
        const auto alpha = uint16_t(color.alpha + 1);
        colors[0] = colors[1] = FirstHalf(Repeat(color));
        alphas[0] = (FirstHalf(coverage) * alpha) >> 8;
        alphas[1] = (SecondHalf(coverage) * alpha) >> 8;
    }
};

template <ZBlendMode mode>
struct Picture {
    const ZColor* const source;
    const uint8_t opacity;

    ZColor ColorAt(int32_t i) const { return source[i]; }
    ZHsv HsvAt(int32_t i) const { return IsHueMode<mode> ? source[i].ToHsv() : ZHsv{}; }
    uint32_t AlphaAt(int32_t i) const { return EffectiveAlpha(source[i].alpha, opacity); }

    bool IsBlockInvisible(int32_t i) const
    {
        const Bytes alpha = SIMD(srli_epi32)(Load(source + i), 24);
        return SIMD(movemask_epi8)(SIMD(cmpgt_epi32)(alpha, Bytes{})) == 0;
    }
    void GetBlock(int32_t i, Lanes (&colors)[2], Lanes (&alphas)[2]) const
    {
        const Bytes pixels = Load(source + i);
        colors[0] = FirstHalf(pixels);
        colors[1] = SecondHalf(pixels);
        for (int half = 0; half < 2; ++half)
            alphas[half] = ((AlphaOf(colors[half]) + 1) * opacity) >> 8;
    }
};

template <ZBlendMode mode, class Colors>
static inline void DrawRow(ZColor* pixels, int32_t count, const Colors colors)
{
    int32_t i = 0;
    if constexpr (IsChannelMode<mode>)
        for (; i <= count - BlockSize; i += BlockSize) {
            if (!WritesAtZero<mode> && colors.IsBlockInvisible(i))
                continue;
            Lanes color[2];
            Lanes alpha[2];
            colors.GetBlock(i, color, alpha);
            const Bytes old = Load(pixels + i);
            const Bytes drawn = Join(ApplyToLanes<mode>(FirstHalf(old), color[0], alpha[0]),
                ApplyToLanes<mode>(SecondHalf(old), color[1], alpha[1]));
            std::memcpy(static_cast<void*>(pixels + i), &drawn, sizeof drawn);
        }
    for (; i < count; ++i) {
        const uint32_t e = colors.AlphaAt(i);
        if (WritesAtZero<mode> || e != 0)
            pixels[i] = Apply<mode>(pixels[i], colors.ColorAt(i), colors.HsvAt(i), e);
    }
}

template <ZBlendMode mode>
static void Fill(ZColor* pixels, int32_t count, ZColor color, uint8_t coverage)
{
    DrawRow<mode>(pixels, count, OneColor{color, EffectiveAlpha(color.alpha, coverage), IsHueMode<mode> ? color.ToHsv() : ZHsv{}});
}

template <ZBlendMode mode>
static void FillMask(ZColor* pixels, const uint8_t* coverage, int32_t count, ZColor color)
{
    DrawRow<mode>(pixels, count, MaskedColor{color, IsHueMode<mode> ? color.ToHsv() : ZHsv{}, coverage});
}

template <ZBlendMode mode>
static void Draw(ZColor* pixels, const ZColor* source, int32_t count, uint8_t opacity)
{
    DrawRow<mode>(pixels, count, Picture<mode>{source, opacity});
}

#ifdef __AVX2__
#define TABLE ZBlendRowsAvx2
#else
#define TABLE ZBlendRowsSse2

const ZBlendRows* ZBlendRows::Find(ZBlendMode mode)
{
    static const ZBlendRows* const best = GetInstructionSetLevelRaw() >= 8 ? ZBlendRowsAvx2 : ZBlendRowsSse2;
    return mode >= ZBlendMode::AlphaBlend && mode <= ZBlendMode::DarkenByContrast ? best + (int32_t(mode) - 1) : nullptr;
}
#endif

#define ROWS(mode) {Fill<ZBlendMode::mode>, FillMask<ZBlendMode::mode>, Draw<ZBlendMode::mode>}
const ZBlendRows TABLE[ZBlendModeCount] = {
    ROWS(AlphaBlend), ROWS(Combine), ROWS(Modulate), ROWS(Screen), ROWS(ModulateScreen), ROWS(ScreenModulate), ROWS(Color),
    ROWS(ColorWithSaturation), ROWS(ColorMulSaturation), ROWS(CopyS), ROWS(CopyV), ROWS(Copy), ROWS(Overlay), ROWS(Invert),
    ROWS(Add), ROWS(Subtract), ROWS(Average), ROWS(Min), ROWS(Max), ROWS(Lighten), ROWS(Darken), ROWS(Difference),
    ROWS(IncContrast), ROWS(DecContrast), ROWS(LightenByContrast), ROWS(DarkenByContrast),
};
