/*
 * Computes control signals sample by sample and gathers them in one buffer for each destination. A
 * slot takes its samples from a Modulator or from the level of an input, and the matrix adds the
 * slots up and scales them by their depths. After prepare(), setRoutes() decides which buffers are
 * in use; for each block the caller then runs beginBlock(), render() for the steps in turn, and
 * get(). The flags that beginBlock() clears tell render() whether a buffer still holds the
 * previous block.
 */
#include "corvel/dsp/Modulator.h"

namespace corvel
{

namespace
{
    constexpr float pi = juce::MathConstants<float>::pi;

    float triangle (float phase)
    {
        // Adding 1.5 pi keeps the argument of fmod positive down to a phase of -pi. Phase 0 gives
        // 1.5 pi, a distance of 0.5 pi from pi, and so 0; pi / 2 gives 1 and -pi / 2 gives -1.
        return (std::abs (pi - std::fmod (phase + 1.5f * pi, 2.0f * pi)) - 0.5f * pi) * 2.0f / pi;
    }

    // The table interpolates, so its size sets how steep the edges are. With 64 points the two
    // beside phase 0 lie near -0.05 and 0.05, where 40 times the triangle is already clipped, and
    // the rise from -1 to 1 takes one step of about 0.1 radians.
    const juce::dsp::LookupTableTransform<float> trapezoid ([] (float phase)
    {
        return juce::jlimit (-1.0f, 1.0f, 40.0f * triangle (phase));
    }, -pi, pi, 64);

    /** The random steps: fixed values, so that two bounces are alike. */
    constexpr int randomSteps = 127;

    const std::array<float, randomSteps> randomTable = []
    {
        std::array<float, randomSteps> table { 0.584117f, 0.957782f, 0.596775f, 0.680999f, 0.490542f, 0.513564f,
                                               0.214149f, 0.012006f, 0.101538f, 0.293097f, 0.978062f, 0.693200f };
        juce::Random random (12);

        // The generator has a fixed seed, so these values are the same in each run. They lie
        // between about 0.006 and 0.994.
        for (size_t i = 12; i < table.size(); ++i)
            table[i] = 0.0062617301f + 0.98736826f * random.nextFloat();

        return table;
    }();
}

WaveformOptions::WaveformOptions (float shape, float pulseWidth)
    : sineFactor (std::exp2 (8.0f * shape - 1.0f)),
      triangleFactor (std::exp2 (9.0f * std::pow (shape, 1.2f) - pi)), trianglePeak (std::tanh (triangleFactor)),
      pulseEnd (pi * (2.0f * pulseWidth - 1.0f))
{
}

float waveformValue (Waveform waveform, float phase, const WaveformOptions& options)
{
    const auto bipolar = [&]
    {
        switch (waveform)
        {
            case Waveform::sine:          return std::sin (phase);
            case Waveform::triangle:      return triangle (phase);
            // Just after -pi this is near 1, at 0 it is 0, and at pi it reaches -1.
            case Waveform::fallingRamp:   return std::abs (std::fmod (pi - phase, 2.0f * pi)) / pi - 1.0f;
            case Waveform::risingRamp:    return std::abs (std::fmod (phase + pi, 2.0f * pi)) / pi - 1.0f;
            case Waveform::square:        return std::sin (phase) >= 0.0f ? 1.0f : -1.0f;
            // Compared without wrapping, so the phase has to be within -pi to pi already.
            case Waveform::pulse:         return phase <= options.pulseEnd ? 1.0f : -1.0f;
            // Dividing by the peak keeps the extremes at -1 and 1 however strong the bend is.
            case Waveform::bentSine:      return std::atan (options.sineFactor * std::sin (phase)) / options.sinePeak;
            case Waveform::bentTriangle:  return std::tanh (options.triangleFactor * triangle (phase))
                                               / options.trianglePeak;
            case Waveform::trapezoid:     return trapezoid (phase);
            case Waveform::random:        break;
        }

        return 0.0f;
    };

    return 0.5f * bipolar() + 0.5f;
}

//==============================================================================
void Modulator::prepare (double newSampleRate)
{
    sampleRate = (float) newSampleRate;
    smoothing.coefficients = juce::dsp::IIR::Coefficients<float>::makeFirstOrderLowPass (newSampleRate, 10.0f);
    reset();
}

void Modulator::reset()
{
    // Ends a glide at its target. It needs the sample rate, which is why prepare() stores that
    // first.
    frequency.reset (sampleRate, 0.05);
    phase.reset();
    smoothing.reset();
    held = 0.0f;
    stepCounter = 0;
}

void Modulator::setParameters (float rateHz, Waveform newWaveform, float newPhaseOffset,
                               const WaveformOptions& newOptions)
{
    waveform = newWaveform;
    phaseOffset = newPhaseOffset;
    options = newOptions;
    frequency.setTargetValue (rateHz);

    if (waveform == Waveform::random)
    {
        // Two steps per cycle: 2 Hz at 44.1 kHz gives 11025 samples. The limit keeps slow rates
        // within the range of an int, and a rate of 0 gets about the same length without a
        // division by zero.
        stepLength = rateHz > 0.0f ? juce::roundToInt (juce::jmin (1.0e9f, sampleRate / rateHz * 0.5f)) : 1000000000;
        // The held value stays, so the output doesn't jump, and the first table value comes after
        // a full step.
        stepCounter = 0;
        tableIndex = 0;
    }
}

float Modulator::next()
{
    return waveform == Waveform::random ? nextRandom() : waveformValue (waveform, nextPhase(), options);
}

std::array<float, 2> Modulator::nextPair()
{
    if (waveform == Waveform::random)
    {
        const float value = nextRandom();
        return { value, value };
    }

    // The second oscillator is ahead of the first, but its pulse is behind.
    const float first = nextPhase(), offset = waveform == Waveform::pulse ? -phaseOffset : phaseOffset;
    // The remainder brings the shifted phase back to -pi to pi: 0.75 pi with an offset of 0.5
    // becomes 1.25 pi, then -0.75 pi.
    return { waveformValue (waveform, first, options),
             waveformValue (waveform, std::remainder (first + offset * pi, 2.0f * pi), options) };
}

float Modulator::nextPhase()
{
    // advance() returns the phase before the increment, from 0 up to 2 pi, so the first sample
    // after a reset is at -pi. The rate must not be negative.
    return phase.advance (2.0f * pi * frequency.getNextValue() / sampleRate) - pi;
}

float Modulator::nextRandom()
{
    // The call that finds the counter at stepLength takes the next value, so a length of 3 changes
    // the value on every fourth call.
    if (stepCounter < stepLength)
    {
        ++stepCounter;
    }
    else
    {
        stepCounter = 0;
        held = randomTable[(size_t) tableIndex];
        tableIndex = (tableIndex + 1) % randomSteps;
    }

    return smoothing.processSample (held);
}

//==============================================================================
void ModulatorSlot::prepare (double sampleRate)
{
    modulator.prepare (sampleRate);
    follower.prepare (sampleRate);
}

void ModulatorSlot::reset()
{
    modulator.reset();
    follower.reset();
}

void ModulatorSlot::setParameters (const ModulatorSettings& settings)
{
    // The order of the setting's codes, which isn't that of the enum. Code 4 bends the sine by the
    // default factor of 128, which makes it almost a square; codes outside 0 to 5 give the sine.
    static constexpr Waveform shapes[] = { Waveform::sine, Waveform::triangle, Waveform::fallingRamp,
                                           Waveform::risingRamp, Waveform::bentSine, Waveform::random };

    followsInput = settings.source == 0;
    follower.setTimes (settings.attackMs, settings.releaseMs);
    modulator.setParameters (settings.rateHz,
                             shapes[juce::isPositiveAndBelow (settings.shapeCode, 6) ? settings.shapeCode : 0]);
}

void ModulatorSlot::renderTo (float* signal, const float* input, int count)
{
    std::fill (signal, signal + count, 0.0f);
    addTo (signal, input, count);
}

void ModulatorSlot::addTo (float* signal, const float* input, int count)
{
    // Just the chosen source moves on; the other keeps its state until it is chosen again.
    for (int i = 0; i < count; ++i)
        signal[i] += followsInput ? follower.next (input[i]) : modulator.next();
}

//==============================================================================
void ModulationMatrix::prepare (double sampleRate, int longestBlock)
{
    for (auto& r : routes)
        r.slot.prepare (sampleRate);

    for (auto& s : signals)
        s.assign ((size_t) longestBlock, 0.0f);
}

void ModulationMatrix::reset()
{
    for (auto& r : routes)
        r.slot.reset();
}

void ModulationMatrix::setRoutes (const std::array<ModulatorSettings, 3>& settings,
                                  const std::array<int, 3>& destinations, const std::array<float, 3>& depths,
                                  const std::array<int, 3>& steps)
{
    used = {};

    for (size_t i = 0; i < routes.size(); ++i)
    {
        routes[i].slot.setParameters (settings[i]);
        routes[i].destination = destinations[i];
        routes[i].depth = depths[i];
        routes[i].step = steps[i];
        // Destinations index the six signals, so they must be 0 to 5. Slots without a destination
        // leave entry 0 false, and get (0) stays null.
        used[(size_t) destinations[i]] = destinations[i] != 0;
    }
}

void ModulationMatrix::render (int step, const float* input, int count)
{
    for (auto& r : routes)
    {
        if (r.destination == 0 || r.step != step)
            continue;

        float* signal = signals[(size_t) r.destination].data();

        if (std::exchange (written[(size_t) r.destination], true))
            r.slot.addTo (signal, input, count);
        else
            r.slot.renderTo (signal, input, count);

        // This scales the whole buffer, so slot order matters: 0.5 at depth 0.4, then 0.6 at depth
        // 0.5, gives (0.2 + 0.6) * 0.5 = 0.4.
        juce::FloatVectorOperations::multiply (signal, r.depth, count);
    }
}

} // namespace corvel
