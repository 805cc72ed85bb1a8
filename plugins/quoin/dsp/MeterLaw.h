#pragma once

#include <cmath>

/** Maps measured values to the marker's position, from 0 to 1. The scales are drawn with the same functions. */
namespace quoin
{

/** The right end of the scale of gain reduction. */
constexpr double noReductionReading = 0.635;

/** The position for a steady tone on both channels, in dB above a sine of -18 dBFS RMS. */
inline double toMarkerPositionOfLevel (double vu)        { return 0.9025 * std::pow (10.0, vu / 20.0); }

/** The position for a steady gain reduction in dB. */
inline double toMarkerPositionOfReduction (double dB)    { return noReductionReading * std::pow (10.0, dB / -20.0); }

} // namespace quoin
