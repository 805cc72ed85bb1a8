/*
 * Finds the highest instruction set that both processor and system support, and translates between
 * sets and their names. ReadFeatures collects the raw registers, and InstructionSetLevelOf judges
 * them without asking the processor, so it also works on made-up features. GetInstructionSetLevel
 * joins the two and keeps the answer for the life of the program.
 */
#include "foundation/cpu_level.h"
#include <cpuid.h>

static uint64_t EnabledStates()
{
    uint32_t low, high;
    // Reads XCR0. The instruction faults unless the system has set OSXSAVE, so ReadFeatures tests
    // that bit before it calls this.
    asm volatile("xgetbv" : "=a"(low), "=d"(high) : "c"(0));
    return uint64_t(high) << 32 | low;
}

static ZCpuFeatures ReadFeatures()
{
    ZCpuFeatures features;
    uint32_t a, b, c, d;
    features.highestLeaf = __get_cpuid_max(0, nullptr);
    if (features.highestLeaf >= 1) {
        __cpuid(1, a, b, c, d);
        features.leaf1Ecx = c;
        features.leaf1Edx = d;
        if (c & bit_OSXSAVE)
            features.enabledStates = EnabledStates();
    }
    // Leaves above the highest return nothing meaningful, so their fields stay 0. This leaf and
    // the next have subleaves, hence the explicit 0.
    if (features.highestLeaf >= 7) {
        __cpuid_count(7, 0, a, b, c, d);
        features.leaf7Ebx = b;
    }
    if (features.highestLeaf >= 13) {
        __cpuid_count(13, 0, a, b, c, d);
        features.leaf13Eax = a;
    }
    return features;
}

ZInstructionSet InstructionSetLevelOf(const ZCpuFeatures& features)
{
    auto has = [](uint64_t value, uint64_t bits) { return (value & bits) == bits; };
    constexpr uint32_t fpuToSse = 0x3808001, avxStates = 0x6, avx512States = 0xE0;
    // One entry for each set from Sse2 on, in the order of the enum. From AVX on, the system must
    // also save the wider registers, or a thread switch would lose them.
    const bool levels[] = {
        features.highestLeaf >= 1 && has(features.leaf1Edx, fpuToSse | bit_SSE2),
        has(features.leaf1Ecx, bit_SSE3),
        has(features.leaf1Ecx, bit_SSSE3),
        has(features.leaf1Ecx, bit_SSE4_1),
        has(features.leaf1Ecx, bit_SSE4_2 | bit_POPCNT),
        has(features.leaf1Ecx, bit_OSXSAVE | bit_AVX) && has(features.enabledStates, avxStates),
        features.highestLeaf >= 7 && has(features.leaf7Ebx, bit_AVX2 | bit_BMI2) && has(features.leaf1Ecx, bit_FMA),
        features.highestLeaf >= 13 && has(features.leaf13Eax, 0x60) && has(features.enabledStates, avx512States)
            && has(features.leaf7Ebx, bit_AVX512F | bit_AVX512DQ | bit_AVX512BW | bit_AVX512VL),
    };
    // Counts up to the first set that is missing. Without SSE3 the level is 1, Sse2, even if the
    // bits for AVX2 are there.
    int32_t level = 0;
    while (level < int32_t(std::size(levels)) && levels[level])
        ++level;
    return ZInstructionSet(level);
}

ZInstructionSet GetInstructionSetLevel()
{
    static const ZInstructionSet level = InstructionSetLevelOf(ReadFeatures());
    return level;
}

ZInstructionSet ParseInstructionSetName(const ZString& name)
{
    static constexpr const char16_t* names[]
        = {u"SSE2", u"SSE3", u"SSSE3", u"SSE41", u"SSE42", u"AVX", u"AVX2", u"AVX512"};
    // Names start at Sse2, which is 1 because None is 0.
    for (int32_t i = 0; i < int32_t(std::size(names)); ++i)
        if (EqualNoCase(name, names[i]))
            return ZInstructionSet(i + 1);
    return ZInstructionSet::None;
}

ZString GetInstructionSetReport()
{
    // "SSS3" is how the report has always spelled it.
    static constexpr const char* names[] = {"SSE2", "SSE3", "SSS3", "SSE41", "SSE42", "AVX", "AVX2", "AVX512"};
    ZString report = "Instruction set support:\n<p>";
    for (int32_t i = 0; i < int32_t(std::size(names)); ++i) {
        report += names[i];
        report += GetInstructionSetLevel() >= ZInstructionSet(i + 1) ? ": <cgreen>yes (not fully used)</cgreen>\n<p>"
                                                                     : ": <cred>no</cred>\n<p>";
    }
    return report;
}
