#pragma once
#include "foundation/text/string.h"

// What the processor can do and the system lets it do, as a number: 2 SSE2, 3 SSE3, 4 SSSE3, 5 SSE4.1, 6 SSE4.2, 7 AVX,
// 8 AVX2 with FMA, 9 AVX-512 (F, DQ, BW, VL). Each level includes those below. Kernels choose by it.
int32_t GetInstructionSetLevelRaw();

// The same for the installer's choice of files: 0 none, 1 SSE2, up to 8 AVX-512.
int32_t GetInstructionSetLevel();
// "SSE2", "SSE3", "SSSE3", "SSE41", "SSE42", "AVX", "AVX2", "AVX512", in any case, are 1 to 8; any other text is 0.
int32_t ParseInstructionSetName(const ZString& name);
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
int32_t InstructionSetLevelOf(const ZCpuFeatures& features);
