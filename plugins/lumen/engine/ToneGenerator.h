#pragma once
#include "lumen/engine/AuditoryBand.h"
#include "lumen/engine/BandEnvelope.h"
#include "qelt/dsp/OnePole.h"
#include <atomic>
#include <juce_core/juce_core.h>

namespace qelt
{

/** White noise between -2 and 2, denser around 0. */
struct TriangularNoise
{
    double next();

    juce::uint32 seed;
};

/** Makes the test signal that the editor asks for, and fades it in and out over a second.

    prepare is called while nothing is processed. process and isSounding belong to the audio thread. The other calls may
    come from any thread and reach the signal with the next block; only setFrequencyAndLevel allocates. */
class ToneGenerator
{
public:
    enum class Mode
    {
        staticSine,     // a sine on top of the input
        dynamicSine,    // a sine as loud as the input is around its frequency
        dynamicNoise,   // the same with noise of that band
        bandPass        // the input's band around the frequency
    };

    ToneGenerator();

    void prepare (double newSampleRate);

    /** Switches the tone on, or retunes it without a jump. The level is that of the static sine. */
    void setFrequencyAndLevel (double frequencyHz, double levelDecibels);
    void switchOff()                        { on = false; }
    void setMode (Mode newMode)             { requestedMode = newMode; }

    /** Whether process changes the audio: the tone is on, or not faded out yet. */
    bool isSounding() const                 { return on || fadePosition > 0; }

    /** In place. */
    void process (Block<double>& samples)   { process (samples, mono); }
    void process (Block<S_Sample>& frames)  { process (frames, stereo); }

private:
    /** What a retune hands over to the audio thread. */
    struct Tuning
    {
        double frequency = 1000.0;
        double level = 0.1995262314968879;      // -14 dB
        AuditoryBand band;
    };

    /** The filters and followers that listen to the input, for one channel or two. */
    template <typename T>
    struct Listener
    {
        AuditoryBandFilter<T> filter;
        BandEnvelopeFollower<T> envelope;
    };

    void takeTuning();
    void takeMode();
    double nextSine();
    void makeNoise (Block<double>& samples);

    template <typename T> void process (Block<T>&, Listener<T>&);
    template <typename T> void fade (const Block<T>& from, Block<T>& to);

    double sampleRate = 44100.0;
    std::atomic<bool> on { false };
    std::atomic<Mode> requestedMode { Mode::staticSine };

    juce::SpinLock newTuningLock;               // the audio thread only try-locks it
    Tuning newTuning;
    std::atomic<bool> hasNewTuning { false };

    // The members below belong to the audio thread.
    Tuning tuning;
    Mode mode = Mode::staticSine;
    OnePole<double> levelSmoother;
    double phase = 0.0;                         // of the sine, from 0 to 1 cycle
    TriangularNoise noise;
    int fadePosition = 0, fadeLength = 1600;    // in samples
    Listener<double> mono;
    Listener<S_Sample> stereo;
    AuditoryBandFilter<double> noiseFilter;
};

} // namespace qelt
