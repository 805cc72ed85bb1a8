#pragma once
#include "audio/analysis/block_analyser.h"
#include <optional>

// Finds the period of a tone by its autocorrelation.
class ZPitchTracker final : private ZBlockAnalyser {
public:
    static constexpr int32_t BlockSize = 8192;
    // In frames: 24 Hz at 48 kHz, 47 Hz at 96 kHz. For longer ones the block would hold too few periods.
    static constexpr int32_t LongestPeriod = BlockSize / 4;

    ZPitchTracker();

    // The period of BlockSize samples, in frames. None for silence and noise.
    std::optional<double> FindPeriod(const float* block);

private:
    void OnWindowedBlock(std::span<float> block) override;
    void OnSpectrum(std::span<float> spectrum) override;

    std::vector<float> m_windowCorrelation;
    // For each bin.
    std::vector<float> m_lowPass;
    std::optional<double> m_period;
};
