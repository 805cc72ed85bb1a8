#pragma once

namespace qelt
{

/** Evaluates at x the cubic through (x0, y0) and (x1, y1) with the given slopes. Outside of them it extrapolates. */
inline double interpolateHermite (double x0, double y0, double slope0, double x1, double y1, double slope1, double x)
{
    const auto t = x - x0, width = x1 - x0, rise = y1 - y0;
    const auto cubic = slope0 + slope1 - 2.0 * rise / width;
    return y0 + t * (slope0 + t / (width * width) * (cubic * t - (2.0 * slope0 + slope1) * width + 3.0 * rise));
}

} // namespace qelt
