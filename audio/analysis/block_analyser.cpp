/*
 * Collects samples until a block is full, runs the hooks on it, and keeps its end as the start of
 * the next. Hooks may change the windowed copy and the spectrum, but the block itself stays intact
 * for the overlap.
 */
#include "audio/analysis/block_analyser.h"
#include "dsp/kernels/kernels.h"
#include <algorithm>

void ZBlockAnalyser::Prepare(int32_t blockSize, double overlapRatio)
{
    m_fft.Setup(std::max(blockSize, 2));
    const int32_t size = m_fft.GetSize();
    m_window.Set(size, ZAnalysisWindowType::Hann);
    // At most size - 1, so that each block needs a new sample. With a full overlap AddSamples
    // would take nothing and never end.
    m_overlap = overlapRatio > 0 ? int32_t(std::min(overlapRatio * size, size - 1.0)) : 0;
    m_blockFill = std::min(m_blockFill, size);
    m_block.resize(size);
    m_spectrum.resize(size);
}

void ZBlockAnalyser::Clear()
{
    m_blockFill = 0;
}

void ZBlockAnalyser::AddSamples(const float* samples, int32_t count)
{
    while (count > 0) {
        const int32_t taken = std::min(count, GetBlockSize() - m_blockFill);
        std::copy_n(samples, taken, m_block.begin() + m_blockFill);
        m_blockFill += taken;
        samples += taken;
        count -= taken;
        if (m_blockFill == GetBlockSize())
            AnalyseBlock();
    }
}

void ZBlockAnalyser::AnalyseBlock()
{
    OnBlock(m_block);
    std::ranges::transform(m_block, m_window.GetValues(), m_spectrum.begin(), std::multiplies());
    OnWindowedBlock(m_spectrum);
    m_fft.Forward(m_spectrum.data());
    OnSpectrum(m_spectrum);
    std::copy(m_block.end() - m_overlap, m_block.end(), m_block.begin());
    m_blockFill = m_overlap;
}

void ConvertToPowerSpectrum(std::span<float> spectrum)
{
    // The first two values are separate real bins, not a pair, so each is squared alone.
    spectrum[0] *= spectrum[0];
    spectrum[1] *= spectrum[1];
    float* pairs = spectrum.data() + 2;
    MultiplyConjugate(pairs, pairs, pairs, int32_t(spectrum.size() / 2 - 1));
}
