#pragma once
#include <juce_core/juce_core.h>
#include <vector>

namespace qelt
{

class QeltProcessor;

/** All live processors, each with a name of its own, so that they find each other. */
class Instances
{
public:
    static Instances& get();

    void add (QeltProcessor&);
    void remove (QeltProcessor&);

    /** Held while looking through all(). */
    const juce::CriticalSection& getLock() const                { return lock; }
    const std::vector<QeltProcessor*>& all() const              { return processors; }

    juce::StringArray getInstanceNames() const;
    bool isInstanceNameFree (const juce::String& name) const    { return isNameFree (name, nullptr); }

    /** Leaves one processor out of account. */
    bool isNameFree (const juce::String& name, const QeltProcessor* except) const;

    /** Data of another instance, as its data interface has them. False or void if there is no such instance. */
    bool fetchInstanceValue (const juce::String& name, int id) const;
    bool isInstanceValueValid (const juce::String& name, int id) const;
    juce::var getInstanceValue (const juce::String& name, int id) const;

private:
    QeltProcessor* find (const juce::String& name) const;

    juce::CriticalSection lock;
    std::vector<QeltProcessor*> processors;
};

} // namespace qelt
