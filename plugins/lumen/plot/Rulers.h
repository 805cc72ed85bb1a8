#pragma once
#include "lumen/plot/PlotGeometry.h"
#include <juce_gui_basics/juce_gui_basics.h>

namespace qelt::lumen
{

/** Labels an axis of the plot, and marks the pointer's place on it. */
class Ruler : public juce::Component
{
public:
    /** Repaints if anything is new. Without a value the marker is hidden. */
    void show (const PlotGeometry&, Magnifier, std::optional<float> markerValue);

protected:
    Ruler();

    void drawLabel (juce::Graphics&, const juce::String& text, juce::Rectangle<int> area, juce::Justification,
                    juce::Colour = juce::Colour (0xffb0b0b0)) const;

    PlotGeometry geometry;
    Magnifier magnifier;
    std::optional<float> marker;
};

/** The levels, as high as the plot at its left edge. */
class VerticalRuler : public Ruler
{
public:
    void paint (juce::Graphics&) override;
};

/** The frequencies, as wide as the plot at its lower edge. */
class HorizontalRuler : public Ruler
{
public:
    /** A marker above it is darker. */
    float nyquistFrequency = 0.0f;

    void paint (juce::Graphics&) override;

private:
    void paintMarker (juce::Graphics&, float frequency) const;
};

//==============================================================================
/** The arrow that the user draws to measure an interval or a slope. It lies over the whole plot. */
class RefLineComponent : public juce::Component
{
public:
    /** Which of the line's parts the pointer is on. Both ends may be. */
    struct Parts
    {
        bool start = false, end = false, line = false;

        bool any() const        { return start || end || line; }
        bool operator== (const Parts&) const = default;
    };

    RefLineComponent();

    void setView (const PlotGeometry&, Magnifier);

    /** With equal points there is no line. */
    void setPoints (PlotPoint newStart, PlotPoint newEnd);
    PlotPoint getStart() const          { return start; }
    PlotPoint getEnd() const            { return end; }
    bool isPresent() const              { return start != end; }

    /** From the start to the end, as the magnifier shows it. */
    juce::Line<float> getPixels() const;

    double getOctaves() const           { return std::abs (std::log2 (double (end.frequency) / start.frequency)); }

    Parts findParts (juce::Point<float> position) const;
    void setHovered (Parts);
    void setPressed (Parts);
    Parts getHovered() const            { return hovered; }
    Parts getPressed() const            { return pressed; }

    /** Moves a point to the nearest slope of 3 dB or of a multiple of 6 dB per octave from a reference, or right
        above or below the reference if the slope is very steep. */
    static PlotPoint snapPoint (PlotPoint, PlotPoint reference);

    void paint (juce::Graphics&) override;

private:
    juce::Rectangle<float> getHandle (juce::Point<float> centre) const;

    PlotGeometry geometry;
    Magnifier magnifier;
    PlotPoint start { 50.0f, 0.0f }, end = start;
    Parts hovered, pressed;
};

} // namespace qelt::lumen
