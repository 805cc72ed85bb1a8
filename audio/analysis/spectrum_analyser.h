#pragma once
#include "audio/analysis/block_analyser.h"
#include "audio/analysis/log_frequency_grid.h"
#include "audio/sample_render_settings.h"
#include <array>

// The levels of the latest block from 20 Hz to 20 kHz, ready to be drawn.
class ZSpectrumAnalyser final : public ZBlockAnalyser {
public:
    static constexpr int32_t BinCount = 1024;

    explicit ZSpectrumAnalyser(
        double rate, const ZSampleRenderSettings& settings = {}, int32_t blockSize = 8192, double overlapRatio = 0.5);

    std::span<const double> GetFrequencies() const { return m_grid.GetValues(); }
    // The greatest level under each bin: 0 at the settings' lowest level and below, 1 at the highest and above. A sine
    // of full scale has 0 dB.
    std::span<const float> GetLevels() const { return m_levels; }

private:
    void OnSpectrum(std::span<float> spectrum) override;

    // Bins of the transform; the last is included. None above half the rate.
    struct Span {
        int32_t first, last;
    };

    ZSampleRenderSettings m_settings;
    ZLogFrequencyGrid m_grid;
    std::array<Span, BinCount> m_spans;
    std::array<float, BinCount> m_levels = {};
};
