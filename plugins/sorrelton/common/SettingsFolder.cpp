#include "SettingsFolder.h"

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
    const auto file = getSettingsFile (product);
    return file.existsAsFile() ? juce::parseXML (file) : nullptr;
}

bool writeSettings (const juce::String& product, const juce::XmlElement& settings)
{
    const auto file = getSettingsFile (product);

    if (file == juce::File() || file.create().failed())
        return false;

    if (! file.hasWriteAccess())
        file.setReadOnly (false);

    return settings.writeTo (file);
}

} // namespace sorrelton
