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

    return { get ("Name"), get ("Path"), get ("Data") };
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

StringMap FilePlotStore::getPaths() const
{
    StringMap paths;

    for (const auto& record : readAll())
        paths[record.name] = record.path;

    return paths;
}

PlotData::Ptr FilePlotStore::find (const juce::String& name) const
{
    const auto records = readAll();
    const auto found = std::ranges::find (records, name, &Record::name);
    const auto text = found != records.end() ? found->data : juce::String();
    auto record = std::make_shared<PlotData> (PlotData::fromFloatBlock (text).value_or (PlotData()));
    record->name = name;
    return record;
}

void FilePlotStore::store (const PlotData& data, const juce::String& path, const LumenState& state)
{
    const Record record { data.name, path, data.toFloatBlock() };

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

    std::set<juce::String> names, namesForUndo;

    for (int plot = 0; plot < numPlots; ++plot)
    {
        names.merge (processor.getPresetState().findTextsInPrograms (getFileKey (plot)));
        namesForUndo.merge (processor.getPresetState().findTextsInHistory (getFileKey (plot)));
    }

    const auto offeredNames = getOfferedNames();
    int end = numOffered, numForUndo = 0;

    // A record can be a megabyte large, and the host stores the project often.
    for (const auto& old : further)
        if (old.name.isNotEmpty() && ! offeredNames.contains (old.name)
             && (names.contains (old.name) || (namesForUndo.contains (old.name) && numForUndo++ < mostForUndo)))
            write (end++, old);

    for (int free = end; free < endBefore; ++free)
        write (free, {});
}

//==============================================================================
struct CopiedFiles
{
    juce::String stateText;
    std::vector<FilePlotStore::Record> records;
};

static CopiedFiles& getCopiedFiles()
{
    static auto& files = *new CopiedFiles();
    return files;
}

void FilePlotStore::keepForPaste (const juce::String& stateText, const LumenState& state) const
{
    auto records = readAll();

    std::erase_if (records, [&] (auto& record)
    {
        return std::ranges::none_of (state.plots, [&] (auto& plot) { return plot.shows (sourceIsFile, record.name); });
    });

    getCopiedFiles() = { stateText, std::move (records) };
}

const FilePlotStore::Record* FilePlotStore::findCopied (const juce::String& stateText, const juce::String& name)
{
    const auto& copied = getCopiedFiles();
    const auto found = std::ranges::find (copied.records, name, &Record::name);
    return stateText == copied.stateText && found != copied.records.end() ? &*found : nullptr;
}

} // namespace qelt::lumen
