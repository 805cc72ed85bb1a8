#include "lumen/editor/FilePlotStore.h"

namespace qelt::lumen
{

static juce::String getAttribute (int place, const char* item)
{
    return juce::String ("plotSourceFile") + item + "_" + juce::String (place);
}

juce::String FilePlotStore::getItem (int place, const char* item) const
{
    return processor.getProjectAttribute (getAttribute (place, item));
}

void FilePlotStore::setItem (int place, const char* item, const juce::String& text)
{
    processor.setProjectAttribute (getAttribute (place, item), text);
}

std::array<FilePlotStore::Place, 4> FilePlotStore::getPlaces() const
{
    std::array<Place, 4> places;

    for (int i = 0; auto& place : places)
    {
        place = { getItem (i, "Name"), getItem (i, "Path") };
        place.path = place.path.isNotEmpty() ? place.path : place.name;
        ++i;
    }

    return places;
}

/** An empty path stands for a free place. */
std::optional<int> FilePlotStore::findPlace (const juce::String& path) const
{
    const auto places = getPlaces();
    const auto found = std::ranges::find (places, path, &Place::path);
    return found != places.end() ? std::optional (int (found - places.begin())) : std::nullopt;
}

void FilePlotStore::findPaths (LumenState& state) const
{
    const auto places = getPlaces();

    for (auto& plot : state.plots)
        if (plot.source == sourceIsFile && plot.filePath.isEmpty())
        {
            const auto found = std::ranges::find (places, plot.sourceName, &Place::name);
            plot.filePath = found != places.end() ? found->path : plot.sourceName;
        }
}

//==============================================================================
juce::String FilePlotStore::load (const juce::File& file, int plot, const LumenState& state)
{
    auto analysis = std::make_unique<FileAnalysis> (file, state.precision, state.window);

    if (! analysis->isOpen())
        return {};

    const auto path = file.getFullPathName();
    auto others = state.plots;
    others[size_t (plot)].source = sourceIsInput;

    // Another plot may show another file of that name. One that has no more than the name takes this file.
    const auto isTaken = [&] (const juce::String& name)
    {
        return std::ranges::any_of (others, [&] (auto& other)
        {
            return other.shows (sourceIsFile, name) && other.filePath != path && other.filePath != name;
        });
    };

    auto name = file.getFileName();

    for (int number = 2; isTaken (name); ++number)
        name = file.getFileNameWithoutExtension() + " (" + juce::String (number) + ")" + file.getFileExtension();

    // The file's own place, that of a former file of the name, a free one, or any that no other plot shows.
    const auto getRank = [&] (const Place& place)
    {
        const auto showsIt = [&] (auto& other) { return other.source == sourceIsFile && other.filePath == place.path; };

        return place.path == path ? 0 : place.name.isEmpty() ? 2 : std::ranges::any_of (others, showsIt) ? 4
             : place.name == name ? 1 : 3;
    };

    auto& loaded = files[path];
    loaded.name = name;
    auto getOpened = [opened = std::move (analysis)]() mutable { return std::move (opened); };
    loaded.thread = std::make_unique<AnalyzerThread> (std::move (getOpened));

    // A host that saves at this moment must not get one file's name with another's data.
    const juce::ScopedLock lock (processor.getPresetState().getLock());
    const auto places = getPlaces();
    const auto best = std::ranges::min_element (places, {}, getRank);
    const int place = int (best - places.begin());

    // The curve of the file's former version stays until the new one is there.
    if (best->path != path)
        setItem (place, "Data", {});

    setItem (place, "Name", name);
    setItem (place, "Path", path);
    setItem (place, "Pending", "1");
    return name;
}

/** From the project, or else from the disk. */
FilePlotStore::File FilePlotStore::open (const LumenState::Plot& plot, const LumenState& state) const
{
    const auto place = findPlace (plot.filePath);
    const auto data = place ? getItem (*place, "Data") : juce::String();
    File file { .name = plot.sourceName };

    if (auto record = PlotData::fromFloatBlock (data))
        file.record = std::make_shared<PlotData> (std::move (*record));

    // An editor may have been closed during the analysis.
    const bool isDue = data.isEmpty() || getItem (*place, "Pending").isNotEmpty();

    if (isDue && juce::File::isAbsolutePath (plot.filePath))
        file.thread = std::make_unique<AnalyzerThread> ([path = plot.filePath, p = state.precision, w = state.window]
        {
            return std::make_unique<FileAnalysis> (path, p, w);
        });

    return file;
}

/** In its place or in a free one. Only who loads a file replaces another's curve: its file may be gone. */
bool FilePlotStore::store (const juce::String& path, const File& file)
{
    const juce::ScopedLock lock (processor.getPresetState().getLock());
    const auto own = findPlace (path), place = own ? own : findPlace ({});

    // The host may just have loaded another project.
    if (! place || processor.getNumProjectsLoaded() != project)
        return false;

    setItem (*place, "Name", file.name);
    setItem (*place, "Path", path);
    setItem (*place, "Data", file.record->toFloatBlock());
    setItem (*place, "Pending", {});
    return true;
}

bool FilePlotStore::update (const LumenState& state)
{
    bool projectHasChanged = false;

    if (std::exchange (project, state.project) != state.project)
        files.clear();

    for (const auto& plot : state.plots)
        if (plot.source == sourceIsFile && ! files.contains (plot.filePath))
            files[plot.filePath] = open (plot, state);

    for (auto& [path, file] : files)
    {
        if (file.thread == nullptr)
            continue;

        const auto [record, isFinal] = file.thread->takeNews();

        if (record != nullptr)
            file.record = record;

        if (isFinal)
            file.thread = nullptr;

        projectHasChanged |= isFinal && record != nullptr && store (path, file);
    }

    std::erase_if (files, [&] (const auto& item)
    {
        const auto showsIt = [&] (auto& plot) { return plot.source == sourceIsFile && plot.filePath == item.first; };
        return item.second.thread == nullptr && std::ranges::none_of (state.plots, showsIt);
    });

    return projectHasChanged;
}

//==============================================================================
bool FilePlotStore::isLoading (const juce::String& path) const
{
    const auto found = files.find (path);
    return found != files.end() && found->second.thread != nullptr;
}

bool FilePlotStore::isMissing (const juce::String& path) const
{
    const auto found = files.find (path);
    return found != files.end() && found->second.thread == nullptr && found->second.record->frequencies.empty();
}

void FilePlotStore::retry()
{
    std::erase_if (files, [this] (auto& item) { return isMissing (item.first); });
}

} // namespace qelt::lumen
