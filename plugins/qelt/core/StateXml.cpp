// The parts of ParamManager that write and read states: in the user's files, in host projects and on the clipboard.
#include "qelt/core/NumberText.h"
#include "qelt/core/ParamManager.h"

namespace qelt
{

void ParamManager::writePresetContent (const PresetSlot& slot, juce::XmlElement& element, bool withLogical) const
{
    auto* logical = withLogical ? element.getChildByName ("logical") : nullptr;

    if (withLogical && logical == nullptr)
        logical = element.createNewChildElement ("logical");

    for (int i = 0; i < getNumParameters(); ++i)
    {
        const auto& parameter = getParameter (i);

        if (parameter.hasFlag (parameterIsNotStored))
            continue;

        const double value = slot.values[size_t (i)];
        element.setAttribute (parameter.getName(), parameter.getTextForValue (value));

        if (withLogical)
            logical->setAttribute (parameter.getName(), formatExactNumber (value));
    }

    // The element may be that of an earlier preset.
    for (const auto& name : stringNames)
        element.removeAttribute (name);

    for (const auto& [name, text] : slot.stringValues)
        element.setAttribute (name, text);
}

/** The text counts first, then the plain number; then both under the parameter's old name. */
static std::optional<double> readValue (const Parameter& parameter, const juce::XmlElement& element)
{
    const auto* logical = element.getChildByName ("logical");

    for (const auto& name : { parameter.getName(), parameter.getAlternativeName() })
    {
        if (name.isEmpty())
            continue;

        if (const auto value = parameter.parseText (element.getStringAttribute (name)))
            return value;

        if (logical != nullptr)
            if (const auto number = readNumber (logical->getStringAttribute (name)))
                return number;
    }

    return {};
}

void ParamManager::readPresetElement (PresetSlot& slot, const juce::XmlElement& element) const
{
    slot.partial = element.getBoolAttribute ("_Partial_");

    for (int i = 0; i < getNumParameters(); ++i)
    {
        const auto value = readValue (getParameter (i), element);

        if (value)
            slot.setValue (i, *value);

        slot.storedMask[size_t (i)] = value || ! slot.partial;
    }

    slot.stringValues = slot.partial ? StringMap() : defaultStringValues;

    for (const auto& name : stringNames)
        if (element.hasAttribute (name))
            slot.stringValues[name] = element.getStringAttribute (name);

    bands.collectValues (slot.stringValues, element);

    if (! slot.partial)
        removeEmptyTexts (slot.stringValues);
}

/** Reads the element "presets" of a file or a host state into the slots. */
void ParamManager::readPresetsElement (std::vector<PresetSlot>& target, const juce::XmlElement& presets,
                                       bool fromHost) const
{
    const int activeSlot = programNumberToSlot (presets.getIntAttribute ("active", 1));
    int runningNumber = 1;

    for (auto* preset : presets.getChildWithTagNameIterator ("preset"))
    {
        const int index = programNumberToSlot (preset->getIntAttribute ("_No_", runningNumber));

        if (preset->getBoolAttribute ("_Deleted_") || ! isValidSlot (index))
            continue;

        auto& slot = target[size_t (index)];
        const bool isOther = slot.setName (preset->getStringAttribute ("_Name_"));

        if (fromHost && (isOther || index != activeSlot))
            slot.version = PresetSlot::unknownVersion;

        slot.stored = slot.stored || ! fromHost || isUserSlot (index);

        if (fromHost && index == activeSlot)
        {
            // Its values are the host state's own, and are loaded already.
            captureLive (slot);
        }
        else
        {
            const auto* content = preset->getChildByName ("Veldenhaus");
            readPresetElement (slot, content != nullptr ? *content : *preset);
            slot.dirty = fromHost;
            ++runningNumber;
        }

        if (! fromHost || (isOther && isUserSlot (index)))
            slot.savedValues = slot.values;
    }
}

//==============================================================================
void ParamManager::writeHostState (juce::XmlElement& root)
{
    saveLiveToStores();
    writeLiveState (root, true);

    auto* presets = root.createNewChildElement ("presets");
    presets->setAttribute ("active", slotToProgramNumber (currentProgram));

    for (int i = 0; i < getNumSlots(); ++i)
    {
        // On another machine the current user preset wouldn't have its name.
        if (! getSlot (i).dirty && ! (i == currentProgram && isUserSlot (i)))
            continue;

        auto* preset = presets->createNewChildElement ("preset");
        preset->setAttribute ("_No_", slotToProgramNumber (i));
        preset->setAttribute ("_Name_", getSlot (i).name);

        // The current program's values are those of the root.
        if (i != currentProgram)
            writePresetContent (getSlot (i), *preset, true);
    }

    for (const bool b : { false, true })
    {
        auto* state = root.createNewChildElement (b ? "B" : "A");
        state->setAttribute ("_Active_", b == bActive ? 1 : 0);

        if (b != bActive)
        {
            if (linked)
            {
                state->setAttribute ("_Linked_", 1);
            }
            else
            {
                state->setAttribute ("_No_", slotToProgramNumber (getState (b).program));
                state->setAttribute ("_Name_", getState (b).name);
                writePresetContent (getState (b), *state, true);
            }
        }
    }
}

void ParamManager::readHostState (const juce::XmlElement& root)
{
    loadLiveState (root);
    const auto* presets = root.getChildByName ("presets");

    // The edits of an earlier project go.
    auto newSlots = storedSlots;

    if (presets != nullptr)
        readPresetsElement (newSlots, *presets, true);

    for (int i = 0; i < getNumSlots(); ++i)
        replaceSlot (i, newSlots[size_t (i)]);

    if (presets != nullptr)
    {
        setCurrentProgram (juce::jlimit (0, getNumSlots() - 1,
                                         programNumberToSlot (presets->getIntAttribute ("active", 1))));
        updateDefaults (getCurrentSlot());
    }

    for (const bool b : { false, true })
    {
        if (const auto* state = root.getChildByName (b ? "B" : "A"))
        {
            const bool active = state->getBoolAttribute ("_Active_");
            bActive = active == b;

            if (! active)
            {
                linked = state->getBoolAttribute ("_Linked_");

                if (! linked)
                {
                    auto& content = getState (b);
                    readPresetElement (content, *state);
                    content.savedValues = content.values;
                    content.program = programNumberToSlot (state->getIntAttribute ("_No_"));
                    content.name = state->getStringAttribute ("_Name_");
                    content.version = PresetSlot::unknownVersion;
                    content.dirty = true;
                }
            }
        }
    }

    saveLiveToStores();
    programSelected = true;
}

void ParamManager::writeLiveState (juce::XmlElement& element, bool withLogical) const
{
    PresetSlot live (getNumParameters());
    captureLive (live);
    writePresetContent (live, element, withLogical);
}

void ParamManager::loadLiveState (const juce::XmlElement& element)
{
    PresetSlot live (getNumParameters());
    captureLive (live);

    if (! element.getBoolAttribute ("_Partial_"))
        for (int i = 0; i < getNumParameters(); ++i)
            if (const auto& parameter = getParameter (i); ! parameter.hasFlag (parameterIsNotStored))
                live.values[size_t (i)] = parameter.getRangeDefault();

    readPresetElement (live, element);

    for (int i = 0; i < getNumParameters(); ++i)
        if (live.storedMask[size_t (i)])
            getParameter (i).setValue (live.values[size_t (i)], true);

    if (live.partial)
        applyStringValues (live.stringValues);
    else
        replaceStringValues (live.stringValues);
}

} // namespace qelt
