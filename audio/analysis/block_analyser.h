#pragma once
#include "audio/analysis/analysis_window.h"
#include "dsp/real_fft.h"

// Cuts a stream of samples into overlapping blocks, and hands each to the derived analyser three times: as it is, under
// a Hann window, and as a spectrum.
class ZBlockAnalyser {
public:
    virtual ~ZBlockAnalyser() = default;

    // Forgets the samples that wait for their block to be complete.
    void Clear();
    // Runs the hooks for every block that these samples complete.
    void AddSamples(const float* samples, int32_t count);

    int32_t GetBlockSize() const { return int32_t(m_block.size()); }

protected:
    ZBlockAnalyser(int32_t blockSize, double overlapRatio) { Prepare(blockSize, overlapRatio); }

    // The size is rounded down to a power of two, at least 2. Waiting samples stay as far as they fit.
    void Prepare(int32_t blockSize, double overlapRatio);
    const ZAnalysisWindow& GetWindow() const { return m_window; }
    const ZRealFft& GetFft() const { return m_fft; }

    virtual void OnBlock(std::span<const float>) { }
    virtual void OnWindowedBlock(std::span<float>) { }
    // Packed as by ZRealFft; the analyser may overwrite it.
    virtual void OnSpectrum(std::span<float> spectrum) = 0;

private:
    void AnalyseBlock();

    std::vector<float> m_block;
    std::vector<float> m_spectrum;
    int32_t m_blockFill = 0;
    // The samples of a block that the next one repeats.
    int32_t m_overlap = 0;
    ZAnalysisWindow m_window;
    ZRealFft m_fft;
};

// Replaces each bin of a packed spectrum by its squared magnitude, with an imaginary part of 0.
void ConvertToPowerSpectrum(std::span<float> spectrum);
