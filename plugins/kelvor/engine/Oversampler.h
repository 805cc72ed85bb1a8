#pragma once
#include "kelvor/engine/HalfBand.h"
#include "qelt/dsp/AnalogFilter.h"

namespace qelt
{

enum class Quality { live, eco, precise };

/** Converts between the host's sample rate and the compressor's raised rate, for one channel or two.

    Eco and Precise oversample the audio itself, which adds latency. Live oversamples only the detector, with filters
    that add none. */
template <typename T>
class Oversampler
{
public:
    static constexpr int mostSamples = 4 * Block<T>::capacity;      // at the raised rate
    static constexpr int highestLatency = 184;

    /** Allocates nothing. Call reset afterwards. */
    void setQuality (Quality quality, double hostRate);
    void reset();

    int getFactor() const           { return factor; }
    bool isAudioRaised() const      { return audioRaised; }
    int getLatencySamples() const;

    /** Convert blocks at the host's rate to `factor` times as many samples, and back. The sidechain has its own
        filters. */
    void raise (const T* input, T* output, int count)               { audioUp.process (*this, input, output, count); }
    void raiseSidechain (const T* input, T* output, int count)    { sidechainUp.process (*this, input, output, count); }
    void lower (const T* input, T* output, int count);

    /** Convert for Live's detector: its input goes up, and the gains that it makes come down. */
    void raiseDetector (const T* input, T* output, int count);
    void lowerGains (double* gains, double* output, int count);

private:
    struct Up
    {
        explicit Up (const Oversampler& o) : first (o.longTaps), second (o.shortTaps) {}
        void process (const Oversampler& settings, const T* input, T* output, int count);
        void reset();

        HalfBandUp<T> first, second;
    };

    const HalfBandTaps longTaps { 345 }, shortTaps { 51 };
    const AnalogBiquadCascade detectorPrototype = makeChebyshevPrototype (4, 0.05);

    int factor = 1;
    bool audioRaised = false;
    bool useLong = false, useShort = false;

    Up audioUp { *this }, sidechainUp { *this };
    HalfBandDown<T> longDown { longTaps }, shortDown { shortTaps };
    T held = 0.0;

    BiquadChain<T, 4> detectorUp;
    BiquadChain<double, 4> gainsDown;
};

extern template class Oversampler<double>;
extern template class Oversampler<S_Sample>;

} // namespace qelt
