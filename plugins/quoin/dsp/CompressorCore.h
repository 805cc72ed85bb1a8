#pragma once
#include "sorrelton/dsp/OnePoleSection.h"
#include "sorrelton/dsp/SoftClip.h"

#include <algorithm>
#include <bit>
#include <cstdint>

namespace quoin
{

/** Filters a channel for the compressor's detector: flat, or with "Deep" only the middle frequencies. */
class DetectorFilter
{
public:
    void setup (double sampleRate, bool deep)
    {
        on = deep;
        highPass.setup (sampleRate, 220.0);
        lowPass.setup (sampleRate, 2250.0);
    }

    void reset()
    {
        highPass.reset();
        lowPass.reset();
    }

    template <typename Sample>
    Sample process (Sample x)
    {
        if (! on)
            return x;

        const auto high = static_cast<Sample> (highPass.process (x));
        return static_cast<Sample> (lowPass.process (high));
    }

private:
    bool on = false;
    sorrelton::HighPass highPass;
    sorrelton::LowPass lowPass;
};

/** 20 log10 |v| to within about 0.01 dB. Zero reads as one of the smallest numbers, some -6000 dB. */
inline double approxDecibels (double v)
{
    // v = fraction * 2 ^ exponent, the fraction from 0.5 to 1.
    const auto bits = std::bit_cast<uint64_t> (v);
    const auto fraction = std::bit_cast<double> ((bits & 0x000fffffffffffff) | 0x3fe0000000000000);
    const auto exponent = static_cast<int> (bits >> 52 & 0x7ff) - 1022;
    return (((1.23149591368684 * fraction - 4.11852516267426) * fraction + 6.02197014179219) * fraction
            - 3.13396450166353 + exponent) * 0.3010299956639812 * 20.0;
}

/** Turns a detector signal into a gain. */
class CompressorCore
{
public:
    struct Settings
    {
        double ratioShape;      // above 0: the ratio grows with the level; else louder input gives lower output
        double baseThresholdDb;
        double attackMs, releaseMs;
        double rmsMs;           // 0 = detect peaks
    };

    /** Applies new settings and keeps the signal state. */
    void configure (double sampleRate, const Settings& settings)
    {
        samplesPerMs = sampleRate * 0.001;
        ratioShape = settings.ratioShape;
        thresholdDb = settings.baseThresholdDb - 5.0 / settings.ratioShape;
        rms = settings.rmsMs > 0.0;
        rmsCoef = decay (settings.rmsMs);
        holdCoef = decay (35.0);
        attackCoef = decay (std::max (0.001, settings.attackMs));
        releaseBaseMs = settings.releaseMs;
    }

    void reset()
    {
        meanSquare = heldLevel = peakOver = 0.0;
        gain = 1.0;
    }

    /** Takes a detector sample and returns the gain for the audio sample at its place. In single precision, the
        steps are rounded to it. */
    template <typename Sample>
    double process (Sample detector)
    {
        double level = std::abs (detector);
        if (rms)
        {
            const auto squared = level * level;
            meanSquare = squared + (meanSquare - squared) * rmsCoef;
            level = static_cast<Sample> (std::sqrt (meanSquare));
        }

        heldLevel = level > heldLevel ? level : level + (heldLevel - level) * holdCoef;

        const auto levelDb = static_cast<Sample> (approxDecibels (static_cast<Sample> (heldLevel)));
        const auto gainDb = static_cast<Sample> (computeGainDb (levelDb));
        target = static_cast<Sample> (std::exp (gainDb * 0.11512925464970229));
        return approachTarget();
    }

    /** In place of "process" for a channel that is linked to the leader's, and after that one's. The gain comes to the
        leader's by attack and release. All else is the leader's at once, so that the channel can go on alone. */
    double follow (const CompressorCore& leader)
    {
        const auto ownGain = gain;
        *this = leader;
        gain = ownGain;
        return approachTarget();
    }

    /** The gain law. Also sets the release time, which grows with the overshoot since the gain was last 1. */
    double computeGainDb (double levelDb)
    {
        const auto over = std::max (0.0, levelDb - thresholdDb);

        // The gain only comes near to 1: rounding stops it before.
        peakOver = gain > 1.0 - 1.0e-6 ? 0.0 : std::max (over, peakOver);
        releaseCoef = padeExp (-1.0 / (std::max (1.0, peakOver + releaseBaseMs) * samplesPerMs));

        if (over <= 0.0)
            return 0.0;

        const auto ratio = ratioShape > 0.0 ? 1.0 + 0.02 * (ratioShape - 1.0) * over
                                            : ratioShape / sorrelton::softClip (0.2 * over);
        return (1.0 / ratio - 1.0) * over;
    }

    /** False once a sample has been so large that its square overflowed: the level would stay infinite. */
    bool isFinite() const    { return std::isfinite (heldLevel); }

private:
    double approachTarget()
    {
        return gain = target + (gain - target) * (gain > target ? attackCoef : releaseCoef);
    }

    double decay (double timeMs) const    { return std::exp (-1.0 / (samplesPerMs * timeMs)); }

    /** A rational form of e ^ y. */
    static double padeExp (double y)
    {
        return ((((y + 20.0) * y + 180.0) * y + 840.0) * y + 1680.0)
             / ((((y - 20.0) * y + 180.0) * y - 840.0) * y + 1680.0);
    }

    double samplesPerMs = 44.1;
    double ratioShape = 1.0, thresholdDb = 0.0;
    bool rms = false;
    double rmsCoef = 0.0, holdCoef = 0.0, attackCoef = 0.0, releaseBaseMs = 0.0, releaseCoef = 0.0;
    double meanSquare = 0.0, heldLevel = 0.0, peakOver = 0.0, target = 1.0, gain = 1.0;
};

} // namespace quoin
