#include "corvel/GlobalSettings.h"
#include "sorrelton/common/SettingsFolder.h"

namespace corvel
{

namespace
{
    /** An empty path when there is no folder for it. */
    juce::File getSettingsFile()
    {
        const juce::String folder = sorrelton::getSettingsFolder ("Corvel");
        return folder.isEmpty() ? juce::File() : juce::File (folder + "settings.xml");
    }
}

void GlobalSettings::load()
{
    const juce::File file = getSettingsFile();

    if (! file.existsAsFile())
        return;

    if (const auto xml = juce::parseXML (file))
    {
        showEditValues = xml->getBoolAttribute ("showEditValues");
        faderSnapsToMousePosition = xml->getBoolAttribute ("faderSnapsToMousePosition");
    }
}

void GlobalSettings::save (bool newShowEditValues, bool newFaderSnapsToMousePosition)
{
    const juce::File file = getSettingsFile();

    if (file == juce::File())
        return;

    file.create();
    file.setReadOnly (false);

    juce::XmlElement xml ("SorreltonCorvelSettings");
    xml.setAttribute ("showEditValues", newShowEditValues ? 1 : 0);
    xml.setAttribute ("faderSnapsToMousePosition", newFaderSnapsToMousePosition ? 1 : 0);
    xml.writeTo (file);
    load();
}

} // namespace corvel
