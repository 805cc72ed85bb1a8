// The analyser's transform at the sizes that it uses most, beside FFTW.
// Links: qelt_dsp fftw3
#include "bench/compare.h"
#include "qelt/dsp/RealFft.h"

#include <fftw3.h>

#include <complex>
#include <numbers>
#include <string>

namespace {

// The largest distance from the definition, computed in long double, over a hundred bins.
template <class GetValue> double MeasureError(const qelt::FftArray<double>& signal, GetValue getValue)
{
    const size_t size = signal.size();
    long double worst = 0.0L;
    // Begins after bin 0 and ends before the one at half the sample rate. For 9600 values the step
    // is 9600 / 200 + 1 = 49, which gives the bins 1, 50, 99 and so on up to 4754, 98 in all.
    for (size_t bin = 1; bin < size / 2; bin += size / 200 + 1) {
        std::complex<long double> sum;
        // The product is reduced modulo the size while it is still an integer. The angle thus
        // stays within one turn, and no precision is lost to large arguments. Bin b has its real
        // part at 2b and its imaginary part at 2b + 1.
        for (size_t i = 0; i < size; ++i)
            sum += std::polar(1.0L, -2.0L * std::numbers::pi_v<long double> * (bin * i % size) / size)
                * (1.0L * signal[i]);
        worst = std::max(worst, std::abs(sum - std::complex<long double>(getValue(2 * bin), getValue(2 * bin + 1))));
    }
    return double(worst);
}

// FFTW takes the channels one after the other, each in arrays of its own.
template <class Sample> void CompareTransforms(int size)
{
    constexpr int runs = 200;
    constexpr int channels = qelt::laneCount<Sample>;
    const auto length = size_t(size);

    qelt::FftHandle fft;
    // Made once and outside the measured functions, like the plans of FFTW.
    qelt::createFftSetup(fft, size);
    qelt::FftArray<Sample> input(length), spectrum(length), scratch(length);

    qelt::FftArray<double> theirInput[channels], theirSpectrum[channels];
    fftw_plan plans[channels];
    for (int channel = 0; channel < channels; ++channel) {
        theirInput[channel].resize(length);
        // A real transform of n values gives n / 2 + 1 complex numbers, so n + 2 doubles: 9602 for
        // 9600.
        theirSpectrum[channel].resize(length + 2);
        plans[channel] = fftw_plan_dft_r2c_1d(size, theirInput[channel].data(),
            reinterpret_cast<fftw_complex*>(theirSpectrum[channel].data()), FFTW_MEASURE);
        // Must come after the planning, because FFTW_MEASURE overwrites the arrays while it tries
        // its algorithms. The arrays must not be resized from here on either, since the plan keeps
        // their addresses.
        for (size_t i = 0; i < length; ++i)
            input[i] = theirInput[channel][i] = std::sin(0.001 * double(i * i));
    }

    const auto name = std::to_string(runs) + " transforms of " + std::to_string(size) + " values"
        + (channels == 2 ? ", stereo" : "");
    CompareSpeed(
        name.c_str(), "FFTW",
        [&] {
            for (int i = 0; i < runs; ++i)
                qelt::realFft(*fft.setup, input.data(), spectrum.data(), scratch.data());
            // Entry 200 is the real part of bin 100, taken from the last channel on both sides.
            // Rounding to millionths hides small differences of floating point: 0.1234567 becomes
            // 123457. The absolute value is needed because CompareSpeed converts to size_t, which
            // can't hold a negative number.
            return std::abs(std::round(qelt::S_Sample(spectrum[200])[1] * 1e6));
        },
        [&] {
            for (int i = 0; i < runs; ++i)
                std::ranges::for_each(plans, fftw_execute);
            return std::abs(std::round(theirSpectrum[channels - 1][200] * 1e6));
        });
    std::ranges::for_each(plans, fftw_destroy_plan);

    // Only for plain doubles, as MeasureError takes single numbers. FFTW leaves the input of this
    // kind of transform intact, so it still is the signal that both have transformed.
    if constexpr (channels == 1)
        std::printf("    largest error %.1e, FFTW's %.1e\n",
            MeasureError(theirInput[0], [&](size_t i) { return spectrum[i]; }),
            MeasureError(theirInput[0], [&](size_t i) { return theirSpectrum[0][i]; }));
}

} // namespace

int main()
{
    for (const int size : {9600, 19200, 38400}) {
        CompareTransforms<double>(size);
        CompareTransforms<qelt::S_Sample>(size);
    }
}
