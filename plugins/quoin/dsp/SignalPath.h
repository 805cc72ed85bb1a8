#pragma once
#include "quoin/dsp/CompressorCore.h"
#include "quoin/dsp/Glide.h"
#include "quoin/dsp/SaturationStage.h"
#include "sorrelton/dsp/MeterFollower.h"

#include <atomic>
#include <random>

namespace quoin
{

/** Everything that happens to a block of audio: saturation, compressor, mix and the meters. */
class SignalPath
{
public:
    struct Controls
    {
        float inputDb = -8.0f, outputDb = 8.0f, mixPercent = 100.0f;
        float inputPosition = 0.3f; // "Input" from 0 to 1
        bool deep = false, relaxed = false, dualMono = false, negative = false;
        bool metersGainReduction = true;
        bool bypassed = false;      // after a short fade the input passes, and the meters stand still

        bool operator== (const Controls&) const = default;
    };

    /** "Input" moves the compressor's threshold, ratio and times together. */
    static CompressorCore::Settings getCompressorSettings (const Controls&);

    void prepare (double sampleRate);
    void reset();

    /** In place, on one or two channels. A block that comes out with a NaN or an infinity becomes silence, and
        processing starts afresh. */
    template <typename Sample>
    void process (Sample* const* channels, int numChannels, int numSamples, const Controls&);

    /** The meters, for any thread; only the one that the controls choose moves. 0.635 is no gain reduction. */
    double getGrReading() const        { return grMeterValue.load (std::memory_order_relaxed); }
    double getOutputReading() const    { return outMeterValue.load (std::memory_order_relaxed); }

private:
    struct Strip
    {
        DetectorFilter detectorFilter;
        SaturationStage saturator;
        CompressorCore compressor;
    };

    void configure (const Controls&);

    template <typename Sample, int numChannels>
    void processChannels (Sample* const* channels, int numSamples, const Controls&);

    template <typename Sample>
    void updateMeter (Sample* const* channels, int numChannels, int numSamples, const Controls&);

    Strip strips[2];
    Glide inputGain, outputGain, wetShare;
    sorrelton::MeterFollower outFollower, grFollower;
    std::minstd_rand noiseRandom { std::random_device()() };
    float sampleRate = 44100.0f;
    Controls configured;
    bool isConfigured = false;
    double lowestGain = 1.0, loudestDetector = 0.0; // of this block
    std::atomic<double> grMeterValue { 1.0 }, outMeterValue { 0.0 };
};

} // namespace quoin
