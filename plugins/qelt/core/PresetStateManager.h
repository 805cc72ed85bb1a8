#pragma once
#include "qelt/core/PresetStateHistory.h"
#include "qelt/core/SettingsFile.h"

namespace qelt
{

/** All access to a plug-in's state goes through this class: parameters, programs and presets, the states A and B, undo
    and redo.

    The methods are thread-safe and take a lock, except setParameterValueUntracked, the only one that the audio thread
    uses. A method that writes the preset file may fail; then nothing has changed, and the result says why. */
class PresetStateManager
{
public:
    /** Gives the time in milliseconds, which decides whether changes are merged into one step of undo. */
    using Clock = std::function<juce::uint32()>;

    PresetStateManager (std::unique_ptr<ParamManager> parameters, const juce::String& settingsFileName,
                        Clock = juce::Time::getMillisecondCounter);

    /** The parameters themselves may be read without the lock. */
    const ParamManager& getParameters() const   { return *params; }

    /** Hold this lock to read slots, string values or the states A and B. */
    const juce::CriticalSection& getLock() const    { return lock; }

    //==============================================================================
    /** Changes a parameter, with undo. Returns whether the parameter is in a gesture, whose changes make one step. */
    bool setParameterValue (int index, double normalisedValue);
    void setParameterValues (const std::vector<std::pair<int, float>>& normalisedValues);

    /** A change that comes from the host: it can't be undone here. Neither waits nor allocates. */
    void setParameterValueUntracked (int index, float normalisedValue);

    void beginParameterGesture (int index);
    void endParameterGesture (int index);

    void setStringParameters (const StringMap& values);

    void setStringParameter (const juce::String& name, const juce::String& text)
    {
        setStringParameters ({ { name, text } });
    }

    /** Replaces a string value that has the old text, also where it can come back: in programs, A and B, and in steps
        of undo and redo. The user didn't do it, so there is nothing to undo. */
    void replaceStringValue (const juce::String& name, const juce::String& oldText, const juce::String& newText);

    /** Raises the change bits of all parameters, or of those that follow the sample rate. */
    void markAllChanged (int changeBits)        { params->markAllChanged (changeBits); }
    void markRateChanged()                      { params->markFlaggedChanged(); }

    //==============================================================================
    void setCurrentProgram (int slot);
    void setCurrentProgramIfSelectable (int slot);

    /** Return false if there is no selectable program in that direction. */
    bool selectPreviousProgram()                { return stepProgram (-1); }
    bool selectNextProgram()                    { return stepProgram (1); }

    /** Gives "N/A" for a slot that has no name or doesn't exist. */
    juce::String getProgramName (int slot) const;
    juce::String getCurrentProgramName() const  { return getProgramName (params->getCurrentProgram()); }
    bool presetNameExists (const juce::String& name) const;
    void renameProgram (int slot, const juce::String& name);
    void renameCurrentProgram (const juce::String& name)    { renameProgram (params->getCurrentProgram(), name); }

    //==============================================================================
    /** "Reset to Original State". */
    void reloadCurrentPreset();

    /** Whether the current program is edited, and the preset shown is there to be loaded again. */
    bool canReloadCurrentPreset() const;

    /** Takes what the preset file holds now, if it has changed: other instances and processes save presets, too. Edits,
        the parameters, the states A and B and what came from a project stay as they are. */
    void refreshUserPresets();

    int getUserPresetSlotCount() const          { return params->getNumSlots() - params->getFirstUserSlot(); }

    /** The first user slot that neither the preset file nor the project uses, or -1. */
    int findFreeUserPresetSlot();

    /** "Save As New Global User Preset...". Goes to the first free slot, which is then the current program. The former
        one loses its edits. */
    juce::Result saveAsUserPreset (const juce::String& name);

    /** "Overwrite/Rename Selected User Preset...": stores the slot with its edits under the new name.

        The slot and its name are those that the user was shown. If the slot, or its entry in the preset file, has
        another name by now, this is another preset: nothing is changed and the result says so. */
    juce::Result overwriteUserPreset (int slot, const juce::String& shownName, const juce::String& newName);

    /** "Delete Selected User Preset". Checks the name like overwriteUserPreset.

        If the slot is the current program, and nothing was changed since it was chosen, the program from before comes
        back with its edits. Else the parameters stay as they are, as an edit of "Default". Either way undo brings back
        what the deleted preset was. */
    juce::Result deleteUserPreset (int slot, const juce::String& shownName);

    /** "Save As Default State". */
    juce::Result saveAsDefaultPreset();

    /** "Revert Default State To Factory Setting". */
    juce::Result revertDefaultPreset();

    //==============================================================================
    void selectA()                              { selectState (false); }
    void selectB()                              { selectState (true); }
    void copyAToB()                             { copyState (true); }
    void copyBToA()                             { copyState (false); }

    /** Without undo nothing is recorded, and the steps so far are dropped. */
    void setUndoEnabled (bool);

    bool undo();
    bool redo();
    bool canUndo() const;
    bool canRedo() const;

    /** What undo or redo would do, in a line of English. Empty if there is nothing to do. */
    juce::String getUndoDescription() const;
    juce::String getRedoDescription() const;

    //==============================================================================
    /** Write and read the whole state, for the host's project. */
    void writeState (juce::XmlElement& root);
    void readState (const juce::XmlElement& root);

    /** Puts all slots back as they were stored. Called after a host state that can't be read. */
    void reset();

    /** Write and read only the parameters and string values, for the clipboard. */
    void writeLiveState (juce::XmlElement& element) const;
    void loadStateFromXml (const juce::XmlElement& element);

    //==============================================================================
    /** The product's settings stand in the same file as the user's presets. */
    SettingsFile& getSettings() const           { return *settings; }

    /** Whether the settings have changed since this instance last asked, so only its editor may ask. */
    bool settingsChanged();

    /** Writes the snap points that the settings lack, so that the user can edit them there. */
    void registerSnapSettings();

    //==============================================================================
    /** Whether the live state equals the inactive one of A and B. */
    bool areStatesEqual() const                 { return statesEqual; }
    bool isPresetModified() const               { return presetModified; }

    /** Whether undo and redo have changed since the last call. */
    bool takeHistoryChanged()                   { return historyChanged.exchange (false); }

    /** The list of programs or the current one; see ParamManager. */
    bool takeProgramsChanged()                  { return params->takeProgramsChanged(); }
    bool takeCurrentProgramChanged()            { return params->takeCurrentProgramChanged(); }

private:
    bool stepProgram (int direction);
    void followPreset (int slot, const juce::String& name, const juce::String& newName);
    void selectState (bool b);
    void copyState (bool toB);

    void record (PresetState);
    PresetState* getOpenStep (juce::uint32 maxAgeMilliseconds);
    void recordParameterChange (int index, float newValue);
    void recordStringChange (StringMap oldValues);
    PresetState captureParameter (int index) const;
    PresetState captureLiveState() const;
    PresetState captureProgram() const;
    void refreshFlags();
    void markEdited();

    PresetState makeInverse (const PresetState&) const;
    void apply (const PresetState&);
    juce::String describe (const PresetState&) const;

    juce::Result changeUserPreset (int slot, const juce::String& shownName,
                                   const std::function<bool (juce::XmlElement&)>& editor);

    const std::unique_ptr<ParamManager> params;
    const std::shared_ptr<SettingsFile> settings;
    const Clock clock;
    juce::CriticalSection lock;
    PresetStateHistory history;
    bool undoEnabled = true;
    std::set<int> gestures;
    std::atomic<int> seenSettings { 0 };
    int seenPresets = 0;                        // the settings' change count

    std::atomic<bool> statesEqual { false }, presetModified { false }, historyChanged { false };
};

} // namespace qelt
