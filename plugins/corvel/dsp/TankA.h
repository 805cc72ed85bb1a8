#pragma once
#include "corvel/dsp/Tank.h"
#include "corvel/dsp/TankARecords.h"

namespace corvel
{

/** The dense, dark part of the reverb: five lines with long chains, an extra feedback path on top of the last line, and
    a direct path. Runs at a third of the host's rate. */
class TankA final : public Tank<5>
{
public:
    TankA();

private:
    float getLongestDelayMs() const override;
    void applyRoom() override;
    void applyParameters() override;
    void updateLengths (float size) override;
    void resetFilters() override;
    void processStretch (const float* input, const Modulation&, float* left, float* right, int count) override;

    void addExtraPath (const float* input, const Modulation&, float* left, float* right, int count);
    void addDirectPath (const float* input, const Modulation&, float* left, float* right, int count);

    const TankARecord& record() const       { return tankARecords[parameters.recordSet][parameters.side]; }

    float normalisedDecay = 0.0f;       // 0 at 0.2 s, 1 from 4 s on

    Buffer smear {};                    // what the diffuser changed in the input
    float diffuserMix = 0.0f;
    FilterChain inputHighPass;
    Filter lowerShelf, upperShelf;

    float extraMix = 0.0f, extraFeedback = 0.0f, extraLevel = 0.0f;
    int extraDelayLength = 1;
    DelayLine extraDelay;
    AllpassChain extraChain;
    FilterChain extraHighPass, extraLowPass;

    float directMix = 0.0f, directLevel = 0.0f;
    FilterChain directHighPass, directLowPass;
};

} // namespace corvel
