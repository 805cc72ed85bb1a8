// Compiled twice, the second time for AVX2; see CMakeLists.txt.
#include "gui/raster/blend_rows.h"
#include "foundation/cpu_level.h"
#include "gui/raster/blend.h"
#include <cstring>
#include <immintrin.h>
#include <type_traits>
#include <utility>

#ifdef __AVX2__
// Lets one piece of code call either width, so it serves only for intrinsics that have the same
// name in both, such as set1_epi32. The others stand under #ifdef.
#define SIMD(name) _mm256_##name
using Bytes = __m256i;
#else
#define SIMD(name) _mm_##name
using Bytes = __m128i;
#endif

// A block of pixels is worked on in two halves, each channel in 16 bits: blue with red, and green with alpha.
constexpr int32_t BlockSize = sizeof(Bytes) / sizeof(ZColor);
// Operators work lane by lane, wrap at 65536, and a comparison gives lanes of all ones or zero.
// The largest product formed in this file, 255 * 256 = 65280, still fits.
typedef uint16_t Lanes __attribute__((vector_size(sizeof(Bytes))));
// For what needs more than 16 bits, one channel of each pixel.
typedef int32_t WideLanes __attribute__((vector_size(sizeof(Bytes))));

// A row's last pixels may fill a block only in part. Without AVX2 they are drawn one by one.
#ifdef __AVX2__
static inline Bytes Load(const ZColor* pixels, int32_t count)
{
    if (count == BlockSize)
        return _mm256_loadu_si256(reinterpret_cast<const __m256i*>(pixels));
    // With a count of 3 only the first three elements are selected. The others are not read from
    // memory and come out as 0, so the load does not run past the row's end.
    const __m256i isUsed = _mm256_cmpgt_epi32(_mm256_set1_epi32(count), _mm256_setr_epi32(0, 1, 2, 3, 4, 5, 6, 7));
    return _mm256_maskload_epi32(reinterpret_cast<const int*>(pixels), isUsed);
}

static inline void Store(ZColor* pixels, Bytes bytes, int32_t count)
{
    if (count == BlockSize) {
        _mm256_storeu_si256(reinterpret_cast<__m256i*>(pixels), bytes);
        return;
    }
    // Some processors take long for a masked store.
    __m128i part = _mm256_castsi256_si128(bytes);
    // The bits of count say which pieces to write: 7 goes out as 4, 2 and 1 pixels, and after each
    // piece what is left moves down to the bottom of part. A count of 8 has none of these bits and
    // would write nothing, hence the branch for full blocks above.
    if (count & 4) {
        _mm_storeu_si128(reinterpret_cast<__m128i*>(pixels), part);
        part = _mm256_extracti128_si256(bytes, 1);
        pixels += 4;
    }
    if (count & 2) {
        _mm_storel_epi64(reinterpret_cast<__m128i*>(pixels), part);
        part = _mm_srli_si128(part, 8);
        pixels += 2;
    }
    if (count & 1)
        _mm_storeu_si32(pixels, part);
}
#else
// The count is ignored and four pixels are always read, as Store always writes four. DrawRow
// therefore must not call DrawBlock for a shorter rest in this variant.
static inline Bytes Load(const ZColor* pixels, int32_t)
{
    return _mm_loadu_si128(reinterpret_cast<const __m128i*>(pixels));
}
static inline void Store(ZColor* pixels, Bytes bytes, int32_t)
{
    _mm_storeu_si128(reinterpret_cast<__m128i*>(pixels), bytes);
}
#endif

static inline Bytes Repeat(ZColor pixel)
{
    int32_t bits;
    std::memcpy(&bits, &pixel, sizeof bits);
    return SIMD(set1_epi32)(bits);
}

// Each pixel's alpha in both of its lanes.
static inline Lanes AlphaOf(Bytes pixels)
{
#ifdef __AVX2__
    // The shuffle picks within each 128-bit half, so the indices repeat for the upper four pixels.
    // An index of -1 gives a zero byte, which widens the alpha to 16 bits.
    return Lanes(_mm256_shuffle_epi8(pixels,
        _mm256_setr_epi8(3, -1, 3, -1, 7, -1, 7, -1, 11, -1, 11, -1, 15, -1, 15, -1, 3, -1, 3, -1, 7, -1, 7, -1, 11, -1,
            11, -1, 15, -1, 15, -1)));
#else
    const Bytes alpha = _mm_srli_epi32(pixels, 24);
    return Lanes(_mm_or_si128(alpha, _mm_slli_epi32(alpha, 16)));
#endif
}

// The same of mask values, one a pixel.
static inline Lanes CoverageOf(const uint8_t* mask, [[maybe_unused]] int32_t count)
{
#ifdef __AVX2__
    // Reads as many bytes as the value's type has and puts them where they belong in the 64-bit
    // result, mask[from] at byte number from.
    const auto load = [mask](auto value, int32_t from) {
        std::memcpy(&value, mask + from, sizeof value);
        return uint64_t(value) << (8 * from);
    };
    // Overlapping reads cover each size without touching bytes behind the mask. Six values come
    // from bytes 0-3 and 2-5, three from bytes 0, 1 and 2, and for one value the same byte is read
    // three times. Bytes read twice are equal, so the OR does not change them. Places beyond count
    // stay 0, but count must be at least 1.
    const uint64_t values = count == BlockSize ? load(uint64_t(), 0)
        : count >= 4                           ? load(uint32_t(), 0) | load(uint32_t(), count - 4)
                     : load(uint8_t(), 0) | load(uint8_t(), count / 2) | load(uint8_t(), count - 1);
    // All eight values are repeated in both 128-bit halves because the shuffle cannot cross them:
    // the lower half takes values 0 to 3, the upper 4 to 7.
    return Lanes(_mm256_shuffle_epi8(_mm256_set1_epi64x(int64_t(values)),
        _mm256_setr_epi8(0, -1, 0, -1, 1, -1, 1, -1, 2, -1, 2, -1, 3, -1, 3, -1, 4, -1, 4, -1, 5, -1, 5, -1, 6, -1, 6,
            -1, 7, -1, 7, -1)));
#else
    int32_t values;
    std::memcpy(&values, mask, sizeof values);
    const __m128i wide = _mm_unpacklo_epi8(_mm_cvtsi32_si128(values), __m128i{});
    return Lanes(_mm_unpacklo_epi16(wide, wide));
#endif
}

// Calculates the new pixels of a block, where e holds each pixel's effective alpha in both of its
// lanes. The mode is known at compile time, so only one of the three ways remains in each
// instance.
template <ZBlendMode mode> static inline Bytes ApplyToBlock(Bytes pixels, Bytes color, Lanes e)
{
    const Bytes isAlpha = SIMD(set1_epi32)(int32_t(0xff000000));
    if constexpr (mode == ZBlendMode::Copy) {
        // The shift brings e into the upper byte of its lanes, and the mask keeps it only where
        // alpha lies. The target's alpha is thus replaced by e, not kept as in most other modes.
        return (color & ~isAlpha) | (Bytes(e << 8) & isAlpha);
    } else if constexpr (!IsChannelMode<mode>) {
        // These modes need blue, green and red of a pixel together, so each channel gets a vector
        // of its own with 32 bits a pixel.
        const auto channelsOf = [](Bytes block) {
            const auto wide = WideLanes(block);
            return Channels<WideLanes>{wide & 255, (wide >> 8) & 255, (wide >> 16) & 255};
        };
        const Channels<WideLanes> result
            = ApplyToColor<mode, WideLanes>(channelsOf(pixels), channelsOf(color), WideLanes(e) & 255);
        // The channels are joined without masking, so ApplyToColor has to return values from 0 to
        // 255; anything larger would spill into the next channel.
        return Bytes(result.blue | (result.green << 8) | (result.red << 16)) | (pixels & isAlpha);
    } else {
        const Lanes blueRed = ApplyToChannel<mode, Lanes>(Lanes(pixels) & 255, Lanes(color) & 255, e);
        // Alpha is calculated along with green only because it shares the vector. The last line of
        // this branch replaces it.
        const Lanes greenAlpha = ApplyToChannel<mode, Lanes>(Lanes(pixels) >> 8, Lanes(color) >> 8, e);
        Bytes result = Bytes(blueRed | (greenAlpha << 8));
        Bytes alpha = pixels;
        if constexpr (FillsTransparent<mode>) {
            // A pixel of alpha 0 has no colour worth mixing with, so it takes the new colour
            // unchanged, even at e = 0.
            const Bytes isTransparent = SIMD(cmpeq_epi32)(pixels & isAlpha, Bytes{});
            result = (color & isTransparent) | (result & ~isTransparent);
            // Overlay adds e to each pixel's alpha, the other modes here only to transparent ones.
            // The sum stops at 255: 200 + 100 gives 255, 50 + 100 gives 150. Green lanes are added
            // too, but masked out below.
            const Lanes sum = (Lanes(pixels) >> 8) + (mode == ZBlendMode::Overlay ? e : e & Lanes(isTransparent));
            alpha = Bytes((sum < 255 ? sum : Lanes{} + 255) << 8);
        }
        return (result & ~isAlpha) | (alpha & isAlpha);
    }
}

// Pictures and masks have long runs where a block's pixels are all hidden or all covered.
enum class Cover { None, Partly, Full };

static inline Cover CoverOf(Lanes alphas)
{
#ifdef __AVX2__
    const Bytes full = _mm256_set1_epi16(255);
    // The first test is true when no lane has a bit of 255 set, the second when no lane lacks one.
    // That suffices because alphas are never above 255.
    return _mm256_testz_si256(Bytes(alphas), full) ? Cover::None
        : _mm256_testc_si256(Bytes(alphas), full)  ? Cover::Full
                                                   : Cover::Partly;
#else
    const auto isAll = [alphas](uint16_t value) { return _mm_movemask_epi8(Bytes(alphas == value)) == 0xffff; };
    return isAll(0) ? Cover::None : isAll(255) ? Cover::Full : Cover::Partly;
#endif
}

// Where a row's colours come from: one for all pixels, one through a mask, or one for each. A block is given by its
// first pixel and its size.

struct OneColor {
    const ZColor color;
    // The alpha after coverage has been applied; Fill works it out once for the row.
    const uint32_t e;

    ZColor ColorAt(int32_t) const { return color; }
    uint32_t AlphaAt(int32_t) const { return e; }
    Bytes BlockAt(int32_t, int32_t) const { return Repeat(color); }
    Lanes BlockAlphasAt(int32_t, int32_t) const { return Lanes{} + uint16_t(e); }
};

struct MaskedColor {
    const ZColor color;
    const uint8_t* const mask;

    ZColor ColorAt(int32_t) const { return color; }
    uint32_t AlphaAt(int32_t i) const { return EffectiveAlpha(color.alpha, mask[i]); }
    Bytes BlockAt(int32_t, int32_t) const { return Repeat(color); }
    Lanes BlockAlphasAt(int32_t i, int32_t size) const
    {
        // Must give the same as EffectiveAlpha in AlphaAt, since one row can be drawn partly in
        // blocks and partly pixel by pixel. Coverage 128 with alpha 255 gives 128 * 256 >> 8 =
        // 128.
        return (CoverageOf(mask + i, size) * uint16_t(color.alpha + 1)) >> 8;
    }
};

struct Picture {
    const ZColor* const source;

    ZColor ColorAt(int32_t i) const { return source[i]; }
    uint32_t AlphaAt(int32_t i) const { return source[i].alpha; }
    Bytes BlockAt(int32_t i, int32_t size) const { return Load(source + i, size); }
    Lanes BlockAlphasAt(int32_t i, int32_t size) const { return AlphaOf(Load(source + i, size)); }
};

// Hides two methods of Picture without virtual calls. This works because DrawRow and DrawBlock
// receive the exact type as a template argument.
struct WeakenedPicture : Picture {
    const uint8_t opacity;

    uint32_t AlphaAt(int32_t i) const { return EffectiveAlpha(source[i].alpha, opacity); }
    Lanes BlockAlphasAt(int32_t i, int32_t size) const
    {
        return ((AlphaOf(Load(source + i, size)) + 1) * opacity) >> 8;
    }
};

template <ZBlendMode mode, class Colors>
static inline void DrawBlock(ZColor* pixels, int32_t i, int32_t size, const Colors& colors)
{
    const Lanes alphas = colors.BlockAlphasAt(i, size);
    // Modes that write at alpha 0 must not skip hidden blocks, so they count as Partly. For
    // OneColor the test would give the same answer for every block.
    const Cover cover = WritesAtZero<mode> || std::is_same_v<Colors, OneColor> ? Cover::Partly : CoverOf(alphas);
    if (cover == Cover::None)
        return;
    const Bytes old = Load(pixels + i, size);
    const Bytes color = colors.BlockAt(i, size);
    const Bytes isAlpha = SIMD(set1_epi32)(int32_t(0xff000000));
    // At alpha 255 AlphaBlend yields the colour itself with the target's alpha, so the calculation
    // can be left out.
    const bool isCopied = mode == ZBlendMode::AlphaBlend && cover == Cover::Full;
    Store(pixels + i, isCopied ? (color & ~isAlpha) | (old & isAlpha) : ApplyToBlock<mode>(old, color, alphas), size);
}

// Draws whole blocks first, then the rest: as one partial block with AVX2, otherwise singly. A
// count of 0 draws nothing, which callers in blits.cpp make use of.
template <ZBlendMode mode, class Colors> static inline void DrawRow(ZColor* pixels, int32_t count, const Colors colors)
{
    int32_t i = 0;
    for (; i <= count - BlockSize; i += BlockSize)
        DrawBlock<mode>(pixels, i, BlockSize, colors);
#ifdef __AVX2__
    // A pixel alone, as in lines, is quicker without.
    if (count > 1) {
        if (i < count)
            DrawBlock<mode>(pixels, i, count - i, colors);
        return;
    }
#endif
    for (; i < count; ++i) {
        const uint32_t e = colors.AlphaAt(i);
        if (WritesAtZero<mode> || e != 0)
            pixels[i] = Apply<mode>(pixels[i], colors.ColorAt(i), e);
    }
}

template <ZBlendMode mode> static void Fill(ZColor* pixels, int32_t count, ZColor color, uint8_t coverage)
{
    DrawRow<mode>(pixels, count, OneColor{color, EffectiveAlpha(color.alpha, coverage)});
}

#ifdef __AVX2__
// Most glyphs are one block wide or less. With a loop for each width, no row has to find out how it ends.
template <int32_t width>
[[gnu::flatten]] static void BlendNarrowMask(
    ZColor* pixels, int32_t step, const uint8_t* coverage, int32_t maskStep, ZSize size, ZColor color)
{
    // As width is a constant here, the branches on count in Load, Store and CoverageOf are decided
    // at compile time. The wide y keeps y * step from overflowing 32 bits.
    for (ptrdiff_t y = 0; y < size.height; ++y) {
        const Lanes alphas = MaskedColor{color, coverage + y * maskStep}.BlockAlphasAt(0, width);
        ZColor* const row = pixels + y * step;
        Store(row, ApplyToBlock<ZBlendMode::AlphaBlend>(Load(row, width), Repeat(color), alphas), width);
    }
}
#endif

template <ZBlendMode mode>
static void FillMask(ZColor* pixels, int32_t step, const uint8_t* coverage, int32_t maskStep, ZSize size, ZColor color)
{
#ifdef __AVX2__
    if constexpr (mode == ZBlendMode::AlphaBlend) {
        static constexpr decltype(ZBlendRows::fillMask) byWidth[BlockSize]
            = {BlendNarrowMask<1>, BlendNarrowMask<2>, BlendNarrowMask<3>, BlendNarrowMask<4>, BlendNarrowMask<5>,
                BlendNarrowMask<6>, BlendNarrowMask<7>, BlendNarrowMask<8>};
        // Up to a large letter; in wider masks it pays to skip what is empty.
        if (size.width <= 6 * BlockSize) {
            // Works in upright strips, each drawn over the full height before the next: a width of
            // 19 becomes strips of 8, 8 and 3. The table begins with width 1, hence the - 1.
            for (int32_t x = 0; x < size.width; x += BlockSize) {
                const int32_t rest = size.width - x;
                byWidth[(rest < BlockSize ? rest : BlockSize) - 1](
                    pixels + x, step, coverage + x, maskStep, size, color);
            }
            return;
        }
    }
#endif
    for (ptrdiff_t y = 0; y < size.height; ++y)
        DrawRow<mode>(pixels + y * step, size.width, MaskedColor{color, coverage + y * maskStep});
}

template <ZBlendMode mode> static void Draw(ZColor* pixels, const ZColor* source, int32_t count, uint8_t opacity)
{
    // Opacity 255 leaves each alpha as it is, since (a + 1) * 255 >> 8 equals a for 0 to 255. Both
    // ways give the same pixels, and this one saves the multiplication.
    if (opacity == 255)
        DrawRow<mode>(pixels, count, Picture{source});
    else
        DrawRow<mode>(pixels, count, WeakenedPicture{{source}, opacity});
}

#ifdef __AVX2__
#define TABLE ZBlendRowsAvx2
#else
#define TABLE ZBlendRowsSse2

const ZBlendRows* ZBlendRows::Find(ZBlendMode mode)
{
    // The processor is asked once, at the first call.
    static const ZBlendTable& best
        = GetInstructionSetLevel() >= ZInstructionSet::Avx2 ? ZBlendRowsAvx2 : ZBlendRowsSse2;
    // The table has no entry for None, so a mode's place is its value less one.
    return mode >= ZBlendMode::AlphaBlend && mode <= ZBlendMode::DarkenByContrast ? &best[size_t(mode) - 1] : nullptr;
}
#endif

// Index 0 becomes the mode of value 1, so the table's order follows the enum's values.
template <size_t... index> static constexpr ZBlendTable MakeTable(std::index_sequence<index...>)
{
    return {{{Fill<ZBlendMode(index + 1)>, FillMask<ZBlendMode(index + 1)>, Draw<ZBlendMode(index + 1)>}...}};
}

// Filled at compile time, so it can be used even while other static objects are being initialised.
// Each compilation defines a table under its own name, and both can be linked together.
constinit const ZBlendTable TABLE = MakeTable(std::make_index_sequence<ZBlendModeCount>());
