/*
 * Smooths a block of levels or gain reductions in place: an attack and release follower of one or
 * two stages, then a low pass over its output. The stages and the last input carry over from block
 * to block. New coefficients leave that state alone, except that turning the second stage off
 * merges the two.
 */
#include "kelvor/engine/DetectorEnvelope.h"
#include <algorithm>

namespace qelt
{

// The step k of y += k (x - y) that is 3 dB down at a frequency.
static double getSmoothingStep (double frequency)
{
    const auto cosine = std::cos (2.0 * std::numbers::pi * frequency);
    // At a quarter of the sample rate the cosine is 0 and the step is sqrt (3) - 1, about 0.732.
    return cosine - 1.0 + std::sqrt ((cosine - 3.0) * (cosine - 1.0));
}

void DetectorEnvelope::design (double attackFrequency, double releaseFrequency, double lowPass, double mix,
                               bool toLevel)
{
    attackStep = getSmoothingStep (attackFrequency);
    releaseStep = getSmoothingStep (releaseFrequency);
    attackFilter = OnePoleCoefficients::makeLowPass (attackFrequency);
    releaseFilter = OnePoleCoefficients::makeLowPass (releaseFrequency);
    releaseToLevel = toLevel;

    const auto faster = std::max (attackFrequency, releaseFrequency);
    // The mix moves the cutoff in logarithms, so both frequencies must be above 0: halfway between
    // 0.001 and 0.1 lies 0.01.
    outputFilter.setCoefficients (BiquadCoefficients::makeLowPass (
        std::exp ((1.0 - mix) * std::log (faster) + mix * std::log (lowPass)), butterworthQ));
}

void DetectorEnvelope::setSecondStage (bool on, double attackFrequency, double releaseFrequency, double share)
{
    if (on)
    {
        secondAttackStep = getSmoothingStep (attackFrequency);
        secondReleaseStep = getSmoothingStep (releaseFrequency);
        firstStageShare = share;
    }
    else
    {
        // The one-stage loop goes on from stages.first alone, so the stages are merged before the
        // switch.
        mergeStages();
    }

    twoStage = on;
}

void DetectorEnvelope::reset()
{
    stages = {};
    lastInput = 0.0;
    outputFilter.reset();
}

void DetectorEnvelope::resetToGains()
{
    reset();
    // A reduction of 0 is a gain of 1, so the stages start at 0 but the filter at 1.
    outputFilter.settle (1.0);
}

void DetectorEnvelope::copyState (const DetectorEnvelope& other, bool gainsAndReductions)
{
    stages = other.stages;
    lastInput = other.lastInput;

    if (! gainsAndReductions)
        return outputFilter.copyState (other.outputFilter);

    mergeStages();
    outputFilter.copyStateOfComplement (other.outputFilter);
}

void DetectorEnvelope::process (Block<double>& block)
{
    if (twoStage)
    {
        for (auto& sample : block)
        {
            // The weight depends on the distance to the sum of both stages, as that sum is the
            // output.
            stages = getNextOfTwo (sample, getAttackWeight (sample - stages.getSum()), releaseToLevel);
            lastInput = sample;
            sample = stages.getSum();
        }
    }
    else
    {
        const auto rise = attackFilter, fall = releaseFilter;
        const auto scale = releaseToLevel ? 1.0 : 0.0;
        auto y = stages.first, x1 = lastInput;

        for (auto& sample : block)
        {
            const auto x = sample;
            const auto attack = getAttackWeight (x - y);
            const auto rising = rise.b0 * x + rise.b1 * x1 + rise.c1 * y;
            // A scale of 0 drops the input, which leaves a plain decay towards 0.
            const auto falling = (fall.b0 * x + fall.b1 * x1) * scale + fall.c1 * y;

            // Nearly always it is one of them, and then the next sample needn't wait for the blend.
            y = attack == 0.0 ? falling : attack == 1.0 ? rising : (1.0 - attack) * falling + attack * rising;
            x1 = x;
            sample = y;
        }

        stages.first = y;
        lastInput = x1;
    }

    outputFilter.processBlock (block);
}

} // namespace qelt
