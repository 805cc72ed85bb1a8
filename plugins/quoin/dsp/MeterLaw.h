#pragma once

#include <cmath>

/** Where the meter's marker stands, from 0 to 1. The marks behind it stand where these put them. */
namespace quoin
{

/** The right end of the scale of gain reduction. */
constexpr double noReductionReading = 0.635;

/** For a steady tone on both channels, in dB above a sine of -18 dBFS RMS. */
inline double toMarkerPositionOfLevel (double vu)        { return 0.9025 * std::pow (10.0, vu / 20.0); }

/** For a steady gain reduction in dB. */
inline double toMarkerPositionOfReduction (double dB)    { return noReductionReading * std::pow (10.0, dB / -20.0); }

} // namespace quoin
