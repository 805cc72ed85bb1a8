#pragma once
#include "kelvor/engine/ChannelEngine.h"

namespace qelt
{

/** QELT Kelvor's signal path: one ChannelEngine for a stereo signal and one for a single channel.

    Every setting goes to both. The compressors' settings must be given again after prepare and setFeedback. Nothing is
    allocated after construction, and the output doesn't depend on how the signal is cut into blocks. */
class KelvorEngine
{
public:
    KelvorEngine()      { prepare (44100.0, Quality::precise); }

    /** Sets the sample rate and the quality, and resets the engine. */
    void prepare (double sampleRate, Quality);

    /** Clears the signal state, and takes all fades and glides to their ends. */
    void reset();

    Quality getQuality() const                  { return stereoEngine.getQuality(); }
    int getLatencySamples() const               { return stereoEngine.getLatencySamples(); }

    /** In place. In mono the left channel is processed and goes to both. */
    void process (Block<S_Sample>& frames, const Block<S_Sample>& sidechain, bool bypassRequest);
    void process (Block<double>& samples, const Block<double>& sidechain, bool bypassRequest);

    /** For the stereo mode "Mono" and buses of one channel. The engine that takes over starts from silence. */
    void setMono (bool shouldBeMono);
    void setExternalSidechain (bool external)   { externalSidechain = external; }

    /** The next setters go to the compressors; see KelvorCompressor. */
    void setTimes (double attackSeconds, double releaseSeconds, double mix, bool releaseToLevel);
    void setCurve (double ratio, double knee, double threshold, bool kneeRule);
    void setSecondStage (bool on, double attackSeconds, double releaseSeconds, double firstStageShare);
    void setSidechainFilter (double hertz, bool highPassOn, bool allPassOn);

    /** The next setters go to both engines; see ChannelEngine. */
    void setFeedback (bool feedback);
    void setSaturation (bool on);
    void setGains (double makeup, double dryMix, double output);
    void setDelta (bool on);
    void setBypassed (bool on);

    /** 0 slow, 1 fast. */
    void setMeterSpeed (int speed);

    /** For the meters: the compressor that makes the gain, and those of the stereo engine. */
    const KelvorCompressor& getCompressor() const;
    const KelvorCompressor& getStereoCompressor (int channel) const     { return stereoEngine.getCompressor (channel); }

private:
    template <typename Function>
    void forEachEngine (Function&&);

    template <typename Function>
    void forEachCompressor (Function&&);

    ChannelEngine<S_Sample> stereoEngine;
    ChannelEngine<double> monoEngine;
    bool mono = false, externalSidechain = false;
};

} // namespace qelt
