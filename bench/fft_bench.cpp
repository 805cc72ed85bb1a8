// The analyser's transform at the sizes that it uses most, beside FFTW.
// Links: qelt_dsp fftw3
#include "bench/compare.h"
#include "qelt/dsp/RealFft.h"

#include <fftw3.h>

#include <cmath>
#include <string>
#include <vector>

int main()
{
    constexpr int runs = 200;

    for (const int size : { 9600, 19200, 38400 }) {
        qelt::FftHandle fft;
        qelt::createFftSetup(fft, size);

        auto* const input = fftw_alloc_real(size_t(size));
        auto* const output = fftw_alloc_complex(size_t(size) / 2 + 1);
        const auto plan = fftw_plan_dft_r2c_1d(size, input, output, FFTW_MEASURE);
        for (int i = 0; i < size; ++i)
            input[i] = std::sin(0.001 * i * i);

        auto* const spectrum = fftw_alloc_real(size_t(size));
        auto* const scratch = fftw_alloc_real(size_t(size));
        const auto name = std::to_string(runs) + " transforms of " + std::to_string(size) + " values";
        CompareSpeed(name.c_str(), "FFTW",
            [&] {
                for (int i = 0; i < runs; ++i)
                    qelt::realFft(*fft.setup, input, spectrum, scratch);
                return std::abs(std::round(spectrum[200] * 1e6));
            },
            [&] {
                for (int i = 0; i < runs; ++i)
                    fftw_execute(plan);
                return std::abs(std::round(output[100][0] * 1e6));
            });

        std::vector<qelt::S_Sample> stereo(input, input + size), stereoSpectrum(stereo), stereoScratch(stereo);
        CompareSpeed((name + ", stereo").c_str(), "FFTW, each channel",
            [&] {
                for (int i = 0; i < runs; ++i)
                    qelt::realFft(*fft.setup, stereo.data(), stereoSpectrum.data(), stereoScratch.data());
                return std::abs(std::round(stereoSpectrum[200][1] * 1e6));
            },
            [&] {
                for (int i = 0; i < 2 * runs; ++i)
                    fftw_execute(plan);
                return std::abs(std::round(output[100][0] * 1e6));
            });

        fftw_destroy_plan(plan);
        for (void* array : { static_cast<void*>(input), static_cast<void*>(output), static_cast<void*>(spectrum),
                 static_cast<void*>(scratch) })
            fftw_free(array);
    }
}
