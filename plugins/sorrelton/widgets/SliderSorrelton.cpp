/*
 * Adds resets and a fine wheel to JUCE's slider and draws it as a knob from a strip of frames. A
 * press decides whether it resets, and the drag and release after it follow that decision. The
 * release in turn notes whether there was a drag, which the next press needs to tell a double
 * click from two quick drags. For painting, the value becomes a position from 0 to 1 that picks
 * the frame or turns the plain knob's pointer.
 */
#include "sorrelton/widgets/SliderSorrelton.h"
#include "common/HostGesture.h"
#include "sorrelton/common/ScaledPicture.h"

namespace sorrelton
{

// This only tunes the velocity mode; dragging is ordinary until a key such as ctrl switches to it.
SliderSorrelton::SliderSorrelton()
{
    // Without an offset a slow drag, which comes pixel by pixel, wouldn't move the slider at all.
    setVelocityModeParameters (1.0, 1, 0.02);
}

void SliderSorrelton::mouseDown (const juce::MouseEvent& e)
{
    // JUCE counts a quick press after a drag as a second click.
    wasReset = e.mods.isAltDown() || (e.getNumberOfClicks() > 1 && ! wasDragged);

    // Slider::mouseDown is left out here, so JUCE begins no drag, and the rest of this press must
    // be kept from it too.
    if (wasReset)
        setValue (defaultValue, juce::sendNotificationSync);
    else
        Slider::mouseDown (e);
}

// A hand that moves a little while it resets the value doesn't take it away again.
void SliderSorrelton::mouseDrag (const juce::MouseEvent& e)
{
    if (! wasReset)
        Slider::mouseDrag (e);
}

void SliderSorrelton::mouseUp (const juce::MouseEvent& e)
{
    // A reset or a press without movement clears this, so the next quick press can reset again.
    wasDragged = ! wasReset && e.mouseWasDraggedSinceMouseDown();

    if (! wasReset)
        Slider::mouseUp (e);
}

void SliderSorrelton::mouseWheelMove (const juce::MouseEvent& e, const juce::MouseWheelDetails& wheel)
{
    // Has to live until the slider has handled the wheel, so it needs a name and this scope.
    const common::HostGesture::WheelNotch notch;
    auto fine = wheel;

    if (e.mods.isShiftDown())
    {
        // However small the delta gets, JUCE moves the value by at least one interval of the
        // range.
        fine.deltaX *= fineWheel.x;
        fine.deltaY *= fineWheel.y;
    }

    Slider::mouseWheelMove (e, fine);
}

// Follows JUCE's skew: in a range from 0 to 100 with a skew of 0.5, the value 25 gives 0.25^0.5 =
// 0.5. The range must not be empty, since its length is the divisor.
float SliderSorrelton::getPosition() const
{
    const double position = juce::jlimit (0.0, 1.0, (getValue() - getMinimum()) / (getMaximum() - getMinimum()));
    return (float) std::pow (position, getSkewFactor());
}

void SliderSorrelton::setOpacity (juce::Graphics& g) const
{
    g.setOpacity (isEnabled() ? 1.0f : disabledOpacity);
}

//==============================================================================
FilmstripSlider::FilmstripSlider()
{
    setWantsKeyboardFocus (false);
    setSliderStyle (RotaryVerticalDrag);
    setSliderSnapsToMousePosition (false);
    setTextBoxStyle (NoTextBox, false, 40, 20);
}

void FilmstripSlider::setFilmstripImage (const juce::Image& image, int frames)
{
    stripImage = image;
    numFrames = image.isValid() ? frames : 0;
    frameWidth = image.getWidth();
    // Divides even for a null image, so frames must not be 0. Rows that are left over at the
    // bottom are ignored.
    frameHeight = image.getHeight() / frames;
    repaint();
}

void FilmstripSlider::paint (juce::Graphics& g)
{
    if (numFrames < 2)
        return paintPlainKnob (g);

    // Both ends of the range have a frame of their own: of five frames, position 0.3 gives 1.2 and
    // so frame 1, and 1.0 gives frame 4.
    const int frame = juce::roundToInt ((float) (numFrames - 1) * getPosition());
    // The ratio covers both sides together, in whole pixels: 0.1 of a width of 50 takes 2 from
    // each edge.
    const auto area = getLocalBounds().reduced ((int) (marginRatio * 0.5f * (float) getWidth()));
    setOpacity (g);
    drawScaled (g, *this, stripImage, { 0, frameHeight * frame, frameWidth, frameHeight }, area.toFloat());
}

/** Stands in for a strip that couldn't be read. */
void FilmstripSlider::paintPlainKnob (juce::Graphics& g)
{
    const auto colour = [this] (int id)
    {
        // Disabled colours keep their alpha and are darkened instead, 255 to 182.
        const auto c = getLookAndFeel().findColour (id);
        const auto darken = [] (juce::uint8 part) { return (juce::uint8) ((float) part * 0.71428573f); };
        return isEnabled()
                 ? c
                 : juce::Colour (darken (c.getRed()), darken (c.getGreen()), darken (c.getBlue()), c.getAlpha());
    };

    const float width = (float) getWidth(), height = (float) getHeight();
    const float radius = (float) juce::jmin (getWidth() / 2, getHeight() / 2) - 2.0f;

    g.setColour (colour (rotarySliderOutlineColourId));
    g.fillRoundedRectangle (0.15f * width, 0.15f * width, 0.7f * width, height - 0.3f * width, 0.1f * height);
    g.setColour (colour (rotarySliderFillColourId));
    g.fillEllipse (0.16f * width, 0.16f * width, 0.68f * width, 0.68f * width);

    juce::Path pointer;
    pointer.addLineSegment ({ 0.0f, 0.0f, 0.0f, -0.84f * radius }, 0.1008f * radius);
    g.setColour (isEnabled() ? juce::Colours::white : colour (trackColourId));
    // The pointer starts at the origin and points up, so it has to be turned before it is moved to
    // the centre. It goes from -2.14 to 2.14 radians and is upright at position 0.5.
    g.fillPath (
        pointer,
        juce::AffineTransform::rotation (getPosition() * 4.28f - 2.14f).translated (width * 0.5f, height * 0.5f));
}

} // namespace sorrelton
