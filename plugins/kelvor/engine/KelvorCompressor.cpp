#include "kelvor/engine/KelvorCompressor.h"
#include "qelt/dsp/Decibels.h"
#include <algorithm>
#include <utility>

namespace qelt
{

void KelvorCompressor::setSampleRate (double newSampleRate)
{
    settingsAreStale = true;
    sampleRate = newSampleRate;
    vuMeter.setCoefficients (OnePoleCoefficients::makeLowPass (2.44312 / sampleRate));
    levelMeter.setSampleRate (sampleRate);
    gainMeter.setSampleRate (sampleRate);
    ringInSamples = 0;
    sidechainFilter.design (sampleRate);
}

void KelvorCompressor::setSettings (const CompressorSettings& s)
{
    const auto isNew = [&] (auto group) { return settingsAreStale || settings.*group != s.*group; };

    if (isNew (&CompressorSettings::secondStage))
        setSecondStage (s.secondStage);

    if (isNew (&CompressorSettings::times))
        setTimes (s.times);

    if (isNew (&CompressorSettings::curve))
        setCurve (s.curve);

    settings = s;
    settingsAreStale = false;
}

void KelvorCompressor::setTimes (const CompressorSettings::Times& times)
{
    const auto [attack, release, mix, releaseToLevel] = times;

    // A slower detector reads less of a peak, so more is added to its level.
    struct { double attack, compensation; } detector = { 0.025, 2.237 };

    if (attack <= 0.0095)
        detector = { 0.001, 0.547 };
    else if (attack <= 0.0245)
        detector = { 0.01, 1.536 };

    const auto blend = [mix = times.mix] (double from, double to)
    {
        return mix == 0.0 ? from : std::exp ((1.0 - mix) * std::log (from) + mix * std::log (to));
    };

    const auto getFrequency = [this] (double seconds) { return getTimeFrequency (seconds, sampleRate); };
    const auto lowPass = std::min (21600.0 / sampleRate, 0.49);

    levelCompensation = blend (decibelsToGain (detector.compensation), decibelsToGain (0.878));
    levelFilter.setCoefficients (BiquadCoefficients::makeLowPass (lowPass, butterworthQ));
    levelEnvelope.design (getFrequency (blend (detector.attack, 5.0e-5)), getFrequency (blend (0.05, 0.001)),
                          lowPass, 0.0, true);
    gainEnvelope.design (getFrequency (attack), getFrequency (release), lowPass, mix, releaseToLevel);
}

void KelvorCompressor::setCurve (const CompressorSettings::Curve& c)
{
    curve.setup (c.threshold, c.knee, c.ratio, c.kneeRule);
}

void KelvorCompressor::setSecondStage (const CompressorSettings::SecondStage& stage)
{
    gainEnvelope.setSecondStage (stage.on, getTimeFrequency (stage.attack, sampleRate),
                                 getTimeFrequency (stage.release, sampleRate), stage.firstStageShare);
}

void KelvorCompressor::setSidechainFilter (const CompressorSettings::SidechainFilter& filter)
{
    if (! filter.allPassOn)
    {
        ringInSamples = 0;
    }
    else if (filter != sidechainFilter.settings)
    {
        if (ringInSamples > 0)
            return;         // filterSidechain comes back to it

        // An all-pass swallows a tone until it rings in full, after six periods.
        formerSidechainFilter = sidechainFilter;
        sidechainFilter.allPass.reset();
        ringInSamples = int (6.0 * sampleRate / filter.hertz);
    }

    const auto lastOutput = sidechainFilter.highPass.getLastOutput();
    const auto highPassWasOn = std::exchange (sidechainFilter.settings, filter).highPassOn;
    sidechainFilter.design (sampleRate);

    if (highPassWasOn != filter.highPassOn)
        sidechainFilter.highPass.settle (lastOutput);
}

void KelvorCompressor::SidechainFilter::design (double sampleRate)
{
    if (settings.highPassOn)
    {
        // The formula has no solution below 23.757 Hz.
        const auto f = std::max (24.0, settings.hertz), f2 = f * f;
        const auto q = 236410735106.01834 * f
                        / std::sqrt (1.873733445464774e19 * f2 * f2 + 1.1178007134673595e23 * f2
                                     - 6.905339660024878e25);
        const auto design = BiquadCoefficients::makeHighPass (35.15 / sampleRate, q);
        highPass[0].setCoefficients (design);
        highPass[1].setCoefficients (design);
    }
    else
    {
        highPass[0].setCoefficients (BiquadCoefficients::makeLowShelf (296.0 / sampleRate, -3.02, 0.7));
        highPass[1].setCoefficients (BiquadCoefficients::makeHighPass (1.0 / sampleRate, 0.5));
    }

    if (settings.allPassOn)
        for (int i = 0; i < 6; ++i)
            allPass[i].setCoefficients (i < 3 ? BiquadCoefficients::makeAllPass (settings.hertz / sampleRate,
                                                                                 std::numbers::sqrt3)
                                              : BiquadCoefficients::makeAllPass (200.0 / sampleRate, 0.5));
}

void KelvorCompressor::SidechainFilter::process (double* samples, int count)
{
    highPass.processBlock (samples, count);

    if (settings.allPassOn)
        allPass.processBlock (samples, count);

    for (int i = 0; i < count; ++i)
        samples[i] = std::abs (samples[i]);
}

void KelvorCompressor::filterSidechain (double* samples, int count)
{
    if (settings.sidechainFilter != sidechainFilter.settings)
        setSidechainFilter (settings.sidechainFilter);

    if (ringInSamples == 0)
        return sidechainFilter.process (samples, count);

    const auto ringing = std::min (ringInSamples, count);
    Block<double> unheard;
    std::copy_n (samples, ringing, unheard.begin());
    sidechainFilter.process (unheard.samples, ringing);
    formerSidechainFilter.process (samples, ringing);
    ringInSamples -= ringing;

    if (ringing < count)
        filterSidechain (samples + ringing, count - ringing);
}

void KelvorCompressor::reset()
{
    sidechainFilter.highPass.reset();
    sidechainFilter.allPass.reset();
    sidechainFilter.settings = settings.sidechainFilter;        // they may have waited for the former ones
    sidechainFilter.design (sampleRate);
    ringInSamples = 0;
    levelFilter.reset();
    levelEnvelope.reset();
    gainEnvelope.reset();
    levelMeter.reset();
    gainMeter.reset();
    vuMeter.settle (1.0);
}

void KelvorCompressor::copyState (const KelvorCompressor& other)
{
    settingsAreStale = true;
    sidechainFilter = other.sidechainFilter;
    sidechainFilter.design (sampleRate);
    formerSidechainFilter = other.formerSidechainFilter;
    formerSidechainFilter.design (sampleRate);
    ringInSamples = int (other.ringInSamples * sampleRate / other.sampleRate);
    levelFilter.copyState (other.levelFilter);
    levelEnvelope.copyState (other.levelEnvelope, false);
    gainEnvelope.copyState (other.gainEnvelope, isFeedback() != other.isFeedback());
    levelMeter.copyState (other.levelMeter);
    gainMeter.copyState (other.gainMeter);
    vuMeter.copyState (other.vuMeter);
}

void KelvorCompressor::detect (const Block<double>& sidechain, Block<double>& level)
{
    level = sidechain;
    filterSidechain (level.samples, level.count);
    levelFilter.processBlock (level);
    levelEnvelope.process (level);

    for (auto& sample : level)
        sample *= levelCompensation;

    levelMeter.process (level);
}

void KelvorCompressor::process (const Block<double>& level, Block<double>& gains)
{
    gains.count = level.count;

    for (int i = 0; i < level.count; ++i)
        gains[i] = 1.0 - curve.getGain (level[i]);

    gainEnvelope.process (gains);

    for (auto& gain : gains)
        gain = std::max (lowestGain, 1.0 - gain);

    updateMeters (gains);
}

void KelvorCompressor::updateMeters (const Block<double>& gains)
{
    if (settings.meterSpeed != 0)
        gainMeter.process (gains);
    else
        for (const auto gain : gains)
            vuMeter.process (gain);
}

//==================================================================================================
void KelvorCompressorFeedback::setTimes (const CompressorSettings::Times& times)
{
    // The loop itself makes the reduction faster.
    KelvorCompressor::setTimes ({ times.attack * 2.56, times.release * 1.2, times.mix, times.releaseToLevel });
}

void KelvorCompressorFeedback::setCurve (const CompressorSettings::Curve& c)
{
    curve.setup (c.threshold, c.knee, c.ratio);
}

void KelvorCompressorFeedback::reset()
{
    KelvorCompressor::reset();
    gainEnvelope.resetToGains();
    previousGain = 1.0;
}

void KelvorCompressorFeedback::copyState (const KelvorCompressor& other)
{
    KelvorCompressor::copyState (other);

    if (const auto* feedback = dynamic_cast<const KelvorCompressorFeedback*> (&other))
        previousGain = feedback->previousGain;
}

// Looks for the output level that is its own gain times the input level, by Newton's method, and finds the gain of the
// curve there. Returns false when the steps grow or don't end.
bool KelvorCompressorFeedback::solve (double level, double& gain, bool forceAttack) const
{
    constexpr int mostSteps = 8;
    constexpr double smallestStep = 1.0e-7, slopeDistance = 1.0e-8;

    const auto getResidual = [&] (double trial, double gain)
    {
        return trial - (1.0 - gainEnvelope.getNext (1.0 - gain, forceAttack).getSum()) * level;
    };

    auto y = previousGain * level;
    auto previousStep = 1.0;

    for (int i = 0; i < mostSteps; ++i)
    {
        const auto point = curve.getPoint (y);
        const auto residual = getResidual (y, point.gain);
        gain = point.gain;

        if (residual == 0.0)
            return true;

        const auto beside = getResidual (y + slopeDistance, point.gain + point.slope * slopeDistance);
        const auto step = residual * slopeDistance / (beside - residual);

        if (! forceAttack && std::abs (step) > previousStep)
            return false;

        y -= step;
        previousStep = std::abs (step);

        if (previousStep < smallestStep)
        {
            gain -= point.slope * step;     // so near, the curve is a straight line
            return true;
        }
    }

    gain = curve.getGain (y);
    return false;
}

void KelvorCompressorFeedback::process (const Block<double>& level, Block<double>& gains)
{
    gains.count = level.count;

    for (int i = 0; i < level.count; ++i)
    {
        auto curveGain = 1.0;
        const auto solved = solve (level[i], curveGain, false);

        if (! solved)
            solve (level[i], curveGain, true);

        // Far beyond full scale the slope drowns in rounding.
        if (! std::isfinite (curveGain))
            curveGain = curve.getGain (previousGain * level[i]);

        const auto reduction = 1.0 - curveGain;
        const auto next = gainEnvelope.getNext (reduction, ! solved);
        gainEnvelope.accept (reduction, next);
        previousGain = std::max (lowestGain, 1.0 - next.getSum());
        gains[i] = previousGain;
    }

    gainEnvelope.smooth (gains);
    updateMeters (gains);
}

} // namespace qelt
