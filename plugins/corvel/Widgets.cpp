#include "corvel/Widgets.h"
#include "sorrelton/common/ScaledPicture.h"

namespace corvel
{

SliderSorrelton::SliderSorrelton()
{
    fineWheel = { 1.0f, 0.1f };
    setWantsKeyboardFocus (false);
    setSliderSnapsToMousePosition (true);
    setTextBoxStyle (NoTextBox, false, 180, 80);
}

void SliderSorrelton::setDefaultValue (double value)
{
    defaultValue = value;
    setDoubleClickReturnValue (true, value, juce::ModifierKeys::altModifier);
}

//==============================================================================
FilmstripSlider::FilmstripSlider()
{
    setSliderStyle (RotaryVerticalDrag);
    setMouseDragSensitivity (600);
}

void FilmstripSlider::setFilmstripImage (const juce::Image& image)
{
    stripImage = image;
    numFrames = 145;
    frameWidth = image.getWidth();
    frameHeight = image.getHeight() / numFrames;
    repaint();
}

void FilmstripSlider::paint (juce::Graphics& g)
{
    if (stripImage.isNull())
        return;

    const int frame = juce::roundToInt ((float) (numFrames - 1) * getPosition());
    const auto area = getLocalBounds().reduced ((int) (marginRatio * 0.5f * (float) getWidth()));
    setOpacity (g);
    sorrelton::drawScaled (g, *this, stripImage, { 0, frameHeight * frame, frameWidth, frameHeight }, area.toFloat());
}

//==============================================================================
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
    if (handleImage.isNull())
        return {};

    if (isVertical)
    {
        const int height = handleImage.getHeight() * getWidth() / handleImage.getWidth();
        const float travel = (float) getHeight() - (float) height * handleScale;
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
    const int travel = juce::jmax (1, isVertical ? low.getY() - high.getY() : high.getX() - low.getX());

    return isVertical ? juce::Rectangle<int> (0, mark, getWidth(), travel)
                      : juce::Rectangle<int> (mark, 0, travel, getHeight());
}

void ImageFader::paint (juce::Graphics& g)
{
    setOpacity (g);
    sorrelton::drawScaled (g, *this, handleImage, getHandleBounds (getPosition()).toFloat());
}

//==============================================================================
ImageButtonSorrelton::ImageButtonSorrelton()
{
    setClickingTogglesState (true);
}

void setButtonImages (juce::ImageButton& button, const juce::Image& on, const juce::Image& off)
{
    const juce::Colour noOverlay (0x00ffffff);
    button.setImages (true, true, true, off, 1.0f, noOverlay, {}, 1.0f, noOverlay, on, 1.0f, noOverlay);
}

TextButton_Sorrelton::TextButton_Sorrelton (const juce::String& text)   : TextButton (text)
{
    setWantsKeyboardFocus (false);
    setClickingTogglesState (true);
}

} // namespace corvel
