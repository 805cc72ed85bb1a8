/*
 * Turns each spectrum into levels on a logarithmic frequency grid. The constructor works out once
 * which transform bins lie under each grid point; OnSpectrum then takes the greatest power there,
 * converts it to decibels and scales it to 0 to 1.
 */
#include "audio/analysis/spectrum_analyser.h"
#include "dsp/kernels/kernels.h"
#include <algorithm>
#include <cmath>

ZSpectrumAnalyser::ZSpectrumAnalyser(
    double rate, const ZSampleRenderSettings& settings, int32_t blockSize, double overlapRatio)
    : ZBlockAnalyser(blockSize, overlapRatio)
    , m_settings(settings)
{
    m_grid.Set(BinCount, 20, 20000);
    const std::span<const double> frequencies = m_grid.GetValues();
    // Half a grid step as a ratio, so that neighbouring spans meet between their frequencies.
    const double halfStep = std::sqrt(frequencies[1] / frequencies[0]);
    const int32_t end = GetBlockSize() / 2;
    const auto findBin = [&](double frequency) {
        return int32_t(std::lround(std::clamp(frequency / rate * GetBlockSize(), 1.0, double(end))));
    };
    // Above half the rate, first is clamped to end but last to end - 1: the span is empty and
    // shows the lowest level.
    for (int32_t i = 0; i < BinCount; ++i)
        m_spans[i] = {findBin(frequencies[i] / halfStep), std::min(findBin(frequencies[i] * halfStep), end - 1)};
}

void ZSpectrumAnalyser::OnSpectrum(std::span<float> spectrum)
{
    ConvertToPowerSpectrum(spectrum);
    // A sine of amplitude 1 reaches half the window's sum in its bin.
    const auto fullScale = float(std::pow(GetWindow().GetSum() / 2, 2));
    for (int32_t i = 0; i < BinCount; ++i) {
        float greatest = 0;
        for (int32_t bin = m_spans[i].first; bin <= m_spans[i].last; ++bin)
            greatest = std::max(greatest, spectrum[2 * bin]);
        m_levels[i] = greatest > 0 ? 10 * std::log10(greatest / fullScale) : m_settings.lowestLevel;
    }
    float* levels = m_levels.data();
    const float range = m_settings.highestLevel - m_settings.lowestLevel;
    ClampFloats(levels, levels, BinCount, m_settings.lowestLevel, m_settings.highestLevel);
    OffsetThenScale(levels, levels, BinCount, -m_settings.lowestLevel, range > 0 ? 1 / range : 0);
}
