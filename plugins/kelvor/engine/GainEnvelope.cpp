/*
 * Sets up, resets and copies the gain reduction's envelope, keeping the second stage in step with
 * the state of the base class.
 */
#include "kelvor/engine/GainEnvelope.h"

namespace qelt
{

// The step k of y += k (x - y) that is 3 dB down at a frequency.
static double getSmoothingStep (double frequency)
{
    const auto cosine = std::cos (2.0 * std::numbers::pi * frequency);
    return cosine - 1.0 + std::sqrt ((cosine - 3.0) * (cosine - 1.0));
}

void GainEnvelope::design (double attackFrequency, double releaseFrequency, double lowPass, double mix, bool toLevel)
{
    // The base's coefficients serve the one-stage process; the steps below serve getNext, for two
    // stages and for trial inputs.
    DetectorEnvelope::design (attackFrequency, releaseFrequency, lowPass, mix, toLevel);
    attackStep = getSmoothingStep (attackFrequency);
    releaseStep = getSmoothingStep (releaseFrequency);
}

void GainEnvelope::setSecondStage (bool on, double attackFrequency, double releaseFrequency, double share)
{
    if (on)
    {
        secondAttackStep = getSmoothingStep (attackFrequency);
        secondReleaseStep = getSmoothingStep (releaseFrequency);
        firstStageShare = share;
    }
    else
    {
        // Stages of 0.2 and 0.1 become 0.3 and 0, so the sum doesn't jump.
        mergeStages();
    }

    twoStage = on;
}

void GainEnvelope::reset()
{
    DetectorEnvelope::reset();
    second = 0.0;
}

void GainEnvelope::resetToGains()
{
    reset();
    outputFilter.settle (1.0);
}

void GainEnvelope::copyState (const GainEnvelope& other, bool gainsAndReductions)
{
    DetectorEnvelope::copyState (other);
    second = other.second;

    if (gainsAndReductions)
    {
        // This has to follow the copy of second, or its share of the reduction would be lost.
        mergeStages();
        outputFilter.copyStateOfComplement (other.outputFilter);
    }
}

} // namespace qelt
