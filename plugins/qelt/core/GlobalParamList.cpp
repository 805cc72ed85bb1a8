/*
 * Defines the shared options as discrete parameters and keeps them in step with a settings file.
 * Each load or save notes the file's change count, so reloadIfChanged reads the options again only
 * when the count has moved since.
 */
#include "qelt/core/GlobalParamList.h"
#include "qelt/core/ParameterKinds.h"

namespace qelt
{

GlobalParamList::GlobalParamList()
    : ParamList (numParameters), file (SettingsFile::open ("global.conf", SettingsFile::WhenDamaged::replaceIt))
{
    constexpr int largestId = 100000000;

    const auto add = [this] (int index, const char* name, int minimum, int maximum, int defaultValue,
                             const char* choices)
    {
        setParameter (index,
                      std::make_unique<DiscreteParameter> (name, "", "", minimum, maximum, defaultValue, choices));
    };

    add (sliderMode, "sliderMode", 0, 1, 0, "velocity|linear");
    add (mouseSensitivity, "mouseSensitivity", 1, 200, 100, "");
    add (useOpenGL, "useOpenGL", 0, 1, 0, "no|yes");
    add (checkForUpdate, "checkForUpdate", 0, 1, 0, "no|yes");
    add (showUpdateNotifications, "showUpdateNotifications", 0, 1, 0, "no|yes");
    add (cacheAnalyzedAudioFiles, "cacheAnalyzedAudioFiles", 0, 1, 0, "no|yes");
    // The default is random, from 0 to 99999999; load() replaces it if the file holds an id.
    add (id, "id", 0, largestId, juce::Random().nextInt (largestId), "");
    prepareSnapPoints();

    load();

    // Without a file to keep it, the random id would be drawn afresh the next time.
    if (! file->getFile().existsAsFile())
        saveAndStamp();
}

void GlobalParamList::load()
{
    file->read ([this] (const juce::XmlElement& root) { loadFromXml (root); });
    seenChangeCount = file->getChangeCount();
}

juce::Result GlobalParamList::saveAndStamp()
{
    const auto result = file->change ([this] (juce::XmlElement& root)
    {
        writeToXml (root);
        return true;
    });

    // Noted after the change, so that this object's own save does not trigger a reload.
    seenChangeCount = file->getChangeCount();
    return result;
}

void GlobalParamList::reloadIfChanged()
{
    const auto now = juce::Time::getMillisecondCounter();

    // Unsigned subtraction stays right when the counter wraps: 200 - 4294967196 gives 300.
    if (now - lastCheck < 1000)
        return;

    lastCheck = now;
    file->reloadIfChanged();

    if (file->getChangeCount() != seenChangeCount)
        load();
}

} // namespace qelt
