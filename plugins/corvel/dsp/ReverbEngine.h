#pragma once
#include "corvel/dsp/ReverbCore.h"

namespace corvel
{

/** The reverb's whole signal path: pre-delay, input filters, both tanks, tone and mix, with three modulation slots.

    Its output doesn't depend on how the host cuts its blocks, which may have any length. */
class ReverbEngine
{
public:
    /** The only operation that allocates. setParameters must follow before the next block. */
    void prepare (const juce::dsp::ProcessSpec&);

    /** Clears the tail. What is set before the next block takes effect at once. */
    void reset();

    /** Fades to the input, after which the engine rests, and back with a new tail. Before the first block there is no
        fade. */
    void setOn (bool);

    /** For the audio thread, between two blocks. After the first block the mix, the character, the decay time and the
        kind of input glide to a new value, since a jump would click. Record set and mode may only change before
        playing. */
    void setParameters (const EngineSettings&);

    const EngineSettings& getSettings() const       { return target; }

    /** One or two channels, in place. Leaves them alone before the first prepare. What would come out as NaN or
        absurdly loud is replaced by silence, and the engine starts afresh. */
    void process (juce::dsp::AudioBlock<float>);

private:
    /** A shelving filter, or a crossfade between two while it is modulated. */
    struct Shelf
    {
        StereoSample process (StereoSample x, const float* blend, int i)
        {
            const StereoSample y = lowState.process (low, x);
            return blend == nullptr ? y : y + (highState.process (high, x) - y) * blend[i];
        }

        BiquadCoefficients low, high;
        Biquad<StereoSample> lowState, highState;
    };

    void clearSound();
    void takeGlideStep();
    void endGlides();
    void applySettings();
    void updateFilters();
    void processSlice (float* const* channels, int channelCount, int count);
    void processPreDelay (float* const* channels, int channelCount, int count);
    void processShelves (float* left, float* right, int count);
    void mixWithDry (float* const* channels, int channelCount, int count);
    bool modulates (int destination) const;
    bool isResting() const;

    float sampleRate = 0.0f;        // 0 until prepared
    EngineSettings target, settings;        // differ while something glides
    int glideStepsLeft = 0, samplesToGlideStep = 0;
    ModulationMatrix modulators;

    bool preDelayActive = false;
    float preDelaySamples = 0.0f, preDelayModSpan = 0.0f;
    std::array<DelayLine, 2> preDelay;
    std::vector<float> delayTimes;

    BiquadCoefficients inputHighPass;
    Biquad<StereoSample> inputHighPassState;
    ReverbCore core;
    Shelf lowShelf, highShelf;
    std::array<std::vector<float>, 2> dry;
    juce::SmoothedValue<float> onFade { 1.0f }, mix { 1.0f };
    bool hasPlayed = false;         // since the last reset
};

} // namespace corvel
