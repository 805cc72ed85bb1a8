// The AVX-512 variant for a processor that has only AVX2: the compiler takes the wide vectors apart, and the
// instructions that the variant names are written out below. Only the code generation for AVX-512 stays untested.
#include <cstdint>
#include <immintrin.h>

namespace {

// Sixteen lanes match a vector of floats; the eight of HalfInts match a vector of doubles, whose
// conversion to int32_t fills half the width.
typedef int32_t WideInts __attribute__((vector_size(64)));
typedef int32_t HalfInts __attribute__((vector_size(32)));

// Fills a vector lane by lane. The lane count comes from V, so one helper serves float, double and
// integer results.
template <class V> V Make(auto laneValue)
{
    V result = {};
    for (unsigned i = 0; i < sizeof result / sizeof result[0]; ++i)
        result[i] = laneValue(i);
    return result;
}

// Rounds once per lane, as the fused instruction does; a separate product and sum would round
// twice and give other last bits.
template <class V> [[gnu::noinline]] V FusedMultiplyAdd(V a, V b, V c)
{
    if constexpr (sizeof a[0] == sizeof(float))
        return Make<V>([&](int i) { return __builtin_fmaf(a[i], b[i], c[i]); });
    else
        return Make<V>([&](int i) { return __builtin_fma(a[i], b[i], c[i]); });
}

template <class V> [[gnu::noinline]] V RoundScale(V x, int mode)
{
    return Make<V>([&](int i) { return mode == _MM_FROUND_FLOOR ? __builtin_floor(x[i]) : __builtin_rint(x[i]); });
}

// Uses the scalar instruction because a C++ cast is undefined for NaN and values outside int32_t,
// while the instruction gives INT32_MIN there, like the wide one.
template <class Result, class V> [[gnu::noinline]] Result ConvertTruncating(V x)
{
    return Make<Result>([&](int i) { return _mm_cvttsd_si32(_mm_set_sd(x[i])); });
}

// The predicate means "not less than, or unordered", so a NaN lane sets its bit; a[i] >= b[i]
// would clear it.
template <int Predicate, class V> [[gnu::noinline]] uint32_t Compare(V a, V b)
{
    static_assert(Predicate == _CMP_NLT_UQ);
    uint32_t mask = 0;
    for (unsigned i = 0; i < sizeof a / sizeof a[0]; ++i)
        mask |= uint32_t(!(a[i] < b[i])) << i;
    return mask;
}

// Interleaves within groups of four lanes, never across them. With First = 2, lane 4 takes a[6]
// and lane 5 takes b[4 + 2 + 0] = b[6].
template <int First> [[gnu::noinline]] __m512 Unpack(__m512 a, __m512 b)
{
    return Make<__m512>([&](int i) {
        const int from = i / 4 * 4 + First + i % 4 / 2;
        return i % 2 ? b[from] : a[from];
    });
}

[[gnu::noinline]] __m512 Insert(__m512 into, __m128 four, int group)
{
    return Make<__m512>([&](int i) { return i / 4 == group ? four[i % 4] : into[i]; });
}

[[gnu::noinline]] __m512 Permute(__m512 table, __m512i index)
{
    return Make<__m512>([&](int i) { return table[i / 4 * 4 + (WideInts(index)[i] & 3)]; });
}

// The selector for doubles is bit 1 of the index, not bit 0: at lane 5, index 2 picks table[5] and
// index 1 picks table[4].
[[gnu::noinline]] __m512d Permute(__m512d table, __m512i index)
{
    return Make<__m512d>([&](int i) { return table[i / 2 * 2 + (index[i] >> 1 & 1)]; });
}

// Lanes with a clear bit become zero and their memory isn't read, so the vector may reach past the
// end of an array there.
[[gnu::noinline]] __m512 LoadMasked(uint32_t mask, const void* from)
{
    __m512 x = {};
    for (int i = 0; i < 16; ++i)
        if (mask >> i & 1)
            __builtin_memcpy(reinterpret_cast<char*>(&x) + 4 * i, static_cast<const char*>(from) + 4 * i, 4);
    return x;
}

[[gnu::noinline]] void StoreMasked(void* to, uint32_t mask, __m512 x)
{
    for (int i = 0; i < 16; ++i)
        if (mask >> i & 1)
            __builtin_memcpy(static_cast<char*>(to) + 4 * i, reinterpret_cast<char*>(&x) + 4 * i, 4);
}

} // namespace

// These names must follow immintrin.h, whose own declarations they would otherwise rewrite, and
// precede the files that use them.
#define _mm512_setzero_ps() (__m512{})
#define _mm512_fmadd_ps FusedMultiplyAdd
#define _mm512_fmadd_pd FusedMultiplyAdd
#define _mm512_roundscale_ps RoundScale
#define _mm512_roundscale_pd RoundScale
#define _mm512_cvttps_epi32 ConvertTruncating<WideInts>
#define _mm512_cvttpd_epi32 ConvertTruncating<HalfInts>
#define _mm512_cvtepi32_pd(x) __builtin_convertvector(x, __m512d)
#define _mm512_cmp_ps_mask(a, b, predicate) Compare<predicate>(a, b)
#define _mm512_cmp_pd_mask(a, b, predicate) Compare<predicate>(a, b)
#define _mm512_unpacklo_ps Unpack<0>
#define _mm512_unpackhi_ps Unpack<2>
#define _mm512_insertf32x4 Insert
#define _mm512_castps128_ps512(four) Insert(__m512(), four, 0)
#define _mm512_permutevar_ps Permute
#define _mm512_permutevar_pd Permute
#define _mm512_maskz_loadu_ps LoadMasked
#define _mm512_mask_storeu_ps StoreMasked

#define __AVX512F__ 1
#include "dsp/kernels/variant/lanes.h"
#undef FOR_THIS_SET
// Set before the two sources are included, so that their tables get names of their own, such as
// ZFunctionsAvx512OnAvx2.
#define FOR_THIS_SET(name) name##Avx512OnAvx2

#include "dsp/kernels/testing/functions.cpp"
#include "dsp/kernels/variant/variant.cpp"
