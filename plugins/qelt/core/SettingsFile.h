#pragma once
#include <juce_core/juce_core.h>
#include <functional>
#include <memory>
#include <optional>

namespace qelt
{

/** A file in the maker's folder, which need not exist; without a name the folder itself. */
juce::File getUserDataFile (const juce::String& name = {});

/** One XML file in the maker's folder, with settings in sections, and the user's presets.

    Everyone in this process shares one object for a file, and other processes may use the file, too: a change reads what
    they wrote, changes it and writes it back, as a whole or not at all, and nobody comes in between. */
class SettingsFile
{
public:
    /** What to do with a file that can't be read as ours. */
    enum class WhenDamaged { keepIt, replaceIt };

    static std::shared_ptr<SettingsFile> open (const juce::String& fileName, WhenDamaged = WhenDamaged::keepIt);

    /** From the copy in memory: other processes' changes show after the next change or reload. */
    std::optional<juce::String> getSetting (const juce::String& section, const juce::String& key);

    /** Holds in this process even if the file can't be written. */
    juce::Result setSetting (const juce::String& section, const juce::String& key, const juce::String& value);

    /** Runs a function on the present content, or none if there is no file that can be read. */
    void read (const std::function<void (const juce::XmlElement&)>& reader);

    /** Lets a function change the present content; it says whether there is anything to write. */
    juce::Result change (const std::function<bool (juce::XmlElement&)>& editor);

    /** Takes over what other processes wrote. */
    void reloadIfChanged();

    /** Goes up whenever the content in memory has changed. */
    int getChangeCount() const      { return changeCount; }

    const juce::File& getFile() const       { return file; }

private:
    SettingsFile (const juce::File&, WhenDamaged);

    /** Tells one saved version of the file from the next. */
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
    bool hasUnsavedSettings = false;
    std::atomic<int> changeCount { 0 };
};

} // namespace qelt
