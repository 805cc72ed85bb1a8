#pragma once

#include <algorithm>
#include <cmath>

/** Maps measured values to the needle's position. The dial's marks are drawn with the same functions. */
namespace bramblet
{

/** From a reading of a meter to the needle's place between 0, far left, and 1, far right. */
inline double toNeedlePosition (double reading)
{
    if (reading < 0.216)
        reading = reading * 0.63 + 0.083;

    if (reading > 0.666667)
        reading = reading * 0.96 + 0.02666668;

    return std::clamp (reading, 0.108, 0.94);
}

/** The position for a steady tone, in dB above a sine of -18 dBFS RMS. A rectified sine's mean is 0.9 of its RMS. */
inline double toNeedlePositionOfLevel (double vu)
{
    return toNeedlePosition (0.9003 * std::pow (10.0, vu / 20.0));
}

/** What the meter of gain reduction reads for the compressor's gain: 0.65 while nothing is reduced. */
inline double toGrReading (double gain)
{
    return 0.65 * std::min (1.0, gain);
}

/** The position for a steady gain reduction in dB. */
inline double toNeedlePositionOfReduction (double decibels)
{
    return toNeedlePosition (toGrReading (std::pow (10.0, decibels / -20.0)));
}

} // namespace bramblet
