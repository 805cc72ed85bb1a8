#pragma once
#include "lumen/engine/RunningMean.h"
#include "lumen/engine/SpectrumAnalysis.h"
#include <atomic>
#include <juce_audio_basics/juce_audio_basics.h>
#include <thread>

namespace qelt
{

/** Analyses the samples that the audio thread pushes, on a thread of its own, as long as spectra are asked for. Each
    precision and window that somebody wants is analysed once, for all who want it. */
class FftAnalyser
{
public:
    /** The number of samples that can wait for the analysis. */
    static constexpr int capacity = (1 << 17) - 1;

    FftAnalyser();
    ~FftAnalyser();

    /** Restarts the analysis. Without the meter, the spectra's mean stays 0. Don't call it while the audio thread is
        pushing. */
    void prepare (double sampleRate, bool enableMeter = true);

    // Those of this instance. Any thread may call these setters; they take effect with the next samples.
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

    /** The spectra from now on belong to a new playback; for the audio thread, before it pushes the first block. */
    void startPlayback();

    /** Analyses the queued samples on the caller's thread, as the analysis thread would. Not for the audio thread. */
    void catchUp();

    /** The last spectra, at least those of a block of 16384 samples. From each call on, every frame of the next second
        of sound becomes a spectrum. */
    SpectrumList getSpectra (Precision, Window);

    /** The same with the instance's own settings. */
    SpectrumList getSpectra()                       { return getSpectra (precision, window); }

    double getBinWidth() const;

private:
    /** The sound as one precision and window shows it. */
    struct Feed
    {
        explicit Feed (const AnalysisSettings& s) : settings (s)    { analysis.prepare (settings); }

        const AnalysisSettings settings;
        SpectrumAnalysis analysis;
        std::atomic<int> samplesWanted { 0 };       // still to be made into spectra
        SpectrumList coming;                        // until all of a block is analysed: the plots take it as one moment
        SpectrumList newest;                        // for the readers
        Spectrum::Ptr spare;
    };

    // At 44.1 kHz and the lowest precision, each 1152 samples make a spectrum.
    static constexpr size_t mostSpectra = 16;

    void run();
    void pushMark (double mark);
    bool analyseSome();
    void forgetSound();
    void addSpectrum (Feed&);
    void publish (Feed&);
    Feed& getFeed (const AnalysisSettings&);
    void updateFeeds();
    AnalysisSettings getSettings (Precision p, Window w) const      { return getAnalysisSettings (sampleRate, p, w); }

    std::atomic<double> sampleRate { 44100.0 };
    std::atomic<Precision> precision { Precision::medium };
    std::atomic<Window> window { Window::hann };

    juce::AbstractFifo fifo { capacity + 1 };
    std::vector<S_Sample> samples = std::vector<S_Sample> (size_t (fifo.getTotalSize()));
    std::atomic<int> wakeCount { 0 };
    std::atomic<bool> finished { false };

    juce::CriticalSection analysisLock;             // taken before feedLock
    int playback = 0;
    bool meterEnabled = true;
    RunningMean<S_Sample> mean;                     // of the last second
    std::vector<Feed*> feedsInUse;

    juce::CriticalSection feedLock;                 // for the list, and the spectra in it
    std::vector<std::unique_ptr<Feed>> feeds;       // removed only under both locks

    std::thread worker;
};

} // namespace qelt
