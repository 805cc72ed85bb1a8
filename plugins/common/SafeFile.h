#pragma once

#include <juce_core/juce_core.h>

/** Saves files whole or not at all. Use it in place of File::replaceWithData, XmlElement::writeTo and TemporaryFile,
    which all take what fits on a full disk for the whole file. */
namespace common
{

/** Replaces a file, or makes it in a folder that exists. After a failure or a crash the old file is untouched. The file
    keeps its permissions, and a symbolic link stays a link. A failure's message names the file and the reason. */
[[nodiscard]] juce::Result replaceFile (const juce::File&, const void* bytes, size_t size);

/** Writes the text as UTF-8, with its line ends as they are. */
[[nodiscard]] juce::Result replaceFile (const juce::File&, const juce::String& text);

/** A file's write lock, for reading, changing and writing back without another thread or process coming in between.
    While the lock is held, a hidden ".NAME.lock" stands beside the file, and during a save a ".NAME.new". */
class LockedFile
{
public:
    /** Waits up to five seconds for the lock, so that a stuck process can't hang the host. */
    explicit LockedFile (const juce::File&);
    ~LockedFile();

    /** Whether the lock is held, or why not. */
    const juce::Result& getStatus() const    { return status; }

    /** Like replaceFile. Fails if the lock isn't held. */
    [[nodiscard]] juce::Result replace (const void* bytes, size_t size);
    [[nodiscard]] juce::Result replace (const juce::String& text);

private:
    juce::Result lock();

    const juce::File file;
    int lockHandle = -1;
    const juce::Result status;

    JUCE_DECLARE_NON_COPYABLE (LockedFile)
};

} // namespace common
