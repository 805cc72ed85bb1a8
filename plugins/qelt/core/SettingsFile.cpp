#include "qelt/core/SettingsFile.h"
#include "common/SafeFile.h"
#include "common/SafeXml.h"
#include <fcntl.h>
#include <map>
#include <sys/stat.h>
#include <unistd.h>

namespace qelt
{

static constexpr const char* rootName = "Veldenhaus";

juce::File getUserDataFile (const juce::String& name)
{
    return juce::File::getSpecialLocation (juce::File::userApplicationDataDirectory)
               .getChildFile ("Veldenhaus").getChildFile (name);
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

    // A file that can't be looked at isn't missing, and has something to lose.
    if (::stat (file.getFullPathName().toRawUTF8(), &info) != 0)
        return { .size = errno == ENOENT || errno == ENOTDIR ? -1 : 1 };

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
    root = common::readXmlFile (file);

    if (root != nullptr && ! root->hasTagName (rootName))
        root = nullptr;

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

/** Some network drives remember a file's time and length for 20 seconds, and cut what is read at that length. Opening
    the file makes them ask the server, and statx has the system take over the answer. */
static void refreshStatus (const juce::File& file)
{
    const int handle = ::open (file.getFullPathName().toRawUTF8(), O_RDONLY | O_CLOEXEC | O_NONBLOCK);

    if (handle < 0)
        return;

    struct statx status {};
    ::statx (handle, "", AT_EMPTY_PATH | AT_STATX_FORCE_SYNC, STATX_BASIC_STATS, &status);
    ::close (handle);
}

juce::Result SettingsFile::change (const std::function<bool (juce::XmlElement&)>& editor)
{
    const juce::ScopedLock scopedLock (lock);

    const auto folder = file.getParentDirectory();

    if (const auto made = folder.createDirectory(); made.failed())
        return juce::Result::fail ("The folder " + folder.getFullPathName().quoted() + " can't be made: "
                                   + made.getErrorMessage());

    common::LockedFile lockedFile (file);

    if (lockedFile.getStatus().failed())
        return lockedFile.getStatus();

    refreshStatus (file);
    reloadIfChanged();

    if (root == nullptr)
        return juce::Result::fail ("\"" + file.getFullPathName() + "\" is damaged. It was left as it is.");

    auto changed = std::make_unique<juce::XmlElement> (*root);

    if (! editor (*changed))
        return juce::Result::ok();

    juce::XmlElement::TextFormat format;
    format.lineWrapLength = 255;

    if (const auto written = lockedFile.replace (changed->toString (format)); written.failed())
        return written;

    root = std::move (changed);
    loadedStamp = getStamp();
    ++changeCount;
    return juce::Result::ok();
}

//==============================================================================
std::optional<juce::String> SettingsFile::getSetting (const juce::String& section, const juce::String& key,
                                                      const juce::String& alternativeKey)
{
    const juce::ScopedLock scopedLock (lock);

    if (root == nullptr)
        reloadIfChanged();

    if (const auto* element = root != nullptr ? root->getChildByName (section) : nullptr)
        for (const auto* name : { &key, &alternativeKey })
            if (element->hasAttribute (*name))
                return element->getStringAttribute (*name);

    return {};
}

juce::Result SettingsFile::setSetting (const juce::String& section, const juce::String& key, const juce::String& value)
{
    const juce::ScopedLock scopedLock (lock);

    if (getSetting (section, key) == value)
        return juce::Result::ok();

    return change ([&] (juce::XmlElement& root)
    {
        auto* element = root.getChildByName (section);

        if (element == nullptr)
            element = root.createNewChildElement (section);

        element->setAttribute (key, value);
        return true;
    });
}

} // namespace qelt
