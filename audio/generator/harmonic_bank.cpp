/*
 * Gives the block size for a filter and keeps the coefficients' transform until another transform
 * size is asked for. The block only grows, so shorter blocks reuse it.
 */
#include "audio/generator/harmonic_bank.h"
#include <algorithm>
#include <bit>

int32_t ZHarmonicBank::PrepareBlock(int32_t blockLength, bool transform)
{
    size_t size = std::max(blockLength, 0) + m_coefficients.size() - 1;
    if (transform)
        size = std::bit_ceil(size);
    if (m_block.size() < size)
        m_block.resize(size);
    if (transform && m_spectrum.size() != size) {
        m_spectrum = m_coefficients;
        m_spectrum.resize(size);
        m_fft.Setup(int32_t(size));
        m_fft.Forward(m_spectrum.data());
    }
    return int32_t(size);
}
