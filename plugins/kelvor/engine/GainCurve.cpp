#include "kelvor/engine/GainCurve.h"
#include "kelvor/engine/GainCurveTable.h"
#include <algorithm>
#include <cmath>

namespace qelt
{

// Halves the range until it is small enough; the function has a different sign at either end.
template <typename Function>
static double findZero (double low, double high, double tolerance, Function&& function)
{
    const bool positiveAtHigh = function (high) > 0.0;

    while (high - low > tolerance)
    {
        const auto middle = (low + high) / 2.0;
        ((function (middle) > 0.0) == positiveAtHigh ? high : low) = middle;
    }

    return (low + high) / 2.0;
}

void GainComputer::setup (double threshold, double knee, double ratio, bool kneeRule)
{
    // 4.1 may arrive as a little less.
    const auto tenths = int (std::clamp (ratio, 1.0, 10.9) * 10.0 + 1.0e-6);
    inverseRatio = 10.0 / tenths;
    row = gainCurveTable[std::clamp (tenths - 11, 0, 98)];

    if (tenths == 10)
        return;

    scale = threshold * std::pow (1.0 / threshold, inverseRatio);

    const auto halfWidth = (1.0 - 0.95 * knee) * threshold;
    kneeEnd = threshold + halfWidth;
    kneeStart = 0.0;

    if (kneeRule)
    {
        const auto r = tenths / 10.0;
        const auto w = std::pow (3.0 * r / (4.0 * r - 1.0), 1.0 / (inverseRatio - 1.0));
        kneeStart = std::max (0.0, threshold - halfWidth / (w - 1.0));
    }

    // The knee leaves the unity line smoothly and meets the power law with its level and slope.
    const auto width = kneeEnd - kneeStart;
    const auto endLevel = scale * evaluate (kneeEnd);
    const auto endSlope = inverseRatio * (endLevel / kneeEnd) * width;
    k3 = -(3.0 * width - 4.0 * (endLevel - kneeStart) + endSlope) / (width * width * width);
    k4 = (2.0 * width - 3.0 * (endLevel - kneeStart) + endSlope) / (width * width * width * width);

    // So does the tail with the polynomial, which runs away above it.
    crossover = findCrossover();
    const auto level = scale * evaluate (crossover);
    const auto v = std::sqrt (level * (1.0 - inverseRatio)) / crossover;
    tailGain = level / crossover - v;
    tailOffset = 1.0 / v - crossover;

    // With a negative gain the tail's output would fall again, down to silence.
    loudest = tailGain < 0.0 ? std::sqrt (-tailOffset / tailGain) - tailOffset : HUGE_VAL;
    highestOutput = loudest * (1.0 / (loudest + tailOffset) + tailGain);
}

// The last place where the polynomial meets the power law.
double GainComputer::findCrossover() const
{
    const auto getDifference = [this] (double x)
    {
        return scale * inverseRatio * (evaluate (x) / x - std::pow (x, inverseRatio - 1.0));
    };

    const auto high = row[9];
    const auto atHigh = getDifference (high);
    auto low = high - 0.1;

    while (getDifference (low) * atHigh >= 0.0)
        low -= 0.1;

    return findZero (low, high, 1.0e-7, getDifference);
}

//==================================================================================================
void AnalyticCurve::setup (double newThreshold, double knee, double ratio)
{
    threshold = newThreshold;
    logThreshold = std::log (threshold);
    exponent = 1.0 - ratio;

    if (exponent == 0.0)
        return;

    widthToStart = 1.0 / (std::pow (3.0 / (ratio + 2.0), 1.0 / exponent) - 1.0);

    GainComputer forward;
    forward.setup (threshold, knee, ratio, true);
    const auto wantedGain = forward.getGain (threshold);
    const auto outputLevel = wantedGain * threshold;

    const auto getError = [&] (double halfWidth)
    {
        placeKnee (halfWidth);
        return getGain (outputLevel) - wantedGain;
    };

    const auto narrowest = 0.01 * threshold;

    if (getError (narrowest) > 0.0)
        placeKnee (findZero (narrowest, threshold, 1.0e-5 * threshold, getError));
}

void AnalyticCurve::placeKnee (double halfWidth)
{
    kneeEnd = threshold + halfWidth;
    kneeStart = std::max (0.0, threshold - halfWidth * widthToStart);

    const auto width = kneeEnd - kneeStart;
    const auto endGain = std::pow (kneeEnd / threshold, exponent);
    const auto endSlope = (1.0 + exponent) * endGain * width;
    k3 = -(3.0 * width - 4.0 * (endGain * kneeEnd - kneeStart) + endSlope) / (width * width * width);
    k4 = (2.0 * width - 3.0 * (endGain * kneeEnd - kneeStart) + endSlope) / (width * width * width * width);
}

AnalyticCurve::Point AnalyticCurve::getPoint (double y) const
{
    if (y <= kneeStart || exponent == 0.0)
        return { 1.0, 0.0 };

    // Each sample waits for the one before it: this division can run beside the rest.
    const auto inverse = 1.0 / y;

    if (y < kneeEnd)
    {
        const auto b = y - kneeStart, b2 = b * b;
        const auto reduction = (k3 + k4 * b) * b2 * b * inverse;
        return { 1.0 + reduction, ((3.0 * k3 + 4.0 * k4 * b) * b2 - reduction) * inverse };
    }

    const auto gain = std::exp (exponent * (std::log (y) - logThreshold));      // quicker than pow
    return { gain, exponent * inverse * gain };
}

} // namespace qelt
