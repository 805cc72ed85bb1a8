/*
 * Caches one value per id, with a requested and a valid flag, under one lock. requestValue marks
 * an entry, serveRequests later fetches what is marked, and isValueValid tells when getStoredValue
 * has the answer.
 */
#include "qelt/core/DataInterface.h"

namespace qelt
{

bool DataInterface::requestValue (int id)
{
    const juce::ScopedLock scopedLock (lock);
    auto& entry = entries[size_t (id)];
    entry.valid = false;
    return std::exchange (entry.requested, true);
}

void DataInterface::serveRequests()
{
    for (int id = 0; id < int (entries.size()); ++id)
    {
        // Takes and clears the flag under a brief lock, so that getValue runs without it and a
        // request made during the fetch is kept for the next round.
        const bool requested = [&]
        {
            const juce::ScopedLock scopedLock (lock);
            return std::exchange (entries[size_t (id)].requested, false);
        }();

        if (requested)
            fetchValue (id);
    }
}

bool DataInterface::fetchValue (int id)
{
    const auto value = getValue (id);

    // A void answer leaves the old value and its valid flag as they were.
    if (value.isVoid())
        return false;

    const juce::ScopedLock scopedLock (lock);
    entries[size_t (id)].value = value;
    entries[size_t (id)].valid = true;
    return true;
}

bool DataInterface::isValueValid (int id) const
{
    const juce::ScopedLock scopedLock (lock);
    return entries[size_t (id)].valid;
}

juce::var DataInterface::getStoredValue (int id) const
{
    const juce::ScopedLock scopedLock (lock);
    return entries[size_t (id)].value;
}

void DataInterface::invalidateAll()
{
    const juce::ScopedLock scopedLock (lock);

    for (auto& entry : entries)
        entry.valid = false;
}

} // namespace qelt
