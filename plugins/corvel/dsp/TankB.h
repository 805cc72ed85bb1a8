#pragma once
#include "corvel/dsp/Tank.h"
#include "corvel/dsp/TankBRecords.h"

namespace corvel
{

/** The quick, bright part of the reverb: four short lines behind a resonant band-pass. Runs at the host's rate, or at
    half of it from 88.2 kHz on. */
class TankB final : public Tank<4>
{
public:
    TankB();

private:
    float getLongestDelayMs() const override;
    void applyRoom() override;
    void applyParameters() override;
    void updateLengths (float size) override;
    void resetFilters() override;
    void processStretch (const float* input, const Modulation&, float* left, float* right, int count) override;

    float getEffectiveDecay() const;
    float getDiffusion (float a, float b) const;
    float getInputGain (float b) const;
    float getInputQ (float b) const;

    const TankBRecord& record() const       { return tankBRecords[parameters.recordSet][parameters.side]; }

    Filter inputLowPass;
    FilterChain inputHighPass;
    juce::dsp::StateVariableTPTFilter<float> modulatedLowPass;      // replaces the low pass while destination 4 is used
    float inputGain = 0.5f;
    float diffusion = 0.0f;
};

/** A resonant low-pass whose response follows the analogue one up to half the sample rate. */
BiquadCoefficients makeMatchedLowPass (double frequency, double sampleRate, double q);

} // namespace corvel
