#include "corvel/dsp/Kernels.h"
#include <utility>

#define INLINE          __attribute__ ((always_inline)) inline
#define INLINE_LAMBDA   __attribute__ ((always_inline))

// Vectors never cross a call here, so how they would be passed doesn't matter.
#pragma GCC diagnostic ignored "-Wpsabi"

namespace corvel
{

namespace sse2
{
constexpr int lanes = 4;
#include "corvel/dsp/KernelBody.h"
}

#pragma GCC push_options
#pragma GCC target ("avx2")
namespace avx2
{
constexpr int lanes = 8;
#include "corvel/dsp/KernelBody.h"
}
#pragma GCC pop_options

#pragma GCC push_options
#pragma GCC target ("avx512f,avx512dq,avx512vl")
namespace avx512
{
constexpr int lanes = 16;
#include "corvel/dsp/KernelBody.h"
}
#pragma GCC pop_options

std::span<const Kernels> getAllKernels()
{
    static constexpr Kernels all[] = { sse2::kernels, avx2::kernels, avx512::kernels };

    const bool hasAvx2 = __builtin_cpu_supports ("avx2");
    const bool hasAvx512 = hasAvx2 && __builtin_cpu_supports ("avx512dq") && __builtin_cpu_supports ("avx512vl");
    return { all, hasAvx512 ? 3u : hasAvx2 ? 2u : 1u };
}

} // namespace corvel
