#include "qelt/core/ParamManager.h"

namespace qelt
{

PresetSlot::PresetSlot (int numParameters)
    : values (size_t (numParameters)), savedValues (size_t (numParameters)), storedMask (size_t (numParameters), true)
{
}

void PresetSlot::setValue (int index, double newValue)
{
    auto& value = values[size_t (index)];
    dirty = dirty || value != newValue;
    value = newValue;
}

bool PresetSlot::setName (const juce::String& newName)
{
    if (name == newName)
        return false;

    name = newName;
    dirty = true;
    return true;
}

//==============================================================================
ParamManager::ParamManager (int numParameters, int firstUserSlotToUse, int numUserSlots)
    : ParamList (numParameters), firstUserSlot (firstUserSlotToUse),
      slots (size_t (firstUserSlotToUse + numUserSlots), PresetSlot (numParameters))
{
}

void ParamManager::initialisePresetSlots()
{
    prepareSnapPoints();
    defaultStringValues = getStringValues();

    for (int i = 0; i < getNumSlots(); ++i)
    {
        auto& slot = getSlot (i);
        const bool user = i >= firstUserSlot;
        slot.name = i == 0 ? "Default"
                           : (user ? "USER" : "PRST")
                                 + juce::String (user ? i - firstUserSlot + 1 : i).paddedLeft ('0', 3);
        captureLive (slot);
        slot.savedValues = slot.values;
        slot.dirty = false;
    }

    storedSlots = factorySlots = slots;
    stateA = stateB = { slots[0], 0 };
}

void ParamManager::loadFactoryPresets (const juce::XmlElement& presets)
{
    readPresetsElement (factorySlots, presets, false);

    for (auto& slot : factorySlots)
        slot.stored = false;

    storedSlots = factorySlots;
    resetSlots();
}

/** Whether a file would hold both as the same preset: it keeps the values as texts. */
bool ParamManager::haveSameTexts (const PresetSlot& a, const PresetSlot& b) const
{
    for (int i = 0; i < getNumParameters(); ++i)
    {
        const auto& parameter = getParameter (i);
        const double x = a.values[size_t (i)], y = b.values[size_t (i)];

        if (x != y && ! parameter.hasFlag (parameterIsNotStored)
            && parameter.getTextForValue (x) != parameter.getTextForValue (y))
            return false;
    }

    return a.name == b.name && a.stored == b.stored && a.stringValues == b.stringValues;
}

void ParamManager::takeUserPresets (const juce::XmlElement* presets)
{
    auto present = factorySlots;

    if (presets != nullptr)
        readPresetsElement (present, *presets, false);

    for (int i = 0; i < getNumSlots(); ++i)
    {
        if (haveSameTexts (present[size_t (i)], storedSlots[size_t (i)]))
            continue;

        // Whether it is edited can't be seen any more afterwards.
        if (i == currentProgram)
            saveLiveToStores();

        setStoredSlot (i, present[size_t (i)], true);

        if (i != currentProgram && ! getSlot (i).dirty)
            restoreSlot (i);
    }
}

//==============================================================================
Parameter& ParamManager::getParameter (int code) const
{
    auto* dynamic = bands.findDynamic (code);
    return dynamic != nullptr ? *dynamic : ParamList::getParameter (resolvePlainIndex (code));
}

template <typename Function>
void ParamManager::forEachParameter (Function&& function) const
{
    for (auto& parameter : *this)
        function (*parameter);

    for (int i = 0; i < bands.getNumDynamicParameters(); ++i)
        function (getParameter (bands.getDynamicCode (i)));
}

void ParamManager::markAllChanged (int changeBits)
{
    forEachParameter ([=] (Parameter& parameter) { parameter.setChangeBits (changeBits); });
}

void ParamManager::markFlaggedChanged()
{
    forEachParameter ([] (Parameter& parameter)
    {
        if (parameter.hasFlag (parameterFollowsRate))
            parameter.setChangeBits (changedForAllButHost);
    });
}

bool ParamManager::anyChangeBits (int changeBits) const
{
    bool any = false;
    forEachParameter ([&] (const Parameter& parameter) { any = any || parameter.testChangeBits (changeBits); });
    return any;
}

//==============================================================================
juce::String ParamManager::getStringValue (const juce::String& name) const
{
    const auto found = stringValues.find (name);
    return found != stringValues.end() ? found->second : juce::String();
}

StringMap ParamManager::getStringValues() const
{
    auto texts = stringValues;
    bands.collectValues (texts);
    return texts;
}

void ParamManager::applyStringValues (StringMap changes)
{
    bands.takeValues (changes);

    for (const auto& [name, text] : changes)
        stringValues[name] = text;

    removeEmptyTexts (stringValues);
}

void ParamManager::replaceStringValues (StringMap newValues)
{
    bands.removeDynamicBands();
    bands.takeValues (newValues);
    removeEmptyTexts (newValues);
    stringValues = std::move (newValues);
}

//==============================================================================
bool ParamManager::isSelectable (int slot) const
{
    return isValidSlot (slot) && (slot < firstUserSlot || getSlot (slot).stored);
}

int ParamManager::findSelectableSlot (int direction) const
{
    for (int slot = currentProgram + direction; isValidSlot (slot); slot += direction)
        if (isSelectable (slot))
            return slot;

    return -1;
}

int ParamManager::slotToProgramNumber (int slot) const
{
    return slot < firstUserSlot ? slot + 1 : slot - firstUserSlot + 1000;
}

int ParamManager::programNumberToSlot (int number) const
{
    return number > 999 ? firstUserSlot + (number - 1000) : juce::jmax (0, number) - 1;
}

bool ParamManager::renameSlot (int slot, const juce::String& name)
{
    if (slot == 0 && ! programSelected)
        return false;

    const bool changed = getSlot (slot).setName (name);

    if (changed)
        programsChanged = true;

    return changed;
}

void ParamManager::setCurrentProgram (int slot)
{
    if (slot == currentProgram)
        return;

    // The preset file may hold a newer version by now.
    if (! getCurrentSlot().dirty)
        restoreSlot (currentProgram);

    currentProgram = slot;
    currentProgramChanged = true;
}

void ParamManager::selectProgram (int slot, bool respectRecallFlags)
{
    if (! isValidSlot (slot))
        return;

    programSelected = true;

    if (slot == currentProgram)
        return;

    saveLiveToStores();
    loadSlot (getSlot (slot), respectRecallFlags, true);
    setCurrentProgram (slot);
}

void ParamManager::moveLiveStateTo (int slot)
{
    setCurrentProgram (slot);
    updateDefaults (getSlot (slot));
    saveLiveToStores();
    programSelected = true;
}

void ParamManager::captureLive (PresetSlot& slot) const
{
    slot.stringValues = getStringValues();

    for (int i = 0; i < getNumParameters(); ++i)
    {
        slot.values[size_t (i)] = getParameter (i).getValue();
        slot.storedMask[size_t (i)] = true;
    }
}

/** What a program doesn't recall isn't an edit of it. */
bool ParamManager::isEdit (const PresetSlot& slot, const PresetSlot& original) const
{
    for (int i = 0; i < getNumParameters(); ++i)
        if (const auto& parameter = getParameter (i);
            ! parameter.hasFlag (parameterIsNotRecalled)
            && ! parameter.isSameValue (slot.values[size_t (i)], original.values[size_t (i)]))
            return true;

    return slot.name != original.name || slot.stringValues != original.stringValues;
}

ProgramState ParamManager::captureCurrentProgram() const
{
    const auto& before = getCurrentSlot();
    ProgramState state { before, currentProgram };
    captureLive (state);

    // What has been taken back is no edit, as long as it is known what the slot was loaded with.
    if (isOutdated (currentProgram))
        state.dirty = before.dirty || isEdit (state, before);
    else
        state.dirty = isEdit (state, storedSlots[size_t (currentProgram)]);

    return state;
}

void ParamManager::saveLiveToStores()
{
    const auto state = captureCurrentProgram();
    getCurrentSlot() = state;
    getState (bActive) = state;

    if (linked)
        getState (! bActive) = state;
}

void ParamManager::loadSlot (const PresetSlot& slot, bool respectRecallFlags, bool force)
{
    const bool partial = respectRecallFlags && slot.partial;

    for (int i = 0; i < getNumParameters(); ++i)
    {
        auto& parameter = getParameter (i);

        if ((respectRecallFlags && parameter.hasFlag (parameterIsNotRecalled))
            || (partial && ! slot.storedMask[size_t (i)]))
            continue;

        parameter.setValue (slot.values[size_t (i)], force);
        parameter.setDefault (slot.savedValues[size_t (i)]);
    }

    if (partial)
        applyStringValues (slot.stringValues);
    else
        replaceStringValues (slot.stringValues);
}

void ParamManager::updateDefaults (const PresetSlot& slot)
{
    for (int i = 0; i < getNumParameters(); ++i)
        getParameter (i).setDefault (slot.savedValues[size_t (i)]);
}

/** Everything but the parameters. */
void ParamManager::replaceSlot (int index, const PresetSlot& content)
{
    auto& slot = getSlot (index);

    if (slot.name != content.name || slot.stored != content.stored)
        programsChanged = true;

    slot = content;
}

void ParamManager::setStoredSlot (int index, PresetSlot content, bool byOthers)
{
    auto& stored = storedSlots[size_t (index)];
    content.version = stored.version + (byOthers ? 1 : 0);
    stored = std::move (content);
}

const juce::String& ParamManager::getPresetName (int index) const
{
    return isOutdated (index) ? getSlot (index).name : storedSlots[size_t (index)].name;
}

bool ParamManager::isWorthSaving (int index) const
{
    const auto preset = makePreset (getSlot (index), getSlot (index).name);
    auto loaded = preset;
    loaded.values = preset.savedValues;

    // Of the texts only the file's present ones are known.
    loaded.stringValues = storedSlots[size_t (index)].stringValues;
    return preset.dirty && (preset.version == PresetSlot::unknownVersion || isEdit (preset, loaded));
}

/** After the current program's values have been loaded from a state of it: the slot is again what it was then. */
void ParamManager::returnToVersion (const PresetSlot& state)
{
    auto& slot = getCurrentSlot();

    // Of a preset from a project only the name tells whether it is the same.
    if (state.version == PresetSlot::unknownVersion ? state.name == slot.name : state.version == slot.version)
        return;

    const bool isStored = slot.stored || isUserSlot (currentProgram);
    slot = state;
    slot.stored = isStored;
    captureLive (slot);
    programsChanged = true;
}

PresetSlot ParamManager::makePreset (PresetSlot slot, const juce::String& name) const
{
    slot.name = name;
    slot.partial = false;

    for (int i = 0; i < getNumParameters(); ++i)
        if (getParameter (i).hasFlag (parameterIsForListening))
            slot.values[size_t (i)] = getParameter (i).getRangeDefault();

    return slot;
}

void ParamManager::presetWasStored (int index, const PresetSlot& preset)
{
    auto slot = preset;
    slot.savedValues = slot.values;
    slot.stored = true;
    slot.dirty = false;
    setStoredSlot (index, std::move (slot), false);
    restoreSlot (index);

    if (index == currentProgram)
        updateDefaults (getSlot (index));
}

void ParamManager::revertSlot (int slot)
{
    setStoredSlot (slot, factorySlots[size_t (slot)], false);
    restoreSlot (slot);

    if (slot == currentProgram)
        loadSlot (getSlot (slot), false, true);
}

void ParamManager::resetSlots()
{
    for (int i = 0; i < getNumSlots(); ++i)
        restoreSlot (i);

    setCurrentProgram (0);
    loadSlot (slots[0], false, true);
    stateA = stateB = { slots[0], 0 };
    bActive = false;
    linked = true;
}

/** Whether the parameters' values and the texts are those of the slot. */
static bool isSameState (const ParamManager& live, const PresetSlot& slot)
{
    for (int i = 0; i < live.getNumParameters(); ++i)
        if (const auto& parameter = live.getParameter (i);
            ! parameter.isSameValue (parameter.getValue(), slot.values[size_t (i)]))
            return false;

    return live.getStringValues() == slot.stringValues;
}

bool ParamManager::liveDiffersFromStoredSlot() const
{
    const auto& stored = storedSlots[size_t (currentProgram)];
    return getSlot (currentProgram).name != stored.name || ! isSameState (*this, stored);
}

//==============================================================================
void ParamManager::loadState (const ProgramState& state, bool respectRecallFlags, bool force)
{
    loadSlot (state, respectRecallFlags, force);

    if (isValidSlot (state.program))
    {
        setCurrentProgram (state.program);
        returnToVersion (state);
    }

    // A double click on a knob leads to the preset's value, not to the state's.
    updateDefaults (getCurrentSlot());
}

void ParamManager::selectState (bool b)
{
    saveLiveToStores();
    loadState (getState (b), false, false);
    bActive = b;
}

void ParamManager::copyState (bool toB)
{
    saveLiveToStores();
    replaceState (toB, getState (! toB));
}

void ParamManager::replaceState (bool b, const ProgramState& state)
{
    getState (b) = state;

    if (b == bActive)
        loadState (state, false, true);

    linked = false;
}

bool ParamManager::liveEqualsInactiveState() const
{
    return isSameState (*this, bActive ? stateA : stateB);
}

} // namespace qelt
