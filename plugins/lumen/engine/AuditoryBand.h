#pragma once
#include "qelt/dsp/Biquad.h"
#include <optional>

namespace qelt
{

/** The design of a filter for the ear's critical band around a frequency. The band is the filter's output minus its
    input. The filter is a peak of 6 dB, corrected by a short FIR where the bilinear transform warps it. */
struct AuditoryBand
{
    static constexpr int maxTaps = 256;

    /** As wide as the ear's band, unless a quality is given. Allocates. */
    static AuditoryBand design (double frequencyHz, double sampleRate, std::optional<double> quality = {});

    BiquadCoefficients peak;
    int tapCount = 0;                           // 0 without a correction
    std::array<double, maxTaps> taps {};        // the last one applies to the newest sample
};

/** A band pass for an auditory band. Setting a new band keeps the filter's state. */
template <typename T>
class AuditoryBandFilter
{
public:
    void setBand (const AuditoryBand& newBand)
    {
        band = newBand;
        peak.setCoefficients (band.peak);
    }

    void reset();
    void process (Block<T>& block);

private:
    static constexpr int historyLength = AuditoryBand::maxTaps - 1;

    AuditoryBand band;
    Biquad<T> peak;
    // The peak's output: the history, then the block.
    alignas (64) std::array<T, std::size_t (historyLength + Block<T>::capacity)> line {};
};

} // namespace qelt
