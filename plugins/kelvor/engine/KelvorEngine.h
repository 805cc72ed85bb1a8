#pragma once
#include "kelvor/engine/ChannelEngine.h"

namespace qelt
{

/** QELT Kelvor's signal path: one engine for a stereo signal and one for a single channel.

    Settings reach the engine in use only. When the other one takes over (isMono changes), it needs all of them again,
    as the compressors do after prepare, setQuality and setFeedback. It allocates nothing once it is built, and its
    output doesn't depend on how the signal is cut into blocks. */
class KelvorEngine
{
public:
    KelvorEngine()      { prepare (44100.0); reset(); }

    void prepare (double sampleRate);
    void reset();

    /** Prepares and resets. */
    void setQuality (Quality quality);
    Quality getQuality() const;
    int getLatencySamples() const;

    /** In place. In mono the left channel is processed and goes to both. */
    void process (Block<S_Sample>& frames, const Block<S_Sample>& sidechain, bool bypassRequest);
    void process (Block<double>& samples, const Block<double>& sidechain, bool bypassRequest);

    /** True for the stereo mode "Mono" and on buses of one channel. */
    bool isMono() const                         { return monoMode || monoBus; }
    void setMonoMode (bool mono)                { monoMode = mono; }
    void setMonoBus (bool mono)                 { monoBus = mono; }
    void setExternalSidechain (bool external)   { externalSidechain = external; }

    /** As KelvorCompressor has them. */
    void setTimes (double attackSeconds, double releaseSeconds, double mix, bool releaseToLevel);
    void setCurve (double ratio, double knee, double threshold, bool kneeRule);
    void setSecondStage (bool on, double attackSeconds, double releaseSeconds, double firstStageShare);
    void setSidechainFilter (double hertz, bool highPassOn, bool allPassOn);

    /** As ChannelEngine has them. */
    void setFeedback (bool feedback);
    void setSaturation (bool on);
    void setGains (double makeup, double dryMix, double output);
    void setDelta (bool on);
    void setBypassed (bool on);

    /** 0 slow, 1 fast; for both engines. */
    void setMeterSpeed (int speed);

    /** For the meters: the compressor that makes the gain, and those of the stereo engine. */
    const KelvorCompressor& getCompressor() const;
    const KelvorCompressor& getStereoCompressor (int channel) const     { return stereoEngine.getCompressor (channel); }

private:
    template <typename Function>
    void withActive (Function&& function)
    {
        if (isMono())
            function (monoEngine);
        else
            function (stereoEngine);
    }

    double sampleRate = 44100.0;
    ChannelEngine<S_Sample> stereoEngine;
    ChannelEngine<double> monoEngine;
    bool monoMode = false, monoBus = false, externalSidechain = false;
};

} // namespace qelt
