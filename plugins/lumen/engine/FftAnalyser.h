#pragma once
#include "lumen/engine/SpectrumAnalysis.h"
#include <atomic>
#include <juce_audio_basics/juce_audio_basics.h>
#include <thread>

namespace qelt
{

/** Analyses the samples that the audio thread pushes, on a thread of its own, as long as spectra are asked for. */
class FftAnalyser
{
public:
    /** The number of samples that can wait for the analysis. */
    static constexpr int capacity = (1 << 17) - 1;

    FftAnalyser();
    ~FftAnalyser();

    /** Restarts the analysis. Don't call it while the audio thread is pushing. */
    void prepare (double sampleRate);

    // Any thread may call these setters; they take effect with the next samples.
    void setPrecision (Precision newPrecision)      { precision = newPrecision; }
    void setWindow (Window newWindow)               { window = newWindow; }

    /** Queues a block; for the audio thread. Samples that don't fit into the queue are dropped. */
    template <typename T>
    void push (const Block<T>& block)
    {
        const auto write = fifo.write (block.count);
        std::copy_n (block.begin(), write.blockSize1, samples.begin() + write.startIndex1);
        std::copy_n (block.begin() + write.blockSize1, write.blockSize2, samples.begin() + write.startIndex2);
    }

    /** Wakes the analysis thread. The audio thread calls it after pushing some blocks. */
    void wake();

    /** Forgets what was pushed so far; for the audio thread, before it pushes what doesn't follow on it. */
    void endSound();

    /** Analyses the queued samples on the caller's thread, as the analysis thread would. Not for the audio thread. */
    void catchUp();

    /** The newest spectrum, or null. The call also asks for another spectrum, which is ready after the next frame. */
    Spectrum::Ptr getSpectrum();

    double getBinWidth() const;

private:
    void run();
    bool analyseSome();
    void forgetSound();
    void publish();
    AnalysisSettings getWantedSettings() const      { return getAnalysisSettings (sampleRate, precision, window); }

    std::atomic<double> sampleRate { 44100.0 };
    std::atomic<Precision> precision { Precision::medium };
    std::atomic<Window> window { Window::hann };

    juce::AbstractFifo fifo { capacity + 1 };
    std::vector<S_Sample> samples = std::vector<S_Sample> (size_t (fifo.getTotalSize()));
    std::atomic<int> wakeCount { 0 };
    std::atomic<bool> finished { false };

    juce::CriticalSection analysisLock;     // taken before spectrumLock
    AnalysisSettings settings;
    SpectrumAnalysis analysis;

    std::atomic<bool> spectrumWanted { false };
    juce::CriticalSection spectrumLock;
    Spectrum::Ptr newest, spare;
    int serial = 0;

    std::thread worker;
};

} // namespace qelt
