#pragma once
#include <juce_core/juce_core.h>

namespace corvel
{

/** The user's preferences, one record for all instances in the process. Hold it in a juce::SharedResourcePointer. */
class GlobalSettings
{
public:
    std::atomic<bool> showEditValues { true }, faderSnapsToMousePosition { false };

    /** Takes over what the settings file says. Without a readable file nothing changes. */
    void load();

    /** Writes the settings file and takes over what it then says: the old values if it couldn't be written. */
    void save (bool newShowEditValues, bool newFaderSnapsToMousePosition);
};

} // namespace corvel
