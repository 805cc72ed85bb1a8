#pragma once
#include "qelt/dsp/Lanes.h"
#include <memory>
#include <new>
#include <vector>

namespace qelt
{

/** The precomputed tables for transforms of one size. They are read-only, so several threads can share them. */
struct FftSetup
{
    int size = 0, halfSize = 0;
    int passCount = 0;
    int radices[32] = {};                       // of the passes, in their order
    const double* twiddles = nullptr;           // pass by pass
    const double* lastTwiddles = nullptr;
    const double* splitTwiddles = nullptr;
    std::unique_ptr<double[]> storage;
};

/** Owns the setup of a transform. */
struct FftHandle
{
    std::unique_ptr<const FftSetup> setup;      // null when the size can't be transformed
    int size = 0;                               // the size that was asked for
};

/** Sets a handle up for a size, which must be even and a product of 2, 3 and 5. Any other size leaves no setup. */
void createFftSetup (FftHandle& handle, int size);
void destroyFftSetup (FftHandle& handle);

template <typename T>
struct CacheLineAllocator
{
    using value_type = T;
    static constexpr std::align_val_t alignment { 64 };

    T* allocate (std::size_t count)    { return static_cast<T*> (::operator new (count * sizeof (T), alignment)); }
    void deallocate (T* block, std::size_t)     { ::operator delete (block, alignment); }
    bool operator== (const CacheLineAllocator&) const = default;
};

/** An array aligned to cache lines. Any array can be transformed, but these are the fastest. */
template <typename T>
using FftArray = std::vector<T, CacheLineAllocator<T>>;

enum class FftDirection { forward, backward };

/** Transforms `size` real values to their spectrum, or a spectrum back to values. Neither way scales: there and back
    gives the values times `size`.

    A spectrum is packed: bin 0, bin size / 2, then real and imaginary part of the bins 1, 2 and so on.

    The input may be the output. The scratch array has `size` values too; without one the stack serves. */
void realFft (const FftSetup& setup, const double* input, double* output, double* scratch,
              FftDirection direction = FftDirection::forward);

/** Two signals at once, forward. Each lane gets exactly the bits that the transform of one signal gives. */
void realFft (const FftSetup& setup, const S_Sample* input, S_Sample* output, S_Sample* scratch);

} // namespace qelt
