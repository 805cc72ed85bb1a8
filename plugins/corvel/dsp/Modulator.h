#pragma once
#include <juce_dsp/juce_dsp.h>
#include "corvel/dsp/EngineSettings.h"

namespace corvel
{

enum class Waveform
{
    sine, triangle, fallingRamp, risingRamp, square, pulse, bentSine, bentTriangle, trapezoid, random
};

/** What the bent waveforms and the pulse are varied by. */
struct WaveformOptions
{
    WaveformOptions() = default;

    /** A shape from 0 to 1 bends sine and triangle towards the square. The pulse's width is a part of the cycle. */
    WaveformOptions (float shape, float pulseWidth);

    float sineFactor = 128.0f, sinePeak = std::atan (sineFactor), triangleFactor = 58.02f, trianglePeak = 1.0f,
          pulseEnd = 0.0f;
};

/** The value, 0 to 1, of every waveform but `random` at a phase from -pi to pi. */
float waveformValue (Waveform, float phase, const WaveformOptions& = {});

/** Steady source of a control signal between 0 and 1: two oscillators, or smoothed random steps. */
class Modulator
{
public:
    void prepare (double newSampleRate);
    void reset();

    /** The frequency glides for 50 ms; random steps start again from the first. The phase offset is that of the second
        oscillator, in half cycles. */
    void setParameters (float rateHz, Waveform, float phaseOffset = 0.0f, const WaveformOptions& = {});

    /** The first oscillator. */
    float next();

    /** Both oscillators. */
    std::array<float, 2> nextPair();

private:
    float nextPhase();
    float nextRandom();

    float sampleRate = 44100.0f;
    Waveform waveform = Waveform::sine;
    WaveformOptions options;
    float phaseOffset = 0.0f;
    juce::SmoothedValue<float> frequency;
    juce::dsp::Phase<float> phase;

    float held = 0.0f;
    int stepLength = 44100, stepCounter = 0, tableIndex = 0;
    juce::dsp::IIR::Filter<float> smoothing;
};

/** The level of a signal, as its root mean square. */
class EnvelopeFollower
{
public:
    EnvelopeFollower()      { filter.setLevelCalculationType (juce::dsp::BallisticsFilterLevelCalculationType::RMS); }

    void prepare (double sampleRate)        { filter.prepare ({ sampleRate, 1, 1 }); }
    void reset()                            { filter.reset(); }
    float next (float input)                { return filter.processSample (0, input); }

    void setTimes (float attackMs, float releaseMs)
    {
        filter.setAttackTime (attackMs);
        filter.setReleaseTime (releaseMs);
    }

private:
    juce::dsp::BallisticsFilter<float> filter;
};

/** A modulation source as the settings describe it: a Modulator, or the level of the input. */
class ModulatorSlot
{
public:
    void prepare (double sampleRate);
    void reset();
    void setParameters (const ModulatorSettings&);

    /** Write the next samples of the control signal, or add them to what is there. */
    void renderTo (float* signal, const float* input, int count);
    void addTo (float* signal, const float* input, int count);

private:
    Modulator modulator;
    EnvelopeFollower follower;
    bool followsInput = false;
};

/** Three slots and the control signals that they make, one for each destination (0 is none). */
class ModulationMatrix
{
public:
    void prepare (double sampleRate, int longestBlock);
    void reset();

    /** Sets each slot's destination, its depth, and the processing step in which it runs. */
    void setRoutes (const std::array<ModulatorSettings, 3>&, const std::array<int, 3>& destinations,
                    const std::array<float, 3>& depths, const std::array<int, 3>& steps);

    void beginBlock()       { written = {}; }

    /** Runs the slots of one step. A second slot on a destination adds to the first and scales both by its depth. */
    void render (int step, const float* input, int count);

    /** The signal for a destination, or null when no slot goes there. */
    const float* get (int destination) const
    {
        return used[(size_t) destination] ? signals[(size_t) destination].data() : nullptr;
    }

private:
    struct Route
    {
        ModulatorSlot slot;
        int destination = 0, step = 0;
        float depth = 0.0f;
    };

    std::array<Route, 3> routes;
    std::array<std::vector<float>, 6> signals;
    std::array<bool, 6> used {}, written {};
};

} // namespace corvel
