#include "qelt/dsp/Kernels.h"
#include "qelt/dsp/MinimumPhase.h"
#include "qelt/dsp/AnalogFilter.h"
#include <gtest/gtest.h>
#include <algorithm>
#include <numbers>
#include <random>

using namespace qelt;

namespace
{

std::vector<double> makeNoise (int size, unsigned seed = 1)
{
    std::mt19937 random (seed);
    std::uniform_real_distribution<> values (-1.0, 1.0);
    std::vector<double> noise (std::size_t (size), 0.0);
    std::generate (noise.begin(), noise.end(), [&] { return values (random); });
    return noise;
}

// The definition, in long double and without any shortcut.
std::vector<long double> transformSlowly (const std::vector<double>& signal)
{
    const auto size = signal.size();
    std::vector<long double> cosines (size), spectrum (size);
    for (std::size_t i = 0; i < size; ++i)
        cosines[i] = std::cos (2.0L * std::numbers::pi_v<long double> * (long double) i / (long double) size);

    const auto getBin = [&] (std::size_t bin, std::size_t quarterTurns)
    {
        long double sum = 0.0L;
        for (std::size_t i = 0; i < size; ++i)
            sum += signal[i] * (quarterTurns == 0 ? cosines[bin * i % size]
                                                  : std::sin (2.0L * std::numbers::pi_v<long double>
                                                              * (long double) (bin * i % size) / (long double) size));
        return sum;
    };

    spectrum[0] = getBin (0, 0);
    spectrum[1] = getBin (size / 2, 0);
    for (std::size_t bin = 1; bin < size / 2; ++bin)
    {
        spectrum[2 * bin] = getBin (bin, 0);
        spectrum[2 * bin + 1] = -getBin (bin, 1);
    }
    return spectrum;
}

} // namespace

TEST (RealFft, GivesTheSpectrumThereAndBack)
{
    // Each pass alone, the sizes that leave no whole vectors, and one of the analyser's.
    for (const int size : { 2, 4, 6, 8, 10, 16, 24, 30, 32, 60, 96, 256, 800, 1152, 2400 })
    {
        SCOPED_TRACE (size);
        FftHandle fft;
        createFftSetup (fft, size);
        ASSERT_TRUE (fft.setup);

        const auto signal = makeNoise (size);
        const auto expected = transformSlowly (signal);
        auto spectrum = signal, scratch = signal;
        realFft (*fft.setup, signal.data(), spectrum.data(), scratch.data());

        for (std::size_t i = 0; i < signal.size(); ++i)
            ASSERT_NEAR (spectrum[i], double (expected[i]), 1.0e-15 * size) << i;

        // In place, without a scratch array: the same bits.
        auto inPlace = signal;
        realFft (*fft.setup, inPlace.data(), inPlace.data(), nullptr);
        EXPECT_EQ (inPlace, spectrum);

        realFft (*fft.setup, inPlace.data(), inPlace.data(), nullptr, FftDirection::backward);
        auto back = signal;
        realFft (*fft.setup, spectrum.data(), back.data(), scratch.data(), FftDirection::backward);
        EXPECT_EQ (inPlace, back);

        for (std::size_t i = 0; i < signal.size(); ++i)
            ASSERT_NEAR (back[i] / size, signal[i], 1.0e-14) << i;
    }
}

TEST (RealFft, TwoLanesGiveTheBitsOfTwoTransforms)
{
    for (const int size : { 2, 6, 16, 32, 256, 4608, 9600 })
    {
        SCOPED_TRACE (size);
        FftHandle fft;
        createFftSetup (fft, size);

        const auto left = makeNoise (size, 1), right = makeNoise (size, 2);
        std::vector<S_Sample> both (left.size());
        for (std::size_t i = 0; i < both.size(); ++i)
            both[i] = { left[i], right[i] };

        auto leftSpectrum = left, rightSpectrum = right, scratch = left;
        realFft (*fft.setup, left.data(), leftSpectrum.data(), scratch.data());
        realFft (*fft.setup, right.data(), rightSpectrum.data(), scratch.data());
        realFft (*fft.setup, both.data(), both.data(), nullptr);

        for (std::size_t i = 0; i < both.size(); ++i)
        {
            ASSERT_EQ (both[i][0], leftSpectrum[i]) << i;
            ASSERT_EQ (both[i][1], rightSpectrum[i]) << i;
        }
    }
}

TEST (RealFft, OtherSizesHaveNoSetup)
{
    for (const int size : { -4, 0, 7, 14, 22, 9602 })
    {
        FftHandle fft;
        createFftSetup (fft, size);
        EXPECT_FALSE (fft.setup) << size;
        EXPECT_EQ (fft.size, size);
    }
}

// Every processor must show the same values, whatever vectors it has.
TEST (Kernels, AllInstructionSetsGiveTheSameBits)
{
    const auto taps = makeNoise (176, 1), input = makeNoise (400, 2);
    const auto& plain = getAllKernels().front();

    double sum = 0.0;
    for (std::size_t i = 0; i < taps.size(); ++i)
        sum += taps[i] * input[i];
    EXPECT_NEAR (plain.dotProduct (taps.data(), input.data(), 176), sum, 1.0e-13);

    for (const auto& kernels : getAllKernels())
    {
        EXPECT_EQ (kernels.dotProduct (taps.data(), input.data(), 176),
                   plain.dotProduct (taps.data(), input.data(), 176));

        for (const int hop : { 1, 2 })
            for (const int count : { 1, 13, 32, 64 })
            {
                double output[64] = {};
                kernels.convolve (taps.data(), 26, input.data(), hop, output, count);

                for (int i = 0; i < count; ++i)
                {
                    double expected = 0.0;
                    for (int t = 0; t < 26; ++t)
                        expected += taps[std::size_t (t)] * input[std::size_t (i + t * hop)];
                    ASSERT_EQ (output[i], expected) << "hop " << hop << ", output " << i;
                }
            }

        for (const int size : { 30, 96, 4608, 9600 })
        {
            FftHandle fft;
            createFftSetup (fft, size);
            const auto signal = makeNoise (size);
            auto a = signal, b = signal, expectedA = signal, expectedB = signal;
            plain.fftPasses (*fft.setup, signal.data(), expectedA.data(), expectedB.data());
            kernels.fftPasses (*fft.setup, signal.data(), a.data(), b.data());
            EXPECT_EQ (a, expectedA) << size;
            EXPECT_EQ (b, expectedB) << size;
            plain.fftToSpectrum (*fft.setup, expectedA.data(), expectedB.data());
            kernels.fftToSpectrum (*fft.setup, a.data(), b.data());
            EXPECT_EQ (b, expectedB) << size;
        }
    }
}

// A stable filter with a stable inverse has the least phase its magnitudes allow: it must come back from them alone.
TEST (MinimumPhase, FindsTheFilterThatHasTheMagnitudes)
{
    constexpr int size = 256;
    FftHandle fft;
    createFftSetup (fft, size);

    Biquad<double> filter = AnalogBiquad::makePeak (4.0, 0.7).toBiquad (0.1);
    std::vector<double> response (size), spectrum (size), magnitudes (size), result (size);
    response[0] = 1.0;
    filter.processBlock (response.data(), response.data(), size);
    realFft (*fft.setup, response.data(), spectrum.data(), nullptr);

    magnitudes[0] = spectrum[0];
    magnitudes[1] = spectrum[1];
    for (std::size_t i = 2; i < size; i += 2)
        magnitudes[i] = std::hypot (spectrum[i], spectrum[i + 1]);

    makeMinimumPhase (magnitudes.data(), result.data(), *fft.setup);

    for (std::size_t i = 0; i < size; ++i)
        EXPECT_NEAR (result[i], spectrum[i], 1.0e-9) << i;

    // Nothing becomes -144 dB, never a logarithm of 0.
    std::fill (magnitudes.begin(), magnitudes.end(), 0.0);
    makeMinimumPhase (magnitudes.data(), result.data(), *fft.setup);
    EXPECT_NEAR (result[0], 6.309573444801918e-08, 1.0e-18);
}
