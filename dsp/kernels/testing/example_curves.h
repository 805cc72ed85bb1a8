/*
 * Hands a visitor hard-coded sample curves in turn, with a label for each. The curves have
 * different types, so the visitor needs a templated call operator or overloads. The plain quartic
 * and the plain power shape are reused as pieces of the split curves, which change over at x =
 * 0.4, inside the range that starts at 0.
 */
#pragma once
#include "dsp/kernels/curve_records.h"

// Calls visit(name, curve) with one curve of each kind. All have values from x = 0 on.
void ForEachExampleCurve(auto visit)
{
    constexpr ZQuarticCurve quartic{-0.3, 0.7, -1.1, 0.9, 0.2, 0.1};
    constexpr ZPowerShapeCurve power{0.01, 0.9, 0.1, 0.7, 1.7, 0.6};
    visit("constant", ZConstantCurve{0.3});
    visit("linear", ZLinearCurve{0.3, 0.7});
    visit("quadratic", ZQuadraticCurve{0.7, -0.3, 0.1});
    visit("root quadratic", ZRootQuadraticCurve{{0.7, -0.3, 0.1}, 0.2, 1.1, -0.1, 0.9});
    visit("cubic", ZCubicCurve{0.7, -1.1, 0.3, 0.1});
    visit("quartic", quartic);
    visit("split quartic", ZSplitQuarticCurve{quartic, {-0.4, -0.6, 0.3, 0.2, -0.9, 0.7}, 0.4});
    visit("power shape", power);
    visit("split power shape", ZSplitPowerShapeCurve{power, {-0.4, 1.3, 0.2, -0.6, 0.8, 1.4}, 0.4});
    visit("stairs", ZStairsCurve{0.1, 7.3, 0.2, 0.11});
    visit("square", ZSquareCurve{0.1, 7.3, 0.2, 0.9});
    visit("sawtooth", ZSawtoothCurve{0.1, 7.3, 0.2, 0.7});
    visit("triangle", ZTriangleCurve{0.1, 7.3, 0.2, 0.7});
    visit("sine", ZSineCurve{0.1, 17.3, 0.2, 0.7});
    visit("Gaussian", ZGaussianCurve{-0.4, 3.1, 0.7});
}
