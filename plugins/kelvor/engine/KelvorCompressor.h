#pragma once
#include "kelvor/engine/DetectorEnvelope.h"
#include "kelvor/engine/GainCurve.h"
#include "kelvor/engine/PeakMeter.h"
#include "kelvor/engine/Smoothing.h"

namespace qelt
{

/** Turns the level of a signal into gains: the feed-forward topology, which looks at the input.

    Blocks go through `detect` and then `process`. The detector's own times follow from the attack; attack and release
    themselves shape the gain reduction. */
class KelvorCompressor
{
public:
    KelvorCompressor() = default;
    virtual ~KelvorCompressor() = default;

    /** Sets the detector's sample rate. Set the times and the sidechain filter again afterwards. */
    void setSampleRate (double newSampleRate);

    /** Attack and release in seconds. The mix (0 to 1) moves the detector's times towards very short ones. With
        releaseToLevel the gain reduction falls towards the reduction that the level asks for, otherwise towards 0. */
    virtual void setTimes (double attack, double release, double mix, bool releaseToLevel);

    /** The threshold is linear. GainComputer says more about knee and knee rule. */
    virtual void setCurve (double ratio, double knee, double threshold, bool kneeRule);

    /** Times in seconds. */
    void setSecondStage (bool on, double attack, double release, double firstStageShare);

    /** The frequency in hertz shapes the high pass, which stands at 35 Hz, and places the all-pass. */
    void setSidechainFilter (double hertz, bool highPassOn, bool allPassOn);

    virtual void reset();

    /** Takes over the running state of a compressor of either topology, not its settings. */
    virtual void copyState (const KelvorCompressor& other);

    void detect (const Block<double>& sidechain, Block<double>& level);
    virtual void process (const Block<double>& level, Block<double>& gains);

    /** Linear readings. The slow gain moves only while the meters are slow, the peak gain while they are fast. */
    double getLevel() const         { return levelMeter.getReading(); }
    double getPeakGain() const      { return gainMeter.getReading(); }
    double getSlowGain() const      { return vuMeter.getLastOutput(); }

    int meterSpeed = 0;             // 0 slow, 1 fast

protected:
    virtual bool isFeedback() const     { return false; }
    void updateMeters (const Block<double>& gains);

    static constexpr double lowestGain = 1.0e-6;

    DetectorEnvelope gainEnvelope;

private:
    double sampleRate = 44100.0;
    BiquadChain<double, 2> sidechainFilter;
    BiquadChain<double, 6> allPassChain;
    LinearCrossfade allPassFade;        // between the levels before and behind that chain
    bool highPassOn = false;
    Biquad<double> levelFilter;
    DetectorEnvelope levelEnvelope;
    double levelCompensation = 1.0;
    GainComputer curve;
    PeakMeter levelMeter { false }, gainMeter { true };
    OnePole<double> vuMeter;
};

/** The feedback topology: looks at the level of its own output, so each gain solves an equation. */
class KelvorCompressorFeedback : public KelvorCompressor
{
public:
    void setTimes (double attack, double release, double mix, bool releaseToLevel) override;
    void setCurve (double ratio, double knee, double threshold, bool kneeRule) override;
    void reset() override;
    void copyState (const KelvorCompressor& other) override;
    void process (const Block<double>& level, Block<double>& gains) override;

protected:
    bool isFeedback() const override    { return true; }

private:
    bool solve (double level, double& gain, bool forceAttack) const;

    AnalyticCurve curve;
    double previousGain = 1.0;
};

} // namespace qelt
