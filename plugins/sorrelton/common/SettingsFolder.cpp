#include "SettingsFolder.h"
#include "common/SafeFile.h"
#include "common/SafeXml.h"

#include <filesystem>

namespace sorrelton
{

static juce::File getSettingsFile (const juce::String& product)
{
    const auto folder = getSettingsFolder (product);
    return folder.isEmpty() ? juce::File() : juce::File (folder + "settings.xml");
}

juce::String getSettingsFolder (const juce::String& product)
{
    const auto data = juce::File::getSpecialLocation (juce::File::userApplicationDataDirectory);
    return data == juce::File() ? juce::String() : data.getFullPathName() + "/Sorrelton/" + product + "/";
}

std::unique_ptr<juce::XmlElement> readSettings (const juce::String& product)
{
    return common::readXmlFile (getSettingsFile (product));
}

juce::Result changeSettings (const juce::String& product,
                             const std::function<juce::XmlElement (const juce::XmlElement*)>& change)
{
    const auto file = getSettingsFile (product);
    std::error_code error;
    std::filesystem::create_directories (file.getParentDirectory().getFullPathName().toStdString(), error);

    if (error)
        return juce::Result::fail ("\"" + file.getFullPathName() + "\" could not be written: " + error.message());

    common::LockedFile lockedFile (file);
    const auto result = lockedFile.replace (change (readSettings (product).get()).toString());

    if (result.wasOk())
        std::filesystem::permissions (file.getFullPathName().toStdString(), std::filesystem::perms::owner_write,
                                      std::filesystem::perm_options::add, error);

    return result;
}

} // namespace sorrelton
