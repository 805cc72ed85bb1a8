/*
 * Draws the level and frequency labels along the plot's edges, with a marker for the pointer, and
 * the arrow that measures an interval or slope. The rulers receive geometry, magnifier and marker
 * together through show() and paint from what it stored. The reference line keeps its ends as
 * frequency and level, and getPixels() converts them whenever it paints or tests for a hit, so a
 * new view moves the arrow but leaves its points alone.
 */
#include "lumen/plot/Rulers.h"
#include "qelt/core/Constants.h"
#include "qelt/core/Fonts.h"
#include "qelt/core/NumberText.h"

namespace qelt::lumen
{

static juce::Colour getMarkerColour()
{
    return colourLightBlue.withMultipliedSaturation (0.5f).withMultipliedBrightness (0.3f);
}

Ruler::Ruler()
{
    // The labels are kept as an image until repaint() discards it, so the early return in show()
    // saves drawing the text again.
    setBufferedToImage (true);
    setInterceptsMouseClicks (false, false);
}

void Ruler::show (const PlotGeometry& newGeometry, Magnifier newMagnifier, std::optional<float> markerValue)
{
    if (newGeometry == geometry && newMagnifier == magnifier && markerValue == marker)
        return;

    geometry = newGeometry;
    magnifier = newMagnifier;
    marker = markerValue;
    repaint();
}

void Ruler::drawLabel (juce::Graphics& g, const juce::String& text, juce::Rectangle<int> area,
                       juce::Justification justification, juce::Colour colour) const
{
    g.setFont (getSemiBoldFont (15.0f * geometry.scale));
    g.setColour (colour);
    g.drawFittedText (text, area, justification, 1);
}

void VerticalRuler::paint (juce::Graphics& g)
{
    const float s = geometry.scale;
    const int highest = int (std::floor (geometry.maxLevel / 10.0f));
    // Labels start one step below the highest ten. Adding 1 to an odd count, or to 4, brings in
    // the lowest ten as well. From 0 to -90 the count goes from 9 to 10 and the labels are -10 to
    // -90; from 0 to -100 it stays 10 and -100 has no label.
    int numTens = highest - int (std::ceil (geometry.minLevel / 10.0f));
    numTens += numTens % 2 != 0 || numTens == 4 ? 1 : 0;

    const auto getRow = [&] (float level, int x, float width)
    {
        return juce::Rectangle (x, int (geometry.yOfLevel (level)) - geometry.pixels (10), geometry.pixels (width),
                                geometry.pixels (20));
    };

    for (int i = 1; i < numTens; ++i)
    {
        const int level = 10 * (highest - i);
        drawLabel (g, juce::String (level), getRow (float (level), geometry.pixels (8), 26),
                   juce::Justification::centredRight);
    }

    if (! marker)
        return;

    const float y = geometry.yOfLevel (*marker), tip = float (geometry.pixels (48));
    juce::Path shape;
    shape.addRoundedRectangle (6.0f * s, y - float (geometry.pixels (10)), 42.0f * s, 20.0f * s, 2.0f * s);
    shape.addTriangle (tip, y - 5.0f * s, tip + 5.0f * s, y, tip, y + 5.0f * s);
    g.setColour (getMarkerColour());
    g.fillPath (shape);
    drawLabel (g, formatNumber (*marker, 1), getRow (*marker, int (16.0f * s) - geometry.pixels (17), 44),
               juce::Justification::centredRight, colourWhite);
}

void HorizontalRuler::paint (juce::Graphics& g)
{
    for (int decade = 10; float (decade) <= geometry.maxFrequency; decade *= 10)
    {
        // Gives 10, 20, 50, 100 and so on. The loop tests only the decade, so its multiples can
        // exceed the highest frequency; the test of x drops labels too near or past either side.
        for (const int frequency : { decade, 2 * decade, 5 * decade })
        {
            const float x = magnifier.apply (geometry.xOfFrequency (float (frequency)));

            if (x > float (geometry.pixels (40)) && x < float (geometry.width - geometry.pixels (15)))
                drawLabel (g, frequency < 1000 ? juce::String (frequency) : juce::String (frequency / 1000) + "k",
                           { juce::roundToInt (x) - geometry.pixels (20), geometry.pixels (4), geometry.pixels (40),
                             geometry.pixels (20) },
                           juce::Justification::centred);
        }
    }

    if (marker)
        paintMarker (g, *marker);
}

void HorizontalRuler::paintMarker (juce::Graphics& g, float frequency) const
{
    // The box reaches 23 to each side of x, so the minimum of 34 keeps it 11 clear of the left
    // edge, all times the scale.
    const float s = geometry.scale, x = std::max (geometry.xOfFrequency (frequency), 34.0f * s);
    const bool isDc = frequency <= 4.4f;
    juce::Path arrow;

    // The arrow points left for DC, otherwise up.
    if (isDc)
        arrow.addTriangle (x - 20.0f * s, 7.0f * s, x - 25.0f * s, 12.0f * s, x - 20.0f * s, 17.0f * s);
    else
        arrow.addTriangle (x, 0.0f, x - 5.0f * s, 5.0f * s, x + 5.0f * s, 5.0f * s);

    g.setColour (getMarkerColour());
    g.fillRoundedRectangle (x - 23.0f * s, 4.0f * s, 46.0f * s, 20.0f * s, 2.0f * s);
    g.fillPath (arrow);

    const auto text = isDc ? "DC"
                    : frequency < 1000.0f ? formatNumber (frequency, 1)
                                          : formatNumber (frequency / 1000.0f, magnifier.zoom > 0.5f ? 2 : 1) + " k";

    // The Nyquist frequency starts at 0, so until it is set a marker at any positive frequency has
    // grey text.
    drawLabel (g, text,
               { int (x) - geometry.pixels (20), geometry.pixels (3), geometry.pixels (40), geometry.pixels (22) },
               juce::Justification::centred, frequency > nyquistFrequency ? juce::Colour (0xff737373) : colourWhite);
}

//==============================================================================
RefLineComponent::RefLineComponent()
{
    setInterceptsMouseClicks (false, false);
}

void RefLineComponent::setView (const PlotGeometry& newGeometry, Magnifier newMagnifier)
{
    // Compare before the members are overwritten. They are stored even without a line, so that one
    // set later appears in the current view.
    if (isPresent() && (newGeometry != geometry || newMagnifier != magnifier))
        repaint();

    geometry = newGeometry;
    magnifier = newMagnifier;
}

void RefLineComponent::setPoints (PlotPoint newStart, PlotPoint newEnd)
{
    start = newStart;
    end = newEnd;
    repaint();
}

void RefLineComponent::setHovered (Parts parts)
{
    if (std::exchange (hovered, parts) != parts)
        repaint();
}

void RefLineComponent::setPressed (Parts parts)
{
    if (std::exchange (pressed, parts) != parts)
        repaint();
}

juce::Line<float> RefLineComponent::getPixels() const
{
    const auto a = geometry.getPosition (start), b = geometry.getPosition (end);
    return { a.withX (magnifier.apply (a.x)), b.withX (magnifier.apply (b.x)) };
}

juce::Rectangle<float> RefLineComponent::getHandle (juce::Point<float> centre) const
{
    return juce::Rectangle (12.0f * geometry.scale, 12.0f * geometry.scale).withCentre (centre);
}

RefLineComponent::Parts RefLineComponent::findParts (juce::Point<float> position) const
{
    if (! isPresent())
        return {};

    const auto line = getPixels();
    juce::Point<float> nearest;

    // A handle's corner is 6 * sqrt (2), about 8.5, from its end and so within the 10 allowed
    // around the line. A hit on an end therefore sets `line` too, and paint() has to rule out both
    // ends before it highlights the shaft.
    return { getHandle (line.getStart()).contains (position), getHandle (line.getEnd()).contains (position),
             line.getDistanceFromPoint (position, nearest) < 10.0f * geometry.scale };
}

PlotPoint RefLineComponent::snapPoint (PlotPoint point, PlotPoint reference)
{
    // Octaves are unsigned, so the sign of the rise alone decides between up and down. From 1000
    // Hz at 0 dB to 4000 Hz at -21 dB there are 2 octaves and the step is 6: -21 / 2 / 6 = -1.75
    // rounds to -2, which gives -2 * 6 * 2 = -24 dB.
    const float octaves = std::abs (std::log2 (point.frequency / reference.frequency));
    const float rise = point.level - reference.level;
    const float step = std::abs (rise) > 3.0f * octaves ? 6.0f : 3.0f;

    // Equal frequencies must leave here, before the division below. A steep line has a step of 6,
    // so the limit is 183 dB per octave.
    if (octaves == 0.0f || std::abs (rise) > (step / 2.0f + 180.0f) * octaves)
        return { reference.frequency, point.level };

    return { point.frequency, reference.level + std::round (rise / octaves / step) * step * octaves };
}

void RefLineComponent::paint (juce::Graphics& g)
{
    if (! isPresent())
        return;

    const float s = geometry.scale;
    const auto line = getPixels();
    const bool startActive = hovered.start || pressed.start, endActive = hovered.end || pressed.end;
    const bool lineActive = hovered.any() || pressed.any();
    juce::Path arrow, highlight;
    arrow.addArrow (line, 1.3f * s, 5.0f * s, 12.0f * s);

    if (lineActive && ! startActive && ! endActive)
        highlight.addLineSegment (line, 5.0f * s);

    g.setColour (juce::Colour (lineActive ? 0xffe0e0ee : 0xff909099));
    g.fillPath (arrow);

    for (const auto& [centre, active]
         : { std::pair (line.getStart(), startActive), std::pair (line.getEnd(), endActive) })
    {
        g.fillEllipse (getHandle (centre).reduced (3.0f * s));

        if (active)
            highlight.addEllipse (getHandle (centre));
    }

    g.setColour (juce::Colour (0x40e0e0ee));
    g.fillPath (highlight);

    if (lineActive)
    {
        // The arrow is this rectangle's diagonal, so the sides show its spans in frequency and
        // level.
        g.setColour (juce::Colour (0x20e0e0ee));
        g.drawRect (juce::Rectangle (line.getStart(), line.getEnd()), s);
    }
}

} // namespace qelt::lumen
