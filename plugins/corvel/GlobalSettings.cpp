/*
 * Reads the two preferences from the settings stored under "Corvel" and writes new ones there,
 * loading them again after each write.
 */
#include "corvel/GlobalSettings.h"
#include "sorrelton/common/SettingsFolder.h"

namespace corvel
{

void GlobalSettings::load()
{
    // Without stored settings the fields keep their values. An attribute missing from stored ones
    // reads as false.
    if (const auto xml = sorrelton::readSettings ("Corvel"))
    {
        showEditValues = xml->getBoolAttribute ("showEditValues");
        faderSnapsToMousePosition = xml->getBoolAttribute ("faderSnapsToMousePosition");
    }
}

void GlobalSettings::save (bool newShowEditValues, bool newFaderSnapsToMousePosition)
{
    juce::XmlElement xml ("SorreltonCorvelSettings");
    xml.setAttribute ("showEditValues", newShowEditValues ? 1 : 0);
    xml.setAttribute ("faderSnapsToMousePosition", newFaderSnapsToMousePosition ? 1 : 0);
    sorrelton::writeSettings ("Corvel", xml);
    load();
}

} // namespace corvel
