#pragma once
#include "qelt/core/BandsParamList.h"
#include "qelt/core/ParamList.h"
#include <set>

namespace qelt
{

/** String values without a text are left out, so that a text that was taken back is no edit. */
inline void removeEmptyTexts (StringMap& texts)
{
    std::erase_if (texts, [] (const auto& item) { return item.second.isEmpty(); });
}

/** A stored state of all parameters. */
struct PresetSlot
{
    explicit PresetSlot (int numParameters = 0);

    void setValue (int index, double newValue);

    /** Returns whether the name has changed. */
    bool setName (const juce::String& newName);

    juce::String name;
    StringMap stringValues;
    std::vector<double> values;
    std::vector<double> savedValues;        // as last loaded; the defaults while the slot is current
    std::vector<bool> storedMask;           // the parameters that a partial state names
    bool partial = false;
    bool dirty = false;                     // edited, or from a project: the host has to keep it
    bool stored = false;                    // holds a preset of the preset file or of a project

    static constexpr int unknownVersion = -1;
    int version = 0;                        // grows when others replace the preset in the file; unknown in a project
};

/** A program, and what it is like in A or B, or was before a step of undo. */
struct ProgramState : PresetSlot
{
    int program = -1;                       // if there is none, the values are those of whichever program is current
};

/** Owns a product's parameters and string values, its programs, and the states A and B.

    The manager takes no lock: the PresetStateManager that owns it does. The parameters and the number of the current
    program may be read from any thread.

    Set a manager up in this order: setParameter for each parameter, registerStringParameter and the bands' series,
    initialisePresetSlots, loadFactoryPresets. */
class ParamManager : public ParamList
{
public:
    /** Slot 0 is "Default"; factory presets go up to the first user slot. */
    ParamManager (int numParameters, int firstUserSlot, int numUserSlots);

    void registerStringParameter (const juce::String& name)     { stringNames.insert (name); }

    /** Names the slots and fills them with the present values. */
    void initialisePresetSlots();

    /** Fills the slots, from slot 0 on, from the element's "preset" children. */
    void loadFactoryPresets (const juce::XmlElement& presets);

    //==============================================================================
    BandsParamList& getBands()                                  { return bands; }
    const BandsParamList& getBands() const                      { return bands; }

    /** Finds a parameter by its index or, for a band, by its code. Never fails. */
    Parameter& getParameter (int code) const;

    /** Turns an index or a band's code into a plain index; -1 for a dynamic band's parameter or an unknown code. */
    int resolvePlainIndex (int code) const    { return isValidIndex (code) ? code : bands.getPlainIndex (code); }

    void markAllChanged (int changeBits);

    /** Marks the parameters with the flag parameterFollowsRate as changed, after a new sample rate. */
    void markFlaggedChanged();

    bool anyChangeBits (int changeBits) const;

    //==============================================================================
    juce::String getStringValue (const juce::String& name) const;

    /** In these three methods the string values include the values of the dynamic bands. */
    StringMap getStringValues() const;
    void applyStringValues (StringMap changes);
    void replaceStringValues (StringMap newValues);

    //==============================================================================
    int getNumSlots() const                         { return int (slots.size()); }
    int getFirstUserSlot() const                    { return firstUserSlot; }
    int getCurrentProgram() const                   { return currentProgram; }
    bool isValidSlot (int slot) const               { return juce::isPositiveAndBelow (slot, getNumSlots()); }
    bool isUserSlot (int slot) const                { return isValidSlot (slot) && slot >= firstUserSlot; }

    /** True for a factory slot, and for a user slot that holds a preset. */
    bool isSelectable (int slot) const;

    PresetSlot& getSlot (int slot)                  { return slots[size_t (slot)]; }
    const PresetSlot& getSlot (int slot) const      { return slots[size_t (slot)]; }
    PresetSlot& getCurrentSlot()                    { return getSlot (currentProgram); }
    const PresetSlot& getCurrentSlot() const        { return getSlot (currentProgram); }

    /** Returns whether the name has changed. Slot 0 keeps its name until a program has been selected. */
    bool renameSlot (int slot, const juce::String& name);

    /** Loads a slot into the parameters. The slot of the former program keeps its edits. */
    void selectProgram (int slot, bool respectRecallFlags);

    /** The nearest selectable slot before or after the current one; -1 if there is none. */
    int previousSelectableSlot() const              { return findSelectableSlot (-1); }
    int nextSelectableSlot() const                  { return findSelectableSlot (1); }

    /** Convert between slots and the program numbers that files and host states use. */
    int slotToProgramNumber (int slot) const;
    int programNumberToSlot (int number) const;

    /** Whether "Reset to Original State" would change anything, also what presets don't recall. */
    bool liveDiffersFromStoredSlot() const;

    void captureLive (PresetSlot& slot) const;

    /** Copies the live values into the current slot and into the active state, or into both A and B if they are
        linked. */
    void saveLiveToStores();

    /** The current program as saveLiveToStores leaves it. */
    ProgramState captureCurrentProgram() const;

    /** Without force, only parameters whose values differ count as changed. */
    void loadSlot (const PresetSlot& slot, bool respectRecallFlags, bool force);

    /** The preset file's name for the preset in the slot, which the user may have renamed since. */
    const juce::String& getPresetName (int slot) const;

    /** Whether the preset file has, or may have, another preset than the one that the slot was loaded with. */
    bool isOutdated (int slot) const        { return getSlot (slot).version != storedSlots[size_t (slot)].version; }

    /** Whether an outdated slot holds more than what others have replaced: edits, but not only of what is switched to
        listen, or a project's preset. */
    bool isWorthSaving (int slot) const;

    /** What a preset file keeps of a slot. */
    PresetSlot makePreset (PresetSlot slot, const juce::String& name) const;

    /** Notes that the preset has been written to the preset file. */
    void presetWasStored (int slot, const PresetSlot& preset);

    /** Makes the slot the current program without changing a parameter. */
    void moveLiveStateTo (int slot);

    /** Whether the preset file, or else the factory, has a preset for the slot. */
    bool canRestoreSlot (int slot) const    { return ! isUserSlot (slot) || storedSlots[size_t (slot)].stored; }

    /** Drops the slot's edits. The parameters stay as they are. */
    void restoreSlot (int slot)                     { replaceSlot (slot, storedSlots[size_t (slot)]); }

    /** Puts the factory's content back into the slot, and into the parameters if the slot is the current program. */
    void revertSlot (int slot);

    /** Drops all edits, and selects slot 0. */
    void resetSlots();

    //==============================================================================
    bool isBActive() const                          { return bActive; }
    bool areStatesLinked() const                    { return linked; }
    void linkStates()                               { linked = true; }
    ProgramState& getState (bool b)                 { return b ? stateB : stateA; }

    void selectState (bool b);

    /** Replaces A or B by the other one, and unlinks them. */
    void copyState (bool toB);

    /** Replaces A or B, and unlinks them. Call saveLiveToStores before. */
    void replaceState (bool b, const ProgramState& state);

    /** Loads a state into the parameters, and makes its program the current one. Call saveLiveToStores before, or the
        edits of the former program are lost. */
    void loadState (const ProgramState& state, bool respectRecallFlags, bool force);

    bool liveEqualsInactiveState() const;

    //==============================================================================
    /** Writes a slot's values as text attributes; withLogical adds a child "logical" with the exact numbers. */
    void writePresetContent (const PresetSlot& slot, juce::XmlElement& element, bool withLogical) const;

    /** Parameters that the element doesn't name keep the slot's values. */
    void readPresetElement (PresetSlot& slot, const juce::XmlElement& element) const;

    /** Takes the element "presets" of the user's preset file, or null if it has none. Slots that are edited or come
        from a project stay as they are. So do the parameters: the current program has its new content when it is
        selected again. */
    void takeUserPresets (const juce::XmlElement* presets);

    void writeHostState (juce::XmlElement& root);
    void readHostState (const juce::XmlElement& root);
    void writeLiveState (juce::XmlElement& element, bool withLogical) const;

    /** Loads the parameters from an element. Parameters that it doesn't name get their defaults, or keep their values
        if the element is partial. */
    void loadLiveState (const juce::XmlElement& element);

    //==============================================================================
    /** Whether a slot has got another name, or a preset has come or gone, since the last call. */
    bool takeProgramsChanged()                      { return programsChanged.exchange (false); }

    /** Whether another program is current since the last call; true the first time. */
    bool takeCurrentProgramChanged()                { return currentProgramChanged.exchange (false); }

private:
    template <typename Function>
    void forEachParameter (Function&&) const;

    int findSelectableSlot (int direction) const;
    void setCurrentProgram (int slot);
    void returnToVersion (const PresetSlot& state);
    void updateDefaults (const PresetSlot& slot);
    void replaceSlot (int slot, const PresetSlot& content);
    void setStoredSlot (int slot, PresetSlot content, bool byOthers);
    bool haveSameTexts (const PresetSlot&, const PresetSlot&) const;
    bool isEdit (const PresetSlot& slot, const PresetSlot& original) const;
    void readPresetsElement (std::vector<PresetSlot>& target, const juce::XmlElement& presets, bool fromHost) const;

    BandsParamList bands;
    std::set<juce::String> stringNames;
    StringMap stringValues, defaultStringValues;

    const int firstUserSlot;
    std::vector<PresetSlot> slots;              // with the edits
    std::vector<PresetSlot> storedSlots;        // as the preset file has them, or else the factory
    std::vector<PresetSlot> factorySlots;
    std::atomic<int> currentProgram { 0 };
    std::atomic<bool> programsChanged { false }, currentProgramChanged { true };
    bool programSelected = false;

    ProgramState stateA, stateB;
    bool bActive = false, linked = true;
};

} // namespace qelt
