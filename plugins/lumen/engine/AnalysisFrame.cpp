/*
 * Chooses an FFT size for a wanted resolution, builds a scaled window, and transforms blocks of
 * samples with it. prepare() must run before transform(), which relies on its setup, window and
 * buffers.
 */
#include "lumen/engine/AnalysisFrame.h"
#include <numbers>

namespace qelt
{

int chooseFftSize (double sampleRate, double resolutionHz)
{
    // For example, 48000 Hz at 7 Hz gives 6857. The search finds 6912: 32 times 27 is 864, doubled
    // three times.
    const int wanted = int (sampleRate / resolutionHz + 0.5);
    int best = std::numeric_limits<int>::max();

    // The smallest 2^l 3^m 5^n, with an l of 5 or more, that isn't below the wanted size.
    for (int fives = 32; fives < best; fives *= 5)
        for (int threes = fives; threes < best; threes *= 3)
        {
            int size = threes;

            while (size < wanted)
                size *= 2;

            best = std::min (best, size);
        }

    return best;
}

/** The sum of a[k] cos (2 pi k x), with alternating signs. */
static std::vector<double> getCosineTerms (Window window)
{
    switch (window)
    {
        case Window::none:              return { 1.0 };
        case Window::hann:              return { 0.5, 0.5 };
        case Window::blackmanHarris4:   return { 0.358750287312166, 0.4882901074726, 0.141279712970519,
                                                 0.011679892244715 };
        case Window::blackmanHarris7:   return { 0.2712203605850388, 0.4334446123274422, 0.2180041228929303,
                                                 0.06578534329560609, 0.01076186730534183, 0.0007700127105808265,
                                                 0.00001368088305992921 };
        // No terms, so the sum in prepare() stays 0 and the sinc is filled in there.
        case Window::sinc:              return {};
    }

    return { 1.0 };
}

void AnalysisFrame::prepare (int size, Window type)
{
    createFftSetup (fft, size);
    input.assign (size_t (size), 0.0);
    scratch = output = input;
    window.assign (size_t (size), 0.0);
    const auto terms = getCosineTerms (type);
    double power = 0.0;

    for (int i = 0; i < size; ++i)
    {
        double& value = window[size_t (i)];

        // Dividing by size, not size - 1, makes the window periodic: a Hann window of 4 is 0, 0.5,
        // 1, 0.5.
        for (size_t k = 0; k < terms.size(); ++k)
            value += (k % 2 == 0 ? 1.0 : -1.0) * terms[k] * std::cos (2.0 * std::numbers::pi * double (k) * i / size);

        if (type == Window::sinc)
        {
            const double b = (2.0 * i / size - 1.0) * std::numbers::pi;
            // At the centre b is 0, and the quotient would be 0 / 0.
            value = b == 0.0 ? 1.0 : std::sin (b) / b;
        }

        power += value * value;
    }

    // Dividing by the window's root mean square makes noise come out equally high with each window
    // type.
    const double scale = 2.0 / (size * std::sqrt (power / size));

    for (auto& value : window)
        value *= scale;
}

void AnalysisFrame::transform (const S_Sample* samples)
{
    // Reads as many samples as prepare() was given as size.
    for (size_t i = 0; i < window.size(); ++i)
        input[i] = samples[i] * window[i];

    realFft (*fft.setup, input.data(), output.data(), scratch.data());
}

} // namespace qelt
