/*
 * Lets a knob or bar show a parameter and be moved by mouse, wheel or typed text. Attaching a
 * parameter sets up range, steps and default, and later changes of it are shown without telling
 * the listeners. Drags snap according to the modifier keys that the mouse handlers keep, while the
 * wheel works out its target itself and reports each notch as a complete drag. The knob with level
 * arcs replaces the painting, and one style flag decides whether it draws before or after the
 * children.
 */
#include "qelt/editor/widgets/BetterSlider.h"
#include "common/HostGesture.h"
#include "common/ValueBox.h"
#include "qelt/core/NumberText.h"

namespace qelt
{

BetterSlider::BetterSlider()
{
    setRepaintsOnMouseActivity (false);
    setBufferedToImage (true);
    addChildComponent (ruler);
}

void BetterSlider::attachParameter (Parameter& p, int id)
{
    ParamManagerComponent::attachParameter (p, id);

    // The lower limit of an inverted parameter has the larger normalised value; between() puts the
    // two in order.
    const auto limits = juce::Range<float>::between (p.toNormalised (p.getLowerLimit()),
                                                     p.toNormalised (p.getUpperLimit()));
    const int numSteps = p.getNumSteps();
    ruler.setRange (limits);

    // A slider's range needs an end above its start, so empty limits leave the old range. Five
    // steps give an interval of 1 / 4, with stops at 0, 0.25, 0.5, 0.75 and 1; without steps the
    // interval is 0, which means continuous.
    if (! limits.isEmpty())
        setRange (limits.getStart(), limits.getEnd(), numSteps > 1 ? 1.0 / (numSteps - 1) : 0.0);

    showParameterValue();
    // The same number may read differently for another parameter, and setValue() renews the text
    // only if the value changes.
    updateText();
    wheelStep = p.getNormalisedInterval (true);
    setDoubleClickReturnValue (true, p.toNormalised (p.getDefault()));

    if (numSteps == 0)
        setTextBoxIsEditable (true);
}

void BetterSlider::showParameterValue()
{
    // A changed value would make JUCE close the box and drop what has been typed.
    if (auto* box = common::getOpenValueBox (*this))
    {
        // Once the typed value has been taken.
        box->onEditorHide = [safeThis = SafePointer (this)]
        {
            // The slider may be deleted before the message arrives, hence the safe pointer. If a
            // box is open again by then, the call waits once more.
            juce::MessageManager::callAsync ([safeThis]
            {
                if (safeThis != nullptr)
                    safeThis->showParameterValue();
            });
        };
    }
    else if (const auto* p = getParameter())
    {
        // Snapping depends on the modifiers held since mouseDown(), not on the drag mode passed
        // here. Without a drag the value stays as it is.
        setValue (snapValue (p->getNormalisedValue(), notDragging), juce::dontSendNotification);
    }
}

void BetterSlider::setUiScale (float newScale)
{
    if (std::exchange (uiScale, newScale) == newScale)
        return;

    ruler.setScale (newScale);
    resized();
    repaint();
}

void BetterSlider::setCap (juce::Colour colour, juce::Rectangle<float> area)
{
    capColour = colour;
    capArea = area;
    repaint();
}

void BetterSlider::setMarker (std::optional<float> proportion)
{
    if (std::exchange (markerPosition, proportion) != proportion)
        repaint();
}

//==============================================================================
double BetterSlider::getValueFromText (const juce::String& text)
{
    const auto parsed = getParameter() != nullptr ? getParameter()->parseEnteredTextNormalised (text) : std::nullopt;
    return parsed ? *parsed : getValue();
}

juce::String BetterSlider::getTextFromValue (double value)
{
    if (textFromValueFunction != nullptr)
        return textFromValueFunction (value);

    return getParameter() != nullptr ? getParameter()->getTextForNormalised (float (value)) : formatNumber (value, 2);
}

double BetterSlider::snapValue (double attemptedValue, DragMode)
{
    const auto* p = getParameter();
    // Ctrl and the right button are joined before the comparison, so holding both counts as
    // holding one.
    const bool snaps = p != nullptr && p->hasSnapPoints() && dragModifiers
                    && stepMode != (dragModifiers->isCtrlDown() || dragModifiers->isRightButtonDown());

    return snaps ? p->getNearestSnapPointNormalised (float (attemptedValue)) : attemptedValue;
}

void BetterSlider::mouseDown (const juce::MouseEvent& e)
{
    // JUCE asks at once for the value to begin with, which mustn't snap: a click alone changes nothing.
    Slider::mouseDown (e);
    dragModifiers = e.mods;
}

void BetterSlider::mouseDrag (const juce::MouseEvent& e)
{
    // Renewed before the base class asks snapValue(), so that Ctrl takes effect when pressed or
    // released in the middle of a drag.
    dragModifiers = e.mods;

    if (isEnabled())
        Slider::mouseDrag (e);
}

void BetterSlider::mouseUp (const juce::MouseEvent& e)
{
    Slider::mouseUp (e);
    dragModifiers.reset();
}

/** The first snap point beyond the present value. The direction is that of the parameter's own value. */
double BetterSlider::getNextSnapPoint (int direction) const
{
    const auto& p = *getParameter();
    const auto& points = p.getSnapPoints();
    const auto value = float (getValue());
    int index = juce::jlimit (0, int (points.size()) - 1, p.getNearestSnapPointIndex (value));

    const float rising = p.hasFlag (parameterIsInverted) ? -1.0f : 1.0f;
    // Positive if the value already lies past the nearest point in the wanted direction. With
    // points at 0, 0.5 and 1 and a value of 0.6, the nearest is 0.5: upwards this is 0.1, so the
    // index moves on to 1; downwards it is -0.1, and 0.5 itself is the target.
    const float beyondNearest = (value - p.toNormalised (points[size_t (index)])) * rising * float (direction);

    // Rounding may leave the value a hair short of the point that it stands on.
    if (beyondNearest > -1.0e-6f)
        index = juce::jlimit (0, int (points.size()) - 1, index + direction);

    return p.toNormalised (points[size_t (index)]);
}

double BetterSlider::getWheelTarget (const juce::ModifierKeys& keys, const juce::MouseWheelDetails& wheel) const
{
    constexpr double deltaOfNotch = 50.0 / 256.0;

    const auto* p = getParameter();
    const bool turnedRound = (p != nullptr && p->hasFlag (parameterIsInverted) && stepMode) != wheel.isReversed;
    const double delta = turnedRound ? -wheel.deltaY : wheel.deltaY;
    // A smooth wheel has no direction: it goes to the nearest snap point, leaves a slider with an
    // interval where it is, and otherwise moves by its delta.
    const int direction = wheel.isSmooth ? 0 : delta > 0 ? 1 : -1;

    if (stepMode != keys.isCtrlDown() && p != nullptr && p->hasSnapPoints())
        return getNextSnapPoint (direction);

    if (getInterval() > 0)
        return getValue() + direction * getInterval();

    // With a wheelStep of 0.05, a delta of 25 / 256 is half a notch and moves the value by 0.025,
    // or by 0.0025 with Shift.
    return getValue() + delta / deltaOfNotch * wheelStep * (keys.isShiftDown() && ! keys.isCtrlDown() ? 0.1 : 1.0);
}

void BetterSlider::mouseWheelMove (const juce::MouseEvent& e, const juce::MouseWheelDetails& wheel)
{
    // Over the text of a bar the slider gets each event twice: as the label's listener, and as its parent.
    const bool isRepeated = std::exchange (lastWheelTime, e.eventTime) == e.eventTime;

    // A delta of 0, as from a sideways wheel, would otherwise count as a step down.
    if (wheel.deltaY == 0.0f || isRepeated || ! isEnabled() || dragModifiers)
        return;

    // Both objects must live until setValue() returns. The listeners are called synchronously, so
    // they hear of the change between the start and the end of the drag, and while the notch
    // exists.
    const common::HostGesture::WheelNotch notch;
    const ScopedDragNotification drag (*this);
    setValue (getRange().clipValue (getWheelTarget (e.mods, wheel)), juce::sendNotificationSync);
}

//==============================================================================
void BetterSlider::resized()
{
    Slider::resized();
    ruler.setSize (getWidth(), getKnobHeight());
}

void BetterSlider::paintOverChildren (juce::Graphics& g)
{
    Slider::paint (g);
    paintMarker (g);
    paintCap (g);
}

void BetterSlider::paintCap (juce::Graphics& g) const
{
    if (capColour.isTransparent())
        return;

    const float inset = float (getTextBoxWidth()) / 3.5f;
    // For a slider and text box of 70 by 70 the inset is 20, which gives a circle 30 across at 19,
    // 20.
    const auto derived = getWidth() == 54
                           ? juce::Rectangle (15.785714f, 14.285714f, 21.428572f, 21.428572f)
                           : juce::Rectangle (-1, 0, getWidth(), getTextBoxHeight()).toFloat().reduced (inset);
    g.setColour (capColour);
    g.fillEllipse (capArea.isEmpty() ? derived : capArea);
}

void BetterSlider::paintMarker (juce::Graphics& g) const
{
    if (markerPosition)
        drawRotaryValueMarker (g, getWidth(), getKnobHeight(), *markerPosition, uiScale);
}

//==============================================================================
void RotaryVUSlider::setRingStyle (const RingStyle& newStyle)
{
    if (std::exchange (style, newStyle) != newStyle)
        repaint();
}

juce::Path RotaryVUSlider::makeArc (float from, float to) const
{
    const auto width = float (getWidth()), height = float (getKnobHeight()), diameter = juce::jmin (width, height);
    const juce::Rectangle circle (width > height ? (width + 0.5f - height) / 2 : 0.0f, 0.0f, diameter, diameter);

    juce::Path arc;

    if (from != to)
        arc.addPieSegment (circle.reduced (style.margin * getUiScale()), getKnobAngle (from), getKnobAngle (to),
                           1.0f - 0.12f * style.thickness);

    return arc;
}

void RotaryVUSlider::moveRing (juce::Range<float>& shown, juce::Range<float> wanted)
{
    if (! std::isfinite (wanted.getLength()))
        return;

    const auto old = std::exchange (shown, wanted);

    // Each end is paired with its old position. From 0.2-0.5 to 0.2-0.6 the start is skipped, and
    // only the box around the arc from 0.5 to 0.6 is repainted.
    for (const auto& [from, to] : { std::pair (old.getStart(), wanted.getStart()),
                                    std::pair (old.getEnd(), wanted.getEnd()) })
        if (from != to)
            repaint (makeArc (from, to).getBounds().getSmallestIntegerContainer());
}

void RotaryVUSlider::paint (juce::Graphics& g)
{
    if (! style.drawOverChildren)
        paintKnobAndRings (g);
}

void RotaryVUSlider::paintOverChildren (juce::Graphics& g)
{
    if (style.drawOverChildren)
        paintKnobAndRings (g);
}

void RotaryVUSlider::paintKnobAndRings (juce::Graphics& g)
{
    if (! style.sliderOnTop)
        Slider::paint (g);

    paintCap (g);
    g.setColour (style.colour);
    g.fillPath (makeArc (ring.getStart(), ring.getEnd()));
    g.setColour (style.secondColour);
    g.fillPath (makeArc (secondRing.getStart(), secondRing.getEnd()));
    // The second colour is transparent by default, and an image drawn after it would take over its
    // opacity.
    g.setOpacity (1.0f);
    paintMarker (g);

    if (style.sliderOnTop)
        Slider::paint (g);
}

} // namespace qelt
