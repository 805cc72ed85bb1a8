#pragma once
#include "lumen/editor/LumenState.h"
#include "lumen/view/FileAnalysis.h"

namespace qelt::lumen
{

/** The records of sound and plot files in the host's project, each under a name. The files needn't exist any more.

    The user is offered four. Further ones stay for as long as something names them that can come back: A or B, or a
    program; and the last four that a step of undo or redo names. */
class FilePlotStore
{
public:
    explicit FilePlotStore (QeltProcessor& owner) : processor (owner) {}

    /** The names of the four; empty for a free place. */
    juce::StringArray getOfferedNames() const;

    /** A record that is missing or damaged comes as an empty one of that name. If an editor was closed during the
        analysis of its file, that begins again in the background.

        A record of another precision or window is replaced there, too, unless the file has changed since. */
    PlotData::Ptr find (const juce::String& name);

    /** A preset may come from another project, in which its files had other names. The plots that say where their files
        are get the names of those files here. A file that the project lacks is analysed in the background. */
    void findFiles (LumenState&);

    /** Where the file was when it was loaded. Empty if that isn't known. */
    juce::String getPath (const juce::String& name) const;

    //==============================================================================
    /** What plots call this file: its name, with a number if they know another file by that name. */
    juce::String chooseName (const juce::File&, int plot, const LumenState&) const;

    /** For a plot that is about to show the file, which is analysed in the background and stored by `takeNews`. */
    juce::Result load (const juce::File&, const juce::String& name, int plot, const LumenState&);

    /** Whether the file is still being analysed, and not only anew with other settings. */
    bool isLoading (const juce::String& name) const;

    struct News
    {
        std::vector<PlotData::Ptr> records;             // new ones, also under names that had another record
        bool projectHasChanged = false;
    };

    /** What has come since the last call. */
    News takeNews (const LumenState&);

    //==============================================================================
    /** A copied state only names its files. Their records are kept in the process until the next state is copied. */
    void keepForPaste (const juce::String& stateText, const LumenState&) const;

    /** Stores the files of a copied state that is about to be loaded. The state gets the names that they have here. */
    void takeCopiedFiles (const juce::String& stateText, juce::XmlElement&, const LumenState&);

private:
    struct Record
    {
        /** Whether one may replace the other: they show the same sound, and don't wait for different files. */
        bool isSameAs (const Record& other) const
        {
            return (data == other.data || isOfSameFile (other)) && isPending == other.isPending
                && (! isPending || path == other.path);
        }

        bool isOfSameFile (const Record& other) const
        {
            return path == other.path && fileVersion == other.fileVersion && fileVersion.isNotEmpty();
        }

        juce::String name, path, data;
        bool isPending = false;         // the file is still to be analysed; any data is that of its former version
        juce::String fileVersion;       // the file's size and time when it was analysed; empty if that isn't known
        juce::String settings;          // those of the analysis
    };

    struct Analysis
    {
        Record record;                  // what will be stored, but for the data
        std::unique_ptr<AnalyzerThread> thread;
        bool isRenewal = false;         // of the same file with other settings
        bool isGivenUp = false;         // another one is due
    };

    struct Settings
    {
        Precision precision;
        Window window;
        juce::String text;              // as records keep it
    };

    struct CopiedFiles;
    static CopiedFiles& getCopiedFiles();

    Record read (int place) const;
    void write (int place, const Record&);

    /** A free place has a record without a name. */
    std::vector<Record> readAll() const;

    static const Record* findRecord (const std::vector<Record>&, const juce::String& name, const juce::String& path);

    void store (const Record&, const LumenState&);
    std::optional<int> findPlace (const Analysis&) const;
    Settings getSettings() const;
    void analyseIfDue (const Record&);
    juce::Result analyse (const juce::File&, const juce::String& name);
    void analyseInBackground (const Record& former, const Settings&);

    QeltProcessor& processor;
    std::map<juce::String, Analysis> analyses;          // by the names of the files
    std::vector<PlotData::Ptr> newRecords;              // that need no analysis
};

} // namespace qelt::lumen
