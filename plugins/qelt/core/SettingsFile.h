#pragma once
#include <juce_core/juce_core.h>
#include <functional>
#include <memory>
#include <optional>

namespace qelt
{

/** A file in the maker's folder of the user's data, or that folder itself for an empty name. It need not exist. */
juce::File getUserDataFile (const juce::String& name = {});

/** One XML file in the maker's folder, with settings in sections, and the user's presets.

    All instances in a process share one object for a file, and other processes may use the file too. So each change
    locks the file, reloads it, and writes it back whole or not at all. */
class SettingsFile
{
public:
    /** What to do with a file that can't be read as ours. */
    enum class WhenDamaged { keepIt, replaceIt };

    static std::shared_ptr<SettingsFile> open (const juce::String& fileName, WhenDamaged = WhenDamaged::keepIt);

    /** Reads from the copy in memory, so other processes' changes show only after the next change or reload. The
        alternative key counts where the first one is missing. */
    std::optional<juce::String> getSetting (const juce::String& section, const juce::String& key,
                                            const juce::String& alternativeKey = {});

    /** Stores a setting. If the file can't be written, the setting stays as it was. */
    juce::Result setSetting (const juce::String& section, const juce::String& key, const juce::String& value);

    /** Calls the reader with the file's present content. The reader isn't called if the file is damaged. */
    void read (const std::function<void (const juce::XmlElement&)>& reader);

    /** Calls the editor with the file's present content, under the file's lock. The editor returns whether to save. */
    juce::Result change (const std::function<bool (juce::XmlElement&)>& editor);

    /** Reloads the file if another process has saved it. */
    void reloadIfChanged();

    /** Goes up whenever the content in memory has changed. */
    int getChangeCount() const      { return changeCount; }

    const juce::File& getFile() const       { return file; }

private:
    SettingsFile (const juce::File&, WhenDamaged);

    /** Identifies one saved version of the file. */
    struct Stamp
    {
        bool operator== (const Stamp&) const = default;
        juce::int64 seconds = 0, nanoseconds = 0, size = -1, inode = 0;
    };

    Stamp getStamp() const;

    const juce::File file;
    const WhenDamaged whenDamaged;
    juce::CriticalSection lock;
    std::unique_ptr<juce::XmlElement> root;
    Stamp loadedStamp;
    std::atomic<int> changeCount { 0 };
};

} // namespace qelt
