/*
 * Builds the kernels from KernelBody.h through the shared variants header.
 */
#include "corvel/dsp/Kernels.h"
#include <utility>

namespace corvel
{

#define KERNEL_BODY "corvel/dsp/KernelBody.h"
#include "common/KernelVariants.h"

} // namespace corvel
