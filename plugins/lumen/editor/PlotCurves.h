#pragma once
#include "lumen/editor/FilePlotStore.h"
#include "lumen/engine/WeightingCurve.h"
#include "lumen/view/AnalyserView.h"
#include "lumen/view/MaskingModel.h"

namespace qelt::lumen
{

class MagnitudePlot;

/** Makes the four curves from their sources: the processor, other instances, and fileStore. */
class PlotCurves
{
public:
    PlotCurves (LumenProcessor&, FilePlotStore&);

    void setState (const LumenState&);

    /** Says whether the weighting or its program is a new one. */
    bool updateWeighting();
    const juce::String& getScriptError() const      { return weighting.getLastScriptError(); }

    /** Once a tick: takes what the sources have, and moves the curves on. Live sound can begin anew with each playback.
        Says whether the project has changed. */
    bool advance (bool resetOnPlayback);

    /** Hands over the curves that have changed. */
    void showIn (MagnitudePlot&);

    /** During a pause the plots of live sound show what was heard when it began, with all that the user changes
        meanwhile. The sources are heard on in the background. */
    void setPaused (bool);

    /** Forgets the holds and means of live sound. */
    void reset();

    //==============================================================================
    /** Takes the records of the plots that show files from the project again. */
    void reloadFiles();

    /** Whether the file that the plot shows is still being analysed. */
    bool isLoading (int plot) const     { return fileStore.isLoading (state.plots[size_t (plot)].sourceName); }

    /** Whether the instance or the file is gone that the plot is to show. */
    bool isSourceMissing (const LumenState::Plot&) const;

    /** What the plot shows. */
    const AnalyserView& getView (size_t plot) const;

    /** The visible curves: a column each, between tabs. */
    juce::String getTableText() const;

private:
    /** The sound of a plot's source, and what the plot makes of it. */
    struct Heard
    {
        AnalyserView view;
        Spectrum::Ptr spectrum;         // the last one; null before the first, and for a file
    };

    struct Plot
    {
        Heard live;
        AnalyserView held;              // shown during a pause, unless the source is a file
        std::vector<double> masking;
        bool isStale = true, maskingIsNew = true;
    };

    /** One plot when a pause began. */
    struct Moment : Heard
    {
        LumenState::Plot settings;
    };

    bool showsHeldView (size_t plot) const      { return pause && state.plots[plot].source != sourceIsFile; }
    const Moment* findHeldSound (const LumenState::Plot&) const;
    void updateHeldView (size_t plot);
    void followMovedPlots (LumenState& old);
    void show (const PlotData::Ptr&);
    void takeSpectra (bool resetOnPlayback);
    void updateMasking();

    LumenProcessor& processor;
    LumenState state;
    FilePlotStore& fileStore;
    DisplayGrid grid;
    WeightingCurve weighting;
    std::optional<std::pair<int, juce::String>> weightingAndProgram;
    std::array<Plot, numPlots> plots;
    std::optional<std::vector<Moment>> pause;           // one for each plot, then those of sources chosen meanwhile
    std::vector<double> levels;

    AuditoryMaskingModel maskingModel;
    std::vector<double> maskingSum, maskingThreshold;
    bool maskingIsDue = false;
    double lastMaskingMs = 0.0;
};

/** The highest frequency that the plot shows of the whole system bandwidth. */
inline double getHighestShownFrequency (double sampleRate)      { return 1.3 * sampleRate / 2.0; }

} // namespace qelt::lumen
