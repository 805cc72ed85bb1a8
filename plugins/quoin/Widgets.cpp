/*
 * Implements the draggable number, the row of lit keys and the meter's marker. The number's slider
 * paints just its pill and leaves the text to its text box. For the marker, setPosition stores a
 * reading, getMarkerBounds turns it into whole pixels, and both repainting and drawing use that
 * rectangle.
 */
#include "quoin/Widgets.h"
#include "sorrelton/common/ScaledPicture.h"

namespace quoin
{

BarSlider_Sorrelton::BarSlider_Sorrelton()
{
    fineWheel = { 1.0f, 1.0f };
    setSliderStyle (LinearBarVertical);
    setColour (textBoxOutlineColourId, juce::Colour (0x00000000));
    setVelocityBasedMode (true);
    setVelocityModeParameters (1.0, 1, 0.05, false);
    setSliderSnapsToMousePosition (false);
}

void BarSlider_Sorrelton::mouseUp (const juce::MouseEvent& e)
{
    SliderSorrelton::mouseUp (e);
    // Set after the base class has handled the event, so that this cursor is the one that stays.
    setMouseCursor (juce::MouseCursor::NormalCursor);
}

void BarSlider_Sorrelton::paint (juce::Graphics& g)
{
    g.setColour (findColour (juce::Label::backgroundColourId));
    g.fillRoundedRectangle (getLocalBounds().toFloat(), (float) getHeight() * 0.5f);
}

//==============================================================================
RadioButton::RadioButton (juce::AudioParameterChoice& p, const juce::Image& onImage)   : sorrelton::RadioButton (p)
{
    for (int i = 0; i < p.choices.size(); ++i)
    {
        auto* button = new sorrelton::ImageButton_Sorrelton();
        button->setButtonImages ({}, onImage);
        addButton (button);
    }

    showValue();
}

void RadioButton::resized()
{
    // Fill buttonXPositions before this runs: a missing entry reads as 0 and puts its key at the
    // left edge.
    for (int i = 0; i < buttons.size(); ++i)
        buttons[i]->setBounds (buttonXPositions[i], 0, getHeight(), getHeight());
}

//==============================================================================
void VuMeterIndicator::setPosition (float newPosition)
{
    if (std::isnan (newPosition) || newPosition == position)
        return;

    const auto before = getMarkerBounds();
    position = newPosition;

    // A change too small to move the marker by a pixel repaints nothing. The union also covers the
    // old place, where the marker must vanish.
    if (const auto now = getMarkerBounds(); now != before)
        repaint (now.getUnion (before));
}

juce::Rectangle<int> VuMeterIndicator::getMarkerBounds() const
{
    if (markerImage.isNull())
        return {};

    const float scale = (float) getHeight() / (float) markerImage.getHeight();
    // The limits hold for the left edge: in a width of 400 it stays between 12 and 370, however
    // far the reading goes.
    return { (int) (juce::jlimit (0.03f, 0.925f, position) * (float) getWidth()), 0,
             (int) ((float) markerImage.getWidth() * scale), (int) ((float) markerImage.getHeight() * scale) };
}

void VuMeterIndicator::paint (juce::Graphics& g)
{
    sorrelton::drawScaled (g, *this, markerImage, getMarkerBounds().toFloat());
}

} // namespace quoin
