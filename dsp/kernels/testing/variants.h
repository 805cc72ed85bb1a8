#pragma once
#include "dsp/kernels/kernels.h"
#include "foundation/cpu_level.h"

#include <algorithm>
#include <array>
#include <gtest/gtest.h>
#include <limits>
#include <vector>

// Runs once for each variant of the kernels; a variant that this processor can't run is skipped.
class ZVariantTest : public testing::TestWithParam<ZInstructionSet> {
protected:
    void SetUp() override
    {
        if (GetInstructionSetLevel() < GetParam())
            GTEST_SKIP() << "This processor lacks the instruction set.";
    }

    bool Fuses() const { return GetParam() >= ZInstructionSet::Avx2; }

    const ZKernelTable& kernels = GetKernelsFor(GetParam());
};

inline std::string NameOfVariant(const testing::TestParamInfo<ZInstructionSet>& info)
{
    return std::array{"Sse2", "Avx2", "Avx512"}[info.index];
}

#define Z_VARIANT_SUITE(Suite)                                                                                         \
    using Suite = ZVariantTest;                                                                                        \
    INSTANTIATE_TEST_SUITE_P(, Suite,                                                                                  \
        testing::Values(ZInstructionSet::Sse2, ZInstructionSet::Avx2, ZInstructionSet::Avx512), NameOfVariant)

using Floats = std::vector<float>;
using Doubles = std::vector<double>;
constexpr float NaN = std::numeric_limits<float>::quiet_NaN();
constexpr float Infinity = std::numeric_limits<float>::infinity();

// Numbers of low..high that use all their bits, the same with every library.
template <class Value = float>
std::vector<Value> MakeNoise(size_t count, uint64_t seed, double low = 0, double high = 1)
{
    std::vector<Value> values(count);
    for (Value& value : values) {
        seed = seed * 6364136223846793005 + 1442695040888963407;
        value = Value(low + (high - low) * double(seed >> 11) * 0x1p-53);
    }
    return values;
}

// Noise shows a phase that is off by one bit, which a sine would hide.
inline ZWavetable MakeNoiseWavetable()
{
    ZWavetable wavetable;
    std::ranges::copy(MakeNoise(ZWavetable::Size, 7, -1, 1), wavetable.Entries());
    wavetable.UpdateGuards();
    return wavetable;
}
