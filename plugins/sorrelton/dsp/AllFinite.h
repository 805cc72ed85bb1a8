#pragma once

#include <cmath>
#include <limits>

namespace sorrelton
{

/** False if a NaN or an infinity is among the samples. */
template <typename Sample>
bool allFinite (const Sample* samples, int count)
{
    bool finite = true;

    for (int i = 0; i < count; ++i)
        finite &= std::abs (samples[i]) <= std::numeric_limits<Sample>::max();

    return finite;
}

} // namespace sorrelton
