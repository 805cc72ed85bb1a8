#pragma once
#include "kelvor/engine/DetectorEnvelope.h"

namespace qelt
{

/** The envelope of the gain reduction. In its two-stage form a slow second stage takes over what the first stage holds;
    the output is their sum. */
class GainEnvelope : public DetectorEnvelope<double>
{
public:
    void design (double attackFrequency, double releaseFrequency, double lowPass, double mix, bool toLevel);
    void setSecondStage (bool on, double attackFrequency, double releaseFrequency, double firstStageShare);

    void reset();

    /** For an envelope whose output filter smooths gains: they start at 1. */
    void resetToGains();

    /** Copies another envelope's state, not its settings. Set gainsAndReductions if one of the two envelopes filters
        gains and the other one reductions; then this one goes on in one stage. */
    void copyState (const GainEnvelope& other, bool gainsAndReductions);

    /** The feed-forward compressor uses this form. */
    double process (double reduction)
    {
        if (! twoStage)
            return DetectorEnvelope::process (reduction);

        const auto stages = getStages();
        accept (reduction, getNext (stages, reduction, getAttackWeight (reduction - stages.getSum()), releaseToLevel));
        return outputFilter.process (getStages().getSum());
    }

    struct Stages
    {
        double first = 0.0, second = 0.0;
        double getSum() const       { return first + second; }
    };

    /** The stages after a trial input, and how they grow with it: in a straight line, unless the envelope blends its
        times. The feedback compressor tries inputs until one fits its output. */
    struct Trial
    {
        Stages next, slope;
        bool isBlended = false;
    };

    Trial tryInput (double reduction, bool forceAttack) const
    {
        const auto stages = getStages();
        const auto difference = reduction - stages.getSum();
        const auto towardsInput = releaseToLevel && (! twoStage || stages.getSum() != 0.0);

        // With a fixed weight of the attack, the stages are linear in the input and in their former values.
        const auto getTrial = [&] (double weight) -> Trial
        {
            return { getNext (stages, reduction, weight, towardsInput), getNext ({}, 1.0, weight, towardsInput) };
        };

        if (forceAttack || difference >= blendWidth)
            return getTrial (1.0);

        if (difference <= 0.0)
            return getTrial (0.0);

        auto trial = getTrial (getAttackWeight (difference));
        trial.isBlended = true;
        const auto rising = getNext (stages, reduction, 1.0, towardsInput);
        const auto falling = getNext (stages, reduction, 0.0, towardsInput);
        const auto weightSlope = getAttackWeightSlope (difference);
        trial.slope.first += (rising.first - falling.first) * weightSlope;
        trial.slope.second += (rising.second - falling.second) * weightSlope;
        return trial;
    }

    void accept (double reduction, Stages next)
    {
        output = next.first;
        second = next.second;
        lastInput = reduction;
    }

    /** Smooths the gains that a feedback compressor made with tryInput. */
    double smooth (double gain)     { return outputFilter.process (gain); }

private:
    Stages getStages() const        { return { output, second }; }

    static double getAttackWeightSlope (double difference)
    {
        const auto u = difference * (1.0 / blendWidth), v = u * (1.0 - u), v2 = v * v;
        return 51480.0 / blendWidth * v2 * v2 * v2 * v;
    }

    Stages getNext (Stages now, double input, double weight, bool towardsInput) const
    {
        if (! twoStage)
        {
            const auto target = towardsInput ? input : 0.0;
            return { now.first + (target - now.first) * releaseStep * (1.0 - weight)
                               + (input - now.first) * attackStep * weight, 0.0 };
        }

        const auto target = towardsInput ? input * (1.0 / (releaseStep + secondReleaseStep)) : 0.0;
        const auto passedOn = (input - now.second) * secondAttackStep * weight;
        return { now.first + ((input - now.second) * firstStageShare - now.first) * attackStep * weight
                     - passedOn + (secondReleaseStep * target - now.first) * releaseStep * (1.0 - weight),
                 now.second + passedOn
                     + (releaseStep * target - now.second) * secondReleaseStep * (1.0 - weight) };
    }

    void mergeStages()
    {
        output += second;
        second = 0.0;
    }

    double attackStep = 0.0, releaseStep = 0.0;
    bool twoStage = false;
    double secondAttackStep = 0.0, secondReleaseStep = 0.0, firstStageShare = 0.9;
    double second = 0.0;        // the output of the second stage
};

} // namespace qelt
