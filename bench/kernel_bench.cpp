// The kernels in every variant that this processor can run, in nanoseconds for each element, beside a yardstick.
// Links: dsp dsp_kernels_testing samplerate fftw3f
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
#include <string>

namespace {

constexpr int32_t Count = 8192;

struct Variant {
    const char* name;
    ZInstructionSet set;
    const ZKernelTable& kernels;
    const ZFunctionTable& functions;
    const ZFunctionTable& libraryFunctions;
};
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
            a[i] = Value((i + 0.5) / Count);
            b[i] = Value(0.5 + 0.4 * std::sin(i * 0.01));
        }
    }
    alignas(64) Value a[Count + 80], b[Count + 80], left[Count + 80] = {}, right[Count + 80] = {};
};
Arrays<float> f;
Arrays<double> d;

// The best of many runs, taken in turn.
void PrintTimes(const Job& ours, const Job& theirs, const Variant& variant)
{
    double best[2] = {1e9, 1e9};
    for (int run = 0; run < 200; ++run) {
        const Job& job = run % 2 ? theirs : ours;
        job(variant);
        const auto start = std::chrono::steady_clock::now();
        job(variant);
        const std::chrono::duration<double, std::nano> time = std::chrono::steady_clock::now() - start;
        best[run % 2] = std::min(best[run % 2], time.count() / Count);
    }
    std::printf(" | %6.2f %6.2f %5.2f", best[0], best[1], best[0] / best[1]);
}

void Compare(const std::string& name, const Job& ours, const Job& theirs)
{
    std::printf("%-34s", name.c_str());
    for (const Variant& variant : variants)
        if (variant.set <= GetInstructionSetLevel())
            PrintTimes(ours, theirs, variant);
    std::printf("\n");
}

void CompareFunctions()
{
    std::printf("\nBeside libmvec at equal width; aim 1 or less. SSE2 calls the plain C library.\n");
    const auto compare = [](const char* name, auto ZFunctionTable::*function, auto& x) {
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

void CompareArrayKernels()
{
    std::printf("\nBeside a memcpy that reads and writes as many bytes; aim 1.5 or less.\n");
    alignas(64) static float source[3 * Count + 80], target[3 * Count];
    std::memset(source, 1, sizeof source);
    // `traffic` is the number of float arrays that are read, plus those that are written.
    const auto compare = [](const char* name, int traffic, auto kernel, auto... arguments) {
        Compare(
            name, [=](const Variant& v) { (v.kernels.*kernel)(arguments...); },
            [=](const Variant&) {
                std::memcpy(target, source, traffic * Count * sizeof(float) / 2);
                asm volatile("" : : "r"(target) : "memory");
            });
    };
    using K = ZKernelTable;
    compare("NegateFloats", 2, &K::negateFloats, f.left, Count);
    compare("ClampFloats", 2, &K::clampFloats, f.left, f.a, Count, 0.2f, 0.8f);
    compare("DeinterleaveStereo", 2, &K::deinterleaveStereo, f.left, f.right, f.a, Count);
    compare("AddScaled", 3, &K::addScaled, f.left, f.a, Count, 0.5f);
    compare("OffsetThenScale", 2, &K::offsetThenScale, f.left, f.a, Count, 0.2f, 0.8f);
    compare("ScaleThenOffset", 2, &K::scaleThenOffset, f.left, f.a, Count, 0.2f, 0.8f);
    compare("ScaleThenOffsetDouble", 4, &K::scaleThenOffsetDouble, d.left, d.a, Count, 0.2, 0.8);
    compare("ScaleToBoth", 3, &K::scaleToBoth, f.left, f.right, f.a, Count, 0.5f);
    compare("AddScaledToBoth", 5, &K::addScaledToBoth, f.left, f.right, f.a, Count, 0.5f);
    compare("MultiplyToBoth", 4, &K::multiplyToBoth, f.left, f.right, f.a, f.b, Count);
    compare("AddProductToBoth", 6, &K::addProductToBoth, f.left, f.right, f.a, f.b, Count);
    compare("WeightedSum", 3, &K::weightedSum, f.left, f.a, f.b, Count, 0.2f, 0.8f);
    compare("MultiplyConjugate", 3, &K::multiplyConjugate, f.left, f.a, f.b, Count / 2);
    compare("FourthPower", 2, &K::fourthPower, f.left, f.a, Count);
    compare("MixStereoPanWidth", 4, &K::mixStereoPanWidth, f.left, f.right, f.a, f.b, Count, 0.5f, 0.2f, 0.8f, false,
        nullptr);
    compare("PerpendicularPlaneVectors", 4, &K::perpendicularPlaneVectors, d.left, d.a, Count / 2);
    std::printf("These wait for their arithmetic, not for memory:\n");
    compare("NormalizePlaneVectors", 4, &K::normalizePlaneVectors, d.left, d.a, Count / 2);
    compare("FillRamp", 1, &K::fillRamp, f.left, Count, 0.0, 0.1);
    compare("FillPhaseRamp", 1, &K::fillPhaseRamp, f.left, 0.0, 0.001, Count);
}

// For what no library does: beside the SSE2 variant, whose functions are those of the C library.
void CompareWithSse2(const std::string& name, auto job)
{
    Compare(
        name, [=](const Variant& v) { job(v.kernels); }, [=](const Variant&) { job(ZKernelsSse2); });
}

void CompareOscillatorsAndCurves()
{
    std::printf("\nBeside the SSE2 variant.\n");
    static ZWavetable wavetable;
    std::memcpy(wavetable.Entries(), f.b, sizeof(float) * ZWavetable::Size);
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
            SRC_DATA data{.data_in = f.b,
                .data_out = f.left,
                .input_frames = Count,
                .output_frames = Count,
                .src_ratio = 48 / 44.1};
            src_reset(state);
            src_process(state, &data);
        });
    src_delete(state);
}

void CompareFft()
{
    std::printf("\nZRealFft, in one variant, beside FFTW; aim 3 or less.\n");
    const auto spectrum = reinterpret_cast<fftwf_complex*>(f.right);
    for (const int32_t size : {1024, 8192}) {
        const ZRealFft fft(size, ZRealFft::Inversion::Scaled);
        const fftwf_plan forward = fftwf_plan_dft_r2c_1d(size, f.left, spectrum, FFTW_MEASURE);
        const fftwf_plan inverse = fftwf_plan_dft_c2r_1d(size, spectrum, f.left, FFTW_MEASURE);
        const auto repeat = [=](auto thereAndBack) {
            return [=](const Variant&) {
                for (int32_t first = 0; first < Count; first += size) {
                    std::memcpy(f.left, f.b + first, size * sizeof(float));
                    thereAndBack();
                }
            };
        };
        std::printf("%-34s", ("forward and inverse of " + std::to_string(size)).c_str());
        PrintTimes(repeat([&] { fft.Forward(f.left), fft.Inverse(f.left); }),
            repeat([&] { fftwf_execute(forward), fftwf_execute(inverse); }), variants[0]);
        std::printf("\n");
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
        for (int32_t i = 0; i <= types; ++i)
            data.points.emplace_back(double(i) / types, i % 2, 0.3).type = ZEnvelopeCurveType(i % types);
    });
    std::printf("%-34s", "ZEnvelope::Fill");
    PrintTimes([&](const Variant&) { envelope.Fill(f.left, 0, 1.0 / Count, Count); },
        [](const Variant& v) { v.functions.sinDouble(d.left, d.a, d.b, Count); }, variants[0]);
    std::printf("\n");
}

} // namespace

int main()
{
    std::printf("%-34s", "ns an element, yardstick, ratio");
    for (const Variant& variant : variants)
        std::printf(" | %-19s",
            (variant.name + std::string(variant.set <= GetInstructionSetLevel() ? "" : " (skipped)")).c_str());
    std::printf("\n");
    CompareFunctions();
    CompareArrayKernels();
    CompareOscillatorsAndCurves();
    CompareResampler();
    CompareFft();
    CompareEnvelope();
}
