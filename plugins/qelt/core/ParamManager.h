#pragma once
#include "qelt/core/BandsParamList.h"
#include "qelt/core/ParamList.h"
#include <set>

namespace qelt
{

/** A stored state of all parameters: of a program, or of A or B. */
struct PresetSlot
{
    explicit PresetSlot (int numParameters = 0);

    void setValue (int index, double newValue);

    /** Says whether it is a new one. */
    bool setName (const juce::String& newName);

    juce::String name;
    StringMap stringValues;
    std::vector<double> values;
    std::vector<double> savedValues;        // as last loaded; the defaults while the slot is current
    std::vector<bool> storedMask;           // the parameters that a partial state names
    bool partial = false;
    bool dirty = false;                     // changed since it was loaded, so that the host has to keep it
    bool stored = false;                    // in the preset file
};

/** A product's parameters and texts with its programs and the states A and B.

    It locks nothing: the PresetStateManager that owns it does. The parameters themselves and the current program's number
    may be read from any thread.

    Build it in this order: setParameter for each, registerStringParameter and the series of the bands,
    initialisePresetSlots, loadFactoryPresets. */
class ParamManager : public ParamList
{
public:
    /** Slot 0 is "Default"; factory presets go up to the first user slot. */
    ParamManager (int numParameters, int firstUserSlot, int numUserSlots);

    void registerStringParameter (const juce::String& name)     { stringNames.insert (name); }

    /** Names the slots and fills them with the present values. */
    void initialisePresetSlots();

    /** A root element with a "preset" for each slot from the first on. */
    void loadFactoryPresets (const juce::XmlElement& presets);

    //==============================================================================
    BandsParamList& getBands()                                  { return bands; }

    /** By its index or, in a band, by its code. Never fails. */
    Parameter& getParameter (int code) const;

    /** The index of what a code names; -1 for a dynamic band's parameter, or none. */
    int resolvePlainIndex (int code) const                      { return isValidIndex (code) ? code : bands.getPlainIndex (code); }

    void markAllChanged (int changeBits);

    /** For a new sample rate: announces the parameters that follow it again. */
    void markFlaggedChanged();

    bool anyChangeBits (int changeBits) const;

    //==============================================================================
    juce::String getStringValue (const juce::String& name) const;

    /** These three take the dynamic bands for texts, too. */
    StringMap getStringValues() const;
    void applyStringValues (StringMap changes);
    void replaceStringValues (StringMap newValues);

    //==============================================================================
    int getNumSlots() const                         { return int (slots.size()); }
    int getFirstUserSlot() const                    { return firstUserSlot; }
    int getCurrentProgram() const                   { return currentProgram; }
    bool isValidSlot (int slot) const               { return juce::isPositiveAndBelow (slot, getNumSlots()); }
    bool isUserSlot (int slot) const                { return isValidSlot (slot) && slot >= firstUserSlot; }

    /** A factory slot, or a user slot that holds a preset. */
    bool isSelectable (int slot) const;

    PresetSlot& getSlot (int slot)                  { return slots[size_t (slot)]; }
    const PresetSlot& getSlot (int slot) const      { return slots[size_t (slot)]; }
    PresetSlot& getCurrentSlot()                    { return getSlot (currentProgram); }

    /** Slot 0 keeps its name until a program has been selected. Says whether the name is a new one. */
    bool renameSlot (int slot, const juce::String& name);

    /** The edits of the program that was current stay with it. */
    void selectProgram (int slot, bool respectRecallFlags);

    /** -1 if there is none. */
    int previousSelectableSlot() const              { return findSelectableSlot (-1); }
    int nextSelectableSlot() const                  { return findSelectableSlot (1); }

    /** As files and host states number them. */
    int slotToProgramNumber (int slot) const;
    int programNumberToSlot (int number) const;

    /** Whether the current program has been edited since it was loaded or stored. */
    bool liveDiffersFromStoredSlot() const;
    void captureLive (PresetSlot& slot) const;

    /** Into the current slot, and the active state or both. */
    void saveLiveToStores();

    /** Without force, only parameters whose values differ count as changed. */
    void loadSlot (const PresetSlot& slot, bool respectRecallFlags, bool force);

    /** What a slot holds now is in the preset file. */
    void slotWasStored (int slot);

    /** Puts the factory's content back into the slot, and into the parameters if the slot is the current program. */
    void revertSlot (int slot);

    /** All slots as they were loaded or stored, and the first one selected. */
    void resetSlots();

    //==============================================================================
    bool isBActive() const                          { return bActive; }
    bool areStatesLinked() const                    { return linked; }
    void setStatesLinked (bool shouldBeLinked)      { linked = shouldBeLinked; }
    PresetSlot& getState (bool b)                   { return b ? stateB : stateA; }

    void selectState (bool b);

    /** Replaces A or B by the other one, and unlinks them. */
    void copyState (bool toB);
    bool liveEqualsInactiveState() const;

    //==============================================================================
    /** The values of a slot as attributes, and as plain numbers in a child "logical" if asked for. */
    void writePresetContent (const PresetSlot& slot, juce::XmlElement& element, bool withLogical) const;
    void readPresetElement (PresetSlot& slot, const juce::XmlElement& element) const;

    /** The element "presets" of a file or a host state. */
    void readPresetsElement (const juce::XmlElement& presets, bool skipActiveSlot);

    /** What the user's preset file holds. */
    void loadUserPresets (const juce::XmlElement& presets);

    void writeHostState (juce::XmlElement& root);
    void readHostState (const juce::XmlElement& root);
    void writeLiveState (juce::XmlElement& element, bool withLogical) const;

    /** A partial element leaves alone what it doesn't name; any other one sets it to its default. */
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
    void updateDefaults (const PresetSlot& slot);
    void takeSlotsAsLoaded();

    BandsParamList bands;
    std::set<juce::String> stringNames;
    StringMap stringValues, defaultStringValues;

    const int firstUserSlot;
    std::vector<PresetSlot> slots, storedSlots, factorySlots;
    std::atomic<int> currentProgram { 0 };
    std::atomic<bool> programsChanged { false }, currentProgramChanged { true };
    bool programSelected = false;

    PresetSlot stateA, stateB;
    bool bActive = false, linked = true;
};

} // namespace qelt
