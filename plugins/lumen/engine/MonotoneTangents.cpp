/*
 * Starts inner points with the mean of the two secants beside them, then walks the intervals from
 * left to right and shortens slopes that are too steep for a monotone cubic. Slopes only ever
 * shrink there, so an interval that is done stays within its limit.
 */
#include "lumen/engine/MonotoneTangents.h"
#include <cmath>

namespace qelt
{

void computeMonotoneTangents (const std::vector<double>& x, const std::vector<double>& y, std::vector<double>& tangents)
{
    const auto size = x.size();
    tangents.assign (size, 0.0);

    if (size < 2)
        return;

    std::vector<double> secants (size - 1);

    for (std::size_t i = 0; i + 1 < size; ++i)
        secants[i] = (y[i + 1] - y[i]) / (x[i + 1] - x[i]);

    tangents.front() = secants.front();
    tangents.back() = secants.back();

    for (std::size_t i = 1; i + 1 < size; ++i)
        if (! (secants[i - 1] * secants[i] < 0.0))
            tangents[i] = (secants[i - 1] + secants[i]) * 0.5;

    // Each interval sees what the one before it has left of their common tangent.
    for (std::size_t i = 0; i + 1 < size; ++i)
    {
        if (secants[i] == 0.0)
        {
            tangents[i] = tangents[i + 1] = 0.0;
            continue;
        }

        const auto a = tangents[i] / secants[i], b = tangents[i + 1] / secants[i];

        // Keeps the two slopes, as multiples of the secant, in a circle of radius 3: a = 1 and b =
        // 50 are both scaled by 3 / sqrt (2501).
        if (const auto square = a * a + b * b; square > 9.0)
        {
            const auto shorter = 3.0 / std::sqrt (square);
            tangents[i] *= shorter;
            tangents[i + 1] *= shorter;
        }
    }
}

} // namespace qelt
