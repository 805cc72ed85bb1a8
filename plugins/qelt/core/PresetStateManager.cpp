#include "qelt/core/PresetStateManager.h"

namespace qelt
{

PresetStateManager::PresetStateManager (std::unique_ptr<ParamManager> parameters, const juce::String& settingsFileName,
                                        Clock clockToUse)
    : params (std::move (parameters)), settings (SettingsFile::open (settingsFileName)), clock (std::move (clockToUse))
{
    refreshUserPresets();
    params->resetSlots();
}

void PresetStateManager::refreshFlags()
{
    statesEqual = params->liveEqualsInactiveState();
    presetModified = params->liveDiffersFromStoredSlot();
}

/** Without comparing anything, so that the audio thread can afford it. */
void PresetStateManager::markEdited()
{
    statesEqual = false;
    presetModified = true;
}

//==============================================================================
bool PresetStateManager::setParameterValue (int index, double normalisedValue)
{
    const juce::ScopedLock scopedLock (lock);
    recordParameterChange (index, float (normalisedValue));
    params->getParameter (index).setNormalisedValue (float (normalisedValue), true, changedForAll | changedByEditor);
    markEdited();
    return gestures.contains (index);
}

void PresetStateManager::setParameterValues (const std::vector<std::pair<int, float>>& normalisedValues)
{
    const juce::ScopedLock scopedLock (lock);

    for (const auto& [index, value] : normalisedValues)
        setParameterValue (index, value);
}

void PresetStateManager::setParameterValueUntracked (int index, float normalisedValue)
{
    auto& parameter = params->getParameter (index);

    if (parameter.getNormalisedValue() == normalisedValue)
        return;

    parameter.setNormalisedValue (normalisedValue, false, changedForAllButHost);
    markEdited();
}

void PresetStateManager::beginParameterGesture (int index)
{
    const juce::ScopedLock scopedLock (lock);

    if (! params->getParameter (index).hasFlag (parameterIsNotUndoable))
        record (captureParameter (index));

    gestures.insert (index);
}

void PresetStateManager::endParameterGesture (int index)
{
    const juce::ScopedLock scopedLock (lock);
    const auto* last = history.getOpen();

    // The gesture ended where it began.
    if (last != nullptr && last->kind == PresetStateKind::parameterChange && last->parameterIndex == index
        && last->value == params->getParameter (index).getNormalisedValue())
    {
        history.removeNewest();
        historyChanged = true;
        statesEqual = params->liveEqualsInactiveState();
    }

    gestures.erase (index);
}

void PresetStateManager::setStringParameters (const StringMap& values)
{
    const juce::ScopedLock scopedLock (lock);
    StringMap oldValues;

    for (const auto& [name, text] : values)
        if (const auto present = params->getStringValue (name); present != text)
            oldValues[name] = present;

    if (oldValues.empty())
        return;

    params->applyStringValues (values);
    recordStringChange (std::move (oldValues));
    markEdited();
}

void PresetStateManager::replaceStringValue (const juce::String& name, const juce::String& oldText,
                                             const juce::String& newText)
{
    const juce::ScopedLock scopedLock (lock);

    const auto replaceIn = [&] (StringMap& texts)
    {
        const auto found = texts.find (name);
        const bool isThere = found != texts.end() && found->second == oldText;

        if (isThere)
            found->second = newText;

        return isThere;
    };

    if (params->getStringValue (name) == oldText)
        params->applyStringValues ({ { name, newText } });

    for (const bool b : { false, true })
        replaceIn (params->getState (b).stringValues);

    // A program that has changed is kept in the project.
    for (int i = 0; i < params->getNumSlots(); ++i)
        if (replaceIn (params->getSlot (i).stringValues))
            params->getSlot (i).dirty = true;

    history.forEach ([&] (PresetState& entry) { replaceIn (entry.stringValues); });
}

//==============================================================================
void PresetStateManager::setCurrentProgram (int slot)
{
    const juce::ScopedLock scopedLock (lock);

    if (! params->isValidSlot (slot))
        return;

    // Some hosts choose the current program again.
    if (slot != params->getCurrentProgram())
    {
        auto step = captureProgram();
        step.chosenProgram = slot;
        record (std::move (step));
    }

    params->selectProgram (slot, true);
    refreshFlags();
}

void PresetStateManager::setCurrentProgramIfSelectable (int slot)
{
    const juce::ScopedLock scopedLock (lock);

    if (params->isSelectable (slot))
        setCurrentProgram (slot);
}

/** Lets A, B and undo find a preset that has another name now. */
void PresetStateManager::followPreset (int slot, const juce::String& name, const juce::String& newName)
{
    const auto follow = [&] (ProgramState& state)
    {
        if (state.program == slot && state.name == name)
            state.name = newName;
    };

    follow (params->getState (false));
    follow (params->getState (true));
    history.forEach (follow);
    historyChanged = true;
}

bool PresetStateManager::canReloadCurrentPreset() const
{
    const juce::ScopedLock scopedLock (lock);
    return presetModified && params->canRestoreSlot (params->getCurrentProgram());
}

bool PresetStateManager::stepProgram (int direction)
{
    const juce::ScopedLock scopedLock (lock);
    const int slot = direction < 0 ? params->previousSelectableSlot() : params->nextSelectableSlot();

    if (slot >= 0)
        setCurrentProgram (slot);

    return slot >= 0;
}

juce::String PresetStateManager::getProgramName (int slot) const
{
    const juce::ScopedLock scopedLock (lock);
    return params->isValidSlot (slot) && params->getSlot (slot).name.isNotEmpty() ? params->getSlot (slot).name : "N/A";
}

bool PresetStateManager::presetNameExists (const juce::String& name) const
{
    const juce::ScopedLock scopedLock (lock);

    for (int slot = 0; slot < params->getNumSlots(); ++slot)
        if (params->getSlot (slot).name.equalsIgnoreCase (name))
            return true;

    return false;
}

void PresetStateManager::renameProgram (int slot, const juce::String& name)
{
    const juce::ScopedLock scopedLock (lock);

    if (! params->isValidSlot (slot))
        return;

    PresetState entry (PresetStateKind::rename);
    entry.name = params->getSlot (slot).name;

    if (params->renameSlot (slot, name))
    {
        if (slot == params->getCurrentProgram())
            record (std::move (entry));

        presetModified = true;
    }
}

//==============================================================================
void PresetStateManager::selectState (bool b)
{
    const juce::ScopedLock scopedLock (lock);
    PresetState entry (PresetStateKind::abSwitch);
    entry.isB = params->isBActive();
    record (std::move (entry));

    params->selectState (b);
    refreshFlags();
}

void PresetStateManager::copyState (bool toB)
{
    const juce::ScopedLock scopedLock (lock);
    record (makeInverse (PresetState (toB ? PresetStateKind::copyAToB : PresetStateKind::copyBToA)));
    params->copyState (toB);
    refreshFlags();
}

//==============================================================================
void PresetStateManager::writeState (juce::XmlElement& root)
{
    const juce::ScopedLock scopedLock (lock);
    params->writeHostState (root);
    history.writeXml (root);
}

void PresetStateManager::readState (const juce::XmlElement& root)
{
    const juce::ScopedLock scopedLock (lock);
    params->readHostState (root);

    // A project brings its history along, but never replaces what was done here. Some hosts select a program before
    // they load the state.
    if (undoEnabled && history.isWithoutEdits())
    {
        history.readXml (root, params->getNumParameters());
        historyChanged = true;
    }

    refreshFlags();
}

void PresetStateManager::reset()
{
    const juce::ScopedLock scopedLock (lock);
    params->resetSlots();
    refreshFlags();
}

void PresetStateManager::writeLiveState (juce::XmlElement& element) const
{
    const juce::ScopedLock scopedLock (lock);
    params->writeLiveState (element, false);
}

void PresetStateManager::loadStateFromXml (const juce::XmlElement& element)
{
    const juce::ScopedLock scopedLock (lock);
    record (captureLiveState());
    params->loadLiveState (element);
    refreshFlags();
}

//==============================================================================
bool PresetStateManager::settingsChanged()
{
    const int count = settings->getChangeCount();
    return seenSettings.exchange (count) != count;
}

void PresetStateManager::registerSnapSettings()
{
    settings->change ([this] (juce::XmlElement& root)
    {
        auto* snap = root.getChildByName ("snap");
        bool added = false;

        for (auto& parameter : *params)
        {
            if (! parameter->hasSnapPoints()
                || (snap != nullptr && (snap->hasAttribute (parameter->getName())
                                        || snap->hasAttribute (parameter->getAlternativeName()))))
                continue;

            if (snap == nullptr)
                snap = root.createNewChildElement ("snap");

            snap->setAttribute (parameter->getName(), parameter->getSnapPointsText());
            added = true;
        }

        return added;
    });
}

} // namespace qelt
