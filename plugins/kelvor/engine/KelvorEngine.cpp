#include "kelvor/engine/KelvorEngine.h"

namespace qelt
{

void KelvorEngine::prepare (double newSampleRate)
{
    sampleRate = newSampleRate;
    const auto quality = getQuality();
    stereoEngine.prepare (sampleRate, quality);
    monoEngine.prepare (sampleRate, quality);
}

void KelvorEngine::reset()
{
    stereoEngine.reset();
    monoEngine.reset();
}

void KelvorEngine::setQuality (Quality quality)
{
    stereoEngine.prepare (sampleRate, quality);
    monoEngine.prepare (sampleRate, quality);
    reset();
}

Quality KelvorEngine::getQuality() const        { return stereoEngine.getQuality(); }
int KelvorEngine::getLatencySamples() const     { return stereoEngine.getLatencySamples(); }

void KelvorEngine::process (Block<S_Sample>& frames, const Block<S_Sample>& sidechain, bool bypassRequest)
{
    if (! isMono())
        return stereoEngine.process (frames.samples, sidechain.samples, frames.count, bypassRequest, externalSidechain);

    Block<double> left, leftSidechain;
    left.count = leftSidechain.count = frames.count;

    for (int i = 0; i < frames.count; ++i)
    {
        left[i] = frames[i][0];
        leftSidechain[i] = sidechain[i][0];
    }

    process (left, leftSidechain, bypassRequest);

    for (int i = 0; i < frames.count; ++i)
        frames[i] = left[i];
}

void KelvorEngine::process (Block<double>& samples, const Block<double>& sidechain, bool bypassRequest)
{
    monoEngine.process (samples.samples, sidechain.samples, samples.count, bypassRequest, externalSidechain);
}

void KelvorEngine::setTimes (double attackSeconds, double releaseSeconds, double mix, bool releaseToLevel)
{
    withActive ([&] (auto& engine) { engine.forEachCompressor ([&] (KelvorCompressor& compressor)
    {
        compressor.setTimes (attackSeconds, releaseSeconds, mix, releaseToLevel);
    }); });
}

void KelvorEngine::setCurve (double ratio, double knee, double threshold, bool kneeRule)
{
    withActive ([&] (auto& engine) { engine.forEachCompressor ([&] (KelvorCompressor& compressor)
    {
        compressor.setCurve (ratio, knee, threshold, kneeRule);
    }); });
}

void KelvorEngine::setSecondStage (bool on, double attackSeconds, double releaseSeconds, double firstStageShare)
{
    withActive ([&] (auto& engine) { engine.forEachCompressor ([&] (KelvorCompressor& compressor)
    {
        compressor.setSecondStage (on, attackSeconds, releaseSeconds, firstStageShare);
    }); });
}

void KelvorEngine::setSidechainFilter (double hertz, bool highPassOn, bool allPassOn)
{
    withActive ([&] (auto& engine) { engine.forEachCompressor ([&] (KelvorCompressor& compressor)
    {
        compressor.setSidechainFilter (hertz, highPassOn, allPassOn);
    }); });
}

void KelvorEngine::setFeedback (bool feedback)      { withActive ([=] (auto& engine) { engine.setFeedback (feedback); }); }
void KelvorEngine::setSaturation (bool on)          { withActive ([=] (auto& engine) { engine.setSaturation (on); }); }
void KelvorEngine::setDelta (bool on)               { withActive ([=] (auto& engine) { engine.setDelta (on); }); }
void KelvorEngine::setBypassed (bool on)            { withActive ([=] (auto& engine) { engine.setBypassed (on); }); }

void KelvorEngine::setGains (double makeup, double dryMix, double output)
{
    withActive ([=] (auto& engine) { engine.setGains (makeup, dryMix, output); });
}

void KelvorEngine::setMeterSpeed (int speed)
{
    const auto set = [=] (KelvorCompressor& compressor) { compressor.meterSpeed = speed; };
    stereoEngine.forEachCompressor (set);
    monoEngine.forEachCompressor (set);
}

const KelvorCompressor& KelvorEngine::getCompressor() const
{
    return isMono() ? monoEngine.getCompressor (0) : stereoEngine.getCompressor (0);
}

} // namespace qelt
