/*
 * Runs the whole effect on a block in place: pre-delay, input width and high-pass, the reverb
 * core, the shelves, the mix with the dry signal and the on/off fade. process() cuts the block
 * into slices that fit the buffers made by prepare(), and between slices it moves gliding settings
 * on. Settings arrive in `target` and reach the parts through applySettings(), from `settings`,
 * which trails behind during a glide. Until the first samples are processed, new settings and the
 * on state apply at once.
 */
#include "corvel/dsp/ReverbEngine.h"

namespace corvel
{

namespace
{
    /** Longer blocks are cut. Small enough to stay in the processor's cache. */
    constexpr int sliceLength = 256;
    constexpr float longestPreDelaySeconds = 2.0f;

    /** 120 dB over full scale: whatever reaches it came from a fault, and would ring on for minutes. */
    constexpr float loudestSound = 1.0e6f;

    /** These settings glide in steps, each too small to be heard. */
    constexpr float EngineSettings::* glidingSettings[] = {
        &EngineSettings::decaySeconds, &EngineSettings::characterA, &EngineSettings::characterB,
        &EngineSettings::lowShelfDb, &EngineSettings::highShelfDb, &EngineSettings::stereoInput };
    constexpr int glideSteps = 400;
    constexpr float glideSeconds = 0.2f;

    /** Destinations of the engine's own modulation signals. */
    enum Destination { none, toPreDelay, toLowShelf, toHighShelf, toMix };

    /** When a slot runs: the pre-delay's slots first, then the others before or after the reverb. */
    enum Step { beforePreDelay, beforeCore, afterCore };

    // Turns a setting's code into the index of a signal in the engine's own matrix.
    Destination decodeDestination (int code)
    {
        switch (code)
        {
            case 1:   return toPreDelay;
            case 7:   return toLowShelf;
            case 8:   return toHighShelf;
            case 10:  return toMix;
            default:  return none;      // nothing, or the tanks'
        }
    }
}

void ReverbEngine::prepare (const juce::dsp::ProcessSpec& spec)
{
    sampleRate = (float) spec.sampleRate;

    for (auto& line : preDelay)
        line.prepare (longestPreDelaySeconds * sampleRate, sliceLength);

    for (auto& channel : dry)
        channel.assign (sliceLength, 0.0f);

    delayTimes.assign (sliceLength, 0.0f);
    modulators.prepare (spec.sampleRate, sliceLength);
    core.prepare (spec.sampleRate, sliceLength);
    onFade.reset (spec.sampleRate, 0.01);
    mix.reset (spec.sampleRate, 0.01);
    // Comes last: it applies the settings, which needs the sample rate and the prepared parts.
    reset();
}

void ReverbEngine::reset()
{
    // The next settings and on state jump instead of gliding, until process() gets samples.
    hasPlayed = false;
    clearSound();
}

/** Fades and glides come to their end. */
void ReverbEngine::clearSound()
{
    endGlides();

    for (auto& line : preDelay)
        line.reset();

    modulators.reset();
    core.reset();
    inputHighPassState = {};

    for (auto* shelf : { &lowShelf, &highShelf })
        shelf->lowState = shelf->highState = {};

    onFade.setCurrentAndTargetValue (onFade.getTargetValue());
}

void ReverbEngine::setOn (bool on)
{
    // The delay lines still hold the sound from before the rest.
    if (on && isResting())
        clearSound();

    onFade.setTargetValue (on ? 1.0f : 0.0f);

    // A fade would take the first beat from a track whose reverb is bypassed.
    if (! hasPlayed)
        onFade.setCurrentAndTargetValue (onFade.getTargetValue());
}

bool ReverbEngine::isResting() const
{
    // A target of 0 isn't enough, since a fade-out still needs the wet signal until it is done.
    return onFade.getTargetValue() == 0.0f && ! onFade.isSmoothing();
}

bool ReverbEngine::modulates (int destination) const
{
    return modulators.get (destination) != nullptr;
}

void ReverbEngine::setParameters (const EngineSettings& s)
{
    const auto before = std::exchange (settings, s);
    target = s;
    mix.setTargetValue (s.mix);

    if (! hasPlayed)
        return endGlides();

    // The new settings hold at once except for these, which go back to where they were, maybe in
    // the middle of an earlier glide.
    for (const auto setting : glidingSettings)
        settings.*setting = before.*setting;

    glideStepsLeft = settings == target ? 0 : glideSteps;
    // Makes the first step due at the start of the next slice.
    samplesToGlideStep = 0;
    applySettings();
}

void ReverbEngine::endGlides()
{
    mix.setCurrentAndTargetValue (target.mix);
    glideStepsLeft = 0;
    settings = target;
    applySettings();
}

void ReverbEngine::takeGlideStep()
{
    for (const auto setting : glidingSettings)
        settings.*setting += (target.*setting - settings.*setting) / (float) glideStepsLeft;

    if (--glideStepsLeft == 0)
        settings = target;

    // 24 samples at 48 kHz. Below 2000 Hz the quotient would be 0, and the steps would pass
    // without any sound between them.
    samplesToGlideStep = std::max (1, (int) (glideSeconds * sampleRate / glideSteps));
    applySettings();
}

void ReverbEngine::applySettings()
{
    const auto& s = settings;
    std::array<int, 3> destinations, steps;

    for (size_t i = 0; i < destinations.size(); ++i)
    {
        destinations[i] = decodeDestination (s.slotDestination[i]);
        // Slots for the pre-delay ignore their stage, because their signal is read before the
        // other steps run.
        steps[i] = destinations[i] == toPreDelay ? beforePreDelay : s.slotStage[i] == 1 ? afterCore : beforeCore;
    }

    // Must come before modulates() and updateFilters(), which ask the matrix which destinations
    // are in use.
    modulators.setRoutes (s.slots, destinations, s.slotDepth, steps);

    const bool active = s.preDelayMs > 0.01f || modulates (toPreDelay);

    // The line isn't fed while it's off: what it holds is old.
    if (active && ! preDelayActive)
        for (auto& line : preDelay)
            line.reset();

    preDelayActive = active;
    preDelaySamples = sampleRate * s.preDelayMs * 0.001f;
    // A full modulation signal moves the delay by 20 ms plus a fifth of its length: at 48 kHz, 100
    // ms is 4800 samples and the span is 1920.
    preDelayModSpan = sampleRate * 0.001f * 20.0f + 0.2f * preDelaySamples;

    updateFilters();
    core.setParameters (s);
}

void ReverbEngine::updateFilters()
{
    using Design = juce::dsp::IIR::ArrayCoefficients<float>;

    // No filter can be designed without a sample rate. prepare() comes back here through reset().
    if (sampleRate == 0.0f)
        return;

    inputHighPass = Design::makeHighPass (sampleRate, 128.0f);

    // A modulated shelf swings by 10 dB, up with a positive depth and down otherwise.
    const auto update = [&] (Shelf& shelf, int destination, float decibels, const auto& design)
    {
        float depth = 0.0f, low = decibels, high = decibels;

        for (size_t i = 0; i < settings.slotDestination.size(); ++i)
            if (decodeDestination (settings.slotDestination[i]) == destination)
                depth += settings.slotDepth[i];

        // For a setting of 4 dB a positive depth gives the range 4 to 10 dB, and a negative one -6
        // to 4 dB. The depths of several slots are added first. Without modulation both ends are
        // equal.
        if (depth > 0.0f)
            high = std::min (10.0f, decibels + 10.0f);
        else if (modulates (destination))
            low = std::max (-10.0f, decibels - 10.0f);

        shelf.low = design (low);
        shelf.high = design (high);
    };

    update (lowShelf, toLowShelf, settings.lowShelfDb, [&] (float decibels)
    {
        return Design::makeLowShelf (sampleRate, 300.0f, 0.25f, juce::Decibels::decibelsToGain (decibels));
    });

    update (highShelf, toHighShelf, settings.highShelfDb, [&] (float decibels)
    {
        return makeHighShelf (4000.0f, sampleRate, 0.25f, decibels);
    });
}

//==============================================================================
void ReverbEngine::process (juce::dsp::AudioBlock<float> block)
{
    const int channelCount = std::min (2, (int) block.getNumChannels());
    const int total = (int) block.getNumSamples();

    if (sampleRate == 0.0f || channelCount == 0)
        return;

    // Counts at rest too, so switching on after a bypassed block fades in.
    hasPlayed = hasPlayed || total > 0;

    // Once the fade-out is done, the rest of the block stays as it came in.
    for (int done = 0, count = 0; done < total && ! isResting(); done += count)
    {
        count = std::min (sliceLength, total - done);

        if (glideStepsLeft > 0)
        {
            if (samplesToGlideStep == 0)
                takeGlideStep();

            // A slice ends where the next glide step is due, so settings don't change within one.
            count = std::min (count, samplesToGlideStep);
            samplesToGlideStep -= count;
        }

        // In mono both pointers are the same.
        float* const channels[] = { block.getChannelPointer (0) + done,
                                    block.getChannelPointer ((size_t) channelCount - 1) + done };
        processSlice (channels, channelCount, count);

        int broken = 0;

        for (int c = 0; c < channelCount; ++c)
            for (int i = 0; i < count; ++i)
                broken += ! (std::abs (channels[c][i]) < loudestSound);     // true for NaN

        if (broken != 0)
        {
            // One bad sample silences the whole slice in both channels, as the fault may sit in
            // any of the states. This also ends the fade, so a fault during a fade-out leads
            // straight to rest.
            clearSound();

            for (int c = 0; c < channelCount; ++c)
                std::fill (channels[c], channels[c] + count, 0.0f);
        }
    }
}

void ReverbEngine::processSlice (float* const* channels, int channelCount, int count)
{
    // Saved first, since everything below works in place and both the mix and the fade need the
    // input.
    for (int c = 0; c < channelCount; ++c)
        std::copy (channels[c], channels[c] + count, dry[(size_t) c].begin());

    modulators.beginBlock();
    modulators.render (beforePreDelay, channels[0], count);

    if (preDelayActive)
        processPreDelay (channels, channelCount, count);

    // A slot that follows the level hears the left channel at this point, after the pre-delay. In
    // the last step it hears the core's output instead.
    modulators.render (beforeCore, channels[0], count);

    if (settings.stereoInput < 1.0f && channelCount == 2)
    {
        // 0 puts the mean of both channels on each side, 0.5 mixes 0.75 with 0.25, and 1 would
        // change nothing.
        const float own = 0.5f + 0.5f * settings.stereoInput, other = 1.0f - own;

        for (int i = 0; i < count; ++i)
        {
            const float l = channels[0][i], r = channels[1][i];
            channels[0][i] = own * l + other * r;
            channels[1][i] = own * r + other * l;
        }
    }

    if (settings.inputHighPassOn)
    {
        for (int i = 0; i < count; ++i)
        {
            const StereoSample x { channels[0][i], channels[channelCount - 1][i] };
            const StereoSample y = inputHighPassState.process (inputHighPass, x);
            channels[0][i] = y[0];
            channels[channelCount - 1][i] = y[channelCount - 1];
        }
    }

    core.process (channels, channelCount, count);
    modulators.render (afterCore, channels[0], count);
    processShelves (channels[0], channels[channelCount - 1], count);
    mixWithDry (channels, channelCount, count);

    if (onFade.isSmoothing())
    {
        // A fade may end within a slice; its last value then holds. At 48 kHz, 10 ms are 480
        // samples, so the second slice of 256 has 32 samples that are purely dry or wet.
        for (int i = 0; i < count; ++i)
        {
            const float share = onFade.getNextValue();

            for (int c = 0; c < channelCount; ++c)
                channels[c][i] = dry[(size_t) c][(size_t) i] * (1.0f - share) + channels[c][i] * share;
        }
    }
}

void ReverbEngine::mixWithDry (float* const* channels, int channelCount, int count)
{
    const float* modulation = modulators.get (toMix);

    for (int i = 0; i < count; ++i)
    {
        // Taken once per sample and not per channel, so that both channels glide together.
        const float share = mix.getNextValue();
        const float wet = modulation == nullptr ? share : juce::jlimit (0.0f, 1.0f, share + modulation[i]);

        for (int c = 0; c < channelCount; ++c)
            channels[c][i] = channels[c][i] * wet + dry[(size_t) c][(size_t) i] * (1.0f - wet);
    }
}

void ReverbEngine::processPreDelay (float* const* channels, int channelCount, int count)
{
    const float longest = longestPreDelaySeconds * sampleRate;
    const float* modulation = modulators.get (toPreDelay);

    if (modulation != nullptr)
        for (int i = 0; i < count; ++i)
            delayTimes[(size_t) i] = juce::jlimit (1.0f, longest, modulation[i] * preDelayModSpan + preDelaySamples);

    for (int c = 0; c < channelCount; ++c)
    {
        auto& line = preDelay[(size_t) c];
        // The input has to be stored before the read puts the delayed signal in its place.
        line.write (channels[c], count);

        if (modulation != nullptr)
            line.readLinear (channels[c], delayTimes.data(), count, count);
        else
            line.readLinear (channels[c], std::min (longest, preDelaySamples), count, count);
    }
}

void ReverbEngine::processShelves (float* left, float* right, int count)
{
    const float* lowBlend = modulators.get (toLowShelf);
    const float* highBlend = modulators.get (toHighShelf);
    Shelf low = lowShelf, high = highShelf;     // local ones stay in the registers

    for (int i = 0; i < count; ++i)
    {
        const StereoSample x { left[i], right[i] };
        const StereoSample y = high.process (low.process (x, lowBlend, i), highBlend, i);
        left[i] = y[0];
        right[i] = y[1];
    }

    // The copies carry the filter states, so without this the next slice would start from old
    // ones.
    lowShelf = low;
    highShelf = high;
}

} // namespace corvel
