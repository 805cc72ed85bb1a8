#pragma once
#include "lumen/LumenParameters.h"
#include "lumen/engine/FftAnalyser.h"
#include "lumen/engine/ToneGenerator.h"
#include "qelt/core/QeltProcessor.h"
#include <array>

namespace qelt
{

extern const QeltProduct lumenProduct;

/** QELT Lumen, the spectrum analyser. It leaves the sound alone unless its editor asks for a test tone. */
class LumenProcessor : public QeltProcessor
{
public:
    /** What its editor asks for. Spectra are objects, see Spectrum::from. */
    enum DataId
    {
        busIsMono, lastBlockWasBypassed, sidechainIsActive,
        newInputSpectrum, newSidechainSpectrum,     // void unless it has changed since the last time
        inputSpectrum,                              // the same for other instances: they look at its serial
        binWidth,                                   // in Hz
        playbackHasStarted,                         // since the last time
        numDataIds
    };

    /** What its editor may send. */
    enum Command
    {
        startTone,                                  // an array of the frequency in Hz and the level in decibels
        stopTone
    };

    LumenProcessor();
    ~LumenProcessor() override;

    juce::AudioProcessorEditor* createEditor() override;
    bool isBusesLayoutSupported (const BusesLayout&) const override;

    //==============================================================================
    // A program of the user's can replace each weighting; "User 1" to "User 10" have no other. The settings keep them.
    // A weighting is a value of the parameter fftWeighting, or this:
    static constexpr int currentWeighting = -1;

    /** The weighting as a word: "Slope_1_5_dB_Oct". */
    juce::String slopeKey (int weighting) const;

    bool hasUserSlopeScript (int weighting)     { return getUserSlopeScript (weighting).isNotEmpty(); }
    juce::String getUserSlopeScript (int weighting);

    /** An empty text removes it. */
    juce::Result setUserSlopeScript (int weighting, const juce::String& program);

    /** What follows the first "////" in its line. */
    juce::String getUserSlopeName (int weighting);

protected:
    void prepareEngine() override;
    void processDoubleBlock (juce::AudioBuffer<double>&, bool bypassed) override;
    void parameterChanged (int index) override;
    juce::var getValue (int id) override;
    void setValue (int id, const juce::var& value) override;

private:
    /** With the last spectrum that its own editor has got. */
    struct Source
    {
        juce::var getNewSpectrum();

        FftAnalyser analyser;
        std::atomic<int> lastSerial { 0 };
    };

    template <typename T>
    void process (juce::AudioBuffer<double>& main, const juce::AudioBuffer<double>& sidechain);

    void updateBuses();
    void updateTransport();
    bool isShown (lumen::PlotSource) const;

    Source input, sidechain;
    ToneGenerator tone;

    std::atomic<bool> monoBus { false }, sidechainActive { false }, lastBlockBypassed { false }, playbackStarted { false };
    bool wasPlaying = false;
};

} // namespace qelt
