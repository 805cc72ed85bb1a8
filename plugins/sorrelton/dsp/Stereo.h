#pragma once

#include <cmath>
#include <emmintrin.h>

namespace sorrelton
{

/** A sample of the left and of the right channel, computed as one vector. The filters take it in place of a double.
    `x > 0.0 ? a : b` computes both a and b, and selects for each channel. */
using Stereo = double __attribute__ ((vector_size (16)));

using std::abs;
inline Stereo abs (Stereo x)        { return _mm_andnot_pd (_mm_set1_pd (-0.0), x); }
inline Stereo sqrt (Stereo x)       { return _mm_sqrt_pd (x); }

/** A NaN becomes the limit. */
inline Stereo min (Stereo x, double limit)      { return _mm_min_pd (x, _mm_set1_pd (limit)); }

/** A NaN stays one. */
inline Stereo clamp (Stereo x, double low, double high)
{
    return _mm_min_pd (_mm_set1_pd (high), _mm_max_pd (_mm_set1_pd (low), x));
}

inline Stereo leftOf (Stereo a, Stereo b)       { return _mm_unpacklo_pd (a, b); }

/** The sum of a's channels, and that of b's. */
inline Stereo sumsOf (Stereo a, Stereo b)       { return leftOf (a, b) + Stereo (_mm_unpackhi_pd (a, b)); }

} // namespace sorrelton
