// Asks the X server for a window's map state: anything but viewable is hidden, also a mapped
// window in an unmapped one, while a failed query counts as shown.
#define JUCE_GUI_BASICS_INCLUDE_XHEADERS 1
#include "common/HiddenWindow.h"

namespace common
{

bool isWindowHidden (const juce::ComponentPeer& peer)
{
    auto* display = juce::XWindowSystem::getInstance()->getDisplay();
    const juce::XWindowSystemUtilities::ScopedXLock lock;
    XWindowAttributes attributes;

    return juce::X11Symbols::getInstance()->xGetWindowAttributes (display, ::Window (peer.getNativeHandle()),
                                                                  &attributes) != 0
        && attributes.map_state != IsViewable;
}

} // namespace common
