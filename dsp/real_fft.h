#pragma once
#include <cstdint>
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

    explicit ZRealFft(int32_t size = 0, Inversion inversion = Inversion::Unscaled);

    // For the 8192 entries of a wavetable, with a scaled inverse.
    static const ZRealFft& ForWavetables();

    // Rounds the size down to a power of two. Costs nothing when that is the present size.
    void Setup(int32_t size);
    int32_t GetSize() const { return m_size; }

    void Forward(float* values) const;
    void Inverse(float* spectrum) const;

private:
    float* TransformComplex(float* values, float* spare) const;

    int32_t m_size = 0;
    Inversion m_inversion;
    // For each pass of the complex transform six rows: real and imaginary parts of the roots, their squares and cubes.
    std::vector<float> m_passRoots;
    // exp(-2 pi i k / N) for k below N/2: the real parts, then the imaginary ones.
    std::vector<float> m_binRoots;
};
