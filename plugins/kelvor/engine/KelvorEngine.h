#pragma once
#include "kelvor/engine/ChannelEngine.h"

namespace qelt
{

/** QELT Kelvor's signal path: one ChannelEngine for a stereo signal and one for a single channel.

    Nothing is allocated after construction, and the output doesn't depend on how the signal is cut into blocks. */
class KelvorEngine
{
public:
    /** The latency is always a multiple of latencyStep, which is at most highestLatencyStep. ChannelEngine says more
        about the difference mode. */
    explicit KelvorEngine (int latencyStepToUse = 1, bool useDifferenceMode = true)
        : latencyStep (latencyStepToUse), differenceMode (useDifferenceMode)
    {
        prepare (44100.0, Quality::precise);
    }

    /** Sets the sample rate and the quality, and resets the engine. */
    void prepare (double sampleRate, Quality);

    /** Clears the signal state, and takes all fades and glides to their ends. */
    void reset();

    /** One engine is fading into another one. Until it has done so, setQuality and setMono would click. */
    bool isFading() const                       { return handover.getPosition() > 0 && ! handover.isAtSecond(); }

    /** Changes the quality while the sound goes on. */
    void setQuality (Quality);

    Quality getQuality() const                  { return getStereoEngine().getQuality(); }
    int getLatencySamples() const               { return getStereoEngine().getLatencySamples(); }

    /** In place, for T = S_Sample or double. In mono the left channel is processed and goes to both. */
    template <typename T>
    void process (Block<T>& samples, const Block<T>& sidechain, bool bypassRequest);

    /** For the stereo mode "Mono" and buses of one channel. */
    void setMono (bool shouldBeMono);

    /** Computes only what follows from settings that have changed. */
    void setSettings (const KelvorSettings&);
    const KelvorSettings& getSettings() const   { return getStereoEngine().getSettings(); }

    /** Ends the glides of makeup, dry mix and output quickly: a change of the threshold counts at once. What is set
        afterwards glides slowly again. */
    void hurryGains();

    /** For the meters: the compressor that makes the gain, and the level of the first channel that it looks at. */
    const KelvorCompressor& getCompressor() const;
    double getLevel() const;

    /** The same of the stereo engine, heard or not, with the levels of both channels. */
    const KelvorCompressor& getStereoCompressor() const     { return getStereoEngine().getCompressor(); }
    S_Sample getStereoLevels() const                        { return getStereoEngine().getLevel(); }

private:
    struct Engines
    {
        ChannelEngine<S_Sample> stereo;
        ChannelEngine<double> mono;
    };

    /** Which engine makes the sound. */
    struct Choice
    {
        bool operator== (const Choice&) const = default;
        std::size_t engines = 0;
        bool mono = false;
    };

    const ChannelEngine<S_Sample>& getStereoEngine() const      { return engines[active.engines].stereo; }

    bool fadeTo (Choice);
    void run (Choice, Block<S_Sample>& frames, const Block<S_Sample>& sidechain, bool bypassRequest);
    void run (Choice, Block<double>& samples, const Block<double>& sidechain, bool bypassRequest);

    const int latencyStep;
    const bool differenceMode;
    std::array<Engines, 2> engines;     // the settings go to those of the active choice
    Choice active, leaving;
    LinearCrossfade handover;           // from the engine that leaves to the active one
    double sampleRate = 44100.0;
};

} // namespace qelt
