/*
 * Checks the array kernels of each variant against small results worked out by hand. A short
 * pattern is repeated into a long array, run through a kernel and compared with the repeated
 * result, so that vector loops and the single elements after them must agree. Most comparisons are
 * exact, since the inputs are chosen to have exact results or a known rounding. Two plain tests
 * cover the choice of the variant and the positions with a limit.
 */
#include "dsp/kernels/testing/variants.h"

#include <bit>
#include <cmath>
#include <utility>

namespace {

// The pattern often enough to reach every vector width and the single elements after them.
constexpr int Repeats = 83;

// The type_identity_t keeps the pattern out of type deduction, so integers and fractions can be
// mixed in the braces and Value stays float unless given. Many({4, 5, 6}) has 249 elements.
template <class Value = float> std::vector<Value> Many(std::initializer_list<std::type_identity_t<Value>> pattern)
{
    std::vector<Value> values;
    for (int i = 0; i < Repeats; ++i)
        values.insert(values.end(), pattern);
    return values;
}

} // namespace

Z_VARIANT_SUITE(ArrayKernels);

// The addresses of the tables are compared. AVX without AVX2 has no table of its own and gets that
// of SSE2. FillRamp returns the value after the last one written: 1 + 2 * 2 = 5.
TEST(Kernels, TheLevelChoosesTheVariant)
{
    EXPECT_EQ(&GetKernelsFor(ZInstructionSet::None), &ZKernelsSse2);
    EXPECT_EQ(&GetKernelsFor(ZInstructionSet::Avx), &ZKernelsSse2);
    EXPECT_EQ(&GetKernelsFor(ZInstructionSet::Avx2), &ZKernelsAvx2);
    EXPECT_EQ(&GetKernelsFor(ZInstructionSet::Avx512), &ZKernelsAvx512);
    EXPECT_EQ(&GetKernels(), &GetKernelsFor(GetInstructionSetLevel()));

    float out[2];
    EXPECT_EQ(FillRamp(out, 2, 1, 2), 5);
    EXPECT_EQ(out[1], 3);
}

// A position equal to the limit is written but not counted in `used`. From 0 with limit 3, the
// positions 0 to 3 are written, three are used and 4 comes next. A start beyond the limit is still
// written once, and a count of 0 writes nothing. The -1 marks elements that must stay untouched.
TEST(Kernels, PositionsEndAtTheirLimit)
{
    const struct {
        int32_t count;
        int64_t start, limit;
        int32_t used;
        int64_t next;
        std::vector<int64_t> written;
    } cases[] = {
        {5, 0, 3, 3, 4, {0, 1, 2, 3, -1}},
        {5, 0, 10, 5, 5, {0, 1, 2, 3, 4}},
        {5, 7, 3, 0, 8, {7, -1, -1, -1, -1}},
        {0, 7, 10, 0, 7, {-1, -1, -1, -1, -1}},
    };
    for (const auto& c : cases) {
        std::vector<int64_t> positions(5, -1);
        int32_t used = -1;
        EXPECT_EQ(FillPositionsToLimit(positions.data(), c.count, c.start, 1, c.limit, used), c.next);
        EXPECT_EQ(used, c.used);
        EXPECT_EQ(positions, c.written);
    }
}

TEST_P(ArrayKernels, OneOutputInPlace)
{
    constexpr int count = 3 * Repeats;
    const Floats other = Many({4, 5, 6});
    // Gives each kernel a fresh copy, which is input and output at once.
    const auto run = [](auto kernel) {
        Floats values = Many({-2, 0.5, 3});
        kernel(values.data());
        return values;
    };
    EXPECT_EQ(run([&](float* v) { kernels.negateFloats(v, count); }), Many({2, -0.5, -3}));
    EXPECT_EQ(run([&](float* v) { kernels.clampFloats(v, v, count, -1, 2); }), Many({-1, 0.5, 2}));
    // With the limits reversed the lower one wins: 3 is first cut to 0, then raised to 1.
    EXPECT_EQ(run([&](float* v) { kernels.clampFloats(v, v, count, 1, 0); }), Many({1, 1, 1}));
    EXPECT_EQ(run([&](float* v) { kernels.addScaled(v, other.data(), count, 2); }), Many({6, 10.5, 15}));
    EXPECT_EQ(run([&](float* v) { kernels.offsetThenScale(v, v, count, 1, 2); }), Many({-2, 3, 8}));
    EXPECT_EQ(run([&](float* v) { kernels.scaleThenOffset(v, v, count, 2, 1); }), Many({-3, 2, 7}));
    // The weights are 2 and -1: 2 * -2 - 4 = -8.
    EXPECT_EQ(run([&](float* v) { kernels.weightedSum(v, v, other.data(), count, 2, -1); }), Many({-8, -4, 0}));
    EXPECT_EQ(run([&](float* v) { kernels.fourthPower(v, v, count); }), Many({16, 0.0625, 81}));

    Doubles values = Many<double>({-2, 0.5, 3});
    kernels.fourthPowerDouble(values.data(), values.data(), count);
    kernels.scaleThenOffsetDouble(values.data(), values.data(), count, 2, 1);
    EXPECT_EQ(values, Many<double>({33, 1.125, 163}));
}

// Compares bits, because NaN equals nothing and -0 equals 0. Zero becomes -0 and stays so within
// the limits, the NaN changes its sign but keeps its payload through both kernels, and infinity
// ends at -1.
TEST_P(ArrayKernels, SpecialValuesKeepTheirBits)
{
    Floats values = Many({0, std::bit_cast<float>(0x7FC01234), Infinity});
    kernels.negateFloats(values.data(), 3 * Repeats);
    kernels.clampFloats(values.data(), values.data(), 3 * Repeats, -1, 1);
    for (size_t i = 0; i < values.size(); ++i)
        ASSERT_EQ(std::bit_cast<uint32_t>(values[i]), (std::array{0x80000000, 0xFFC01234, 0xBF800000}[i % 3]));
}

TEST_P(ArrayKernels, OnlyWhatMayBeFusedIsFused)
{
    // The square of a is 1 + 2^-11 + 2^-24, whose last part a float has no room for.
    constexpr float a = 1 + 0x1p-12f;
    constexpr float square = 1 + 0x1p-11f;
    const Floats in = Many({a});
    Floats out = in, right = Many({-square});
    // A fused multiply-add keeps the 2^-24 that remains after the subtraction; a separate product
    // has already lost it and gives 0.
    kernels.scaleThenOffset(out.data(), in.data(), Repeats, a, -square);
    EXPECT_EQ(out, Many({Fuses() ? 0x1p-24f : 0}));

    out = right;
    // Here every variant must round the product first, so the result is 0 even where fusing is
    // possible.
    kernels.addScaledToBoth(out.data(), right.data(), in.data(), Repeats, a);
    EXPECT_EQ(out, Many({0}));
}

// The step is added again and again, so errors add up as in a simple loop: 100 steps of 0.1 end
// just below 10. The floats are rounded from sums kept in double, not summed in float. A count
// below 0 touches no memory and returns the start.
TEST_P(ArrayKernels, RampsAreRunningSums)
{
    Floats floats(100);
    Doubles doubles(100);
    const double next = kernels.fillRamp(floats.data(), 100, 0, 0.1);
    EXPECT_EQ(kernels.fillRampDouble(doubles.data(), 100, 0, 0.1), next);
    EXPECT_EQ(next, 9.99999999999998);
    EXPECT_EQ(doubles[10], 0.9999999999999999);
    EXPECT_EQ(floats, Floats(doubles.begin(), doubles.end()));
    EXPECT_EQ(kernels.fillRamp(nullptr, -1, 7, 1), 7);
}

TEST_P(ArrayKernels, TwoOutputs)
{
    const Floats a = Many({1, 2}), b = Many({3, 4});
    Floats left = Many({9, 9}), right = left;
    kernels.scaleToBoth(left.data(), right.data(), a.data(), 2 * Repeats, 2);
    // Makes the outputs differ, so a kernel that computes one sum and writes it to both would
    // fail: the right must become 100 + 1 * 3 = 103 while the left becomes 5. The exchange then
    // puts 5 back for the comparison of whole arrays.
    right[0] = 100;
    kernels.addProductToBoth(left.data(), right.data(), a.data(), b.data(), 2 * Repeats);
    EXPECT_EQ(std::exchange(right[0], 5), 103);
    EXPECT_EQ(left, Many({5, 12}));
    EXPECT_EQ(right, left);

    kernels.multiplyToBoth(left.data(), right.data(), a.data(), b.data(), 2 * Repeats);
    kernels.addScaledToBoth(left.data(), right.data(), a.data(), 2 * Repeats, -1);
    EXPECT_EQ(left, Many({2, 6}));
    EXPECT_EQ(right, left);

    // The odd float at the end is no frame.
    left = right = Many({9});
    // The 165 floats hold 82 frames, so the last element of each output must keep its 9.
    kernels.deinterleaveStereo(left.data(), right.data(), a.data(), 2 * Repeats - 1);
    EXPECT_EQ(std::exchange(left.back(), 1), 9);
    EXPECT_EQ(std::exchange(right.back(), 2), 9);
    EXPECT_EQ(left, Many({1}));
    EXPECT_EQ(right, Many({2}));
}

TEST_P(ArrayKernels, MultiplyConjugate)
{
    Floats values = Many({1, 2});
    // The third argument is the conjugated one: (1 + 2i)(3 - 4i) = 11 + 2i. The count is in
    // complex numbers, not floats.
    kernels.multiplyConjugate(values.data(), values.data(), Many({3, 4}).data(), Repeats);
    EXPECT_EQ(values, Many({11, 2}));
    kernels.multiplyConjugate(values.data(), values.data(), values.data(), Repeats);
    EXPECT_EQ(values, Many({125, 0}));

    // Only one of the two equal products is rounded.
    values = Many({1 + 0x1p-12f, 1 + 0x1p-12f});
    kernels.multiplyConjugate(values.data(), values.data(), values.data(), Repeats);
    // The imaginary part is the rounded product minus the exact one, -2^-24, where the variant
    // fuses, and 0 where both are rounded.
    EXPECT_EQ(values, Many({2 + 0x1p-10f, Fuses() ? -0x1p-24f : 0}));
}

// Width comes before pan. A width of -1 turns (1, 2) into (2, 1); a pan of 0.25 then moves a
// quarter of the left to the right, giving (1.5, 1.5). The outputs are also the inputs, so
// accumulating adds to the original: with gain 4 and an envelope of 0.5, the left is 1 + 2 * 1 =
// 3.
TEST_P(ArrayKernels, PanAndWidth)
{
    const Floats envelope = Many({0.5});
    const struct {
        float gain, pan, width;
        bool accumulate, hasEnvelope;
        float left, right;
    } cases[] = {
        {1, 0, 1, false, false, 1, 2},
        {1, 0, -1, false, false, 2, 1},
        {1, 0, 0, false, false, 3 * 0.70710677f, 3 * 0.70710677f},
        {1, -1, 1, false, false, 3, 0},
        {2, 1, 1, false, false, 0, 6},
        {1, 0.25, -1, false, false, 1.5, 1.5},
        {1, -0.25, 1, false, true, 0.75, 0.75},
        {1, 0, -1, true, false, 3, 3},
        {4, 0, 1, true, true, 3, 6},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        Floats left = Many({1}), right = Many({2});
        kernels.mixStereoPanWidth(left.data(), right.data(), left.data(), right.data(), Repeats, c.gain, c.pan, c.width,
            c.accumulate, c.hasEnvelope ? envelope.data() : nullptr);
        EXPECT_EQ(left, Many({c.left}));
        EXPECT_EQ(right, Many({c.right}));
    }
}

// Vectors shorter than 1e-5 are divided by that instead of by their length, so they fade towards
// zero without a division by zero: 1e-6 becomes 0.1.
TEST_P(ArrayKernels, PlaneVectors)
{
    Doubles values = Many<double>({3, 4, 0, 0, 1e-6, 0, 3e-6, -4e-6, 0, -2});
    kernels.normalizePlaneVectors(values.data(), values.data(), 5 * Repeats);
    const Doubles expected = Many<double>({0.6, 0.8, 0, 0, 0.1, 0, 0.3, -0.4, 0, -1});
    for (size_t i = 0; i < values.size(); ++i)
        ASSERT_DOUBLE_EQ(values[i], expected[i]) << i;

    values = Many<double>({1, 0, 0, 2, -3, 4});
    // Turns (x, y) into (-y, x). The sign bit is checked apart, since the comparison takes -0 for
    // 0.
    kernels.perpendicularPlaneVectors(values.data(), values.data(), 3 * Repeats);
    EXPECT_EQ(values, Many<double>({0, 1, -2, 0, -4, -3}));
    EXPECT_TRUE(std::signbit(values[0]));
}
