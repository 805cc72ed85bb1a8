#pragma once
#include <juce_graphics/juce_graphics.h>
#include <span>

/** Fills and shapes that Kelvor's knobs, keys, panels and meter are made of. */
namespace qelt::kelvor
{

using Area = juce::Rectangle<float>;
using Point = juce::Point<float>;

struct GradientStop
{
    GradientStop (double at, juce::Colour c) : position (at), colour (c) {}
    GradientStop (double at, juce::uint32 argb) : position (at), colour (argb) {}

    double position;
    juce::Colour colour;
};

inline juce::Colour withBrightness (juce::uint32 argb, float factor)
{
    return juce::Colour (argb).withMultipliedBrightness (factor);
}

/** The first stop stands at 0 and the last at 1. */
inline juce::ColourGradient linearGradient (Point from, Point to, std::initializer_list<GradientStop> stops)
{
    juce::ColourGradient gradient (stops.begin()->colour, from, std::prev (stops.end())->colour, to, false);

    for (const auto& stop : std::span (stops).subspan (1, stops.size() - 2))
        gradient.addColour (juce::jmin (1.0, stop.position), stop.colour);

    return gradient;
}

inline juce::ColourGradient radialGradient (Point centre, Point edge, std::initializer_list<GradientStop> stops)
{
    auto gradient = linearGradient (centre, edge, stops);
    gradient.isRadial = true;
    return gradient;
}

/** The band between two rounded rectangles. */
inline juce::Path makeFrame (Area outer, float outerCorner, Area inner, float innerCorner)
{
    juce::Path frame;
    frame.setUsingNonZeroWinding (false);
    frame.addRoundedRectangle (outer, outerCorner);
    frame.addRoundedRectangle (inner, innerCorner);
    return frame;
}

/** Darkens the side of a frame that lies in the triangle. */
inline void shadeFrame (juce::Graphics& g, const juce::Path& frame, juce::uint32 argb, Point a, Point b, Point c)
{
    const juce::Graphics::ScopedSaveState state (g);
    juce::Path triangle;
    triangle.addTriangle (a, b, c);
    g.reduceClipRegion (triangle);
    g.setColour (juce::Colour (argb));
    g.fillPath (frame);
}

} // namespace qelt::kelvor
