#pragma once
#include "bramblet/dsp/BrambletEngine.h"
#include "sorrelton/dsp/MeterFollower.h"

#include <atomic>

namespace bramblet
{

/** Everything that happens to a block of audio: compressor, makeup gain, bypass crossfade and the meters. */
class SignalPath
{
public:
    struct Controls
    {
        BrambletEngine::Mode mode = BrambletEngine::Mode::slow;
        double amount = 0.0; // 0 to 1
        float makeupDb = 0.0f;
        bool bypassed = false;
        bool grMeterToVu = true; // the gain-reduction meter has the inertia of a VU meter

        bool operator== (const Controls&) const = default;
    };

    void prepare (double sampleRate);

    /** Forgets the sound so far: the next one is neither compressed for it nor begins with its rest. The meters go on
        from where they stand. */
    void reset();

    /** In place, on one or two channels. A block that comes out with a NaN or an infinity becomes silence, and
        processing starts afresh. */
    template <typename Sample>
    void process (Sample* const* channels, int numChannels, int numSamples, const Controls&);

    /** The meters, for any thread. 0.65 is no gain reduction; a VU reading of 1 is a level of -18 dBFS. */
    double getGrReading() const    { return grMeterValue.load (std::memory_order_relaxed); }
    double getVuReading() const    { return vuReading.load (std::memory_order_relaxed); }

private:
    /** A faint noise that moves the gain. */
    struct GainNoise
    {
        int seed = 0;
        sorrelton::LowPass filter;

        double next()
        {
            seed = (seed * 3877 + 29573) % 139968;
            return 1.0 + filter.process (1.0 - seed * 1.4289e-05) * 0.0002511886431509992;
        }
    };

    /** The signal state outside of the engine. */
    struct State
    {
        GainNoise noise;
        sorrelton::MeterFollower vuFollower, grFollower;
        Stereo output {};       // of the last sample
        double gainRatio = 1.0; // of the last sample that the engine processed
    };

    void configure (const Controls&);

    /** In mono, left and right are the same. */
    template <typename Sample>
    void processSlice (Sample* left, Sample* right, int numSamples, const Controls&);

    BrambletEngine engine;
    State state;
    double sampleRate = 44100.0;
    float levelRamp = 0.0f;  // fades in what is processed before the first prepare()
    double bypassMix = 0.0;  // 0 = processed, 1 = dry
    double makeupGain = 1.0;
    Controls configured;
    bool isConfigured = false;
    std::atomic<double> grMeterValue { 0.64 }, vuReading { 0.0 };
};

} // namespace bramblet
