#pragma once
#include "foundation/text/string.h"

// Each set includes those before it. Avx2 includes FMA and BMI2; Avx512 means F, DQ, BW and VL.
enum class ZInstructionSet : int32_t { None, Sse2, Sse3, Ssse3, Sse41, Sse42, Avx, Avx2, Avx512 };

// The highest set that the processor has and the system lets it use. Kernels and the installer choose by it.
ZInstructionSet GetInstructionSetLevel();
// "SSE2", "SSE3", "SSSE3", "SSE41", "SSE42", "AVX", "AVX2" or "AVX512", in any case; any other text gives None.
ZInstructionSet ParseInstructionSetName(const ZString& name);
// For the user, in the mark-up of styled texts.
ZString GetInstructionSetReport();

// What the level depends on, as the processor's identification reports it.
struct ZCpuFeatures {
    uint32_t highestLeaf = 0;
    uint32_t leaf1Ecx = 0;
    uint32_t leaf1Edx = 0;
    uint32_t leaf7Ebx = 0;
    uint32_t leaf13Eax = 0;
    // The register states that the system saves (XCR0).
    uint64_t enabledStates = 0;
};
ZInstructionSet InstructionSetLevelOf(const ZCpuFeatures& features);
