#pragma once
#include "corvel/dsp/FeedbackNetwork.h"

namespace corvel
{

/** The dense, dark part of the reverb: five lines with long chains, an extra feedback path on top of the last line, and
    a direct path. Runs at a third of the host's rate. */
class TankA
{
public:
    TankA();

    void prepare (double newSampleRate);
    void reset();

    /** A change of the room (record set or side) allocates and starts silent; anything else doesn't. */
    void setParameters (const TankParameters&);

    void process (const float* input, const Modulation&, float* left, float* right, int count);

private:
    using Network = FeedbackNetwork<5>;
    using Buffer = std::array<float, Network::bufferSize>;

    void processStretch (const float* input, const Modulation&, float* left, float* right, int count);
    void addExtraPath (const float* input, const Modulation&, float* left, float* right, int count);
    void addDirectPath (const float* input, const Modulation&, float* left, float* right, int count);

    void applyRoom();
    void applyParameters();
    void updateLengths();

    const struct TankARecord& record() const;

    TankParameters parameters;
    float sampleRate = 44100.0f;
    SizeGlide size;
    float normalisedDecay = 0.0f;       // 0 at 0.2 s, 1 from 4 s on

    Diffuser diffuser;
    Buffer diffused {}, smear {};       // the input after the diffuser, and what that changed
    float diffuserMix = 0.0f;
    FilterBank inputHighPass;
    BiquadCoefficients lowerShelf, upperShelf;
    Biquad<float> lowerShelfState, upperShelfState;
    Network network;

    float extraMix = 0.0f, extraFeedback = 0.0f, extraLevel = 0.0f;
    int extraDelayLength = 1;
    DelayLine extraDelay;
    AllpassChain extraChain;
    FilterBank extraHighPass, extraLowPass;

    float directMix = 0.0f, directLevel = 0.0f;
    FilterBank directHighPass, directLowPass;
};

} // namespace corvel
