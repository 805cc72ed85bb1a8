#include "common/HostGesture.h"
#include "common/HostWindow.h"

namespace common
{

/** An X11 window that was hidden while a mouse button is down may never hear of the release. That holds also when it is
    back by then, since the mouse is no longer tied to it. Until the release, the drag goes on. */
void HostGesture::releaseMouseOfHiddenWindow()
{
    const auto mouse = juce::Desktop::getInstance().getMainMouseSource();
    const auto* held = mouse.isDragging() ? mouse.getComponentUnderMouse() : nullptr;
    auto* peer = held != nullptr ? held->getPeer() : nullptr;

    if (peer == nullptr)
        return;

    wasHidden = wasHidden || isWindowHidden (*peer);

    if (! wasHidden)
        return;

    if (const auto keys = juce::ComponentPeer::getCurrentModifiersRealtime(); ! keys.isAnyMouseButtonDown())
        peer->handleMouseEvent (mouse.getType(), peer->globalToLocal (mouse.getScreenPosition()), keys,
                                juce::MouseInputSource::defaultPressure, juce::MouseInputSource::defaultOrientation,
                                juce::Time::currentTimeMillis());
}

void HostGesture::begin()
{
    waitsForWheel = false;
    startTimer (200);

    if (! std::exchange (hasBegun, true))
    {
        wasHidden = false;
        parameter.beginChangeGesture();
    }
}

void HostGesture::end()
{
    waitsForWheel = hasBegun && WheelNotch::depth > 0;

    if (waitsForWheel)
        startTimer (500);
    else
        endNow();
}

void HostGesture::timerCallback()
{
    if (waitsForWheel)
        endNow();
    else
        releaseMouseOfHiddenWindow();
}

void HostGesture::endNow()
{
    stopTimer();

    if (std::exchange (hasBegun, false))
        parameter.endChangeGesture();
}

} // namespace common
