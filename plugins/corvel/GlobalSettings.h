#pragma once
#include <juce_core/juce_core.h>

namespace corvel
{

/** The user's preferences, one record for all instances in the process. Hold it in a juce::SharedResourcePointer. */
class GlobalSettings
{
public:
    std::atomic<bool> showEditValues { true }, faderSnapsToMousePosition { false };

    /** Reads the settings file. Without a readable file nothing changes. */
    void load();

    /** Writes the settings file and reads it back, so the old values stay if it couldn't be written. */
    void save (bool newShowEditValues, bool newFaderSnapsToMousePosition);
};

} // namespace corvel
