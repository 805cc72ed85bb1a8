// The parts of PresetStateManager that record changes, take them back and describe them.
#include "qelt/core/PresetStateManager.h"

namespace qelt
{

// What changes together is undone together, and so is what one parameter does in a row.
static constexpr juce::uint32 togetherMilliseconds = 50, inARowMilliseconds = 1000;

void PresetStateManager::setUndoEnabled (bool shouldBeEnabled)
{
    const juce::ScopedLock scopedLock (lock);
    undoEnabled = shouldBeEnabled;

    // Undo would leave out what changes meanwhile.
    if (! undoEnabled)
        history = {};

    historyChanged = true;
}

void PresetStateManager::record (PresetState entry)
{
    if (! undoEnabled)
        return;

    entry.timestamp = clock();
    history.push (std::move (entry));
    historyChanged = true;
}

/** The newest step if it is younger than that and a change may still join it, else null. */
PresetState* PresetStateManager::getOpenStep (juce::uint32 maxAgeMilliseconds)
{
    auto* step = history.getOpen();
    return step != nullptr && step->timestamp && clock() - *step->timestamp < maxAgeMilliseconds ? step : nullptr;
}

static bool holdsParameter (const PresetState& step, int index)
{
    return (step.kind == PresetStateKind::parameterChange && step.parameterIndex == index)
        || (step.kind == PresetStateKind::multiParameterChange && step.parameterValues.contains (index));
}

void PresetStateManager::recordParameterChange (int index, float newValue)
{
    const auto& parameter = params->getParameter (index);

    if (gestures.contains (index) || parameter.hasFlag (parameterIsNotUndoable)
        || parameter.getNormalisedValue() == newValue)
        return;

    auto* step = getOpenStep (inARowMilliseconds);
    const bool together = getOpenStep (togetherMilliseconds) != nullptr;

    if (step != nullptr && together
        && (step->kind == PresetStateKind::parameterChange || step->kind == PresetStateKind::multiParameterChange
            || step->kind == PresetStateKind::stringChange))
        history.mergeIntoOpen (index, parameter.getNormalisedValue());
    else if (step == nullptr || ! holdsParameter (*step, index))
        return record (captureParameter (index));

    step->timestamp = clock();
    historyChanged = true;
}

void PresetStateManager::recordStringChange (StringMap oldValues)
{
    if (auto* step = getOpenStep (togetherMilliseconds); step != nullptr && step->kind == PresetStateKind::stringChange)
    {
        // The older one of two old texts stays.
        step->stringValues.merge (oldValues);
        step->timestamp = clock();
        historyChanged = true;
        return;
    }

    PresetState entry (PresetStateKind::stringChange);
    entry.stringValues = std::move (oldValues);
    record (std::move (entry));
}

//==============================================================================
PresetState PresetStateManager::captureParameter (int index) const
{
    PresetState entry (PresetStateKind::parameterChange);
    entry.parameterIndex = index;
    entry.value = params->getParameter (index).getNormalisedValue();
    return entry;
}

PresetState PresetStateManager::captureLiveState() const
{
    return PresetState (PresetStateKind::presetRestore, params->captureCurrentProgram());
}

/** The way back to the current program, with its values: somebody else may replace or delete the preset. If that has
    happened already, and the project doesn't keep the program because it isn't edited, the values are a step's own. */
PresetState PresetStateManager::captureProgram() const
{
    auto entry = captureLiveState();

    if (entry.dirty || ! params->isOutdated (entry.program))
        entry.kind = PresetStateKind::programChange;

    return entry;
}

PresetState PresetStateManager::makeInverse (const PresetState& entry) const
{
    PresetState inverse (entry.kind);

    switch (entry.kind)
    {
        case PresetStateKind::parameterChange:
            return captureParameter (entry.parameterIndex);

        case PresetStateKind::programChange:
        case PresetStateKind::presetRestore:
            inverse = entry.kind == PresetStateKind::programChange ? captureProgram() : captureLiveState();
            inverse.chosenProgram = entry.chosenProgram;
            inverse.tookBackChoice = entry.tookBackChoice;
            break;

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

                // A copy overwrites its target; linking the states again loses the inactive one.
                const bool b = entry.wasLinked ? ! params->isBActive() : entry.kind == PresetStateKind::copyAToB;
                inverse = PresetState (b ? PresetStateKind::copyAToB : PresetStateKind::copyBToA, params->getState (b));
            }

            break;

        case PresetStateKind::rename:
            inverse.name = params->getCurrentSlot().name;
            break;

        case PresetStateKind::multiParameterChange:
        case PresetStateKind::stringChange:
            for (const auto& [index, value] : entry.parameterValues)
                inverse.parameterValues[index] = params->getParameter (index).getNormalisedValue();

            for (const auto& [name, text] : entry.stringValues)
                inverse.stringValues[name] = params->getStringValue (name);

            break;

        case PresetStateKind::bandAdded:
        case PresetStateKind::bandRemoved:
            inverse.kind = entry.kind == PresetStateKind::bandAdded ? PresetStateKind::bandRemoved
                                                                    : PresetStateKind::bandAdded;
            inverse.index = entry.index;
            inverse.parameterValues = entry.parameterValues;
            break;

        case PresetStateKind::none:
            break;
    }

    return inverse;
}

void PresetStateManager::apply (const PresetState& entry)
{
    const auto setNormalised = [this] (int index, float value)
    {
        params->getParameter (index).setNormalisedValue (value, true, changedForAll | changedWithState);
    };

    switch (entry.kind)
    {
        case PresetStateKind::parameterChange:
            setNormalised (entry.parameterIndex, entry.value);
            break;

        case PresetStateKind::programChange:
            // A project's history goes to the user's preset as it is now, and needs the values only if that is gone.
            if (entry.values.empty() || (entry.fromProject && params->isUserSlot (entry.program)
                                         && params->getSlot (entry.program).name == entry.name))
            {
                params->selectProgram (entry.program, true);
                break;
            }

            params->saveLiveToStores();
            params->loadState (entry, true, true);
            break;

        case PresetStateKind::presetRestore:
            params->saveLiveToStores();
            params->loadState (entry, false, true);

            // The host may have given the program its name.
            params->renameSlot (params->getCurrentProgram(), entry.name);
            break;

        case PresetStateKind::abSwitch:
            params->selectState (entry.isB);
            break;

        case PresetStateKind::copyAToB:
        case PresetStateKind::copyBToA:
            // While they are still linked, both have to catch up with the live state.
            params->saveLiveToStores();

            if (entry.wasLinked)
                params->linkStates();
            else
                params->replaceState (entry.kind == PresetStateKind::copyAToB, entry);

            break;

        case PresetStateKind::rename:
            params->renameSlot (params->getCurrentProgram(), entry.name);
            break;

        case PresetStateKind::bandAdded:
            params->getBands().removeBand();
            break;

        case PresetStateKind::bandRemoved:
            params->getBands().addBand();
            [[fallthrough]];

        case PresetStateKind::multiParameterChange:
        case PresetStateKind::stringChange:
            params->applyStringValues (entry.stringValues);

            for (const auto& [index, value] : entry.parameterValues)
                setNormalised (index, value);

            break;

        case PresetStateKind::none:
            break;
    }
}

//==============================================================================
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
            return "Change " + quote (params->getParameter (entry.parameterIndex).getHostName())
                 + " parameter value back to "
                       + describeValue (entry.parameterIndex, entry.value);

        case PresetStateKind::programChange:
        {
            // A later version may have more places.
            const bool isThere = params->isValidSlot (entry.program)
                              && params->getSlot (entry.program).version == entry.version;
            return "Change the current preset back to "
                 + quote (entry.values.empty() || isThere ? getProgramName (entry.program) : entry.name);
        }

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
        case PresetStateKind::stringChange:
            for (const auto& [index, value] : entry.parameterValues)
            {
                if (++numItems > 6)
                    return text + " <...>";

                text << (numItems == 1 ? "Change " : " and ") << quote (params->getParameter (index).getHostName())
                     << " to " << describeValue (index, value);
            }

            // Texts that changed together with parameters are their details.
            if (numItems > 0)
                return text;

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

        case PresetStateKind::bandAdded:
            return "Remove dynamic band " + juce::String (juce::int64 (entry.index) + 1);

        case PresetStateKind::bandRemoved:
            return "Restore dynamic band " + juce::String (juce::int64 (entry.index) + 1);

        case PresetStateKind::none:
            break;
    }

    return {};
}

} // namespace qelt
