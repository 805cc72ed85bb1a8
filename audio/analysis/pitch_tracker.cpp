#include "audio/analysis/pitch_tracker.h"
#include "dsp/kernels/kernels.h"
#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>

namespace {

// The share of a block's energy that must come again after a period.
constexpr double LeastClarity = 0.5;
// Multiples of the period are peaks too: the period is the first peak that comes this close to the highest.
constexpr double LeastShareOfHighest = 0.9;

struct Peak {
    double lag, height;
};

// The top of the parabola through a local maximum and its neighbours.
Peak Interpolate(std::span<const float> values, int32_t index)
{
    const double before = values[index - 1], top = values[index], after = values[index + 1];
    const double shift = 0.5 * (before - after) / std::min(before - 2 * top + after, -1e-30);
    return {index + shift, top + 0.25 * (after - before) * shift};
}

// The highest local maximum of each stretch above zero, but for the stretch at the start.
std::vector<Peak> FindPeaks(std::span<const float> correlation)
{
    std::vector<Peak> peaks;
    bool hasDipped = false;
    bool isNewStretch = false;
    for (int32_t lag = 1; lag <= ZPitchTracker::LongestPeriod; ++lag) {
        const float value = correlation[lag];
        if (value <= 0) {
            hasDipped = isNewStretch = true;
        } else if (hasDipped && value > correlation[lag - 1] && value >= correlation[lag + 1]) {
            const Peak peak = Interpolate(correlation, lag);
            if (isNewStretch)
                peaks.push_back(peak);
            else if (peak.height > peaks.back().height)
                peaks.back() = peak;
            isNewStretch = false;
        }
    }
    return peaks;
}

std::optional<double> ChoosePeriod(const std::vector<Peak>& peaks, double energy)
{
    const auto highest = std::ranges::max_element(peaks, {}, &Peak::height);
    if (highest == peaks.end() || highest->height < LeastClarity * energy)
        return std::nullopt;
    const auto isHigh = [&](const Peak& peak) { return peak.height >= LeastShareOfHighest * highest->height; };
    double period = std::ranges::find_if(peaks, isHigh)->lag;
    // The peak at n periods is n times as exact.
    for (const Peak& peak : peaks) {
        const double count = std::round(peak.lag / period);
        if (isHigh(peak) && std::abs(peak.lag - count * period) < 0.05 * period)
            period = peak.lag / count;
    }
    return period;
}

} // namespace

ZPitchTracker::ZPitchTracker()
    : ZBlockAnalyser(BlockSize, 0)
    , m_windowCorrelation(GetWindow().GetValues().begin(), GetWindow().GetValues().end())
    , m_lowPass(BlockSize / 2)
{
    GetFft().Forward(m_windowCorrelation.data());
    ConvertToPowerSpectrum(m_windowCorrelation);
    GetFft().Inverse(m_windowCorrelation.data());
    for (size_t bin = 0; bin < m_lowPass.size(); ++bin)
        m_lowPass[bin] = float(std::pow(std::cos(std::numbers::pi * double(bin) / BlockSize), 8));
}

std::optional<double> ZPitchTracker::FindPeriod(const float* block)
{
    AddSamples(block, BlockSize);
    return m_period;
}

void ZPitchTracker::OnWindowedBlock(std::span<float> block)
{
    // With an offset the correlation would never dip.
    const double offset = std::accumulate(block.begin(), block.end(), 0.0) / GetWindow().GetSum();
    AddScaled(block.data(), GetWindow().GetValues().data(), BlockSize, float(-offset));
}

void ZPitchTracker::OnSpectrum(std::span<float> spectrum)
{
    ConvertToPowerSpectrum(spectrum);
    // High harmonics make peaks so narrow that they fall between two lags, and a later one would win.
    spectrum[1] = 0;
    for (size_t bin = 0; bin < m_lowPass.size(); ++bin)
        spectrum[2 * bin] *= m_lowPass[bin];
    GetFft().Inverse(spectrum.data());

    const std::span<float> correlation = spectrum.first(LongestPeriod + 2);
    std::ranges::transform(correlation, m_windowCorrelation, correlation.begin(), std::divides());
    // The mean square; below -120 dB there are only rounding errors.
    const double energy = correlation[0];
    m_period = energy > 1e-12 ? ChoosePeriod(FindPeaks(correlation), energy) : std::nullopt;
}
