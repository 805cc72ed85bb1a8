#include "corvel/Widgets.h"
#include "sorrelton/common/ScaledPicture.h"

namespace corvel
{

SliderSorrelton::SliderSorrelton()
{
    setWantsKeyboardFocus (false);
    setSliderSnapsToMousePosition (true);
    setTextBoxStyle (NoTextBox, false, 180, 80);
}

void SliderSorrelton::setDefaultValue (double value)
{
    defaultValue = value;
    setDoubleClickReturnValue (true, value, juce::ModifierKeys::altModifier);
}

void SliderSorrelton::mouseDown (const juce::MouseEvent& e)
{
    wasReset = e.mods.isAltDown() || e.getNumberOfClicks() > 1;

    if (wasReset)
        setValue (defaultValue);
    else
        Slider::mouseDown (e);
}

void SliderSorrelton::mouseDrag (const juce::MouseEvent& e)
{
    // A hand that moves a little while it resets the value doesn't take it away again.
    if (! wasReset)
        Slider::mouseDrag (e);
}

void SliderSorrelton::mouseWheelMove (const juce::MouseEvent& e, const juce::MouseWheelDetails& wheel)
{
    auto fine = wheel;

    if (e.mods.isShiftDown())
        fine.deltaY *= 0.1f;

    Slider::mouseWheelMove (e, fine);
}

float SliderSorrelton::getPosition() const
{
    const double position = juce::jlimit (0.0, 1.0, (getValue() - getMinimum()) / (getMaximum() - getMinimum()));
    return (float) std::pow (position, getSkewFactor());
}

void SliderSorrelton::setOpacity (juce::Graphics& g) const
{
    g.setOpacity (isEnabled() ? 1.0f : 0.333f);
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
    return { (int) (((float) getWidth() - width) * position), 0, (int) width, (int) (handleScale * (float) getHeight()) };
}

juce::Rectangle<int> ImageFader::getHandleWay() const
{
    const auto low = getHandleBounds (0.0f), high = getHandleBounds (1.0f);

    if (isVertical)
        return { 0, high.getY() + (int) (handleMark * (float) high.getHeight()), getWidth(), juce::jmax (1, low.getY() - high.getY()) };

    return { low.getX() + (int) (handleMark * (float) low.getWidth()), 0, juce::jmax (1, high.getX() - low.getX()), getHeight() };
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

void ImageComponentSorrelton::paint (juce::Graphics& g)
{
    sorrelton::drawScaled (g, *this, getImage(), getLocalBounds().toFloat());
}

TextButton_Sorrelton::TextButton_Sorrelton (const juce::String& text)   : TextButton (text)
{
    setWantsKeyboardFocus (false);
    setClickingTogglesState (true);
}

} // namespace corvel
