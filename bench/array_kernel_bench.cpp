// The array kernels in every variant that this processor can run, as multiples of the time of a memcpy that moves as
// many bytes: a kernel that reads two arrays and writes one stands beside a copy of one and a half.
//
// The C library chooses its memcpy by the processor, not by the variant. From 2 KB on it may take the string
// instruction, which doesn't fetch what it overwrites: in the second-level cache no loop of stores can match that.
// For the memcpy of a processor that would run the SSE2 variant, and one that is a loop, set
//     GLIBC_TUNABLES=glibc.cpu.hwcaps=-AVX512F,-AVX_Fast_Unaligned_Load
//     GLIBC_TUNABLES=glibc.cpu.x86_rep_movsb_threshold=99999999
// or both, joined by a colon.
// Links: dsp_kernels
#include "dsp/kernels/kernels.h"
#include "foundation/cpu_level.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstring>
#include <vector>

namespace {

constexpr ZInstructionSet Sets[] = {ZInstructionSet::Sse2, ZInstructionSet::Avx2, ZInstructionSet::Avx512};

struct Layout {
    const char* name;
    int32_t count;
    // Bytes between a cache line and the start of each array, of the copy's too.
    int32_t offset;
};
constexpr Layout Layouts[] = {
    {"1024, a block", 1024, 0},
    {"1024, as from new", 1024, 16},
    {"8192, a wavetable", 8192, 4},
    {"1 M, a sample", 1 << 20, 16},
};

// Four arrays of that many floats, or half as many doubles, and room for the copy. No kernel takes a special road for
// their values. The gaps keep the arrays off the same cache sets.
struct Arrays {
    explicit Arrays(const Layout& layout)
        : n(layout.count)
        , m_memory(12 * n + 8192, 0.75f)
    {
        float* next = m_memory.data() + (-uintptr_t(m_memory.data()) % 4096 + layout.offset) / sizeof(float);
        for (float** array : {&left, &right, &a, &b, &target, &source}) {
            *array = next;
            next += (array == &target ? 4 * n : n) + 80;
        }
    }

    int32_t n;
    float *left, *right, *a, *b, *target, *source;

private:
    std::vector<float> m_memory;
};

double* AsDoubles(float* array)
{
    return reinterpret_cast<double*>(uintptr_t(array) / 8 * 8);
}

// The best of many runs of each, taken in turn.
double MeasureRatio(int32_t count, auto ours, auto theirs)
{
    const int32_t calls = std::max(1, 65536 / count);
    const auto measure = [=](auto job, double& best) {
        job();
        const auto start = std::chrono::steady_clock::now();
        for (int32_t call = 0; call < calls; ++call)
            job();
        best = std::min(best, std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
    };
    double oursBest = 1e9, theirsBest = 1e9;
    for (int32_t run = 0; run < (calls > 1 ? 100 : 12); ++run) {
        measure(ours, oursBest);
        measure(theirs, theirsBest);
    }
    return oursBest / theirsBest;
}

// `traffic` is the number of arrays that the kernel reads, plus those that it writes.
void Compare(const char* name, int32_t traffic, auto kernel)
{
    std::printf("%-26s", name);
    for (const Layout& layout : Layouts) {
        const Arrays x(layout);
        const auto copy = [&] {
            std::memcpy(x.target, x.source, traffic * x.n * sizeof(float) / 2);
            asm volatile("" : : : "memory");
        };
        std::printf(" |");
        for (const ZInstructionSet set : Sets) {
            const auto run = [&, &kernels = GetKernelsFor(set)] { kernel(kernels, x); };
            if (set <= GetInstructionSetLevel())
                std::printf(" %5.2f", MeasureRatio(x.n, run, copy));
            else
                std::printf("  skip");
        }
    }
    std::printf("\n");
}

} // namespace

#define COMPARE(traffic, kernel, ...)                                                                                  \
    Compare(#kernel, traffic, [](const ZKernelTable& kernels, const Arrays& x) { kernels.kernel(__VA_ARGS__); })

int main()
{
    std::printf("%-26s", "floats in an array");
    for (const Layout& layout : Layouts)
        std::printf(" | %-17s", layout.name);
    std::printf("\n%-26s", "aim 1.5 or less");
    for ([[maybe_unused]] const Layout& layout : Layouts)
        std::printf(" |  SSE2  AVX2   512");
    std::printf("\n");

    COMPARE(2, negateFloats, x.left, x.n);
    COMPARE(2, clampFloats, x.left, x.a, x.n, 0.2f, 0.8f);
    COMPARE(2, deinterleaveStereo, x.left, x.right, x.a, x.n);
    COMPARE(3, addScaled, x.left, x.a, x.n, 0.5f);
    COMPARE(2, offsetThenScale, x.left, x.a, x.n, 0.2f, 0.8f);
    COMPARE(2, scaleThenOffset, x.left, x.a, x.n, 0.2f, 0.8f);
    COMPARE(2, scaleThenOffsetDouble, AsDoubles(x.left), AsDoubles(x.a), x.n / 2, 0.2, 0.8);
    COMPARE(3, scaleToBoth, x.left, x.right, x.a, x.n, 0.5f);
    COMPARE(5, addScaledToBoth, x.left, x.right, x.a, x.n, 0.5f);
    COMPARE(4, multiplyToBoth, x.left, x.right, x.a, x.b, x.n);
    COMPARE(6, addProductToBoth, x.left, x.right, x.a, x.b, x.n);
    COMPARE(3, weightedSum, x.left, x.a, x.b, x.n, 0.2f, 0.8f);
    COMPARE(3, multiplyConjugate, x.left, x.a, x.b, x.n / 2);
    COMPARE(2, fourthPower, x.left, x.a, x.n);
    COMPARE(2, fourthPowerDouble, AsDoubles(x.left), AsDoubles(x.a), x.n / 2);
    COMPARE(4, mixStereoPanWidth, x.left, x.right, x.a, x.b, x.n, 0.5f, 0.2f, 0.8f, false, nullptr);
    COMPARE(2, perpendicularPlaneVectors, AsDoubles(x.left), AsDoubles(x.a), x.n / 4);

    std::printf("These wait for a square root and a division, a chain of additions, two conversions:\n");
    COMPARE(2, normalizePlaneVectors, AsDoubles(x.left), AsDoubles(x.a), x.n / 4);
    COMPARE(1, fillRamp, x.left, x.n, 0.0, 0.1);
    COMPARE(1, fillPhaseRamp, x.left, 0.0, 0.001, x.n);
}
