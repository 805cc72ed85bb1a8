// The kernels in every variant that this processor can run, in nanoseconds for each element, beside a yardstick.
// The array kernels have a program of their own, array_kernel_bench.
// Links: dsp dsp_kernels_testing dsp_kernels_libmvec samplerate fftw3f
#include "dsp/envelope.h"
#include "dsp/kernels/testing/example_curves.h"
#include "dsp/kernels/testing/functions.h"
#include "dsp/real_fft.h"
#include "foundation/cpu_level.h"

#include <fftw3.h>
#include <samplerate.h>

#include <chrono>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <functional>
#include <map>
#include <string>

namespace {

// Times are divided by this, so each job has to handle this many elements. CompareFft also needs
// it to be a multiple of both its sizes.
constexpr int32_t Count = 8192;

struct Variant {
    const char* name;
    ZInstructionSet set;
    const ZKernelTable& kernels;
    const ZFunctionTable& functions;
    const ZFunctionTable& libraryFunctions;
};
// The instruction sets ascend, so the variants that are skipped are the last columns of a row.
// CompareEnvelope relies on SSE2 being the first.
const Variant variants[] = {
    {"SSE2", ZInstructionSet::Sse2, ZKernelsSse2, ZFunctionsSse2, ZLibraryFunctionsSse2},
    {"AVX2", ZInstructionSet::Avx2, ZKernelsAvx2, ZFunctionsAvx2, ZLibraryFunctionsAvx2},
    {"AVX-512", ZInstructionSet::Avx512, ZKernelsAvx512, ZFunctionsAvx512, ZLibraryFunctionsAvx512},
};
using Job = std::function<void(const Variant&)>;

// Inputs lie within 0..1, so no kernel takes a special road. The gaps keep the arrays off the same cache sets.
template <class Value> struct Arrays {
    Arrays()
    {
        for (int32_t i = 0; i < Count; ++i) {
            // The half keeps both ends out: the values run from about 0.00006 to 0.99994, so the
            // logarithm never gets a zero.
            a[i] = Value((i + 0.5) / Count);
            b[i] = Value(0.5 + 0.4 * std::sin(i * 0.01));
        }
    }
    // Without the 80 spare elements, equal indices of two float arrays would lie 32 KiB apart and
    // compete for the same cache sets. For floats the gap is 320 bytes, five lines of 64, which
    // keeps the alignment. CompareFft also needs the room at the end of the right array.
    alignas(64) Value a[Count + 80], b[Count + 80], left[Count + 80] = {}, right[Count + 80] = {};
};
// All comparisons share these two. Jobs write to left and right and read a and b, so a new job
// that wrote to an input would change what the later ones measure.
Arrays<float> f;
Arrays<double> d;

// The best of many runs, taken in turn.
void PrintTimes(const Job& ours, const Job& theirs, const Variant& variant)
{
    double best[2] = {1e9, 1e9};
    // Even runs are ours and odd ones the yardstick's, 100 each. Taking turns lets a change in the
    // processor's clock hit both alike.
    for (int run = 0; run < 200; ++run) {
        const Job& job = run % 2 ? theirs : ours;
        // This run isn't timed. It brings the job's code and data back into the caches after the
        // other job had them.
        job(variant);
        const auto start = std::chrono::steady_clock::now();
        job(variant);
        const std::chrono::duration<double, std::nano> time = std::chrono::steady_clock::now() - start;
        // Disturbances only make a run longer, so the shortest is nearest to the true cost.
        best[run % 2] = std::min(best[run % 2], time.count() / Count);
    }
    std::printf(" | %6.2f %6.2f %5.2f", best[0], best[1], best[0] / best[1]);
}

void Compare(const std::string& name, const Job& ours, const Job& theirs)
{
    std::printf("%-34s", name.c_str());
    // A kernel above the processor's level would stop the program with an illegal instruction.
    for (const Variant& variant : variants)
        if (variant.set <= GetInstructionSetLevel())
            PrintTimes(ours, theirs, variant);
    std::printf("\n");
}

void CompareFunctions()
{
    std::printf("\nBeside libmvec at equal width; aim 1 or less. SSE2 calls the plain C library.\n");
    // The pointer to a member picks the same function from both tables of a variant, and auto lets
    // it be a float or a double one. The caller must pass the arrays of the matching type, f or d.
    const auto compare = [](const char* name, auto ZFunctionTable::* function, auto& x) {
        Compare(
            name, [&](const Variant& v) { (v.functions.*function)(x.left, x.a, x.b, Count); },
            [&](const Variant& v) { (v.libraryFunctions.*function)(x.left, x.a, x.b, Count); });
    };
    compare("exponential", &ZFunctionTable::exp, f);
    compare("logarithm", &ZFunctionTable::log, f);
    compare("power", &ZFunctionTable::pow, f);
    compare("sine", &ZFunctionTable::sin, f);
    compare("cosine", &ZFunctionTable::cos, f);
    compare("exponential, double", &ZFunctionTable::expDouble, d);
    compare("logarithm, double", &ZFunctionTable::logDouble, d);
    compare("power, double", &ZFunctionTable::powDouble, d);
    compare("sine, double", &ZFunctionTable::sinDouble, d);
}

// For what no library does: beside the SSE2 variant, whose functions are those of the C library.
void CompareWithSse2(const std::string& name, auto job)
{
    // The yardstick ignores the variant it is given. In the SSE2 column both jobs are therefore
    // the same, and how far the ratio strays from 1 shows the noise of the measurement.
    Compare(name, [=](const Variant& v) { job(v.kernels); }, [=](const Variant&) { job(ZKernelsSse2); });
}

void CompareOscillatorsAndCurves()
{
    std::printf("\nBeside the SSE2 variant.\n");
    // It is static so that the lambdas below can use it without capturing it.
    static ZWavetable wavetable;
    std::memcpy(wavetable.Entries(), f.b, sizeof(float) * ZWavetable::Size);
    // The copy goes straight into the entries, so the guards have to be brought up to date
    // afterwards.
    wavetable.UpdateGuards();
    CompareWithSse2(
        "RenderWavetableLinear", [](auto& k) { k.renderWavetableLinear(wavetable, f.left, 0, 0.001, Count); });
    CompareWithSse2(
        "RenderWavetableCubic", [](auto& k) { k.renderWavetableCubic(wavetable, f.left, 0, 0.001, Count); });
    for (uint32_t type = 0; type < ZOscillatorTypeCount; ++type)
        CompareWithSse2("oscillator " + std::to_string(type),
            [=](auto& k) { k.runOscillatorType(wavetable, ZOscillatorType(type), f.left, f.a, f.b, 0, Count, false); });
    ForEachExampleCurve([](const std::string& name, const auto& curve) {
        CompareWithSse2(name + ", transform", [&](auto& k) { k.TransformCurve(curve, f.left, f.a, Count); });
        CompareWithSse2(name + ", double fill", [&](auto& k) { k.FillCurve(curve, d.left, 0, 1.0 / Count, Count); });
    });
}

void CompareResampler()
{
    std::printf("\nBeside libsamplerate's linear converter.\n");
    SRC_STATE* state = src_new(SRC_LINEAR, 1, nullptr);
    Compare(
        "ResampleCubic",
        [](const Variant& v) { v.kernels.resampleCubic(f.left, Count, f.b + 1, Count - 3, 0, 44.1 / 48); },
        [&](const Variant&) {
            // The library takes output over input, 48 / 44.1, where our kernel takes the step
            // through the input, 44.1 / 48. At about 0.919 a step, 8,192 outputs use some 7,526
            // inputs, so neither side runs out.
            SRC_DATA data{.data_in = f.b,
                .data_out = f.left,
                .input_frames = Count,
                .output_frames = Count,
                .src_ratio = 48 / 44.1};
            // Each run starts afresh instead of going on from the end of the last one.
            src_reset(state);
            src_process(state, &data);
        });
    src_delete(state);
}

void CompareFft()
{
    std::printf("\nZRealFft beside FFTW, which chooses its own vectors; aim 3 or less.\n");
    // A real transform of 8,192 gives 4,097 complex values, which are 8,194 floats. They fit only
    // because the array has spare elements after Count.
    const auto spectrum = reinterpret_cast<fftwf_complex*>(f.right);
    for (const int32_t size : {1024, 8192}) {
        std::map<ZInstructionSet, ZRealFft> ffts;
        // All transforms are set up here, so that no setup falls into the timed runs.
        for (const Variant& v : variants)
            ffts.try_emplace(v.set, size, ZRealFft::Inversion::Scaled, v.kernels);
        // With FFTW_MEASURE the planning overwrites both arrays, so nothing in them may be needed
        // afterwards. The plans stay tied to these two arrays.
        const fftwf_plan forward = fftwf_plan_dft_r2c_1d(size, f.left, spectrum, FFTW_MEASURE);
        const fftwf_plan inverse = fftwf_plan_dft_c2r_1d(size, spectrum, f.left, FFTW_MEASURE);
        const auto repeat = [=](auto thereAndBack) {
            return [=](const Variant& v) {
                // Size 1024 takes eight rounds and size 8192 one, so both handle Count elements.
                // The fresh copy matters: FFTW's inverse isn't scaled, and without it the values
                // would grow by the size with every round until they overflow. Both sides pay for
                // the copy alike.
                for (int32_t first = 0; first < Count; first += size) {
                    std::memcpy(f.left, f.b + first, size * sizeof(float));
                    thereAndBack(v.set);
                }
            };
        };
        Compare("forward and inverse of " + std::to_string(size),
            repeat([&](ZInstructionSet set) { ffts[set].Forward(f.left), ffts[set].Inverse(f.left); }),
            repeat([&](ZInstructionSet) { fftwf_execute(forward), fftwf_execute(inverse); }));
        fftwf_destroy_plan(forward);
        fftwf_destroy_plan(inverse);
    }
}

void CompareEnvelope()
{
    std::printf(
        "\nAn envelope with every curve type, in this processor's variant, beside a loop of the C library's sine.\n");
    ZEnvelope envelope;
    envelope.Edit([](ZEnvelopeData& data) {
        const int32_t types = ZEnvelopeCurveTypeNames.GetCount();
        // One point more than there are types gives each type a stretch of its own. With four
        // types the points would lie at 0, 0.25, 0.5, 0.75 and 1, and the last takes type 0 again.
        // The heights alternate between 0 and 1, so no stretch is flat.
        for (int32_t i = 0; i <= types; ++i)
            data.points.emplace_back(double(i) / types, i % 2, 0.3).type = ZEnvelopeCurveType(i % types);
    });
    std::printf("%-34s", "ZEnvelope::Fill");
    // Our job ignores the variant, so one column is enough. The first variant is passed for the
    // yardstick, whose SSE2 functions are the C library's.
    PrintTimes([&](const Variant&) { envelope.Fill(f.left, 0, 1.0 / Count, Count); },
        [](const Variant& v) { v.functions.sinDouble(d.left, d.a, d.b, Count); }, variants[0]);
    std::printf("\n");
}

} // namespace

int main()
{
    // The widths match the rows: 34 for the name, and 19 for each variant, which is 6, 6 and 5
    // digits with two spaces between them.
    std::printf("%-34s", "ns an element, yardstick, ratio");
    for (const Variant& variant : variants)
        std::printf(" | %-19s",
            (variant.name + std::string(variant.set <= GetInstructionSetLevel() ? "" : " (skipped)")).c_str());
    std::printf("\n");
    CompareFunctions();
    CompareOscillatorsAndCurves();
    CompareResampler();
    CompareFft();
    CompareEnvelope();
}
