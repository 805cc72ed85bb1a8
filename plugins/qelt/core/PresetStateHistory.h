#pragma once
#include "qelt/core/ParamManager.h"

namespace qelt
{

/** The kind of change that a step of the history undoes. Host states store the numbers, so they must not change. */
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

/** One step of the undo history: what was there before a change. Where that wasn't a whole state, the step has no
    program. */
struct PresetState : ProgramState
{
    explicit PresetState (PresetStateKind kindToUse = PresetStateKind::none, ProgramState state = ProgramState())
        : ProgramState (std::move (state)), kind (kindToUse) {}

    PresetStateKind kind;
    int parameterIndex = 0;
    float value = 0.0f;                         // normalised
    int index = 0;                              // a band
    bool isB = false;
    bool wasLinked = false;                     // A and B were linked, so the step has no values
    bool fromProject = false;
    int chosenProgram = -1;                     // that the change has led to, if it was a choice
    bool tookBackChoice = false;                // a deletion that led back to where the step before it leads
    std::map<int, float> parameterValues;       // normalised
    std::optional<juce::uint32> timestamp;      // in ms, to merge quick changes; none after an undo
};

/** The steps of undo and redo. */
class PresetStateHistory
{
public:
    /** Beyond this many steps the oldest ones are dropped. */
    static constexpr int capacity = 255;

    bool canUndo() const                        { return current > 0; }
    bool canRedo() const                        { return current < int (entries.size()); }

    /** Whether the history holds nothing but program changes. */
    bool isWithoutEdits() const;

    /** Adds a step, and drops the steps that could be redone. */
    void push (PresetState entry);

    /** Takes back the last push. */
    void removeNewest();

    /** The step that undo takes back next, or null. */
    const PresetState* getLast() const          { return canUndo() ? &entries[size_t (current - 1)] : nullptr; }

    /** The last step if a further change may be merged into it, else null. Null after an undo, because the next change
        has to drop the steps that could be redone. */
    PresetState* getOpen()                      { return canUndo() && ! canRedo() ? &entries.back() : nullptr; }

    /** The step that redo applies next, or null. */
    const PresetState* getNext() const          { return canRedo() ? &entries[size_t (current)] : nullptr; }

    /** Move one step back or forward, and replace the step that is passed by its inverse. */
    void stepBack (PresetState inverse);
    void stepForward (PresetState inverse);

    /** Adds a parameter's old value to the open step. */
    void mergeIntoOpen (int parameterIndex, float oldValue);

    /** The step in which the current program was chosen; it leads back to the one before. None if anything has been
        changed since, or the project was opened again. */
    std::optional<PresetState> findChoice (int currentProgram) const;

    void forEach (const std::function<void (PresetState&)>& function)   { std::ranges::for_each (entries, function); }

    /** Write and read the history as the parent's child "undo". Reading replaces the history. */
    void writeXml (juce::XmlElement& parent) const;
    void readXml (const juce::XmlElement& parent, int numParameters);

private:
    std::vector<PresetState> entries;
    int current = 0;                            // the number of steps that can be undone
};

} // namespace qelt
