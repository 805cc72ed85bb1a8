/*
 * Compresses and saturates audio in place, then works out the meter's reading. process() brings
 * the strips and glides up to date if the controls have changed or a reset came before, runs the
 * samples through, checks the result and last feeds the meter from the finished block. The sample
 * loop leaves the lowest gain and the loudest detector value of the block for the meter. prepare()
 * has to come first, since it sets the sample rate and the meters' filters.
 */
#include "quoin/dsp/SignalPath.h"
#include "sorrelton/dsp/AllFinite.h"
#include "quoin/dsp/MeterLaw.h"

namespace quoin
{

CompressorCore::Settings SignalPath::getCompressorSettings (const Controls& controls)
{
    // At position 0.3 the cube is 0.027, which gives 1.054, -45, 0.2919, 232 and 0.77 in the
    // normal case. At position 1 it gives 3, -45, 0, 22 and 0.
    const double position = controls.inputPosition;
    const auto cubed = position * position * position;
    const auto releaseMs = 322.0 - 300.0 * position;

    auto settings = controls.negative
        ? CompressorCore::Settings { position * 46.9 - 50.0, -20.0, 2.0, releaseMs, 0.0 }
        : CompressorCore::Settings { 2.0 * cubed + 1.0, -45.0, 0.3 - 0.3 * cubed, releaseMs, 1.1 - 1.1 * position };

    // Comes after the choice above, so the first two values still follow "Input" while the three
    // times become fixed.
    if (controls.relaxed)
    {
        settings.attackMs = 4.87;
        settings.releaseMs = 296.0;
        settings.rmsMs = 2.0;
    }

    return settings;
}

void SignalPath::prepare (double newSampleRate)
{
    sampleRate = static_cast<float> (newSampleRate);

    using Coefficients = sorrelton::BiquadCoefficients;
    outFollower.setup (sampleRate, Coefficients::lowPassOfBandwidth (sampleRate, 5.0, 2.0), 300.0, 300.0);
    grFollower.setup (sampleRate, Coefficients::lowPassOfBandwidth (sampleRate, 40.0, 2.0), 1.0, 300.0);

    reset();
}

void SignalPath::reset()
{
    outFollower.reset();
    grFollower.reset();

    for (auto& strip : strips)
    {
        strip.detectorFilter.reset();
        strip.saturator.reset();
        strip.compressor.reset();
    }

    // Makes the next configure() set up the strips even if the controls are the same, which is how
    // a new sample rate reaches them. It also lets the gains jump to their targets instead of
    // gliding from old ones.
    isConfigured = false;
}

void SignalPath::configure (const Controls& controls)
{
    if (isConfigured && controls == configured)
        return;

    for (auto& strip : strips)
    {
        strip.detectorFilter.setup (sampleRate, controls.deep);
        strip.saturator.configure (sampleRate);
        strip.compressor.configure (sampleRate, getCompressorSettings (controls));
    }

    // The gains are formed in single precision whatever the samples are. Fixed trims: -1.1 and +1.5 dB.
    const auto glideLength = isConfigured ? static_cast<int> (0.01f * sampleRate) : 0;
    // With -8 dB this is 0.398 * 0.881 = 0.351, or -9.1 dB. A glide whose target stays the same
    // isn't started again when another control changes.
    inputGain.setTarget (std::pow (10.0f, controls.inputDb * 0.05f) * std::pow (10.0f, -0.055f), glideLength);
    outputGain.setTarget (std::pow (10.0f, controls.outputDb * 0.05f) * std::pow (10.0f, 0.075f), glideLength);
    wetShare.setTarget (controls.bypassed ? 0.0f : controls.mixPercent * 0.01f, glideLength);

    configured = controls;
    isConfigured = true;
}

template <typename Sample>
void SignalPath::process (Sample* const* channels, int numChannels, int numSamples, const Controls& controls)
{
    configure (controls);

    // The block is still processed while the wet share glides to 0; after that the input is left
    // as it is.
    if (controls.bypassed && ! wetShare.isMoving())
        return;

    lowestGain = 1.0;
    loudestDetector = 0.0;

    if (numChannels == 1)
        processChannels<Sample, 1> (channels, numSamples, controls);
    else
        processChannels<Sample, 2> (channels, numSamples, controls);

    auto isSound = true;
    // The compressor is asked too, because a bad value in its state would spoil later blocks even
    // if this one came out finite.
    for (int c = 0; c < numChannels; ++c)
        isSound &= sorrelton::allFinite (channels[c], numSamples) && strips[c].compressor.isFinite();

    if (! isSound)
    {
        for (int c = 0; c < numChannels; ++c)
            std::fill_n (channels[c], numSamples, Sample());

        reset();
        return;
    }

    if (! controls.bypassed)
        updateMeter (channels, numChannels, numSamples, controls);
}

template <typename Sample, int numChannels>
void SignalPath::processChannels (Sample* const* channels, int numSamples, const Controls& controls)
{
    constexpr auto noiseDepth = 1.7782794e-4f; // -75 dB
    const auto linked = numChannels == 2 && ! controls.dualMono;

    for (int i = 0; i < numSamples; ++i)
    {
        // Taken once per sample, outside of the loop over the channels, so that both get the same
        // gains and a glide keeps its length.
        const auto gainIn = static_cast<Sample> (inputGain.next()), gainOut = static_cast<Sample> (outputGain.next()),
                   mix = static_cast<Sample> (wetShare.next());
        Sample audio[numChannels], detector[numChannels];

        for (int c = 0; c < numChannels; ++c)
        {
            audio[c] = channels[c][i] * gainIn;
            detector[c] = std::abs (strips[c].detectorFilter.process (audio[c]));
        }

        // The index is numChannels - 1 because this line is compiled for one channel too, where an
        // index of 1 would be outside of the array.
        if (linked)
            detector[0] = std::max (detector[0], detector[numChannels - 1]);

        loudestDetector = std::max<double> (loudestDetector, detector[0]);
        const auto firstGain = strips[0].compressor.process (detector[0]);
        lowestGain = std::min (lowestGain, firstGain);

        for (int c = 0; c < numChannels; ++c)
        {
            auto& strip = strips[c];
            // The first strip has to be processed before the second one follows it. In dual mono
            // each strip works from its own detector, but the meter still watches the first.
            const auto gain = c == 0 ? firstGain
                            : linked ? strip.compressor.follow (strips[0].compressor)
                                     : strip.compressor.process (detector[c]);
            const auto noise = Sample (1.0f + noiseDepth * float (noiseRandom()) / float (noiseRandom.max()));
            const auto wet = strip.saturator.process (audio[c]) * static_cast<Sample> (gain) * gainOut * noise;
            // Written as a difference so that a share of 0 leaves a finite input exactly as it
            // was.
            channels[c][i] += (wet - channels[c][i]) * mix;
        }
    }
}

template <typename Sample>
void SignalPath::updateMeter (Sample* const* channels, int numChannels, int numSamples, const Controls& controls)
{
    if (controls.metersGainReduction)
    {
        auto reading = noReductionReading;

        // In silence the reading goes straight to the resting value. Otherwise the follower gets
        // the block's lowest gain once per sample, so its speed doesn't hang on the number of
        // blocks.
        if (loudestDetector > 0.0)
            for (int i = 0; i < numSamples; ++i)
                reading = grFollower.process (noReductionReading * lowestGain);

        grMeterValue.store (reading, std::memory_order_relaxed);
    }
    else if (numSamples > 0)
    {
        auto reading = 0.0;

        for (int i = 0; i < numSamples; ++i)
        {
            // The right channel counts half.
            const auto right = numChannels == 2 ? 0.5 * std::abs (channels[1][i]) : 0.0;
            reading = outFollower.process (std::abs (channels[0][i]) + right);
        }

        outMeterValue.store (reading * 5.308844442309884, std::memory_order_relaxed);
    }
}

// The template's body is in this file, so these are the sample types that other code can link to.
template void SignalPath::process<float> (float* const*, int, int, const Controls&);
template void SignalPath::process<double> (double* const*, int, int, const Controls&);

} // namespace quoin
