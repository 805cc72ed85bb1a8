#include "dsp/real_fft.h"
#include "dsp/kernels/kernels.h"
#include "foundation/memory_pool.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <numbers>

// The even and odd values are taken as real and imaginary parts of a complex transform of half the size. Complex arrays
// are split, all real parts before all imaginary ones, so that the compiler can turn the loops into vectors.

namespace {

struct Complex {
    float re, im;

    Complex operator+(Complex b) const { return {re + b.re, im + b.im}; }
    Complex operator-(Complex b) const { return {re - b.re, im - b.im}; }
    Complex operator*(Complex b) const { return {re * b.re - im * b.im, re * b.im + im * b.re}; }
    Complex operator*(float b) const { return {re * b, im * b}; }
    Complex Conjugate() const { return {re, -im}; }
    Complex TimesI() const { return {-im, re}; }
};

template <class Float> struct SplitArray {
    Float* values;
    ptrdiff_t count;

    Complex operator[](ptrdiff_t i) const { return {values[i], values[count + i]}; }
    void Set(ptrdiff_t i, Complex value) const
    {
        values[i] = value.re;
        values[count + i] = value.im;
    }
};
using Source = SplitArray<const float>;
using Target = SplitArray<float>;

// Appends exp(-2 pi i k turn) for k below the count.
void AppendRoots(std::vector<float>& roots, int32_t count, double turn)
{
    for (int32_t k = 0; k < count; ++k)
        roots.push_back(float(std::cos(2 * std::numbers::pi * turn * k)));
    for (int32_t k = 0; k < count; ++k)
        roots.push_back(float(-std::sin(2 * std::numbers::pi * turn * k)));
}

// One pass of Stockham's method, which needs no reordering: `stride` interleaved transforms become four times as many
// of a quarter of the length.
[[gnu::flatten]] void RunRadix4Pass(Source in, Target out, ptrdiff_t stride, const float* roots)
{
    const ptrdiff_t quarter = in.count / 4;
    const ptrdiff_t groups = quarter / stride;
    const Source roots1{roots, groups}, roots2{roots + 2 * groups, groups}, roots3{roots + 4 * groups, groups};
    const auto butterfly = [=](ptrdiff_t from, ptrdiff_t to, ptrdiff_t step, Complex w1, Complex w2, Complex w3) {
        const Complex a = in[from], b = in[from + quarter], c = in[from + 2 * quarter], d = in[from + 3 * quarter];
        out.Set(to, (a + c) + (b + d));
        out.Set(to + step, ((a - c) - (b - d).TimesI()) * w1);
        out.Set(to + 2 * step, ((a + c) - (b + d)) * w2);
        out.Set(to + 3 * step, ((a - c) + (b - d).TimesI()) * w3);
    };
    if (stride == 1) {
#pragma GCC ivdep
        for (ptrdiff_t group = 0; group < groups; ++group)
            butterfly(group, 4 * group, 1, roots1[group], roots2[group], roots3[group]);
        return;
    }
    for (ptrdiff_t group = 0; group < groups; ++group) {
        const Complex w1 = roots1[group], w2 = roots2[group], w3 = roots3[group];
#pragma GCC ivdep
        for (ptrdiff_t i = 0; i < stride / 4 * 4; ++i)
            butterfly(group * stride + i, 4 * group * stride + i, stride, w1, w2, w3);
    }
}

void RunLastRadix2Pass(Source in, Target out)
{
    const ptrdiff_t half = in.count / 2;
#pragma GCC ivdep
    for (ptrdiff_t i = 0; i < half; ++i) {
        const Complex a = in[i], b = in[half + i];
        out.Set(i, a + b);
        out.Set(half + i, a - b);
    }
}

} // namespace

ZRealFft::ZRealFft(int32_t size, Inversion inversion)
    : m_inversion(inversion)
{
    Setup(size);
}

const ZRealFft& ZRealFft::ForWavetables()
{
    static const auto& fft = *new ZRealFft(ZWavetable::Size, Inversion::Scaled);
    return fft;
}

void ZRealFft::Setup(int32_t size)
{
    size = int32_t(std::bit_floor(uint32_t(std::max(size, 0))));
    if (size == m_size)
        return;
    m_size = 0;
    m_passRoots.clear();
    m_binRoots.clear();
    for (int32_t length = size / 2; length >= 4; length /= 4)
        for (const double power : {1, 2, 3})
            AppendRoots(m_passRoots, length / 4, power / length);
    AppendRoots(m_binRoots, size / 2, 0.5 / std::max(size / 2, 1));
    m_size = size;
}

// Goes back and forth between the two arrays and gives the one that holds the result.
float* ZRealFft::TransformComplex(float* values, float* spare) const
{
    const int32_t count = m_size / 2;
    const float* roots = m_passRoots.data();
    int32_t length = count;
    for (; length >= 4; length /= 4) {
        RunRadix4Pass({values, count}, {spare, count}, count / length, roots);
        roots += 6 * (length / 4);
        std::swap(values, spare);
    }
    if (length == 1)
        return values;
    RunLastRadix2Pass({values, count}, {spare, count});
    return spare;
}

void ZRealFft::Forward(float* values) const
{
    if (m_size < 2)
        return;
    const ptrdiff_t count = m_size / 2;
    const ZMemoryPool::Block block = ZMemoryPool::Allocate(2 * sizeof(float) * m_size);
    const auto work = static_cast<float*>(block.get());

    DeinterleaveStereo(work, work + count, values, m_size);
    const Source z{TransformComplex(work, work + m_size), count};

    const Source roots{m_binRoots.data(), count};
    values[0] = z[0].re + z[0].im;
    values[1] = z[0].re - z[0].im;
#pragma GCC ivdep
    for (ptrdiff_t k = 1; k < count; ++k) {
        const Complex a = z[k], b = z[count - k].Conjugate();
        const Complex bin = ((a + b) - (a - b).TimesI() * roots[k]) * 0.5f;
        values[2 * k] = bin.re;
        values[2 * k + 1] = bin.im;
    }
}

// The forward transform serves: it is given the conjugate, and its result is conjugated again.
void ZRealFft::Inverse(float* spectrum) const
{
    if (m_size < 2)
        return;
    const ptrdiff_t count = m_size / 2;
    const ZMemoryPool::Block block = ZMemoryPool::Allocate(2 * sizeof(float) * m_size);
    const auto work = static_cast<float*>(block.get());

    DeinterleaveStereo(work + m_size, work + m_size + count, spectrum, m_size);
    const Source bins{work + m_size, count}, roots{m_binRoots.data(), count};
    const Target z{work, count};
    z.Set(0, {spectrum[0] + spectrum[1], spectrum[1] - spectrum[0]});
#pragma GCC ivdep
    for (ptrdiff_t k = 1; k < count; ++k) {
        const Complex a = bins[k].Conjugate(), b = bins[count - k];
        z.Set(k, (a + b) - (a - b).TimesI() * roots[k]);
    }

    const Source result{TransformComplex(work, work + m_size), count};
    const float scale = m_inversion == Inversion::Scaled ? 1.0f / float(m_size) : 1.0f;
#pragma GCC ivdep
    for (ptrdiff_t i = 0; i < count; ++i) {
        spectrum[2 * i] = result[i].re * scale;
        spectrum[2 * i + 1] = result[i].im * -scale;
    }
}
