/*
 * Lays the rulers, the reference line and the read-outs over the plot and keeps them in step with
 * the pointer. A change of range, scale or size ends in resized(), which hands one shared geometry
 * to the plot and, through updateRulers(), to the overlays. Each update() first turns the pointer
 * into plot options and lets the plot move on. Only then are rulers and tooltips brought up to
 * date, since they read the magnifier and the crosshair from the plot's new scene.
 */
#include "lumen/plot/Display.h"
#include "qelt/core/NumberText.h"

namespace qelt::lumen
{

FrequencyMagnitudeDisplay::FrequencyMagnitudeDisplay (bool useOpenGl) : plot (useOpenGl)
{
    // The component itself lets clicks pass, while its children could still take them.
    setInterceptsMouseClicks (false, true);
    plot.setInterceptsMouseClicks (false, true);
    addAndMakeVisible (plot);

    for (auto* part : std::initializer_list<Component*> { &frequencyRuler, &levelRuler, &referenceLine })
        plot.addAndMakeVisible (part);

    for (auto* tooltip : std::initializer_list<Component*> { &startTooltip, &endTooltip, &lineTooltip, &valuesTooltip })
    {
        tooltip->setAlwaysOnTop (true);
        plot.addChildComponent (tooltip);
    }
}

void FrequencyMagnitudeDisplay::setRange (float minLevel, float maxLevel, float minFrequency, float maxFrequency,
                                          float nyquistFrequency)
{
    // Size and scale are carried over, as only the range is new. The values have to stay in the
    // order of the fields of PlotGeometry.
    geometry = { minLevel, maxLevel, minFrequency, maxFrequency, geometry.width, geometry.height, geometry.scale };
    frequencyRuler.nyquistFrequency = nyquistFrequency;
    // The size has not changed, so JUCE would not call this by itself.
    resized();
}

void FrequencyMagnitudeDisplay::setScale (float scale)
{
    geometry.scale = scale;
    resized();
}

void FrequencyMagnitudeDisplay::resized()
{
    geometry.width = getWidth();
    geometry.height = getHeight();
    plot.setGeometry (geometry);
    frequencyRuler.setBounds (0, getHeight() - geometry.pixels (34), getWidth(), geometry.pixels (26));
    levelRuler.setBounds (geometry.pixels (4), 0, geometry.pixels (52), getHeight());
    referenceLine.setBounds (getLocalBounds());
    updateRulers();
}

void FrequencyMagnitudeDisplay::update (double seconds)
{
    // The pointer's initial position (-1, -1) lies outside, so no crosshair shows until the owner
    // sets a real one.
    const bool inside = getLocalBounds().contains (pointer.position);
    plot.options.pointer = pointer.position;
    plot.options.crosshair = inside && pointer.inspecting;
    plot.options.magnify = inside && pointer.magnifying;
    // The harmonic marks give way while the reference line is hovered or dragged.
    plot.options.harmonics = showsHarmonics && ! referenceLine.getHovered().any() && ! referenceLine.getPressed().any();
    plot.update (seconds);

    updateRulers();
    updateValuesTooltip();
    updateLineTooltips();
}

void FrequencyMagnitudeDisplay::updateRulers()
{
    const auto magnifier = plot.getScene().state.magnifier;
    const auto point = getPointAtPointer();
    const auto ifMarked = [this] (float value)
    {
        return plot.options.crosshair ? std::optional (value) : std::nullopt;
    };

    frequencyRuler.show (geometry, magnifier, ifMarked (point.frequency));
    // The magnifier is centred on an x and acts on the frequency axis, so the level ruler gets an
    // empty one.
    levelRuler.show (geometry, {}, ifMarked (point.level));
    referenceLine.setView (geometry, magnifier);
}

juce::String FrequencyMagnitudeDisplay::getNoteText (float frequency) const
{
    return a4Frequency ? getNoteName (frequency, *a4Frequency) : juce::String();
}

void FrequencyMagnitudeDisplay::updateValuesTooltip()
{
    // While the reference line is dragged its own tooltips take over.
    valuesTooltip.setVisible (plot.options.crosshair && ! referenceLine.getPressed().any());

    if (! valuesTooltip.isVisible())
        return;

    const auto point = getPointAtPointer();
    const auto x = float (pointer.position.x);
    LocalTooltip::Content content { getNoteText (point.frequency), getFrequencyText (point.frequency),
                                    getLevelText (point.level), {} };

    // The plot takes x in pixels, the spectrum colour as a part of the width from 0 to 1. The
    // crosshair needs the pointer inside, so the width is above 0 here.
    for (size_t i = 0; i < numCurves; ++i)
        if (const auto& curve = plot.options.curves[i]; curve.shown)
            content.curveLevels.emplace_back (plot.getValueTextAt (i, x),
                                              getSpectrumColourAt (curve.colour, x / float (getWidth())));

    valuesTooltip.show (std::move (content), pointer.position, geometry);
    // The fourth power holds the read-out back until the crosshair has nearly faded in: at a
    // crosshair of 0.5 its alpha is only about 0.06.
    valuesTooltip.setAlpha (std::pow (plot.getScene().state.crosshair, 4.0f));
}

void FrequencyMagnitudeDisplay::updateLineTooltips()
{
    using enum RefLineTooltip::Row::Kind;
    static constexpr double stepSeconds = 0.01;

    const auto pressed = referenceLine.getPressed();
    const bool active = pressed.any() && referenceLine.isPresent();
    // Has to run before the early return, so that the fade also falls while nothing is pressed and
    // the next press can fade in again.
    lineTooltipFade.advance (active, stepSeconds, Smoother::getRate (0.01));

    if (! active)
    {
        for (auto* tooltip : { &startTooltip, &endTooltip, &lineTooltip })
            tooltip->setVisible (false);

        return;
    }

    const auto start = referenceLine.getStart(), end = referenceLine.getEnd();
    const auto pixels = referenceLine.getPixels();
    const double octaves = referenceLine.getOctaves(), ratio = std::exp2 (octaves), rise = end.level - start.level;
    // On a nearly vertical line the octaves approach 0 and the division below would give a
    // meaningless slope. Otherwise a rise of -12 dB over 2 octaves reads -6.0 dB/Oct.
    const bool hasSlope = std::abs (pixels.getEndX() - pixels.getStartX()) > 2.0f;

    for (const auto& [tooltip, title, point]
         : { std::tuple (&startTooltip, "Start", start), std::tuple (&endTooltip, "End", end) })
        tooltip->show ({ { heading, title }, { note, getNoteText (point.frequency) },
                         { value, getFrequencyText (point.frequency) },
                         { value, getLevelText (point.level) } }, pixels, geometry);

    lineTooltip.show ({ { heading, "Freq Interval" },
                        { value, formatNumber (octaves, 2) + " Octaves" },
                        { value, getFrequencyText (end.frequency - start.frequency) },
                        { value, "Ratio " + formatNumber (ratio, ratio < 1000.0 ? 3 : 1) },
                        { value, getIntervalName (octaves) },
                        { heading, "Gain Diff" },
                        { value, getLevelText (rise) },
                        { value, hasSlope ? formatNumber (rise / octaves, 1) + " dB/Oct" : "" } }, pixels, geometry);

    // Where they would cover each other, those that tell of the dragged part stay.
    const auto overlap = [] (const Component& a, const Component& b)
    {
        return a.getBounds().intersects (b.getBounds());
    };
    const bool endsOverlap = overlap (startTooltip, endTooltip);
    const bool allFit = ! endsOverlap && ! overlap (startTooltip, lineTooltip) && ! overlap (endTooltip, lineTooltip);

    // If not all three fit, a dragged end keeps its tooltip, the other end keeps its own unless
    // the two overlap, and the line's is hidden. If neither end is pressed, only the line's
    // remains.
    startTooltip.setVisible (allFit || pressed.start || (pressed.end && ! endsOverlap));
    endTooltip.setVisible (allFit || pressed.end || (pressed.start && ! endsOverlap));
    lineTooltip.setVisible (allFit || ! (pressed.start || pressed.end));

    for (auto* tooltip : { &startTooltip, &endTooltip, &lineTooltip })
        tooltip->setAlpha (lineTooltipFade.getValue());
}

} // namespace qelt::lumen
