#include "qelt/editor/widgets/ComboButtons.h"
#include "common/HostGesture.h"

namespace qelt
{

/** 1 towards the end of a list, -1 towards its start. A trackpad sends too many events to step by: 0. */
static int getListDirection (const juce::MouseWheelDetails& wheel)
{
    return wheel.isSmooth || wheel.deltaY == 0.0f ? 0 : (wheel.deltaY > 0) == wheel.isReversed ? 1 : -1;
}

SubMenuComboButton::SubMenuComboButton()
{
    getProperties().set ("opensMenu", true);
    setPaintingIsUnclipped (true);
}

void SubMenuComboButton::mouseWheelMove (const juce::MouseEvent&, const juce::MouseWheelDetails& wheel)
{
    const common::HostGesture::WheelNotch notch;

    const int direction = getListDirection (wheel);

    if (direction == 0 || ! isEnabled())
        return;

    for (int i = stepListeners.size(); --i >= 0;)
        if (auto* listener = stepListeners[i])
            listener->comboButtonStepped (*this, direction);

    if (direction < 0 || selectedIndex + 1 < itemCount)
        setSelectedIndex (selectedIndex + direction);
}

//==============================================================================
ComboSlider::ComboSlider()
{
    setRepaintsOnMouseActivity (false);
    setPaintingIsUnclipped (true);
}

bool ComboSlider::step (int direction)
{
    const int index = getSelectedItemIndex() + direction;

    if (direction == 0 || ! isEnabled() || ! juce::isPositiveAndBelow (index, getNumItems()))
        return false;

    // At once, so that the host's gesture knows that it is the wheel's.
    setSelectedItemIndex (index, juce::sendNotificationSync);
    return true;
}

void ComboSlider::mouseDown (const juce::MouseEvent& e)
{
    anchorY = e.y;
    opensOnRelease = ! e.mods.isAltDown();

    if (e.mods.isAltDown() && isEnabled())
        setSelectedItemIndex (getDefaultIndex());
}

void ComboSlider::mouseDrag (const juce::MouseEvent& e)
{
    constexpr int pixelsPerStep = 50;

    if (dragEnabled && std::abs (e.y - anchorY) > pixelsPerStep && step (e.y > anchorY ? 1 : -1))
    {
        anchorY = e.y;
        opensOnRelease = false;
    }
}

void ComboSlider::mouseUp (const juce::MouseEvent&)
{
    if (std::exchange (opensOnRelease, false) && isEnabled() && ! isPopupActive())
        showPopup();
}

void ComboSlider::mouseWheelMove (const juce::MouseEvent& e, const juce::MouseWheelDetails& wheel)
{
    const common::HostGesture::WheelNotch notch;

    // Over its text the box gets each event twice: as the label's listener, and as its parent.
    if (e.eventComponent == this)
        step (getListDirection (wheel));
}

} // namespace qelt
