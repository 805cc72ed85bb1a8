#include "kelvor/engine/KelvorEngine.h"

namespace qelt
{

template <typename Function>
void KelvorEngine::forEachEngine (Function&& function)
{
    function (stereoEngine);
    function (monoEngine);
}

template <typename Function>
void KelvorEngine::forEachCompressor (Function&& function)
{
    forEachEngine ([&] (auto& engine) { engine.forEachCompressor (function); });
}

void KelvorEngine::prepare (double sampleRate, Quality quality)
{
    forEachEngine ([=] (auto& engine) { engine.prepare (sampleRate, quality); });
    reset();
}

void KelvorEngine::reset()
{
    forEachEngine ([] (auto& engine) { engine.reset(); });
}

void KelvorEngine::setMono (bool shouldBeMono)
{
    // Its delay and filters still hold the sound from when it was last in use.
    if (mono != shouldBeMono)
        reset();

    mono = shouldBeMono;
}

void KelvorEngine::process (Block<S_Sample>& frames, const Block<S_Sample>& sidechain, bool bypassRequest)
{
    if (! mono)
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
    forEachCompressor ([=] (auto& compressor)
    {
        compressor.setTimes (attackSeconds, releaseSeconds, mix, releaseToLevel);
    });
}

void KelvorEngine::setCurve (double ratio, double knee, double threshold, bool kneeRule)
{
    forEachCompressor ([=] (auto& compressor) { compressor.setCurve (ratio, knee, threshold, kneeRule); });
}

void KelvorEngine::setSecondStage (bool on, double attackSeconds, double releaseSeconds, double firstStageShare)
{
    forEachCompressor ([=] (auto& compressor)
    {
        compressor.setSecondStage (on, attackSeconds, releaseSeconds, firstStageShare);
    });
}

void KelvorEngine::setSidechainFilter (double hertz, bool highPassOn, bool allPassOn)
{
    forEachCompressor ([=] (auto& compressor) { compressor.setSidechainFilter (hertz, highPassOn, allPassOn); });
}

void KelvorEngine::setMeterSpeed (int speed)
{
    forEachCompressor ([=] (auto& compressor) { compressor.meterSpeed = speed; });
}

void KelvorEngine::setFeedback (bool feedback)
{
    forEachEngine ([=] (auto& engine) { engine.setFeedback (feedback); });
}

void KelvorEngine::setSaturation (bool on)    { forEachEngine ([=] (auto& engine) { engine.setSaturation (on); }); }
void KelvorEngine::setDelta (bool on)               { forEachEngine ([=] (auto& engine) { engine.setDelta (on); }); }
void KelvorEngine::setBypassed (bool on)            { forEachEngine ([=] (auto& engine) { engine.setBypassed (on); }); }

void KelvorEngine::setGains (double makeup, double dryMix, double output)
{
    forEachEngine ([=] (auto& engine) { engine.setGains (makeup, dryMix, output); });
}

const KelvorCompressor& KelvorEngine::getCompressor() const
{
    return mono ? monoEngine.getCompressor (0) : stereoEngine.getCompressor (0);
}

} // namespace qelt
