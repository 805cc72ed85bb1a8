/*
 * Designs half-band filters and uses them to double or halve a sample rate. HalfBandTaps windows a
 * sampled sine quotient, scales it to a sum of 1 and splits it into the centre tap and the taps at
 * odd distances from it. The converters share that split: one phase is a delayed sample times the
 * centre tap, the other a convolution over a SampleHistory, which carries the signal from call to
 * call.
 */
#include "kelvor/engine/HalfBand.h"
#include <cmath>
#include <numeric>
#include <numbers>

namespace qelt
{

HalfBandTaps::HalfBandTaps (int length)
{
    constexpr double window[] = { 0.2712203605850388, -0.4334446123274422, 0.2180041228929303, -0.06578534329560609,
                                  0.01076186730534183, -0.0007700127105808265, 1.368088305992921e-05 };
    constexpr auto pi = std::numbers::pi;

    std::vector<double> taps;

    for (int i = 0; i < length; ++i)
    {
        const auto fromCentre = i - (length - 1) / 2;
        auto tap = fromCentre == 0 ? 1.0
                 : fromCentre % 2 == 0 ? 0.0
                 : std::sin (pi * fromCentre / 2.0) / (pi * fromCentre / 2.0);

        auto weight = 0.0;
        for (int term = 0; term < 7; ++term)
            weight += window[term] * std::cos (2.0 * pi * term * i / (length - 1));

        taps.push_back (tap * weight);
    }

    const auto sum = std::accumulate (taps.begin(), taps.end(), 0.0);
    const auto middle = length >> 1;
    centre = taps[std::size_t (middle)] / sum;

    // Starts at the first index whose distance from the centre is odd. For 345 taps the middle is
    // 172, so i runs from 1 to 343 and gives 172 taps; for 51 it is 25, so i runs from 0 to 50 and
    // gives 26.
    for (int i = 1 - middle % 2; i < length; i += 2)
        branch.push_back (taps[std::size_t (i)] / sum);
}

// Runs the branch taps over the history. The taps are symmetric, so it doesn't matter that the history starts with the
// oldest sample.
template <typename T>
static void filter (const std::vector<double>& taps, const T* run, T* output, int count)
{
    // An S_Sample is read as adjacent doubles, so the length counts doubles, not frames.
    convolve (taps.data(), int (taps.size()), reinterpret_cast<const double*> (run), laneCount<T>,
              reinterpret_cast<double*> (output), count * laneCount<T>);
}

//==================================================================================================
template <typename T>
HalfBandUp<T>::HalfBandUp (const HalfBandTaps& halfBand)
    : branch (halfBand.branch), centre (halfBand.centre * 2.0), history (int (branch.size()) - 1)
{
    // Every other sample that goes into the filter is 0, so all taps count twice.
    for (auto& tap : branch)
        tap *= 2.0;
}

template <typename T>
void HalfBandUp<T>::process (const T* input, T* output, int count)
{
    const auto* run = history.append (input, count);
    // Lines the delay up with the middle of the branch. With 172 taps the offset is 171 - 86 = 85,
    // so the sample is 86 inputs old, or 172 outputs.
    const auto* delayed = run + (branch.size() - 1 - branch.size() / 2);

    alignas (64) T between[64];
    filter (branch, run, between, count);

    for (int i = 0; i < count; ++i)
    {
        output[2 * i] = centre * delayed[i];
        output[2 * i + 1] = between[i];
    }
}

//==================================================================================================
template <typename T>
HalfBandDown<T>::HalfBandDown (const HalfBandTaps& halfBand)
    : branch (halfBand.branch), centre (halfBand.centre),
      centreHistory ((int (branch.size()) + 1) / 2 - 1), branchHistory (int (branch.size()) - 1)
{
}

template <typename T>
void HalfBandDown<T>::reset()
{
    centreHistory.reset();
    branchHistory.reset();
}

template <typename T>
void HalfBandDown<T>::process (const T* input, T* output, int count)
{
    // Even samples meet the centre tap, odd ones the branch. With 172 branch taps the delay is 85
    // pairs, 170 samples. Together with the 172 of HalfBandUp that makes 342, or 171 at the lower
    // rate.
    const auto* delayed = centreHistory.append (input, count, 2);
    const auto* run = branchHistory.append (input + 1, count, 2);

    filter (branch, run, output, count);

    for (int i = 0; i < count; ++i)
        output[i] += centre * delayed[i];
}

template class HalfBandUp<double>;
template class HalfBandUp<S_Sample>;
template class HalfBandDown<double>;
template class HalfBandDown<S_Sample>;

} // namespace qelt
