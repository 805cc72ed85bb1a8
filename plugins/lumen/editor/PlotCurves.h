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
    const juce::String& getScriptError() const      { return live.weighting.getLastScriptError(); }

    /** Once a tick: takes what the sources have, and moves the curves on. Live sound can begin anew with each playback.
        Says whether the project has changed. */
    bool advance (bool resetOnPlayback);

    /** Hands over the curves that have changed, unless there is a pause. */
    void showIn (MagnitudePlot&);

    /** During a pause the sources are heard on in the background. */
    void setPaused (bool, MagnitudePlot&);

    /** Forgets the holds and means of live sound. */
    void reset();

    //==============================================================================
    /** Whether the file that the plot shows is still being analysed. */
    bool isLoading (int plot) const     { return fileStore.isLoading (state.plots[size_t (plot)].filePath); }

    /** Whether the instance or the file is gone that the plot is to show. */
    bool isSourceMissing (const LumenState::Plot&) const;

    /** Whether the plot shows a file for which the decode and the detection make no difference. */
    bool showsSingleCurve (size_t plot) const;

    /** The curve that is shown, for a plot file. A pause has none of a hidden plot. */
    PlotData copyToPlotData (size_t plot) const
    {
        return (state.plots[plot].visible ? getShown() : live).views[plot].copyToPlotData();
    }

    /** The visible curves: a column each, between tabs. */
    juce::String getTableText() const;

private:
    struct Curves
    {
        DisplayGrid grid;
        WeightingCurve weighting;
        std::array<AnalyserView, numPlots> views;
    };

    struct Plot
    {
        std::optional<juce::int64> lastSerial;          // of the live spectra
        std::vector<double> masking;
        bool isStale = true, maskingIsNew = true;
    };

    const Curves& getShown() const      { return held ? *held : live; }
    void takeSpectra (bool resetOnPlayback);
    void updateMasking();

    LumenProcessor& processor;
    LumenState state;
    FilePlotStore& fileStore;
    Curves live;
    std::optional<Curves> held;                         // those that a pause shows
    std::optional<std::pair<int, juce::String>> weightingAndProgram;
    std::array<Plot, numPlots> plots;
    std::vector<double> levels;

    AuditoryMaskingModel maskingModel;
    std::vector<double> maskingSum, maskingThreshold;
    bool maskingIsDue = false;
    double lastMaskingMs = 0.0;
};

/** The highest frequency that the plot shows of the whole system bandwidth. */
inline double getHighestShownFrequency (double sampleRate)      { return 1.3 * sampleRate / 2.0; }

} // namespace qelt::lumen
