#pragma once
#include "dsp/real_fft.h"
#include <span>

// The buffers in which H harmonics are rendered block by block, by a filter of 2H + 1 coefficients.
class ZHarmonicBank {
public:
    explicit ZHarmonicBank(std::vector<float> coefficients)
        : m_coefficients(std::move(coefficients))
    {
    }

    // Makes room for a block with H values on each side, and gives their number n. With transform it is raised to a
    // power of two, and the spectrum holds the coefficients' transform of that size.
    int32_t PrepareBlock(int32_t blockLength, bool transform);

    // At least n values.
    std::span<float> GetBlock() { return m_block; }
    // Of the size that was transformed last, packed like those of ZRealFft.
    std::span<const float> GetSpectrum() const { return m_spectrum; }

private:
    std::vector<float> m_coefficients;
    std::vector<float> m_block;
    ZRealFft m_fft;
    std::vector<float> m_spectrum;
};
