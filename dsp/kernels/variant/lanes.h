#pragma once
#include <cstdint>
#include <immintrin.h>

// The vectors of the instruction set that is being compiled for. A formula is written once, for a type V that is a
// vector or a single number. The order of its operations and which of them are fused are part of its result.
//
// Nothing in this folder may have external linkage, call an inline function of the standard library or need a
// constructor at start-up: the linker could pick the AVX-512 copy for the whole program. A test looks at the symbols.

#if defined(__AVX512F__)
#define SIMD(name) _mm512_##name
#define FOR_THIS_SET(name) name##Avx512
#elif defined(__AVX2__)
#define SIMD(name) _mm256_##name
#define FOR_THIS_SET(name) name##Avx2
#else
#define SIMD(name) _mm_##name
#define FOR_THIS_SET(name) name##Sse2
#endif

namespace {

constexpr int32_t VectorBytes = sizeof(SIMD(setzero_ps)());
constexpr int32_t FloatLanes = VectorBytes / sizeof(float);
constexpr bool HasFma = VectorBytes > 16;

typedef float Floats __attribute__((vector_size(VectorBytes)));
typedef double Doubles __attribute__((vector_size(VectorBytes)));
typedef int32_t Ints __attribute__((vector_size(VectorBytes)));
typedef int64_t Longs __attribute__((vector_size(VectorBytes)));
typedef uint32_t Words __attribute__((vector_size(VectorBytes)));
typedef uint64_t LongWords __attribute__((vector_size(VectorBytes)));

template <class V> constexpr bool IsVector = sizeof(V) == VectorBytes;

template <class Value> struct VectorOf {
    typedef Value Type __attribute__((vector_size(VectorBytes)));
};
template <class Value> using Vector = typename VectorOf<Value>::Type;

// A number in every lane; a vector stays as it is.
template <class V> V Spread(auto value)
{
    return value - V();
}

inline Words LaneNumbers()
{
    Words numbers = {};
    for (int32_t lane = 0; lane < FloatLanes; ++lane)
        numbers[lane] = lane;
    return numbers;
}

template <class V> V PerLane(auto function, V value, auto... others)
{
    if constexpr (IsVector<V>) {
        for (unsigned lane = 0; lane < sizeof value / sizeof value[0]; ++lane)
            value[lane] = function(value[lane], others[lane]...);
        return value;
    } else
        return function(value, others...);
}

// a b + c, rounded once where the instruction set can.
auto MulAdd(auto a, auto b, auto c)
{
    using V = decltype(a * b + c);
    if constexpr (!HasFma)
        return a * b + c;
    else if constexpr (__is_same(V, float))
        return __builtin_fmaf(a, b, c);
    else if constexpr (__is_same(V, double))
        return __builtin_fma(a, b, c);
    else if constexpr (__is_same(V, Floats))
        return V(SIMD(fmadd_ps)(Spread<V>(a), Spread<V>(b), Spread<V>(c)));
    else
        return V(SIMD(fmadd_pd)(Spread<V>(a), Spread<V>(b), Spread<V>(c)));
}

// a b + c, rounded twice in vectors.
auto MulAddIfSingle(auto a, auto b, auto c)
{
    if constexpr (IsVector<decltype(a * b + c)>)
        return a * b + c;
    else
        return MulAdd(a, b, c);
}

// The second when either is NaN.
auto Min(auto a, auto b)
{
    return a < b ? a : b;
}

auto Max(auto a, auto b)
{
    return a > b ? a : b;
}

// NaN stays NaN.
auto Clamp(auto value, auto low, auto high)
{
    return Max(low, Min(high, value));
}

// NaN stays NaN in vectors; a single NaN becomes the bound.
template <class V> V AtLeastZero(V value)
{
    return IsVector<V> ? Max(V(), value) : Max(value, V());
}

template <class V> V AtMostOne(V value)
{
    return IsVector<V> ? Min(V() + 1, value) : Min(value, V() + 1);
}

inline float Abs(float x)
{
    return __builtin_fabsf(x);
}
inline double Abs(double x)
{
    return __builtin_fabs(x);
}
inline Floats Abs(Floats x)
{
    return Floats(Words(x) & INT32_MAX);
}
inline Doubles Abs(Doubles x)
{
    return Doubles(LongWords(x) & INT64_MAX);
}

// Towards zero. NaN and what doesn't fit become -2^31, where a cast would be undefined.
inline int32_t ToInt(float x)
{
    return _mm_cvttss_si32(_mm_set_ss(x));
}
inline int32_t ToInt(double x)
{
    return _mm_cvttsd_si32(_mm_set_sd(x));
}
inline Ints ToInt(Floats x)
{
    return Ints(SIMD(cvttps_epi32)(x));
}
inline float ToFloat(int32_t n)
{
    return float(n);
}
inline Floats ToFloat(Ints n)
{
    return __builtin_convertvector(n, Floats);
}

// To a 32-bit integer and back.
template <class V> V Truncate(V x)
{
    if constexpr (__is_same(V, Doubles))
        return SIMD(cvtepi32_pd)(SIMD(cvttpd_epi32)(x));
    else if constexpr (__is_same(V, double))
        return ToInt(x);
    else
        return ToFloat(ToInt(x));
}

inline float Floor(float x)
{
    return __builtin_floorf(x);
}
inline double Floor(double x)
{
    return __builtin_floor(x);
}

#if defined(__AVX512F__)

template <int Mode> Floats Round(Floats x)
{
    return _mm512_roundscale_ps(x, Mode);
}
template <int Mode> Doubles Round(Doubles x)
{
    return _mm512_roundscale_pd(x, Mode);
}
inline bool AllBelow(Floats a, Floats b)
{
    return _mm512_cmp_ps_mask(a, b, _CMP_NLT_UQ) == 0;
}
inline bool AllBelow(Doubles a, Doubles b)
{
    return _mm512_cmp_pd_mask(a, b, _CMP_NLT_UQ) == 0;
}
inline Floats LoadPart(const void* from, int32_t bytes)
{
    return _mm512_maskz_loadu_ps((1 << bytes / 4) - 1, from);
}
inline void StorePart(void* to, Floats x, int32_t bytes)
{
    _mm512_mask_storeu_ps(to, (1 << bytes / 4) - 1, x);
}

#elif defined(__AVX2__)

template <int Mode> Floats Round(Floats x)
{
    return _mm256_round_ps(x, Mode);
}
template <int Mode> Doubles Round(Doubles x)
{
    return _mm256_round_pd(x, Mode);
}
inline bool AllBelow(Floats a, Floats b)
{
    return _mm256_movemask_ps(_mm256_cmp_ps(a, b, _CMP_NLT_UQ)) == 0;
}
inline bool AllBelow(Doubles a, Doubles b)
{
    return _mm256_movemask_pd(_mm256_cmp_pd(a, b, _CMP_NLT_UQ)) == 0;
}
// The only part of 32 bytes is 16.
inline Floats LoadPart(const void* from, int32_t)
{
    return _mm256_zextps128_ps256(_mm_loadu_ps(static_cast<const float*>(from)));
}
inline void StorePart(void* to, Floats x, int32_t)
{
    _mm_storeu_ps(static_cast<float*>(to), _mm256_castps256_ps128(x));
}

#endif

#ifdef __AVX2__

// For each lane the number that the lowest bits of its index choose.
inline Floats Pick(Words index, float a, float b, float c, float d)
{
    const float choices[] = {a, b, c, d};
    Floats table = {};
    for (int32_t lane = 0; lane < FloatLanes; ++lane)
        table[lane] = choices[lane % 4];
    return SIMD(permutevar_ps)(table, Vector<long long>(index));
}

inline Doubles Pick(LongWords index, double a, double b)
{
    Doubles table = {};
    for (int32_t lane = 0; lane < FloatLanes / 2; ++lane)
        table[lane] = lane % 2 ? b : a;
    return SIMD(permutevar_pd)(table, Vector<long long>(index + index));
}

#endif

template <class V> V Floor(V x)
{
#ifdef __AVX2__
    return Round<_MM_FROUND_FLOOR>(x);
#else
    return PerLane([](auto lane) { return Floor(lane); }, x);
#endif
}

template <class Value> Vector<Value> Load(const Value* from)
{
    Vector<Value> values;
    __builtin_memcpy(&values, from, sizeof values);
    return values;
}

template <class Value> void Store(Value* to, Vector<Value> values)
{
    __builtin_memcpy(to, &values, sizeof values);
}

// Elements are taken in vectors as far as they fill groups of 16 bytes, the rest singly. So the same elements are
// single whatever the width of the vectors, and AVX2 and AVX-512 give the same bits.
template <class Value> constexpr int32_t EndOfVectors(int32_t count)
{
    return count > 0 ? count - count % (16 / sizeof(Value)) : 0;
}

// out[i] = formula(inputs[i]...)
template <class Value> [[gnu::flatten]] void Map(Value* out, int32_t count, auto formula, const auto*... inputs)
{
    constexpr int32_t lanes = VectorBytes / sizeof(Value);
    const int32_t end = EndOfVectors<Value>(count);
    int32_t i = 0;
    for (; i <= end - lanes; i += lanes)
        Store(out + i, formula(Load(inputs + i)...));
#ifdef __AVX2__
    if (const int32_t bytes = (end - i) * sizeof(Value))
        StorePart(out + i, Floats(formula(Vector<Value>(LoadPart(inputs + i, bytes))...)), bytes);
#endif
    for (i = end; i < count; ++i)
        out[i] = formula(inputs[i]...);
}

} // namespace
