#pragma once
#include "qelt/dsp/Kernels.h"
#include "qelt/dsp/Lanes.h"
#include <algorithm>
#include <vector>

namespace qelt
{

/** The taps of a linear-phase half-band low pass. Every second tap is 0, except the centre tap, so one of a converter's
    two phases is a plain delay. */
struct HalfBandTaps
{
    /** 345 taps, or 51 for a signal that is oversampled already. */
    explicit HalfBandTaps (int length);

    std::vector<double> branch;     // the taps beside the centre that aren't 0
    double centre;
};

/** Keeps the latest input samples contiguous, so that filters read plain arrays. */
template <typename T>
class SampleHistory
{
public:
    explicit SampleHistory (int samplesToKeep)
        : keep (samplesToKeep), end (keep), samples (std::size_t (keep + room + spare)) {}

    void reset()
    {
        std::fill (samples.begin(), samples.end(), T (0.0));
        end = keep;
    }

    /** Appends at most 64 samples. Returns a pointer to the kept history, which the new samples follow. */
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

/** HalfBandUp doubles the sample rate and HalfBandDown halves it, for one channel (T = double) or two (S_Sample). A
    call takes at most 64 samples of the lower rate. Arrays must be padded to a multiple of 8. */
template <typename T>
class HalfBandUp
{
public:
    explicit HalfBandUp (const HalfBandTaps& halfBand);

    void reset()    { history.reset(); }

    /** Reads `count` samples and writes twice as many. */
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

    /** Writes `count` samples and reads twice as many. */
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
