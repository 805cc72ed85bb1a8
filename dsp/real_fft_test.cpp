/*
 * Compares the real transform with a plainly summed definition and with the SSE2 kernels, and
 * checks that the inverse leads back to the signal. Further tests cover the rounding of sizes and
 * the use of one shared object by several threads.
 */
#include "dsp/real_fft.h"
#include "dsp/kernels/testing/variants.h"

#include <complex>
#include <numbers>
#include <thread>

Z_VARIANT_SUITE(RealFftKernels);

TEST_P(RealFftKernels, AgreeWithTheDefinitionAndInvertThemselves)
{
    // One object passes through all sizes and ends with a smaller one, so roots left over from an
    // earlier size would show.
    ZRealFft fft(0, ZRealFft::Inversion::Unscaled, kernels);
    for (const int size : {2, 4, 8, 16, 32, 64, 128, 1024, 8192, 16384, 256}) {
        SCOPED_TRACE(size);
        fft.Setup(size);
        const Floats signal = MakeNoise(size, size, -1, 1);
        Floats values = signal;
        fft.Forward(values.data());
        Floats bySse2 = signal;
        ZRealFft(size, ZRealFft::Inversion::Unscaled, ZKernelsSse2).Forward(bySse2.data());
        EXPECT_TRUE(values == bySse2);

        const auto bin = [&](int k) {
            std::complex<double> sum;
            for (int n = 0; n < size; ++n)
                sum += std::polar(1.0, -2 * std::numbers::pi * k * n / size) * double(signal[n]);
            return sum;
        };
        // The bins of noise grow with about the square root of the size, and so does the error
        // allowed.
        const double tolerance = 1e-6 * std::sqrt(size);
        EXPECT_NEAR(values[0], bin(0).real(), tolerance);
        EXPECT_NEAR(values[1], bin(size / 2).real(), tolerance);
        // Each bin costs a sum over the whole signal, so large sizes are sampled: 8192 takes every
        // 65th bin.
        for (int k = 1; k < size / 2; k += size / 128 + 1)
            ASSERT_LT(std::abs(std::complex<double>(values[2 * k], values[2 * k + 1]) - bin(k)), tolerance) << k;

        fft.Inverse(values.data());
        for (int n = 0; n < size; ++n)
            ASSERT_NEAR(values[n] / size, signal[n], 1e-6) << n;
    }
}

TEST(RealFft, SizesAreRoundedDown)
{
    for (const auto& [size, expected] : {std::pair{-5, 0}, {0, 0}, {1, 1}, {3, 2}, {1023, 512}}) {
        const ZRealFft fft(size);
        EXPECT_EQ(fft.GetSize(), expected);
        Floats values(expected);
        fft.Forward(values.data());
        fft.Inverse(values.data());
    }
}

TEST(RealFft, ThreadsShareTheTransformForWavetables)
{
    std::vector<std::jthread> threads;
    for (int harmonic = 1; harmonic <= 4; ++harmonic)
        threads.emplace_back([harmonic] {
            for (int round = 0; round < 50; ++round) {
                Floats values(8192);
                // This is the imaginary part of the bin. A sine of amplitude 1 has -N/2 there, and
                // the scaled inverse divides by N = 8192.
                values[2 * harmonic + 1] = -4096;
                ZRealFft::ForWavetables().Inverse(values.data());
                for (int n = 0; n < 8192; n += 37)
                    ASSERT_NEAR(values[n], std::sin(2 * std::numbers::pi * harmonic * n / 8192), 1e-6);
            }
        });
}
