/*
 * Checks the fits and slopes against values found another way: Bézier points mixed from the
 * parameter t, a stretched quartic written out, and a table of slopes at x = 2.
 */
#include "dsp/curve.h"

#include <cmath>
#include <gtest/gtest.h>

TEST(Curves, BezierWithItsControlPointHalfwayIsAPlainQuadratic)
{
    // std::get throws unless the fit chose a plain quadratic, so the choice is tested too.
    const auto curve = std::get<ZQuadraticCurve>(ZQuadraticSegment::Fit({0, 0}, {0.5, 0.6}, {1, 1}).GetRecord());
    EXPECT_NEAR(curve.c2, -0.2, 1e-15);
    EXPECT_NEAR(curve.c1, 1.2, 1e-15);
    EXPECT_EQ(curve.c0, 0);
}

TEST(Curves, BezierFollowsItsParameter)
{
    // The bend is 6 - 2 * control: 0 for the control 3, which gives a plain quadratic, and 1.4 for
    // 2.3, which gives the root form.
    for (const double control : {2.0, 2.3, 3.0, 3.8, 4.0}) {
        const ZCurveFunction curve = ZQuadraticSegment::Fit({2, 1}, {control, -3}, {4, 5});
        for (const double t : {0.0, 0.3, 0.5, 1.0}) {
            const auto mix
                = [t](double a, double b, double c) { return (1 - t) * (1 - t) * a + 2 * t * (1 - t) * b + t * t * c; };
            EXPECT_NEAR(curve.Evaluate(mix(2, control, 4)), mix(1, -3, 5), 1e-12) << control << ' ' << t;
        }
    }
}

TEST(Curves, QuarticIsStretchedBetweenTwoPoints)
{
    const ZCurveFunction curve = ZQuarticSegment::Fit({.c4 = 1, .c3 = 2, .c2 = 3, .c1 = 4, .c0 = 5}, {2, 1}, {4, 5});
    EXPECT_DOUBLE_EQ(curve.Evaluate(3), 1 + 4 * (1 / 16.0 + 2 / 8.0 + 3 / 4.0 + 4 / 2.0 + 5));
    // Both points lie at x = 2. The width counts as 1e-5, so a rise of 1 gives the slope 1e5.
    EXPECT_DOUBLE_EQ(ZQuarticSegment::Fit({.c1 = 1}, {2, 0}, {2, 1}).c1, 1e5);
}

TEST(Curves, Slopes)
{
    const struct {
        ZCurveFunction curve;
        // A difference quotient multiplies rounding errors by 1e10: 1e-16 grows to 1e-6. The last
        // two cases need a tolerance for that.
        double left, right, tolerance;
    } cases[] = {
        {ZConstantCurve{3}, 0, 0, 0},
        {ZLinearCurve{1, 3}, 3, 3, 0},
        {ZQuadraticCurve{1, 2, 3}, 6, 6, 0},
        {ZCubicCurve{1, 2, 3, 4}, 23, 23, 0},
        {ZQuarticCurve{1, 1, 2, 3, 4, 5}, 184, 184, 0},
        {ZSplitQuarticCurve{{.c1 = 1}, {.c1 = -1}, 2}, 1, -1, 0},
        {ZStairsCurve{0, 1, 0, 1}, 0, 0, 0},
        {ZSquareCurve{0, 1, 0, 1}, 0, 0, 0},
        {ZTriangleCurve{0, 0.25, 0, 1}, 0.5, -0.5, 1e-4},
        {ZGaussianCurve{-1, 1, 1}, -2 / std::exp(1), -2 / std::exp(1), 1e-4},
    };
    for (const auto& c : cases) {
        EXPECT_NEAR(c.curve.GetLeftSlope(2), c.left, c.tolerance) << &c - cases;
        EXPECT_NEAR(c.curve.GetRightSlope(2), c.right, c.tolerance) << &c - cases;
    }
}
