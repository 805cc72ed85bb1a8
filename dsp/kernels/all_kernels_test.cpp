// What holds for every kernel.
#include "dsp/kernels/testing/example_curves.h"
#include "dsp/kernels/testing/variants.h"

#include <deque>
#include <map>

namespace {

// Hands out arrays of exactly the size asked for, so that the address sanitizer sees any access behind them. Masked
// stores escape the sanitizer; without it, marks on both sides show stray writes.
class Arrays {
public:
    Arrays(int32_t misalignment, bool hostile)
        : m_margin(4 + misalignment)
        , m_hostile(hostile)
    {
    }

    template <class Value = float> Value* Make(int32_t count)
    {
        auto values = MakeNoise<Value>(std::max(count, 0), m_arrays.size());
        const Value specials[] = {NaN, Infinity, -Infinity, -0.7f, 3e38f, -3e9f, 0, 1};
        for (size_t i = 0; m_hostile && i < values.size(); i += 2)
            values[i] = specials[int(values[i] * 7.99)];
        const size_t before = m_margin * sizeof(Value), bytes = values.size() * sizeof(Value);
        Array& array = m_arrays.emplace_back(Array{std::vector<uint8_t>(before + bytes + MarksBehind, Mark), before});
        std::ranges::copy(values, reinterpret_cast<Value*>(array.bytes.data() + before));
        return reinterpret_cast<Value*>(array.bytes.data() + before);
    }

    // The contents of all arrays since the last call.
    std::vector<uint8_t> Collect()
    {
        std::vector<uint8_t> contents;
        for (const auto& [bytes, before] : m_arrays) {
            const auto first = bytes.begin() + before, end = bytes.end() - MarksBehind;
            EXPECT_EQ(
                std::count(bytes.begin(), first, Mark) + std::count(end, bytes.end(), Mark), before + MarksBehind);
            contents.insert(contents.end(), first, end);
        }
        m_arrays.clear();
        return contents;
    }

private:
    static constexpr uint8_t Mark = 0xA5;
#ifdef __SANITIZE_ADDRESS__
    static constexpr size_t MarksBehind = 0;
#else
    static constexpr size_t MarksBehind = 64;
#endif

    struct Array {
        std::vector<uint8_t> bytes;
        size_t before;
    };
    std::deque<Array> m_arrays;
    int32_t m_margin;
    bool m_hostile;
};

// Runs every kernel on n elements and gives what each has left in its arrays. `step` also serves as any other number.
std::map<std::string, std::vector<uint8_t>> RunAll(const ZKernelTable& k, Arrays arrays, int32_t n, double step)
{
    static const ZWavetable wavetable = MakeNoiseWavetable();
    std::map<std::string, std::vector<uint8_t>> results;
    const auto done = [&](const std::string& name) {
        SCOPED_TRACE(name);
        results[name] = arrays.Collect();
    };
    const auto f = [&](int32_t each = 1) { return arrays.Make(each * n); };
    const auto d = [&](int32_t each = 1) { return arrays.Make<double>(each * n); };
    const auto gain = float(step);

    k.negateFloats(f(), n);
    k.fillRamp(f(), n, step, step);
    k.fillRampDouble(d(), n, step, step);
    k.clampFloats(f(), f(), n, gain, 0.5f);
    k.deinterleaveStereo(arrays.Make(n / 2), arrays.Make(n / 2), f(), n);
    k.addScaled(f(), f(), n, gain);
    k.offsetThenScale(f(), f(), n, 0.3f, gain);
    k.scaleThenOffset(f(), f(), n, 0.3f, gain);
    k.scaleThenOffsetDouble(d(), d(), n, 0.3, step);
    k.scaleToBoth(f(), f(), f(), n, gain);
    k.addScaledToBoth(f(), f(), f(), n, gain);
    k.multiplyToBoth(f(), f(), f(), f(), n);
    k.addProductToBoth(f(), f(), f(), f(), n);
    k.weightedSum(f(), f(), f(), n, 0.3f, gain);
    k.multiplyConjugate(f(2), f(2), f(2), n);
    k.fourthPower(f(), f(), n);
    k.fourthPowerDouble(d(), d(), n);
    k.normalizePlaneVectors(d(2), d(2), n);
    k.perpendicularPlaneVectors(d(2), d(2), n);
    for (const int form : {0, 1, 2, 3})
        k.mixStereoPanWidth(f(), f(), f(), f(), n, 0.7f, gain, 0.3f, form & 1, form & 2 ? f() : nullptr);
    done("arrays");

    for (const double position : {0.0, 0.3, 36.9, 38.0, step})
        for (const double rate : {0.0, 0.7, 1.0, step})
            k.resampleCubic(f(), n, arrays.Make(41) + 1, 38, position, rate);
    done("resampler");

    k.fillPhaseRamp(f(), step, step, n);
    k.readWavetableLinear(wavetable, f(), f(), n);
    k.readWavetableCubic(wavetable, f(), f(), n);
    done("wavetable");
    k.renderWavetableLinear(wavetable, f(), step, step, n);
    k.renderWavetableCubic(wavetable, f(), step, step, n);
    done("render");
    for (uint32_t type = 0; type < ZOscillatorTypeCount; ++type) {
        k.runOscillatorType(wavetable, ZOscillatorType(type), f(), f(), f(), 0, n, false);
        k.runOscillatorType(wavetable, ZOscillatorType(type), f(), f(), arrays.Make((n + 7) / 8), 3, n, true);
        done("oscillator " + std::to_string(type));
    }

    ForEachExampleCurve([&](const char* name, const auto& curve) {
        k.FillCurve(curve, f(), 0.3, step, n);
        k.FillCurve(curve, d(), step, step, n);
        k.TransformCurve(curve, f(), f(), n);
        k.TransformCurve(curve, d(), d(), n);
        done(name);
    });
    return results;
}

constexpr int32_t Counts[]
    = {-7, 0, 1, 2, 3, 4, 5, 7, 8, 9, 12, 15, 16, 17, 20, 31, 35, 63, 64, 65, 255, 256, 257, 259, 600};

} // namespace

Z_VARIANT_SUITE(AllKernels);

TEST_P(AllKernels, StayInsideTheirArrays)
{
    const double steps[] = {0.013, 0, 1e-12, -0.3, NaN, Infinity, 3e9};
    int32_t round = 0;
    for (const int32_t count : Counts)
        for (const bool hostile : {false, true}) {
            SCOPED_TRACE(count);
            RunAll(kernels, Arrays(round % 16, hostile), count, steps[round % std::size(steps)]);
            ++round;
        }
}

TEST(Kernels, Avx2AndAvx512GiveTheSameBits)
{
    if (GetInstructionSetLevel() < ZInstructionSet::Avx512)
        GTEST_SKIP() << "This processor lacks AVX-512.";
    for (const int32_t count : Counts) {
        const auto narrow = RunAll(ZKernelsAvx2, Arrays(0, false), count, 0.0013);
        auto wide = RunAll(ZKernelsAvx512, Arrays(3, false), count, 0.0013);
        for (const auto& [name, bytes] : narrow)
            EXPECT_TRUE(bytes == wide[name] || (name == "render" && count % 16 >= 8)) << name << ' ' << count;
    }
}
