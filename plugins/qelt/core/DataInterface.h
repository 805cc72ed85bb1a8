#pragma once
#include <juce_core/juce_core.h>
#include <atomic>
#include <vector>

namespace qelt
{

/** Numbered values that a processor shows its editor and other instances, and small commands for it.

    Nothing here touches the audio thread: a product keeps what it shows in atomic values, or hands it over in a way of
    its own, so that neither side waits for the other. */
class DataInterface
{
public:
    explicit DataInterface (int numIds) : entries (size_t (numIds)) {}
    virtual ~DataInterface() = default;

    /** Asks for a value that serveRequests will fetch. Says whether it had been asked for already. */
    bool requestValue (int id);
    void serveRequests();

    /** Fetches a value at once. Says whether there is one. */
    bool fetchValue (int id);

    /** Whether getStoredValue has the answer to the last request. */
    bool isValueValid (int id) const;
    juce::var getStoredValue (int id) const;
    void invalidateAll();

    void sendValue (int id, const juce::var& value)             { setValue (id, value); }

protected:
    /** On the reader's thread, which may be any but the audio thread, with no lock held. Void if there is nothing new. */
    virtual juce::var getValue (int)                            { return {}; }

    /** On the sender's thread, which may be any but the audio thread, with no lock held. */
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
