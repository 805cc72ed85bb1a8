#pragma once
#include "kelvor/engine/GainCurve.h"
#include "kelvor/engine/GainEnvelope.h"
#include "kelvor/engine/KelvorSettings.h"
#include "kelvor/engine/PeakMeter.h"
#include "kelvor/engine/Smoothing.h"
#include <array>
#include <optional>

namespace qelt
{

/** Turns the level of a signal into gains: the feed-forward topology, which looks at the input. */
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

    virtual void process (const Block<double>& level, Block<double>& gains);

    /** Linear readings. The slow gain moves only while the meters are slow, the peak gain while they are fast. */
    double getPeakGain() const      { return gainMeter.getReading(); }
    double getSlowGain() const      { return vuMeter.getLastOutput(); }

protected:
    virtual void setCurve (const CompressorSettings::Curve&);
    virtual bool isFeedback() const     { return false; }
    void updateMeters (const Block<double>& gains);

    static constexpr double lowestGain = 1.0e-6;

    GainEnvelope gainEnvelope;

private:
    CompressorSettings settings;
    bool settingsAreStale = true;           // all have to be given again
    double sampleRate = 44100.0;
    GainComputer curve;
    PeakMeter<double> gainMeter { true };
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
    void setCurve (const CompressorSettings::Curve&) override;
    bool isFeedback() const override    { return true; }

private:
    /** The gain reduction that the curve asks for, and what the envelope makes of it. */
    struct Solution
    {
        double reduction;
        GainEnvelope::Stages next;
    };

    std::optional<Solution> solve (double level, double gain, int mostSteps, bool forceAttack) const;

    AnalyticCurve curve;
    std::array<double, 4> lastGains { 1.0, 1.0, 1.0, 1.0 };     // the latest one first
    bool isPredictable = true;          // the gains before the last one foretold it, so they are worth a trial
};

} // namespace qelt
