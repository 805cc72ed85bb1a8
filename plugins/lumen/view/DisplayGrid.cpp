/*
 * Lays out the bands that plots are drawn on and brings curves of power onto them. The constructor
 * fixes centres, edges and widths; the other methods only read them. mapToDisplayBands reduces a
 * curve to one value per band, and smoothBands can then average such values over pitch.
 */
#include "lumen/view/DisplayGrid.h"
#include <algorithm>
#include <cmath>

namespace qelt::lumen
{

DisplayGrid::DisplayGrid (double lowestHz, double highestHz, double binWidthHz) : binWidth (binWidthHz)
{
    static constexpr int numLogPoints = 1024;
    const double logRange = std::log (highestHz / lowestHz), logStep = logRange / numLogPoints;

    // A bin is taken only while the next one is more than logStep away and not above highestHz, so
    // at least one logarithmic point is left to follow. From 20 to 20000 Hz with bins of 5 Hz,
    // logStep is 0.006746, which log1p (1 / k) exceeds up to k = 147: the bins end at 735 Hz.
    for (int k = 1; binWidth > 0.0 && (k + 1) * binWidth <= highestHz && std::log1p (1.0 / k) > logStep; ++k)
        if (k * binWidth >= lowestHz)
            centres.push_back (k * binWidth);

    // The points are spaced by logRange / 1023, so that the last one is highestHz. Counting with
    // the slightly smaller logStep puts the first of them above the last bin: after 735 Hz comes
    // point 535, at 741 Hz.
    const int firstLogPoint = centres.empty() ? 0 : int (std::ceil (std::log (centres.back() / lowestHz) / logStep));

    for (int i = firstLogPoint; i < numLogPoints; ++i)
        centres.push_back (lowestHz * std::exp (i * logRange / (numLogPoints - 1)));

    const auto last = size() - 1;
    // An outer edge is as far from its centre, in pitch, as the inner edge on the other side. This
    // needs two centres at least.
    edges.push_back (centres[0] * std::sqrt (centres[0] / centres[1]));

    for (size_t i = 0; i < last; ++i)
        edges.push_back (std::sqrt (centres[i] * centres[i + 1]));

    edges.push_back (centres[last] * std::sqrt (centres[last] / centres[last - 1]));

    for (size_t i = 0; i <= last; ++i)
        logWidths.push_back (std::log (edges[i + 1] / edges[i]));
}

void DisplayGrid::mapToDisplayBands (std::span<const double> frequencies, std::span<const double> powers,
                                     Reduction reduction, std::vector<double>& result) const
{
    const auto count = std::min (frequencies.size(), powers.size());
    // Cleared before the inputs are read, so the result must not be the vector behind either span.
    result.assign (size(), 0.0);

    if (count == 0)
        return;

    // A saved plot is on this grid already, with its frequencies rounded to floats.
    if (count <= size() && float (frequencies[0]) == float (centres[0])
         && float (frequencies[count - 1]) == float (centres[count - 1]))
    {
        std::copy_n (powers.begin(), count, result.begin());
        return;
    }

    const auto interpolate = [&] (size_t next, double frequency)
    {
        const double fraction = (frequency - frequencies[next - 1]) / (frequencies[next] - frequencies[next - 1]);
        return powers[next - 1] + fraction * (powers[next] - powers[next - 1]);
    };

    // The points from `first` to before `end` lie inside the band.
    for (size_t band = 0, first = 0; band < size(); ++band)
    {
        const double low = edges[band], high = edges[band + 1];

        while (first < count && frequencies[first] < low)
            ++first;

        auto end = first;

        while (end < count && frequencies[end] <= high)
            ++end;

        if (end == first)
        {
            // No point lies inside. The mean of a straight piece is its value half way in Hz,
            // hence not at the centre.
            if (first > 0 && first < count)
                result[band] = interpolate (first, reduction == Reduction::mean ? (low + high) / 2.0 : centres[band]);
        }
        else if (reduction == Reduction::maximum)
        {
            result[band] = std::ranges::max (powers.subspan (first, end - first));
        }
        else
        {
            // Trapezoids, cut off at the band's edges. Where the curve begins or ends inside the
            // band, the rest counts as 0, since the division is by the full width.
            double twiceArea = first > 0 ? (interpolate (first, low) + powers[first]) * (frequencies[first] - low)
                             : 0.0;

            for (auto i = first + 1; i < end; ++i)
                twiceArea += (powers[i - 1] + powers[i]) * (frequencies[i] - frequencies[i - 1]);

            if (end < count)
                twiceArea += (powers[end - 1] + interpolate (end, high)) * (high - frequencies[end - 1]);

            result[band] = twiceArea / (2.0 * (high - low));
        }

        // A point exactly on the edge belongs to both bands, so the next search starts at this
        // band's last point.
        first = std::max (first, end > 0 ? end - 1 : 0);
    }
}

void DisplayGrid::smoothBands (std::vector<double>& powers, const std::vector<double>& smoothingWidths) const
{
    struct Member { double weightedPower, width; };
    std::vector<Member> window;
    window.reserve (size());

    // Each pass averages a band with those before it, which shifts the curve; the second pass
    // shifts it back. With widths of 0.1 and a smoothing of 0.25, two bands fit: 4, 0, 0 becomes
    // 4, 2, 0 and then 3, 1, 0.
    for (const bool upwards : { true, false })
    {
        window.clear();
        double sum = 0.0, width = 0.0;

        for (size_t step = 0, oldest = 0; step < size(); ++step)
        {
            const auto i = upwards ? step : size() - 1 - step;

            if (smoothingWidths[i] <= logWidths[i])
                continue;

            window.push_back ({ logWidths[i] * powers[i], logWidths[i] });
            sum += window.back().weightedPower;
            width += logWidths[i];

            // The newest band always stays, so the width to divide by is never 0.
            for (; width > smoothingWidths[i] && oldest + 1 < window.size(); ++oldest)
            {
                // What rounding leaves of a loud band must not stay as a floor, or turn negative.
                sum -= window[oldest].weightedPower;
                sum = sum > 1.0e-19 ? sum : 0.0;
                width -= window[oldest].width;
            }

            powers[i] = sum / width;
        }
    }
}

} // namespace qelt::lumen
