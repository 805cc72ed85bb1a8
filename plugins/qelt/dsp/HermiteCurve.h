#pragma once
#include "qelt/dsp/Hermite.h"
#include <algorithm>
#include <cmath>
#include <vector>

namespace qelt
{

/** A curve of cubic pieces through knots. Segment k spans the knots k and k + 1. */
struct HermiteCurve
{
    /** The cubic of one segment, which goes on outside of it. 0 with fewer than two knots. */
    double evaluate (double x, std::size_t segment) const
    {
        if (xs.size() < 2)
            return 0.0;

        const auto k = std::min (segment, xs.size() - 2);
        return interpolateHermite (xs[k], ys[k], slopes[k], xs[k + 1], ys[k + 1], slopes[k + 1], x);
    }

    /** The last knot at or before x, or the first one. The search begins at a guess, so that a sweep along the curve
        takes linear time. */
    std::size_t findSegment (double x, std::size_t guess) const
    {
        while (guess > 0 && x < xs[guess])
            --guess;

        while (guess + 1 < xs.size() && x >= xs[guess + 1])
            ++guess;

        return guess;
    }

    /** The highest of the knots inside a window and of the curve at the window's ends. */
    double maxInRange (double centre, double halfWidth, std::size_t guess) const
    {
        const double low = centre - halfWidth, high = centre + halfWidth;
        const auto first = findSegment (low, guess), last = findSegment (high, guess);
        double result = std::max (evaluate (low, first), evaluate (high, last));

        for (auto k = first + 1; k <= last; ++k)
            result = std::max (result, ys[k]);

        return result;
    }

    /** The nearest knot at or after the one where the search starts; the later one of two that are equally near. */
    std::size_t nearestKnot (double x, std::size_t start) const
    {
        while (start + 1 < xs.size() && std::abs (x - xs[start + 1]) <= std::abs (x - xs[start]))
            ++start;

        return start;
    }

    /** Finds slopes for values at the knots. Beside a step that is over ten times as high as the one on the other side,
        the slope follows the lower one. */
    void computeSlopes (const std::vector<double>& values, std::vector<double>& result) const
    {
        result.assign (xs.size(), 0.0);

        if (xs.size() < 2)
            return;

        const auto last = xs.size() - 1;
        result[0] = (values[1] - values[0]) / (xs[1] - xs[0]);
        result[last] = (values[last] - values[last - 1]) / (xs[last] - xs[last - 1]);

        for (std::size_t i = 1; i < last; ++i)
        {
            const double before = values[i] - values[i - 1], after = values[i + 1] - values[i];
            const double rise = std::abs (before) > 10.0 * std::abs (after) ? after
                              : std::abs (after) > 10.0 * std::abs (before) ? before
                              : values[i + 1] - values[i - 1];
            result[i] = rise / (xs[i + 1] - xs[i - 1]);
        }
    }

    std::vector<double> xs, ys, slopes;     // of equal length; xs rises strictly
};

} // namespace qelt
