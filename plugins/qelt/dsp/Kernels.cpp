#include "qelt/dsp/Kernels.h"
#include "qelt/dsp/RealFft.h"
#include <cstddef>
#include <type_traits>
#include <utility>

// All vectors are written out. What the compiler would find by itself it may fuse, and then the sets differ in the last
// bits.
#pragma GCC optimize ("no-tree-slp-vectorize", "no-tree-loop-vectorize")

namespace qelt
{

#define KERNEL_BODY "qelt/dsp/KernelBody.h"
#include "common/KernelVariants.h"

} // namespace qelt
