#pragma once
#include "lumen/editor/LumenState.h"
#include "lumen/view/PlotData.h"

namespace qelt::lumen
{

/** The records of sound and plot files in the host's project, each under a name. The files needn't exist any more.

    The user is offered four. Further ones stay for as long as something names them that can come back: A or B, or a
    program; and the last four that a step of undo or redo names. */
class FilePlotStore
{
public:
    struct Record
    {
        juce::String name, path, data;
    };

    explicit FilePlotStore (QeltProcessor& owner) : processor (owner) {}

    /** A free place has a record without a name. */
    std::vector<Record> readAll() const;

    /** The names of the four; empty for a free place. */
    juce::StringArray getOfferedNames() const;

    /** Where the files were, by the names of the records. Empty for those of an older version. */
    StringMap getPaths() const;

    /** A record that is missing or damaged comes as an empty one of that name. */
    PlotData::Ptr find (const juce::String& name) const;

    /** In the place of the record of that name, in a free one, or in one that no plot shows. */
    void store (const PlotData&, const juce::String& path, const LumenState&);

    /** A copied state only names its files. Their records are kept in the process until the next state is copied. */
    void keepForPaste (const juce::String& stateText, const LumenState&) const;

    /** Null if that wasn't the last state copied, or the file has no record. */
    static const Record* findCopied (const juce::String& stateText, const juce::String& name);

private:
    Record read (int place) const;
    void write (int place, const Record&);

    QeltProcessor& processor;
};

} // namespace qelt::lumen
