/*
 * Places and draws a fader's handle picture, and tells where the mark on it can travel. Both jobs
 * rest on one method that turns a position from 0 to 1 into a rectangle. It works from the current
 * size and picture, so nothing has to be updated when either changes.
 */
#include "corvel/Widgets.h"
#include "sorrelton/common/ScaledPicture.h"

namespace corvel
{

ImageFader::ImageFader (bool vertical)   : isVertical (vertical)
{
    setSliderStyle (vertical ? LinearVertical : LinearHorizontal);
}

void ImageFader::setHandleImage (const juce::Image& image)
{
    handleImage = image;
    repaint();
}

juce::Rectangle<int> ImageFader::getHandleBounds (float position) const
{
    // Without a picture the divisions below would be by zero.
    if (handleImage.isNull())
        return {};

    if (isVertical)
    {
        const int height = handleImage.getHeight() * getWidth() / handleImage.getWidth();
        const float travel = (float) getHeight() - (float) height * handleScale;
        // Position 1 is at the top: with 180 pixels of travel, position 0.25 gives y = 135.
        return { 0, (int) (travel - travel * position), getWidth(), height };
    }

    const float width = (float) (handleImage.getWidth() * getHeight() / handleImage.getHeight()) * handleScale;
    const float travel = (float) getWidth() - width;
    return { (int) (travel * position), 0, (int) width, (int) (handleScale * (float) getHeight()) };
}

juce::Rectangle<int> ImageFader::getHandleWay() const
{
    const auto low = getHandleBounds (0.0f), high = getHandleBounds (1.0f);
    const int mark = (int) (handleMark * (float) (isVertical ? low.getHeight() : low.getWidth()));
    // At least 1, so the way keeps an extent when both ends coincide, as they do without a
    // picture.
    const int travel = juce::jmax (1, isVertical ? low.getY() - high.getY() : high.getX() - low.getX());

    return isVertical ? juce::Rectangle<int> (0, mark, getWidth(), travel)
                      : juce::Rectangle<int> (mark, 0, travel, getHeight());
}

void ImageFader::paint (juce::Graphics& g)
{
    setOpacity (g);
    sorrelton::drawScaled (g, *this, handleImage, getHandleBounds (getPosition()).toFloat());
}

} // namespace corvel
