#pragma once

#include <algorithm>
#include <cmath>

/** Where the meter's marker stands, from 0 to 1. The marks behind it stand where these put them. */
namespace quoin
{

/** For a steady tone on both channels, in dB above a sine of -18 dBFS RMS. */
inline double toMarkerPositionOfLevel (double vu)               { return 0.9025 * std::pow (10.0, vu / 20.0); }

/** For a steady gain reduction in dB. */
inline double toMarkerPositionOfReduction (double decibels)     { return 0.635 * std::pow (10.0, decibels / -20.0); }

} // namespace quoin
