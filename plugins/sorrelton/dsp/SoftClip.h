#pragma once

#include "sorrelton/dsp/Stereo.h"

namespace sorrelton
{

/** A rational approximation of tanh: odd, and bounded near 1. */
template <typename Sample>
Sample softClip (Sample x)
{
    const Sample a = abs (x);
    const Sample numerator
        = (0.821226666969744 * a + 0.893229853513558) * x * x + 2.45550750702956 * a + 2.45550750702956;
    const Sample denominator = abs (x + 0.814642734961073 * x * a) * (x * x + 2.44506634652299) + 2.44506634652299;
    return numerator * x / denominator;
}

} // namespace sorrelton
