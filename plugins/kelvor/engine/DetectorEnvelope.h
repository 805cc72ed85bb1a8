#pragma once
#include "qelt/dsp/Biquad.h"
#include "qelt/dsp/OnePole.h"

namespace qelt
{

/** Follows a level or a gain reduction: rises by the attack time, falls by the release time. Near the turning point it
    blends the two times, so that there is no hard switch.

    In the two-stage form a slow second stage takes over what the first stage holds; the output is their sum. */
class DetectorEnvelope
{
public:
    /** Frequencies are shares of the sample rate. A mix of 0 smooths the output by the faster of the two times, a mix
        of 1 by the low pass alone. With releaseToLevel the output falls towards the level, otherwise towards 0. */
    void design (double attackFrequency, double releaseFrequency, double lowPass, double mix, bool releaseToLevel);

    void setSecondStage (bool on, double attackFrequency, double releaseFrequency, double firstStageShare);

    void reset();

    /** For an envelope whose output filter smooths gains: they start at 1. */
    void resetToGains();

    /** Copies another envelope's state, not its settings. Set gainsAndReductions if one of the two envelopes filters
        gains and the other one reductions; then this one goes on in one stage. */
    void copyState (const DetectorEnvelope& other, bool gainsAndReductions);

    /** Processes a block in place, output smoothing included. The feed-forward compressor uses this form. */
    void process (Block<double>& block);

    /** The two stages' values after a trial input. The feedback compressor tries inputs until one fits its output. */
    struct Stages
    {
        double first = 0.0, second = 0.0;
        double getSum() const       { return first + second; }
    };

    Stages getNext (double input, bool forceAttack) const
    {
        const auto attack = forceAttack ? 1.0 : getAttackWeight (input - stages.getSum());

        if (twoStage)
            return getNextOfTwo (input, attack, releaseToLevel && stages.getSum() != 0.0);

        const auto target = releaseToLevel ? input : 0.0;
        return { stages.first + (target - stages.first) * releaseStep * (1.0 - attack)
                              + (input - stages.first) * attackStep * attack, 0.0 };
    }

    void accept (double input, Stages next)
    {
        stages = next;
        lastInput = input;
    }

    /** Smooths the gains that a feedback compressor made with getNext. */
    void smooth (Block<double>& block)      { outputFilter.processBlock (block); }

private:
    // The weight of the attack for an input that lies `difference` above the output: 0 to 1 over the blend's width.
    static double getAttackWeight (double difference)
    {
        constexpr double width = 0.025;

        if (difference <= 0.0)
            return 0.0;

        if (difference >= width)
            return 1.0;

        const auto u = difference * (1.0 / width);
        const auto u2 = u * u, u4 = u2 * u2;
        return u4 * u4 * ((6435.0 - 40040.0 * u) + (108108.0 - 163800.0 * u) * u2
                          + ((150150.0 - 83160.0 * u) + (25740.0 - 3432.0 * u) * u2) * u4);
    }

    Stages getNextOfTwo (double input, double attack, bool towardsInput) const
    {
        const auto target = towardsInput ? input * (1.0 / (releaseStep + secondReleaseStep)) : 0.0;
        const auto passedOn = (input - stages.second) * secondAttackStep * attack;
        return { stages.first + ((input - stages.second) * firstStageShare - stages.first) * attackStep * attack
                     - passedOn + (secondReleaseStep * target - stages.first) * releaseStep * (1.0 - attack),
                 stages.second + passedOn
                     + (releaseStep * target - stages.second) * secondReleaseStep * (1.0 - attack) };
    }

    void mergeStages()      { stages = { stages.getSum(), 0.0 }; }

    double attackStep = 0.0, releaseStep = 0.0;
    OnePoleCoefficients attackFilter, releaseFilter;
    bool releaseToLevel = true;

    bool twoStage = false;
    double secondAttackStep = 0.0, secondReleaseStep = 0.0, firstStageShare = 0.9;

    Stages stages;
    double lastInput = 0.0;
    Biquad<double> outputFilter;
};

/** The frequency of a time constant, as a share of the sample rate. */
inline double getTimeFrequency (double seconds, double sampleRate)
{
    return seconds > 0.0 ? 1.0 / (seconds * sampleRate) : 1.0 / (2.0 * std::numbers::pi);
}

} // namespace qelt
