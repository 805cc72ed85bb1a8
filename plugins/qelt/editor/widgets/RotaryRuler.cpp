/*
 * Draws the fixed marks around a rotary knob: a ring of ticks with a shadow, longer ticks at its
 * ends and at a marker value, and on request a dark arc. A free function draws the pointer of the
 * knob itself. The setters store a value and ask for a repaint when it differs; paint then takes
 * the ring from getRingArea and turns positions from 0 to 1 into angles through the style. Tick
 * widths are angles, so they grow with the ring.
 */
#include "qelt/editor/widgets/RotaryRuler.h"

namespace qelt
{

void drawRotaryValueMarker (juce::Graphics& g, int width, int height, float proportion, float shadowOffset)
{
    constexpr float inner = 0.866f, thinnestPixels = 1.2f;
    const auto diameter = float (juce::jmin (width, height));
    const juce::Rectangle circle (float (juce::jmax (0, width - height) / 2), 0.0f, diameter, diameter);

    // Without this, the probe below would have no width to divide by.
    if (circle.isEmpty())
        return;

    // On a small knob the pointer takes a wider angle, so that it stays visible.
    juce::Path probe, pointer;
    // The probe stands at twelve o'clock, where its bounding box is as wide as the segment. At a
    // diameter of 100 that is about 1.44 pixels and the factor stays 1; at 40 it is about 0.58, so
    // the factor is about 2.1 and the half angle grows from 0.048 to 0.1.
    probe.addPieSegment (circle, -0.0144f, 0.0144f, inner);
    const float halfWidth = 0.048f * juce::jmax (1.0f, thinnestPixels / probe.getBounds().getWidth());
    const float angle = getKnobAngle (proportion);
    pointer.addPieSegment (circle, angle - halfWidth, angle + halfWidth, inner);

    g.setColour (juce::Colour (0x25000000));
    g.fillPath (pointer, juce::AffineTransform::translation (shadowOffset, shadowOffset));
    g.setColour (juce::Colours::white);
    g.fillPath (pointer);
}

//==============================================================================
RotaryRuler::RotaryRuler()
{
    // The image is reused until the next repaint, so a setter that skipped its repaint would leave
    // an old picture.
    setBufferedToImage (true);
    setInterceptsMouseClicks (false, false);
}

template <typename Value>
void RotaryRuler::change (Value& member, const Value& value)
{
    // std::exchange returns the old value, so old and new are compared although the member has
    // already changed.
    if (std::exchange (member, value) != value)
        repaint();
}

void RotaryRuler::setStyle (const Style& newStyle)          { change (style, newStyle); }
void RotaryRuler::setMarkerValue (float proportion)         { change (markerValue, proportion); }
void RotaryRuler::setRange (juce::Range<float> newRange)    { change (range, newRange); }
void RotaryRuler::setScale (float newScale)                 { change (scale, newScale); }

juce::Rectangle<float> RotaryRuler::getRingArea() const
{
    auto diameter = float (juce::jmin (getWidth(), getHeight()));
    // The ring is centred across but stays at the top edge: 100 by 60 pixels give x = 40.5 / 2 =
    // 20.25.
    float x = getWidth() > getHeight() ? (float (getWidth() - getHeight()) + 0.5f) / 2 : 0.0f;

    if (style.maxDiameter > 0 && diameter > style.maxDiameter)
    {
        x += std::floor ((diameter - style.maxDiameter) / 2 + 0.5f);
        diameter = style.maxDiameter;
    }

    return juce::Rectangle (x, 0.0f, diameter, diameter).reduced (scale * style.margin);
}

void RotaryRuler::paint (juce::Graphics& g)
{
    const auto ring = getRingArea();
    const float size = ring.getWidth() / scale, tickWidth = size < 60 ? 0.0644f : size < 80 ? 0.0552f : 0.046f;
    const auto toShadow = juce::AffineTransform::translation (scale, scale);

    const auto getAngle = [this] (float at)
    {
        return juce::degreesToRadians (at * style.sweepAngle + style.startAngle);
    };

    const auto addTick = [&] (juce::Path& path, juce::Rectangle<float> circle, float at, float halfWidth, float inner)
    {
        path.addPieSegment (circle, getAngle (at) - halfWidth, getAngle (at) + halfWidth, inner);
    };

    const auto setFading = [&] (juce::Colour colour, FadeMode faintOnRight)
    {
        const auto faint = style.fadeMode == FadeMode::none ? colour : colour.withMultipliedAlpha (0.1f);
        // The argument names the mode in which this colour is faint on the right; in the opposite
        // mode it is faint on the left.
        const bool onRight = style.fadeMode == faintOnRight;
        g.setGradientFill (juce::ColourGradient::horizontal (onRight ? colour : faint, onRight ? faint : colour, ring));
    };

    juce::Path ticks, longTicks;

    // Both ends get a tick, so 48 intervals make 49 ticks. With a count of 0, jmax prevents 0 / 0
    // and one tick remains at the start.
    for (int i = 0; i <= style.tickCount; ++i)
        addTick (ticks, ring, float (i) / float (juce::jmax (1, style.tickCount)), 0.4f * tickWidth, 0.904f);

    // The shadow is strongest where the ticks are faint.
    setFading (style.shadowColour, FadeMode::toLeft);
    g.fillPath (ticks, toShadow);
    setFading (style.tickColour, FadeMode::toRight);
    g.fillPath (ticks);

    const auto addLongTick = [&] (float at)
    {
        addTick (longTicks, ring.expanded (scale / 2), at, 0.6f * tickWidth, 0.88f);
    };

    addLongTick (0.0f);
    addLongTick (1.0f);

    // In a range from 0.2 to 0.7, a marker at 0.45 stands at 0.25 / 0.5, halfway round. An empty
    // range would divide by zero.
    if (markerValue > 0 && ! range.isEmpty())
        addLongTick ((markerValue - range.getStart()) / range.getLength());

    g.setColour (style.shadowColour);
    g.fillPath (longTicks, toShadow);
    g.setColour (style.tickColour);
    g.fillPath (longTicks);

    if (style.showArc)
    {
        const float overhang = juce::degreesToRadians (5.0f);
        juce::Path arc;
        arc.addPieSegment (ring.reduced (7 * scale), getAngle (0) - overhang, getAngle (1) + overhang, 0.79f);
        g.setColour (juce::Colour (0x44000000));
        g.fillPath (arc);
    }
}

} // namespace qelt
