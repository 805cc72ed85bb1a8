#pragma once
#include "kelvor/KelvorParameters.h"
#include "kelvor/engine/KelvorEngine.h"
#include "qelt/core/QeltProcessor.h"
#include <array>

namespace qelt
{

extern const QeltProduct kelvorProduct;

/** QELT Kelvor, the compressor. */
class KelvorProcessor : public QeltProcessor
{
public:
    /** Gains are linear, levels in decibels. */
    struct Meters
    {
        bool sidechainIsActive, busIsMono, lastBlockWasBypassed;
        double gain, level;                                     // of the compressor that makes the gain
        double firstGain, secondGain, firstLevel, secondLevel;  // of the two channels' compressors
    };

    Meters readMeters() const;

    /** The same values, for other instances. */
    enum DataId
    {
        sidechainIsActive, busIsMono, lastBlockWasBypassed, gain, level, firstGain, secondGain, firstLevel, secondLevel,
        numDataIds
    };

    /** In Ardour the latency is a multiple of 8 samples. On processors with AVX-512, Ardour 7 ends if the latencies of
        its tracks differ by anything else. */
    explicit KelvorProcessor (bool isInArdour = juce::PluginHostType().isArdour());
    ~KelvorProcessor() override;

    double getTailLengthSeconds() const override;
    bool isBusesLayoutSupported (const BusesLayout&) const override;

    /** Forgets the sound from before, with the next block. */
    void reset() override;

protected:
    void prepareEngine() override;
    void processDoubleBlock (juce::AudioBuffer<double>&, bool bypassed) override;
    void parameterChanged (int index) override;
    juce::var getValue (int id) override;

private:
    struct MeterReading
    {
        std::atomic<double> gain { 1.0 }, level { 0.0 };
    };

    void installSnapPoints();

    template <typename T>
    void process (juce::AudioBuffer<double>& main, const juce::AudioBuffer<double>& sidechain, bool bypassed);

    bool isSidechainActive() const;
    Quality getWantedQuality() const;

    bool hasNewState() const;
    bool mustWaitForFade();
    void updateSettings (int parameterIndex);
    void updateQuality();
    void updateChannels();
    void updateMeters (bool bypassed);

    KelvorEngine engine;
    std::atomic<bool> startsAfresh { true };        // the next block is the first one
    bool qualityIsByEditor = false;                 // the last change, while it waits for a fade

    // Written after each block, for getValue.
    std::array<MeterReading, 3> meters;
    std::atomic<bool> sidechainActive { false }, monoBus { false }, lastBlockBypassed { false };
};

} // namespace qelt
