#include "qelt/dsp/Kernels.h"
#include "qelt/dsp/RealFft.h"
#include <cstddef>
#include <type_traits>
#include <utility>

#define INLINE          __attribute__ ((always_inline)) inline
#define INLINE_LAMBDA   __attribute__ ((always_inline))

// All vectors are written out. What the compiler would find by itself it may fuse, and then the sets differ in the last
// bits.
#pragma GCC optimize ("no-tree-slp-vectorize", "no-tree-loop-vectorize")

// Vectors never cross a call here, so how they would be passed doesn't matter.
#pragma GCC diagnostic ignored "-Wpsabi"

namespace qelt
{

namespace sse2
{
constexpr int widest = 2;
#include "qelt/dsp/KernelBody.h"
}

#pragma GCC push_options
#pragma GCC target ("avx2")
namespace avx2
{
constexpr int widest = 4;
#include "qelt/dsp/KernelBody.h"
}
#pragma GCC pop_options

#pragma GCC push_options
#pragma GCC target ("avx512f,avx512dq,avx512vl")
namespace avx512
{
constexpr int widest = 8;
#include "qelt/dsp/KernelBody.h"
}
#pragma GCC pop_options

std::span<const Kernels> getAllKernels()
{
    static constexpr Kernels all[] = { sse2::kernels, avx2::kernels, avx512::kernels };

    const bool hasAvx2 = __builtin_cpu_supports ("avx2");
    const bool hasAvx512 = hasAvx2 && __builtin_cpu_supports ("avx512dq") && __builtin_cpu_supports ("avx512vl");
    return { all, hasAvx512 ? 3u : hasAvx2 ? 2u : 1u };
}

} // namespace qelt
