#pragma once
#include "kelvor/engine/DetectorEnvelope.h"
#include "kelvor/engine/GainCurve.h"
#include "kelvor/engine/KelvorSettings.h"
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

    /** Sets the detector's sample rate. Give the settings again afterwards. */
    void setSampleRate (double newSampleRate);

    /** Computes only what follows from settings that have changed. */
    void setSettings (const CompressorSettings&);

    virtual void reset();

    /** Takes over the running state of a compressor of either topology, not its settings: give them again. */
    virtual void copyState (const KelvorCompressor& other);

    void detect (const Block<double>& sidechain, Block<double>& level);
    virtual void process (const Block<double>& level, Block<double>& gains);

    /** Linear readings. The slow gain moves only while the meters are slow, the peak gain while they are fast. */
    double getLevel() const         { return levelMeter.getReading(); }
    double getPeakGain() const      { return gainMeter.getReading(); }
    double getSlowGain() const      { return vuMeter.getLastOutput(); }

protected:
    virtual void setTimes (const CompressorSettings::Times&);
    virtual void setCurve (const CompressorSettings::Curve&);
    virtual bool isFeedback() const     { return false; }
    void updateMeters (const Block<double>& gains);

    static constexpr double lowestGain = 1.0e-6;

    DetectorEnvelope gainEnvelope;

private:
    struct SidechainFilter
    {
        void design (double sampleRate);            // keeps the state
        void process (double* samples, int count);  // filters and rectifies

        CompressorSettings::SidechainFilter settings;
        BiquadChain<double, 2> highPass;
        BiquadChain<double, 6> allPass;
    };

    void setSecondStage (const CompressorSettings::SecondStage&);
    void setSidechainFilter (const CompressorSettings::SidechainFilter&);
    void filterSidechain (double* samples, int count);

    CompressorSettings settings;
    bool settingsAreStale = true;           // all have to be given again
    double sampleRate = 44100.0;
    SidechainFilter sidechainFilter, formerSidechainFilter;
    int ringInSamples = 0;              // for so long the level is still that behind the former filter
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
    void reset() override;
    void copyState (const KelvorCompressor& other) override;
    void process (const Block<double>& level, Block<double>& gains) override;

protected:
    void setTimes (const CompressorSettings::Times&) override;
    void setCurve (const CompressorSettings::Curve&) override;
    bool isFeedback() const override    { return true; }

private:
    bool solve (double level, double& gain, bool forceAttack) const;

    AnalyticCurve curve;
    double previousGain = 1.0;
};

} // namespace qelt
