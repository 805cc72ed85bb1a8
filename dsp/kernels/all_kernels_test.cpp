// What holds for every kernel.
#include "dsp/kernels/testing/example_curves.h"
#include "dsp/kernels/testing/variants.h"
#include "platform/memory.h"

#include <bit>
#include <map>

namespace {

enum class Values { Ordinary, Hostile };

// Where an array lies between two pages that may not be touched.
struct Placement {
    bool atEnd;
    // Elements between the array and that page. They hold marks, which show a stray write.
    int32_t gap;
};

// Hands out arrays of exactly the size asked for. A kernel that reaches into the page beside one ends the test with a
// signal, also with a masked load or store, which the address sanitizer doesn't see. (QEMU 7.2 does so
// by itself: it reads a whole vector for a fused multiply-add of one number.)
class Arrays {
public:
    Arrays(Placement placement, Values values)
        : m_placement(placement)
        , m_values(values)
    {
    }

    template <class Value = float> Value* Make(int32_t count)
    {
        auto values = MakeNoise<Value>(std::max(count, 0), m_arrays.size());
        const Value specials[] = {NaN, Infinity, -Infinity, -0.7f, 3e38f, -3e9f, 0, 1};
        for (size_t i = count % 2; m_values == Values::Hostile && i < values.size(); i += 2)
            values[i] = specials[int(values[i] * 7.99)];

        const size_t bytes = values.size() * sizeof(Value);
        const Bytes room = GetRoom(1 + m_arrays.size(), bytes + m_placement.gap * sizeof(Value) + Margin);
        std::ranges::fill(room, Mark);
        const Bytes array = m_placement.atEnd ? room.subspan(Margin, bytes) : room.last(bytes + Margin).first(bytes);
        std::ranges::copy(values, reinterpret_cast<Value*>(array.data()));
        m_arrays.push_back({room, array});
        return reinterpret_cast<Value*>(array.data());
    }

    // Directly beside its page, whatever the gap.
    const ZWavetable& Place(const ZWavetable& wavetable) const
    {
        return *new (GetRoom(0, sizeof wavetable).data()) ZWavetable(wavetable);
    }

    // The contents of all arrays since the last call.
    std::vector<uint8_t> Collect()
    {
        std::vector<uint8_t> contents;
        for (const auto& [room, array] : m_arrays) {
            EXPECT_EQ(std::count(room.data(), array.data(), Mark)
                    + std::count(array.data() + array.size(), room.data() + room.size(), Mark),
                room.size() - array.size());
            contents.insert(contents.end(), array.begin(), array.end());
        }
        m_arrays.clear();
        return contents;
    }

private:
    using Bytes = std::span<uint8_t>;
    static constexpr uint8_t Mark = 0xA5;
    // Marks on the side that has no page beside it.
    static constexpr size_t Margin = 64;

    // The first or the last bytes of a slot.
    Bytes GetRoom(size_t slot, size_t bytes) const
    {
        const int64_t page = platform::PageSize(), size = 16 * page;
        static auto& slots = *new std::vector<Bytes>;
        while (slots.size() <= slot) {
            uint8_t* start = static_cast<uint8_t*>(platform::ReserveMemory(size + 2 * page)) + page;
            EXPECT_EQ(platform::CommitMemory(start, size), 0);
            slots.emplace_back(start, size);
        }
        return m_placement.atEnd ? slots[slot].last(bytes) : slots[slot].first(bytes);
    }

    std::vector<std::pair<Bytes, Bytes>> m_arrays;
    Placement m_placement;
    Values m_values;
};

// Runs every kernel on n elements and gives what each has left in its arrays. `step` also serves as any other number.
std::map<std::string, std::vector<uint8_t>> RunAll(const ZKernelTable& k, Arrays arrays, int32_t n, double step)
{
    static const ZWavetable noise = MakeNoiseWavetable();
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

    if (n >= 2 && std::has_single_bit(uint32_t(n))) {
        int32_t passRoots = 0;
        for (int32_t length = n / 2; length >= 4; length /= 4)
            passRoots += 6 * length / 4;
        const ZFftRoots roots{n, arrays.Make(passRoots), f()};
        k.forwardRealFft(roots, f(), f(2));
        k.inverseRealFft(roots, f(), f(2), gain);
        done("FFT");
    }

    const ZWavetable& wavetable = arrays.Place(noise);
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

// Every count up to beyond two of the widest vectors, then those around an unrolled round and an oscillator's chunk.
// From 256 on, loops also align their stores.
std::vector<int32_t> ListCounts()
{
    std::vector<int32_t> counts = {-7, 63, 64, 65, 128, 255, 256, 257, 259, 271, 600};
    for (int32_t count = 0; count < 40; ++count)
        counts.push_back(count);
    return counts;
}

} // namespace

Z_VARIANT_SUITE(AllKernels);

TEST_P(AllKernels, StayInsideTheirArrays)
{
    const double steps[] = {0.013, 0, 1e-12, -0.3, NaN, Infinity, 3e9};
    int32_t round = 0;
    for (const int32_t count : ListCounts())
        for (const Values values : {Values::Ordinary, Values::Hostile}) {
            SCOPED_TRACE(count);
            for (const Placement placement : {Placement{false, 0}, {true, 0}, {round % 2 == 0, round / 3 % 15 + 1}})
                RunAll(kernels, Arrays(placement, values), count, steps[round++ % std::size(steps)]);
        }
}

TEST_P(AllKernels, GiveTheSameBitsAtAnyAlignment)
{
    const auto aligned = RunAll(kernels, Arrays({false, 0}, Values::Ordinary), 295, 0.0013);
    for (int32_t gap = 1; gap < 16; ++gap)
        EXPECT_TRUE(RunAll(kernels, Arrays({false, gap}, Values::Ordinary), 295, 0.0013) == aligned) << gap;
}

// The wavetable is rendered in whole vectors only, so there the wider variant leaves more elements single.
static void ExpectSameBits(const ZKernelTable& first, const ZKernelTable& second, bool sameWidth)
{
    for (const int32_t count : ListCounts()) {
        const auto expected = RunAll(first, Arrays({false, 0}, Values::Ordinary), count, 0.0013);
        for (const auto& [name, bytes] : RunAll(second, Arrays({true, 0}, Values::Ordinary), count, 0.0013))
            EXPECT_TRUE(bytes == expected.at(name) || (!sameWidth && name == "render" && count % 16 >= 8))
                << name << ' ' << count;
    }
}

TEST(Kernels, TheRulesOfAvx2AndAvx512GiveTheSameBits)
{
    if (GetInstructionSetLevel() < ZInstructionSet::Avx2)
        GTEST_SKIP() << "This processor lacks AVX2.";
    ExpectSameBits(ZKernelsAvx2, ZKernelsAvx512OnAvx2, false);
}

TEST(Kernels, Avx512GivesTheSameBitsAsItsStandIn)
{
    if (GetInstructionSetLevel() < ZInstructionSet::Avx512)
        GTEST_SKIP() << "This processor lacks AVX-512.";
    ExpectSameBits(ZKernelsAvx512, ZKernelsAvx512OnAvx2, true);
}
