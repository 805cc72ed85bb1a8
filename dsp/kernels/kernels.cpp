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
