/*
 * Turns the editor's state, the incoming spectra and the stored files into the curves and masking
 * that the plot shows. setState configures a view for each plot, advance feeds the views and works
 * out the masking, and showIn passes on what has changed. They share one bundle of grid, weighting
 * and views, called live. A pause puts a copy of it in held while live goes on, so that the
 * picture stands still and resuming shows the present. Call setState with a real sample rate
 * first, since the grid is empty until then.
 */
#include "lumen/editor/PlotCurves.h"
#include "lumen/plot/MagnitudePlot.h"
#include "qelt/core/Constants.h"
#include "qelt/core/Instances.h"
#include "qelt/core/NumberText.h"

namespace qelt::lumen
{

// The index of a plot is also the index of its curve in the display.
static_assert (numPlots == numCurves);

static constexpr double hiddenDb = -200.0, maskedDb = -200.0;

//==============================================================================
PlotCurves::PlotCurves (LumenProcessor& owner, FilePlotStore& store) : processor (owner), fileStore (store)
{
}

/** An instance that has only been renamed is the same sound. */
static bool showsAnotherSound (const LumenState::Plot& before, const LumenState::Plot& now)
{
    // A name that has become free, although its instance was there before, means a rename. If the
    // old name is still taken, the user has picked another instance. If it was already missing,
    // the new name counts as another sound.
    const bool isRenamed = before.source == sourceIsPlugin && now.source == sourceIsPlugin && ! before.isMissing
                         && Instances::get().isInstanceNameFree (before.sourceName);
    return ! isRenamed && ! now.shows (before.source, before.sourceName);
}

void PlotCurves::setState (const LumenState& newState)
{
    const auto old = std::exchange (state, newState);
    auto& [grid, weighting, views] = live;
    // Taken before the grid is built below. On the first call even a plot that equals the default
    // state must have its view configured.
    const bool isFirst = grid.size() == 0;

    if (state.sampleRate != old.sampleRate || state.binWidth != old.binWidth)
    {
        grid = DisplayGrid (4.0, std::min (std::floor (getHighestShownFrequency (state.sampleRate)), 198000.0),
                            state.binWidth);
        weighting.setFrequencies (grid.getFrequencies());

        for (size_t i = 0; i < plots.size(); ++i)
        {
            views[i].setGrid (grid);
            // updateMasking indexes this by band up to the grid's size, so it must be resized
            // along with the grid. 0 dB means unmasked.
            plots[i].masking.assign (grid.size(), 0.0);
            plots[i].maskingIsNew = true;
        }
    }

    for (size_t i = 0; i < plots.size(); ++i)
    {
        const auto& now = state.plots[i];
        const auto& before = old.plots[i];
        auto& view = views[i];

        if (now == before && ! isFirst)
            continue;

        view.setDecode (now.getUsedDecode());
        view.setDetection (now.detection, now.timing);
        view.setSmoothing (now.smoothing);

        const bool hasNewSource = showsAnotherSound (before, now);

        // An infinite hold would never forget what another source or decode has put into it.
        if (now.source != sourceIsFile
             && (hasNewSource || (now.decode != before.decode && now.timing == Timing::infinite)))
        {
            // Nothing else takes a file's record away from a live view: advance only looks at
            // plots whose source is a file.
            view.setStoredData (nullptr);
            view.setGrid (grid);
        }

        // Serials of the old source mean nothing for the new one, and a plot shown again should
        // not catch up on what it missed.
        if (! now.visible || hasNewSource)
            plots[i].lastSerial.reset();
    }

    // Due even if no plot has changed, as switching masking on arrives here too.
    maskingIsDue = true;
}

//==============================================================================
void PlotCurves::setPaused (bool shouldBePaused, MagnitudePlot& display)
{
    if (shouldBePaused == held.has_value())
        return;

    // A copy, not a move: advance keeps feeding live during the pause.
    held = shouldBePaused ? std::optional (live) : std::nullopt;

    for (size_t i = 0; i < plots.size(); ++i)
    {
        // showIn leaves these flags alone while paused, so they last until resuming, when every
        // visible plot has to be drawn anew.
        plots[i].isStale = plots[i].maskingIsNew = true;

        // The curve of a hidden plot is older than this moment.
        if (held && ! state.plots[i].visible)
        {
            // Cleared in the copy as well as in the display, so that a plot made visible during
            // the pause doesn't bring up an outdated curve.
            held->views[i].setStoredData (nullptr);
            held->views[i].reset();
            display.setCurve (i, {}, {}, floorDb);
        }
    }
}

bool PlotCurves::isSourceMissing (const LumenState::Plot& settings) const
{
    // A name that is free belongs to no running instance. Input and sidechain are never missing.
    if (settings.source == sourceIsPlugin)
        return Instances::get().isInstanceNameFree (settings.sourceName);

    return settings.source == sourceIsFile && fileStore.isMissing (settings.filePath);
}

bool PlotCurves::showsSingleCurve (size_t plot) const
{
    return state.plots[plot].source == sourceIsFile && ! live.views[plot].storesCurvePerDecode();
}

//==============================================================================
bool PlotCurves::updateWeighting()
{
    // The code is part of the comparison, so editing the program of the weighting in use is
    // noticed although its number stays the same.
    const std::pair wanted (state.weighting, getUserSlopeCode (processor, state.weighting));

    if (std::exchange (weightingAndProgram, wanted) == wanted)
        return false;

    live.weighting.setWeighting (Weighting::fromParameter (wanted.first), wanted.second);

    // The views don't know the weighting, which is only applied in getCurve, so they would not
    // report this change themselves.
    for (auto& plot : plots)
        plot.isStale = true;

    return true;
}

void PlotCurves::reset()
{
    for (auto& view : live.views)
        view.reset();
}

bool PlotCurves::advance (bool resetOnPlayback)
{
    const bool projectHasChanged = fileStore.update (state);

    for (size_t i = 0; i < plots.size(); ++i)
    {
        if (state.plots[i].source != sourceIsFile)
            continue;

        // Compares the objects, not their content. Setting the same record again on each tick
        // would make masking due every time.
        if (const auto record = fileStore.getRecord (state.plots[i].filePath);
            record.get() != live.views[i].getStoredData())
        {
            live.views[i].setStoredData (record);
            maskingIsDue = true;
        }
    }

    takeSpectra (resetOnPlayback);

    // The flag is cleared before updateMasking runs, because that may set it again to continue a
    // recovery on the next tick, even if no new spectrum arrives.
    if (std::exchange (maskingIsDue, false) && state.masking)
        updateMasking();

    for (size_t i = 0; i < plots.size(); ++i)
        if (state.plots[i].visible)
            live.views[i].advance();

    return projectHasChanged;
}

void PlotCurves::takeSpectra (bool resetOnPlayback)
{
    const auto takeIfShown = [&] (PlotSource source)
    {
        const auto showsIt = [&] (auto& plot) { return plot.visible && plot.source == source; };
        return std::ranges::any_of (state.plots, showsIt) ? processor.takeNewSpectra (source) : SpectrumList();
    };

    // Taken once here and shared by all plots that show the source, rather than once per plot.
    const auto input = takeIfShown (sourceIsInput), sidechain = takeIfShown (sourceIsSidechain);

    for (size_t i = 0; i < plots.size(); ++i)
    {
        const auto source = state.plots[i].source;
        auto& view = live.views[i];

        if (! state.plots[i].visible || source == sourceIsFile)
            continue;

        auto spectra = source == sourceIsInput ? input : source == sourceIsSidechain ? sidechain
                     : LumenProcessor::getSpectraOfInstance (state.plots[i].sourceName, state.precision, state.window);

        // A plot that has just been shown begins with the last one.
        if (! spectra.empty())
            removeSeen (spectra, plots[i].lastSerial.value_or (spectra.back()->serial - 1));

        if (spectra.empty())
            continue;

        for (const auto& spectrum : spectra)
        {
            // A large block brings the first moment of a playback together with the end of what went before.
            if (resetOnPlayback && spectrum->playback != view.getPlayback())
                view.reset();

            view.addSpectrum (*spectrum);
        }

        plots[i].lastSerial = spectra.back()->serial;
        maskingIsDue = true;
    }
}

void PlotCurves::updateMasking()
{
    // From -200 dB back to 0 takes a third of a second.
    static constexpr double recoveryDbPerSecond = 600.0;

    const auto& grid = live.grid;
    maskingModel.setFrequencies (grid.getFrequencies());
    maskingSum.assign (grid.size(), 0.0);

    for (size_t i = 0; i < plots.size(); ++i)
    {
        const auto& plot = state.plots[i];

        const auto isLive = [] (const LumenState::Plot& p) { return p.visible && p.source != sourceIsFile; };

        // Most likely the same sound, which masks once.
        const auto isLikeIt = [&] (const LumenState::Plot& earlier)
        {
            // With plot 1 on the input and plot 2 on the sidechain, both decoded as left, only
            // plot 1 adds its power. Two plots of the input also count once, whatever their
            // decode.
            return isLive (earlier) && (earlier.source == plot.source || earlier.decode == plot.decode);
        };

        if (isLive (plot) && std::ranges::none_of (std::span (state.plots).first (i), isLikeIt))
            std::ranges::transform (maskingSum, live.views[i].getBandPower(), maskingSum.begin(), std::plus());
    }

    maskingModel.computeThreshold (maskingSum, maskingThreshold);
    const double now = juce::Time::getMillisecondCounterHiRes();
    // Depends on the time passed, not on the number of ticks: 16 ms give 9.6 dB. After a long gap
    // the result is large, but the minimum below stops it at 0.
    const double recovery = recoveryDbPerSecond * (now - std::exchange (lastMaskingMs, now)) / 1000.0;

    for (size_t i = 0; i < plots.size(); ++i)
    {
        if (! state.plots[i].visible)
            continue;

        const auto& power = live.views[i].getBandPower();
        auto& masking = plots[i].masking;
        plots[i].maskingIsNew = true;

        for (size_t band = 0; band < grid.size(); ++band)
        {
            // A band drops at once when masked and comes back gradually, which keeps bands near
            // the threshold from flickering.
            const bool isHeard = power[band] >= maskingThreshold[band];
            masking[band] = isHeard ? std::min (masking[band] + recovery, 0.0) : maskedDb;
            // Only bands on their way back need another tick. Masked ones are already at their
            // final value.
            maskingIsDue |= isHeard && masking[band] < 0.0;
        }
    }
}

void PlotCurves::showIn (MagnitudePlot& display)
{
    if (held)
        return;

    auto& [grid, weighting, views] = live;

    for (size_t i = 0; i < plots.size(); ++i)
    {
        auto& plot = plots[i];
        auto& view = views[i];

        // A hidden plot keeps its flags, so what it missed is drawn once it is visible.
        if (! state.plots[i].visible)
            continue;

        // A single | makes both sides run. With || a changed view would leave isStale set, and the
        // same curve would be drawn again next time.
        if (view.takeChanged() | std::exchange (plot.isStale, false))
        {
            view.getCurve (weighting.getCurve(), levels);
            display.setCurve (i, grid.getFrequencies(), levels, view.getDcLevelDb());
        }

        if (std::exchange (plot.maskingIsNew, false))
            display.setMasking (i, grid.getFrequencies(), plot.masking);
    }
}

//==============================================================================
juce::String PlotCurves::getTableText() const
{
    // Frequencies and levels must come from the same bundle, as the live grid may have changed
    // during a pause. Visibility and offsets are the current ones.
    const auto& [grid, weighting, views] = getShown();
    std::vector<std::vector<double>> columns;
    juce::MemoryOutputStream text;
    text << "Freq";
    size_t numRows = 0;

    for (size_t i = 0; i < plots.size(); ++i)
    {
        if (const auto& plot = state.plots[i]; plot.visible)
        {
            auto& column = columns.emplace_back();
            views[i].getCurve (weighting.getCurve(), column);
            const auto lastSound = std::find_if (column.rbegin(), column.rend(),
                                                 [] (double x) { return x > hiddenDb; });
            // The distance from the reverse end is the index of the last sound plus one: -30, -40,
            // -200 gives 2 rows. A silent column gives 0.
            numRows = std::max (numRows, size_t (column.rend() - lastSound));

            // Done after the search, which needs the raw levels. Anything at the floor or below is
            // written as the floor without the offset, so silence reads the same in every column.
            for (auto& level : column)
                level = level > floorDb ? level + plot.offsetDb : floorDb;

            text << "\t" << (plot.sourceName.isNotEmpty() ? plot.sourceName : "Plot " + juce::String (i + 1));
        }
    }

    // If nothing sounds or no plot is visible, all frequencies are listed. Every column must be at
    // least as long as the rows written here.
    for (size_t row = 0; row < (numRows > 0 ? numRows : grid.size()); ++row)
    {
        text << "\n" << formatNumber (grid.getFrequencies()[row], 1);

        for (const auto& column : columns)
            text << "\t" << formatNumber (column[row], 6);
    }

    text << "\n";
    return text.toString();
}

} // namespace qelt::lumen
