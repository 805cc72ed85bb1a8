/*
 * Routes blocks through one of four channel engines, two pairs of a stereo and a mono one, and
 * crossfades when the choice changes. setMono switches within a pair and setQuality prepares the
 * pair that isn't heard; both hand the running state on with takeOver and let fadeTo start the
 * handover. Until that ends, process runs the leaving and the active engine on the same input.
 * Settings reach only the active pair, so after a change of quality the leaving one fades out with
 * those it had.
 */
#include "kelvor/engine/KelvorEngine.h"

namespace qelt
{

void KelvorEngine::prepare (double newSampleRate, Quality quality)
{
    sampleRate = newSampleRate;
    engines[active.engines].stereo.prepare (sampleRate, quality, latencyStep, differenceMode);
    engines[active.engines].mono.prepare (sampleRate, quality, latencyStep, differenceMode);
    handover.headForFirst (false);
    handover.setLength (getFadeLength (sampleRate));
    reset();
}

void KelvorEngine::reset()
{
    engines[active.engines].stereo.reset();
    engines[active.engines].mono.reset();
    handover.settle();
}

/** The engine that is heard goes on until the chosen one has filled its filters, and then fades out. Returns false if
    they are the same. */
bool KelvorEngine::fadeTo (Choice next)
{
    // At position 0 the active engine hasn't been heard yet, so the one that leaves stays the
    // same. Past that the active one is audible and becomes the one to leave.
    if (handover.getPosition() > 0)
        leaving = active;

    active = next;

    // The filters of Live have no latency, but they ring.
    if (active == leaving)
        handover.settle();
    else
        handover.holdFirst (getLatencySamples() + 32);

    return active != leaving;
}

void KelvorEngine::setMono (bool shouldBeMono)
{
    // fadeTo returns false when the change goes back to the engine that is still heard. That one
    // has kept running, so takeOver would replace its state with that of an engine not heard yet.
    if (active.mono == shouldBeMono || ! fadeTo ({ active.engines, shouldBeMono }))
        return;

    auto& [stereo, mono] = engines[active.engines];

    if (shouldBeMono)
        mono.takeOver (stereo);
    else
        stereo.takeOver (mono);
}

void KelvorEngine::setQuality (Quality quality)
{
    // The engines that are heard go on. During two quick changes the active ones aren't heard yet.
    const auto next = 1 - (handover.getPosition() > 0 ? active : leaving).engines;
    auto& [stereo, mono] = engines[next];
    stereo.prepare (sampleRate, quality, latencyStep, differenceMode);
    mono.prepare (sampleRate, quality, latencyStep, differenceMode);

    // After a second quick change the spare pair is the active one already and would take over
    // from itself: with pair 0 heard, both changes pick pair 1.
    if (next != active.engines)
    {
        stereo.takeOver (engines[active.engines].stereo);
        mono.takeOver (engines[active.engines].mono);
    }

    fadeTo ({ next, active.mono });
}

template <typename T>
void KelvorEngine::process (Block<T>& samples, const Block<T>& sidechain, bool bypassRequest)
{
    if (handover.isAtSecond())
        return run (active, samples, sidechain, bypassRequest);

    // Processing is in place, so the leaving engine needs its own copy of the input.
    auto old = samples;
    run (leaving, old, sidechain, bypassRequest);
    run (active, samples, sidechain, bypassRequest);

    for (int i = 0; i < samples.count; ++i)
        samples[i] = handover.process (old[i], samples[i]);
}

template void KelvorEngine::process (Block<S_Sample>&, const Block<S_Sample>&, bool);
template void KelvorEngine::process (Block<double>&, const Block<double>&, bool);

void KelvorEngine::run (Choice choice, Block<S_Sample>& frames, const Block<S_Sample>& sidechain, bool bypassRequest)
{
    if (! choice.mono)
        return engines[choice.engines].stereo.process (frames.samples, sidechain.samples, frames.count, bypassRequest);

    Block<double> left, leftSidechain;
    left.count = leftSidechain.count = frames.count;

    for (int i = 0; i < frames.count; ++i)
    {
        left[i] = frames[i][0];
        leftSidechain[i] = sidechain[i][0];
    }

    run (choice, left, leftSidechain, bypassRequest);

    for (int i = 0; i < frames.count; ++i)
        frames[i] = left[i];
}

void KelvorEngine::run (Choice choice, Block<double>& samples, const Block<double>& sidechain, bool bypassRequest)
{
    // Blocks of one channel come here whatever choice.mono says, while getCompressor and getLevel
    // go by active.mono.
    engines[choice.engines].mono.process (samples.samples, sidechain.samples, samples.count, bypassRequest);
}

void KelvorEngine::setSettings (const KelvorSettings& settings)
{
    engines[active.engines].stereo.setSettings (settings);
    engines[active.engines].mono.setSettings (settings);
}

void KelvorEngine::hurryGains()
{
    engines[active.engines].stereo.hurryGains();
    engines[active.engines].mono.hurryGains();
}

const KelvorCompressor& KelvorEngine::getCompressor() const
{
    return active.mono ? engines[active.engines].mono.getCompressor() : getStereoCompressor();
}

double KelvorEngine::getLevel() const
{
    return active.mono ? engines[active.engines].mono.getLevel() : getStereoLevels()[0];
}

} // namespace qelt
