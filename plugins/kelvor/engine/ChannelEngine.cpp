/*
 * Compresses one signal in place, a single channel or a pair, and blends in the makeup, dry mix,
 * saturation, output gain and bypass. process() handles bypass and delays, compress() the change
 * of sample rates, computeGains() the way from detector to gain, and apply() the use of that gain.
 * The three fades cross between a first signal, the input or the bare change, and the processed
 * one. prepare() must come before any processing, as it sets rates and delay lengths. A block may
 * hold at most Block<T>::capacity samples, because the buffers have that fixed size.
 */
#include "kelvor/engine/ChannelEngine.h"

namespace qelt
{

template <typename T>
void ChannelEngine<T>::prepare (double newHostRate, Quality newQuality, int latencyStep, bool newDifferenceMode)
{
    hostRate = newHostRate;
    quality = newQuality;
    differenceMode = newDifferenceMode;
    oversampler.setQuality (quality, hostRate);

    const auto latency = oversampler.getLatencySamples();
    dryDelay.setLength (latency);
    // Fills the latency up to a multiple of latencyStep, which must not be zero. A latency of 37
    // with a step of 16 gives (16 - 5) % 16 = 11, so 48 in all; the outer remainder turns a full
    // step into 0.
    outputDelay.setLength ((latencyStep - latency % latencyStep) % latencyStep);

    const auto detectorRate = hostRate * oversampler.getFactor();
    const auto audioRate = oversampler.isAudioRaised() ? detectorRate : hostRate;

    detector.setSampleRate (detectorRate);

    for (auto* compressor : compressors)
        compressor->setSampleRate (detectorRate);

    makeup.setSampleRate (audioRate);
    dryMix.setSampleRate (audioRate);
    saturator.setSampleRate (audioRate);
    outputGain.setSampleRate (hostRate);
    // This fade runs in apply(), at the rate of the audio there. The other two run in compress(),
    // after the return to the host's rate.
    deltaFade.setLength (getFadeLength (audioRate));
    outputGainFade.setLength (getFadeLength (hostRate));
    bypassFade.setLength (getFadeLength (hostRate));
    emptyFilters();
    // Applied again because the saturator's switch depends on the quality and the rate, which have
    // just changed.
    setSettings (settings);
}

// Clears the running state but keeps rates, delay lengths and settings.
template <typename T>
void ChannelEngine<T>::reset()
{
    detector.reset();

    for (auto* compressor : compressors)
        compressor->reset();

    makeup.reset();
    dryMix.reset();
    outputGain.reset();
    emptyFilters();
}

/** Also takes the fades to their ends. */
template <typename T>
void ChannelEngine<T>::emptyFilters()
{
    oversampler.reset();
    dryDelay.reset();
    outputDelay.reset();
    saturator.reset();

    bypassFade.headForFirst (settings.bypassed);
    deltaFade.headForFirst (settings.delta);
    outputGainFade.headForFirst (settings.delta);

    for (auto* fade : { &bypassFade, &deltaFade, &outputGainFade })
        fade->settle();
}

template <typename T>
void ChannelEngine<T>::setSettings (const KelvorSettings& s)
{
    // Must be taken before the settings are replaced, as getCompressor() may return another one
    // afterwards. That one then takes over the state, so the reduction goes on from where it was.
    const auto& former = getCompressor();
    settings = s;

    if (&getCompressor() != &former)
        getCompressor().copyState (former);

    // A copy, so the stored settings keep the user's times and repeated calls don't multiply them
    // twice. With feedback, an attack of 10 becomes 25.6 and a release of 100 becomes 120.
    auto compressor = s.compressor;

    // The feedback itself makes the reduction faster.
    if (s.feedback)
    {
        compressor.times.attack *= 2.56;
        compressor.times.release *= 1.2;
    }

    detector.setSettings (compressor);
    getCompressor().setSettings (compressor);

    // The saturator still holds the sound from before.
    if (deltaFade.isAtFirst() && ! s.delta)
        saturator.reset();

    // In live quality the saturator needs a high host rate: it is off at 48000 and on at 96000.
    saturator.setOn (s.saturation && (quality != Quality::live || hostRate >= 88200.0));
    deltaFade.headForFirst (s.delta);
    outputGainFade.headForFirst (s.delta);
    makeup.setTarget (s.makeup);
    dryMix.setTarget (s.dryMix);
    outputGain.setTarget (s.output);
}

template <typename T>
void ChannelEngine<T>::hurryGains()
{
    makeup.hurry();
    dryMix.hurry();
    outputGain.hurry();
}

template <typename T>
void ChannelEngine<T>::process (T* samples, const T* sidechain, int count, bool bypassRequest)
{
    const auto toInput = settings.bypassed || bypassRequest;

    // The filters still hold the sound from before the bypass. Emptied, they give silence for as long as the latency.
    if (bypassFade.isAtFirst() && ! toInput)
    {
        oversampler.reset();
        saturator.reset();
        // Until the filters have filled again, the output stays at the delayed input, or the fade
        // would lead into silence.
        bypassFade.holdFirst (oversampler.getLatencySamples());
    }

    bypassFade.headForFirst (toInput);

    // The fade may end within the block. What comes after it isn't compressed, however the host cuts its blocks.
    const auto audible = toInput ? std::min (count, bypassFade.getPosition()) : count;

    // With 512 samples and 100 left in the fade, this takes the first 100 and the loop below just
    // delays the other 412. Either way each sample enters dryDelay exactly once, which keeps the
    // delayed input in line.
    if (audible > 0)
        compress (samples, sidechain, audible);

    for (int i = audible; i < count; ++i)
        samples[i] = dryDelay.process (samples[i]);

    // Bypassed samples pass here too, so the latency doesn't change with the bypass.
    for (int i = 0; i < count; ++i)
        samples[i] = outputDelay.process (samples[i]);
}

template <typename T>
void ChannelEngine<T>::compress (T* samples, const T* sidechain, int count)
{
    const auto externalSidechain = settings.externalSidechain;
    constexpr auto mostSamples = Oversampler<T>::mostSamples;
    const auto factor = oversampler.getFactor();
    const auto* detectorInput = externalSidechain ? sidechain : samples;

    T dry[Block<T>::capacity];
    alignas (64) T raisedDetector[mostSamples];
    Block<double> gains;
    gains.count = count;

    // Kept apart because samples is overwritten, while the difference mode and the bypass fade
    // still need the input.
    for (int i = 0; i < count; ++i)
        dry[i] = dryDelay.process (samples[i]);

    if (oversampler.isAudioRaised())
    {
        alignas (64) T raised[mostSamples], change[mostSamples];
        oversampler.raise (samples, raised, count);

        if (externalSidechain)
            oversampler.raiseSidechain (sidechain, raisedDetector, count);

        std::copy_n (raised, count * factor, change);

        // Works through the raised samples in runs of count, so the gain buffers need no more than
        // their normal size. With a count of 32 and a factor of 4, the runs start at 0, 32, 64 and
        // 96.
        for (int start = 0; start < count * factor; start += count)
        {
            computeGains ((externalSidechain ? raisedDetector : raised) + start, gains);
            apply (gains.samples, change + start, count);
        }

        // Only what the compressor changes goes through the filter down; the input itself comes by the delay. So what
        // isn't changed stays as it is, bit by bit.
        if (differenceMode)
            for (int i = 0; i < count * factor; ++i)
                change[i] -= raised[i];

        alignas (64) T lowered[Block<T>::capacity];
        oversampler.lower (change, lowered, count);

        if (differenceMode)
            for (int i = 0; i < count; ++i)
                lowered[i] += dry[i];

        std::copy_n (lowered, count, samples);
    }
    else
    {
        // Here just the detector runs at the raised rate. Its gains are brought down and applied
        // to audio that hasn't gone through the filters.
        if (factor > 1)
        {
            double raisedGains[mostSamples];
            oversampler.raiseDetector (detectorInput, raisedDetector, count);

            for (int start = 0; start < count * factor; start += count)
            {
                computeGains (raisedDetector + start, gains);
                // The next run overwrites gains, so they are collected first.
                std::copy (gains.begin(), gains.end(), raisedGains + start);
            }

            oversampler.lowerGains (raisedGains, gains.samples, count);
        }
        else
        {
            computeGains (detectorInput, gains);
        }

        apply (gains.samples, samples, count);
    }

    if (! outputGainFade.isAtFirst())
    {
        T withoutGain[Block<T>::capacity];
        std::copy_n (samples, count, withoutGain);
        outputGain.multiply (samples, count);

        for (int i = 0; i < count; ++i)
            samples[i] = outputGainFade.process (withoutGain[i], samples[i]);
    }

    for (int i = 0; i < count; ++i)
        samples[i] = bypassFade.process (dry[i], samples[i]);
}

// The overloads let computeGains() serve both sample types. Levels of 2 and 4 give 3.
static double getAverage (double level)         { return level; }
static double getAverage (S_Sample levels)      { return (levels[0] + levels[1]) * 0.5; }

// Both channels get the gain of their average level.
template <typename T>
void ChannelEngine<T>::computeGains (const T* detectorInput, Block<double>& gains)
{
    // The caller sets gains.count beforehand, and it decides how many samples are read.
    T levels[Block<T>::capacity];
    detector.process (detectorInput, levels, gains.count);

    Block<double> level;
    level.count = gains.count;

    for (int i = 0; i < level.count; ++i)
        level[i] = getAverage (levels[i]);

    getCompressor().process (level, gains);
}

template <typename T>
void ChannelEngine<T>::apply (const double* gains, T* samples, int count)
{
    T input[Block<T>::capacity], change[Block<T>::capacity];
    std::copy_n (samples, count, input);

    for (int i = 0; i < count; ++i)
    {
        samples[i] *= gains[i];
        // Taken before the makeup, so it holds the compressor's work alone. With an input of 1, a
        // gain of 0.5, no makeup and a dry share of 0.25, the sample ends at 0.625 and the change
        // at -0.375, which is exactly their difference.
        change[i] = samples[i] - input[i];
    }

    if (! deltaFade.isAtFirst())
        makeup.multiply (samples, count);

    for (int i = 0; i < count; ++i)
    {
        // Drawn once per sample and used for both signals, so they stay matched while the share
        // moves.
        const auto share = dryMix.getNext();
        samples[i] += (input[i] - samples[i]) * share;
        change[i] *= 1.0 - share;
    }

    if (! deltaFade.isAtFirst())
        saturator.process (samples, count);

    for (int i = 0; i < count; ++i)
        samples[i] = deltaFade.process (change[i], samples[i]);
}

// The bodies are in this source file, so a sample type without a line here would fail to link.
template class ChannelEngine<double>;
template class ChannelEngine<S_Sample>;

} // namespace qelt
