/*
 * Adds a sine to the sound, or filters the sound through a narrow band whose loudness can also
 * drive a sine or a noise. setFrequencyAndLevel leaves a new tuning under a lock, and process
 * picks up tuning and mode at the start of a block, so neither changes within one. process works
 * on the block in place and finally blends it with the untreated input, which makes switching on
 * and off gradual.
 */
#include "lumen/engine/ToneGenerator.h"
#include "qelt/dsp/Decibels.h"
#include <algorithm>
#include <numbers>

namespace qelt
{

// The sum of two even values from -1 to 1 lies between -2 and 2 and is most often near 0.
double TriangularNoise::next()
{
    const auto nextEven = [this]
    {
        seed = (seed * 1103515245u + 12345u) & 0x7fffffffu;
        return seed / 1073741823.5 - 1.0;
    };

    const auto first = nextEven();
    return first + nextEven();
}

static juce::uint32 takeSeed()
{
    static std::atomic<juce::uint32> last { 0 };
    return ++last;
}

ToneGenerator::ToneGenerator() : noise { takeSeed() } {}

void ToneGenerator::prepare (double newSampleRate)
{
    const juce::SpinLock::ScopedLockType lock (newTuningLock);
    sampleRate = newSampleRate;
    newTuning.band = AuditoryBand::design (newTuning.frequency, sampleRate);
    hasNewTuning = true;

    levelSmoother.setCoefficients (OnePoleCoefficients::makeLowPass (29.31744 / sampleRate));      // 25 ms
    mono.envelope.prepare (sampleRate);
    stereo.envelope.prepare (sampleRate);
    fadeLength = int (sampleRate + 0.5);
    fadePosition = on ? fadeLength : 0;
}

void ToneGenerator::setFrequencyAndLevel (double frequencyHz, double levelDecibels)
{
    // Written as a negation so that a frequency that is not a number is turned away too.
    if (! (frequencyHz > 0.0 && std::isfinite (frequencyHz) && std::isfinite (levelDecibels)))
        return;

    const juce::SpinLock::ScopedLockType lock (newTuningLock);
    newTuning = { frequencyHz, decibelsToGain (levelDecibels), AuditoryBand::design (frequencyHz, sampleRate) };
    hasNewTuning = true;
    on = true;
}

void ToneGenerator::takeTuning()
{
    // Only tries the lock, so that process never waits for a thread that is designing a band.
    const juce::SpinLock::ScopedTryLockType lock (newTuningLock);

    if (! lock.isLocked())
        return;     // it is there with the next block

    tuning = newTuning;
    hasNewTuning = false;

    mono.filter.setBand (tuning.band);
    stereo.filter.setBand (tuning.band);
    noiseFilter.setBand (tuning.band);
}

void ToneGenerator::takeMode()
{
    const auto isDynamic = [] (Mode m) { return m == Mode::dynamicSine || m == Mode::dynamicNoise; };
    const auto previous = std::exchange (mode, requestedMode.load());

    // The static sine passes the filters by, so their state is out of date when it ends.
    if ((mode == Mode::staticSine) != (previous == Mode::staticSine))
    {
        mono.filter.reset();
        stereo.filter.reset();
        noiseFilter.reset();
    }

    if (isDynamic (mode) != isDynamic (previous))
    {
        mono.envelope.reset();
        stereo.envelope.reset();
    }
}

double ToneGenerator::nextSine()
{
    if (tuning.frequency > sampleRate / 2.0)
        return 0.0;

    // phase counts in turns from 0 up to 1: a tone of 1000 Hz at 48000 Hz adds 1/48 for each
    // sample.
    const double next = phase + tuning.frequency / sampleRate;
    return std::sin (2.0 * std::numbers::pi * std::exchange (phase, next - std::floor (next)));
}

void ToneGenerator::makeNoise (Block<double>& samples)
{
    // +24 dB make up for the narrow band.
    std::generate (samples.begin(), samples.end(), [this] { return 15.848931924611144 * noise.next(); });
    noiseFilter.process (samples);
}

template <typename T>
void ToneGenerator::fade (const Block<T>& from, Block<T>& to)
{
    const auto step = on ? 1 : -1;

    for (int i = 0; i < to.count; ++i)
    {
        // fadePosition runs up or down over one second of samples, so switching midway turns round
        // from where it stands instead of jumping.
        const auto share = double (fadePosition) / fadeLength;
        to[i] = (1.0 - share) * from[i] + share * to[i];
        fadePosition = juce::jlimit (0, fadeLength, fadePosition + step);
    }
}

template <typename T>
void ToneGenerator::process (Block<T>& block, Listener<T>& listener)
{
    if (! isSounding())
        return;

    if (hasNewTuning)
        takeTuning();

    if (mode != requestedMode)
        takeMode();

    const auto input = block;

    if (mode == Mode::staticSine)
    {
        for (auto& sample : block)
            sample += levelSmoother.process (tuning.level) * nextSine();
    }
    else
    {
        listener.filter.process (block);

        if (mode != Mode::bandPass)
        {
            Block<double> carrier;
            carrier.count = block.count;

            if (mode == Mode::dynamicNoise)
                makeNoise (carrier);
            else
                std::generate (carrier.begin(), carrier.end(), [this] { return nextSine(); });

            Block<T> power;
            listener.envelope.process (block, power);

            // The envelope gives power, so its root is the amplitude; max keeps a value slightly
            // below 0 from turning into NaN.
            for (int i = 0; i < block.count; ++i)
                block[i] = eachLane (power[i], [] (double p) { return std::sqrt (std::max (0.0, p)); }) * carrier[i];
        }
    }

    fade (input, block);
}

// The template's body is visible only here, so each sample type that callers use must be listed.
template void ToneGenerator::process (Block<double>&, Listener<double>&);
template void ToneGenerator::process (Block<S_Sample>&, Listener<S_Sample>&);

} // namespace qelt
