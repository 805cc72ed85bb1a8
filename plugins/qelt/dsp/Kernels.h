#pragma once
#include <span>

namespace qelt
{

struct FftSetup;

/** The inner loops that gain from wide vectors. They are one source (KernelBody.h) compiled for several instruction
    sets; all of them give the same bits. Arrays need no alignment. */
struct Kernels
{
    double (*dotProduct) (const double* a, const double* b, int count);
    void (*convolve) (const double* taps, int tapCount, const double* input, int hop, double* output, int count);

    // The steps of RealFft.cpp, for one signal and for two.
    void (*fftPasses) (const FftSetup&, const double* input, double* output, double* other);
    void (*fftPassesTwoLanes) (const FftSetup&, const double* input, double* output, double* other);
    void (*fftToSpectrum) (const FftSetup&, const double* input, double* output);
    void (*fftToSpectrumTwoLanes) (const FftSetup&, const double* input, double* output);
};

/** The kernels of every instruction set that this machine can run, the fastest last. */
std::span<const Kernels> getAllKernels();

inline const Kernels& getKernels()      { static const auto& best = getAllKernels().back(); return best; }

/** The sum of a[i] b[i] in steps of 8: both arrays are read, and must be 0, up to the next multiple of 8. */
inline double dotProduct (const double* a, const double* b, int count)
{
    return getKernels().dotProduct (a, b, count);
}

/** output[i] = sum of taps[t] input[i + t * hop], for i below count; a hop of 2 filters interleaved stereo. Works in
    steps of 8 outputs, so both arrays must go on to the next multiple of 8. */
inline void convolve (const double* taps, int tapCount, const double* input, int hop, double* output, int count)
{
    getKernels().convolve (taps, tapCount, input, hop, output, count);
}

} // namespace qelt
