#pragma once
#include "dsp/kernels/kernel_table.h"
#include "dsp/kernels/variant/arrays.h"

// The even and odd values are taken as real and imaginary parts of a complex transform of half the size. Complex arrays
// are split, all real parts before all imaginary ones, so that the compiler can turn the loops into vectors. Nothing is
// fused: all variants give the same bits.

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
    int64_t count;

    Complex operator[](int64_t i) const { return {values[i], values[count + i]}; }
    void Set(int64_t i, Complex value) const
    {
        values[i] = value.re;
        values[count + i] = value.im;
    }
};
using Source = SplitArray<const float>;
using Target = SplitArray<float>;

// One pass of Stockham's method, which needs no reordering: `stride` interleaved transforms become four times as many
// of a quarter of the length.
[[gnu::flatten]] void RunRadix4Pass(Source in, Target out, int64_t stride, const float* roots)
{
    const int64_t quarter = in.count / 4;
    const int64_t groups = quarter / stride;
    const Source roots1{roots, groups}, roots2{roots + 2 * groups, groups}, roots3{roots + 4 * groups, groups};
    const auto butterfly = [=](int64_t from, int64_t to, int64_t step, Complex w1, Complex w2, Complex w3) {
        const Complex a = in[from], b = in[from + quarter], c = in[from + 2 * quarter], d = in[from + 3 * quarter];
        out.Set(to, (a + c) + (b + d));
        out.Set(to + step, ((a - c) - (b - d).TimesI()) * w1);
        out.Set(to + 2 * step, ((a + c) - (b + d)) * w2);
        out.Set(to + 3 * step, ((a - c) + (b - d).TimesI()) * w3);
    };
    const auto runGroups = [=](int64_t length) {
        for (int64_t group = 0; group < groups; ++group) {
            const Complex w1 = roots1[group], w2 = roots2[group], w3 = roots3[group];
#pragma GCC ivdep
#pragma GCC unroll 1
            for (int64_t i = 0; i < length; ++i)
                butterfly(group * length + i, 4 * group * length + i, length, w1, w2, w3);
        }
    };
    // The compiler chooses its vectors by what it knows of the length.
    if (stride == 1) {
#pragma GCC ivdep
        for (int64_t group = 0; group < groups; ++group)
            butterfly(group, 4 * group, 1, roots1[group], roots2[group], roots3[group]);
    } else if (stride == 4)
        runGroups(4);
    else
        runGroups(stride / 16 * 16);
}

void RunLastRadix2Pass(Source in, Target out)
{
    const int64_t half = in.count / 2;
#pragma GCC ivdep
    for (int64_t i = 0; i < half; ++i) {
        const Complex a = in[i], b = in[half + i];
        out.Set(i, a + b);
        out.Set(half + i, a - b);
    }
}

// Goes back and forth between the two halves of the work buffer, from the first, and gives the one with the result.
Source TransformComplex(const ZFftRoots& roots, float* work)
{
    const int32_t count = roots.size / 2;
    float *values = work, *spare = work + roots.size;
    const float* passRoots = roots.ofPasses;
    for (int32_t length = count; length > 1; length /= 4) {
        if (length == 2)
            RunLastRadix2Pass({values, count}, {spare, count});
        else
            RunRadix4Pass({values, count}, {spare, count}, count / length, passRoots);
        passRoots += 6 * (length / 4);
        float* const result = spare;
        spare = values;
        values = result;
    }
    return {values, count};
}

void ForwardRealFft(const ZFftRoots& roots, float* values, float* work)
{
    const int64_t count = roots.size / 2;
    DeinterleaveStereo(work, work + count, values, roots.size);
    const Source z = TransformComplex(roots, work), binRoots{roots.ofBins, count};
    values[0] = z[0].re + z[0].im;
    values[1] = z[0].re - z[0].im;
#pragma GCC ivdep
    for (int64_t k = 1; k < count; ++k) {
        const Complex a = z[k], b = z[count - k].Conjugate();
        const Complex bin = ((a + b) - (a - b).TimesI() * binRoots[k]) * 0.5f;
        values[2 * k] = bin.re;
        values[2 * k + 1] = bin.im;
    }
}

// The forward transform serves: it is given the conjugate, and its result is conjugated again.
void InverseRealFft(const ZFftRoots& roots, float* spectrum, float* work, float scale)
{
    const int64_t count = roots.size / 2;
    float* const spare = work + roots.size;
    DeinterleaveStereo(spare, spare + count, spectrum, roots.size);
    const Source bins{spare, count}, binRoots{roots.ofBins, count};
    const Target z{work, count};
    z.Set(0, {spectrum[0] + spectrum[1], spectrum[1] - spectrum[0]});
#pragma GCC ivdep
    for (int64_t k = 1; k < count; ++k) {
        const Complex a = bins[k].Conjugate(), b = bins[count - k];
        z.Set(k, (a + b) - (a - b).TimesI() * binRoots[k]);
    }

    const Source result = TransformComplex(roots, work);
#pragma GCC ivdep
    for (int64_t i = 0; i < count; ++i) {
        spectrum[2 * i] = result[i].re * scale;
        spectrum[2 * i + 1] = result[i].im * -scale;
    }
}

} // namespace
