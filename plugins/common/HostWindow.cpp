// Talks to the X server over JUCE's own connection, through the Xlib functions that JUCE has
// loaded. Other threads may use that connection, so each function takes the X lock around its
// calls. The macro must stand before the first JUCE header, which otherwise leaves out the X
// types.
#define JUCE_GUI_BASICS_INCLUDE_XHEADERS 1
#include "common/HostWindow.h"
#include "HostKeys.h"

#include <juce_events/native/juce_linux_EventLoopInternal.h>

namespace common
{

bool isWindowHidden (const juce::ComponentPeer& peer)
{
    auto* display = juce::XWindowSystem::getInstance()->getDisplay();
    const juce::XWindowSystemUtilities::ScopedXLock lock;
    XWindowAttributes attributes;

    // A window is viewable only if it and all its ancestors are mapped, so this notices a hidden
    // host window, too. A failed query counts as not hidden.
    return juce::X11Symbols::getInstance()->xGetWindowAttributes (display, ::Window (peer.getNativeHandle()),
                                                                  &attributes) != 0
        && attributes.map_state != IsViewable;
}

void keepAbove (juce::Component& upper, const juce::Component& lower)
{
    auto* display = juce::XWindowSystem::getInstance()->getDisplay();

    if (display == nullptr || upper.getWindowHandle() == nullptr || lower.getPeer() == nullptr)
        return;

    // Window managers know only top-level windows, so an editor embedded in a host's window is
    // replaced by the managed one around it.
    const auto managed = ::Window (juce::findManagedWindow (*lower.getPeer()));
    const juce::XWindowSystemUtilities::ScopedXLock lock;
    // Format 32 means an array of longs to Xlib, also where a long has 64 bits, and a Window has
    // just that size.
    juce::X11Symbols::getInstance()->xChangeProperty (display, ::Window (upper.getWindowHandle()),
                                                      XA_WM_TRANSIENT_FOR, XA_WINDOW, 32, PropModeReplace,
                                                      reinterpret_cast<const unsigned char*> (&managed), 1);
}

void focusWindow (juce::Component& component)
{
    const auto* peer = component.getPeer();

    // The X server answers a request to focus a window that isn't viewable with an error.
    if (peer == nullptr || peer->isFocused() || isWindowHidden (*peer))
        return;

    auto* display = juce::XWindowSystem::getInstance()->getDisplay();
    const juce::XWindowSystemUtilities::ScopedXLock lock;
    juce::X11Symbols::getInstance()->xSetInputFocus (display, ::Window (peer->getNativeHandle()), RevertToParent,
                                                     CurrentTime);
}

void markAsFullScreen (juce::Component& window)
{
    auto* display = juce::XWindowSystem::getInstance()->getDisplay();
    auto& x = *juce::X11Symbols::getInstance();
    const juce::XWindowSystemUtilities::ScopedXLock lock;
    const auto state = x.xInternAtom (display, "_NET_WM_STATE_FULLSCREEN", False);

    // Replaces the whole list of states by this one. Window managers read the property when the
    // window is mapped.
    x.xChangeProperty (display, ::Window (window.getWindowHandle()), x.xInternAtom (display, "_NET_WM_STATE", False),
                       XA_ATOM, 32, PropModeReplace, reinterpret_cast<const unsigned char*> (&state), 1);
}

void deliverWaitingEvents (juce::Component& component)
{
    if (component.getWindowHandle() == nullptr)
        return;

    // Counting the events also reads in what the connection holds. The posted call keeps only the
    // connection's number, so the component may be gone when it runs.
    auto* display = juce::XWindowSystem::getInstance()->getDisplay();
    auto& x = *juce::X11Symbols::getInstance();
    const juce::XWindowSystemUtilities::ScopedXLock lock;

    // Posted, since a click may close the editor that calls this.
    if (x.xEventsQueued (display, QueuedAfterReading) > 0)
        juce::MessageManager::callAsync ([connection = x.xConnectionNumber (display)]
                                         { juce::LinuxEventLoopInternal::invokeEventLoopCallbackForFd (connection); });
}

bool canShowTransparentWindows()
{
    auto* display = juce::XWindowSystem::getInstance()->getDisplay();

    if (display == nullptr)
        return false;

    const juce::XWindowSystemUtilities::ScopedXLock lock;
    auto& x = *juce::X11Symbols::getInstance();
    // A compositor owns the selection named after its screen, such as "_NET_WM_CM_S0" for screen
    // 0. No owner means no compositor.
    const auto compositor = "_NET_WM_CM_S" + juce::String (x.xDefaultScreen (display));
    return x.xGetSelectionOwner (display, x.xInternAtom (display, compositor.toRawUTF8(), False)) != 0;
}

} // namespace common
