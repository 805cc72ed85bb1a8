/*
 * Turns a sidechain into a level in two steps: a filter that also rectifies, then a follower made
 * of a low pass, an envelope, a compensating gain and a meter. setSettings works out the
 * follower's times at once but only stores the filter's settings; filterSidechain compares them
 * with those in use at the next block and switches then. After setSampleRate, setSettings has to
 * run before process, because the times still belong to the old rate.
 */
#include "kelvor/engine/LevelDetector.h"
#include "qelt/dsp/Decibels.h"
#include <algorithm>
#include <utility>

namespace qelt
{

template <typename T>
void LevelDetector<T>::setSampleRate (double newSampleRate)
{
    settingsAreStale = true;
    sampleRate = newSampleRate;
    follower.meter.setSampleRate (sampleRate);
    // This also puts the former filter out of use, so only the current one needs a design for the
    // new rate.
    ringInSamples = 0;
    sidechainFilter.design (sampleRate);
}

template <typename T>
void LevelDetector<T>::setSettings (const CompressorSettings& s)
{
    if (settingsAreStale || settings.times != s.times)
        setTimes (s.times);

    settings = s;
    settingsAreStale = false;
}

// Only attack and mix matter here: an attack of 0.01 without mix gives a detector attack of 10 ms
// and a compensation of 1.536 dB.
template <typename T>
void LevelDetector<T>::setTimes (const CompressorSettings::Times& times)
{
    // A slower detector reads less of a peak, so more is added to its level.
    struct { double attack, compensation; } detector = { 0.025, 2.237 };

    if (times.attack <= 0.0095)
        detector = { 0.001, 0.547 };
    else if (times.attack <= 0.0245)
        detector = { 0.01, 1.536 };

    // Interpolates geometrically, so both ends have to be above 0: halfway between 0.05 and 0.001
    // s lies about 0.0071 s.
    const auto blend = [mix = times.mix] (double from, double to)
    {
        return mix == 0.0 ? from : std::exp ((1.0 - mix) * std::log (from) + mix * std::log (to));
    };

    const auto lowPass = getSmoothingLowPass (sampleRate);
    follower.compensation = blend (decibelsToGain (detector.compensation), decibelsToGain (0.878));
    follower.lowPass.setCoefficients (BiquadCoefficients::makeLowPass (lowPass, butterworthQ));
    follower.envelope.design (getTimeFrequency (blend (detector.attack, 5.0e-5), sampleRate),
                              getTimeFrequency (blend (0.05, 0.001), sampleRate), lowPass, 0.0, true);
}

template <typename T>
void LevelDetector<T>::setSidechainFilter (const CompressorSettings::SidechainFilter& filter)
{
    if (! filter.allPassOn)
    {
        ringInSamples = 0;
    }
    else if (filter != sidechainFilter.settings)
    {
        // Starting over now would make a filter audible that has not rung in yet.
        if (ringInSamples > 0)
            return;         // filterSidechain comes back to it

        // An all-pass swallows a tone until it rings in full, after six periods.
        formerSidechainFilter = sidechainFilter;
        sidechainFilter.allPass.reset();
        // At a sample rate of 48000 and 120 Hz this is 2400 samples.
        ringInSamples = int (6.0 * sampleRate / filter.hertz);
    }

    // Read before the new design: when the high pass is switched, both sections change their kind,
    // and the chain is settled on this value.
    const auto lastOutput = sidechainFilter.highPass.getLastOutput();
    const auto highPassWasOn = std::exchange (sidechainFilter.settings, filter).highPassOn;
    sidechainFilter.design (sampleRate);

    if (highPassWasOn != filter.highPassOn)
        sidechainFilter.highPass.settle (lastOutput);
}

template <typename T>
void LevelDetector<T>::SidechainFilter::design (double sampleRate)
{
    if (settings.highPassOn)
    {
        // The formula has no solution below 23.757 Hz.
        const auto f = std::max (24.0, settings.hertz), f2 = f * f;
        // A lower frequency gives a higher q: about 4.56 at 24 Hz, but 0.385 at 120 Hz.
        const auto q = 236410735106.01834 * f
                        / std::sqrt (1.873733445464774e19 * f2 * f2 + 1.1178007134673595e23 * f2
                                     - 6.905339660024878e25);
        const auto design = BiquadCoefficients::makeHighPass (35.15 / sampleRate, q);
        highPass[0].setCoefficients (design);
        highPass[1].setCoefficients (design);
    }
    else
    {
        // Switched off, the chain still filters, with a low shelf and a high pass at 1 Hz.
        highPass[0].setCoefficients (BiquadCoefficients::makeLowShelf (296.0 / sampleRate, -3.02, 0.7));
        highPass[1].setCoefficients (BiquadCoefficients::makeHighPass (1.0 / sampleRate, 0.5));
    }

    if (settings.allPassOn)
        for (int i = 0; i < 6; ++i)
            allPass[i].setCoefficients (i < 3 ? BiquadCoefficients::makeAllPass (settings.hertz / sampleRate,
                                                                                 std::numbers::sqrt3)
                                              : BiquadCoefficients::makeAllPass (200.0 / sampleRate, 0.5));
}

template <typename T>
void LevelDetector<T>::SidechainFilter::process (T* samples, int count)
{
    highPass.processBlock (samples, count);

    if (settings.allPassOn)
        allPass.processBlock (samples, count);

    for (int i = 0; i < count; ++i)
        samples[i] = eachLane (samples[i], [] (double x) { return std::abs (x); });
}

template <typename T>
void LevelDetector<T>::filterSidechain (T* samples, int count)
{
    if (settings.sidechainFilter != sidechainFilter.settings)
        setSidechainFilter (settings.sidechainFilter);

    if (ringInSamples == 0)
        return sidechainFilter.process (samples, count);

    // With 40 samples left and blocks of 32, the first block is all ringing. The second takes 8
    // samples from the former filter and 24 from the new one, through the call at the end, which
    // also picks up settings that had to wait.
    const auto ringing = std::min (ringInSamples, count);
    Block<T> unheard;
    std::copy_n (samples, ringing, unheard.begin());
    sidechainFilter.process (unheard.samples, ringing);
    formerSidechainFilter.process (samples, ringing);
    ringInSamples -= ringing;

    if (ringing < count)
        filterSidechain (samples + ringing, count - ringing);
}

template <typename T>
void LevelDetector<T>::reset()
{
    sidechainFilter.highPass.reset();
    sidechainFilter.allPass.reset();
    sidechainFilter.settings = settings.sidechainFilter;        // they may have waited for the former ones
    sidechainFilter.design (sampleRate);
    ringInSamples = 0;
    follower.lowPass.reset();
    follower.envelope.reset();
    follower.meter.reset();
}

template <typename T>
void LevelDetector<T>::process (const T* sidechain, T* level, int count)
{
    std::copy_n (sidechain, count, level);
    filterSidechain (level, count);

    auto f = follower;      // a local copy stays in registers, since the output can't alias it

    for (int i = 0; i < count; ++i)
        level[i] = f.process (level[i]);

    // Without this the filter states and the reading for getLevel would be lost with the copy.
    follower = f;
}

template class LevelDetector<double>;
template class LevelDetector<S_Sample>;

} // namespace qelt
