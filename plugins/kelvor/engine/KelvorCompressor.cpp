#include "kelvor/engine/KelvorCompressor.h"
#include <algorithm>

namespace qelt
{

void KelvorCompressor::setSampleRate (double newSampleRate)
{
    settingsAreStale = true;
    sampleRate = newSampleRate;
    vuMeter.setCoefficients (OnePoleCoefficients::makeLowPass (2.44312 / sampleRate));
    gainMeter.setSampleRate (sampleRate);
}

void KelvorCompressor::setSettings (const CompressorSettings& s)
{
    const auto isNew = [&] (auto group) { return settingsAreStale || settings.*group != s.*group; };
    const auto getFrequency = [this] (double seconds) { return getTimeFrequency (seconds, sampleRate); };

    if (isNew (&CompressorSettings::secondStage))
        gainEnvelope.setSecondStage (s.secondStage.on, getFrequency (s.secondStage.attack),
                                     getFrequency (s.secondStage.release), s.secondStage.firstStageShare);

    if (isNew (&CompressorSettings::times))
        gainEnvelope.design (getFrequency (s.times.attack), getFrequency (s.times.release),
                             getSmoothingLowPass (sampleRate), s.times.mix, s.times.releaseToLevel);

    if (isNew (&CompressorSettings::curve))
        setCurve (s.curve);

    settings = s;
    settingsAreStale = false;
}

void KelvorCompressor::setCurve (const CompressorSettings::Curve& c)
{
    curve.setup (c.threshold, c.knee, c.ratio, c.kneeRule);
}

void KelvorCompressor::reset()
{
    gainEnvelope.reset();
    gainMeter.reset();
    vuMeter.settle (1.0);
}

void KelvorCompressor::copyState (const KelvorCompressor& other)
{
    settingsAreStale = true;
    gainEnvelope.copyState (other.gainEnvelope, isFeedback() != other.isFeedback());
    gainMeter.copyState (other.gainMeter);
    vuMeter.copyState (other.vuMeter);
}

void KelvorCompressor::process (const Block<double>& level, Block<double>& gains)
{
    gains.count = level.count;
    auto envelope = gainEnvelope;       // a local copy stays in registers, since the output can't alias it

    for (int i = 0; i < level.count; ++i)
        gains[i] = std::max (lowestGain, 1.0 - envelope.process (1.0 - curve.getGain (level[i])));

    gainEnvelope = envelope;
    updateMeters (gains);
}

void KelvorCompressor::updateMeters (const Block<double>& gains)
{
    if (settings.meterSpeed != 0)
        for (const auto gain : gains)
            gainMeter.process (gain);
    else
        for (const auto gain : gains)
            vuMeter.process (gain);
}

//==================================================================================================
void KelvorCompressorFeedback::setCurve (const CompressorSettings::Curve& c)
{
    curve.setup (c.threshold, c.knee, c.ratio);
}

void KelvorCompressorFeedback::reset()
{
    KelvorCompressor::reset();
    gainEnvelope.resetToGains();
    lastGains.fill (1.0);
    isPredictable = true;
}

void KelvorCompressorFeedback::copyState (const KelvorCompressor& other)
{
    KelvorCompressor::copyState (other);

    if (const auto* feedback = dynamic_cast<const KelvorCompressorFeedback*> (&other))
    {
        lastGains = feedback->lastGains;
        isPredictable = feedback->isPredictable;
    }
}

// Looks for the gain that makes the very output level from which the curve and the envelope make this gain, by Newton's
// method. Gives up when the steps grow or don't end; with forceAttack it takes what it has then.
std::optional<KelvorCompressorFeedback::Solution>
KelvorCompressorFeedback::solve (double level, double gain, int mostSteps, bool forceAttack) const
{
    auto lastStep = 1.0;

    for (int i = 0; i < mostSteps; ++i)
    {
        const auto point = curve.getPoint (gain * level);
        const auto reduction = 1.0 - point.gain, reductionSlope = -point.slope * level;
        const auto [next, slope, isBlended] = gainEnvelope.tryInput (reduction, forceAttack);

        const auto inverseSlope = 1.0 / (1.0 + slope.getSum() * reductionSlope);
        const auto step = (1.0 - next.getSum() - gain) * inverseSlope;

        const auto levelStep = std::abs (step * level);

        // The last step goes along a straight line, and its error is about the square of the step. The blend bends
        // more, so the envelope is tried once more there.
        if (levelStep < (isBlended ? 1.0e-7 : std::max (1.0e-7, 2.0e-6 * gain * level)))
        {
            const auto change = reductionSlope * step;

            if (change == 0.0)      // as in silence and below the knee: the next sample needn't wait for the step
                return Solution { reduction, next };

            if (isBlended)
                return Solution { reduction + change, gainEnvelope.tryInput (reduction + change, false).next };

            return Solution { reduction + change,
                              { next.first + slope.first * change, next.second + slope.second * change } };
        }

        if (! forceAttack && levelStep > lastStep)
            return {};

        gain += step;
        lastStep = levelStep;
    }

    if (! forceAttack)
        return {};

    const auto reduction = 1.0 - curve.getGain (gain * level);
    return Solution { reduction, gainEnvelope.tryInput (reduction, true).next };
}

void KelvorCompressorFeedback::process (const Block<double>& level, Block<double>& gains)
{
    gains.count = level.count;

    for (int i = 0; i < level.count; ++i)
    {
        // Follows the curve of the gains before the last one, which needn't be known yet: so the processor computes the
        // point of the gain curve, which takes longest, beside the sample before.
        const auto expected = 6.0 * lastGains[1] - 8.0 * lastGains[2] + 3.0 * lastGains[3];
        std::optional<Solution> solution;

        // Where the gain rises fast, two stages allow several solutions, and the one next to the last gain counts.
        if (isPredictable && expected - lastGains[0] < 2.0e-4)
            solution = solve (level[i], expected, 1, false);

        if (! solution)
            solution = solve (level[i], lastGains[0], 8, false);

        if (! solution)
            solution = solve (level[i], lastGains[0], 8, true);

        gainEnvelope.accept (solution->reduction, solution->next);
        gains[i] = std::max (lowestGain, 1.0 - solution->next.getSum());
        isPredictable = std::abs (expected - gains[i]) < 2.0e-6 * gains[i];
        lastGains = { gains[i], lastGains[0], lastGains[1], lastGains[2] };
    }

    for (auto& gain : gains)
        gain = gainEnvelope.smooth (gain);

    updateMeters (gains);
}

} // namespace qelt
