#include "qelt/core/SettingsFile.h"
#include <cstdio>
#include <fcntl.h>
#include <map>
#include <sys/file.h>
#include <sys/stat.h>
#include <system_error>
#include <unistd.h>

namespace qelt
{

static constexpr const char* rootName = "Veldenhaus";

juce::File getUserDataFile (const juce::String& name)
{
    return juce::File::getSpecialLocation (juce::File::userApplicationDataDirectory)
               .getChildFile ("Veldenhaus").getChildFile (name);
}

static juce::String getHiddenPath (const juce::File& file, const char* ending)
{
    return file.getSiblingFile ("." + file.getFileName() + ending).getFullPathName();
}

/** Keeps other processes, and other plug-ins in this one, from changing a file. */
class FileLock
{
public:
    explicit FileLock (const juce::File& file)
        : handle (::open (getHiddenPath (file, ".lock").toRawUTF8(), O_RDWR | O_CREAT | O_CLOEXEC, 0600))
    {
        if (handle < 0)
            return;

        // Nobody holds it for longer than a save takes. Waiting for ever would hang the host.
        for (int attempt = 0; attempt < 500; ++attempt)
        {
            locked = ::flock (handle, LOCK_EX | LOCK_NB) == 0;

            if (locked || errno != EWOULDBLOCK)
                return;

            juce::Thread::sleep (10);
        }
    }

    ~FileLock()
    {
        if (handle >= 0)
            ::close (handle);
    }

    FileLock (const FileLock&) = delete;
    FileLock& operator= (const FileLock&) = delete;

    bool isLocked() const       { return locked; }

private:
    const int handle;
    bool locked = false;
};

/** Whole or not at all, for whoever holds the file's lock. JUCE's own way takes what fits on a full disk for the whole. */
static juce::Result replaceFile (const juce::File& file, const juce::String& text)
{
    // Always the same name, so that crashes leave no heap of them.
    const auto newPath = getHiddenPath (file, ".new"), path = file.getFullPathName();
    ::unlink (newPath.toRawUTF8());

    const auto fail = [&]
    {
        const auto reason = std::generic_category().message (errno);
        ::unlink (newPath.toRawUTF8());
        return juce::Result::fail ("\"" + path + "\" could not be written: " + juce::String (reason));
    };

    const std::unique_ptr<FILE, int (*) (FILE*)> stream (std::fopen (newPath.toRawUTF8(), "wxe"), std::fclose);

    if (stream == nullptr)
        return fail();

    if (struct stat old {}; ::stat (path.toRawUTF8(), &old) == 0)
        ::fchmod (fileno (stream.get()), old.st_mode & 0777);

    if (std::fputs (text.toRawUTF8(), stream.get()) < 0 || std::fflush (stream.get()) != 0
        || ::fsync (fileno (stream.get())) != 0 || std::rename (newPath.toRawUTF8(), path.toRawUTF8()) != 0)
        return fail();

    return juce::Result::ok();
}

//==============================================================================
std::shared_ptr<SettingsFile> SettingsFile::open (const juce::String& fileName, WhenDamaged whenDamaged)
{
    static juce::CriticalSection openFilesLock;
    static std::map<juce::String, std::weak_ptr<SettingsFile>> openFiles;

    // A link stays one when the file is replaced.
    const auto file = getUserDataFile (fileName).getLinkedTarget();

    const juce::ScopedLock scopedLock (openFilesLock);
    auto& entry = openFiles[file.getFullPathName()];
    auto shared = entry.lock();

    if (shared == nullptr)
        entry = shared = std::shared_ptr<SettingsFile> (new SettingsFile (file, whenDamaged));

    return shared;
}

SettingsFile::SettingsFile (const juce::File& fileToUse, WhenDamaged whenDamagedToUse)
    : file (fileToUse), whenDamaged (whenDamagedToUse)
{
    reloadIfChanged();
}

SettingsFile::Stamp SettingsFile::getStamp() const
{
    struct stat info {};

    if (::stat (file.getFullPathName().toRawUTF8(), &info) != 0)
        return {};

    return { info.st_mtim.tv_sec, info.st_mtim.tv_nsec, info.st_size, juce::int64 (info.st_ino) };
}

void SettingsFile::reloadIfChanged()
{
    const juce::ScopedLock scopedLock (lock);
    const auto stamp = getStamp();

    // What kept a file from being read may have passed.
    if (root != nullptr && loadedStamp == stamp)
        return;

    loadedStamp = stamp;
    hasUnsavedSettings = false;
    root = juce::parseXMLIfTagMatches (file.loadFileAsString(), rootName);

    // In an empty file there is nothing to lose.
    if (root == nullptr && (stamp.size <= 0 || whenDamaged == WhenDamaged::replaceIt))
        root = std::make_unique<juce::XmlElement> (rootName);

    if (root != nullptr)
        ++changeCount;
}

void SettingsFile::read (const std::function<void (const juce::XmlElement&)>& reader)
{
    const juce::ScopedLock scopedLock (lock);
    reloadIfChanged();

    if (root != nullptr)
        reader (*root);
}

juce::Result SettingsFile::change (const std::function<bool (juce::XmlElement&)>& editor)
{
    const juce::ScopedLock scopedLock (lock);

    if (const auto made = file.getParentDirectory().createDirectory(); made.failed())
        return made;

    const FileLock fileLock (file);

    if (! fileLock.isLocked())
        return juce::Result::fail ("\"" + file.getFullPathName() + "\" could not be locked.");

    reloadIfChanged();

    if (root == nullptr)
        return juce::Result::fail ("\"" + file.getFullPathName() + "\" is damaged. It was left as it is.");

    auto changed = std::make_unique<juce::XmlElement> (*root);

    if (! editor (*changed))
        return juce::Result::ok();

    juce::XmlElement::TextFormat format;
    format.lineWrapLength = 255;

    if (const auto written = replaceFile (file, changed->toString (format)); written.failed())
        return written;

    root = std::move (changed);
    loadedStamp = getStamp();
    hasUnsavedSettings = false;
    ++changeCount;
    return juce::Result::ok();
}

//==============================================================================
static void storeSetting (juce::XmlElement& root, const juce::String& section, const juce::String& key, const juce::String& value)
{
    auto* element = root.getChildByName (section);

    if (element == nullptr)
        element = root.createNewChildElement (section);

    element->setAttribute (key, value);
}

std::optional<juce::String> SettingsFile::getSetting (const juce::String& section, const juce::String& key)
{
    const juce::ScopedLock scopedLock (lock);

    if (root == nullptr)
        reloadIfChanged();

    const auto* element = root != nullptr ? root->getChildByName (section) : nullptr;
    return element != nullptr && element->hasAttribute (key) ? std::optional (element->getStringAttribute (key)) : std::nullopt;
}

juce::Result SettingsFile::setSetting (const juce::String& section, const juce::String& key, const juce::String& value)
{
    const juce::ScopedLock scopedLock (lock);

    if (getSetting (section, key) == value && ! hasUnsavedSettings)
        return juce::Result::ok();

    const auto result = change ([&] (juce::XmlElement& content)
    {
        storeSetting (content, section, key, value);
        return true;
    });

    if (result.failed() && root != nullptr)
    {
        storeSetting (*root, section, key, value);
        hasUnsavedSettings = true;
        ++changeCount;
    }

    return result;
}

} // namespace qelt
