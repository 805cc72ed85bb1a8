/*
 * Runs the curve kernels of one instruction-set table at a time, through FillCurve for evenly
 * spaced positions and TransformCurve for given ones. Known values come first, then agreement
 * between the two ways, then effects of rounding, of the step and of an element's place in the
 * array. Lengths such as 5, 23 and 131 leave a remainder, so one call covers vectors as well as
 * the single elements after them. Where fused multiply-add changes a result, the expectation
 * depends on Fuses().
 */
#include "dsp/kernels/testing/example_curves.h"
#include "dsp/kernels/testing/variants.h"

#include <cmath>
#include <numbers>

Z_VARIANT_SUITE(CurveKernels);

TEST_P(CurveKernels, Values)
{
    const auto check = [&](const auto& curve, double x, double expected) {
        SCOPED_TRACE(testing::Message() << typeid(curve).name() << " at " << x);
        const auto checkIn = [&]<class Value>(Value tolerance) {
            // The outputs start at zero, which a Gaussian needs because it adds to what is there.
            std::vector<Value> in(23, Value(x)), transformed(23), filled(23);
            kernels.TransformCurve(curve, transformed.data(), in.data(), 23);
            kernels.FillCurve(curve, filled.data(), x, 0, 23);
            for (int i = 0; i < 23; ++i) {
                ASSERT_NEAR(transformed[i], expected, tolerance);
                ASSERT_NEAR(filled[i], expected, tolerance);
            }
        };
        checkIn(1e-6f);
        checkIn(1e-14);
    };
    check(ZConstantCurve{3}, 2, 3);
    check(ZLinearCurve{1, 3}, 2, 7);
    check(ZQuadraticCurve{1, 2, 3}, 0.1, 3.21);
    // The quadratic is taken at 1 + 2 sqrt(3 + 4x): x = 1.5 gives 1 + 2 * 3 = 7, then 49 + 14 + 3
    // = 66. A negative or NaN argument of the root counts as 0, which leaves 1 + 2 + 3 = 6.
    check(ZRootQuadraticCurve{{1, 2, 3}, 1, 2, 3, 4}, 1.5, 66);
    check(ZRootQuadraticCurve{{1, 2, 3}, 1, 2, 3, 4}, -1, 6);
    check(ZRootQuadraticCurve{{1, 2, 3}, 1, 2, 3, 4}, NaN, 6);
    check(ZCubicCurve{1, 2, 3, 4}, 3, 58);
    // The first number is added to x and the highest power follows: 2 + 1 = 3 gives 81 + 54 + 27 +
    // 12 + 5 = 179.
    constexpr ZQuarticCurve quartic{1, 1, 2, 3, 4, 5};
    check(quartic, 2, 179);
    check(ZSplitQuarticCurve{quartic, {.c0 = 7}, 2.5}, 2, 179);
    // The split position itself belongs to the second piece.
    check(ZSplitQuarticCurve{{.c0 = 7}, quartic, 2}, 2, 179);
    constexpr ZPowerShapeCurve power{-1, 0.25, 2, 3, 2, 3};
    check(power, 1, 2);
    // (3 - 1) * 0.25 = 0.5, then 1 - 0.5² = 0.75 and 0.75³ = 27/64. From x = 5 on the scaled
    // position stays at 1.
    check(power, 3, 2 + 3 * (1 - 27 / 64.0));
    check(power, 5, 5);
    check(power, 6, 5);
    check(ZPowerShapeCurve{0, 1, 2, 3, 1, 1}, 0.25, 2.75);
    check(ZSplitPowerShapeCurve{power, {-3, 1, 7, 1, 1, 1}, 3}, 1, 2);
    check(ZSplitPowerShapeCurve{power, {-3, 1, 7, 1, 1, 1}, 3}, 3, 7);
    check(ZStairsCurve{0, 1, 0, 1}, -0.5, 0);
    check(ZStairsCurve{0, 1, 0, 1}, -1.5, -1);
    check(ZStairsCurve{0, 1, 0, 1}, 2.9, 2);
    // Stairs truncate to a 32-bit integer, so -0.5 gives 0. The x86 conversion turns NaN and
    // numbers that don't fit into the lowest integer, which is even and so gives a square curve
    // its first value.
    check(ZStairsCurve{0, 1, 0, 1}, NaN, -2147483648.0);
    check(ZStairsCurve{1, 2, 3, 4}, 2.9, 15);
    check(ZStairsCurve{0, 1, 0, 1}, 1e10, -2147483648.0);
    check(ZSquareCurve{0, 1, 5, 6}, -1.5, 6);
    check(ZSquareCurve{0, 1, 5, 6}, -0.5, 5);
    check(ZSquareCurve{0, 1, 5, 6}, 1e10 + 1, 5);
    check(ZSquareCurve{1, 2, 5, 6}, 2.1, 5);
    check(ZSquareCurve{0, 1, 5, 6}, NaN, 5);
    check(ZSawtoothCurve{1, 2, 3, 4}, 2, 3);
    check(ZSawtoothCurve{1, 2, 3, 4}, 0.875, 6);
    check(ZTriangleCurve{1, 2, 3, 4}, 1.5, 3);
    check(ZTriangleCurve{1, 2, 3, 4}, 1.25, 7);
    check(ZTriangleCurve{1, 2, 3, 4}, 0.875, 5);
    check(ZSineCurve{1, std::numbers::pi, 3, 2}, 1, 1);
    check(ZSineCurve{1, std::numbers::pi / 3, 3, 2}, 3, 4);
    check(ZSineCurve{1, std::numbers::pi, 3, 2}, 2, 5);
    check(ZGaussianCurve{-1, 0.5, 2}, 1, 2);
    check(ZGaussianCurve{-1, 0.5, 2}, 100, 0);
    check(ZGaussianCurve{-1, 0.5, 2}, 3, 2 / std::numbers::e);
}

TEST_P(CurveKernels, AFillIsTheTransformOfItsPositions)
{
    ForEachExampleCurve([&](const char* name, const auto& curve) {
        const auto check = [&]<class Value>(Value tolerance) {
            std::vector<Value> positions(131), filled(131, 1), transformed(131, 1);
            // Multiples of 1/128 are exact in float here, so the positions carry no rounding error
            // of their own.
            std::ranges::generate(positions, [x = 0.0]() mutable { return Value(x += 1 / 128.0); });
            kernels.FillCurve(curve, filled.data(), 1 / 128.0, 1 / 128.0, 131);
            kernels.TransformCurve(curve, transformed.data(), positions.data(), 131);
            for (int i = 0; i < 131; ++i)
                ASSERT_NEAR(filled[i], transformed[i], tolerance) << name << ' ' << i;
        };
        check(1e-6f);
        check(1e-14);
    });
}

TEST_P(CurveKernels, OnlySingleElementsAreFused)
{
    // Three stairs of a third: exactly 1 only when the product is rounded.
    Floats floats(23, 3);
    kernels.TransformCurve(ZStairsCurve{0, 1, -1, 1 / 3.0}, floats.data(), floats.data(), 23);
    // Floats 0 to 19 go through vectors, 20 to 22 singly. Three times the float nearest 1/3 is 1 +
    // 2^-25: a separate multiplication rounds that to 1, a fused one keeps the rest. In double the
    // product is 1 - 2^-54, and only element 22 stands alone.
    EXPECT_EQ(floats[19], 0);
    EXPECT_EQ(floats[20], Fuses() ? 0x1p-25f : 0);
    Doubles doubles(23, 3);
    kernels.TransformCurve(ZStairsCurve{0, 1, -1, 1 / 3.0}, doubles.data(), doubles.data(), 23);
    EXPECT_EQ(doubles[21], 0);
    EXPECT_EQ(doubles[22], Fuses() ? -0x1p-54 : 0);
}

TEST_P(CurveKernels, AFloatQuadraticIsComputedInFloatAndACubicInDouble)
{
    float value;
    // In float the start rounds to 2^24, so the half is lost before the subtraction.
    kernels.FillCurve(ZQuadraticCurve{0, 1, -0x1p24}, &value, 0x1p24 + 0.5, 0, 1);
    EXPECT_EQ(value, 0);
    kernels.FillCurve(ZCubicCurve{0, 0, 1, -0x1p24}, &value, 0x1p24 + 0.5, 0, 1);
    EXPECT_EQ(value, 0.5);
}

TEST_P(CurveKernels, ALineIsFilledByARunningSum)
{
    double values[11];
    kernels.FillCurve(ZLinearCurve{0, 0.1}, values, 0, 1, 11);
    // Ten additions of 0.1 end just short of 1, where the product 10 * 0.1 would give 1.
    EXPECT_EQ(values[10], 0.9999999999999999);
}

TEST_P(CurveKernels, InVectorsAHugeAngleGivesTheCentre)
{
    Doubles values(5, 2e9);
    kernels.TransformCurve(ZSineCurve{0, 1, 3, 2}, values.data(), values.data(), 5);
    EXPECT_NEAR(values[4], 3 - 2 * std::cos(2e9), 1e-6);
    EXPECT_EQ(values[3], Fuses() ? 3 : values[4]);
}

TEST_P(CurveKernels, GaussiansAdd)
{
    Floats values(5, 1);
    kernels.FillCurve(ZGaussianCurve{0, 0, 2}, values.data(), 0, 1, 5);
    // The factor 0 makes the position irrelevant, so each call adds 2: 1 + 2 + 2 = 5.
    kernels.TransformCurve(ZGaussianCurve{0, 0, 2}, values.data(), values.data(), 5);
    EXPECT_EQ(values, Floats(5, 5));
}

TEST_P(CurveKernels, ATinyStepStandsStillForStairsSinesAndPowerShapes)
{
    double values[5];
    // If the step counted, element 4 would be at 1e10 * 2.4e-10 = 2.4, on stair 2. The sawtooth at
    // the end does move, to 0.24.
    kernels.FillCurve(ZStairsCurve{0, 1e10, 0, 1}, values, 0, 6e-11, 5);
    EXPECT_EQ(values[4], 0);
    kernels.FillCurve(ZSineCurve{0, 1e10, 3, 2}, values, 0, 6e-11, 5);
    EXPECT_EQ(values[4], 1);
    kernels.FillCurve(ZPowerShapeCurve{0, 1e9, 2, 3, 1, 1}, values, 0, 6e-11, 5);
    EXPECT_EQ(values[4], 2);
    kernels.FillCurve(ZSawtoothCurve{0, 1e9, 0, 1}, values, 0, 6e-11, 5);
    EXPECT_DOUBLE_EQ(values[4], 0.24);
}

TEST_P(CurveKernels, TwoPiecesShareAFill)
{
    // The split is at 1. With step 1e-12 it is 1e12 elements away, more than an int32_t can count;
    // with 0 or -1 from 0 it is never reached.
    const struct {
        double start, step;
        Floats expected;
    } cases[] = {
        {0, 0.4, {1, 1, 1, 2}},
        {1, 1, {2, 2, 2, 2}},
        {0, 0.1, {1, 1, 1, 1}},
        {0, 1e-12, {1, 1, 1, 1}},
        {0, 0, {1, 1, 1, 1}},
        {0, -1, {1, 1, 1, 1}},
        {2, 0, {2, 2, 2, 2}},
    };
    for (const auto& c : cases) {
        Floats out(4);
        kernels.FillCurve(ZSplitQuarticCurve{{.c0 = 1}, {.c0 = 2}, 1}, out.data(), c.start, c.step, 4);
        EXPECT_EQ(out, c.expected) << &c - cases;
    }

    // Here start + 816 step is a hair below the split.
    Doubles out(900);
    // The second piece raises x - 0.165 to the power 1.5, which is NaN even a hair below zero. So
    // the place where the pieces change must agree with the positions as computed.
    const ZSplitPowerShapeCurve curve{{0, 1 / 0.165, 0, 1, 1.5, 1}, {-0.165, 1, 1, 1, 1.5, 1}, 0.165};
    kernels.FillCurve(curve, out.data(), 0.034949999999999995, 0.000159375, 900);
    EXPECT_EQ(out[816], 1);
}

TEST_P(CurveKernels, BelowZeroAPowerShapeHasNoValue)
{
    Floats values(5, -1);
    kernels.TransformCurve(ZPowerShapeCurve{0, 1, 2, 3, 1.5, 1.5}, values.data(), values.data(), 5);
    // (-1)^1.5 is NaN and stays so in a vector, while the single element ends at the upper limit,
    // 2 + 3 = 5.
    EXPECT_TRUE(std::isnan(values[3]));
    EXPECT_EQ(values[4], 5);
}
