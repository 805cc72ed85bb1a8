#define JUCE_GUI_BASICS_INCLUDE_XHEADERS 1
#include "HostKeys.h"

namespace juce
{

unsigned long findManagedWindow (const ComponentPeer& peer)
{
    auto* display = XWindowSystem::getInstance()->getDisplay();
    auto& x = *X11Symbols::getInstance();
    const XWindowSystemUtilities::ScopedXLock lock;
    const auto state = x.xInternAtom (display, "WM_STATE", False);
    auto window = ::Window (peer.getNativeHandle());

    while (! XWindowSystemUtilities::GetXProperty (display, window, state, 0, 2, false, state).success)
    {
        ::Window root = 0, parent = 0, * children = nullptr;
        unsigned int numChildren = 0;

        if (x.xQueryTree (display, window, &root, &parent, &children, &numChildren) != 0 && children != nullptr)
            x.xFree (children);

        if (parent == root)
            break;

        window = parent;
    }

    return window;
}

/** After a click the editor has the keyboard. Keys that it has no use for belong to the host: the space bar plays. */
void passKeyToHost (ComponentPeer& editor, const XKeyEvent& key)
{
    // A host may answer with the same event, as it does with all keys for an embedded window.
    if (key.send_event || editor.getComponent().isCurrentlyBlockedByAnotherModalComponent()
        || dynamic_cast<TextInputTarget*> (Component::getCurrentlyFocusedComponent()) != nullptr)
        return;

    const auto& named = editor.getComponent().getProperties()["hostWindow"];
    const auto host = named.isVoid() ? findManagedWindow (editor) : ::Window (int64 (named));
    XEvent event {};
    event.xkey = key;
    event.xkey.window = host;
    event.xkey.subwindow = None;

    const XWindowSystemUtilities::ScopedXLock lock;
    X11Symbols::getInstance()->xSendEvent (key.display, host, False, NoEventMask, &event);
}

} // namespace juce
