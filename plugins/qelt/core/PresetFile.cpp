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
            if (preset->getIntAttribute ("_No_") == programNumber
                && (found == nullptr || ! preset->getBoolAttribute ("_Deleted_")))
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
        preset = (presets != nullptr ? presets : root.createNewChildElement ("presets"))
                     ->createNewChildElement ("preset");
    }

    if (preset->getBoolAttribute ("_Deleted_"))
        preset->setAttribute ("_Deleted_", 0);

    preset->setAttribute ("_No_", number);
    preset->setAttribute ("_Name_", content.name);
    preset->deleteAllChildElementsWithTagName ("Veldenhaus");       // its values would count, not the new ones
    params.writePresetContent (content, *preset, true);
}

/** -1 if there is none. */
static int findFreeSlot (const ParamManager& params, const juce::XmlElement& root)
{
    for (int slot = params.getFirstUserSlot(); slot < params.getNumSlots(); ++slot)
    {
        const auto* preset = findPreset (root, params.slotToProgramNumber (slot));
        const bool isInFile = preset != nullptr && ! preset->getBoolAttribute ("_Deleted_");

        // A project may have brought presets that the file lacks. The current one is what will be saved.
        if (! isInFile && (slot == params.getCurrentProgram() || ! params.isSelectable (slot)))
            return slot;
    }

    return -1;
}

/** Returns false if the file has no such preset. */
static bool markDeleted (juce::XmlElement& root, int programNumber)
{
    auto* preset = findPreset (root, programNumber);

    if (preset != nullptr)
        preset->setAttribute ("_Deleted_", 1);

    return preset != nullptr;
}

/** Runs the editor on the locked preset file, unless the slot or its entry there is no longer the preset shown. */
juce::Result PresetStateManager::changeUserPreset (int slot, const juce::String& shownName,
                                                   const std::function<bool (juce::XmlElement&)>& editor)
{
    if (! params->isUserSlot (slot))
        return juce::Result::fail (shownName.quoted() + " is no user preset.");

    auto presentName = params->getSlot (slot).name;

    const auto result = presentName != shownName ? juce::Result::ok() : settings->change ([&] (juce::XmlElement& root)
    {
        const auto* preset = findPreset (root, params->slotToProgramNumber (slot));

        if (preset != nullptr && ! preset->getBoolAttribute ("_Deleted_")
            && preset->getStringAttribute ("_Name_") != params->getPresetName (slot))
            presentName = preset->getStringAttribute ("_Name_");

        return presentName == shownName && editor (root);
    });

    if (presentName != shownName)
        return juce::Result::fail ("The place of " + shownName.quoted() + " now holds the preset "
                                   + presentName.quoted() + ". Nothing was changed.");

    return result;
}

void PresetStateManager::refreshUserPresets()
{
    const juce::ScopedLock scopedLock (lock);
    settings->reloadIfChanged();
    const int count = settings->getChangeCount();

    if (std::exchange (seenPresets, count) == count)
        return;

    settings->read ([this] (auto& root) { params->takeUserPresets (root.getChildByName ("presets")); });
    refreshFlags();
}

void PresetStateManager::reloadCurrentPreset()
{
    const juce::ScopedLock scopedLock (lock);
    refreshUserPresets();
    record (captureLiveState());
    params->restoreSlot (params->getCurrentProgram());
    params->loadSlot (params->getCurrentSlot(), false, true);
    refreshFlags();
}

int PresetStateManager::findFreeUserPresetSlot()
{
    const juce::ScopedLock scopedLock (lock);
    refreshUserPresets();
    int slot = params->getFirstUserSlot();
    settings->read ([&] (const juce::XmlElement& root) { slot = findFreeSlot (*params, root); });
    return slot;
}

juce::Result PresetStateManager::saveAsUserPreset (const juce::String& name)
{
    const juce::ScopedLock scopedLock (lock);
    refreshUserPresets();
    params->saveLiveToStores();
    const auto preset = params->makePreset (params->getCurrentSlot(), name);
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

    // What was chosen there is another preset, so who deletes this one doesn't go back.
    history.forEach ([slot] (PresetState& entry)
    {
        if (entry.chosenProgram == slot)
            entry.chosenProgram = -1;
    });

    // The edits have moved to the new preset; the one they were made in is as it was.
    params->restoreSlot (params->getCurrentProgram());
    params->presetWasStored (slot, preset);
    params->moveLiveStateTo (slot);
    refreshFlags();
    return juce::Result::ok();
}

juce::Result PresetStateManager::saveAsDefaultPreset()
{
    const juce::ScopedLock scopedLock (lock);
    params->saveLiveToStores();
    const auto preset = params->makePreset (params->getCurrentSlot(), params->getSlot (0).name);

    const auto result = settings->change ([&] (juce::XmlElement& root)
    {
        writePreset (*params, root, 0, preset);
        return true;
    });

    if (result.failed())
        return result;

    params->presetWasStored (0, preset);
    params->moveLiveStateTo (0);
    refreshFlags();
    return juce::Result::ok();
}

juce::Result PresetStateManager::overwriteUserPreset (int slot, const juce::String& shownName,
                                                      const juce::String& newName)
{
    const juce::ScopedLock scopedLock (lock);
    refreshUserPresets();
    params->saveLiveToStores();
    const auto preset = params->makePreset (params->getSlot (slot), newName);

    // An outdated preset would bring back what someone has replaced on purpose, perhaps all presets at once.
    if (params->isOutdated (slot) && ! params->isWorthSaving (slot))
        return juce::Result::fail (shownName.quoted() + " has been changed or deleted elsewhere. Nothing was "
                                   "overwritten. To keep what is loaded here, save it as a new preset.");

    const auto result = changeUserPreset (slot, shownName, [&] (juce::XmlElement& root)
    {
        writePreset (*params, root, slot, preset);
        return true;
    });

    if (result.failed())
        return result;

    params->presetWasStored (slot, preset);
    followPreset (slot, shownName, newName);
    refreshFlags();
    return juce::Result::ok();
}

juce::Result PresetStateManager::deleteUserPreset (int slot, const juce::String& shownName)
{
    const juce::ScopedLock scopedLock (lock);
    const auto result = changeUserPreset (slot, shownName, [&] (juce::XmlElement& root)
    {
        return markDeleted (root, params->slotToProgramNumber (slot));
    });

    if (result.failed())
        return result;

    // From here on it is as if another window had deleted the preset, but that the track leaves it, too.
    refreshUserPresets();

    if (slot == params->getCurrentProgram())
    {
        const auto choice = history.findChoice (slot);
        auto deletion = captureLiveState();
        deletion.tookBackChoice = choice.has_value();
        record (std::move (deletion));

        if (choice)
            apply (*choice);
        else
            params->moveLiveStateTo (0);
    }

    params->restoreSlot (slot);
    refreshFlags();
    return juce::Result::ok();
}

juce::Result PresetStateManager::revertDefaultPreset()
{
    const juce::ScopedLock scopedLock (lock);
    const int number = params->slotToProgramNumber (0);

    if (const auto result = settings->change ([=] (auto& root) { return markDeleted (root, number); }); result.failed())
        return result;

    record (captureLiveState());
    params->selectProgram (0, false);
    params->revertSlot (0);
    refreshFlags();
    return juce::Result::ok();
}

} // namespace qelt
