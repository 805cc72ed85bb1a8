#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

/** What JUCE doesn't ask of the X server and the window manager. */
namespace common
{

/** Whether the window, or one of the host's around it, is hidden or minimised. Asks the X server. */
bool isWindowHidden (const juce::ComponentPeer&);

/** Hosts keep their plug-in windows above ordinary ones, where a modal window would block the editor without being
    seen. The lower window may be an editor in one of the host's. Call it before the upper one is shown. */
void keepAbove (juce::Component& upper, const juce::Component& lower);

/** JUCE's own request bears the time of the window's last event, and counts for nothing once another window has had the
    keyboard since. */
void focusWindow (juce::Component&);

/** Call it before the window is shown. Otherwise the window manager keeps its panels above it. */
void markAsFullScreen (juce::Component& window);

/** JUCE handles X events only when its connection has new bytes. An event that OpenGL's thread has read, or Xlib while
    waiting for a reply, stays in the queue: a click would count seconds later, a closed dialog stay on the editor. This
    has JUCE handle what waits. Each editor calls it in its tick. */
void deliverWaitingEvents (juce::Component&);

/** Without a compositor, what a window leaves transparent comes out black. */
bool canShowTransparentWindows();

} // namespace common
