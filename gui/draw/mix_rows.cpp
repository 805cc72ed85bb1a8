// Compiled twice, the second time for AVX2; see CMakeLists.txt.
#include "gui/draw/mix_rows.h"
#include "foundation/cpu_level.h"
#include <immintrin.h>

static void MixNeighbours(ZColor* row, size_t count, const ZColor* source, const int32_t* positions, const ZMixRows::Shares* shares)
{
    const auto load = [&](size_t i) { return _mm_loadl_epi64(reinterpret_cast<const __m128i*>(source + positions[i])); };
    for (size_t i = 0; i < count; i += 4) {
        // Every channel in 16 bits, the neighbours side by side until they are added up.
#ifdef __AVX2__
        const auto weigh = [&](size_t first, size_t second) {
            const __m256i pairs = _mm256_cvtepu8_epi16(_mm_unpacklo_epi64(load(first), load(second)));
            return _mm256_mullo_epi16(pairs, _mm256_inserti128_si256(
                _mm256_castsi128_si256(_mm_load_si128(reinterpret_cast<const __m128i*>(shares + first))),
                _mm_load_si128(reinterpret_cast<const __m128i*>(shares + second)), 1));
        };
        const __m256i a = weigh(i, i + 2);
        const __m256i b = weigh(i + 1, i + 3);
        const __m256i sums = _mm256_srli_epi16(_mm256_add_epi16(_mm256_unpacklo_epi64(a, b), _mm256_unpackhi_epi64(a, b)), 8);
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

static void MixTwoRows(ZColor* row, size_t count, const ZColor* upper, const ZColor* lower, uint16_t upperShare, uint16_t lowerShare)
{
    const auto* first = reinterpret_cast<const uint8_t*>(upper);
    const auto* second = reinterpret_cast<const uint8_t*>(lower);
    auto* mixed = reinterpret_cast<uint8_t*>(row);
    for (size_t i = 0; i < 4 * count; ++i)
        mixed[i] = uint8_t(uint16_t(first[i] * upperShare + second[i] * lowerShare) >> 8);
}

#ifdef __AVX2__
extern const ZMixRows ZMixRowsAvx2;
const ZMixRows ZMixRowsAvx2 = {MixNeighbours, MixTwoRows};
#else
extern const ZMixRows ZMixRowsAvx2;

const ZMixRows& ZMixRows::Get()
{
    static constexpr ZMixRows sse2 = {MixNeighbours, MixTwoRows};
    static const ZMixRows& best = GetInstructionSetLevelRaw() >= 8 ? ZMixRowsAvx2 : sse2;
    return best;
}
#endif
