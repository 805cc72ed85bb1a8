#pragma once
#include "corvel/dsp/FeedbackNetwork.h"

namespace corvel
{

/** The quick, bright part of the reverb: four short lines behind a resonant band-pass. Runs at the host's rate, or at
    half of it from 88.2 kHz on. */
class TankB
{
public:
    TankB();

    void prepare (double newSampleRate);
    void reset();

    /** A change of the room (record set or side) allocates and starts silent; anything else doesn't. */
    void setParameters (const TankParameters&);

    void process (const float* input, const Modulation&, float* left, float* right, int count);

private:
    using Network = FeedbackNetwork<4>;
    using Buffer = std::array<float, Network::bufferSize>;

    void processStretch (const float* input, const Modulation&, float* left, float* right, int count);

    void applyRoom();
    void applyParameters();
    void updateLengths();

    float getDiffusion (float a, float b) const;
    float getInputGain (float b) const;
    float getInputQ (float b) const;

    const struct TankBRecord& record() const;

    TankParameters parameters;
    float sampleRate = 44100.0f;
    SizeGlide size;

    BiquadCoefficients inputLowPass;
    Biquad<float> inputLowPassState;
    juce::dsp::StateVariableTPTFilter<float> modulatedLowPass;      // in its place while destination 4 is used
    FilterBank inputHighPass;
    float inputGain = 0.5f;
    Diffuser diffuser;
    float diffusion = 0.0f;
    Network network;
};

/** A resonant low-pass whose response follows the analogue one up to half the sample rate. */
BiquadCoefficients makeMatchedLowPass (double frequency, double sampleRate, double q);

} // namespace corvel
