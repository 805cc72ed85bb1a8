#pragma once
#include "kelvor/engine/DetectorEnvelope.h"
#include "kelvor/engine/KelvorSettings.h"
#include "kelvor/engine/PeakMeter.h"

namespace qelt
{

/** Follows the level of a sidechain, for one channel (T = double) or for two (S_Sample). Its own times follow from the
    compressor's attack. */
template <typename T>
class LevelDetector
{
public:
    /** Give the settings again afterwards. */
    void setSampleRate (double newSampleRate);

    /** Computes only what follows from settings that have changed. */
    void setSettings (const CompressorSettings&);

    void reset();

    /** Takes over the running state of another detector, not its settings: give them again. One channel takes the left
        one of two. */
    template <typename U>
    void copyState (const LevelDetector<U>& other);

    /** At most 32 samples. */
    void process (const T* sidechain, T* level, int count);

    /** The meter's reading, linear. */
    T getLevel() const      { return follower.meter.getReading(); }

private:
    template <typename U>
    friend class LevelDetector;

    struct SidechainFilter
    {
        void design (double sampleRate);        // keeps the state
        void process (T* samples, int count);   // filters and rectifies

        template <typename Other>
        void copyState (const Other& other)
        {
            settings = other.settings;
            highPass.copyState (other.highPass);
            allPass.copyState (other.allPass);
        }

        CompressorSettings::SidechainFilter settings;
        BiquadChain<T, 2> highPass;
        BiquadChain<T, 6> allPass;
    };

    // What comes after the sidechain filter, in one loop: the stages overlap, though each one waits for itself.
    struct Follower
    {
        T process (T x)
        {
            const auto level = envelope.process (lowPass.process (x)) * compensation;
            meter.process (level);
            return level;
        }

        Biquad<T> lowPass;
        DetectorEnvelope<T> envelope;
        double compensation = 1.0;
        PeakMeter<T> meter { false };
    };

    void setTimes (const CompressorSettings::Times&);
    void setSidechainFilter (const CompressorSettings::SidechainFilter&);
    void filterSidechain (T* samples, int count);

    CompressorSettings settings;
    bool settingsAreStale = true;       // all have to be given again
    double sampleRate = 44100.0;
    SidechainFilter sidechainFilter, formerSidechainFilter;
    int ringInSamples = 0;              // for so long the level is still that behind the former filter
    Follower follower;
};

template <typename T>
template <typename U>
void LevelDetector<T>::copyState (const LevelDetector<U>& other)
{
    settingsAreStale = true;
    sidechainFilter.copyState (other.sidechainFilter);
    sidechainFilter.design (sampleRate);
    formerSidechainFilter.copyState (other.formerSidechainFilter);
    formerSidechainFilter.design (sampleRate);
    ringInSamples = int (other.ringInSamples * sampleRate / other.sampleRate);
    follower.lowPass.copyState (other.follower.lowPass);
    follower.envelope.copyState (other.follower.envelope);
    follower.meter.copyState (other.follower.meter);
}

extern template class LevelDetector<double>;
extern template class LevelDetector<S_Sample>;

} // namespace qelt
