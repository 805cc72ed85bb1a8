#include "lumen/editor/PlotCurves.h"
#include "lumen/plot/MagnitudePlot.h"
#include "qelt/core/Constants.h"
#include "qelt/core/Instances.h"
#include "qelt/core/NumberText.h"

namespace qelt::lumen
{

static_assert (numPlots == numCurves);

static constexpr double hiddenDb = -200.0, maskedDb = -200.0;

//==============================================================================
PlotCurves::PlotCurves (LumenProcessor& owner, FilePlotStore& store) : processor (owner), fileStore (store)
{
}

/** An instance that has only been renamed is the same sound. */
static bool showsAnotherSound (const LumenState::Plot& before, const LumenState::Plot& now)
{
    const bool isRenamed = before.source == sourceIsPlugin && now.source == sourceIsPlugin && ! before.isMissing
                         && Instances::get().isInstanceNameFree (before.sourceName);
    return ! isRenamed && ! now.shows (before.source, before.sourceName);
}

/** A plot that has moved takes along what it has gathered. */
void PlotCurves::followMovedPlots (LumenState& old)
{
    const auto hasChanged = [&] (size_t plot) { return state.plots[plot] != old.plots[plot]; };

    for (size_t to = 0; to < plots.size(); ++to)
        for (size_t from = to + 1; from < plots.size(); ++from)
        {
            if (! hasChanged (to) || ! hasChanged (from) || state.plots[to] != old.plots[from])
                continue;

            std::swap (old.plots[to], old.plots[from]);
            std::swap (plots[to], plots[from]);

            if (pause)
                std::swap ((*pause)[to], (*pause)[from]);

            for (const size_t moved : { to, from })
                plots[moved].isStale = plots[moved].maskingIsNew = true;
        }
}

void PlotCurves::setState (const LumenState& newState)
{
    auto old = std::exchange (state, newState);
    const bool isFirst = grid.size() == 0;
    followMovedPlots (old);

    if (state.sampleRate != old.sampleRate || state.binWidth != old.binWidth)
    {
        grid = DisplayGrid (4.0, std::min (std::floor (getHighestShownFrequency (state.sampleRate)), 198000.0),
                            state.binWidth);
        weighting.setFrequencies (grid.getFrequencies());

        for (size_t i = 0; i < plots.size(); ++i)
        {
            plots[i].live.view.setGrid (grid);
            plots[i].masking.assign (grid.size(), 0.0);
            plots[i].maskingIsNew = true;

            // The curve is gone with its bands, but not the sound.
            if (pause)
            {
                auto& then = (*pause)[i];
                then.view.setGrid (grid);

                if (then.spectrum != nullptr)
                    then.view.settleOn (*then.spectrum);

                updateHeldView (i);
            }
        }
    }

    for (size_t i = 0; i < plots.size(); ++i)
    {
        const auto& now = state.plots[i];
        const auto& before = old.plots[i];
        auto& [view, spectrum] = plots[i].live;

        if (now == before && ! isFirst)
            continue;

        view.setDecode (now.getUsedDecode());
        view.setDetection (now.detection, now.timing);
        view.setSmoothing (now.smoothing);

        const auto* record = view.getStoredData();
        const bool hasNewSource = showsAnotherSound (before, now);

        if (now.source == sourceIsFile && (record == nullptr || record->name != now.sourceName))
        {
            view.setStoredData (fileStore.find (now.sourceName));
        }
        else if (now.source != sourceIsFile
                 && (hasNewSource || (now.decode != before.decode && now.timing == Timing::infinite)))
        {
            // An infinite hold would never forget what another source or decode has put into it.
            view.setStoredData (nullptr);
            view.setGrid (grid);
        }

        if (! now.visible || hasNewSource)
            spectrum = nullptr;

        if (pause)
            updateHeldView (i);
    }

    // The sounds are analysed anew.
    if (! isFirst && (state.precision != old.precision || state.window != old.window))
        reloadFiles();

    maskingIsDue = true;
}

//==============================================================================
void PlotCurves::setPaused (bool shouldBePaused)
{
    if (shouldBePaused == pause.has_value())
        return;

    pause.reset();

    if (shouldBePaused)
        pause.emplace (plots.size());

    for (size_t i = 0; i < plots.size(); ++i)
    {
        if (pause)
            (*pause)[i] = { plots[i].live, state.plots[i] };

        plots[i].held = plots[i].live.view;
        plots[i].isStale = true;
    }

    maskingIsDue = true;
}

/** The source's sound when the pause began; null if nobody heard it. */
const PlotCurves::Moment* PlotCurves::findHeldSound (const LumenState::Plot& plot) const
{
    const auto found = std::ranges::find_if (*pause, [&] (const Moment& then)
    {
        return then.spectrum != nullptr && plot.shows (then.settings.source, then.settings.sourceName);
    });

    return found != pause->end() ? &*found : nullptr;
}

/** The curve is the one that was shown when the pause began, or is made anew of that moment's sound. */
void PlotCurves::updateHeldView (size_t plot)
{
    const auto& now = state.plots[plot];
    const auto& then = (*pause)[plot];
    auto& held = plots[plot].held;
    held = then.view;
    held.setStoredData (nullptr);
    held.setDecode (now.getUsedDecode());
    held.setDetection (now.detection, now.timing);

    // Infinite timing has the totals of both detections.
    const bool keepsCurve = then.spectrum != nullptr && now.shows (then.settings.source, then.settings.sourceName)
                         && now.decode == then.settings.decode && now.timing == then.settings.timing
                         && (now.detection == then.settings.detection || now.timing == Timing::infinite);

    if (! keepsCurve)
    {
        held.reset();

        if (const auto* sound = findHeldSound (now))
            held.settleOn (*sound->spectrum);
    }

    held.setSmoothing (now.smoothing);
    plots[plot].isStale = true;
}

const AnalyserView& PlotCurves::getView (size_t plot) const
{
    return showsHeldView (plot) ? plots[plot].held : plots[plot].live.view;
}

bool PlotCurves::isSourceMissing (const LumenState::Plot& settings) const
{
    if (settings.source == sourceIsPlugin)
        return Instances::get().isInstanceNameFree (settings.sourceName);

    return settings.source == sourceIsFile && ! fileStore.isLoading (settings.sourceName)
        && std::ranges::any_of (plots, [&] (const Plot& plot)
           {
               const auto* record = plot.live.view.getStoredData();
               return record != nullptr && record->name == settings.sourceName && record->frequencies.empty();
           });
}

//==============================================================================
bool PlotCurves::updateWeighting()
{
    const std::pair wanted (state.weighting, getUserSlopeCode (processor, state.weighting));

    if (std::exchange (weightingAndProgram, wanted) == wanted)
        return false;

    weighting.setWeighting (Weighting::fromParameter (wanted.first), wanted.second);

    for (auto& plot : plots)
        plot.isStale = true;

    return true;
}

void PlotCurves::reset()
{
    for (auto& plot : plots)
        plot.live.view.reset();
}

bool PlotCurves::advance (bool resetOnPlayback)
{
    const auto news = fileStore.takeNews (state);

    for (const auto& record : news.records)
        show (record);

    takeSpectra (resetOnPlayback);

    if (std::exchange (maskingIsDue, false) && state.masking)
        updateMasking();

    for (size_t i = 0; i < plots.size(); ++i)
        if (state.plots[i].visible)
            plots[i].live.view.advance();

    return news.projectHasChanged;
}

void PlotCurves::takeSpectra (bool resetOnPlayback)
{
    const auto takeIfShown = [&] (PlotSource source)
    {
        const auto showsIt = [&] (auto& plot) { return plot.visible && plot.source == source; };
        return std::ranges::any_of (state.plots, showsIt) ? processor.takeNewSpectra (source) : SpectrumList();
    };

    const auto input = takeIfShown (sourceIsInput), sidechain = takeIfShown (sourceIsSidechain);

    for (size_t i = 0; i < plots.size(); ++i)
    {
        const auto source = state.plots[i].source;
        auto& live = plots[i].live;

        if (! state.plots[i].visible || source == sourceIsFile)
            continue;

        auto spectra = source == sourceIsInput ? input : source == sourceIsSidechain ? sidechain
                     : LumenProcessor::getSpectraOfInstance (state.plots[i].sourceName, state.precision, state.window);

        // A plot that has just been shown begins with the last one.
        if (! spectra.empty())
            removeSeen (spectra, live.spectrum != nullptr ? live.spectrum->serial : spectra.back()->serial - 1);

        if (spectra.empty())
            continue;

        for (const auto& spectrum : spectra)
        {
            // A large block brings the first moment of a playback together with the end of what went before.
            if (resetOnPlayback && spectrum->playback != live.view.getPlayback())
                live.view.reset();

            live.view.addSpectrum (*spectrum);
        }

        live.spectrum = spectra.back();
        maskingIsDue = true;

        if (pause && findHeldSound (state.plots[i]) == nullptr)
        {
            pause->push_back ({ live, state.plots[i] });
            updateHeldView (i);
        }
    }
}

void PlotCurves::updateMasking()
{
    static constexpr double recoveryDbPerSecond = 600.0;

    maskingModel.setFrequencies (grid.getFrequencies());
    maskingSum.assign (grid.size(), 0.0);

    // A sound masks once, as loud as in the loudest of its plots. Others may show a channel in which it is silent.
    std::map<std::pair<PlotSource, juce::String>, std::vector<double>> sounds;

    for (size_t i = 0; i < plots.size(); ++i)
    {
        const auto& plot = state.plots[i];

        if (! plot.visible || plot.source == sourceIsFile)
            continue;

        auto& loudest = sounds[{ plot.source, plot.sourceName }];
        loudest.resize (grid.size());
        std::ranges::transform (loudest, getView (i).getBandPower(), loudest.begin(), std::ranges::max);
    }

    for (const auto& [_, power] : sounds)
        std::ranges::transform (maskingSum, power, maskingSum.begin(), std::plus());

    maskingModel.computeThreshold (maskingSum, maskingThreshold);
    const double now = juce::Time::getMillisecondCounterHiRes();
    const double recovery = recoveryDbPerSecond * (now - std::exchange (lastMaskingMs, now)) / 1000.0;

    for (size_t i = 0; i < plots.size(); ++i)
    {
        if (! state.plots[i].visible)
            continue;

        const auto& power = getView (i).getBandPower();
        auto& masking = plots[i].masking;
        plots[i].maskingIsNew = true;

        for (size_t band = 0; band < grid.size(); ++band)
        {
            const bool isHeard = power[band] >= maskingThreshold[band];
            masking[band] = isHeard ? std::min (masking[band] + recovery, 0.0) : maskedDb;
            maskingIsDue |= isHeard && masking[band] < 0.0;
        }
    }
}

void PlotCurves::showIn (MagnitudePlot& display)
{
    for (size_t i = 0; i < plots.size(); ++i)
    {
        auto& plot = plots[i];

        if (! state.plots[i].visible)
            continue;

        auto& view = showsHeldView (i) ? plot.held : plot.live.view;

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
void PlotCurves::show (const PlotData::Ptr& record)
{
    // A plot that is about to be switched to this file may still hold an older record of its name.
    for (auto& plot : plots)
        if (const auto* held = plot.live.view.getStoredData(); held != nullptr && held->name == record->name)
            plot.live.view.setStoredData (record);

    maskingIsDue = true;
}

void PlotCurves::reloadFiles()
{
    for (auto& plot : plots)
        if (const auto* held = plot.live.view.getStoredData())
            plot.live.view.setStoredData (fileStore.find (held->name));

    maskingIsDue = true;
}

juce::String PlotCurves::getTableText() const
{
    std::vector<std::vector<double>> columns;
    juce::MemoryOutputStream text;
    text << "Freq";
    size_t numRows = 0;

    for (size_t i = 0; i < plots.size(); ++i)
    {
        if (const auto& plot = state.plots[i]; plot.visible)
        {
            auto& column = columns.emplace_back();
            getView (i).getCurve (weighting.getCurve(), column);
            const auto lastSound = std::find_if (column.rbegin(), column.rend(),
                                                 [] (double x) { return x > hiddenDb; });
            numRows = std::max (numRows, size_t (column.rend() - lastSound));

            for (auto& level : column)
                level = level > floorDb ? level + plot.offsetDb : floorDb;

            text << "\t" << (plot.sourceName.isNotEmpty() ? plot.sourceName : "Plot " + juce::String (i + 1));
        }
    }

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
