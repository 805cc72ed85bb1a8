#pragma once
#include <juce_core/juce_core.h>
#include <vector>

namespace qelt
{

class QeltProcessor;

/** The registry of all live processors, in which instances find each other by their unique names. */
class Instances
{
public:
    static Instances& get();

    void add (QeltProcessor&);
    void remove (QeltProcessor&);

    /** Hold this lock while iterating over all(). */
    const juce::CriticalSection& getLock() const                { return lock; }
    const std::vector<QeltProcessor*>& all() const              { return processors; }

    /** Null if there is no instance with this name. Hold the lock as long as you use the result. */
    QeltProcessor* find (const juce::String& name) const;

    juce::StringArray getInstanceNames() const;
    bool isInstanceNameFree (const juce::String& name) const    { return isNameFree (name, nullptr); }

    /** Whether no processor other than `except` has this name. */
    bool isNameFree (const juce::String& name, const QeltProcessor* except) const;

    /** Call the data interface of the instance with this name. They return false or void if there is no such
        instance. */
    bool fetchInstanceValue (const juce::String& name, int id) const;
    bool isInstanceValueValid (const juce::String& name, int id) const;
    juce::var getInstanceValue (const juce::String& name, int id) const;

private:
    juce::CriticalSection lock;
    std::vector<QeltProcessor*> processors;
};

} // namespace qelt
