#pragma once
#include <juce_core/juce_core.h>
#include <atomic>
#include <vector>

namespace qelt
{

/** Numbered values that a processor offers to its editor and to other instances, and small commands that they send to
    the processor.

    No method runs on the audio thread: a product keeps its values in atomics, or hands them over in a way of its own,
    so that neither thread waits for the other. */
class DataInterface
{
public:
    explicit DataInterface (int numIds) : entries (size_t (numIds)) {}
    virtual ~DataInterface() = default;

    /** Marks a value for serveRequests to fetch. Returns whether it was marked already. */
    bool requestValue (int id);
    void serveRequests();

    /** Fetches a value at once. Returns whether there is one. */
    bool fetchValue (int id);

    /** Whether getStoredValue has the answer to the last request. */
    bool isValueValid (int id) const;
    juce::var getStoredValue (int id) const;
    void invalidateAll();

    void sendValue (int id, const juce::var& value)             { setValue (id, value); }

protected:
    /** The product supplies a value, or void if there is nothing new. Called on the reader's thread, never the audio
        thread, with no lock held. */
    virtual juce::var getValue (int)                            { return {}; }

    /** The product receives a command. Called on the sender's thread, never the audio thread, with no lock held. */
    virtual void setValue (int, const juce::var&)               {}

private:
    struct Entry
    {
        juce::var value;
        bool requested = false, valid = false;
    };

    juce::CriticalSection lock;
    std::vector<Entry> entries;
};

} // namespace qelt
