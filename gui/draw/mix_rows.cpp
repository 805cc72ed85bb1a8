// Compiled twice, the second time for AVX2; see CMakeLists.txt.
#include "gui/draw/mix_rows.h"
#include "foundation/cpu_level.h"
#include <cstring>
#include <immintrin.h>

// One 8-byte load fetches both neighbours, and the eight values of a Shares lie in the same order:
// four for the left pixel, four for the right. Sums fit into 16 bits while two shares add up to at
// most 256, since 255 * 256 = 65280. A count of 5 touches 8 entries of row, positions and shares.
static void MixNeighbours(
    ZColor* row, size_t count, const ZColor* source, const int32_t* positions, const ZMixRows::Shares* shares)
{
    const auto load
        = [&](size_t i) { return _mm_loadl_epi64(reinterpret_cast<const __m128i*>(source + positions[i])); };
    for (size_t i = 0; i < count; i += 4) {
        // Every channel in 16 bits, the neighbours side by side until they are added up.
#ifdef __AVX2__
        const auto weigh = [&](size_t first, size_t second) {
            const __m256i pairs = _mm256_cvtepu8_epi16(_mm_unpacklo_epi64(load(first), load(second)));
            return _mm256_mullo_epi16(pairs,
                _mm256_inserti128_si256(
                    _mm256_castsi128_si256(_mm_load_si128(reinterpret_cast<const __m128i*>(shares + first))),
                    _mm_load_si128(reinterpret_cast<const __m128i*>(shares + second)), 1));
        };
        // Unpacking works within each 128-bit half, so i and i + 1 must lie in the low halves and
        // i + 2 and i + 3 in the high ones for the pixels to come out in order.
        const __m256i a = weigh(i, i + 2);
        const __m256i b = weigh(i + 1, i + 3);
        const __m256i sums
            = _mm256_srli_epi16(_mm256_add_epi16(_mm256_unpacklo_epi64(a, b), _mm256_unpackhi_epi64(a, b)), 8);
        const __m128i mixed = _mm_packus_epi16(_mm256_castsi256_si128(sums), _mm256_extracti128_si256(sums, 1));
#else
        const auto weigh = [&](size_t k) {
            return _mm_mullo_epi16(_mm_unpacklo_epi8(load(k), _mm_setzero_si128()),
                _mm_load_si128(reinterpret_cast<const __m128i*>(shares + k)));
        };
        const auto weighTwo = [&](size_t k) {
            const __m128i a = weigh(k);
            const __m128i b = weigh(k + 1);
            return _mm_srli_epi16(_mm_add_epi16(_mm_unpacklo_epi64(a, b), _mm_unpackhi_epi64(a, b)), 8);
        };
        const __m128i mixed = _mm_packus_epi16(weighTwo(i), weighTwo(i + 2));
#endif
        _mm_storeu_si128(reinterpret_cast<__m128i*>(row + i), mixed);
    }
}

static void MixTwoRows(
    ZColor* row, size_t count, const ZColor* upper, const ZColor* lower, uint16_t upperShare, uint16_t lowerShare)
{
    const auto* first = reinterpret_cast<const uint8_t*>(upper);
    const auto* second = reinterpret_cast<const uint8_t*>(lower);
    auto* mixed = reinterpret_cast<uint8_t*>(row);
    // The cast loses nothing while the shares add up to at most 256. Channels 40 and 200 with
    // shares 155 and 100 give 26200 >> 8 = 102.
    for (size_t i = 0; i < 4 * count; ++i)
        mixed[i] = uint8_t(uint16_t(first[i] * upperShare + second[i] * lowerShare) >> 8);
}

// For each of four places the first of two neighbours, and the shares of both, the second's above the first's.
struct Places {
    alignas(16) int32_t pixels[4];
    alignas(16) int32_t shares[4];

    Places(const ZTurnedRow::Axis& axis, __m128 u)
    {
        const __m128 last = _mm_set1_ps(float(axis.size - 1));
        __m128 place = _mm_add_ps(
            _mm_set1_ps(axis.offset), _mm_add_ps(_mm_mul_ps(_mm_set1_ps(axis.turn), u), _mm_set1_ps(axis.center)));
        // _mm_max_ps gives its second operand when one is no number, so such a place becomes
        // axis.first.
        place = _mm_min_ps(_mm_max_ps(place, _mm_set1_ps(axis.first)), _mm_set1_ps(axis.last));
        place = _mm_min_ps(_mm_max_ps(place, _mm_setzero_ps()), last);
        // At most size - 2, so that there is a second neighbour. With size 10, place 9 gives pixel
        // 8 and weight 255, hence the shares 0 and 256.
        const __m128i first = _mm_cvttps_epi32(_mm_min_ps(place, _mm_sub_ps(last, _mm_set1_ps(1))));
        const __m128i weight = _mm_cvtps_epi32(_mm_mul_ps(_mm_set1_ps(255), _mm_sub_ps(place, _mm_cvtepi32_ps(first))));
        // 256 in place of 255, so that the ends give a pixel unchanged.
        const __m128i rest = _mm_sub_epi32(_mm_set1_epi32(255), weight);
        // A true comparison is -1, so subtracting it adds 1: weight 0 turns 255 into 256, while
        // weight 64 leaves 191 and 64.
        const __m128i firstShare = _mm_sub_epi32(rest, _mm_cmpeq_epi32(weight, _mm_setzero_si128()));
        const __m128i secondShare = _mm_sub_epi32(weight, _mm_cmpeq_epi32(rest, _mm_setzero_si128()));
        _mm_store_si128(reinterpret_cast<__m128i*>(pixels), first);
        _mm_store_si128(reinterpret_cast<__m128i*>(shares), _mm_or_si128(_mm_slli_epi32(secondShare, 16), firstShare));
    }
};

static void MixTurned(ZColor* row, int32_t count, const ZColor* source, const ZTurnedRow& turned, int64_t position)
{
    // A copy that the pixels written can't change.
    const ZTurnedRow place = turned;
    for (int32_t i = 0; i < count; i += 4) {
        const __m128 u = _mm_setr_ps(place.GetU(position + i), place.GetU(position + i + 1),
            place.GetU(position + i + 2), place.GetU(position + i + 3));
        const Places columns(place.columns, u);
        const Places lines(place.lines, u);
        const auto mix = [&](int k) {
            // Widened before the multiplication, since a large picture can have more pixels than
            // int32_t counts.
            const ZColor* upper = source + ptrdiff_t(lines.pixels[k]) * place.columns.size + columns.pixels[k];
            // Each channel of a pixel beside the same of its neighbour.
            const auto mixPair = [&](const ZColor* pair) {
                const __m128i pixels = _mm_loadl_epi64(reinterpret_cast<const __m128i*>(pair));
                const __m128i channels
                    = _mm_unpacklo_epi8(_mm_unpacklo_epi8(pixels, _mm_srli_epi64(pixels, 32)), _mm_setzero_si128());
                // The multiplication adds up adjacent 16-bit products, so each channel pair meets
                // the two shares packed into 32 bits.
                return _mm_srli_epi32(_mm_madd_epi16(channels, _mm_set1_epi32(columns.shares[k])), 8);
            };
            // The upper line goes into the low 16 bits and the lower one into the high 16, as
            // lines.shares has them.
            const __m128i both = _mm_or_si128(mixPair(upper), _mm_slli_epi32(mixPair(upper + place.columns.size), 16));
            return _mm_srli_epi32(_mm_madd_epi16(both, _mm_set1_epi32(lines.shares[k])), 8);
        };
        const __m128i mixed = _mm_packus_epi16(_mm_packs_epi32(mix(0), mix(1)), _mm_packs_epi32(mix(2), mix(3)));
        // The last group may be smaller, and the row need not have room beyond count.
        if (count - i >= 4)
            _mm_storeu_si128(reinterpret_cast<__m128i*>(row + i), mixed);
        else
            std::memcpy(static_cast<void*>(row + i), &mixed, size_t(count - i) * sizeof(ZColor));
    }
}

#ifdef __AVX2__
// Without this declaration the constant would be local to its compile, and the other one couldn't
// refer to it.
extern const ZMixRows ZMixRowsAvx2;
const ZMixRows ZMixRowsAvx2 = {MixNeighbours, MixTwoRows, MixTurned};
#else
extern const ZMixRows ZMixRowsAvx2;

// Defined only in the compile without AVX2, so there is one definition. The choice is made on the
// first call and kept.
const ZMixRows& ZMixRows::Get()
{
    static constexpr ZMixRows sse2 = {MixNeighbours, MixTwoRows, MixTurned};
    static const ZMixRows& best = GetInstructionSetLevel() >= ZInstructionSet::Avx2 ? ZMixRowsAvx2 : sse2;
    return best;
}
#endif
