/*
 * Keeps plain pointers to the processors in one list for the whole process and finds them by name.
 * The list owns nothing, so a processor must be removed before it is destroyed. Methods that look
 * up a name for the caller hold the lock until they are done, while find leaves locking to its
 * caller, because its result is good only under the lock.
 */
#include "qelt/core/Instances.h"
#include "qelt/core/QeltProcessor.h"

namespace qelt
{

Instances& Instances::get()
{
    // Made at the first call; C++ guarantees that this happens once even if several threads arrive
    // together.
    static Instances instances;
    return instances;
}

void Instances::add (QeltProcessor& processor)
{
    const juce::ScopedLock scopedLock (lock);
    processors.push_back (&processor);
}

void Instances::remove (QeltProcessor& processor)
{
    const juce::ScopedLock scopedLock (lock);
    processors.erase (std::remove (processors.begin(), processors.end(), &processor), processors.end());
}

juce::StringArray Instances::getInstanceNames() const
{
    const juce::ScopedLock scopedLock (lock);
    juce::StringArray names;

    for (auto* processor : processors)
        names.add (processor->getInstanceName());

    return names;
}

bool Instances::isNameFree (const juce::String& name, const QeltProcessor* except) const
{
    const juce::ScopedLock scopedLock (lock);
    // Passing a processor as `except` lets it keep the name it already has.
    const auto* owner = find (name);
    return owner == nullptr || owner == except;
}

QeltProcessor* Instances::find (const juce::String& name) const
{
    for (auto* processor : processors)
        if (processor->getInstanceName() == name)
            return processor;

    return nullptr;
}

bool Instances::fetchInstanceValue (const juce::String& name, int id) const
{
    const juce::ScopedLock scopedLock (lock);
    auto* processor = find (name);
    // The lock stays held during the call, so that remove() has to wait and the pointer remains
    // valid.
    return processor != nullptr && processor->fetchValue (id);
}

bool Instances::isInstanceValueValid (const juce::String& name, int id) const
{
    const juce::ScopedLock scopedLock (lock);
    const auto* processor = find (name);
    return processor != nullptr && processor->isValueValid (id);
}

juce::var Instances::getInstanceValue (const juce::String& name, int id) const
{
    const juce::ScopedLock scopedLock (lock);
    const auto* processor = find (name);
    return processor != nullptr ? processor->getStoredValue (id) : juce::var();
}

} // namespace qelt
