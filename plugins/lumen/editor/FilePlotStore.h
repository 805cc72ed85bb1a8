#pragma once
#include "lumen/editor/LumenState.h"
#include "lumen/view/FileAnalysis.h"

namespace qelt::lumen
{

/** The curves of the sound and plot files that plots show. The host's project keeps four, whose files needn't exist any
    more. Any other is analysed in the background when a plot comes to show it, as after undo or with a preset. */
class FilePlotStore
{
public:
    explicit FilePlotStore (QeltProcessor& owner) : processor (owner) {}

    struct Place
    {
        juce::String name;          // empty if the place is free
        juce::String path;          // the name, if nobody knows where the file was
    };

    /** What the project keeps. */
    std::array<Place, 4> getPlaces() const;

    /** A state that somebody has shared only names its files. Its plots get the paths of ours. */
    void findPaths (LumenState&) const;

    /** A file for that plot. Returns the plot's name for it, or an empty one if it can't be analysed. */
    juce::String load (const juce::File&, int plot, const LumenState&);

    /** Once a tick. Says whether the project has changed. */
    bool update (const LumenState&);

    /** For a file that a plot showed in the last update. The record is empty if there is none, and grows during the
        analysis. */
    PlotData::Ptr getRecord (const juce::String& path) const    { return files.at (path).record; }

    bool isLoading (const juce::String& path) const;
    bool isMissing (const juce::String& path) const;

    /** Looks for missing files again. */
    void retry();

private:
    struct File
    {
        juce::String name;
        PlotData::Ptr record = std::make_shared<PlotData>();
        std::unique_ptr<AnalyzerThread> thread;         // null once the analysis is over
    };

    juce::String getItem (int place, const char* item) const;
    void setItem (int place, const char* item, const juce::String& text);
    std::optional<int> findPlace (const juce::String& path) const;
    File open (const LumenState::Plot&, const LumenState&) const;
    bool store (const juce::String& path, const File&);

    QeltProcessor& processor;
    int project = processor.getNumProjectsLoaded();     // the one that the files belong to
    std::map<juce::String, File> files;                 // by their paths
};

} // namespace qelt::lumen
