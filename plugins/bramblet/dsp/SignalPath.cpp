/*
 * Runs audio through the engine in short slices, then applies makeup gain and the bypass crossfade
 * and feeds the meters. process() first calls configure(), which recomputes coefficients only
 * after a change of the controls or a reset. What must last from one slice to the next is kept in
 * the members and in state, and the meter values leave through two atomics.
 */
#include "bramblet/dsp/SignalPath.h"
#include "bramblet/dsp/MeterLaw.h"
#include "sorrelton/dsp/AllFinite.h"

namespace bramblet
{

void SignalPath::prepare (double newSampleRate)
{
    sampleRate = newSampleRate;
    levelRamp = 1.0f;
    reset();
}

void SignalPath::reset()
{
    engine.reset();
    state.noise = {};
    state.output = Stereo {};
    // Makes the next process() call configure() in full, which the engine needs after its reset.
    isConfigured = false;
}

static double getMakeupGain (const SignalPath::Controls& controls)
{
    return std::exp (controls.makeupDb * 0.115129255f);
}

void SignalPath::configure (const Controls& controls)
{
    if (isConfigured && controls == configured)
        return;

    // The first sound comes at its full level; later these gains glide.
    if (! isConfigured)
    {
        // Jumps straight to the target, so that processSlice() has nothing left to glide.
        bypassMix = controls.bypassed ? 1.0 : 0.0;
        makeupGain = getMakeupGain (controls);
    }

    engine.setup (sampleRate, controls.mode, controls.amount);

    state.noise.filter.setup (sampleRate, 10000.0);

    const auto setVuBallistics = [this] (sorrelton::MeterFollower& follower)
    {
        follower.setup (sampleRate, sorrelton::BiquadCoefficients::lowPass (sampleRate, 2.0, 0.85), 300.0, 300.0);
    };

    setVuBallistics (state.vuFollower);

    if (controls.grMeterToVu)
        setVuBallistics (state.grFollower);
    else
        state.grFollower.setup (sampleRate, sorrelton::BiquadCoefficients::lowPass (sampleRate, 5.0, 0.5), 1.0, 1500.0);

    configured = controls;
    isConfigured = true;
}

template <typename Sample>
void SignalPath::process (Sample* const* channels, int numChannels, int numSamples, const Controls& controls)
{
    configure (controls);

    // A block of 150 samples becomes slices of 64, 64 and 22, as the engine's buffers hold no
    // more.
    for (int start = 0; start < numSamples; start += BrambletEngine::maxSamples)
    {
        auto* const left = channels[0] + start;
        auto* const right = numChannels == 2 ? channels[1] + start : left;
        processSlice (left, right, std::min (numSamples - start, BrambletEngine::maxSamples), controls);
    }

    for (int i = 0; i < numChannels; ++i)
    {
        if (! sorrelton::allFinite (channels[i], numSamples))
        {
            // One bad channel silences both, since they share detectors and filters.
            for (int j = 0; j < numChannels; ++j)
                std::fill_n (channels[j], numSamples, Sample());

            reset();
            // This also wipes the coefficients of the noise filter and the meters. The reset above
            // has cleared isConfigured, so the next block sets them up again.
            state = {}; // the meters have heard it, too
            return;
        }
    }
}

template <typename Sample>
void SignalPath::processSlice (Sample* left, Sample* right, int numSamples, const Controls& controls)
{
    constexpr auto engineRests = 0.9999; // from this position of the bypass crossfade on
    const auto isStereo = left != right;

    BrambletEngine::Slice<Stereo> dry, wet;
    BrambletEngine::Slice<double> gainRatios, levelRamps;
    // Entry i is the mix before sample i and entry i + 1 the one after it, hence one more than
    // there are samples.
    std::array<double, BrambletEngine::maxSamples + 1> bypassMixes { bypassMix };
    const auto bypassTarget = controls.bypassed ? 1.0 : 0.0;
    int numWet = 0;

    for (int i = 0; i < numSamples; ++i)
    {
        // Adds 0.0001 per sample, so a start from 0 takes about 10000 samples. After prepare() a
        // single step brings it just above 1, where it stays.
        if (levelRamp <= 1.0f)
            levelRamp += 0.0001f;
        levelRamps[i] = levelRamp;

        dry[i] = Stereo { static_cast<double> (left[i]), static_cast<double> (right[i]) };
        // The engine gets only the samples that are still audible in the crossfade, packed without
        // gaps. After a switch to bypass from a mix of 0 the mix is 1 - 0.9^i, so 88 more samples
        // reach the engine before it rests.
        if (bypassMixes[i] < engineRests)
            wet[numWet++] = isStereo ? dry[i] * Stereo { levelRamp, 0.999999999 * levelRamp } : dry[i];

        bypassMixes[i + 1] = bypassMixes[i] * 0.9 + bypassTarget * 0.09999999999999998;
    }

    bypassMix = bypassMixes[numSamples];
    engine.process (wet, gainRatios, numWet);

    const auto makeupTarget = getMakeupGain (controls);
    auto& output = state.output;
    auto gainReduction = 0.0, vu = 0.0;
    // From here on it counts the samples read back from wet. The loop below must test the same
    // condition as the one above, or wet and dry would no longer belong together.
    numWet = 0;

    for (int i = 0; i < numSamples; ++i)
    {
        // 0.9 and 0.1 in single precision, whose sum is 1.
        makeupGain = 0.9f * makeupGain + 0.10000002384185791 * makeupTarget;

        if (bypassMixes[i] < engineRests)
        {
            output = wet[numWet] * state.noise.next() * static_cast<Sample> (makeupGain);
            // While the engine rests this keeps its last value, and the gain-reduction meter goes
            // on following that.
            state.gainRatio = gainRatios[numWet];
            ++numWet;
        }

        // At a mix of 0 the output stays as processed; near 1 it is replaced by the dry sound
        // almost entirely.
        output += (dry[i] - output) * bypassMixes[i + 1];
        if (! controls.bypassed)
            output *= levelRamps[i];

        left[i] = static_cast<Sample> (output[0]);
        // In mono this writes the same sample again, so the second channel's value is the one that
        // remains.
        right[i] = static_cast<Sample> (output[1]);

        gainReduction = state.grFollower.process (toGrReading (state.gainRatio));
        vu = state.vuFollower.process ((std::abs (output[0]) + std::abs (output[1])) / 2.0);
    }

    // Relaxed order is enough, as each reading stands for itself and no other data is published
    // with it.
    grMeterValue.store (gainReduction, std::memory_order_relaxed);
    vuReading.store (vu * 7.943282347242816, std::memory_order_relaxed); // 18 dB
}

// The template's body is visible only in here, so each sample type that callers use needs its own
// line.
template void SignalPath::process<float> (float* const*, int, int, const Controls&);
template void SignalPath::process<double> (double* const*, int, int, const Controls&);

} // namespace bramblet
