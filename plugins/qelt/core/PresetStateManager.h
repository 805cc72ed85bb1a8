#pragma once
#include "qelt/core/PresetStateHistory.h"
#include "qelt/core/SettingsFile.h"

namespace qelt
{

/** The one door to a plug-in's state: parameters, programs and presets, the states A and B, undo and redo.

    Any thread may call it, and waits for the others, but for setParameterValueUntracked, which is all that the
    audio thread uses. What writes the preset file may fail; then nothing has changed, and the result says why. */
class PresetStateManager
{
public:
    /** In milliseconds. It tells which changes make one step of undo. */
    using Clock = std::function<juce::uint32()>;

    PresetStateManager (std::unique_ptr<ParamManager> parameters, const juce::String& settingsFileName,
                        Clock = juce::Time::getMillisecondCounter);

    /** For reading; parameters themselves may be read without waiting. */
    ParamManager& getParameters() const         { return *params; }

    /** Held by whoever looks at more than a parameter. */
    const juce::CriticalSection& getLock() const    { return lock; }

    //==============================================================================
    /** Says whether a gesture is going on, whose steps make one change. */
    bool setParameterValue (int index, double normalisedValue);
    void setParameterValues (const std::vector<std::pair<int, float>>& normalisedValues);

    /** A change that comes from the host: it can't be undone here. Neither waits nor allocates. */
    void setParameterValueUntracked (int index, float normalisedValue);

    void beginParameterGesture (int index);
    void endParameterGesture (int index);

    void setStringParameters (const StringMap& values);
    void setStringParameter (const juce::String& name, const juce::String& text)    { setStringParameters ({ { name, text } }); }

    //==============================================================================
    void setCurrentProgram (int slot);
    void setCurrentProgramIfSelectable (int slot);

    /** False if there is none. */
    bool selectPreviousProgram()                { return stepProgram (-1); }
    bool selectNextProgram()                    { return stepProgram (1); }

    /** "N/A" for a slot without a name, or none. */
    juce::String getProgramName (int slot) const;
    juce::String getCurrentProgramName() const  { return getProgramName (params->getCurrentProgram()); }
    bool presetNameExists (const juce::String& name) const;
    void renameProgram (int slot, const juce::String& name);
    void renameCurrentProgram (const juce::String& name)    { renameProgram (params->getCurrentProgram(), name); }

    //==============================================================================
    /** "Reset to Original State". */
    void reloadCurrentPreset();

    int getUserPresetSlotCount() const          { return params->getNumSlots() - params->getFirstUserSlot(); }

    /** The first one that the preset file doesn't use, or -1. */
    int findFreeUserPresetSlot();

    /** "Save As New Global User Preset...". Goes to the first free slot, which is then the current program. */
    juce::Result saveAsUserPreset (const juce::String& name);

    /** "Overwrite/Rename Selected User Preset...": stores the slot with its edits under the new name.

        The slot and its name are those that the user was shown. If the slot, or its entry in the preset file, has
        another name by now, this is another preset: nothing is changed and the result says so. */
    juce::Result overwriteUserPreset (int slot, const juce::String& shownName, const juce::String& newName);

    /** "Delete Selected User Preset". Checks the name like overwriteUserPreset. If the slot is the current program, the
        program that was current before it is selected. */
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

    bool undo();
    bool redo();
    bool canUndo() const;
    bool canRedo() const;

    /** What undo or redo would do, in a line of English. Empty if there is nothing to do. */
    juce::String getUndoDescription() const;
    juce::String getRedoDescription() const;

    //==============================================================================
    /** All of it, for the host's project. */
    void writeState (juce::XmlElement& root);
    void readState (const juce::XmlElement& root);

    /** After a host state that can't be read. */
    void reset();

    /** The parameters and texts alone, for the clipboard. */
    void writeLiveState (juce::XmlElement& element) const;
    void loadStateFromXml (const juce::XmlElement& element);

    //==============================================================================
    /** The product's settings stand in the same file as the user's presets. */
    SettingsFile& getSettings() const           { return *settings; }

    /** Whether the settings have changed since the last call. */
    bool settingsChanged();

    /** Writes the snap points that the settings lack, so that the user can edit them there. */
    void registerSnapSettings();

    //==============================================================================
    /** The live state is that of the inactive one of A and B. */
    bool areStatesEqual() const                 { return statesEqual; }
    bool isPresetModified() const               { return presetModified; }

    /** Whether undo and redo have changed since the last call. */
    bool takeHistoryChanged()                   { return historyChanged.exchange (false); }

private:
    bool stepProgram (int direction);
    void selectState (bool b);
    void copyState (bool toB);

    void record (PresetState);
    PresetState* getOpenStep (juce::uint32 maxAgeMilliseconds);
    void recordParameterChange (int index, float newValue);
    void recordStringChange (StringMap oldValues);
    PresetState captureParameter (int index) const;
    PresetState captureLiveState() const;
    void refreshFlags();
    void markEdited();

    PresetState makeInverse (const PresetState&) const;
    void apply (const PresetState&);
    juce::String describe (const PresetState&) const;

    void reloadCurrentSlot();
    juce::Result changeUserPreset (int slot, const juce::String& shownName,
                                   const std::function<bool (juce::XmlElement&)>& editor);
    void selectStored (int slot, const PresetSlot&);

    const std::unique_ptr<ParamManager> params;
    const std::shared_ptr<SettingsFile> settings;
    const Clock clock;
    juce::CriticalSection lock;
    PresetStateHistory history;
    std::set<int> gestures;
    std::atomic<int> seenSettings { 0 };

    std::atomic<bool> statesEqual { false }, presetModified { false }, historyChanged { false };
};

} // namespace qelt
