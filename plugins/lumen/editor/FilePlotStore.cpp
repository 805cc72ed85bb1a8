#include "lumen/editor/FilePlotStore.h"

namespace qelt::lumen
{

static constexpr int numOffered = 4, mostForUndo = 4;

FilePlotStore::Record FilePlotStore::read (int place) const
{
    const auto get = [&] (const char* item)
    {
        return processor.getProjectAttribute (juce::String ("plotSourceFile") + item + "_" + juce::String (place));
    };

    const auto data = get ("Data");
    return { get ("Name"), get ("Path"), data, data.isEmpty() || get ("Pending").isNotEmpty(),
             get ("Version"), get ("Settings") };
}

void FilePlotStore::write (int place, const Record& record)
{
    const auto set = [&] (const char* item, const juce::String& text)
    {
        processor.setProjectAttribute (juce::String ("plotSourceFile") + item + "_" + juce::String (place), text);
    };

    set ("Name", record.name);
    set ("Path", record.path);
    set ("Data", record.data);
    set ("Pending", record.isPending ? "1" : "");
    set ("Version", record.fileVersion);
    set ("Settings", record.settings);
}

std::vector<FilePlotStore::Record> FilePlotStore::readAll() const
{
    const juce::ScopedLock lock (processor.getPresetState().getLock());
    std::vector<Record> records;

    for (int place = 0;; ++place)
    {
        auto record = read (place);

        if (place >= numOffered && record.name.isEmpty())
            return records;

        records.push_back (std::move (record));
    }
}

juce::StringArray FilePlotStore::getOfferedNames() const
{
    juce::StringArray names;

    for (int place = 0; place < numOffered; ++place)
        names.add (read (place).name);

    return names;
}

static PlotData::Ptr makePlotData (const juce::String& name, const juce::String& data)
{
    auto result = std::make_shared<PlotData> (PlotData::fromFloatBlock (data).value_or (PlotData()));
    result->name = name;
    return result;
}

PlotData::Ptr FilePlotStore::find (const juce::String& name)
{
    const auto records = readAll();
    const auto found = std::ranges::find (records, name, &Record::name);

    const auto record = found != records.end() ? *found : Record { name };
    analyseIfDue (record);
    return makePlotData (name, record.data);
}

/** Where the path is known, no other file of that name counts. There may be two versions of a file. */
const FilePlotStore::Record* FilePlotStore::findRecord (const std::vector<Record>& records, const juce::String& name,
                                                        const juce::String& path)
{
    const Record* found = nullptr;

    for (const auto& record : records)
        if ((path.isEmpty() ? record.name == name : record.path == path) && (found == nullptr || record.name == name))
            found = &record;

    return found;
}

void FilePlotStore::findFiles (LumenState& state)
{
    for (int i = 0; auto& plot : state.plots)
    {
        const int index = i++;

        if (plot.filePath.isEmpty())
            continue;

        const auto records = readAll();

        if (const auto* record = findRecord (records, plot.sourceName, plot.filePath))
        {
            plot.sourceName = record->name;
            continue;
        }

        plot.sourceName = chooseName (plot.filePath, index, state);
        store ({ .name = plot.sourceName, .path = plot.filePath, .isPending = true }, state);
    }
}

juce::String FilePlotStore::getPath (const juce::String& name) const
{
    const auto records = readAll();
    const auto* record = findRecord (records, name, {});
    return record != nullptr ? record->path : juce::String();
}

bool FilePlotStore::isLoading (const juce::String& name) const
{
    const auto found = analyses.find (name);
    return found != analyses.end() && ! found->second.isRenewal;
}

FilePlotStore::Settings FilePlotStore::getSettings() const
{
    const auto get = [this] (int index) { return processor.getParams().getParameter (index).getIntValue(); };
    const int precision = get (fftPrecision), window = get (fftWindowType);
    return { Precision (precision), Window (window), juce::String (precision) + " " + juce::String (window) };
}

/** Begins the analysis that the record lacks. The end of an analysis calls this again. */
void FilePlotStore::analyseIfDue (const Record& record)
{
    if (isLoading (record.name) || ! juce::File::isAbsolutePath (record.path))
        return;

    const auto settings = getSettings();
    const auto running = analyses.find (record.name);
    const bool isOutdated = record.settings != settings.text && record.fileVersion.isNotEmpty();

    if (record.isPending || (running == analyses.end() && isOutdated))
        analyseInBackground (record, settings);
    else if (running != analyses.end() && running->second.record.settings != settings.text)
    {
        running->second.isGivenUp = true;
        running->second.thread->stop();
    }
}

/** In the place of the record of that name, in a free one, or in one that no plot shows. */
void FilePlotStore::store (const Record& record, const LumenState& state)
{
    // A host that saves at this moment must not get one file's name with another's data.
    const juce::ScopedLock lock (processor.getPresetState().getLock());
    auto offered = readAll();
    std::vector<Record> further (offered.begin() + numOffered, offered.end());
    const int endBefore = int (offered.size());
    offered.resize (numOffered);
    std::erase_if (further, [&] (auto& old) { return old.name == record.name; });

    auto place = std::ranges::find (offered, record.name, &Record::name);

    if (place == offered.end())
        place = std::ranges::find (offered, juce::String(), &Record::name);

    if (place == offered.end())
        place = std::ranges::find_if (offered, [&] (auto& old)
        {
            return std::ranges::none_of (state.plots, [&] (auto& plot) { return plot.shows (sourceIsFile, old.name); });
        });

    further.insert (further.begin(), place != offered.end() ? std::exchange (*place, record) : record);

    if (place != offered.end())
        write (int (place - offered.begin()), record);

    // What can come back names a file by its path, under which this project may call it otherwise.
    std::set<juce::String> inPrograms, inHistory;

    for (int plot = 0; plot < numPlots; ++plot)
        for (const auto& key : { getFileKey (plot), getPathKey (plot) })
        {
            inPrograms.merge (processor.getPresetState().findTextsInPrograms (key));
            inHistory.merge (processor.getPresetState().findTextsInHistory (key));
        }

    const auto offeredNames = getOfferedNames();
    int end = numOffered, numForUndo = 0;

    // A record can be a megabyte large, and the host stores the project often.
    for (const auto& old : further)
    {
        const auto& text = old.path.isNotEmpty() ? old.path : old.name;

        if (old.name.isNotEmpty() && ! offeredNames.contains (old.name)
             && (inPrograms.contains (text) || (inHistory.contains (text) && numForUndo++ < mostForUndo)))
            write (end++, old);
    }

    for (int free = end; free < endBefore; ++free)
        write (free, {});
}

//==============================================================================
/** The file's name, with a number if others have taken it. */
template <typename IsTaken>
static juce::String findFreeName (const juce::File& file, const IsTaken& isTaken)
{
    auto name = file.getFileName();

    for (int number = 2; isTaken (name); ++number)
        name = file.getFileNameWithoutExtension() + " (" + juce::String (number) + ")" + file.getFileExtension();

    return name;
}

juce::String FilePlotStore::chooseName (const juce::File& file, int plot, const LumenState& state) const
{
    const auto records = readAll();

    if (const auto same = std::ranges::find (records, file.getFullPathName(), &Record::path); same != records.end())
        return same->name;

    // An old project doesn't say where its files were, so what another plot shows may be another file.
    return findFreeName (file, [&] (const juce::String& name)
    {
        const auto record = std::ranges::find (records, name, &Record::name);
        bool isShownElsewhere = false;

        for (int i = 0; i < numPlots; ++i)
            isShownElsewhere |= i != plot && state.plots[size_t (i)].shows (sourceIsFile, name);

        return record != records.end() && (isShownElsewhere || record->path.isNotEmpty());
    });
}

juce::Result FilePlotStore::load (const juce::File& file, const juce::String& name, int plot, const LumenState& state)
{
    const auto result = analyse (file, name);

    if (result.failed())
        return result;

    // The curve of the file's former version stays until the new one is there.
    const auto path = file.getFullPathName();
    const auto records = readAll();
    const auto former = std::ranges::find (records, path, &Record::path);

    // The file that this plot has shown so far makes room.
    auto after = state;
    after.plots[size_t (plot)].sourceName = name;
    store ({ name, path, former != records.end() ? former->data : juce::String(), true }, after);
    return result;
}

juce::Result FilePlotStore::analyse (const juce::File& file, const juce::String& name)
{
    const auto settings = getSettings();
    auto analysis = std::make_unique<FileAnalysis> (file, settings.precision, settings.window);
    const auto result = analysis->getStatus();

    if (result.wasOk())
    {
        auto getOpened = [opened = std::move (analysis)]() mutable { return std::move (opened); };
        analyses[name] = { { .name = name, .path = file.getFullPathName(), .settings = settings.text },
                           std::make_unique<AnalyzerThread> (std::move (getOpened), name) };
    }

    return result;
}

void FilePlotStore::analyseInBackground (const Record& former, const Settings& settings)
{
    auto openIfWanted = [=]
    {
        auto analysis = std::make_unique<FileAnalysis> (former.path, settings.precision, settings.window);
        const bool isWanted = analysis->getStatus().wasOk()
                           && (former.isPending || analysis->getFileVersion() == former.fileVersion);
        return isWanted ? std::move (analysis) : nullptr;
    };

    auto record = former;
    record.isPending = false;
    record.settings = settings.text;
    analyses[record.name] = { record, std::make_unique<AnalyzerThread> (std::move (openIfWanted), record.name),
                              ! former.isPending };
}

struct FilePlotStore::CopiedFiles
{
    juce::String stateText;
    std::vector<Record> records;
};

FilePlotStore::CopiedFiles& FilePlotStore::getCopiedFiles()
{
    static auto& files = *new CopiedFiles();
    return files;
}

/** The place of the record that the analysis is for. None if the host has loaded another project since, in which the
    name means another file or nothing. */
std::optional<int> FilePlotStore::findPlace (const Analysis& analysis) const
{
    const auto records = readAll();
    const auto found = std::ranges::find (records, analysis.record.name, &Record::name);

    if (found == records.end() || found->isPending == analysis.isRenewal)
        return {};

    const bool isSame = found->isPending ? found->path == analysis.record.path : found->isOfSameFile (analysis.record);
    return isSame ? std::optional (int (found - records.begin())) : std::nullopt;
}

FilePlotStore::News FilePlotStore::takeNews (const LumenState& state)
{
    News news { std::exchange (newRecords, {}) };
    std::vector<juce::String> ended;

    std::erase_if (analyses, [&] (const auto& item)
    {
        const juce::ScopedLock lock (processor.getPresetState().getLock());
        const auto& [name, analysis] = item;
        const auto place = findPlace (analysis);

        if (! place)
        {
            ended.push_back (name);
            return true;
        }

        const auto [data, isFinal, fileVersion] = analysis.thread->takeNews();

        if (isFinal && data != nullptr)
        {
            auto record = analysis.record;
            record.data = data->toFloatBlock();
            record.fileVersion = fileVersion;

            if (analysis.isRenewal)
                write (*place, record);
            else
                store (record, state);

            for (auto& copied : getCopiedFiles().records)
                if (copied.isPending && copied.name == name && copied.path == record.path)
                    copied = record;

            news.projectHasChanged = true;
        }

        // While a file is analysed with other settings, its former curve stays.
        if (data != nullptr && (isFinal || ! analysis.isRenewal))
            news.records.push_back (data);

        if (isFinal && (data != nullptr || analysis.isGivenUp))
            ended.push_back (name);

        return isFinal;
    });

    // The settings or the project may have changed during the analysis.
    for (const auto& name : ended)
        std::ignore = find (name);

    return news;
}

//==============================================================================
void FilePlotStore::keepForPaste (const juce::String& stateText, const LumenState& state) const
{
    auto records = readAll();

    std::erase_if (records, [&] (auto& record)
    {
        return std::ranges::none_of (state.plots, [&] (auto& plot) { return plot.shows (sourceIsFile, record.name); });
    });

    getCopiedFiles() = { stateText, std::move (records) };
}

void FilePlotStore::takeCopiedFiles (const juce::String& stateText, juce::XmlElement& pasted, const LumenState& state)
{
    const auto& copied = getCopiedFiles();
    auto after = state;

    for (int i = 0; auto& plot : after.plots)
    {
        plot.source = sourceIsFile;
        plot.sourceName = pasted.getStringAttribute (getFileKey (i));
        plot.filePath = pasted.getStringAttribute (getPathKey (i++));
    }

    for (int i = 0; auto& plot : after.plots)
    {
        auto& name = plot.sourceName;
        const auto key = getFileKey (i++);
        const auto* found = findRecord (copied.records, name, plot.filePath);

        if (stateText != copied.stateText || found == nullptr)
            continue;

        // This instance may have analysed the same file at another time, and undo goes back to that. A record of an old
        // project has no path.
        const juce::File file (found->path.isNotEmpty() ? found->path : "/" + found->name);
        name = findFreeName (file, [&, own = readAll()] (const juce::String& candidate)
        {
            const auto record = std::ranges::find (own, candidate, &Record::name);
            return (isLoading (candidate) && ! found->isPending)
                || (record != own.end() && ! record->isSameAs (*found));
        });

        pasted.setAttribute (key, name);
        auto record = *found;
        record.name = name;
        store (record, after);

        if (! isLoading (name))
            newRecords.push_back (find (name));
    }
}

} // namespace qelt::lumen
