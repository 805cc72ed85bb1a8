#pragma once
#include <cmath>

namespace qelt
{

inline constexpr double nepersPerDecibel = 0.1151292546497023;      // ln (10) / 20
inline constexpr double decibelsPerNeper = 8.685889638065035;       // 20 / ln (10)

inline double decibelsToGain (double decibels)      { return std::exp (decibels * nepersPerDecibel); }

/** Gives minus infinity for a gain of 0, and NaN for a negative gain. */
inline double gainToDecibels (double gain)          { return std::log (gain) * decibelsPerNeper; }

} // namespace qelt
