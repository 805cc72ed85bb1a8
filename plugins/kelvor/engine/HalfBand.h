#pragma once
#include "qelt/dsp/Kernels.h"
#include "qelt/dsp/Lanes.h"
#include <algorithm>
#include <vector>

namespace qelt
{

/** A half-band low pass, linear in phase. Every other of its taps is 0 but for the one in the centre, so half of the
    input of a converter only needs a delay. */
struct HalfBandTaps
{
    /** 345 taps, or 51 for a signal that is oversampled already. */
    explicit HalfBandTaps (int length);

    std::vector<double> branch;     // the taps beside the centre that aren't 0
    double centre;
};

/** The latest input samples in one run, so that filters read plain arrays. */
template <typename T>
class SampleHistory
{
public:
    explicit SampleHistory (int samplesToKeep) : keep (samplesToKeep), end (keep), samples (std::size_t (keep + room + spare)) {}

    void reset()
    {
        std::fill (samples.begin(), samples.end(), T (0.0));
        end = keep;
    }

    /** Appends samples (at most 64), and returns the run of them with the kept ones in front. */
    const T* append (const T* input, int count, int step = 1)
    {
        if (end + count > keep + room)
        {
            std::copy (samples.begin() + (end - keep), samples.begin() + end, samples.begin());
            end = keep;
        }

        auto* run = samples.data() + (end - keep);

        for (int i = 0; i < count; ++i)
            samples[std::size_t (end + i)] = input[i * step];

        end += count;
        return run;
    }

private:
    static constexpr int room = 512;
    static constexpr int spare = 8;     // convolve reads whole vectors

    int keep, end;
    std::vector<T> samples;
};

/** Doubles the sample rate, or halves it, for one channel (T = double) or two (S_Sample). At most 64 samples of the
    lower rate a time. Arrays must go on to the next multiple of 8. */
template <typename T>
class HalfBandUp
{
public:
    explicit HalfBandUp (const HalfBandTaps& halfBand);

    void reset()    { history.reset(); }

    /** Input samples by count, output samples by twice the count. */
    void process (const T* input, T* output, int count);

private:
    std::vector<double> branch;
    double centre;
    SampleHistory<T> history;
};

template <typename T>
class HalfBandDown
{
public:
    explicit HalfBandDown (const HalfBandTaps& halfBand);

    void reset();

    /** Output samples by count, input samples by twice the count. */
    void process (const T* input, T* output, int count);

private:
    std::vector<double> branch;
    double centre;
    SampleHistory<T> centreHistory, branchHistory;
};

extern template class HalfBandUp<double>;
extern template class HalfBandUp<S_Sample>;
extern template class HalfBandDown<double>;
extern template class HalfBandDown<S_Sample>;

} // namespace qelt
