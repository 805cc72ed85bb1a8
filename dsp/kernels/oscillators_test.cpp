#include "dsp/kernels/testing/variants.h"

#include <cmath>
#include <numbers>

namespace {

using enum ZOscillatorType;

// Its value is the phase, so the output shows where an oscillator has read.
ZWavetable MakeRamp(float low = 0, float high = 1)
{
    ZWavetable wavetable;
    FillRamp(wavetable.Entries(), ZWavetable::Size, low, (high - low) / ZWavetable::Size);
    wavetable.UpdateGuards();
    return wavetable;
}

} // namespace

Z_VARIANT_SUITE(Oscillators);

TEST_P(Oscillators, EachTypeOnARamp)
{
    // The wave is 2x - 1. For the types that only bend the phase, `at` gives the value at the bent phase.
    const ZWavetable wavetable = MakeRamp(-1, 1);
    const auto at = [](double phase) { return 2 * phase - 1; };
    const double hann = (1 - std::numbers::sqrt2 / 2) / 2;
    const struct {
        ZOscillatorType type;
        float x, p;
        double expected;
    } cases[] = {
        {Plain, 3.3, 0, at(0.3)},
        {Plain, 1, 0, at(0)},
        {PhaseKnee, 0.005, 0, at(0.25)},
        {PhaseKnee, 0.505, 0, at(0.75)},
        {PhaseKnee, 0.3, 0.5, at(0.3)},
        {PhasePower, 0.5, 1, at(0.00390625)},
        {PhasePower, 0.5, 0, at(0.99609375)},
        {PhasePower, 0.3, 0.5, at(0.3)},
        {PhasePower, 0, 0, at(0)},
        {PhaseCompress, 0.005, 0, at(0.5)},
        {PhaseCompress, 0.02, 0, at(0)},
        {PhaseCompress, 0.3, 1, at(0.3)},
        {HardSync, 0.1, 1, at(0.6)},
        {HardSync, 0.5, 1, at(0)},
        {HardSyncTapered, 0.125, 0.2, 0},
        {HardSyncTapered, 0.0625, 0.2, at(0.25) * hann},
        {HardSyncTapered, 0.875, 0, at(0.875) / 2},
        {HardSyncTapered, 0.7, 0.2, at(0.8)},
        {HardSyncHann, 0.125, 1 / 15.0, at(0.25) * hann},
        {RingSine, 0.1875, 0.2, -at(0.1875)},
        {ChirpSync, 0.5, 1, at(0.25)},
        {ChirpSyncTapered, 0.125, 1, at(0.359375) / 2},
        {ChirpSyncHann, 0.25, 1, at(0.1875) / 2},
        {PhaseSymmetricPower, 0.5, 0.9, at(0.5)},
        {PhaseSymmetricPower, 0.25, 0.625, at(std::exp2(-1 - std::numbers::e))},
        {PhaseSymmetricPower, 0.75, 0.625, at(1 - std::exp2(-1 - std::numbers::e))},
        {PhaseOffset, 0.75, 0.5, at(0.25)},
        {PhaseSplitCycle, 0.1, 0.25, at(0.392156869)},
        {PhaseSplitCycle, 0.5, 0.25, at(0.328859091)},
        {PhaseSplitCycle, 0.5, 0.5, at(0)},
        {PhaseMirroredKnee, 0.25, 0, at(0.74747473)},
        {PhaseMirroredKnee, 0.25, 1, at(0.25252524)},
        {PhaseMirroredPower, 0.25, 1, at(0.00390625)},
        {PhaseMirroredPower, 0.75, 0, at(0.99609375)},
        {PhaseMirroredPower, 0, 0.2, at(0)},
        {PhaseReflect, 0.2, 0.3, at(0.2)},
        {PhaseReflect, 0.3, 0.3, at(0.7)},
        {ReverseBlend, 0.1, 0.25, at(0.3)},
        {ReverseBlend, 1.25, 1, at(0)},
        {SignFlip, 0.25, 0.25, -0.5},
        {SignFlip, 0.25, 0.2, 0.5},
        {FoldOver, 0.625, 0.5, 0.75},
        {FoldOver, 0.375, 0.5, -0.25},
        {FoldOver, 0.625, 0, -0.25},
        {FoldOver, 0.5, 0.5, 1},
        {FloorClip, 0.2, 0.4, -0.2},
        {FloorClip, 0.7, 0.4, 0.4},
        {Gate, 0.25, 0.5, -0.5},
        {Gate, 0.3, 0.5, 0},
        {SignedPower, 0.05, 1, -std::pow(0.9, 20)},
        {SignedPower, 0.75, 0, std::pow(0.5, 0.05)},
        {SignedPower, 0.5, 0, 0},
        {PhaseQuantize, 0.49, 0, at(0)},
        {PhaseQuantize, 0.99, 0, at(0.5)},
        {PhaseQuantize, 0.25, 1, at(25 / 102.0)},
        {OffsetRing, 0.75, 0.375, 0.5 * -0.75},
        {MirrorRing, 0.75, 0.5, 0.125},
        {SelfPhaseDrive, 0.25, 0.5, at(0.25)},
        {SelfPhaseDrive, 0.1, 1, at(0.7)},
        {SelfPhaseDriveTwice, 0.1, 0.5, at(0.4)},
    };
    for (const auto& c : cases)
        for (const bool cubic : {false, true}) {
            // Whole vectors, a part of one, and single elements.
            Floats out(23), phases(23, c.x);
            kernels.runOscillatorType(wavetable, c.type, out.data(), phases.data(), &c.p, 30, 23, cubic);
            for (const float value : out)
                ASSERT_NEAR(value, c.expected, 2e-6) << "type " << int(c.type) << " x " << c.x << " p " << c.p;
        }
}

TEST_P(Oscillators, SelfShapingReadsTheWaveAtItsOwnValue)
{
    const struct {
        ZOscillatorType type;
        float height, p, expected;
    } cases[] = {
        {SelfShape, 1, 0.5, 0.4375},
        {SelfShapeTwice, 1, 0.5, 0.53125},
        // A value above 1 reads the end of the period, which is its start.
        {SelfShape, 8, 1, 0},
        {SelfPhaseDrive, 8, 0, 0},
    };
    for (const auto& c : cases) {
        Floats out(23);
        kernels.runOscillatorType(
            MakeRamp(0, c.height), c.type, out.data(), Floats(23, 0.25).data(), &c.p, 30, 23, false);
        EXPECT_EQ(out, Floats(23, c.expected)) << &c - cases;
    }
}

TEST_P(Oscillators, ParametersAreCountedFromTheStartOfTheCall)
{
    constexpr int count = 1003;
    const ZWavetable wavetable = MakeNoiseWavetable();
    const Floats phases = MakeNoise(count, 1), params = MakeNoise(count, 2);
    for (uint32_t type = 0; type <= ZOscillatorTypeCount; ++type)
        for (const int shift : {2, 7, 9, 30, 32}) {
            Floats spread(count), out(count, 9), expected(count, 9);
            for (int i = 0; i < count; ++i)
                spread[i] = params[i >> shift % 32];
            kernels.runOscillatorType(
                wavetable, ZOscillatorType(type), out.data(), phases.data(), params.data(), shift, count, false);
            if (type < ZOscillatorTypeCount)
                for (int first = 0; first < count; first += 100)
                    kernels.runOscillatorType(wavetable, ZOscillatorType(type), &expected[first], &phases[first],
                        &spread[first], 0, std::min(100, count - first), false);
            ASSERT_EQ(out, expected) << type << ' ' << shift;
        }
}

TEST_P(Oscillators, ReadsInterpolateAcrossTheEndOfTheTable)
{
    const ZWavetable wavetable = MakeNoiseWavetable();
    const auto entry = [&](int i) { return double(wavetable.Entries()[i & 8191]); };
    constexpr int count = 39;
    for (const int first : {8192 - 20, 8192 - 37, 8192 - 38}) {
        const double start = (first + 0.25) / 8192;
        Floats phases(count), linear(count), cubic(count), renderedLinear(count), renderedCubic(count);
        FillRamp(phases.data(), count, start, 1.0 / 8192);
        kernels.readWavetableLinear(wavetable, linear.data(), phases.data(), count);
        kernels.readWavetableCubic(wavetable, cubic.data(), phases.data(), count);
        kernels.renderWavetableLinear(wavetable, renderedLinear.data(), start, 1.0 / 8192, count);
        kernels.renderWavetableCubic(wavetable, renderedCubic.data(), start, 1.0 / 8192, count);
        for (int i = 0, n = first; i < count; ++i, ++n) {
            EXPECT_NEAR(linear[i], 0.75 * entry(n) + 0.25 * entry(n + 1), 2e-7);
            EXPECT_NEAR(
                cubic[i], (-9 * entry(n - 1) + 111 * entry(n) + 29 * entry(n + 1) - 3 * entry(n + 2)) / 128, 3e-7);
            // The accumulator's step is one unit short.
            EXPECT_NEAR(renderedLinear[i], linear[i], 3e-4);
            EXPECT_NEAR(renderedCubic[i], cubic[i], 3e-4);
        }
    }
}

TEST_P(Oscillators, PhaseRamp)
{
    const struct {
        double start, increment;
        Floats phases;
        double next;
    } cases[] = {
        {0, 0.25, {0, 0.25, 0.5, 0.75, 1}, 0.25},
        {1, 1.25, {0, 0.25, 0.5}, 0.75},
        {2.75, -0.25, {0.75, 0.5}, 0.25},
        {0.5, 0.1, {}, 0.5},
    };
    for (const auto& c : cases) {
        Floats out(c.phases.size());
        EXPECT_EQ(kernels.fillPhaseRamp(out.data(), c.start, c.increment, int32_t(out.size())), c.next);
        EXPECT_EQ(out, c.phases);
    }
    float out[37];
    EXPECT_EQ(kernels.renderWavetableLinear(ZWavetable(), out, 0, 0.25, 5), 0.24999999889405444);
    EXPECT_EQ(kernels.renderWavetableCubic(ZWavetable(), out, 0, 0.25, 37), 37 * 1073741823u * (1 / 4294967295.0));
}

Z_VARIANT_SUITE(Resampler);

TEST_P(Resampler, FollowsAParabolaAndEndsInSilence)
{
    // The spline is exact for a parabola. Frame i holds (i/8)².
    Floats source;
    for (int i = -1; i < 50; ++i)
        source.push_back(float(i * i) / 64);
    const struct {
        double position, step;
        int sounding;
    } cases[] = {
        {0, 1, 48},
        {3, 1, 45},
        {0.7, 1 / 3.0, 141},
        {0.1, 0.01, 1500},
        {2.5, 0, 1500},
        {5, 20.5, 2},
        {47.5, 1, 0},
        {60, 1, 0},
        {-1, 1, 0},
        {9, -1, 0},
        {0x1p31, 1, 0},
        {0, 0x1p31, 0},
        {NaN, 1, 0},
        {1, NaN, 0},
    };
    for (const auto& c : cases) {
        Floats out(1500, 9);
        kernels.resampleCubic(out.data(), 1500, &source[1], 48, c.position, c.step);
        for (int i = 0; i < 1500; ++i)
            ASSERT_NEAR(out[i], i < c.sounding ? std::pow((c.position + i * c.step) / 8, 2) : 0, 1e-5)
                << &c - cases << ' ' << i;
    }
}
