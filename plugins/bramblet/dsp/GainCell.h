#pragma once
#include "bramblet/dsp/Colour.h"

namespace bramblet
{

/** One compressor stage: a variable gain, and the detector that drives it with the stage's own last output. */
class GainCell
{
public:
    /** An adaptive time moves with the gain reduction: the release towards releaseAtMaxMs at 32 dB. */
    struct Timing
    {
        double attackMs, releaseMs, releaseAtMaxMs;
        bool adaptiveAttack, adaptiveRelease;
    };

    void setup (double newSampleRate, const Timing& newTiming)
    {
        sampleRate = newSampleRate;
        timing = newTiming;
        attackWeight = attackWeightOf (decayCoefficient (timing.attackMs, sampleRate));
        releaseCoef = decayCoefficient (timing.releaseMs, sampleRate);
        detectorFilter.coefficients = sorrelton::BiquadCoefficients::lowPass (sampleRate,
                                                                             std::min (20000.0, 0.49 * sampleRate), 0.75);
    }

    /** The drive for apply(): 0.67 at rest, more for a louder feedback signal. */
    double detect (double feedback)
    {
        const auto level = detectorFilter.process (std::abs (feedback));

        const auto rising = level > envelope;
        auto weight = rising ? attackWeight : releaseCoef;
        if (rising ? timing.adaptiveAttack : timing.adaptiveRelease)
            weight = rising ? adaptedAttackWeight() : adaptedReleaseCoef();

        envelope = level + (envelope - level) * weight;
        return std::clamp (0.67 + envelope * 1280.0, 0.67, 2000.0);
    }

    /** The variable gain, about 1 / drive. */
    double apply (double x, double drive)
    {
        const auto bias = std::clamp (0.14 * previousOutput, -19.5, 19.5) + 0.1;
        auto gain = 1.0 / drive + bias / std::sqrt (x * x + 179.0);

        // A soft bend towards 0: ln (1 + e^(gain * sharpness)) / sharpness. Further up it changes nothing, but
        // would overflow.
        if (gain * sharpness < 40.0)
            gain = std::log1p (std::exp (gain * sharpness)) / sharpness;

        gainRatio = std::abs (x) > 1.0e-9 ? gain : 2.325581395;
        previousOutput = gain * x;
        return previousOutput;
    }

private:
    static constexpr double sharpness = 464.0;

    static double attackWeightOf (double coefficient)
    {
        return (1.0 + std::cos (std::numbers::pi * (1.0 - coefficient))) * 0.5;
    }

    /** The present gain reduction, from 0 to 1 at 32 dB. */
    double reduction() const
    {
        const auto decibels = -std::log (std::min (gainRatio * 0.6, 64.0)) * 8.685889638065037;
        return std::clamp (decibels / 32.0, 0.0, 1.0);
    }

    double adaptedAttackWeight() const
    {
        const auto atRest = timing.attackMs * 0.5 / 0.35, atMax = timing.attackMs * 2.0 * 0.35;
        return attackWeightOf (decayCoefficient (atRest + (atMax - atRest) * reduction(), sampleRate));
    }

    double adaptedReleaseCoef() const
    {
        return decayCoefficient (timing.releaseMs + (timing.releaseAtMaxMs - timing.releaseMs) * reduction(), sampleRate);
    }

    double sampleRate = 44100.0;
    Timing timing {};
    double attackWeight = 0.0, releaseCoef = 0.0;
    sorrelton::BiquadSection detectorFilter;
    double envelope = 0.0, previousOutput = 0.0, gainRatio = 1.0;
};

} // namespace bramblet
