// The parts of PresetStateManager that keep the user's presets in the settings file.
#include "qelt/core/PresetStateManager.h"

namespace qelt
{

/** A deleted one only if there is no other. */
static juce::XmlElement* findPreset (const juce::XmlElement& root, int programNumber)
{
    juce::XmlElement* found = nullptr;

    if (const auto* presets = root.getChildByName ("presets"))
        for (auto* preset : presets->getChildWithTagNameIterator ("preset"))
            if (preset->getIntAttribute ("_No_") == programNumber && (found == nullptr || ! preset->getBoolAttribute ("_Deleted_")))
                found = preset;

    return found;
}

static void writePreset (const ParamManager& params, juce::XmlElement& root, int slot, const PresetSlot& content)
{
    const int number = params.slotToProgramNumber (slot);
    auto* preset = findPreset (root, number);

    if (preset == nullptr)
    {
        auto* presets = root.getChildByName ("presets");
        preset = (presets != nullptr ? presets : root.createNewChildElement ("presets"))->createNewChildElement ("preset");
        preset->setAttribute ("_No_", number);
    }

    if (preset->getBoolAttribute ("_Deleted_"))
        preset->setAttribute ("_Deleted_", 0);

    preset->setAttribute ("_Name_", content.name);
    params.writePresetContent (content, *preset, true);
}

/** -1 if there is none. */
static int findFreeSlot (const ParamManager& params, const juce::XmlElement& root)
{
    for (int slot = params.getFirstUserSlot(); slot < params.getNumSlots(); ++slot)
    {
        const auto* preset = findPreset (root, params.slotToProgramNumber (slot));

        if (preset == nullptr || preset->getBoolAttribute ("_Deleted_"))
            return slot;
    }

    return -1;
}

juce::Result PresetStateManager::storeInFile (int slot, const PresetSlot& content)
{
    return settings->change ([&] (juce::XmlElement& root)
    {
        writePreset (*params, root, slot, content);
        return true;
    });
}

juce::Result PresetStateManager::markDeletedInFile (int slot)
{
    return settings->change ([&] (juce::XmlElement& root)
    {
        auto* preset = findPreset (root, params->slotToProgramNumber (slot));

        if (preset == nullptr)
            return false;

        preset->setAttribute ("_Deleted_", 1);
        return true;
    });
}

/** Back to what the file holds for the current program, or else to the factory's slot. */
void PresetStateManager::reloadCurrentSlot()
{
    params->revertCurrentSlot();

    settings->read ([this] (const juce::XmlElement& root)
    {
        const auto* preset = findPreset (root, params->slotToProgramNumber (params->getCurrentProgram()));

        if (preset == nullptr || preset->getBoolAttribute ("_Deleted_"))
            return;

        auto& slot = params->getCurrentSlot();
        slot.name = preset->getStringAttribute ("_Name_");
        params->readPresetElement (slot, *preset);
        slot.dirty = false;
        params->slotWasStored (params->getCurrentProgram());
        params->loadSlot (slot, false, true);
    });
}

void PresetStateManager::reloadCurrentPreset()
{
    const juce::ScopedLock scopedLock (lock);
    record (captureLiveState());
    reloadCurrentSlot();
    refreshFlags();
}

int PresetStateManager::findFreeUserPresetSlot()
{
    const juce::ScopedLock scopedLock (lock);
    int slot = params->getFirstUserSlot();
    settings->read ([&] (const juce::XmlElement& root) { slot = findFreeSlot (*params, root); });
    return slot;
}

juce::Result PresetStateManager::saveAsUserPreset (const juce::String& name)
{
    const juce::ScopedLock scopedLock (lock);
    PresetSlot preset (params->getNumParameters());
    params->captureLive (preset);
    preset.name = name;
    int slot = -1;

    // Another instance or process may be saving a preset, too.
    const auto result = settings->change ([&] (juce::XmlElement& root)
    {
        slot = findFreeSlot (*params, root);

        if (slot >= 0)
            writePreset (*params, root, slot, preset);

        return slot >= 0;
    });

    if (result.failed())
        return result;

    if (slot < 0)
        return juce::Result::fail ("All user presets are in use.");

    // The edits have moved to the new preset; the one they were made in is as it was.
    if (slot != params->getCurrentProgram())
        reloadCurrentSlot();

    selectStored (slot, preset);
    return juce::Result::ok();
}

juce::Result PresetStateManager::saveAsDefaultPreset()
{
    const juce::ScopedLock scopedLock (lock);
    auto preset = params->getSlot (0);
    params->captureLive (preset);

    if (const auto result = storeInFile (0, preset); result.failed())
        return result;

    selectStored (0, preset);
    return juce::Result::ok();
}

void PresetStateManager::selectStored (int slot, const PresetSlot& preset)
{
    params->saveLiveToStores();
    params->getSlot (slot) = preset;
    params->slotWasStored (slot);
    params->selectProgram (slot, false);
    refreshFlags();
}

juce::Result PresetStateManager::storeCurrentPreset()
{
    const juce::ScopedLock scopedLock (lock);
    params->saveLiveToStores();
    const auto result = storeInFile (params->getCurrentProgram(), params->getCurrentSlot());

    if (result.wasOk())
    {
        params->slotWasStored (params->getCurrentProgram());
        refreshFlags();
    }

    return result;
}

juce::Result PresetStateManager::deleteCurrentUserPreset()
{
    const juce::ScopedLock scopedLock (lock);
    const int program = params->getCurrentProgram();

    if (! params->isUserSlot (program))
        return juce::Result::ok();

    if (const auto result = markDeletedInFile (program); result.failed())
        return result;

    params->revertCurrentSlot();
    params->selectProgram (history.removeEntriesOfProgram (program), true);
    historyChanged = true;
    refreshFlags();
    return juce::Result::ok();
}

juce::Result PresetStateManager::revertDefaultPreset()
{
    const juce::ScopedLock scopedLock (lock);

    if (const auto result = markDeletedInFile (0); result.failed())
        return result;

    record (captureLiveState());
    params->selectProgram (0, false);
    params->revertCurrentSlot();
    refreshFlags();
    return juce::Result::ok();
}

} // namespace qelt
