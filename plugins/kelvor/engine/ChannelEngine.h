#pragma once
#include "kelvor/engine/KelvorCompressor.h"
#include "kelvor/engine/LevelDetector.h"
#include "kelvor/engine/Oversampler.h"
#include "kelvor/engine/Saturator.h"
#include <array>

namespace qelt
{

/** Delays a signal by a whole number of samples. */
template <typename T, int capacity>
class DelayLine
{
public:
    void setLength (int samples)    { length = samples; reset(); }
    int getLength() const           { return length; }

    void reset()
    {
        samples.fill (0.0);
        position = 0;
    }

    T process (T x)
    {
        if (length == 0)
            return x;

        std::swap (x, samples[std::size_t (position)]);
        position = position + 1 < length ? position + 1 : 0;
        return x;
    }

private:
    std::array<T, std::size_t (capacity)> samples {};
    int length = 0, position = 0;
};

inline constexpr int highestLatencyStep = 8;

/** The compressor's whole signal path for one channel (T = double), or for two with a common gain (S_Sample). */
template <typename T>
class ChannelEngine
{
public:
    /** Sets a new rate or quality and empties the audio filters. The latency becomes a multiple of latencyStep. In the
        difference mode only what the compressor changes passes the oversampler's filters, otherwise all does. */
    void prepare (double hostRate, Quality quality, int latencyStep, bool differenceMode);
    void reset();

    /** Goes on in place of another engine, with its settings and its gain reduction. For as long as the latency the
        output lacks what came before. */
    template <typename U>
    void takeOver (const ChannelEngine<U>& other);

    /** Processes at most 32 samples in place. While the engine is bypassed, or with bypassRequest, the input passes
        with the same latency. */
    void process (T* samples, const T* sidechain, int count, bool bypassRequest);

    /** Delta, bypass and saturation fade, and the gains glide. */
    void setSettings (const KelvorSettings&);
    const KelvorSettings& getSettings() const       { return settings; }

    /** Ends the gains' glides quickly. */
    void hurryGains();

    /** Both channels have one compressor, and a level each. */
    const KelvorCompressor& getCompressor() const       { return *compressors[settings.feedback]; }

    T getLevel() const                  { return detector.getLevel(); }

    Quality getQuality() const          { return quality; }
    int getLatencySamples() const       { return oversampler.getLatencySamples() + outputDelay.getLength(); }

private:
    template <typename U>
    friend class ChannelEngine;

    void emptyFilters();
    KelvorCompressor& getCompressor()                   { return *compressors[settings.feedback]; }
    void compress (T* samples, const T* sidechain, int count);
    void computeGains (const T* detectorInput, Block<double>& gains);
    void apply (const double* gains, T* samples, int count);

    double hostRate = 44100.0;
    Quality quality = Quality::precise;
    bool differenceMode = true;
    KelvorSettings settings;

    LevelDetector<T> detector;
    KelvorCompressor forwardCompressor;
    KelvorCompressorFeedback feedbackCompressor;
    KelvorCompressor* const compressors[2] { &forwardCompressor, &feedbackCompressor };
    Oversampler<T> oversampler;
    DelayLine<T, Oversampler<T>::highestLatency> dryDelay;
    DelayLine<T, highestLatencyStep - 1> outputDelay;       // up to the next multiple of the latency step

    SmoothedValue makeup { 1.0 }, dryMix { 0.0 }, outputGain { 1.0 };
    Saturator<T> saturator;
    LinearCrossfade bypassFade;         // fades between the input and the processed signal
    LinearCrossfade deltaFade;          // between what the compressor takes away and the processed signal
    LinearCrossfade outputGainFade;     // at the host's rate; the output gain doesn't count for Delta
};

template <typename T>
template <typename U>
void ChannelEngine<T>::takeOver (const ChannelEngine<U>& other)
{
    settings = other.settings;
    emptyFilters();
    makeup.takeOver (other.makeup);
    dryMix.takeOver (other.dryMix);
    outputGain.takeOver (other.outputGain);
    bypassFade = other.bypassFade;

    detector.copyState (other.detector);
    getCompressor().copyState (other.getCompressor());
    setSettings (settings);
}

extern template class ChannelEngine<double>;
extern template class ChannelEngine<S_Sample>;

} // namespace qelt
