#pragma once
#include "lumen/engine/SpectrumAnalysis.h"
#include "lumen/view/PlotData.h"
#include <future>
#include <mutex>
#include <thread>

namespace qelt::lumen
{

/** What to offer in a file dialog: "*.wav;*.WAV" and so on. */
juce::String getSoundFileWildcard();

/** Collects the peak and the mean power of each bin over the first two channels of a sound file. The two halves of the
    file are analysed side by side. A plot file has its result already. */
class FileAnalysis
{
public:
    /** Opens the file. */
    FileAnalysis (const juce::File&, Precision, Window);
    ~FileAnalysis();

    /** False if the file can't be analysed. Then call nothing else. */
    bool isOpen() const                         { return savedPlot || firstHalf != nullptr; }

    /** Goes on for a tenth of a second, or until it is stopped. False once the whole sound is analysed. */
    bool proceed (std::stop_token = {});

    /** The result of what has been analysed so far. */
    PlotData getResult() const;

private:
    class Part;

    std::optional<PlotData> savedPlot;
    std::unique_ptr<Part> firstHalf, secondHalf;            // null for a plot file
};

/** Runs a FileAnalysis in the background. It never waits for its owner, who looks for news now and then. Deleting it
    gives the analysis up, within milliseconds. */
class AnalyzerThread
{
public:
    struct News
    {
        PlotData::Ptr record;               // null if there is nothing new, or nothing at all in the end
        bool isFinal = false;
    };

    /** The function opens the file, also in the background: its drive may be asleep. The function and what it holds
        may outlive the AnalyzerThread. */
    template <typename Open>
    explicit AnalyzerThread (Open openFile)
        : thread ([shared = shared, open = std::move (openFile)] (std::stop_token stop) mutable
                  {
                      shared->run (*open(), stop);
                      shared->end.set_value();
                  })
    {
    }

    ~AnalyzerThread();

    /** The record grows about ten times a second. */
    News takeNews();

private:
    /** Belongs to the thread, too: one whose drive doesn't answer outlives its owner. */
    struct Shared
    {
        void run (FileAnalysis&, const std::stop_token&);

        std::mutex mutex;
        News news;
        std::promise<void> end;
    };

    const std::shared_ptr<Shared> shared = std::make_shared<Shared>();
    std::jthread thread;
};

} // namespace qelt::lumen
