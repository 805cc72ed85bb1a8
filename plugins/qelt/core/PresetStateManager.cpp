#include "qelt/core/PresetStateManager.h"

namespace qelt
{

PresetStateManager::PresetStateManager (std::unique_ptr<ParamManager> parameters, const juce::String& settingsFileName)
    : params (std::move (parameters)), settings (SettingsFile::open (settingsFileName))
{
    settings->read ([this] (const juce::XmlElement& root)
    {
        if (const auto* presets = root.getChildByName ("presets"))
            params->loadUserPresets (*presets);
    });
}

void PresetStateManager::refreshFlags()
{
    statesEqual = params->liveEqualsInactiveState();
    presetModified = params->liveDiffersFromStoredSlot();
}

//==============================================================================
void PresetStateManager::record (PresetState entry)
{
    history.push (std::move (entry));
    historyChanged = true;
}

void PresetStateManager::dropRecorded()
{
    history.removeNewest();
    historyChanged = true;
}

static PresetState makeParameterChange (const ParamManager& params, int index)
{
    PresetState entry (PresetStateKind::parameterChange);
    entry.parameterIndex = index;
    entry.value = params.getParameter (index).getNormalisedValue();
    return entry;
}

static juce::uint32 getAge (const PresetState& entry)
{
    return juce::Time::getMillisecondCounter() - entry.timestamp;
}

// What changes together is undone together, and so is what one parameter does in a row.
void PresetStateManager::recordParameterChange (int index, float newValue)
{
    const auto& parameter = params->getParameter (index);

    if (gestures.count (index) != 0 || parameter.hasFlag (parameterIsNotUndoable) || parameter.getNormalisedValue() == newValue)
        return;

    if (auto* last = history.getOpen())
    {
        const bool ofParameters = last->kind == PresetStateKind::parameterChange || last->kind == PresetStateKind::multiParameterChange;

        if (ofParameters && getAge (*last) < 50)
            return history.mergeIntoOpen (index, parameter.getNormalisedValue());

        const bool ofThisOne = last->kind == PresetStateKind::parameterChange ? last->parameterIndex == index
                                                                              : last->parameterValues.count (index) != 0;

        if (ofParameters && ofThisOne && getAge (*last) < 1000)
        {
            last->timestamp = juce::Time::getMillisecondCounter();
            return;
        }
    }

    record (makeParameterChange (*params, index));
}

bool PresetStateManager::setParameterValue (int index, double normalisedValue)
{
    const juce::ScopedLock scopedLock (lock);
    recordParameterChange (index, float (normalisedValue));
    params->getParameter (index).setNormalisedValue (float (normalisedValue), true, changedForAll);
    statesEqual = false;
    presetModified = true;
    return gestures.count (index) != 0;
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
    statesEqual = false;
    presetModified = true;
}

void PresetStateManager::beginParameterGesture (int index)
{
    const juce::ScopedLock scopedLock (lock);

    if (! params->getParameter (index).hasFlag (parameterIsNotUndoable))
        record (makeParameterChange (*params, index));

    gestures.insert (index);
}

void PresetStateManager::endParameterGesture (int index)
{
    const juce::ScopedLock scopedLock (lock);
    const auto* last = history.getLast();

    // It ended where it began.
    if (last != nullptr && last->kind == PresetStateKind::parameterChange && last->parameterIndex == index
        && last->value == params->getParameter (index).getNormalisedValue())
    {
        dropRecorded();
        statesEqual = params->liveEqualsInactiveState();
    }

    gestures.erase (index);
}

void PresetStateManager::setStringParameters (const StringMap& values)
{
    const juce::ScopedLock scopedLock (lock);
    PresetState old (PresetStateKind::stringChange);

    for (const auto& [name, text] : values)
        if (const auto present = params->getStringValue (name); present != text)
            old.stringValues[name] = present;

    if (old.stringValues.empty())
        return;

    params->applyStringValues (values);

    if (auto* last = history.getOpen(); last != nullptr && last->kind == PresetStateKind::stringChange && getAge (*last) < 50)
    {
        last->stringValues.merge (old.stringValues);
        last->timestamp = old.timestamp;
    }
    else
    {
        record (std::move (old));
    }

    statesEqual = false;
    presetModified = true;
}

//==============================================================================
void PresetStateManager::setCurrentProgram (int slot)
{
    const juce::ScopedLock scopedLock (lock);

    if (! params->isValidSlot (slot))
        return;

    PresetState entry (PresetStateKind::programChange);
    entry.index = params->getCurrentProgram();
    record (std::move (entry));

    params->selectProgram (slot, true);
    refreshFlags();
}

void PresetStateManager::setCurrentProgramIfSelectable (int slot)
{
    const juce::ScopedLock scopedLock (lock);

    if (params->isSelectable (slot))
        setCurrentProgram (slot);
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
    presetModified = params->liveDiffersFromStoredSlot();
}

void PresetStateManager::copyState (bool toB)
{
    const juce::ScopedLock scopedLock (lock);
    record (makeInverse (PresetState (toB ? PresetStateKind::copyAToB : PresetStateKind::copyBToA)));
    params->copyState (toB);
    statesEqual = true;
}

//==============================================================================
PresetState PresetStateManager::captureLiveState() const
{
    PresetState entry (PresetStateKind::presetRestore);

    for (auto& parameter : *params)
        entry.values.push_back (parameter->getValue());

    entry.stringValues = params->getStringValues();
    entry.name = params->getCurrentSlot().name;
    return entry;
}

PresetState PresetStateManager::makeInverse (const PresetState& entry) const
{
    PresetState inverse (entry.kind);

    switch (entry.kind)
    {
        case PresetStateKind::parameterChange:
            return makeParameterChange (*params, entry.parameterIndex);

        case PresetStateKind::programChange:
            inverse.index = params->getCurrentProgram();
            break;

        case PresetStateKind::presetRestore:
            return captureLiveState();

        case PresetStateKind::abSwitch:
            inverse.isB = params->isBActive();
            break;

        case PresetStateKind::copyAToB:
        case PresetStateKind::copyBToA:
            inverse.wasLinked = params->areStatesLinked();

            if (! inverse.wasLinked)
            {
                // The live state is newer than the store that it belongs to.
                params->saveLiveToStores();
                const auto& overwritten = params->getState (entry.kind == PresetStateKind::copyAToB);
                inverse.values = overwritten.values;
                inverse.stringValues = overwritten.stringValues;
            }

            break;

        case PresetStateKind::rename:
            inverse.name = params->getCurrentSlot().name;
            break;

        case PresetStateKind::multiParameterChange:
            for (const auto& [index, value] : entry.parameterValues)
                inverse.parameterValues[index] = params->getParameter (index).getNormalisedValue();

            break;

        case PresetStateKind::stringChange:
            for (const auto& [name, text] : entry.stringValues)
                inverse.stringValues[name] = params->getStringValue (name);

            break;

        case PresetStateKind::none:
            break;
    }

    return inverse;
}

void PresetStateManager::apply (const PresetState& entry)
{
    const auto loadValues = [&]
    {
        for (size_t i = 0; i < entry.values.size(); ++i)
            params->getParameter (int (i)).setValue (entry.values[i], true);

        params->applyStringValues (entry.stringValues);
    };

    const auto setNormalised = [this] (int index, float value)
    {
        params->getParameter (index).setNormalisedValue (value, true, changedForAll);
    };

    switch (entry.kind)
    {
        case PresetStateKind::parameterChange:
            setNormalised (entry.parameterIndex, entry.value);
            break;

        case PresetStateKind::programChange:
            params->selectProgram (entry.index, true);
            break;

        case PresetStateKind::presetRestore:
            loadValues();
            params->renameSlot (params->getCurrentProgram(), entry.name);
            break;

        case PresetStateKind::abSwitch:
            params->selectState (entry.isB);
            break;

        case PresetStateKind::copyAToB:
        case PresetStateKind::copyBToA:
        {
            const bool b = entry.kind == PresetStateKind::copyAToB;
            params->setStatesLinked (entry.wasLinked);

            if (entry.wasLinked)
                break;

            if (b == params->isBActive())
                loadValues();

            auto& state = params->getState (b);

            for (size_t i = 0; i < entry.values.size(); ++i)
                state.setValue (int (i), entry.values[i]);

            state.stringValues = entry.stringValues;
            break;
        }

        case PresetStateKind::rename:
            params->renameSlot (params->getCurrentProgram(), entry.name);
            break;

        case PresetStateKind::multiParameterChange:
            for (const auto& [index, value] : entry.parameterValues)
                setNormalised (index, value);

            break;

        case PresetStateKind::stringChange:
            params->applyStringValues (entry.stringValues);
            break;

        case PresetStateKind::none:
            break;
    }
}

bool PresetStateManager::undo()
{
    const juce::ScopedLock scopedLock (lock);

    if (! history.canUndo())
        return false;

    const auto entry = *history.getLast();
    history.stepBack (makeInverse (entry));
    apply (entry);
    refreshFlags();
    historyChanged = true;
    return true;
}

bool PresetStateManager::redo()
{
    const juce::ScopedLock scopedLock (lock);

    if (! history.canRedo())
        return false;

    const auto entry = *history.getNext();
    history.stepForward (makeInverse (entry));
    apply (entry);
    refreshFlags();
    historyChanged = true;
    return true;
}

bool PresetStateManager::canUndo() const
{
    const juce::ScopedLock scopedLock (lock);
    return history.canUndo();
}

bool PresetStateManager::canRedo() const
{
    const juce::ScopedLock scopedLock (lock);
    return history.canRedo();
}

juce::String PresetStateManager::getUndoDescription() const
{
    const juce::ScopedLock scopedLock (lock);
    const auto* entry = history.getLast();
    return entry != nullptr ? describe (*entry) : juce::String();
}

juce::String PresetStateManager::getRedoDescription() const
{
    const juce::ScopedLock scopedLock (lock);
    const auto* entry = history.getNext();
    return entry != nullptr ? describe (*entry) : juce::String();
}

juce::String PresetStateManager::describe (const PresetState& entry) const
{
    const auto quote = [] (const juce::String& text) { return "\"" + text + "\""; };

    const auto describeValue = [&] (int index, float value)
    {
        const auto& parameter = params->getParameter (index);
        const auto text = parameter.getTextForNormalised (value);
        return parameter.getLabel().isEmpty() ? text : text + " " + parameter.getLabel();
    };

    juce::String text;
    int numItems = 0;

    switch (entry.kind)
    {
        case PresetStateKind::parameterChange:
            return "Change " + quote (params->getParameter (entry.parameterIndex).getHostName()) + " parameter value back to "
                       + describeValue (entry.parameterIndex, entry.value);

        case PresetStateKind::programChange:
            return "Change the current preset back to " + quote (getProgramName (entry.index));

        case PresetStateKind::presetRestore:
            return "Restore " + quote (entry.name) + " preset values";

        case PresetStateKind::abSwitch:
            return entry.isB ? "Restore A/B back to B" : "Restore A/B back to A";

        case PresetStateKind::copyAToB:
            return entry.wasLinked ? "Revert A>B to initial state" : "Restore overwritten values by copy A>B operation";

        case PresetStateKind::copyBToA:
            return entry.wasLinked ? "Revert B>A to initial state" : "Restore overwritten values by copy B>A operation";

        case PresetStateKind::rename:
            return "Restore the preset name back to " + quote (entry.name);

        case PresetStateKind::multiParameterChange:
            for (const auto& [index, value] : entry.parameterValues)
            {
                if (++numItems > 6)
                    return text + " <...>";

                text << (numItems == 1 ? "Change " : " and ") << quote (params->getParameter (index).getHostName())
                     << " to " << describeValue (index, value);
            }

            return text;

        case PresetStateKind::stringChange:
            for (const auto& [name, value] : entry.stringValues)
            {
                if (++numItems > 7)
                    return text + " <...>";

                if (value.isEmpty())
                    text << (numItems == 1 ? "Remove " : " and remove ") << quote (name) << " parameter value";
                else
                    text << (numItems == 1 ? "Set " : " and set ") << quote (name) << " parameter value back to "
                         << quote (value.length() > 31 ? value.substring (0, 32) + "..." : value);
            }

            return text;

        case PresetStateKind::none:
            break;
    }

    return {};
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

    // A project brings its history along, but never replaces what was done here.
    if (! history.canUndo() && ! history.canRedo())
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

void PresetStateManager::registerSnapSettings()
{
    settings->change ([this] (juce::XmlElement& root)
    {
        auto* snap = root.getChildByName ("snap");
        bool added = false;

        for (auto& parameter : *params)
        {
            if (! parameter->hasSnapPoints()
                || (snap != nullptr && (snap->hasAttribute (parameter->getName()) || snap->hasAttribute (parameter->getAlternativeName()))))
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
