/*
 * Lets one test body run against several builds of the kernels. The list of variants pairs a
 * kernel table and a function table with the instruction set they need; the fixture takes one
 * entry as its parameter, skips it if the processor falls short, and otherwise offers both tables
 * to the test. Seeded noise supplies inputs that repeat exactly, and a checksum reduces an output
 * to one number.
 */
#pragma once
#include "dsp/kernels/kernels.h"
#include "dsp/kernels/testing/functions.h"
#include "foundation/cpu_level.h"

#include <algorithm>
#include <array>
#include <gtest/gtest.h>
#include <limits>
#include <span>
#include <vector>

extern const ZKernelTable ZKernelsAvx512OnAvx2;

struct ZKernelVariant {
    const char* name;
    // The lowest level that can run the variant. Avx512OnAvx2 asks for Avx2 alone, so it still
    // runs where Avx512 is skipped.
    ZInstructionSet needs;
    const ZKernelTable* kernels;
    const ZFunctionTable* functions;
};
inline constexpr ZKernelVariant ZKernelVariants[] = {
    {"Sse2", ZInstructionSet::Sse2, &ZKernelsSse2, &ZFunctionsSse2},
    {"Avx2", ZInstructionSet::Avx2, &ZKernelsAvx2, &ZFunctionsAvx2},
    {"Avx512", ZInstructionSet::Avx512, &ZKernelsAvx512, &ZFunctionsAvx512},
    {"Avx512OnAvx2", ZInstructionSet::Avx2, &ZKernelsAvx512OnAvx2, &ZFunctionsAvx512OnAvx2},
};

// The test framework builds test names from this text, so a variant's name must be made of
// letters, digits and underscores.
inline void PrintTo(const ZKernelVariant& variant, std::ostream* stream)
{
    *stream << variant.name;
}

// Runs once for each variant of the kernels; a variant that this processor can't run is skipped.
class ZVariantTest : public testing::TestWithParam<ZKernelVariant> {
protected:
    void SetUp() override
    {
        if (GetInstructionSetLevel() < GetParam().needs)
            GTEST_SKIP() << "This processor lacks the instruction set.";
    }

    bool Fuses() const { return GetParam().needs >= ZInstructionSet::Avx2; }

    const ZKernelTable& kernels = *GetParam().kernels;
    const ZFunctionTable& functions = *GetParam().functions;
};

#define Z_VARIANT_SUITE(Suite)                                                                                         \
    using Suite = ZVariantTest;                                                                                        \
    INSTANTIATE_TEST_SUITE_P(, Suite, testing::ValuesIn(ZKernelVariants), testing::PrintToStringParamName())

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
        // The top 53 bits make a fraction from 0 up to, but not including, 1. As a float the
        // largest fraction rounds to 1, so high itself can occur.
        value = Value(low + (high - low) * double(seed >> 11) * 0x1p-53);
    }
    return values;
}

// Changes with any bit of the values.
template <class Value> uint32_t GetChecksum(const std::vector<Value>& values)
{
    // Works on bytes, so 0.0 and -0.0 give different sums. The multiplier is odd and thus loses
    // nothing modulo 2^32: a change in one byte can't cancel out.
    uint32_t sum = 2166136261;
    for (const std::byte byte : std::as_bytes(std::span(values)))
        sum = (sum ^ uint32_t(byte)) * 16777619;
    return sum;
}

// Noise shows a phase that is off by one bit, which a sine would hide.
inline ZWavetable MakeNoiseWavetable()
{
    ZWavetable wavetable;
    std::ranges::copy(MakeNoise(ZWavetable::Size, 7, -1, 1), wavetable.Entries());
    wavetable.UpdateGuards();
    return wavetable;
}
