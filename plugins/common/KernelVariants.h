// Compiles the inner loops in KERNEL_BODY once for each instruction set, and chooses among them. Included by the
// Kernels.cpp of a library, inside the library's namespace, where Kernels.h has declared Kernels and getAllKernels.
//
// Each time, `vectorBytes` is the size of the widest vector, and the body ends by defining `kernels`. The body may call
// no function of the standard library: one compiled for the wrong machine could then be the one that the linker keeps.

#define INLINE          __attribute__ ((always_inline)) inline
#define INLINE_LAMBDA   __attribute__ ((always_inline))

// Vectors never cross a call here, so how they would be passed doesn't matter.
#pragma GCC diagnostic ignored "-Wpsabi"

namespace sse2
{
constexpr int vectorBytes = 16;
#include KERNEL_BODY
}

#pragma GCC push_options
#pragma GCC target ("avx2")
namespace avx2
{
constexpr int vectorBytes = 32;
#include KERNEL_BODY
}
#pragma GCC pop_options

#pragma GCC push_options
#pragma GCC target ("avx512f,avx512dq,avx512vl")
namespace avx512
{
constexpr int vectorBytes = 64;
#include KERNEL_BODY
}
#pragma GCC pop_options

std::span<const Kernels> getAllKernels()
{
    static constexpr Kernels all[] = { sse2::kernels, avx2::kernels, avx512::kernels };

    const bool hasAvx2 = __builtin_cpu_supports ("avx2");
    const bool hasAvx512 = hasAvx2 && __builtin_cpu_supports ("avx512dq") && __builtin_cpu_supports ("avx512vl");
    return { all, hasAvx512 ? 3u : hasAvx2 ? 2u : 1u };
}
