/*
 * Finds the phase that belongs to given magnitudes by way of the cepstrum: logarithms, backward
 * transform, folding, forward transform, exponential. `logs` serves twice, first for the log
 * magnitudes, then for pairs of log magnitude and phase.
 */
#include "qelt/dsp/MinimumPhase.h"
#include <algorithm>
#include <vector>

namespace qelt
{

void makeMinimumPhase (const double* magnitudes, double* spectrum, const FftSetup& setup)
{
    const double lowestMagnitude = 6.309573444801918e-08;       // -144 dB
    const auto getLog = [=] (double magnitude) { return std::log (std::max (std::abs (magnitude), lowestMagnitude)); };

    const auto size = std::size_t (setup.size);
    std::vector<double> logs (size), cepstrum (size), scratch (size);
    logs[0] = getLog (magnitudes[0]);
    logs[1] = getLog (magnitudes[1]);

    // The odd places keep the 0 from the vector's construction, since a log magnitude has no
    // imaginary part.
    for (std::size_t i = 2; i < size; i += 2)
        logs[i] = getLog (magnitudes[i]);

    realFft (setup, logs.data(), cepstrum.data(), scratch.data(), FftDirection::backward);

    // Folding the second half of the cepstrum onto the first leaves the magnitudes as they are and gives the phase that
    // belongs to them.
    const auto scale = 1.0 / double (size);
    cepstrum[0] *= scale;
    cepstrum[size / 2] *= scale;

    // Entries 0 and size / 2 have no partner in the other half, so only those between them are
    // doubled.
    for (std::size_t i = 1; i < size / 2; ++i)
        cepstrum[i] *= 2.0 * scale;

    std::fill (cepstrum.begin() + std::ptrdiff_t (size / 2 + 1), cepstrum.end(), 0.0);
    realFft (setup, cepstrum.data(), logs.data(), scratch.data());

    spectrum[0] = std::exp (logs[0]);
    spectrum[1] = std::exp (logs[1]);

    for (std::size_t i = 2; i < size; i += 2)
    {
        const auto magnitude = std::exp (logs[i]);
        spectrum[i] = magnitude * std::cos (logs[i + 1]);
        spectrum[i + 1] = magnitude * std::sin (logs[i + 1]);
    }
}

} // namespace qelt
