/*
 * Tests the oscillator, wavetable and resampling kernels of one table at a time. The cases worked
 * out by hand read a ramp, whose value tells which phase was read; noise serves where two ways of
 * computing are compared or bits are recorded. Later tests follow the 32-bit phase accumulator
 * from one call to the next, and the resampler along a parabola into the zeros after its end.
 */
#include "dsp/kernels/testing/variants.h"

#include <cmath>
#include <numbers>

namespace {

using enum ZOscillatorType;

// A wavetable whose value is the phase, so the output shows where an oscillator has read.
ZWavetable MakeRamp(float low = 0, float high = 1)
{
    ZWavetable wavetable;
    // Entry i holds low + (high - low) * i / Size, so high itself is never stored and phase 1
    // reads low again.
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
    // A Hann taper a quarter of the way up: (1 - cos(pi / 4)) / 2.
    const double hann = (1 - std::numbers::sqrt2 / 2) / 2;
    // PhaseKnee bends at 0.01 + 0.98p, so p = 0 takes x = 0.005 to 0.005 / 0.01 / 2 = 0.25, and p
    // = 0.5 changes nothing. PhaseSplitCycle has the same knee but runs a whole period on either
    // side: 0.1 / 0.255 = 0.392. PhasePower goes from 1 - (1 - x)^8 at p = 0 to x^8 at p = 1,
    // hence 0.5^8 = 0.00390625.
    const struct {
        // The hard sync types run the wave 1 + 15p times per period: with p = 0.2, x = 0.7 becomes
        // 2.8 and reads 0.8. The chirps read x + 15p x², so 0.5 becomes 4.25 at p = 1. Tapered
        // types fade over the first and last quarter, Hann types over the whole period.
        ZOscillatorType type;
        // x may leave 0..1: Plain reads 0.75 for -0.25, while ReverseBlend reads the start for 1 -
        // 1.25. A NaN parameter leaves the wave unchanged in SignFlip and Gate, whose comparisons
        // it makes false. A NaN phase gives FloorClip its floor, 2 * 0.4 - 1 = -0.2.
        float x, p;
        // FoldOver turns a value v from 2p - 1 upwards into 2p - v: 0.25 becomes 0.75 at p = 0.5.
        // MirrorRing mixes v with v times the mirrored wave, here 0.5 and -0.25 to 0.125.
        // PhaseQuantize has 2 + 100p² steps, 27 at p = 0.5, so x = 0.5 falls to 13/27. At p = 0.7
        // float rounding leaves just under 51 steps, so x = 1 reads 50/51.
        double expected;
    } cases[] = {
        {Plain, 3.3, 0, at(0.3)},
        {Plain, 1, 0, at(0)},
        {Plain, 0, 0, at(0)},
        {Plain, 3.25, 0, at(0.25)},
        {Plain, -0.25, 0, at(0.75)},
        {PhaseKnee, 0.005, 0, at(0.25)},
        {PhaseKnee, 0.505, 0, at(0.75)},
        {PhaseKnee, 0.3, 0.5, at(0.3)},
        {PhaseKnee, 0.01, 0, at(0.5)},
        {PhaseKnee, 0, 0.3, at(0)},
        {PhaseKnee, 1, 0.3, at(0)},
        {PhaseKnee, 0.995, 2, at(0.995 / 2 / 1.97)},
        {PhasePower, 0.5, 1, at(0.00390625)},
        {PhasePower, 0.5, 0, at(0.99609375)},
        {PhasePower, 0.3, 0.5, at(0.3)},
        {PhasePower, 0, 0, at(0)},
        {PhasePower, 0, 1, at(0)},
        {PhasePower, 1, 0, at(0)},
        {PhaseCompress, 0.005, 0, at(0.5)},
        {PhaseCompress, 0.02, 0, at(0)},
        {PhaseCompress, 0.3, 1, at(0.3)},
        {PhaseCompress, 0.01, 0, at(0)},
        {HardSync, 0.1, 1, at(0.6)},
        {HardSync, 0.5, 1, at(0)},
        {HardSync, 0.3, 0, at(0.3)},
        {HardSyncTapered, 0.125, 0.2, 0},
        {HardSyncTapered, 0.0625, 0.2, at(0.25) * hann},
        {HardSyncTapered, 0.875, 0, at(0.875) / 2},
        {HardSyncTapered, 0.7, 0.2, at(0.8)},
        {HardSyncTapered, 0, 0, 0},
        {HardSyncTapered, 0.25, 0, at(0.25)},
        {HardSyncTapered, 0.5, 0.2, at(0)},
        {HardSyncTapered, 0.75, 0, at(0.75)},
        {HardSyncTapered, 1, 0, 0},
        {HardSyncHann, 0.125, 1 / 15.0, at(0.25) * hann},
        {HardSyncHann, 0, 0, 0},
        {HardSyncHann, 0.5, 1, at(0)},
        {HardSyncHann, 1, 0, 0},
        {RingSine, 0.1875, 0.2, -at(0.1875)},
        {RingSine, 0, 0.3, 0},
        {RingSine, 0.25, 0, at(0.25)},
        {RingSine, 1 / 32.0, 1, 0},
        {ChirpSync, 0.5, 1, at(0.25)},
        {ChirpSync, 0.3, 0, at(0.3)},
        {ChirpSync, 1, 1, at(0)},
        {ChirpSyncTapered, 0.125, 1, at(0.359375) / 2},
        {ChirpSyncTapered, 0, 1, 0},
        {ChirpSyncTapered, 0.5, 1, at(0.25)},
        {ChirpSyncTapered, 0.875, 0, at(0.875) / 2},
        {ChirpSyncHann, 0.25, 1, at(0.1875) / 2},
        {ChirpSyncHann, 0, 1, 0},
        {ChirpSyncHann, 0.5, 1, at(0.25)},
        {PhaseSymmetricPower, 0.5, 0.9, at(0.5)},
        {PhaseSymmetricPower, 0.3, 0.5, at(0.3)},
        {PhaseSymmetricPower, 0, 0.1, at(0)},
        {PhaseSymmetricPower, 1, 0.1, at(0)},
        {PhaseSymmetricPower, 0.25, 1, at(0)},
        {PhaseSymmetricPower, 0.25, 0.625, at(std::exp2(-1 - std::numbers::e))},
        {PhaseSymmetricPower, 0.75, 0.625, at(1 - std::exp2(-1 - std::numbers::e))},
        {PhaseOffset, 0.75, 0.5, at(0.25)},
        {PhaseOffset, 0.3, 0, at(0.3)},
        {PhaseOffset, 0.25, -0.5, at(0.75)},
        {PhaseSplitCycle, 0.1, 0.25, at(0.392156869)},
        {PhaseSplitCycle, 0.5, 0.25, at(0.328859091)},
        {PhaseSplitCycle, 0.5, 0.5, at(0)},
        {PhaseSplitCycle, 0, 0.3, at(0)},
        {PhaseSplitCycle, 0.005, 0, at(0.5)},
        {PhaseSplitCycle, 0.495, 1, at(0.5)},
        {PhaseMirroredKnee, 0.25, 0, at(0.74747473)},
        {PhaseMirroredKnee, 0.25, 1, at(0.25252524)},
        {PhaseMirroredKnee, 0.5, 0.3, at(0)},
        {PhaseMirroredKnee, 0, 0.3, at(0)},
        {PhaseMirroredKnee, 1, 0.3, at(0)},
        {PhaseMirroredKnee, 0.75, 0.5, at(0.5)},
        {PhaseMirroredPower, 0.25, 1, at(0.00390625)},
        {PhaseMirroredPower, 0.75, 0, at(0.99609375)},
        {PhaseMirroredPower, 0, 0.2, at(0)},
        {PhaseMirroredPower, 1, 0.8, at(0)},
        {PhaseMirroredPower, 0.5, 0.2, at(0)},
        {PhaseMirroredPower, 0.5, 0.8, at(0)},
        {PhaseMirroredPower, 0.1, 0.5, at(0.8)},
        {PhaseMirroredPower, 1.1, 0.8, at(0)},
        {PhaseReflect, 0.2, 0.3, at(0.2)},
        {PhaseReflect, 0.3, 0.3, at(0.7)},
        {PhaseReflect, 0.9, 1, at(0.9)},
        {PhaseReflect, 0, 0, at(0)},
        {ReverseBlend, 0.1, 0.25, at(0.3)},
        {ReverseBlend, 1.25, 1, at(0)},
        {ReverseBlend, 0.1, 0, at(0.1)},
        {ReverseBlend, 0, 0.5, at(0)},
        {ReverseBlend, -0.25, 1, at(0.25)},
        {SignFlip, 0.25, 0.25, -0.5},
        {SignFlip, 0.25, 0.2, 0.5},
        {SignFlip, 0.9, 1, at(0.9)},
        {SignFlip, 0, 0, at(0)},
        {SignFlip, 0.25, NaN, -0.5},
        {FoldOver, 0.625, 0.5, 0.75},
        {FoldOver, 0.375, 0.5, -0.25},
        {FoldOver, 0.625, 0, -0.25},
        {FoldOver, 0.5, 0.5, 1},
        {FoldOver, 0.9, 1, at(0.9)},
        {FloorClip, 0.2, 0.4, -0.2},
        {FloorClip, 0.7, 0.4, 0.4},
        {FloorClip, 0.1, 0, at(0.1)},
        {FloorClip, 0.1, 0.5, 0},
        {FloorClip, 0.1, 1, 1},
        {FloorClip, NaN, 0.4, -0.2},
        {Gate, 0.25, 0.5, -0.5},
        {Gate, 0.3, 0.5, 0},
        {Gate, 0.45, 0, at(0.45)},
        {Gate, 0.25, NaN, -0.5},
        {SignedPower, 0.05, 1, -std::pow(0.9, 20)},
        {SignedPower, 0.75, 0, std::pow(0.5, 0.05)},
        {SignedPower, 0.5, 0, 0},
        {SignedPower, 0.3, 0.5, at(0.3)},
        {SignedPower, 0, 0.9, -1},
        {PhaseQuantize, 0.49, 0, at(0)},
        {PhaseQuantize, 0.99, 0, at(0.5)},
        {PhaseQuantize, 0.25, 1, at(25 / 102.0)},
        {PhaseQuantize, 0.5, 0, at(0.5)},
        {PhaseQuantize, 0.5, 1, at(0.5)},
        {PhaseQuantize, 0.5, 0.5, at(13 / 27.0)},
        {PhaseQuantize, 1, 0.7, at(50 / 50.999996)},
        {PhaseQuantize, -0.1, 0, at(0.5)},
        {OffsetRing, 0.75, 0.375, 0.5 * -0.75},
        {OffsetRing, 0.25, 0, 0.25},
        {OffsetRing, 0.25, 0.5, -0.25},
        {MirrorRing, 0.75, 0.5, 0.125},
        {MirrorRing, 0.3, 0, at(0.3)},
        {MirrorRing, 0.75, 1, -0.25},
        {MirrorRing, 0, 1, 1},
        {MirrorRing, 1.25, 1, 0.5},
        {SelfPhaseDrive, 0.25, 0.5, at(0.25)},
        {SelfPhaseDrive, 0.1, 1, at(0.7)},
        {SelfPhaseDrive, 0.3, 0, at(0.3)},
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
    // A value v is read again at phase (v + 1) / 2. At height 1 the first value is 0.25 and the
    // second 0.625, which p = 0.5 mixes to 0.4375. At heights 8 and -8 the phases would be 1.5 and
    // -0.5; they are limited to an end of the period, where wrapping would read the middle.
    const struct {
        ZOscillatorType type;
        float height, p, expected;
    } cases[] = {
        {SelfShape, 1, 0.5, 0.4375},
        {SelfShapeTwice, 1, 0.5, 0.53125},
        {SelfShape, 1, 0, 0.25},
        {SelfShape, 1, 1, 0.625},
        {SelfShapeTwice, 1, 0, 0.25},
        {SelfPhaseDriveTwice, 1, 0, 0.8125},
        // A value above 1 reads the end of the period, which is its start.
        {SelfShape, 8, 1, 0},
        {SelfPhaseDrive, 8, 0, 0},
        {SelfShape, -8, 1, 0},
    };
    for (const auto& c : cases) {
        Floats out(23);
        kernels.runOscillatorType(
            MakeRamp(0, c.height), c.type, out.data(), Floats(23, 0.25).data(), &c.p, 30, 23, false);
        EXPECT_EQ(out, Floats(23, c.expected)) << &c - cases;
    }
}

TEST_P(Oscillators, OnAConstantWave)
{
    // With equal ends the wave has one value, so only the arithmetic on it counts. Phase 0.25 lies
    // above p = 0, so SignFlip turns 0 into -0.0; (-0.001)^20 is too small for a float and leaves
    // -0.0 as well.
    const struct {
        ZOscillatorType type;
        float wave, p, expected;
    } cases[] = {
        {SignFlip, 0, 0, -0.0},
        {FoldOver, 1, 1, 1},
        {FoldOver, 1.25, 1, 0.75},
        {FoldOver, 0.1, 0, -0.100000024},
        {SignedPower, 1, 0.1, 1},
        {SignedPower, -1e-3, 1, -0.0},
        {SelfShape, 0.3, 0.7, 0.3},
        {SelfShapeTwice, 0.3, 0.7, 0.3},
    };
    for (const auto& c : cases) {
        Floats out(23);
        kernels.runOscillatorType(
            MakeRamp(c.wave, c.wave), c.type, out.data(), Floats(23, 0.25).data(), &c.p, 30, 23, false);
        // Checksums tell -0.0 from 0, which == does not.
        EXPECT_EQ(GetChecksum(out), GetChecksum(Floats(23, c.expected))) << &c - cases << ' ' << out[0];
    }
}

TEST_P(Oscillators, ALimitKeepsNaNInVectorsOnly)
{
    // PhaseMirroredPower takes 1.1 to 2 * 1.1 - 1 = 1.2, past the end of the period; 1 - 1.2 is
    // negative and has no fractional power.
    const struct {
        ZOscillatorType type;
        float x, p;
    } cases[] = {
        {PhasePower, 0.3, NaN},
        {PhaseSymmetricPower, NaN, 0.3},
        {PhaseMirroredPower, NaN, 0.3},
        {PhaseMirroredPower, NaN, 0.7},
        {PhaseMirroredPower, 1.1, 0.3},
    };
    for (const auto& c : cases) {
        Floats out(5);
        kernels.runOscillatorType(MakeRamp(-1, 1), c.type, out.data(), Floats(5, c.x).data(), &c.p, 30, 5, false);
        // Sample 3 lies in a vector, sample 4 is computed singly. There NaN ends at a limit of the
        // phase, and both 0 and 1 read the ramp's first value, -1.
        EXPECT_TRUE(std::isnan(out[3])) << &c - cases;
        EXPECT_EQ(out[4], -1) << &c - cases;
    }
}

// Recorded from a plain model of the formulas, one number at a time. With AVX2 the C library has no part in them.
TEST_P(Oscillators, KeepTheirBits)
{
    if (!Fuses())
        return;
    // Indexed by the enumeration's values, so a type inserted in the middle shifts the rest. Each
    // covers 1024 linear samples followed by 1024 cubic ones.
    const uint32_t checksums[ZOscillatorTypeCount] = {0x18844A67, 0xE47310E1, 0x5935C13C, 0x10691E39, 0xD8FDAE36,
        0xF052776F, 0x40F1079F, 0x130766EA, 0x724D292C, 0x81C5C7F5, 0xA68FD5D5, 0x24571D1A, 0xD200E1AC, 0x8C9FE9B4,
        0x08CAF01B, 0x8A4CEBC5, 0x16CED4C1, 0xF77B96B2, 0x44CD8667, 0xF4EF0B3B, 0x8930FEE7, 0xC46543FC, 0xFFA26DDE,
        0x03C17874, 0x8163B972, 0x702C3C00, 0x1E27E59D, 0x27DB7E5C, 0x81AE60B3, 0x062513CA};
    const ZWavetable wavetable = MakeNoiseWavetable();
    const Floats phases = MakeNoise(1024, 1), params = MakeNoise(1024, 2);
    for (uint32_t type = 0; type < ZOscillatorTypeCount; ++type) {
        Floats out(2048);
        for (const bool cubic : {false, true})
            kernels.runOscillatorType(
                wavetable, ZOscillatorType(type), &out[cubic * 1024], phases.data(), params.data(), 0, 1024, cubic);
        EXPECT_EQ(GetChecksum(out), checksums[type]) << type;
    }
}

TEST_P(Oscillators, AnUnknownTypeLeavesTheOutputAndNeedsNoParameters)
{
    const Floats phases(20);
    Floats out(20, 9);
    // The count is the first value that is no type. The null pointer shows that no parameter is
    // read for it.
    kernels.runOscillatorType(
        MakeNoiseWavetable(), ZOscillatorType(ZOscillatorTypeCount), out.data(), phases.data(), nullptr, 30, 20, false);
    EXPECT_EQ(out, Floats(20, 9));
}

TEST_P(Oscillators, ParametersAreCountedFromTheStartOfTheCall)
{
    constexpr int count = 1003;
    const ZWavetable wavetable = MakeNoiseWavetable();
    const Floats phases = MakeNoise(count, 1), params = MakeNoise(count, 2);
    for (uint32_t type = 0; type <= ZOscillatorTypeCount; ++type)
        for (const int shift : {2, 7, 9, 30, 32}) {
            Floats spread(count), out(count, 9), expected(count, 9);
            // Gives each sample the parameter it should see. Shift 32 acts as 0, since x86 shifts
            // use the lowest five bits of the count; the % is needed because C++ leaves such a
            // shift undefined.
            for (int i = 0; i < count; ++i)
                spread[i] = params[i >> shift % 32];
            kernels.runOscillatorType(
                wavetable, ZOscillatorType(type), out.data(), phases.data(), params.data(), shift, count, false);
            // The reference runs in blocks of 100 with a parameter per sample. As 100 is a
            // multiple of four, only the last block, of three samples, ends in single elements,
            // and these are the last three of the long call too. With other block sizes the last
            // bits could differ.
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
    // The seam of the table falls at sample 20, inside a vector, or at 37 and 38, among the single
    // elements that end a run of 39.
    for (const int first : {8192 - 20, 8192 - 37, 8192 - 38}) {
        // A quarter past an entry the weights are simple: 3/4 and 1/4 for linear reads, and the
        // Catmull-Rom weights -9, 111, 29 and -3 over 128 for cubic ones.
        const double start = (first + 0.25) / 8192;
        Floats phases(count), linear(count), cubic(count), renderedLinear(count), renderedCubic(count);
        FillRamp(phases.data(), count, start, 1.0 / 8192);
        kernels.readWavetableLinear(wavetable, linear.data(), phases.data(), count);
        kernels.readWavetableCubic(wavetable, cubic.data(), phases.data(), count);
        // 4294967295 / 8192 is 524287.9998, of which the accumulator takes the whole part. After
        // 38 steps the position lags by less than a ten-thousandth of an entry.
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
    // A phase of 1 is 4294967295 units, so 0.25 is 1073741823 without its fraction. Whole periods
    // drop out of start and increment, so 1.25 steps as 0.25. -3e-10 wraps to just below 1, which
    // a float can only show as 1.
    const struct {
        double start, increment;
        Floats phases;
        double next;
    } cases[] = {
        {0, 0.25, {0, 0.25, 0.5, 0.75, 1}, 0.25},
        {1, 1.25, {0, 0.25, 0.5}, 0.75},
        {2.75, -0.25, {0.75, 0.5}, 0.25},
        {0.5, 0.1, {}, 0.5},
        {1.25, 0.5, {0.25, 0.75}, 0.25},
        {-3e-10, 0, {1}, 1},
    };
    for (const auto& c : cases) {
        Floats out(c.phases.size());
        EXPECT_EQ(kernels.fillPhaseRamp(out.data(), c.start, c.increment, int32_t(out.size())), c.next);
        EXPECT_EQ(out, c.phases);
    }
    float out[37];
    // Five steps of 1073741823 units wrap past 2^32 to 1073741819; divided by 4294967295 that is
    // the value expected here.
    EXPECT_EQ(kernels.renderWavetableLinear(ZWavetable(), out, 0, 0.25, 5), 0.24999999889405444);
    // The unsigned product wraps just as the accumulator does, to 1073741787.
    EXPECT_EQ(kernels.renderWavetableCubic(ZWavetable(), out, 0, 0.25, 37), 37 * 1073741823u * (1 / 4294967295.0));
    // A count of 0 gives back the start as the accumulator holds it, half of 4294967295 without
    // its fraction.
    EXPECT_EQ(kernels.renderWavetableCubic(ZWavetable(), out, 0.5, 0.25, 0), 2147483647 * (1 / 4294967295.0));

    // Two calls end where one does, but for a unit of the accumulator.
    const auto render = [&](double start, int32_t count) {
        return kernels.renderWavetableLinear(ZWavetable(), out, start, 0.0123, count);
    };
    // A unit is about 2.33e-10. The start handed on is cut to whole units again, which may lose
    // one.
    EXPECT_NEAR(render(render(0.1, 18), 18), render(0.1, 36), 2.4e-10);
}

Z_VARIANT_SUITE(Resampler);

TEST_P(Resampler, CopiesAtWholePositions)
{
    const Floats source = MakeNoise(40, 1);
    Floats out(31);
    // Frame 0 is source[1], because the interpolation also reads the frame before it. The 40
    // floats are thus frames -1 to 38, and lastIndex 37 lets reads go up to 38. At whole positions
    // the neighbours have weight 0, so the copy is exact.
    kernels.resampleCubic(out.data(), 31, &source[1], 37, 2, 1);
    EXPECT_EQ(out, Floats(&source[3], &source[34]));
}

TEST_P(Resampler, FollowsAParabolaAndEndsInSilence)
{
    // The spline is exact for a parabola. Frame i holds (i/8)².
    Floats source;
    for (int i = -1; i < 50; ++i)
        source.push_back(float(i * i) / 64);
    // A sample sounds if the position after it is not beyond frame 48. From 5 in steps of 20.5
    // that holds for 5 and 25.5, but not for 46, whose successor is 66.5. For the same reason 47.5
    // with step 1 is silent at once, while step 0 never ends.
    const struct {
        double position, step;
        int sounding;
    } cases[] = {
        {0, 1, 48},
        {3, 1, 45},
        {0, 0.5, 96},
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
        // Filled with 9, so that a zero the kernel fails to write shows up.
        Floats out(1500, 9);
        kernels.resampleCubic(out.data(), 1500, &source[1], 48, c.position, c.step);
        for (int i = 0; i < 1500; ++i)
            ASSERT_NEAR(out[i], i < c.sounding ? std::pow((c.position + i * c.step) / 8, 2) : 0, 1e-5)
                << &c - cases << ' ' << i;
    }
}
