#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace juce
{

/** The X11 window that the window manager knows: for an editor, one of the host's. Without a window manager it is the
    outermost one. */
unsigned long findManagedWindow (const ComponentPeer&);

} // namespace juce
