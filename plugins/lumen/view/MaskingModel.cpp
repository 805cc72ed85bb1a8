/*
 * Estimates for each band the power below which other sound masks it. setFrequencies prepares what
 * depends on the bands alone, and must come before computeThreshold. That spreads the power over
 * neighbouring bands, lowers the result by an offset in dB and keeps it at or above the threshold
 * in quiet. The buffers for the midranges are members, so one object can't serve two threads at
 * once.
 */
#include "lumen/view/MaskingModel.h"
#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>

namespace qelt::lumen
{

static double fromDecibels (double level)       { return std::exp (level * (M_LN10 / 10.0)); }
static double square (double x)                 { return x * x; }

static double barkOf (double frequency)
{
    const double kHz = frequency / 1000.0;
    return 13.0 * std::atan (0.76 * kHz) + 3.5 * std::atan (square (kHz) / 56.25);
}

// Takes the source's Bark value minus that of the band reached. The level is 0 dB at no distance
// and falls more steeply towards lower bands: one Bark below the source it is about -51 dB, one
// Bark above about -17 dB.
static double spreadingWeight (double barks)
{
    const double v = (barks >= 0.0 ? -3.0 : 1.5) * barks + 0.474;
    const double level = 15.811389 + 7.5 * v - 17.5 * std::sqrt (1.0 + v * v);
    return level < -100.0 ? 0.0 : fromDecibels (level);
}

static double getPowerInQuiet (double frequency)
{
    static constexpr double fullScaleDbSpl = 137.427;
    // The first term grows without limit towards 0 Hz, so the frequency is kept from getting
    // there.
    const double kHz = std::clamp (frequency / 1000.0, 0.005, 24.0);

    return fromDecibels (3.64 * std::pow (kHz, -0.8) - 6.8 * std::exp (-0.6 * square (kHz - 3.4))
                         + 6.0 * std::exp (-0.15 * square (kHz - 8.7)) + 0.0006 * std::pow (kHz, 4.0) - fullScaleDbSpl);
}

void AuditoryMaskingModel::setFrequencies (const std::vector<double>& frequencies)
{
    static constexpr double barksReachedBelow = 3.678, barksReachedAbove = 3.354;
    static constexpr std::array offsetsByBark { 24.5, 24.5, 20.0, 20.0, 20.0, 18.0, 12.0, 6.0, 3.0, 3.0, 0.0 };

    // Makes repeated calls with the same bands cheap.
    if (frequencies == grid)
        return;

    grid = frequencies;
    bands.clear();
    std::vector<double> barks (grid.size());
    std::ranges::transform (grid, barks.begin(), barkOf);

    for (size_t i = 0; i < grid.size(); ++i)
    {
        // The binary searches rely on rising frequencies. At both limits the spreading weight is
        // already 0, so nothing is cut off.
        const auto first = std::ranges::lower_bound (barks, barks[i] - barksReachedBelow);
        // Holds the Bark values of the bands reached until the next loop turns them into weights.
        std::vector<double> weights (first, std::ranges::upper_bound (barks, barks[i] + barksReachedAbove));

        for (auto& weight : weights)
            weight = spreadingWeight (barks[i] - weight);

        // Never 0, because the band itself has a weight of about 1. Dividing by it lets spreading
        // keep the total power, also at the ends of the grid.
        const double total = std::accumulate (weights.begin(), weights.end(), 0.0);

        for (auto& weight : weights)
            weight /= total;

        // The offset goes by whole Barks, and the last entry serves all above: 1000 Hz is at 8.51
        // Bark and gets 3 dB.
        bands.push_back ({ size_t (first - barks.begin()), std::move (weights),
                           offsetsByBark[std::min (size_t (barks[i]), offsetsByBark.size() - 1)],
                           getPowerInQuiet (grid[i]) });
    }
}

void AuditoryMaskingModel::spread (const std::vector<double>& power, std::vector<double>& result) const
{
    // The result is cleared first and so must be another vector than the power.
    result.assign (bands.size(), 0.0);

    for (size_t i = 0; i < bands.size(); ++i)
    {
        const double source = power[i];
        auto* reached = &result[bands[i].firstReached];

        for (const double weight : bands[i].weights)
            *reached++ += weight * source;
    }
}

/** Half way between the lowest and the highest of the seven bands around each one. */
static void midrangeFilter (const std::vector<double>& power, std::vector<double>& result)
{
    const auto size = std::ssize (power), width = std::min<std::ptrdiff_t> (7, size);
    result.resize (power.size());

    for (std::ptrdiff_t i = 0; i < size; ++i)
    {
        // At the ends the window is moved inwards, not shortened: band 0 looks at bands 0 to 6.
        const auto first = power.begin() + std::clamp<std::ptrdiff_t> (i - 3, 0, size - width);
        const auto [lowest, highest] = std::minmax_element (first, first + width);
        result[size_t (i)] = (*lowest + *highest) / 2.0;
    }
}

void AuditoryMaskingModel::computeThreshold (const std::vector<double>& power, std::vector<double>& threshold)
{
    static constexpr double noiseOffsetDb = 6.0, toneOffsetDb = 29.0;

    spread (power, threshold);
    midrangeFilter (power, midranges);
    spread (midranges, spreadMidranges);

    for (size_t i = 0; i < bands.size(); ++i)
    {
        // Where no power has arrived, 1.0 avoids 0 / 0. A ratio of 1 gives a tonality of 0 and 6
        // dB; 0.01 gives 0.567 and about 19 dB; 0.001 gives 1 and 29 dB.
        const double ratio = threshold[i] != 0.0 ? std::max (1.0e-6, spreadMidranges[i] / threshold[i]) : 1.0;
        const double tonality = std::clamp (-0.299 - 0.433 * std::log10 (ratio), 0.0, 1.0);
        const double offset = std::max (std::lerp (noiseOffsetDb, toneOffsetDb, tonality), bands[i].leastOffsetDb);
        threshold[i] = std::max (threshold[i] * fromDecibels (-offset), bands[i].powerInQuiet);
    }
}

} // namespace qelt::lumen
