#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace common
{

/** Whether the window, or one of the host's around it, is hidden or minimised. Asks the X server. */
bool isWindowHidden (const juce::ComponentPeer&);

} // namespace common
