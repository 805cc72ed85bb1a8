#pragma once
#include "lumen/engine/SpectrumAnalysis.h"
#include <atomic>
#include <juce_audio_basics/juce_audio_basics.h>
#include <thread>

namespace qelt
{

/** Analyses the sound that the audio thread hands over, on a thread of its own, whenever somebody wants to see it. */
class FftAnalyser
{
public:
    /** So many samples may wait for the analysis. */
    static constexpr int capacity = (1 << 17) - 1;

    FftAnalyser();
    ~FftAnalyser();

    /** Starts anew. Not while the audio thread is pushing. */
    void prepare (double sampleRate);

    // Any thread; the analysis follows with the next samples.
    void setPrecision (Precision newPrecision)      { precision = newPrecision; }
    void setWindow (Window newWindow)               { window = newWindow; }

    /** Audio thread. What the analysis can't keep up with is left out. */
    template <typename T>
    void push (const Block<T>& block)
    {
        const auto write = fifo.write (block.count);
        std::copy_n (block.begin(), write.blockSize1, samples.begin() + write.startIndex1);
        std::copy_n (block.begin() + write.blockSize1, write.blockSize2, samples.begin() + write.startIndex2);
    }

    /** Audio thread, after some blocks: the analysis begins. */
    void wake();

    /** Analyses what is waiting, on the caller's thread, which isn't the audio thread. The analyser's own does the same. */
    void catchUp();

    /** The newest one, or null. It asks for another one, too, which is ready at the end of the next frame. */
    Spectrum::Ptr getSpectrum();

    double getBinWidth() const;

private:
    void run();
    bool analyseSome();
    void publish();
    AnalysisSettings getWantedSettings() const      { return getAnalysisSettings (sampleRate, precision, window); }

    std::atomic<double> sampleRate { 44100.0 };
    std::atomic<Precision> precision { Precision::medium };
    std::atomic<Window> window { Window::hann };

    juce::AbstractFifo fifo { capacity + 1 };
    std::vector<S_Sample> samples = std::vector<S_Sample> (size_t (fifo.getTotalSize()));
    std::atomic<int> wakeCount { 0 };
    std::atomic<bool> finished { false };

    juce::CriticalSection analysisLock;     // before spectrumLock
    AnalysisSettings settings;
    SpectrumAnalysis analysis;

    std::atomic<bool> spectrumWanted { false };
    juce::CriticalSection spectrumLock;
    Spectrum::Ptr newest, spare;
    int serial = 0;

    std::thread worker;
};

} // namespace qelt
