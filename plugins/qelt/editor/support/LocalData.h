#pragma once
#include <juce_core/juce_core.h>

namespace qelt
{

/** The folder with the settings and presets of all the maker's plug-ins, as a whole. A package is a zip file of it. */
class LocalData
{
public:
    /** What to tell the user. */
    struct Outcome
    {
        bool succeeded;
        juce::String title, message;
    };

    explicit LocalData (const juce::File& dataFolder) : folder (dataFolder) {}

    const juce::File& getFolder() const         { return folder; }
    juce::File getBackupFolder() const          { return getSibling (".old"); }

    /** Makes the folder if it is missing, and tries to write into it. */
    bool isWritable() const;

    /** A failure if there is nothing to export. */
    Outcome checkExport() const;

    /** After a failure an older package is untouched. */
    Outcome exportLocalData (const juce::File& package) const;

    /** The present folder becomes the backup, and an earlier backup gets a number. After a failure the folder is as it
        was. */
    Outcome importLocalData (const juce::File& package) const;

    Outcome deleteLocalData() const;

private:
    juce::File getSibling (const char* ending) const  { return folder.getSiblingFile (folder.getFileName() + ending); }
    Outcome replaceWith (const juce::File& unpacked) const;

    const juce::File folder;
};

} // namespace qelt
