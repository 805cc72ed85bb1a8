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
    /** The values that can be asked for. Spectra are objects, see Spectrum::from. */
    enum DataId
    {
        busIsMono, lastBlockWasBypassed, sidechainIsActive,
        newInputSpectrum, newSidechainSpectrum,     // void unless changed since the last request
        binWidth,                                   // in Hz
        playbackHasStarted,                         // since the last request
        numDataIds
    };

    /** The commands that the editor sends. */
    enum Command
    {
        startTone,                                  // an array of the frequency in Hz and the level in decibels
        stopTone
    };

    LumenProcessor();
    ~LumenProcessor() override;

    bool isBusesLayoutSupported (const BusesLayout&) const override;

    struct Meters
    {
        bool busIsMono, lastBlockWasBypassed, sidechainIsActive;
        bool sidechainIsMono;                       // without a side chain, the bus is shown in its place
        double binWidth;                            // in Hz
    };

    Meters readMeters() const;

    /** The spectra of the input or the side chain since the last call, for the plots of this instance. */
    SpectrumList takeNewSpectra (lumen::PlotSource);

    /** The last spectra of an instance's input, analysed as the caller wants for a second from each call on. None if
        there is no such instance. */
    static SpectrumList getSpectraOfInstance (const juce::String& name, Precision, Window);

    /** The host's rate, unless that is nonsense. */
    double getAnalysisSampleRate() const;

    //==============================================================================
    // A user's program can replace each weighting; "User 1" to "User 10" have no built-in curve. The programs are kept
    // in the settings file. The methods below take a value of the parameter fftWeighting, or currentWeighting.
    static constexpr int currentWeighting = -1;

    /** The weighting's key in the settings file, such as "Slope_1_5_dB_Oct". */
    juce::String slopeKey (int weighting) const;

    bool hasUserSlopeScript (int weighting)     { return getUserSlopeScript (weighting).isNotEmpty(); }
    juce::String getUserSlopeScript (int weighting);

    /** Stores the user's program for a weighting. An empty text removes the program. */
    juce::Result setUserSlopeScript (int weighting, const juce::String& program);

    /** The name that the program gives itself: the rest of the line after its first "////". */
    juce::String getUserSlopeName (int weighting);

protected:
    void prepareEngine() override;
    void processDoubleBlock (juce::AudioBuffer<double>&, bool bypassed) override;
    void parameterChanged (int index) override;
    juce::var getValue (int id) override;
    void setValue (int id, const juce::var& value) override;
    void instanceRenamed (const juce::String& oldName, const juce::String& newName, bool byUser) override;

private:
    /** An analyser, with the last spectrum that this instance's editor has fetched from it. */
    struct Source
    {
        SpectrumList takeNewSpectra();
        void setHeard (bool);

        FftAnalyser analyser;
        std::atomic<juce::int64> lastSerial { 0 };
        bool isHeard = false;                       // in the last block
    };

    template <typename T>
    void process (juce::AudioBuffer<double>& main, const juce::AudioBuffer<double>& sidechain);

    void updateBuses();
    void startPlayback();
    void updateTransport();
    bool isShown (lumen::PlotSource) const;

    Source input, sidechain;
    ToneGenerator tone;

    std::atomic<int> samplesForOthers { 0 };        // of the input, still to be analysed for other instances
    std::atomic<bool> monoBus { false }, monoSidechain { false }, sidechainActive { false },
                      lastBlockBypassed { false }, playbackStarted { false }, hasPlayed { false };
    bool wasPlaying = false;
};

} // namespace qelt
