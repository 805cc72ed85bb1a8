/*
 * Runs one bank through a sequence of block sizes. The cases depend on their order: the spectrum
 * outlives calls without a transform, so the one of 1000 values still finds the 512 of the case
 * before.
 */
#include "audio/generator/harmonic_bank.h"
#include <gtest/gtest.h>

TEST(HarmonicBank, BlocksHaveRoomAndCoefficientsATransformOfTheirSize)
{
    std::vector<float> coefficients(2 * 40 + 1);
    coefficients[1] = 1;
    ZHarmonicBank bank(coefficients);
    // With H = 40 a block gains 80 values: 176 makes exactly 256, while 177 makes 257 and is
    // raised to 512.
    const struct {
        int32_t blockLength;
        bool transform;
        int32_t expected;
        size_t spectrumSize;
    } cases[] = {{100, false, 180, 0}, {100, true, 256, 256}, {176, true, 256, 256}, {177, true, 512, 512},
        {1000, false, 1080, 512}, {1, true, 128, 128}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.blockLength);
        EXPECT_EQ(bank.PrepareBlock(c.blockLength, c.transform), c.expected);
        EXPECT_GE(bank.GetBlock().size(), size_t(c.expected));
        const std::span<const float> spectrum = bank.GetSpectrum();
        ASSERT_EQ(spectrum.size(), c.spectrumSize);
        // Of a pulse that is one value late: 1 at first, -1 at half the rate, -i between them.
        if (!spectrum.empty()) {
            EXPECT_FLOAT_EQ(spectrum[0], 1);
            EXPECT_FLOAT_EQ(spectrum[1], -1);
            // This pair is the bin at a quarter of the rate.
            EXPECT_NEAR(spectrum[spectrum.size() / 2], 0, 1e-6);
            EXPECT_FLOAT_EQ(spectrum[spectrum.size() / 2 + 1], -1);
        }
    }
}
