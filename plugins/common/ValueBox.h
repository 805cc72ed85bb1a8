#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace common
{

/** A slider's value box while the user types into it, otherwise null. JUCE closes the box when the slider gets a new
    value, and the host would take the rest of the typing for its shortcuts. */
inline juce::Label* getOpenValueBox (const juce::Slider& slider)
{
    for (auto* child : slider.getChildren())
        if (auto* box = dynamic_cast<juce::Label*> (child); box != nullptr && box->isBeingEdited())
            return box;

    return nullptr;
}

} // namespace common
