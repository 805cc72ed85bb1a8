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

    /** A failure's message is for the user. After one, call nothing else. */
    const juce::Result& getStatus() const       { return status; }

    /** Goes on for a tenth of a second, or until it is stopped. False once the whole sound is analysed. */
    bool proceed (std::stop_token = {});

    /** The result of what has been analysed so far. */
    PlotData getResult() const;

    /** Tells the sound file from the ones that had its place before. Empty if it has changed since it was opened. */
    juce::String getFileVersion() const;

private:
    class Part;

    juce::int64 countSoundingFrames() const;

    const juce::File file;
    const juce::String versionBefore;
    juce::Result status = juce::Result::ok();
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
        juce::String fileVersion;           // in the end
    };

    /** The function opens the file, also in the background: its drive may be asleep. It may return null. The
        function and what it holds may outlive the AnalyzerThread. The name is that of the records. */
    template <typename Open>
    AnalyzerThread (Open openFile, const juce::String& name)
        : thread ([shared = shared, name, open = std::move (openFile)] (std::stop_token stop) mutable
                  {
                      shared->run (open(), name, stop);
                      shared->end.set_value();
                  })
    {
    }

    ~AnalyzerThread();

    /** Gives the analysis up, without waiting for its end. */
    void stop()                             { thread.request_stop(); }

    /** The record grows about ten times a second. */
    News takeNews();

private:
    /** Belongs to the thread, too: one whose drive doesn't answer outlives its owner. */
    struct Shared
    {
        void run (std::unique_ptr<FileAnalysis>, const juce::String& name, const std::stop_token&);

        std::mutex mutex;
        News news;
        std::promise<void> end;
    };

    const std::shared_ptr<Shared> shared = std::make_shared<Shared>();
    std::jthread thread;
};

} // namespace qelt::lumen
