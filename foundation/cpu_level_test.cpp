/*
 * Checks how the level follows from processor features, on made-up values as well as on the real
 * machine, and how sets are named and reported. The last test covers ZVirtualMemory: its address
 * stays the same while it grows and shrinks, and sizes out of range throw.
 */
#include "foundation/cpu_level.h"
#include "foundation/text/exception.h"
#include "foundation/virtual_memory.h"
#include <gtest/gtest.h>

using enum ZInstructionSet;

TEST(CpuLevel, NeedsProcessorAndSystem)
{
    // Starts with everything present. Each case changes one field of a copy, so a failure points
    // to a single condition.
    ZCpuFeatures full;
    full.highestLeaf = 13;
    full.leaf1Edx = full.leaf1Ecx = full.leaf7Ebx = full.leaf13Eax = ~0u;
    full.enabledStates = 0xE7;
    auto with = [&](auto change) {
        ZCpuFeatures features = full;
        change(features);
        return InstructionSetLevelOf(features);
    };
    EXPECT_EQ(InstructionSetLevelOf(full), Avx512);
    EXPECT_EQ(InstructionSetLevelOf({}), None);
    EXPECT_EQ(with([](auto& f) { f.enabledStates = 0x7; }), Avx2) << "AVX-512 switched off by the system";
    EXPECT_EQ(with([](auto& f) { f.leaf7Ebx &= ~(1u << 30); }), Avx2) << "AVX-512 without BW";
    // The bits of leaf 13 are still set here, but must not count when the processor does not
    // report that leaf.
    EXPECT_EQ(with([](auto& f) { f.highestLeaf = 7; }), Avx2);
    EXPECT_EQ(with([](auto& f) { f.leaf1Ecx &= ~(1u << 12); }), Avx) << "AVX2 without FMA";
    EXPECT_EQ(with([](auto& f) { f.leaf7Ebx &= ~(1u << 8); }), Avx) << "AVX2 without BMI2";
    EXPECT_EQ(with([](auto& f) { f.enabledStates = 0x1; }), Sse42) << "AVX switched off by the system";
    EXPECT_EQ(with([](auto& f) { f.leaf1Ecx &= ~1u; }), Sse2) << "a gap ends the row";
}

TEST(CpuLevel, NamesAndReport)
{
    EXPECT_EQ(ParseInstructionSetName("avx2"), Avx2);
    EXPECT_EQ(ParseInstructionSetName("SSE4"), None);
    const ZInstructionSet level = GetInstructionSetLevel();
    // Every 64-bit x86 processor has SSE2.
    EXPECT_GE(level, Sse2);
    ZString report = GetInstructionSetReport();
    EXPECT_TRUE(report.StartsWith(u"Instruction set support:\n<p>SSE2: <cgreen>yes (not fully used)</cgreen>\n<p>"));
    // ReplaceAll returns how many it replaced. The level as a number equals the count of supported
    // sets, thus of lines with yes.
    EXPECT_EQ(report.ReplaceAll(u"yes", u""), int32_t(level));
    // One after the heading and one after each of the eight sets.
    EXPECT_EQ(report.ReplaceAll(u"<p>", u""), 9);
}

TEST(VirtualMemory, GrowsInPlaceAndIsZeroAgain)
{
    ZVirtualMemory memory(int64_t(1) << 36);
    memory.Resize(1);
    char* data = static_cast<char*>(memory.GetData());
    memory.Resize(100'000);
    data[99'999] = data[0] = 5;
    memory.Resize(1);
    EXPECT_EQ(data[0], 5);
    memory.Resize(100'000);
    EXPECT_EQ(memory.GetData(), data);
    // This byte held 5 before the memory shrank, and what is given up must come back as zero.
    EXPECT_EQ(data[99'999], 0);
    EXPECT_THROW(memory.Resize((int64_t(1) << 36) + 100'000), ZException);
    EXPECT_THROW(memory.Resize(-1), ZException);
    // The failed calls have left the size alone.
    EXPECT_EQ(memory.GetSize(), 100'000);

    ZVirtualMemory none(0);
    EXPECT_EQ(none.GetData(), nullptr);
    EXPECT_THROW(none.Resize(1), ZException);
}
