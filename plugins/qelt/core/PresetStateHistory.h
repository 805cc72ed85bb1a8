#pragma once
#include "qelt/core/ParamManager.h"

namespace qelt
{

/** What a step of the history takes back. The numbers stand in host states. */
enum class PresetStateKind
{
    none,
    parameterChange,
    programChange,
    presetRestore,
    abSwitch,
    copyAToB,
    copyBToA,
    rename,
    multiParameterChange,
    stringChange,
    bandAdded,
    bandRemoved
};

/** One step of the undo history: what was there before a change. */
struct PresetState
{
    explicit PresetState (PresetStateKind kindToUse = PresetStateKind::none) : kind (kindToUse) {}

    PresetStateKind kind;
    juce::String name;
    int parameterIndex = 0;
    float value = 0.0f;                         // normalised
    int index = 0;                              // a program or a band
    bool isB = false;
    bool wasLinked = false;                     // then there are no values
    std::vector<double> values;
    std::map<int, float> parameterValues;       // normalised
    StringMap stringValues;
    std::optional<juce::uint32> timestamp;      // milliseconds; changes that follow soon join the step. None once undone
};

/** The steps of undo and redo. */
class PresetStateHistory
{
public:
    /** The oldest steps are forgotten. */
    static constexpr int capacity = 255;

    bool canUndo() const                        { return current > 0; }
    bool canRedo() const                        { return current < int (entries.size()); }

    /** Whether there is no step but changes of the program. */
    bool isWithoutEdits() const;

    /** Forgets what could be redone. */
    void push (PresetState entry);

    /** Takes back the last push. */
    void removeNewest();

    /** The step that undo takes back next, or null. */
    const PresetState* getLast() const          { return canUndo() ? &entries[size_t (current - 1)] : nullptr; }

    /** The same if a further change may join it. After an undo none may: it has to end what could be redone. */
    PresetState* getOpen()                      { return canUndo() && ! canRedo() ? &entries.back() : nullptr; }

    /** The step that redo takes back next, or null. */
    const PresetState* getNext() const          { return canRedo() ? &entries[size_t (current)] : nullptr; }

    /** Goes one step back or on; the step it passes becomes its inverse. */
    void stepBack (PresetState inverse);
    void stepForward (PresetState inverse);

    /** Adds a parameter's old value to the open step. */
    void mergeIntoOpen (int parameterIndex, float oldValue);

    /** After a user preset has been deleted: drops its steps and says which program was current before it. */
    int removeEntriesOfProgram (int program, int currentProgram);

    /** The child "undo". Reading it replaces the history. */
    void writeXml (juce::XmlElement& parent) const;
    void readXml (const juce::XmlElement& parent, int numParameters);

private:
    std::vector<PresetState> entries;
    int current = 0;                            // the number of steps that can be undone
};

} // namespace qelt
