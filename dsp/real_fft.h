#pragma once
#include "dsp/kernels/kernels.h"
#include <vector>

// The Fourier transform of real values, in place, for a size N that is a power of two. A spectrum is packed into N
// floats: bin 0, bin N/2 (both real), then real and imaginary part of the bins 1 to N/2 - 1. Bin k is the sum of
// x[n] exp(-2 pi i k n / N).
//
// Any number of threads may transform with one object at once: each call takes its work buffer from ZMemoryPool.
class ZRealFft {
public:
    // Inverse after Forward gives the values times N, or with Scaled the values themselves.
    enum class Inversion { Unscaled, Scaled };

    explicit ZRealFft(
        int32_t size = 0, Inversion inversion = Inversion::Unscaled, const ZKernelTable& kernels = GetKernels());

    // For the 8192 entries of a wavetable, with a scaled inverse.
    static const ZRealFft& ForWavetables();

    // Rounds the size down to a power of two. Costs nothing when that is the present size.
    void Setup(int32_t size);
    int32_t GetSize() const { return m_size; }

    void Forward(float* values) const;
    void Inverse(float* spectrum) const;

private:
    ZFftRoots GetRoots() const { return {m_size, m_passRoots.data(), m_binRoots.data()}; }

    const ZKernelTable* m_kernels;
    int32_t m_size = 0;
    Inversion m_inversion;
    std::vector<float> m_passRoots;
    std::vector<float> m_binRoots;
};
