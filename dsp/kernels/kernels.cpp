/*
 * Picks the widest kernel table that an instruction-set level allows, once per process for the
 * current processor, and fills position ramps up to a limit.
 */
#include "dsp/kernels/kernels.h"
#include "foundation/cpu_level.h"

const ZKernelTable& GetKernelsFor(ZInstructionSet level)
{
    if (level >= ZInstructionSet::Avx512)
        return ZKernelsAvx512;
    return level >= ZInstructionSet::Avx2 ? ZKernelsAvx2 : ZKernelsSse2;
}

const ZKernelTable& GetKernels()
{
    static const ZKernelTable& table = GetKernelsFor(GetInstructionSetLevel());
    return table;
}

int64_t FillPositionsToLimit(
    int64_t* positions, int32_t count, int64_t start, int64_t step, int64_t limit, int32_t& used)
{
    for (used = 0; used < count; ++used) {
        positions[used] = start;
        // Added as unsigned, where overflow wraps; in int64_t it would be undefined.
        start = int64_t(uint64_t(start) + uint64_t(step));
        if (start > limit)
            return start;
    }
    used = count;
    return start;
}
