#pragma once
#include "lumen/editor/LumenState.h"
#include "lumen/engine/WeightingCurve.h"
#include "lumen/view/FileAnalysis.h"
#include "lumen/view/MaskingModel.h"

namespace qelt::lumen
{

class MagnitudePlot;

/** Up to four records in the host's project, each under the name of its file, which needn't exist any more. */
class FilePlotStore
{
public:
    explicit FilePlotStore (QeltProcessor& owner) : processor (owner) {}

    /** One for each slot; empty for a free one. */
    juce::StringArray getNames() const;

    /** A record that is missing or damaged comes as an empty one of that name. */
    PlotData::Ptr find (const juce::String& name) const;

    /** In the place of the record of that name, in a free slot, or in one that no plot shows. */
    void store (const PlotData&, const LumenState&);

private:
    QeltProcessor& processor;
};

/** Makes the four curves from their sources: the processor, other instances, and files. */
class PlotCurves
{
public:
    explicit PlotCurves (LumenProcessor&);

    void setState (const LumenState&);

    /** Says whether the weighting or its program is a new one. */
    bool updateWeighting();
    const juce::String& getScriptError() const      { return weighting.getLastScriptError(); }

    /** Once a tick: takes what the sources have, and moves the curves on. Says whether the project has changed. */
    bool advance();

    /** Hands over the curves that have changed. */
    void showIn (MagnitudePlot&);

    /** Forgets the holds and means of live sound. */
    void reset();

    //==============================================================================
    /** A plot file is read and stored at once; a sound file is analysed in the background and stored by `advance`.
        Every plot whose source has the file's name shows it. */
    juce::Result load (int plot, const juce::File&);

    /** Takes the records of the plots that show files from the project again. */
    void reloadFiles();

    bool isLoading (int plot) const                 { return plots[size_t (plot)].analysis != nullptr; }
    const AnalyserView& getView (int plot) const    { return plots[size_t (plot)].view; }
    const FilePlotStore& getFileStore() const       { return fileStore; }

    /** The visible curves as they were last handed over: a column each, between tabs. */
    juce::String getTableText() const;

private:
    struct Plot
    {
        AnalyserView view;
        std::vector<double> levels, masking;
        bool levelsAreStale = true, maskingIsNew = true;
        int lastSerial = -1;
        std::unique_ptr<AnalyzerThread> analysis;
    };

    void show (const PlotData::Ptr&);
    bool takeFileNews();
    void takeSpectra();
    void updateMasking();

    LumenProcessor& processor;
    LumenState state;
    FilePlotStore fileStore;
    DisplayGrid grid;
    WeightingCurve weighting;
    std::optional<std::pair<int, juce::String>> weightingAndProgram;
    std::array<Plot, numPlots> plots;

    AuditoryMaskingModel maskingModel;
    std::vector<double> maskingSum, maskingThreshold;
    bool maskingIsDue = false;
    double lastMaskingMs = 0.0;
};

/** The highest frequency that the plot shows of the whole system bandwidth. */
inline double getHighestShownFrequency (double sampleRate)      { return 1.3 * sampleRate / 2.0; }

} // namespace qelt::lumen
