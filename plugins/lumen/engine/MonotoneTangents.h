#pragma once
#include <vector>

namespace qelt
{

/** Gives every point of a curve a slope with which cubic pieces between the points never overshoot: monotone data stays
    monotone, turning points and flat stretches get 0. The x values increase strictly. A single point gets 0. */
void computeMonotoneTangents (const std::vector<double>& x, const std::vector<double>& y,
                              std::vector<double>& tangents);

} // namespace qelt
