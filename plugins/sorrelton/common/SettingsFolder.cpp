#include "SettingsFolder.h"
#include "common/SafeFile.h"
#include "common/SafeXml.h"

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

bool writeSettings (const juce::String& product, const juce::XmlElement& settings)
{
    const auto file = getSettingsFile (product);

    return file != juce::File() && file.getParentDirectory().createDirectory().wasOk()
        && common::replaceFile (file, settings.toString()).wasOk();
}

} // namespace sorrelton
