/*
 * Prepares the roots of unity for one transform size and hands them, with a work buffer for each
 * call, to the kernels that do the arithmetic. Setup must not run while another thread transforms,
 * since it rewrites the roots that Forward and Inverse read.
 */
#include "dsp/real_fft.h"
#include "foundation/memory_pool.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <numbers>

// Appends exp(-2 pi i k turn) for k below the count.
static void AppendRoots(std::vector<float>& roots, int32_t count, double turn)
{
    for (int32_t k = 0; k < count; ++k)
        roots.push_back(float(std::cos(2 * std::numbers::pi * turn * k)));
    for (int32_t k = 0; k < count; ++k)
        roots.push_back(float(-std::sin(2 * std::numbers::pi * turn * k)));
}

ZRealFft::ZRealFft(int32_t size, Inversion inversion, const ZKernelTable& kernels)
    : m_kernels(&kernels)
    , m_inversion(inversion)
{
    Setup(size);
}

const ZRealFft& ZRealFft::ForWavetables()
{
    // Never deleted, so it stays usable while other static objects are destroyed.
    static const auto& fft = *new ZRealFft(ZWavetable::Size, Inversion::Scaled);
    return fft;
}

void ZRealFft::Setup(int32_t size)
{
    size = int32_t(std::bit_floor(uint32_t(std::max(size, 0))));
    if (size == m_size)
        return;
    // The new size is stored last: if an allocation throws in between, the object is left at size
    // 0 and transforms nothing.
    m_size = 0;
    m_passRoots.clear();
    m_binRoots.clear();
    // For size 32 the lengths are 16 and 4, with 4 and 1 roots for each of the three powers.
    for (int32_t length = size / 2; length >= 4; length /= 4)
        for (const double power : {1, 2, 3})
            AppendRoots(m_passRoots, length / 4, power / length);
    AppendRoots(m_binRoots, size / 2, 0.5 / std::max(size / 2, 1));
    m_size = size;
}

void ZRealFft::Forward(float* values) const
{
    if (m_size < 2)
        return;
    const ZMemoryPool::Block work = ZMemoryPool::Allocate(2 * sizeof(float) * m_size);
    m_kernels->forwardRealFft(GetRoots(), values, static_cast<float*>(work.get()));
}

void ZRealFft::Inverse(float* spectrum) const
{
    if (m_size < 2)
        return;
    const ZMemoryPool::Block work = ZMemoryPool::Allocate(2 * sizeof(float) * m_size);
    const float scale = m_inversion == Inversion::Scaled ? 1.0f / float(m_size) : 1.0f;
    m_kernels->inverseRealFft(GetRoots(), spectrum, static_cast<float*>(work.get()), scale);
}
