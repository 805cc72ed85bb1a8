/*
 * Draws a needle meter for gain reduction and turns mouse input on it into callbacks. The scale
 * and the needles each hold their own range, sweep and margins, so both must be given the same
 * ones, or the needles point beside the marks. A gain goes through setGainDb into paths that are
 * kept per channel, and paint only fills them; the owner calls updatePeaks once a frame to let the
 * peaks fall. Showing the total gain moves the scale, not the needles. The mouse layer changes no
 * range itself: it reports a step and waits for setSelectedIndex.
 */
#include "kelvor/meters/Meter.h"
#include "common/HostGesture.h"
#include "kelvor/lookandfeel/Shading.h"
#include "qelt/core/NumberText.h"

namespace qelt::kelvor
{

using juce::degreesToRadians;
using Transform = juce::AffineTransform;

// The two gains must differ, because getAngleOf divides by their span.
void DialView::setRange (float minimumDb, float maximumDb)
{
    rangeDb = maximumDb - minimumDb;
    // Called by hand although the size stays the same: GRMeterVU rebuilds its needle and arc paths
    // there, and would otherwise go on showing them for the old range.
    resized();
    repaint();
}

void DialView::setSweep (float degrees, bool fromRight)
{
    sweepDegrees = degrees;
    startsAtRight = fromRight;
    resized();
    repaint();
}

void DialView::setMargins (juce::BorderSize<int> newMargins)
{
    margins = newMargins;
    resized();
    repaint();
}

// Half the range lies at twelve o'clock. With a sweep of 120 degrees, a range of 6 dB and the
// start at the right, 0 dB gives 60, 3 dB gives 0 and 6 dB gives -60. Nothing is limited here, so
// values outside the range land beyond the ends of the dial.
float DialView::getAngleOf (float reductionDb) const
{
    const float angle = sweepDegrees * (0.5f - reductionDb / rangeDb);
    return startsAtRight ? angle : -angle;
}

Area DialView::getDialArea() const
{
    // The width alone sets the size of the dial; the height is made equal to it, so the pivot is
    // the centre of the square. A taller component therefore does not get a larger dial.
    const auto inner = getInnerArea().expanded (scaled (11), 0);
    return inner.translated (0, scaled (38)).withHeight (inner.getWidth()).toFloat();
}

//==============================================================================
static constexpr float lastMarkDegrees = 85;

/** The dots from one number to the next, each as the digit of its diameter. */
struct Graduation
{
    float rangeDb, numberStepDb;
    std::string_view dots;
};

// The dots divide the step evenly, and the first lies on the number itself. For a range of 6, "43"
// puts a dot of 4 on each whole decibel and one of 3 half way to the next. A new range needs a row
// here to get marks.
static constexpr Graduation graduations[]
{
    { 2, 0.5f, "42" },  { 3, 0.5f, "42" },  { 4, 1, "43" },     { 6, 1, "43" },         { 8, 2, "4242" },
    { 9, 3, "444" },    { 12, 2, "42" },    { 18, 3, "422" },   { 24, 6, "424242" },    { 32, 8, "42224222" }
};

void GRMeterScaleVU::setTexts (const Texts& newTexts)
{
    texts = newTexts;
    repaint();
}

void GRMeterScaleVU::setMode (bool shouldShowTotalGain, double gainWithoutReductionDb)
{
    if (std::exchange (showsTotalGain, shouldShowTotalGain) != shouldShowTotalGain)
        repaint();

    // With 4 dB of gain the offset is 4, so the mark for a loss of -4 dB slides to where 0 dB of
    // reduction lies. A needle at rest then points to 4.
    targetOffsetDb = showsTotalGain ? gainWithoutReductionDb : 0.0;

    // Starting a running timer anew would hold it up for as long as that gain moves.
    if (offsetDb != targetOffsetDb && ! isTimerRunning())
        startTimer (30);
}

// Covers an eighth of what is left on each tick, so a jump of 8 dB begins with 1 dB. The target is
// read anew each time and may move meanwhile. The last hundredth is skipped by setting the offset
// to the target exactly, which setMode relies on when it compares the two.
void GRMeterScaleVU::timerCallback()
{
    if (const double distance = targetOffsetDb - offsetDb; std::abs (distance) >= 0.01)
    {
        offsetDb += distance / 8;
    }
    else
    {
        offsetDb = targetOffsetDb;
        stopTimer();
    }

    repaint();
}

void GRMeterScaleVU::paint (juce::Graphics& g)
{
    const auto inner = getInnerArea();
    const int middle = inner.getCentreX(), top = inner.getY(), margin = int (4 * scale);

    g.setFont (getSemiBoldFont (17 * scale));
    g.setColour (scaleColour.brighter (0.3f));
    g.drawSingleLineText (showsTotalGain ? texts.totalGainTitle : texts.reductionTitle, middle, top + int (29 * scale),
                          juce::Justification::horizontallyCentred);
    g.setColour (scaleColour.withAlpha (juce::uint8 (0x4c)));
    g.drawSingleLineText (texts.unit, middle, top + int (96 * scale), juce::Justification::horizontallyCentred);

    // The window cuts off the arc, dots and numbers that follow. Title and unit are drawn before
    // it and stay whole.
    juce::Path window;
    window.addRoundedRectangle (inner.reduced (margin).translated (0, scaled (9)), 70 * scale);
    g.reduceClipRegion (window);

    // The gradient reaches from the top edge to the bottom edge, so marks vanish over the last
    // tenth of the height.
    const auto fading = radialGradient ({ float (middle), float (top) }, { float (middle), float (inner.getBottom()) },
                                        { { 0, scaleColour }, { 0.9, scaleColour },
                                          { 1, scaleColour.withAlpha (0.0f) } });
    // The sliding scale has marks beyond the dial, so its arc goes 20 degrees further on each
    // side: to 80 instead of 60 for a sweep of 120.
    const float arcEnd = degreesToRadians (getSweep() / 2 + (showsTotalGain ? 20 : 0));
    juce::Path arc;
    arc.addPieSegment (getDialArea().reduced (25 * scale), -arcEnd, arcEnd, 0.992f);
    g.setGradientFill (fading);
    g.fillPath (arc);

    // Shrinking dots point from zero to the pivot.
    g.setColour (scaleColour.withMultipliedAlpha (0.4f));

    for (float i = 0; i < 6; ++i)
        drawDot (g, 0, 3.5f - 0.5f * i, 0.39f - 0.02f * i);

    drawMarks (g, fading);
}

void GRMeterScaleVU::drawMarks (juce::Graphics& g, const juce::ColourGradient& fading) const
{
    // An exact comparison of floats works because the ranges in the table are whole numbers. For a
    // range without a row, only the marks are left out.
    const auto* graduation = std::ranges::find (graduations, getRange(), &Graduation::rangeDb);

    if (graduation == std::end (graduations))
        return;

    // The scale of the total gain has no ends: it is drawn half a range beyond each side of the dial.
    const float from = showsTotalGain ? float (-offsetDb) - getRange() / 2 : 0.0f;
    const float to = showsTotalGain ? from + 2 * getRange() : getRange();
    const float step = graduation->numberStepDb;

    // Starts on a multiple of the step, so the numbers keep their round values while the offset
    // slides: from -7.3 with a step of 1, the first is -8. What lies too far round is dropped by
    // drawDot and faded by drawNumber.
    for (float number = std::floor (from / step) * step; number <= to; number += step)
    {
        drawNumber (g, number);
        g.setGradientFill (fading);

        // The check against the end keeps dots from following the last number: with a range of 6
        // there is one at 6, but none at 6.5.
        for (size_t i = 0; i < graduation->dots.size(); ++i)
            if (const float position = number + step * float (i) / float (graduation->dots.size()); position <= to)
                drawDot (g, position, float (graduation->dots[i] - '0'), 0.41f);
    }
}

/** The radius is a proportion of the dial's height. */
void GRMeterScaleVU::drawDot (juce::Graphics& g, float decibels, float diameter, float radius) const
{
    const auto dial = getDialArea();

    if (const float angle = getMarkAngle (decibels); std::abs (angle) <= lastMarkDegrees)
        g.fillEllipse (Area (diameter * scale, diameter * scale).withCentre (
            dial.getCentre().getPointOnCircumference (radius * dial.getHeight(), degreesToRadians (angle))));
}

void GRMeterScaleVU::drawNumber (juce::Graphics& g, float decibels) const
{
    // Opaque up to 65 degrees from the top, half transparent at 70 and gone at 75, so numbers fade
    // in and out as the scale slides instead of popping up.
    const float angle = getMarkAngle (decibels), alpha = juce::jmin (1.0f, (75 - std::abs (angle)) / 10);

    if (alpha <= 0)
        return;

    const auto dial = getDialArea();
    const auto box = juce::Rectangle (scaled (28), scaled (18));
    // Zero is treated apart, since negating it would give a negative zero. A loss is shown as a
    // negative total gain.
    const float number = decibels == 0 ? 0.0f : showsTotalGain ? -decibels : decibels;

    const juce::Graphics::ScopedSaveState state (g);
    // Read from left to right: the middle of the box goes to the origin, then up to its radius
    // outside the dots, round by the angle, and finally to the pivot. Turning before the last step
    // is what makes the pivot the centre of rotation.
    g.addTransform (Transform::translation (-box.toFloat().getCentre()).translated (0, -0.455f * dial.getHeight())
                        .rotated (degreesToRadians (angle)).translated (dial.getCentre()));
    g.setColour (scaleColour.withMultipliedAlpha (alpha));
    g.setFont (getSemiBoldFont (float (box.getHeight())));
    g.drawFittedText (formatNumber (number, number == std::trunc (number) ? 0 : 1), box, juce::Justification::centred,
                      1, 0.5f);
}

//==============================================================================
void GRMeterVU::setChannelVisible (int channel, bool shouldBeVisible)
{
    channels[size_t (channel)].isVisible = shouldBeVisible;
    repaint();
}

void GRMeterVU::setGainDb (float gain, int channel)
{
    // The sum is the difference between the new and the stored reduction, as their signs are
    // opposite. Changes up to 0.01 dB are not stored, which saves rebuilding the paths; slow drift
    // still gets through, because it is measured from the last stored value.
    if (auto& reductionDb = channels[size_t (channel)].reductionDb; std::abs (gain + reductionDb) > 0.01f)
    {
        reductionDb = -gain;
        updateGeometry (channel);
    }

    if (channel > 0)
        return;

    // Inside the range the count stands at its limit, so the first gain outside reports at once.
    // It then starts from 0, and 25 more gains pass before the next report.
    if (channels[0].reductionDb <= getRange())
    {
        overRangeCount = overRangeRepeatFrames;
    }
    else if (overRangeCount++ >= overRangeRepeatFrames)
    {
        overRangeCount = 0;
        juce::NullCheckedInvocation::invoke (onRangeExceeded);
    }
}

// A peak stays for 80 calls and then falls to the present reduction. From 6 dB down to a steady 3
// dB that takes another 40 calls, at 0.075 dB each. Reaching the reduction, or a higher one,
// starts the hold again.
void GRMeterVU::updatePeaks()
{
    constexpr int holdFrames = 80;
    constexpr float fallDbPerFrame = 0.075f;

    for (int i = 0; i < maxChannels; ++i)
    {
        auto& channel = channels[size_t (i)];
        const float before = channel.peakDb;

        if (channel.reductionDb >= channel.peakDb)
        {
            channel.peakDb = channel.reductionDb;
            channel.peakHoldCount = 0;
        }
        else if (channel.peakDb > 0 && ++channel.peakHoldCount > holdFrames)
        {
            channel.peakDb = juce::jmax (channel.reductionDb, channel.peakDb - fallDbPerFrame);
        }

        if (channel.peakDb != before)
            updateGeometry (i);
    }
}

// Limited at the end of the range only: a gain above 0 dB moves the needle past the start of the
// dial.
float GRMeterVU::getNeedleAngle (int channel) const
{
    return getAngleOf (juce::jmin (channels[size_t (channel)].reductionDb, getRange()));
}

float GRMeterVU::getPeakAngle (int channel) const
{
    return getAngleOf (juce::jmin (channels[size_t (channel)].peakDb, getRange()));
}

// Hidden channels are kept up to date as well, so setChannelVisible needs no more than a repaint.
void GRMeterVU::resized()
{
    for (int i = 0; i < maxChannels; ++i)
        updateGeometry (i);
}

juce::Path GRMeterVU::makeNeedle (int channel, float baseHalfWidth, float shoulderHalfWidth) const
{
    // Each needle is 9 pixels shorter than the one before it, at every scale.
    const auto area = getNeedleArea();
    // Divided by the scale because the transform below multiplies by it again. The needle is built
    // pointing up from the origin, so the tip is negative.
    const float tip = (9 * float (channel) - area.getHeight() / 2) / scale;

    juce::Path path;
    path.startNewSubPath (-baseHalfWidth, -10);
    path.lineTo (-shoulderHalfWidth, tip + 8);
    path.lineTo (0, tip);
    path.lineTo (shoulderHalfWidth, tip + 8);
    path.lineTo (baseHalfWidth, -10);
    path.lineTo (0, -10.4f);
    path.closeSubPath();
    path.applyTransform (Transform::scale (scale).rotated (degreesToRadians (getNeedleAngle (channel)))
                             .translated (area.getCentre()));
    return path;
}

void GRMeterVU::updateGeometry (int index)
{
    auto& channel = channels[size_t (index)];
    const auto repaintShapes = [&]
    {
        repaint (channel.needle.getBounds().getUnion (channel.peakArc.getBounds()).getSmallestIntegerContainer());
    };

    // Marks the area of the old shapes, and the call at the end that of the new ones; without the
    // first, traces of the old needle would remain. The highlight needs no area of its own, as it
    // is narrower than the needle and ends at the same tip.
    repaintShapes();
    channel.needle = makeNeedle (index, 2, 1.4f);
    channel.highlight = makeNeedle (index, 0.8f, 0.28f);
    channel.peakArc.clear();
    // Each channel's arc lies further in than the one before, so they do not cover each other.
    channel.peakArc.addPieSegment (getNeedleArea().reduced ((6.3f * float (index) + 7.5f) * scale),
                                   degreesToRadians (getAngleOf (0)), degreesToRadians (getPeakAngle (index)), 0.97f);
    repaintShapes();
}

void GRMeterVU::paint (juce::Graphics& g)
{
    const auto area = getNeedleArea();
    const auto forEachVisible = [this] (auto&& draw)
    {
        for (size_t i = 0; i < channels.size(); ++i)
            if (channels[i].isVisible)
                draw (channels[i], meterColour.withMultipliedBrightness (i % 2 == 0 ? 1.0f : 0.65f));
    };

    // All arcs come first, so that none covers the needle of another channel.
    forEachVisible ([&] (const Channel& channel, juce::Colour colour)
    {
        g.setColour (colour.withAlpha (juce::uint8 (0x66)));
        g.fillPath (channel.peakArc);
    });

    // The needles come out of the dark around their pivot, and are brightest at their tips.
    forEachVisible ([&] (const Channel& channel, juce::Colour needleColour)
    {
        for (const auto& [path, colour] : { std::pair (&channel.needle, needleColour),
                                            { &channel.highlight, needleColour.brighter (0.3f) } })
        {
            const auto tipColour = colour.withMultipliedBrightness (2);
            // The radius is half the diagonal of the needle's square, so the first needle's tip
            // lies at about 0.707 of it, just past the stop where the full brightness begins.
            g.setGradientFill (radialGradient (area.getCentre(), area.getTopLeft(),
                                               { { 0, colour.withAlpha (0.0f) },
                                                 { longNeedleFade ? 0.32 : 0.21, colour.withAlpha (0.0f) },
                                                 { 0.55, colour }, { 0.7, tipColour }, { 1, tipColour } }));
            g.fillPath (*path);
        }
    });
}

//==============================================================================
VUBackground::VUBackground (juce::Component& dialScale, juce::Component& needle) : litComponents { &dialScale, &needle }
{
    setInterceptsMouseClicks (false, false);
    setBufferedToImage (true);
    // Matches the initial bypass, and dims the two components at once. The first setBypassed
    // (false) then lights the lamp.
    setFade (1);
}

void VUBackground::setBypassed (bool shouldBeBypassed)
{
    if (std::exchange (bypassed, shouldBeBypassed) != shouldBeBypassed)
        startTimer (20);
}

void VUBackground::timerCallback()
{
    // A twelfth of the way per tick into bypass and a tenth out of it, so the lamp goes out a
    // little more slowly than it comes on. Close to the end the value is set exactly, or the
    // comparison below would not stop the timer in time.
    const float end = bypassed ? 1.0f : 0.0f, next = fade + (end - fade) / (bypassed ? 12 : 10);
    setFade (std::abs (end - next) < 0.01f ? end : next);

    if (fade == end)
        stopTimer();
}

void VUBackground::setFade (float newFade)
{
    fade = newFade;
    repaint();

    // Bypassed, the scale and needles keep a fifth of their opacity and stay readable.
    for (auto* component : litComponents)
        component->setAlpha (1 - 0.8f * fade);
}

// The points are proportions of the face, mirrored about its middle: 0.944 on the right answers to
// 0.056 on the left. The lower corners are drawn in by the same length both ways, taken from the
// width.
static juce::Path makeFaceOutline (Area face)
{
    const auto at = [face] (float x, float y) { return face.getRelativePoint (x, y); };
    const float corner = 0.0275f * face.getWidth();

    juce::Path outline;
    outline.startNewSubPath (at (0.3f, 0));
    outline.lineTo (at (0.7f, 0));
    outline.quadraticTo (at (0.92f, 0), at (0.944f, 0.3f));
    outline.lineTo (at (0.9744f, 0.68f));
    outline.quadraticTo (face.getBottomRight().translated (-corner, -corner), at (0.78f, 1));
    outline.lineTo (at (0.22f, 1));
    outline.quadraticTo (face.getBottomLeft().translated (corner, -corner), at (0.0256f, 0.68f));
    outline.lineTo (at (0.056f, 0.3f));
    outline.quadraticTo (at (0.08f, 0), at (0.3f, 0));
    outline.closeSubPath();
    return outline;
}

void VUBackground::paint (juce::Graphics& g)
{
    constexpr juce::uint32 olive = 0xff292c18, darkOlive = 0xff1b1d0d, red = 0xff440201, darkRed = 0xff280200;

    const auto face = getLocalBounds().reduced (scaled (1)).expanded (scaled (8), 0).toFloat();
    const auto outline = makeFaceOutline (face);
    const auto topLeft = face.getTopLeft(), bottomRight = face.getBottomRight();
    const auto centre = face.getCentre();
    const auto shrink = [centre] (float x, float y) { return Transform::scale (x, y, centre.x, centre.y); };

    // The transform shrinks the outline but not the gradient. The layers below go from the outside
    // in, and each leaves a rim of the one before, so their order matters.
    const auto fill = [&] (const juce::FillType& type, const Transform& transform)
    {
        g.setFillType (type);
        g.fillPath (outline, transform);
    };

    // The bezel.
    fill (linearGradient (face.getTopRight().translated (0, face.getWidth()), topLeft,
                          { { 0, withBrightness (olive, 1.6f) }, { 0.55, withBrightness (olive, 1.5f) },
                            { 0.75, withBrightness (olive, 0.7f) }, { 1, withBrightness (darkOlive, 0.6f) } }), {});
    fill (linearGradient (bottomRight, topLeft, { { 0, olive }, { 1, darkOlive } }), shrink (0.99f, 0.99f));
    fill (linearGradient (topLeft, bottomRight,
                          { { 0, juce::Colour (darkOlive).withMultipliedSaturation (0.6f) },
                            { 1, withBrightness (olive, 1.6f).withMultipliedSaturation (0.6f) } }),
          shrink (0.915f, 0.9f).translated (0, float (scaled (1))));
    // This is what remains when the lamp is out: the red layers above it become transparent as the
    // fade nears 1.
    fill (juce::Colours::black, shrink (0.915f, 0.885f));

    // The lamp.
    const auto glow = [&] (float brightness)
    {
        return linearGradient (topLeft, face.getBottomLeft(),
                               { { 0, withBrightness (darkRed, brightness).withAlpha (1 - fade) },
                                 { 1, withBrightness (red, brightness).withAlpha (1 - fade) } });
    };

    fill (glow (0.65f), shrink (0.9f, 0.87f));
    fill (radialGradient (bottomRight, centre,
                          { { 0, juce::Colour (red).withAlpha (1 - fade) }, { 0.5, 0x00440201 }, { 1, 0x00440201 } }),
          shrink (0.9f, 0.87f));
    fill (glow (0.75f), shrink (0.89f, 0.84f));
    fill (glow (1), shrink (0.875f, 0.825f));

    // The glass: fine lines, a reflection on its lower edge, and a glare.
    const auto toGlass = shrink (0.88f, 0.83f);

    {
        const juce::Graphics::ScopedSaveState state (g);
        g.reduceClipRegion (outline, toGlass);
        g.setColour (juce::Colour (0x80280200));

        for (float y = face.getY(); y < face.getBottom(); y += 3)
            g.drawHorizontalLine (int (y), face.getX(), face.getRight());
    }

    g.setGradientFill (linearGradient (topLeft, face.getTopRight(),
                                       { { 0, 0x00ffffff }, { 0.15, 0x00ccffff }, { 0.35, 0x40ccffff },
                                         { 0.65, 0x40ccffff }, { 0.85, 0x00ccffff }, { 1, 0x00ffffff } }));
    // Rounded to a whole pixel, so that the thin line stays sharp instead of spreading over two
    // rows.
    g.fillRect (face.reduced (0.245f * face.getWidth(), 0)
                    .withY (std::round (face.getBottom() - 0.072f * face.getHeight())).withHeight (1));

    const auto stretchCentre = face.getRelativePoint (0.23f, 0.15f);
    // Here the gradient itself is transformed, which flattens the round glare into a wide ellipse,
    // while the outline still cuts it off at the glass.
    fill (juce::FillType (radialGradient (face.getRelativePoint (0.23f, 0.135f), face.getTopRight(),
                                          { { 0, 0x39ffffff }, { 0.3, 0x00ffffff }, { 1, 0x00ffffff } }))
              .transformed (Transform::scale (1.9f, 0.5f, stretchCentre.x, stretchCentre.y)), toGlass);
}

//==============================================================================
void GRMeterBackground::setSelectedIndex (int index, int newNumItems)
{
    selectedIndex = index;
    numItems = newNumItems;
    repaint();
}

void GRMeterBackground::mouseDown (const juce::MouseEvent& e)
{
    // Comes before the check of the step mode, so the menu opens in every mode.
    if (e.mods.isRightButtonDown())
        return onMenuClick (e);

    if (! e.mods.isLeftButtonDown() || stepMode == StepMode::none)
        return;

    const auto titleStrip = getLocalBounds().withHeight (int (0.23f * float (getHeight())));

    // Below the title strip a click steps. Within the strip only the inner part switches the mode,
    // and a click on its margin does nothing.
    if (! titleStrip.contains (e.getPosition()))
        step (stepMode == StepMode::wrapping || e.x < getWidth() / 2 ? 1 : -1);
    else if (titleStrip.reduced (scaled (20), scaled (10)).contains (e.getPosition()))
        onModeClick();
}

void GRMeterBackground::mouseWheelMove (const juce::MouseEvent&, const juce::MouseWheelDetails& wheel)
{
    const common::HostGesture::WheelNotch notch;

    // The reversal flag undoes the system's inverted scrolling, so the same turn of the wheel
    // gives the same step. Without the check for 0, a purely sideways scroll would count as a step
    // down.
    if (isEnabled() && wheel.deltaY != 0.0f && stepMode != StepMode::none)
        step ((wheel.deltaY > 0) != wheel.isReversed ? 1 : -1);
}

void GRMeterBackground::step (int change)
{
    const int next = selectedIndex + change;

    // Past an end, the change becomes the distance to the other end: with 5 ranges and the last
    // selected, 1 turns into -4. Receivers must therefore add the step as it is, and not just take
    // its sign. In the other mode a step may lead past the ends.
    if (stepMode == StepMode::wrapping && ! juce::isPositiveAndBelow (next, numItems))
        change = (next < 0 ? numItems - 1 : 0) - selectedIndex;

    onRangeStep (change);
}

void GRMeterBackground::mouseMove (const juce::MouseEvent& e)
{
    setHint (arrowColour.isTransparent() || ! getLocalBounds().contains (e.getPosition()) ? 0
             : e.y < getHeight() / 2 ? -1 : 1);
}

void GRMeterBackground::setHint (int newHint)
{
    // Mouse moves come in quick succession, so only a change of the sign repaints.
    if (std::exchange (hint, newHint) != newHint)
        repaint();
}

void GRMeterBackground::paint (juce::Graphics& g)
{
    // A sign appears only if there is a range on its side: with the first one selected, the upper
    // half shows nothing.
    if (hint == 0 || ! juce::isPositiveAndBelow (selectedIndex + hint, numItems))
        return;

    g.setColour (arrowColour);
    g.setFont (getSemiBoldFont (float (scaled (20))));
    g.drawSingleLineText (hint < 0 ? "-" : "+", scaled (17), hint < 0 ? scaled (19) : getHeight() - scaled (11),
                          juce::Justification::right);
}

} // namespace qelt::kelvor
