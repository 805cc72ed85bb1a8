#include "lumen/editor/PlotCurves.h"
#include "lumen/plot/MagnitudePlot.h"
#include "qelt/core/Instances.h"
#include "qelt/core/NumberText.h"

namespace qelt::lumen
{

static_assert (numPlots == numCurves);

static constexpr int numFileSlots = 4;
static constexpr double hiddenDb = -200.0, maskedDb = -200.0;

static juce::String getNameAttribute (int slot)     { return "plotSourceFileName_" + juce::String (slot); }
static juce::String getDataAttribute (int slot)     { return "plotSourceFileData_" + juce::String (slot); }

juce::StringArray FilePlotStore::getNames() const
{
    juce::StringArray names;

    for (int slot = 0; slot < numFileSlots; ++slot)
        names.add (processor.getProjectAttribute (getNameAttribute (slot)));

    return names;
}

PlotData::Ptr FilePlotStore::find (const juce::String& name) const
{
    const auto text = processor.getProjectAttribute (getDataAttribute (getNames().indexOf (name)));
    auto record = std::make_shared<PlotData> (PlotData::fromFloatBlock (text).value_or (PlotData()));
    record->name = name;
    return record;
}

void FilePlotStore::store (const PlotData& record, const LumenState& state)
{
    const auto names = getNames();
    int slot = names.contains (record.name) ? names.indexOf (record.name) : names.indexOf ({});

    for (int i = 0; i < numFileSlots && slot < 0; ++i)
        if (std::ranges::none_of (state.plots, [&] (auto& plot) { return plot.shows (sourceIsFile, names[i]); }))
            slot = i;

    if (slot < 0)
        return;

    const auto text = record.toFloatBlock();

    // A host that saves at this moment must not get one file's name with another's data.
    const juce::ScopedLock lock (processor.getPresetState().getLock());
    processor.setProjectAttribute (getDataAttribute (slot), text);
    processor.setProjectAttribute (getNameAttribute (slot), record.name);
}

//==============================================================================
PlotCurves::PlotCurves (LumenProcessor& owner) : processor (owner), fileStore (owner)
{
}

void PlotCurves::setState (const LumenState& newState)
{
    const auto old = std::exchange (state, newState);
    const bool isFirst = grid.size() == 0;

    if (state.sampleRate != old.sampleRate || state.binWidth != old.binWidth)
    {
        grid = DisplayGrid (4.0, std::min (std::floor (getHighestShownFrequency (state.sampleRate)), 198000.0),
                            state.binWidth);
        weighting.setFrequencies (grid.getFrequencies());

        for (auto& plot : plots)
        {
            plot.view.setGrid (grid);
            plot.levels.assign (grid.size(), hiddenDb);
            plot.masking.assign (grid.size(), 0.0);
            plot.maskingIsNew = true;
        }
    }

    for (size_t i = 0; i < plots.size(); ++i)
    {
        const auto& now = state.plots[i];
        const auto& before = old.plots[i];
        auto& view = plots[i].view;

        if (now == before && ! isFirst)
            continue;

        view.setDecode (now.decode);
        view.setDetection (now.detection, now.timing);
        view.setSmoothing (now.smoothing);

        if (now.source == sourceIsFile
             && (view.getStoredData() == nullptr || view.getStoredData()->name != now.sourceName))
            view.setStoredData (fileStore.find (now.sourceName));

        if (! now.shows (before.source, before.sourceName))
            plots[i].lastSerial = -1;
    }

    maskingIsDue = true;
}

bool PlotCurves::updateWeighting()
{
    const std::pair wanted (state.weighting, getUserSlopeCode (processor, state.weighting));

    if (std::exchange (weightingAndProgram, wanted) == wanted)
        return false;

    weighting.setWeighting (Weighting::fromParameter (wanted.first), wanted.second);

    for (auto& plot : plots)
        plot.levelsAreStale = true;

    return true;
}

void PlotCurves::reset()
{
    for (auto& plot : plots)
        plot.view.reset();
}

bool PlotCurves::advance()
{
    const bool projectChanged = takeFileNews();
    takeSpectra();

    if (std::exchange (maskingIsDue, false) && state.masking)
        updateMasking();

    for (size_t i = 0; i < plots.size(); ++i)
        if (state.plots[i].visible)
            plots[i].view.advance();

    return projectChanged;
}

void PlotCurves::takeSpectra()
{
    const auto fetchIfShown = [&] (PlotSource source, LumenProcessor::DataId id)
    {
        const auto showsIt = [&] (auto& plot) { return plot.visible && plot.source == source; };
        return std::ranges::any_of (state.plots, showsIt) ? fetchData (processor, id) : juce::var();
    };

    const auto input = fetchIfShown (sourceIsInput, LumenProcessor::newInputSpectrum);
    const auto sidechain = fetchIfShown (sourceIsSidechain, LumenProcessor::newSidechainSpectrum);
    const auto& instances = Instances::get();

    for (size_t i = 0; i < plots.size(); ++i)
    {
        const auto source = state.plots[i].source;
        const auto& name = state.plots[i].sourceName;

        if (! state.plots[i].visible || source == sourceIsFile)
            continue;

        if (source == sourceIsPlugin && ! instances.fetchInstanceValue (name, LumenProcessor::inputSpectrum))
            continue;

        const auto value = source == sourceIsPlugin ? instances.getInstanceValue (name, LumenProcessor::inputSpectrum)
                         : source == sourceIsInput ? input : sidechain;
        const auto* spectrum = Spectrum::from (value);

        if (spectrum != nullptr && std::exchange (plots[i].lastSerial, spectrum->serial) != spectrum->serial)
        {
            plots[i].view.addSpectrum (*spectrum);
            maskingIsDue = true;
        }
    }
}

void PlotCurves::updateMasking()
{
    static constexpr double recoveryDbPerSecond = 600.0;

    maskingModel.setFrequencies (grid.getFrequencies());
    maskingSum.assign (grid.size(), 0.0);

    const auto sounds = [] (const LumenState::Plot& plot) { return plot.visible && plot.source != sourceIsFile; };

    // A sound masks once, however many plots show it.
    for (size_t i = 0; i < plots.size(); ++i)
    {
        const auto& plot = state.plots[i];
        const bool isCounted = std::ranges::any_of (std::span (state.plots).first (i), [&] (auto& earlier)
        {
            return sounds (earlier) && (earlier.source == plot.source || earlier.decode == plot.decode);
        });

        if (sounds (plot) && ! isCounted)
            std::ranges::transform (maskingSum, plots[i].view.getBandPower(), maskingSum.begin(), std::plus());
    }

    maskingModel.computeThreshold (maskingSum, maskingThreshold);
    const double now = juce::Time::getMillisecondCounterHiRes();
    const double recovery = recoveryDbPerSecond * (now - std::exchange (lastMaskingMs, now)) / 1000.0;

    for (size_t i = 0; i < plots.size(); ++i)
    {
        if (! state.plots[i].visible)
            continue;

        const auto& power = plots[i].view.getBandPower();
        auto& masking = plots[i].masking;
        plots[i].maskingIsNew = true;

        for (size_t band = 0; band < grid.size(); ++band)
            masking[band] = power[band] >= maskingThreshold[band] ? std::min (masking[band] + recovery, 0.0) : maskedDb;
    }
}

void PlotCurves::showIn (MagnitudePlot& display)
{
    for (size_t i = 0; i < plots.size(); ++i)
    {
        auto& plot = plots[i];

        if (! state.plots[i].visible)
            continue;

        if (plot.view.takeChanged() | std::exchange (plot.levelsAreStale, false))
        {
            plot.view.getCurve (weighting.getCurve(), plot.levels);
            display.setCurve (i, grid.getFrequencies(), plot.levels, plot.view.getDcLevelDb());
        }

        if (std::exchange (plot.maskingIsNew, false))
            display.setMasking (i, grid.getFrequencies(), plot.masking);
    }
}

//==============================================================================
void PlotCurves::show (const PlotData::Ptr& record)
{
    // A plot that is about to be switched to this file may still hold an older record of its name.
    for (size_t i = 0; i < plots.size(); ++i)
        if (const auto* held = plots[i].view.getStoredData(); held != nullptr && held->name == record->name)
            plots[i].view.setStoredData (record);

    maskingIsDue = true;
}

juce::Result PlotCurves::load (int plot, const juce::File& file)
{
    if (file.hasFileExtension (plotFileExtension))
    {
        const auto record = std::make_shared<PlotData>();
        const auto result = loadPlotData (file, *record);

        if (result.wasOk())
        {
            // The file that this plot has shown so far makes room.
            auto after = state;
            after.plots[size_t (plot)].sourceName = record->name;
            fileStore.store (*record, after);
            show (record);
        }

        return result;
    }

    const auto window = Window (processor.getParams().getParameter (fftWindowType).getIntValue());
    auto analysis = std::make_unique<FileAnalysis> (file, Precision (state.precision), window);
    const auto result = analysis->getStatus();

    if (result.wasOk())
        plots[size_t (plot)].analysis = std::make_unique<AnalyzerThread> (std::move (analysis));

    return result;
}

void PlotCurves::reloadFiles()
{
    for (auto& plot : plots)
        if (const auto* held = plot.view.getStoredData())
            plot.view.setStoredData (fileStore.find (held->name));

    maskingIsDue = true;
}

bool PlotCurves::takeFileNews()
{
    bool stored = false;

    for (auto& plot : plots)
    {
        const auto [record, isFinal] = plot.analysis != nullptr ? plot.analysis->takeNews() : AnalyzerThread::News();

        if (record != nullptr)
            show (record);

        if (isFinal)
        {
            fileStore.store (*record, state);
            plot.analysis.reset();
            stored = true;
        }
    }

    return stored;
}

juce::String PlotCurves::getTableText() const
{
    std::vector<const std::vector<double>*> columns;
    juce::MemoryOutputStream text;
    text << "Freq";
    size_t numRows = 0;

    for (size_t i = 0; i < plots.size(); ++i)
    {
        if (const auto& plot = state.plots[i]; plot.visible)
        {
            const auto& levels = plots[i].levels;
            const auto lastSound = std::find_if (levels.rbegin(), levels.rend(),
                                                 [] (double x) { return x > hiddenDb; });
            numRows = std::max (numRows, size_t (levels.rend() - lastSound));
            columns.push_back (&levels);
            text << "\t" << (plot.sourceName.isNotEmpty() ? plot.sourceName : "Plot " + juce::String (i + 1));
        }
    }

    for (size_t row = 0; row < (numRows > 0 ? numRows : grid.size()); ++row)
    {
        text << "\n" << formatNumber (grid.getFrequencies()[row], 1);

        for (const auto* levels : columns)
            text << "\t" << formatNumber ((*levels)[row], 6);
    }

    text << "\n";
    return text.toString();
}

} // namespace qelt::lumen
