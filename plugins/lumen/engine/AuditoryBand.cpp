/*
 * Designs filters for auditory bands and runs them over blocks of samples. design() approaches the
 * analog peak with a biquad, an FIR or both, depending on the ratio of the frequency to the sample
 * rate. process() sends the block through the biquad into a line that also holds older samples,
 * from there through the FIR if there is one, and then subtracts the input.
 */
#include "lumen/engine/AuditoryBand.h"
#include "qelt/dsp/AnalogFilter.h"
#include "qelt/dsp/Kernels.h"
#include "qelt/dsp/MinimumPhase.h"
#include <algorithm>
#include <numbers>

namespace qelt
{

using std::numbers::pi;

// The impulse response that takes the peak's magnitudes to those of the analog filter.
static std::vector<double> makeCorrection (const BiquadCoefficients& peak, const AnalogBiquad& target,
                                           double sampleRate)
{
    // Built at the first call and kept, as all designs use the same size.
    static const auto fft = []
    {
        FftHandle handle;
        createFftSetup (handle, AuditoryBand::maxTaps);
        return handle;
    }();

    constexpr auto size = AuditoryBand::maxTaps;
    constexpr auto floor = 6.309573444801918e-08;       // -144 dB
    std::vector<double> response (size);

    for (int bin = 0; bin <= size / 2; ++bin)
    {
        const auto w = 2.0 * pi * bin / size;
        const auto z = std::polar (1.0, -w);
        const auto digital = (peak.b0 + (peak.b1 + peak.b2 * z) * z) / (1.0 - (peak.c1 + peak.c2 * z) * z);
        const auto analog = target.getResponse (w * sampleRate);
        // Packed for the real transform: bin 3 goes to slot 6, the last bin, 128, to slot 1. The
        // other odd slots stay 0, as these are magnitudes without a phase. The floors keep the
        // quotient finite and above 0.
        response[std::size_t (bin == size / 2 ? 1 : 2 * bin)] = std::max (std::abs (analog), floor)
                                                              / std::max (std::abs (digital), floor);
    }

    makeMinimumPhase (response.data(), response.data(), *fft.setup);
    realFft (*fft.setup, response.data(), response.data(), nullptr, FftDirection::backward);

    for (auto& value : response)
        value /= size;

    // The response ends at its next zero once it has fallen below -100 dB.
    const auto isLoud = [] (double value) { return std::abs (value) > 1.0e-5; };
    const auto last = std::find_if (response.rbegin(), response.rend(), isLoud);

    // If no value is loud, the response keeps its full length.
    if (last != response.rend())
    {
        const auto afterLast = last.base();
        const auto zero = std::find_if (afterLast, response.end(), [&] (double value) { return value * *last <= 0.0; });
        response.erase (zero == response.end() ? afterLast : zero, response.end());
    }

    return response;
}

AuditoryBand AuditoryBand::design (double frequencyHz, double sampleRate, std::optional<double> quality)
{
    const auto bandwidth = 0.108 * frequencyHz + 24.7;      // equivalent rectangular bandwidth
    const auto q = quality.value_or (frequencyHz / bandwidth);
    const auto frequency = frequencyHz / sampleRate;
    AuditoryBand band;

    if (frequency < 0.3)
    {
        // Wider towards the region that the transform compresses.
        const auto k = std::cos (pi * frequency);
        // At low frequencies k is near 1 and t near 1 / q. At a quarter of the sample rate k is
        // 0.707 and t is 1.33 / q.
        const auto t = 1.0 / ((k + 1.0) * 1.5 * k / (2.0 * k + 1.0) * q);
        // At the centre the gain is 2 t / t = 2. Without the input, t s / (s^2 + t s + 1) remains,
        // a band pass whose gain is 1 there.
        band.peak = AnalogBiquad { 1.0, 2.0 * t, 1.0, 1.0, t, 1.0 }.toBiquad (frequency);
    }

    if (frequency > 0.05)
    {
        const auto target = AnalogBiquad { 1.0, 2.0 / q, 1.0, 1.0, 1.0 / q, 1.0 }.movedTo (frequencyHz);
        const auto correction = makeCorrection (band.peak, target, sampleRate);
        std::copy (correction.rbegin(), correction.rend(), band.taps.begin());
        band.tapCount = int (correction.size());
    }

    return band;
}

template <typename T>
void AuditoryBandFilter<T>::reset()
{
    peak.reset();
    line.fill (0.0);
}

template <typename T>
void AuditoryBandFilter<T>::process (Block<T>& block)
{
    constexpr auto lanes = laneCount<T>;
    const auto newest = line.begin() + historyLength;
    // Writes into the line, not in place: the block must still hold the input for the subtraction
    // below.
    peak.processBlock (block.samples, &*newest, block.count);

    Block<T> filtered;
    const T* output = &*newest;

    if (band.tapCount > 0)
    {
        convolve (band.taps.data(), band.tapCount, reinterpret_cast<const double*> (&*newest - (band.tapCount - 1)),
                  lanes, reinterpret_cast<double*> (filtered.samples), block.count * lanes);
        output = filtered.samples;
    }

    for (int i = 0; i < block.count; ++i)
        block[i] = output[i] - block[i];

    // Done even without a correction, so that a new band with taps finds a true history.
    std::copy (line.begin() + block.count, newest + block.count, line.begin());
}

template class AuditoryBandFilter<double>;
template class AuditoryBandFilter<S_Sample>;

} // namespace qelt
