/*
 * Draws a needle as a thin rectangle turned about its pivot, together with a shadow image if there
 * is a valid one. The path depends on the component's size and on widthFactor, so resized() and
 * setNeedleStyle() rebuild it, while a new position needs just a repaint.
 */
#include "bramblet/VUneedleComponent.h"

namespace bramblet
{

VUneedleComponent::VUneedleComponent()
{
    setName ("VU Needle Component");
    setBufferedToImage (true);
    setInterceptsMouseClicks (false, false);
}

void VUneedleComponent::setPosition (float newPosition)
{
    newPosition = juce::jlimit (0.0f, 1.0f, newPosition);

    if (newPosition != position)
    {
        position = newPosition;
        repaint();
    }
}

void VUneedleComponent::setNeedleStyle (float widthScale, const juce::Image& shadow)
{
    widthFactor = widthScale * 0.02f;
    shadowImage = shadow;
    rebuildNeedlePath();
    repaint();
}

void VUneedleComponent::rebuildNeedlePath()
{
    // A widthScale of 1 makes the needle 1 % of the component's width: 3 pixels at a width of 300.
    const float width = (float) getWidth() * widthFactor * 0.5f;
    needlePath.clear();
    needlePath.addRectangle (-width * 0.5f, 0.0f, width, (float) getHeight());
}

void VUneedleComponent::paint (juce::Graphics& g)
{
    const float leftStop = 0.056f, rightStop = 0.958f;
    const float stopped = position > leftStop ? juce::jmin (position, rightStop) : leftStop;    // also for a NaN
    // Position 0.5 gives angle 0, straight up; the two stops give about -0.96 and 0.99 radians.
    const float angle = stopped * 2.16f - 1.08f, middle = (float) getWidth() * 0.5f;
    const int height = getHeight();

    // The path points down from its origin, so half a turn sets it upright. The pivot's y is half
    // the width as well, whatever the height.
    g.addTransform (
        juce::AffineTransform::rotation (angle + juce::MathConstants<float>::pi).translated (middle, middle));

    if (shadowImage.isValid())
        g.drawImage (shadowImage,
                     juce::Rectangle<int> ((int) ((float) height * -0.0525f), 0, height / 10, height).toFloat());

    g.setColour (needleColour);
    g.fillPath (needlePath);
}

} // namespace bramblet
